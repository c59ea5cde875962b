#include "sdk/link/facade/login/QelOAuthLoginManagerImpl.h"

#include "sdk/link/login/QelLoginManager.h"
#include "sdk/link/wire/QelLog.h"

int QelOAuthLoginManagerImpl::autoLoginWithAccount(const QString& account) {
  const auto core = underlying();
  if (!core || account.isEmpty()) return QelErrorCode::NoCollaborator;
  return core->login(account.toStdString(), listen(nullptr));
}

void QelOAuthLoginManagerImpl::setOAuthProfileUid(const QString& uid) const {
  qelInfo()("uid is %s", qUtf8Printable(uid));
}
