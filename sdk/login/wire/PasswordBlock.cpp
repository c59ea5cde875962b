#include "sdk/login/wire/PasswordBlock.h"

namespace {

constexpr uint16_t kByNumber = 3;
constexpr uint16_t kByName = 4;

QByteArray keySized(const QByteArray& bytes) {
  return bytes.leftJustified(kAuthexKeySize, '\0', true);
}

}  // namespace

QByteArray PasswordBlock::keyFor(const QByteArray& passwordMd5, uint64_t salt) {
  return AuthexMd5HashBuffer(keySized(passwordMd5) + Fields::write(salt));
}

QByteArray PasswordBlock::seal(const QByteArray& key) const {
  PasswordBlock block = *this;
  for (QByteArray* part : {&block.passwordMd5, &block.A1_Key, &block.guid}) *part = keySized(*part);
  const QByteArray plain = Fields::write(block);
  return plain.isNull() ? QByteArray() : AuthexUlvoEncrypt(plain, key);
}

std::optional<PasswordBlock> PasswordBlock::open(const QByteArray& cipher, const QByteArray& key) {
  PasswordBlock block;
  const auto plain = AuthexUlvoDecrypt(cipher, key);
  return plain && Fields::read(*plain, block) ? std::optional(block) : std::nullopt;
}

void PasswordBlock::fields(Fields& f) {
  uint16_t version = name.isNull() ? kByNumber : kByName;
  f(version, dwRandom, dwDBBufVer, dwAppID, dwAppClientVer, ddwUin, dwServerTime, dwClientIP, cFlag,
    field::fixed(passwordMd5), field::fixed(A1_Key), field::constant<uint32_t>(), cIsGetGuid,
    field::fixed(guid), dwSubAppID, dwSigSrc);
  if (version == kByName) f(name);
}
