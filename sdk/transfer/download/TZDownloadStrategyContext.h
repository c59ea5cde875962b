#pragma once

#include <QHash>
#include <QSet>

#include "sdk/transfer/download/TZDownloadStrategyResult.h"

/// The server's address lists, each under the pattern of the hosts it serves.
struct DownloadAddresses {
  using Items = QHash<QString, QList<std::shared_ptr<const IPItem>>>;
  Items direct;
  Items backup;
  QHash<QString, QStringList> ports;
};

/// What the client remembers about the addresses of one host pattern on one kind of network, and
/// how it chooses among them: the last one that worked, the best, the backups, the host itself.
/// Guarded by the manager's lock.
class TZDownloadStrategyContext final : public platform::Record {
 public:
  QString hostRegxStr;
  int32_t apnType = 0;
  int64_t fileType = 0;
  QSet<QString> invalidIpList;  // failed, and not worked since
  QSet<QString> invalidPortList;
  TZDownloadStrategyResultPtr recentUseableResult;

  /// The next address after an attempt of this type has failed; kStrategyNone for the first one.
  TZDownloadStrategyResultPtr getUseableStrategy(int lastSelType, const DownloadAddresses& lists);
  void updateValidStrategy(const TZDownloadStrategyResult& result);
  void updateInvalidStrategy(const TZDownloadStrategyResult& result);
  /// Forgets a recent address that the lists no longer name.
  void updateIpConfig(const DownloadAddresses& lists);

  static const platform::RecordTable& fields();
  const platform::RecordTable& recordTable() const override { return fields(); }

 private:
  TZDownloadStrategyResultPtr tryType(int type, const DownloadAddresses& lists);
  TZDownloadStrategyResultPtr recent() const;
  TZDownloadStrategyResultPtr chooseFrom(const DownloadAddresses::Items& items,
                                         const DownloadAddresses& lists);
  QString getMultiPort(const DownloadAddresses& lists);
};
