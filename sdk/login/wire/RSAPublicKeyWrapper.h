#pragma once

#include <QByteArray>
#include <QString>

/// Encrypts the text of a quick login for the application that asked for it: raw RSA blocks of 117
/// characters each, filled up with zero bytes. Any thread.
class RSAPublicKeyWrapper {
 public:
  /// The default key is the deployment's, in the same form as any other; there may be none.
  explicit RSAPublicKeyWrapper(QString defaultPublicKey = {})
      : defaultPublicKey_(std::move(defaultPublicKey)) {}

  /// The key is a SubjectPublicKeyInfo in base64 and untrusted. Null for an empty text and for
  /// what is no RSA key.
  QByteArray encryptWithPubKey(const QString& publicKey, const QString& text) const;
  QByteArray encryptWithDefaultPubKey(const QString& text) const {
    return encryptWithPubKey(defaultPublicKey_, text);
  }

 private:
  const QString defaultPublicKey_;
};
