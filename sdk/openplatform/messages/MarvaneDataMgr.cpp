#include "sdk/openplatform/messages/MarvaneDataMgr.h"

#include "base/Process.h"
#include "platform/foundation/Pasteboard.h"
#include "platform/foundation/records/Archive.h"

MarvaneDataMgr& MarvaneDataMgr::getInstance() {
  return *base::shared<MarvaneDataMgr>();
}

QString MarvaneDataMgr::addObjectInDataMgr(const platform::RecordPtr& object) {
  const platform::RecordTable& table = object->recordTable();
  const QString pattern = QString::fromStdString(table.name()) + "_%1";
  auto number = std::ranges::count_if(
      objects_, [&](const platform::RecordPtr& held) { return &held->recordTable() == &table; });
  while (objects_.contains(pattern.arg(number))) ++number;
  return objects_.insert(pattern.arg(number), object).key();
}

QString MarvaneDataMgr::addObjectInPastboard(const QString& key) const {
  const QByteArray bytes = archive(key);
  const QString type = "com.marvane.kxapi.data" + key;
  return !bytes.isNull() && platform::Pasteboard::general().setData(type, bytes) ? type : QString();
}

QByteArray MarvaneDataMgr::archive(const QString& key) const {
  const platform::RecordPtr object = objByKey(key);
  return object ? platform::Archive::writeKeyed(*object) : QByteArray();
}
