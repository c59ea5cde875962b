#include "app/services/notices/ZVRatingPolicyModel.h"

QList<ZVRatingPolicyModel::Button> ZVRatingPolicyModel::buttons() const {
  QList<Button> buttons;
  for (const QString item : {"item1", "item2"}) {
    const QString link = extText(item + "_link");
    if (link.isEmpty()) continue;
    buttons << Button{extText(item + "_title"), link, statCode(item + "_code")};
  }
  return buttons;
}

std::optional<int64_t> ZVRatingPolicyModel::statCode(const QString& key) const {
  const int64_t code = extNumber(key);
  return code != 0 ? std::optional(code) : std::nullopt;
}

const platform::RecordTable& ZVRatingPolicyModel::fields() {
  static const auto table = platform::RecordTable::of<ZVRatingPolicyModel>(
      "ZVRatingPolicyModel", &ZVAdvenoModel::fields(), {});
  return table;
}
