#pragma once

#include <QByteArray>
#include <QString>
#include <memory>
#include <optional>

#include "platform/ciphers/RsaKey.h"

/// The key pair of an application that asks another for a quick login. It lies in private files,
/// because the answer may come after a restart. One caller at a time; a failure gives false or
/// null.
class OpenSSLRSAWrapper {
 public:
  enum KeyType { publicKey = 0, privateKey = 1 };

  static const std::shared_ptr<OpenSSLRSAWrapper>& shareInstance();

  /// Takes the stored pair if there is one.
  bool generateRSAKeyPairWithKeySize(int bits);
  bool exportRSAKeys() const;
  bool importRSAKeyWithType(KeyType type);
  /// Whether the pair is ready in this process.
  bool bRSAKeyFlag() const { return isReady_; }

  /// The stored public key as a SubjectPublicKeyInfo.
  QString publicKeyBase64() const;
  /// What stands between the first and the last line of the stored private key.
  QString privateKeyBase64() const;

  /// One raw block.
  QByteArray encryptRSAKeyWithType(KeyType type, const QString& plainText) const;
  /// The text of the first block, up to its first zero byte.
  QString decryptRSAKeyWithType(KeyType type, const QByteArray& data) const;
  /// The same with the deployment's key, a PEM text; there may be none.
  static QString decryptWithDefaultPrivateKey(const QString& defaultPrivateKey,
                                              const QByteArray& data);

 private:
  std::optional<platform::RsaKey> _rsa;
  bool isReady_ = false;
};
