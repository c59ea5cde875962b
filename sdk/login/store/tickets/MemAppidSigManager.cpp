#include "sdk/login/store/tickets/MemAppidSigManager.h"

#include "base/Clock.h"
#include "sdk/login/store/RecordValues.h"
#include "sdk/login/store/log/AuthexLog.h"

namespace {

using Entries = QMap<QString, MemAppidSig>;
using EntriesValue = platform::FieldValue<Entries>;

const QString kOpenEntry = QStringLiteral("OPEN");
const QString kOpenV2Entry = QStringLiteral("OPEN_V2");

QString keyOfApp(uint32_t appid) {
  return QString::number(appid);
}

void add(Entries& entries, const QString& key, const MemSig& sig) {
  if (!entries.contains(key)) entries[key].dwAppid = sig.dwAppid;
  entries[key].memSigManager.sigDict.insert(sig.sigName, sig);
}

void print(const MemAppidSig& entry) {
  for (const MemSig& sig : entry.memSigManager.sigDict) {
    authexTrace("key=%@ %@", sig.sigName, sig.description());
  }
}

}  // namespace

void MemAppidSigManager::setMemSig(const MemSig& sig) {
  add(entries_, keyOfApp(sig.dwAppid), sig);
}

std::optional<MemSig> MemAppidSigManager::memSigByAppid(uint32_t appid, const QString& name) const {
  return sigByDomain(name, keyOfApp(appid));
}

void MemAppidSigManager::removeMemSigByAppid(uint32_t appid) {
  entries_.remove(keyOfApp(appid));
}

bool MemAppidSigManager::removeMemSigByAppid(uint32_t appid, const QString& name) {
  const auto entry = entries_.find(keyOfApp(appid));
  return entry != entries_.end() && entry->memSigManager.sigDict.remove(name) > 0;
}

void MemAppidSigManager::setSig(const MemSig& sig, const QString& entry) {
  add(entries_, entry, sig);
}

std::optional<MemSig> MemAppidSigManager::sigByDomain(const QString& domain,
                                                      const QString& entry) const {
  const auto sigs = entries_.value(entry).memSigManager.sigDict;
  const auto sig = sigs.find(domain);
  return sig == sigs.end() ? std::nullopt : std::optional(*sig);
}

bool MemAppidSigManager::removeMemSigByKey(const QString& entry) {
  if (entry == kOpenV2Entry) return !std::exchange(openEntries_, {}).isEmpty();
  return entries_.remove(entry) > 0;
}

void MemAppidSigManager::setOpenSig(const MemSig& sig) {
  add(entries_, kOpenEntry, sig);
}

std::optional<MemSig> MemAppidSigManager::openSigByAppid(uint32_t appid) const {
  return sigByDomain(keyOfApp(appid), kOpenEntry);
}

void MemAppidSigManager::setOpenSig_v2(const MemSig& sig) {
  add(openEntries_, keyOfApp(sig.dwAppid), sig);
}

QList<MemSig> MemAppidSigManager::openSigByAppid_v2(uint32_t appid) const {
  return openEntries_.value(keyOfApp(appid)).memSigManager.sigDict.values();
}

void MemAppidSigManager::setMemPriority(uint32_t priority, uint32_t lifetime, uint32_t appid) {
  const auto entry = entries_.find(keyOfApp(appid));
  if (entry == entries_.end()) return;
  entry->dwTime = static_cast<uint32_t>(base::clock().wallSeconds());
  entry->dwExpTime = lifetime;
  entry->dwPriority = priority;
}

uint32_t MemAppidSigManager::sigTimeByAppid(uint32_t appid) const {
  return entries_.value(keyOfApp(appid)).dwTime;
}

int64_t MemAppidSigManager::expireTimeByAppid(uint32_t appid, uint32_t hostLifetime) const {
  const MemAppidSig entry = entries_.value(keyOfApp(appid));
  const bool isShortened = hostLifetime != 0 && hostLifetime < entry.dwExpTime;
  return int64_t{entry.dwTime} + (isShortened ? hostLifetime : entry.dwExpTime);
}

uint32_t MemAppidSigManager::topPriorityAppid() const {
  // An entry without "TGT" has never been given a priority, and its 0 would always win.
  const auto rank = [](const MemAppidSig& entry) {
    return std::pair(!entry.memSigManager.sigDict.contains("TGT"), entry.dwPriority);
  };
  const MemAppidSig* best = nullptr;
  for (const auto& [key, entry] : entries_.asKeyValueRange()) {
    if (key == keyOfApp(entry.dwAppid) && (!best || rank(entry) < rank(*best))) best = &entry;
  }
  return best ? best->dwAppid : 0;
}

void MemAppidSigManager::printAppidSigAll() const {
  for (const auto& [key, entry] : entries_.asKeyValueRange()) {
    authexTrace("------- SIG for APPID %@", key);
    print(entry);
  }
  for (const auto& [key, entry] : openEntries_.asKeyValueRange()) {
    authexTrace("open appid=%@", key);
    print(entry);
  }
}

const platform::RecordTable& MemAppidSigManager::fields() {
  // In the archive the open platform's entries are one more entry among the others.
  const auto get = [](const Record& record) -> QVariant {
    const auto& self = static_cast<const MemAppidSigManager&>(record);
    QVariantMap map = EntriesValue::toVariant(self.entries_).toMap();
    if (!self.openEntries_.isEmpty())
      map[kOpenV2Entry] = EntriesValue::toVariant(self.openEntries_);
    return map;
  };
  const auto set = [](Record& record, const QVariant& value) {
    auto& self = static_cast<MemAppidSigManager&>(record);
    self.entries_ = EntriesValue::fromVariant(value);
    self.openEntries_ = EntriesValue::fromVariant(value.toMap().value(kOpenV2Entry));
  };
  static const auto table = platform::RecordTable::of<MemAppidSigManager>(
      "MemAppidSigManager", nullptr, {{.name = "appidSigDic", .get = get, .set = set, .nested = [] {
                                         return &MemAppidSig::fields();
                                       }}});
  return table;
}
