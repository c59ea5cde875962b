#pragma once

#include <QByteArray>
#include <QString>
#include <optional>

/// The common key, which binds stored login data to this device. Any thread.
class NewQelCryptUtil {
 public:
  /// 16 hexadecimal characters. Null when the device has no UUID: the key would then be the same on
  /// every device.
  static QString QelCommonCryptKey();
  static QString deviceKey();
  /// The deployment's "login.commonKeyText".
  static QString keyForPasswordEncrypt();

  /// The first 16 characters of data_md5().
  static QString md5(const QByteArray& bytes);
  /// In lower-case hexadecimal; empty for no bytes.
  static QString data_md5(const QByteArray& bytes);
};

/// The chained TEA. nullopt when the key has not 16 bytes, or does not open the bytes.
std::optional<QByteArray> qel_TeaEncryptWithPaserBytes(const QByteArray& plain,
                                                       const QByteArray& key);
std::optional<QByteArray> qel_TeaEncryptWithPaserString(const QByteArray& plain,
                                                        const QString& key);
std::optional<QByteArray> qel_TeaDecryptWithPaserString(const QByteArray& cipher,
                                                        const QString& key);
std::optional<QByteArray> qel_TeaEncryptWithCommonCryptKey(const QByteArray& plain);
std::optional<QByteArray> qel_TeaDecryptWithCommonCryptKey(const QByteArray& cipher);

/// The raw MD5 digest of the text's UTF-8 form; 16 zero bytes for an empty text.
QByteArray strMd5Hash(const QString& text);
