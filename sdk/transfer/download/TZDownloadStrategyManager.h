#pragma once

#include <QMap>
#include <functional>
#include <mutex>

#include "sdk/transfer/download/TZDownloadStrategyContext.h"

/// Answers which address a download should contact now, and learns from how that went. Holds the
/// server's address lists; without them every download asks for its host. One lock for all engines.
/// Any thread.
class TZDownloadStrategyManager {
 public:
  static const std::shared_ptr<TZDownloadStrategyManager>& shareInstance();
  /// Takes up what an earlier run has learned, if it was kept.
  TZDownloadStrategyManager();

  /// The kind of the carrier's network, which the address lists are sorted by. Read at each choice.
  void setCarrierType(std::function<int32_t()> carrierType);

  /// For a first attempt; null for a null URL.
  TZDownloadStrategyResultPtr getStrategyWithUrl(const QString& url, int fileType = 0);
  /// After the attempt with this address has failed.
  TZDownloadStrategyResultPtr getStrategyWithPrevResult(const TZDownloadStrategyResultPtr& previous,
                                                        int fileType = 0);
  void updateValidStrategy(const TZDownloadStrategyResultPtr& result);
  void updateInvalidStrategy(const TZDownloadStrategyResultPtr& result);

  /// JSON texts of the server's configuration. A text that is not as it should be leaves no list.
  void setDownloadDirectIP(const QString& json);
  void setDownloadBackupIP(const QString& json);
  void setDownloadPort(const QString& json);
  void updateIpConfig();

  bool archiveStrategy();
  static QString getCacheFile();

 private:
  using Context = std::shared_ptr<TZDownloadStrategyContext>;

  void unArchiveStrategy();
  int32_t carrierType() const;
  QString getHostRegx(const QString& host) const;
  Context getStrategyCtx(const QString& hostRegx, int32_t apn, int fileType);
  TZDownloadStrategyResultPtr choose(const QString& host, QString hostRegx, int lastSelType,
                                     int fileType);
  Context contextOf(const TZDownloadStrategyResult& result);

  mutable std::mutex mutex_;
  std::function<int32_t()> carrierType_;
  DownloadAddresses lists_;
  QMap<QString, QMap<QString, Context>> hostApnStrategyCtxTable_;  // by pattern, then "apn_type"
};
