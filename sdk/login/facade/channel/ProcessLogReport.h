#pragma once

#include <QVariantList>
#include <optional>

#include "sdk/login/facade/channel/TranClient.h"

/// Keeps the records of the last 20 logins in a file and reports those that are new: over the side
/// channel after a success, to the log server after a failure. One report at a time. On the login
/// queue.
class ProcessLogReport final : public TranClient {
 public:
  ProcessLogReport();

  void writeDictTofile(const QVariantMap& record);
  void reportLog(const QString& account, uint32_t appid);
  void reportErrorLog(const QString& account, uint32_t appid);

 private:
  /// The package of the new records, which are in flight from now on. None when others are, when
  /// there are none, or when they are too large to be sent at all.
  std::optional<QByteArray> beginReport();
  void keep(QVariantList records);
  void tranSuccessWithData(const QByteArray&) override { loginArrayForSend_.clear(); }
  void tranFailed(int, const QString&) override { loginArrayForSend_.clear(); }

  const QString filePath_;
  QVariantList loginArray_;
  QVariantList loginArrayForSend_;
};
