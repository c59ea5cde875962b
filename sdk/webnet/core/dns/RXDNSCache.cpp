#include "sdk/webnet/core/dns/RXDNSCache.h"

#include "sdk/webnet/core/device/RXFileUtils.h"

namespace webnet {
namespace {

const QString kItemsFile = QStringLiteral("RXWebViewDNSCache");
const QString kOrderFile = QStringLiteral("RXWebViewDNSCache.Indexed");

QVariantMap archived(const RXDNSManagerItem& item) {
  QVariantList records;
  for (const RXDNSRecord& each : item.records) {
    records << QVariantMap{
        {"value", each.value}, {"ttl", each.ttl}, {"timeStamp", qlonglong{each.timeStamp}}};
  }
  return {{"records", records}, {"status", int{item.status}}};
}

RXDNSManagerItem unarchived(const QVariantMap& stored) {
  RXDNSManagerItem item{.status =
                            RXDNSManagerItem::Status(std::clamp(stored["status"].toInt(), 0, 2))};
  for (const QVariant& each : stored["records"].toList()) {
    const QVariantMap record = each.toMap();
    item.records.append(
        {record["value"].toString(), record["ttl"].toInt(), record["timeStamp"].toLongLong()});
  }
  return item;
}

}  // namespace

RXDNSCache::RXDNSCache() {
  const QVariantMap items = RXFileUtils::load(kItemsFile).toMap();
  const QStringList order = RXFileUtils::load(kOrderFile).toStringList();
  if (items.size() != order.size()) return;
  for (auto host = order.rbegin(); host != order.rend(); ++host) {
    setObject(*host, unarchived(items[*host].toMap()));
  }
}

void RXDNSCache::setObject(const QString& host, const RXDNSManagerItem& item) {
  const std::lock_guard lock(mutex_);
  if (index_.contains(host)) entries_.erase(index_[host]);
  index_[host] = entries_.emplace(entries_.begin(), host, item);
  if (entries_.size() <= kMostHosts) return;
  index_.remove(entries_.back().first);
  entries_.pop_back();
}

std::optional<RXDNSManagerItem> RXDNSCache::objectForKey(const QString& host) {
  const std::lock_guard lock(mutex_);
  if (!index_.contains(host)) return std::nullopt;
  entries_.splice(entries_.begin(), entries_, index_[host]);
  return entries_.front().second;
}

void RXDNSCache::clear(bool deletesFiles) {
  const std::lock_guard lock(mutex_);
  entries_.clear();
  index_.clear();
  if (!deletesFiles) return;
  RXFileUtils::deleteFileWithName(kItemsFile);
  RXFileUtils::deleteFileWithName(kOrderFile);
}

void RXDNSCache::store() {
  QVariantMap items;
  QStringList order;
  const std::lock_guard lock(mutex_);
  for (const auto& [host, item] : entries_) {
    items[host] = archived(item);
    order << host;
  }
  RXFileUtils::save(items, kItemsFile);
  RXFileUtils::save(order, kOrderFile);
}

}  // namespace webnet
