#pragma once

#include <QList>
#include <optional>

#include "sdk/login/store/tickets/MemAppidSig.h"

/// Entries that hold tickets by domain, not by appid.
inline const QString kSKeyEntry = QStringLiteral("SKEY");
inline const QString kPt4TokenEntry = QStringLiteral("PT4TOKEN");

/// All tickets of one user. A ticket replaces the one of its name in its entry; nothing goes by
/// age. A value.
class MemAppidSigManager : public platform::Record {
 public:
  void setMemSig(const MemSig& sig);
  std::optional<MemSig> memSigByAppid(uint32_t appid, const QString& name) const;
  void removeMemSigByAppid(uint32_t appid);
  /// False when there was none.
  bool removeMemSigByAppid(uint32_t appid, const QString& name);

  void setSig(const MemSig& sig, const QString& entry);
  std::optional<MemSig> sigByDomain(const QString& domain, const QString& entry) const;
  bool removeMemSigByKey(const QString& entry);

  /// Tickets of the open platform, in its first and its second version.
  void setOpenSig(const MemSig& sig);
  std::optional<MemSig> openSigByAppid(uint32_t appid) const;
  void setOpenSig_v2(const MemSig& sig);
  QList<MemSig> openSigByAppid_v2(uint32_t appid) const;

  /// Begins the lifetime of the appid's tickets now. Does nothing when it has none.
  void setMemPriority(uint32_t priority, uint32_t lifetime, uint32_t appid);
  uint32_t sigTimeByAppid(uint32_t appid) const;
  /// A lifetime of the host, unless 0, can only shorten the server's.
  int64_t expireTimeByAppid(uint32_t appid, uint32_t hostLifetime) const;
  /// Whose "TGT" stands in for an appid that has none; 0 when there is no appid.
  uint32_t topPriorityAppid() const;

  void printAppidSigAll() const;

  static const platform::RecordTable& fields();
  const platform::RecordTable& recordTable() const override { return fields(); }

 private:
  QMap<QString, MemAppidSig> entries_;      // by appid in decimal, or by a fixed key
  QMap<QString, MemAppidSig> openEntries_;  // by appid in decimal
};
