#include "sdk/openplatform/objects/KXApiDatastore.h"

#include "base/Process.h"
#include "platform/foundation/Pasteboard.h"
#include "platform/foundation/records/Archive.h"
#include "sdk/openplatform/common/URLTools.h"

using platform::Archive;
using platform::Pasteboard;

namespace {

// Each holds one item, whose type is the pasteboard's name.
const QString kPlugins = QStringLiteral("com.marvane.mkx.api.registerAppPlugin");
const QString kAdItems = QStringLiteral("com.marvane.mkx.api.aditems");
const QString kMessage = QStringLiteral("com.marvane.mkx.api.apiMessage");
const QString kLargeData = QStringLiteral("com.marvane.mkx.api.apiLargeData");

QByteArray load(const QString& name) {
  return Pasteboard(name).data(name);
}

bool store(const QString& name, const QByteArray& bytes) {
  return Pasteboard(name).setData(name, bytes);
}

KXDataArray loadArray(const QString& name) {
  const QByteArray bytes = load(name);
  const auto list = bytes.isNull() ? nullptr : Archive::readRecord<KXDataArray>(bytes);
  return list ? *list : KXDataArray();
}

QVariantMap dictionaryOf(const QByteArray& bytes) {
  return bytes.isNull() ? QVariantMap() : Archive::read<>(bytes).toMap();
}

}  // namespace

KXApiDatastore& KXApiDatastore::instance() {
  return *base::shared<KXApiDatastore>();
}

bool KXApiDatastore::registerWithMetadata(const KXPluginMetadata& metadata) {
  KXDataArray list = loadArray(kPlugins);
  const auto own = std::ranges::find_if(list.array, [&](const QByteArray& entry) {
    const auto known = Archive::readRecord<KXPluginMetadata>(entry);
    return known && known->bundleIdentifier == metadata.bundleIdentifier;
  });
  const QByteArray entry = Archive::writeKeyed(metadata);
  if (own == list.array.end()) {
    list.array << entry;
  } else if (std::exchange(*own, entry) == entry) {
    return true;
  }
  return store(kPlugins, Archive::writeKeyed(list));
}

bool KXApiDatastore::setAdItemArray(const QList<KXApiAdItem>& items) {
  KXDataArray list;
  for (const KXApiAdItem& item : items) list.array << Archive::writeKeyed(item);
  return store(kAdItems, items.isEmpty() ? QByteArray() : Archive::writeKeyed(list));
}

QList<KXApiAdItem> KXApiDatastore::getAdItemArray() {
  QList<KXApiAdItem> items;
  for (const QByteArray& entry : loadArray(kAdItems).array) {
    const auto item = Archive::readRecord<KXApiAdItem>(entry);
    items << (item && item->version == 1 ? *item : KXApiAdItem());
  }
  return items;
}

bool KXApiDatastore::setApiMessage(const std::optional<KXApiMessage>& message) {
  return store(kMessage, message ? message->archived() : QByteArray());
}

std::optional<KXApiMessage> KXApiDatastore::getApiMessage() {
  const QByteArray bytes = load(kMessage);
  return bytes.isNull() ? std::nullopt : KXApiMessage::fromArchive(bytes);
}

bool KXApiDatastore::setApiLargeData(const QVariantMap& data) {
  const Pasteboard board =
      isKXSupportApiGeneralPastboard() ? Pasteboard::general() : Pasteboard(kLargeData);
  return board.setData(kLargeData, Archive::writeKeyed(data));
}

QVariantMap KXApiDatastore::getApiLargeData() {
  return dictionaryOf(load(kLargeData));
}

QVariantMap KXApiDatastore::getApiLargeDataByGeneralPastboard() {
  return dictionaryOf(Pasteboard::general().data(kLargeData));
}

void KXApiDatastore::clearApiLargeData() {
  store(kLargeData, {});
  Pasteboard::general().setData(kLargeData, {});
}

bool KXApiDatastore::isKXSupportApiGeneralPastboard() {
  return openplatform::canOpen("mkxopensdkapiV2://");
}
