#include "sdk/login/wire/RSAPublicKeyWrapper.h"

#include "platform/ciphers/RsaKey.h"
#include "sdk/login/wire/Primitives.h"

namespace {

constexpr qsizetype kPieceSize = 117;

}  // namespace

QByteArray RSAPublicKeyWrapper::encryptWithPubKey(const QString& publicKey,
                                                  const QString& text) const {
  const auto key =
      platform::RsaKey::fromPublicDer(viewOf(QByteArray::fromBase64(publicKey.toLatin1())));
  if (!key) return {};
  const QByteArray plain = text.toUtf8();
  QByteArray cipher;
  for (qsizetype at = 0; at < plain.size(); at += kPieceSize) {
    const QByteArray piece =
        plain.mid(at, kPieceSize).leftJustified(static_cast<qsizetype>(key->size()), '\0');
    const auto block = key->encrypt(viewOf(piece), platform::RsaPadding::none);
    if (!block) return {};
    cipher += bytesOf(*block);
  }
  return cipher;
}
