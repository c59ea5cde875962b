#pragma once

#include <QString>
#include <QVariantMap>

/// The host's sink for the login SDK's log. It is called on the thread that logs, perhaps under a
/// lock of the store: it may only queue work, and must not call the SDK.
class AuthexLogProtocol_v2 {
 public:
  virtual ~AuthexLogProtocol_v2() = default;

  virtual void log(const char* /*file*/, const char* /*func*/, int /*line*/,
                   const QString& /*msg*/) {}
  /// The record of one login process that has ended: "type", "uin", "rst1", "used", "log" ...
  virtual void loginInfo(const QVariantMap& /*record*/) {}
};
