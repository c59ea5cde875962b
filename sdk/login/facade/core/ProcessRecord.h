#pragma once

#include <QVariantMap>

#include "sdk/login/engine/AuthexSelfCallBackProcotol.h"

/// What happened in one login, as texts for the report: who, which servers, how long, with what
/// result. On the login queue.
class ProcessRecord {
 public:
  /// `type` is "login", "exchg", "exchgD2", "quickLogin" or "smsverifylogin".
  explicit ProcessRecord(const QString& type);

  void set(const QString& key, const QString& value) { values_.insert(key, value); }
  void addExchange(const ProcessNetworkInfo& exchange);
  QVariantMap finished(int result) const;

 private:
  int64_t startMs_;
  QVariantMap values_;
  QVariantList exchanges_;
  int16_t lastResult_ = 0;
  uint32_t bytesSent_ = 0;
  uint32_t bytesReceived_ = 0;
};
