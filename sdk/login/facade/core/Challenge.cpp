#include "sdk/login/facade/core/Challenge.h"

#include <openssl/bn.h>

#include <algorithm>
#include <memory>

namespace {

constexpr int kMostSteps = 10'000;
/// The numbers are untrusted, and the login queue stands still while we compute.
constexpr qsizetype kLongestNumber = 1024;

using Number = std::unique_ptr<BIGNUM, decltype(&BN_free)>;

Number numberOf(const QByteArray& bytes) {
  return {BN_bin2bn(reinterpret_cast<const uint8_t*>(bytes.constData()),
                    static_cast<int>(bytes.size()), nullptr),
          BN_free};
}

QByteArray bytesOf(const Number& number) {
  QByteArray bytes(BN_num_bytes(number.get()), '\0');
  BN_bn2bin(number.get(), reinterpret_cast<uint8_t*>(bytes.data()));
  return bytes;
}

}  // namespace

std::optional<QByteArray> solveChallenge(const QByteArray& G, const QByteArray& N,
                                         const QByteArray& Y, const QByteArray& S) {
  if (std::max({G.size(), N.size(), Y.size(), S.size()}) > kLongestNumber) return std::nullopt;
  const std::unique_ptr<BN_CTX, decltype(&BN_CTX_free)> context(BN_CTX_new(), BN_CTX_free);
  const Number g = numberOf(G), n = numberOf(N), y = numberOf(Y), x = numberOf(S);
  const Number power(BN_new(), BN_free);
  if (!context || !g || !n || !y || !x || !power ||
      !BN_mod_exp(power.get(), g.get(), x.get(), n.get(), context.get())) {
    return std::nullopt;
  }
  // Each further power is one multiplication away from the last.
  for (int step = 0; step < kMostSteps && BN_cmp(power.get(), y.get()) != 0; ++step) {
    if (!BN_add_word(x.get(), 1) ||
        !BN_mod_mul(power.get(), power.get(), g.get(), n.get(), context.get())) {
      return std::nullopt;
    }
  }
  return bytesOf(x);
}
