#include "sdk/login/wire/OpenSSLRSAWrapper.h"

#include <QStringList>

#include "base/Process.h"
#include "platform/foundation/files/Files.h"
#include "platform/foundation/files/Folders.h"
#include "sdk/login/wire/Primitives.h"
#include "sdk/login/wire/PrivateFolder.h"

using platform::RsaKey;
using platform::RsaPadding;

namespace {

constexpr size_t kLargestKeyFile = 64 << 10;

QString keyFolder() {
  return platform::cachesFolder() + "/.openssl_rsa";
}

QString pathOf(OpenSSLRSAWrapper::KeyType type) {
  return keyFolder() +
         (type == OpenSSLRSAWrapper::privateKey ? "/privateKey.pem" : "/publicKey.pem");
}

QByteArray storedPem(OpenSSLRSAWrapper::KeyType type) {
  return platform::files::read(pathOf(type), kLargestKeyFile).value_or(QByteArray());
}

bool store(OpenSSLRSAWrapper::KeyType type, const std::optional<std::string>& pem) {
  return pem && platform::files::replace(pathOf(type), bytesOf(*pem));
}

QString decryptBlock(const std::optional<RsaKey>& key, bool withPrivateKey,
                     const QByteArray& data) {
  if (!key || viewOf(data).size() < key->size()) return {};
  const std::string_view block = viewOf(data).substr(0, key->size());
  const auto plain = withPrivateKey ? key->decrypt(block, RsaPadding::none)
                                    : key->recover(block, RsaPadding::none);
  return QString::fromLatin1(plain.value_or("").c_str());
}

}  // namespace

const std::shared_ptr<OpenSSLRSAWrapper>& OpenSSLRSAWrapper::shareInstance() {
  return base::shared<OpenSSLRSAWrapper>();
}

bool OpenSSLRSAWrapper::generateRSAKeyPairWithKeySize(int bits) {
  isReady_ = importRSAKeyWithType(publicKey) && importRSAKeyWithType(privateKey);
  if (isReady_) return true;
  _rsa = RsaKey::generate(bits);
  isReady_ = exportRSAKeys();
  return isReady_;
}

bool OpenSSLRSAWrapper::exportRSAKeys() const {
  if (!_rsa) return false;
  // Removed first and written last, so that a kill in between leaves no halves of two pairs.
  platform::files::remove(pathOf(publicKey));
  return makePrivateFolder(keyFolder()) && store(privateKey, _rsa->privatePem()) &&
         store(publicKey, _rsa->publicPem());
}

bool OpenSSLRSAWrapper::importRSAKeyWithType(KeyType type) {
  _rsa = RsaKey::fromPem(viewOf(storedPem(type)));
  return _rsa.has_value();
}

QString OpenSSLRSAWrapper::publicKeyBase64() const {
  const auto key = RsaKey::fromPem(viewOf(storedPem(publicKey)));
  const auto der = key ? key->publicDer() : std::nullopt;
  return der ? QString::fromLatin1(bytesOf(*der).toBase64()) : QString();
}

QString OpenSSLRSAWrapper::privateKeyBase64() const {
  return QString::fromLatin1(storedPem(privateKey)).split("-----").value(2);
}

QByteArray OpenSSLRSAWrapper::encryptRSAKeyWithType(KeyType type, const QString& plainText) const {
  if (!_rsa || plainText.isEmpty()) return {};
  const QByteArray plain =
      plainText.toLatin1().leftJustified(static_cast<qsizetype>(_rsa->size()), '\0');
  const auto block = type == privateKey ? _rsa->sign(viewOf(plain), RsaPadding::none)
                                        : _rsa->encrypt(viewOf(plain), RsaPadding::none);
  return block ? bytesOf(*block) : QByteArray();
}

QString OpenSSLRSAWrapper::decryptRSAKeyWithType(KeyType type, const QByteArray& data) const {
  return decryptBlock(_rsa, type == privateKey, data);
}

QString OpenSSLRSAWrapper::decryptWithDefaultPrivateKey(const QString& defaultPrivateKey,
                                                        const QByteArray& data) {
  return decryptBlock(RsaKey::fromPem(defaultPrivateKey.toStdString()), true, data);
}
