#include "platform/ciphers/Ciphers.h"

#include <gtest/gtest.h>

#include "base/Text.h"
#include "platform/ciphers/EcKeyPair.h"
#include "platform/ciphers/RsaKey.h"

namespace platform {
namespace {

std::string hex(std::string_view text) {
  return *base::fromHex(text);
}

// Vectors of FIPS 197, SP 800-38A, SP 800-17 and RFC 6229, and of the openssl command.
TEST(Ciphers, GiveThePublishedResults) {
  const std::string vector = hex("000102030405060708090a0b0c0d0e0f");
  const CipherMode bare{.padded = false};
  const struct {
    Cipher cipher;
    std::string key, plain, packed;
    CipherMode mode;
  } cases[] = {
      {Cipher::aes, hex("000102030405060708090a0b0c0d0e0f"),
       hex("00112233445566778899aabbccddeeff"), hex("69c4e0d86a7b0430d8cdb78070b4c55a"), bare},
      {Cipher::aes, hex("000102030405060708090a0b0c0d0e0f1011121314151617"),
       hex("00112233445566778899aabbccddeeff"), hex("dda97ca4864cdfe06eaf70a0ec0d7191"), bare},
      {Cipher::aes,
       hex("2b7e151628aed2a6abf7158809cf4f3c"),
       hex("6bc1bee22e409f96e93d7e117393172a"),
       hex("7649abac8119b246cee98e9b12e9197d"),
       {vector, false}},
      {Cipher::des, hex("133457799bbcdff1"), hex("0123456789abcdef"), hex("85e813540f0ab405"),
       bare},
      {Cipher::tripleDes, hex("0123456789abcdef23456789abcdef01456789abcdef0123"),
       "The qufck brown fox jump", hex("a826fd8ce53b855fcce21c8112256fe668d5c05dd9b6b900"), bare},
  };
  for (const auto& [cipher, key, plain, packed, mode] : cases) {
    EXPECT_EQ(encrypt(cipher, key, plain, mode), packed);
    EXPECT_EQ(decrypt(cipher, key, packed, mode), plain);
  }
  EXPECT_EQ(rc4("Key", "Plaintext"), hex("bbf316e8d940af0ad3"));
}

TEST(Ciphers, PadAndRefuseWhatDoesNotFit) {
  const std::string key = "0123456789abcdef";
  for (const std::string plain : {"", "short", "exactly 16 bytes"}) {
    EXPECT_EQ(decrypt(Cipher::aes, key, *encrypt(Cipher::aes, key, plain)), plain);
  }
  EXPECT_FALSE(encrypt(Cipher::aes, "short", "x"));
  EXPECT_FALSE(encrypt(Cipher::des, key, "x"));
  EXPECT_FALSE(decrypt(Cipher::aes, key, "no whole block"));
  EXPECT_FALSE(encrypt(Cipher::aes, key, "x", {.vector = "short"}));
}

TEST(Ciphers, ASealShowsEveryChange) {
  const std::string key(32, 'k');
  const std::string sealed = *seal(key, "secret");
  EXPECT_EQ(unseal(key, sealed), "secret");
  EXPECT_NE(seal(key, "secret"), sealed);
  for (size_t i = 0; i < sealed.size(); ++i) {
    std::string changed = sealed;
    changed[i] ^= 1;
    EXPECT_FALSE(unseal(key, changed)) << i;
  }
  EXPECT_FALSE(unseal(std::string(32, 'x'), sealed));
  EXPECT_FALSE(unseal(key, ""));
}

TEST(RsaKey, SpeaksEveryForm) {
  const auto pair = RsaKey::generate(1024);
  ASSERT_TRUE(pair);
  const auto publicKey = RsaKey::fromPem(*pair->publicPem());
  const auto privateKey = RsaKey::fromPem(*pair->privatePem());
  ASSERT_TRUE(publicKey && privateKey);
  EXPECT_TRUE(pair->privatePem()->starts_with("-----BEGIN RSA PRIVATE KEY-----"));
  EXPECT_TRUE(pair->publicPem()->starts_with("-----BEGIN RSA PUBLIC KEY-----"));
  EXPECT_EQ(RsaKey::fromPublicDer(*pair->publicDer())->publicPem(), pair->publicPem());
  EXPECT_FALSE(publicKey->privatePem());

  const std::string block = "text" + std::string(124, '\0');
  for (const auto& [padding, plain] :
       {std::pair{RsaPadding::none, block}, std::pair{RsaPadding::pkcs1, std::string("text")},
        std::pair{RsaPadding::oaep, std::string("text")}}) {
    EXPECT_EQ(privateKey->decrypt(*publicKey->encrypt(plain, padding), padding), plain);
    if (padding == RsaPadding::oaep) continue;
    EXPECT_EQ(publicKey->recover(*privateKey->sign(plain, padding), padding), plain);
  }
  EXPECT_FALSE(publicKey->encrypt("text", RsaPadding::none));
  EXPECT_FALSE(publicKey->decrypt(block, RsaPadding::pkcs1));
  EXPECT_FALSE(RsaKey::fromPem("nonsense"));
  EXPECT_FALSE(RsaKey::fromPublicDer("nonsense"));
}

TEST(EcKeyPair, BothSidesAgree) {
  for (const auto& [curve, size] : {std::pair{Curve::secp192k1, 24}, std::pair{Curve::p256, 32}}) {
    const auto a = EcKeyPair::generate(curve);
    const auto b = EcKeyPair::generate(curve);
    ASSERT_TRUE(a && b);
    const std::string compressed = a->publicPoint(EcKeyPair::Point::compressed);
    EXPECT_EQ(compressed.size(), size + 1u);
    const std::string whole = a->publicPoint(EcKeyPair::Point::uncompressed);
    EXPECT_EQ(whole.size(), 2u * size + 1u);

    const auto secret = a->agreeWithPoint(b->publicPoint(EcKeyPair::Point::uncompressed));
    ASSERT_TRUE(secret);
    EXPECT_EQ(secret->size(), static_cast<size_t>(size));
    EXPECT_EQ(b->agreeWithPoint(compressed), secret);
    EXPECT_EQ(b->agreeWithDer(a->publicDer()), secret);
    EXPECT_NE(a->publicDer().find(whole), std::string::npos);
    std::string broken = whole;
    broken.back() ^= 1;
    EXPECT_FALSE(b->agreeWithPoint(broken)) << "no point of the curve";
  }
  const auto small = EcKeyPair::generate(Curve::secp192k1);
  EXPECT_FALSE(small->agreeWithDer(EcKeyPair::generate(Curve::p256)->publicDer()));
  EXPECT_FALSE(small->agreeWithDer("nonsense"));
}

// The curve's parameters stand in the key itself: the prime field's number comes before the point.
TEST(EcKeyPair, SpellsOutTheCurve) {
  const std::string der = EcKeyPair::generate(Curve::p256)->publicDer();
  const std::string prime = hex("ffffffff00000001000000000000000000000000ffffffffffffffffffffffff");
  EXPECT_NE(der.find(prime), std::string::npos);
}

}  // namespace
}  // namespace platform
