#include "app/notices/ZVRatingPolicyModel.h"

QList<ZVRatingPolicyModel::Button> ZVRatingPolicyModel::buttons() const {
  QList<Button> buttons;
  for (const QString item : {"item1", "item2"}) {
    const QString link = extText(item + "_link");
    if (link.isEmpty()) continue;
    buttons << Button{extText(item + "_title"), link, extNumber(item + "_code")};
  }
  return buttons;
}

const platform::RecordTable& ZVRatingPolicyModel::fields() {
  static const auto table = platform::RecordTable::of<ZVRatingPolicyModel>(
      "ZVRatingPolicyModel", &ZVAdvenoModel::fields(), {});
  return table;
}
