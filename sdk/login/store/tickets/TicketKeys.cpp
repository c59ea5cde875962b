#include "sdk/login/store/tickets/TicketKeys.h"

#include "base/Process.h"
#include "sdk/login/store/LoginDeployment.h"
#include "sdk/login/store/log/AuthexLog.h"
#include "sdk/login/wire/Primitives.h"

TicketKeys::TicketKeys(ReadFailures& failures) : failures_(failures), ksidWrapper_("Ksid") {
  adoptKey();
  adoptKsid();
}

void TicketKeys::adoptKey() {
  if (ksidWrapper_.fileStoreForKey(kSecAttrAccount).size() >= kAuthexKeySize) return;
  authexInfo("Key from file is NULL, Try copy from keychain");
  QByteArray key = ksidWrapper_.keyChainStoreForKey(kSecAttrAccount);
  if (key.size() < kAuthexKeySize) {
    authexInfo("Key from Keychain is NULL, Try rand a new one");
    key = AuthexRandStr(kAuthexKeySize);
  }
  authexInfo("Write key to File");
  ksidWrapper_.setFileStoreObject(key, kSecAttrAccount);
}

void TicketKeys::adoptKsid() {
  if (!ksidWrapper_.fileStoreForKey(kSecValueData).isEmpty()) return;
  authexInfo("Ksid from file is NULL, Try copy from keychain");
  const QByteArray ksid = ksidWrapper_.keyChainStoreForKey(kSecValueData);
  if (ksid.isEmpty()) return;
  authexInfo("get ksid from keychain ok.Write ksid to file");
  ksidWrapper_.setFileStoreObject(ksid, kSecValueData);
}

QByteArray TicketKeys::tgtgtKeyFromKeyChain() const {
  const std::lock_guard lock(mutex_);
  return ksidWrapper_.fileStoreForKey(kSecAttrAccount).left(kAuthexKeySize);
}

std::optional<QByteArray> TicketKeys::storedKey() {
  const std::lock_guard lock(mutex_);
  const QByteArray key = ksidWrapper_.fileStoreForKey(kSecAttrAccount);
  if (key.size() >= kAuthexKeySize && ksidWrapper_.setFileStoreObject(key, kSecAttrAccount)) {
    return key.left(kAuthexKeySize);
  }
  authexWarn("keychain not valid for A1 Key.length=%lu", key.size());
  return std::nullopt;
}

std::optional<QByteArray> TicketKeys::tryDecrypt(const QByteArray& cipher,
                                                 const QByteArray& key) const {
  struct Attempt {
    const char* name;
    QByteArray key;
    uint8_t failure = 0;
  };
  const QByteArray oldKey = base::shared<LoginDeployment>()->oldTicketKey();
  std::unique_lock lock(mutex_);
  const Attempt attempts[] = {
      {"input", key},
      {"file", ksidWrapper_.fileStoreForKey(kSecAttrAccount), ReadFailure::fileKey},
      {"keychain", ksidWrapper_.keyChainStoreForKey(kSecAttrAccount)},
      {"default", oldKey, ReadFailure::everyKey},
  };
  lock.unlock();

  authexTrace("inDataLen=%lu", cipher.size());
  for (const Attempt& attempt : attempts) {
    if (attempt.key.size() < kAuthexKeySize) continue;
    const auto plain = AuthexUlvoDecrypt(cipher, attempt.key.left(kAuthexKeySize));
    authexInfo("try %s key decrypt %s", attempt.name, plain ? "succ" : "failed");
    if (plain) return plain;
    failures_ |= attempt.failure;
  }
  return std::nullopt;
}

QByteArray TicketKeys::ksidFromKeyChain() const {
  const std::lock_guard lock(mutex_);
  return ksidWrapper_.fileStoreForKey(kSecValueData);
}

bool TicketKeys::setKsidToKeyChain(const QByteArray& ksid) {
  const std::lock_guard lock(mutex_);
  return ksidWrapper_.setFileStoreObject(ksid, kSecValueData);
}

void TicketKeys::resetKeyChain() {
  const std::lock_guard lock(mutex_);
  ksidWrapper_.resetSafeKeychainItem(kSecAttrAccount);
}
