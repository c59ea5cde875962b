#include "sdk/link/login/QelTicketLoginManager.h"

#include "sdk/link/core/NotificationCenter.h"
#include "sdk/link/core/QelContext.h"
#include "sdk/link/login/LoginCallbacks.h"
#include "sdk/link/wire/QelLog.h"
#include "sdk/runtime/Tea.h"

namespace {

using Key = QelLoginInfoType;

/// How the server tells tickets apart.
constexpr int32_t kSessionTicket = 16;
constexpr int32_t kA2Ticket = 64;

}  // namespace

int QelTicketLoginManager::requestKey() {
  if (!isAuthReady()) return QelErrorCode::AuthenticationFail;
  const auto callback = std::make_shared<qel::B2Callback>();
  callback->ifCurrent = ofThisAttempt();
  callback->failure = [this](const QelErrorInfos& error) { keyFailed(error); };
  callback->success = [this](const std::string& suid, const std::string& b2,
                             const std::string& b2Key) {
    if (!suid.empty()) setInfo(Key::Suid, suid);
    setInfo(Key::B2, b2);
    setInfo(Key::B2Key, b2Key);
    keyObtained();
  };
  send({.type = QelRequestKind::B2, .callback = callback});
  return 0;
}

bool QelTicketLoginManager::fillToken(NEWZMF_PROTOCAL::ZmfTokenInfo& token, int32_t type,
                                      Key ticket) {
  const std::string bytes = getLoginInfoByType(ticket);
  if (bytes.empty()) return false;
  token.Type = type;
  token.Token = bytes;
  return true;
}

std::vector<Key> QelAuthexManager::storedKeys() const {
  return {Key::LoginType, Key::LoginState, Key::Uin, Key::Uid, Key::Suid, Key::B2, Key::B2Key};
}

std::vector<Key> QelAuthexManager::loadedKeys() const {
  return {Key::B2, Key::B2Key, Key::IsRegister};
}

void QelAuthexManager::setUin(const std::string& uin) {
  onTaskAndWait([&] {
    setInfo(Key::Uin, uin);
    setCurrentUin(uin, true);
  });
}

void QelAuthexManager::ticketsSettled() {
  onTask([this] { context_->notificationCenter->postNotification(QelB2KeyIsReady); });
}

std::string QelAuthexManager::getEncryptedA2() {
  const std::string a2 = getLoginInfoByType(Key::A2);
  const std::string key = getLoginInfoByType(Key::B2Key);
  if (!a2.empty() && !key.empty()) return ulvo_symmetry_encrypt2(a2, key);
  qelError()("no a2 or b2key.");
  return "";
}

bool QelAuthexManager::isAuthReady() {
  const bool ready = !getLoginInfoByType(Key::A2).empty();
  if (!ready) qelError()("no a2");
  return ready;
}

bool QelAuthexManager::getZmfTokenInfo(NEWZMF_PROTOCAL::ZmfTokenInfo& token) {
  return fillToken(token, kA2Ticket, Key::A2);
}

bool QelCtLoginManager::isAuthReady() {
  const bool ready = !info(Key::St).empty() && !info(Key::StKey).empty();
  if (!ready) qelError()(info(Key::St).empty() ? "no st" : "no stKey");
  return ready;
}

bool QelCtLoginManager::getZmfTokenInfo(NEWZMF_PROTOCAL::ZmfTokenInfo& token) {
  return fillToken(token, kSessionTicket, Key::St);
}
