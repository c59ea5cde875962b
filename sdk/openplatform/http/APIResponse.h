#pragma once

#include "platform/foundation/records/Record.h"

/// The outcome of one call of the open platform. Other apps send it as an archive, too.
struct APIResponse : platform::Record {
  /// A MWOpenSDKError, once MWOpenSDKErrorUtil has worked it out.
  int detailRetCode = 0;
  /// 0 when a JSON object arrived, whatever it says; else 1.
  int retCode = 0;
  int seq = 0;
  QString errorMsg;
  QVariantMap jsonResponse;
  /// The answer as it came.
  QString message;
  /// The caller's own value; not archived.
  QVariant userData;

  /// The answer's "ret"; none unless that is a number.
  std::optional<int> serverCode() const;

  static const platform::RecordTable& fields();
  const platform::RecordTable& recordTable() const override { return fields(); }
};
