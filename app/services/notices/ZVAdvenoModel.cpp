#include "app/services/notices/ZVAdvenoModel.h"

#include "platform/foundation/records/Json.h"

void ZVAdvenoModel::initWithInfo(const QJsonObject& item) {
  adInfo = item["adid"].toVariant().toString();
  adtype = item["adtype"].toVariant();
  boardid = item["boardid"].toVariant();
  bosstrace = platform::jsonText(item["bosstrace"]);
  postrace = platform::jsonText(item["postrace"]);
  if (item.contains("extdata")) {
    setExtdata(platform::jsonObject(item["extdata"].toString().toUtf8()).toVariantMap());
  }
}

QString ZVAdvenoModel::extText(const QString& key) const {
  const QVariant value = extdata_.value(key);
  return value.typeId() == QMetaType::QString ? value.toString() : QString();
}

const platform::RecordTable& ZVAdvenoModel::fields() {
  using platform::field;
  using Self = ZVAdvenoModel;
  static const auto table = platform::RecordTable::of<Self>(
      "ZVAdvenoModel", nullptr,
      {field<&Self::adInfo>("adInfo"), field<&Self::adtype>("adtype"),
       field<&Self::boardid>("boardid"), field<&Self::bosstrace>("bosstrace"),
       field<&Self::postrace>("postrace"), field<&Self::extdata_>("extdata")});
  return table;
}
