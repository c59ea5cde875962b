#pragma once

#include <QMap>
#include <QString>
#include <mutex>

/// The web domains for which logins ask for keys. Any thread.
class WebDomains {
 public:
  enum Flag : uint8_t { psKey = 1, pt4Token = 2 };

  /// Replaces the domain's flags. False for an empty text, and when there are 20 domains already.
  bool addDomain(const QString& domain, uint8_t flags);
  QMap<QString, uint32_t> domainDict() const;

  void RemoveDomainList();
  void RemovePskeyDomainList();
  void RemovePt4TokenDomainList();

 private:
  void removeFlag(Flag flag);

  mutable std::mutex mutex_;
  QMap<QString, uint32_t> domains_;
};
