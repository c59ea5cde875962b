#include "sdk/link/login/QelAnonymLoginManager.h"

#include "sdk/link/login/LoginCallbacks.h"

using Key = QelLoginInfoType;

QelAnonymLoginManager::QelAnonymLoginManager(QelContext* context) : QelLoginManager(context) {
  names_.heartbeatCommand = "qel.anony.heartbeat";
  names_.logoffCommand = "qel.anony.logoff";
  names_.registerCommand = "qel.anony.register";
}

std::vector<Key> QelAnonymLoginManager::storedKeys() const {
  return {Key::LoginType, Key::LoginState, Key::Uin,   Key::Uid,
          Key::Suid,      Key::B2,         Key::B2Key, Key::IsRegister};
}

std::vector<Key> QelAnonymLoginManager::loadedKeys() const {
  return {Key::B2, Key::B2Key, Key::IsRegister};
}

int QelAnonymLoginManager::requestKey() {
  const auto callback = std::make_shared<qel::UidCallback>();
  callback->ifCurrent = ofThisAttempt();
  callback->failure = [this](const QelErrorInfos& error) { keyFailed(error); };
  callback->success = [this](const QelLoginInfo& given) {
    const auto copy = [&](Key from, Key to) {
      const auto entry = given.find(from);
      setInfo(to, entry == given.end() ? "" : entry->second);
    };
    for (const Key key : {Key::Suid, Key::Uid, Key::B2, Key::B2Key, Key::ExtraData}) {
      copy(key, key);
    }
    copy(Key::Uid, Key::Uin);
    setInfo(Key::IsRegister, "1");
    keyObtained();
  };
  send({.type = QelRequestKind::GetAnonymUid, .callback = callback});
  return 0;
}
