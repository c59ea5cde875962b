#pragma once

#include <QString>

/// The texts that the login SDK shows to the user.
enum AuthexWordingKey {
  kWordingLoginFailed,
  kWordingLoginFailedAndTry,
  kWordingLoginFailedSoTry,
  kWordingSmsGetErrAndTry,
  kWordingSmsLimitedAndTry,
  kWordingSmsErrAndTry,
  kWordingQrNotConformed,
  kWordingQrTimeExpired,
  kWordingSvrBusyAndTry,
  kWordingReturnPkgErr,
  kWordingTipsFromAuthexSDK,
  kWordingLongTimeNoSee,
  kWordingUsingTestEnv,
  kWordingNeedPic,
  kWordingTryLater,
  kWordingNeedCurrectAccount,
  kWordingRefressh,
  kWordingOK,
  kWordingNetTimeOutAndTry,
  kWordingNetErr,
  kWordingNetNotConnect,
  kWordingAccountOrPasswordError,
};

/// In the language that the platform information names at this moment. Any thread.
QString wording(AuthexWordingKey key);
