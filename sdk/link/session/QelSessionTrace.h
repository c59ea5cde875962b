#pragma once

#include <cstdint>
#include <string>

#include "sdk/link/config/IPInfoModel.h"
#include "sdk/link/session/QelSessionResult.h"

class QelConnectionBase;
class QelContext;

/// How one session came about, for the statistics. Belongs to the session.
class QelSessionTrace {
 public:
  explicit QelSessionTrace(QelContext* context) : context_(context) {}

  /// The next connection is the first on this network.
  bool first = true;

  void start();
  void connectOk(const QelConnectionBase& connection, QelIpType type);
  /// The error is the phone's number.
  void connectError(const QelConnectionBase& connection, int error, QelIpType type);
  void handshakeOk(const IPInfoModel& model) { handshakeEnded(model, 0); }
  void handshakeTimeout(const IPInfoModel& model);
  void setResult(QelSessionResult result) { result_ = result; }
  /// Of the last connection that failed.
  int connectError() const { return connectError_; }

  /// Reports the whole session and tells it in one line.
  std::string generateTrace(const IPInfoModel& model, int index, bool success,
                            const std::string& message);

  /// One digit for each kind of address.
  static int cIpCode(QelIpType type);

 private:
  void reportConnect(const QelConnectionBase& connection, int result);
  void handshakeEnded(const IPInfoModel& model, int result);

  QelContext* const context_;
  QelSessionResult result_ = QelSessionResult::Success;
  int connectError_ = 0;
  int64_t startMs_ = 0;
  int64_t connectMs_ = 0;
};
