#include "sdk/login/store/servers/WebDomains.h"

#include "sdk/login/store/log/AuthexLog.h"

namespace {

constexpr qsizetype kMostDomains = 20;

}  // namespace

bool WebDomains::addDomain(const QString& domain, uint8_t flags) {
  if (domain.isEmpty()) return false;
  const std::lock_guard lock(mutex_);
  if (domains_.size() >= kMostDomains && !domains_.contains(domain)) {
    authexInfo("Add %@ failed.Domain list full", domain);
    return false;
  }
  domains_.insert(domain, flags);
  return true;
}

QMap<QString, uint32_t> WebDomains::domainDict() const {
  const std::lock_guard lock(mutex_);
  return domains_;
}

void WebDomains::RemoveDomainList() {
  const std::lock_guard lock(mutex_);
  domains_.clear();
}

void WebDomains::RemovePskeyDomainList() {
  authexInfo("remove pskey domain list.now domain num=%lu", domainDict().size());
  removeFlag(psKey);
}

void WebDomains::RemovePt4TokenDomainList() {
  authexInfo("remove pt4token domain list.now domain num=%lu", domainDict().size());
  removeFlag(pt4Token);
}

void WebDomains::removeFlag(Flag flag) {
  const std::lock_guard lock(mutex_);
  for (uint32_t& flags : domains_) flags &= ~uint32_t{flag};
  domains_.removeIf([](const auto& entry) { return entry.value() == 0; });
}
