#include <gtest/gtest.h>

#include <QFile>

#include "base/testing/TempFolder.h"
#include "platform/foundation/files/Folders.h"
#include "sdk/login/wire/NoticePackage.h"
#include "sdk/login/wire/OpenSSLRSAWrapper.h"
#include "sdk/login/wire/RSAPublicKeyWrapper.h"
#include "sdk/login/wire/tests/Hex.h"

namespace {

using platform::RsaKey;

TEST(LoginPrimitives, ReadBytesFromLinksAndRefuseBrokenOnes) {
  const std::pair<const char*, std::optional<QByteArray>> links[] = {
      {"YW\nJj", "abc"}, {"YQ__", "a"}, {"*- -", hex("fbffbf")}, {"Y_", {}}, {"YWJj_", {}}};
  for (const auto& [text, bytes] : links) EXPECT_EQ(authex_base64_decode_url(text), bytes) << text;
  EXPECT_EQ(authex_base64_encode_url(hex("fbffbf61")), "*-*-YQ__");
  EXPECT_EQ(AuthexHexRead("0aFf1"), hex("0aff"));
  EXPECT_EQ(DumpPackage(hex("000102030405060708090a0b0c0d0e0f10")),
            "0000: 00 01 02 03 - 04 05 06 07 | 08 09 0A 0B - 0C 0D 0E 0F\n0010: 10 ");
}

TEST(QuickLoginKeys, AnAnswerOpensAfterARestartAndTheKeyIsPrivate) {
  const base::testing::TempFolder folder;
  platform::setRootFolder(QString::fromStdString(folder.path()));
  OpenSSLRSAWrapper before;
  ASSERT_TRUE(before.generateRSAKeyPairWithKeySize(1024));
  EXPECT_EQ(before.publicKeyBase64().size(), 216);
  const QString text = QString(117, 'z') + "end";
  const QByteArray cipher = RSAPublicKeyWrapper().encryptWithPubKey(before.publicKeyBase64(), text);
  ASSERT_EQ(cipher.size(), 256);

  OpenSSLRSAWrapper after;
  ASSERT_TRUE(after.generateRSAKeyPairWithKeySize(1024));
  const auto open = [&](const QByteArray& block) {
    return after.decryptRSAKeyWithType(OpenSSLRSAWrapper::privateKey, block);
  };
  EXPECT_EQ(open(cipher) + open(cipher.mid(128)), text);
  EXPECT_TRUE(open(cipher.first(127)).isNull());
  for (const char* const path : {"/.openssl_rsa", "/.openssl_rsa/privateKey.pem"}) {
    EXPECT_FALSE(QFile::permissions(platform::cachesFolder() + path) &
                 (QFile::ReadGroup | QFile::ReadOther));
  }
}

TEST(QuickLoginKeys, TheDefaultPairComesFromOutsideAndOtherKeysAreUntrusted) {
  const RsaKey pair = RsaKey::generate(1024).value();
  const RSAPublicKeyWrapper wrapper(bytesOf(*pair.publicDer()).toBase64());
  const QByteArray cipher = wrapper.encryptWithDefaultPubKey("abc");
  EXPECT_EQ(OpenSSLRSAWrapper::decryptWithDefaultPrivateKey(pair.privatePem()->c_str(), cipher),
            "abc");
  EXPECT_TRUE(OpenSSLRSAWrapper::decryptWithDefaultPrivateKey({}, cipher).isNull());
  EXPECT_TRUE(RSAPublicKeyWrapper().encryptWithDefaultPubKey("abc").isNull());
  EXPECT_TRUE(wrapper.encryptWithPubKey(QString(5000, 'A'), "abc").isNull());
}

TEST(NoticePackages, ARequestEndsWithItsClosingRecord) {
  const QByteArray package = packNoticeRequest({{0x2, "a"}});
  EXPECT_EQ(AuthexUlvoDecrypt(package.mid(20), package.mid(2, 16)),
            hex("0002 0002 0002000161 0201000400000001"));
  EXPECT_TRUE(packNoticeRequest({{0x2, QByteArray(1000, 'a')}}).isNull());
}

TEST(NoticePackages, OnlyWhatTheServiceHasSignedCounts) {
  const RsaKey service = RsaKey::generate(1024).value();
  const QByteArray key = "0123456789abcdef";
  const auto unpack = [&](const char* version, bool digestOfCipher, const char* result) {
    const QByteArray plain =
        hex(version) + hex("0002 0501 0007") + hex(result) + hex("00016d 0502000174");
    const QByteArray cipher = AuthexUlvoEncrypt(plain, key);
    const QByteArray seal = hex("0010") + key + hex("0010") +
                            AuthexMd5HashBuffer(digestOfCipher ? cipher : plain) + hex("00000000");
    const QByteArray signature = bytesOf(*service.sign(viewOf(seal), platform::RsaPadding::pkcs1));
    const auto notice = unpackNotice(hex("0080") + signature + cipher, service);
    return notice ? notice->title + notice->msg : "refused";
  };
  EXPECT_EQ(unpack("0001", true, "00000000"), "tm");
  EXPECT_EQ(unpack("0002", false, "00000000"), "tm");
  EXPECT_EQ(unpack("0002", false, "00000001"), "t");
  EXPECT_EQ(unpack("0001", false, "00000000"), "refused");
  EXPECT_EQ(unpack("0003", false, "00000000"), "refused");
  EXPECT_FALSE(unpackNotice(packNotice({"t", "m"}, RsaKey::generate(1024).value()), service));
}

}  // namespace
