#include "service/login/Challenge.h"

#include <openssl/bn.h>

namespace service {
namespace {

using Number = std::unique_ptr<BIGNUM, decltype(&BN_free)>;

Number numberOf(const QByteArray& bytes) {
  return {BN_bin2bn(reinterpret_cast<const unsigned char*>(bytes.constData()),
                    static_cast<int>(bytes.size()), nullptr),
          &BN_free};
}

QByteArray bytesOfNumber(const Number& number) {
  QByteArray bytes(BN_num_bytes(number.get()), '\0');
  BN_bn2bin(number.get(), reinterpret_cast<unsigned char*>(bytes.data()));
  return bytes;
}

}  // namespace

Challenge::Challenge(uint32_t distance) {
  const Number modulus(BN_get_rfc2409_prime_1024(nullptr), &BN_free);
  question.N = bytesOfNumber(modulus);
  question.G = '\x01' + AuthexRandStr(kAuthexKeySize);
  question.S = '\x01' + AuthexRandStr(kAuthexKeySize);

  const Number exponent = numberOf(question.S);
  BN_add_word(exponent.get(), distance);
  const Number power(BN_new(), &BN_free);
  const std::unique_ptr<BN_CTX, decltype(&BN_CTX_free)> context(BN_CTX_new(), &BN_CTX_free);
  BN_mod_exp(power.get(), numberOf(question.G).get(), exponent.get(), modulus.get(), context.get());
  question.Y = bytesOfNumber(power);
  answer = bytesOfNumber(exponent);
}

}  // namespace service
