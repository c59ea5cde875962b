#include "sdk/chatapp/transport/AppCommunicate.h"

#include "sdk/chatapp/transport/GabbloApiUtil.h"

using platform::Pasteboard;

namespace {

const QString& kContent = GabbloApiUtil::kContentType;
/// The chat app expects an empty item, not a missing one.
const QByteArray kNoBytes("");

Pasteboard dataPasteboard() {
  return GabbloApiUtil::isiOS7plus() ? Pasteboard::general() : Pasteboard("gabblo_data");
}

Pasteboard filePasteboard() {
  return Pasteboard("gabblo_file");
}

/// What is no property list is somebody else's, and stays.
QVariantMap takeRecordsOfAllApps() {
  const QVariant records = GabbloApiUtil::propertyListOn(dataPasteboard());
  if (records.isValid()) dataPasteboard().setData(kContent, kNoBytes);
  return records.toMap();
}

}  // namespace

bool AppCommunicate::setAppCommunicateData(const AppCommunicateData& record, const QString& appId) {
  if (appId.isEmpty() || record.propertList().isEmpty()) return false;
  if (GabbloApiUtil::isiOS7plus()) {
    return GabbloApiUtil::putDictionary(dataPasteboard(), {{appId, record.propertList()}});
  }
  QVariantMap records = GabbloApiUtil::dictionaryOn(dataPasteboard());
  records[appId] = record.propertList();
  return GabbloApiUtil::putDictionary(dataPasteboard(), records) &&
         filePasteboard().setData(kContent, record.fileData.isNull() ? kNoBytes : record.fileData);
}

std::optional<AppCommunicateData> AppCommunicate::appCommunicateDataForAppID(const QString& appId) {
  if (appId.isEmpty()) return std::nullopt;
  const QVariant entry = takeRecordsOfAllApps().value(appId);
  if (entry.typeId() != QMetaType::QVariantMap) return std::nullopt;
  AppCommunicateData record(entry.toMap());
  if (GabbloApiUtil::isiOS7plus()) {
    record.fileData = chatapp::valueIn<QByteArray>(entry.toMap(), "fileData");
  } else {
    record.fileData = filePasteboard().data(kContent);
    filePasteboard().setData(kContent, kNoBytes);
  }
  return record;
}
