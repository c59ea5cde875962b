#include "sdk/link/facade/phone/NewQelCryptUtil.h"

#include "base/Digest.h"
#include "platform/foundation/Deployment.h"
#include "sdk/link/facade/phone/QeliOSUtils.h"
#include "sdk/runtime/Tea.h"

namespace {

constexpr qsizetype kKeySize = 16;

QByteArray digestOf(const QByteArray& bytes) {
  return QByteArray::fromStdString(base::md5(bytes.toStdString()));
}

}  // namespace

QString NewQelCryptUtil::QelCommonCryptKey() {
  const QString key = deviceKey();
  return key.isNull() ? QString() : md5(key.toUtf8());
}

QString NewQelCryptUtil::deviceKey() {
  const QString uuid = QeliOSUtils::GRUDID();
  return uuid.isEmpty() ? QString() : md5((uuid + keyForPasswordEncrypt()).toUtf8());
}

QString NewQelCryptUtil::keyForPasswordEncrypt() {
  return platform::deploymentText("login.commonKeyText");
}

QString NewQelCryptUtil::md5(const QByteArray& bytes) {
  return data_md5(bytes).left(kKeySize);
}

QString NewQelCryptUtil::data_md5(const QByteArray& bytes) {
  return bytes.isEmpty() ? QString("") : QString::fromLatin1(digestOf(bytes).toHex());
}

std::optional<QByteArray> qel_TeaEncryptWithPaserBytes(const QByteArray& plain,
                                                       const QByteArray& key) {
  if (key.size() != kKeySize) return std::nullopt;
  return QByteArray::fromStdString(ulvo_symmetry_encrypt2(plain.toStdString(), key.toStdString()));
}

std::optional<QByteArray> qel_TeaEncryptWithPaserString(const QByteArray& plain,
                                                        const QString& key) {
  return qel_TeaEncryptWithPaserBytes(plain, key.toUtf8());
}

std::optional<QByteArray> qel_TeaDecryptWithPaserString(const QByteArray& cipher,
                                                        const QString& key) {
  const auto plain = ulvo_symmetry_decrypt2(cipher.toStdString(), key.toStdString());
  return plain ? std::optional(QByteArray::fromStdString(*plain)) : std::nullopt;
}

std::optional<QByteArray> qel_TeaEncryptWithCommonCryptKey(const QByteArray& plain) {
  return qel_TeaEncryptWithPaserString(plain, NewQelCryptUtil::QelCommonCryptKey());
}

std::optional<QByteArray> qel_TeaDecryptWithCommonCryptKey(const QByteArray& cipher) {
  return qel_TeaDecryptWithPaserString(cipher, NewQelCryptUtil::QelCommonCryptKey());
}

QByteArray strMd5Hash(const QString& text) {
  return text.isEmpty() ? QByteArray(kKeySize, '\0') : digestOf(text.toUtf8());
}
