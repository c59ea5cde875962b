#pragma once

#include <QString>
#include <QVariantMap>

/// What went wrong in a login or in a request of the side channel.
struct AuthexErrInfo {
  QString sErrorUserAccount;
  uint16_t wErrorCode = 0;
  QString sErrorTitle;
  QString sErrorMsg;
  uint16_t wErrorAddType = 0;
  QString sErrorAdd;
  /// The ticket "qrPushSig", or under "retry0", "retry1" ... the servers that failed.
  QVariantMap detailInfo;

  /// For logs; holds no ticket.
  QString description() const;
};
