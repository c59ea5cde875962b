#include "sdk/login/wire/NoticePackage.h"

#include "base/Clock.h"

namespace {

constexpr qsizetype kLargestBlock = 1024;
constexpr qsizetype kLongestKey = 32;
constexpr int kClosingTag = 0x201;
constexpr int kMessageTag = 0x501;
constexpr int kTitleTag = 0x502;

/// The version of an answer tells what its digest covers.
enum Version : uint16_t { digestOfCipher = 1, digestOfPlain = 2 };

/// The part of an answer that is signed.
struct Seal {
  QByteArray key;
  QByteArray digest;
  uint32_t timestamp = 0;
  void fields(Fields& f) {
    f(key, digest, timestamp);
    if (key.size() > kLongestKey || digest.size() > kAuthexKeySize) f.fail();
    key = key.leftJustified(kAuthexKeySize, '\0');
    digest = digest.leftJustified(kAuthexKeySize, '\0');
  }
};

std::optional<Notice> noticeIn(const QMap<int, QByteArray>& items) {
  Notice notice;
  if (items.contains(kTitleTag)) Fields::read(items[kTitleTag], field::rest(notice.title));
  if (!items.contains(kMessageTag)) return notice;
  uint32_t result = 0;
  QString text;
  if (!Fields::read(items[kMessageTag], result, text)) return std::nullopt;
  if (result == 0 && !text.isEmpty()) notice.msg = text;
  return notice;
}

}  // namespace

QByteArray packNoticeRequest(const NoticeRequest& request) {
  if (request.isEmpty()) return {};
  NoticeRequest items = request;
  items.insert(kClosingTag, Fields::write(uint32_t{1}));
  const QByteArray plain = Fields::write(uint16_t{2}, field::items<uint16_t>(items));
  QByteArray key = AuthexRandStr(kAuthexKeySize);
  QByteArray cipher = AuthexUlvoEncrypt(plain, key);
  if (plain.isNull() || cipher.isEmpty() || cipher.size() > kLargestBlock) return {};
  return Fields::write(key, cipher);
}

std::optional<NoticeRequest> unpackNoticeRequest(const QByteArray& package) {
  QByteArray key;
  NoticeRequest items;
  const auto block = [&](Fields& f) { f(uint16_t{}, field::items<uint16_t>(items)); };
  if (!Fields::read(package, key, field::sealed<uint16_t>(key, block))) return std::nullopt;
  return items;
}

QByteArray packNotice(const Notice& notice, const platform::RsaKey& key) {
  QMap<int, QByteArray> items;
  if (!notice.title.isNull()) items[kTitleTag] = notice.title.toUtf8();
  if (!notice.msg.isNull()) items[kMessageTag] = Fields::write(uint32_t{0}, QString(notice.msg));
  const QByteArray plain = Fields::write(uint16_t{digestOfPlain}, field::items<uint16_t>(items));
  Seal seal{AuthexRandStr(kAuthexKeySize), AuthexMd5HashBuffer(plain),
            static_cast<uint32_t>(base::clock().wallSeconds())};
  const auto signature = key.sign(viewOf(Fields::write(seal)), platform::RsaPadding::pkcs1);
  if (!signature) return {};
  return Fields::write(bytesOf(*signature)) + AuthexUlvoEncrypt(plain, seal.key);
}

std::optional<Notice> unpackNotice(const QByteArray& package, const platform::RsaKey& key) {
  QByteArray signature;
  QByteArray cipher;
  if (!Fields::read(package, signature, field::rest(cipher))) return std::nullopt;
  Seal seal;
  const auto sealBytes = key.recover(viewOf(signature), platform::RsaPadding::pkcs1);
  if (!sealBytes || !Fields::read(bytesOf(*sealBytes), seal)) return std::nullopt;

  uint16_t version = 0;
  QMap<int, QByteArray> items;
  const auto plain = AuthexUlvoDecrypt(cipher, seal.key, kLargestBlock);
  if (!plain || !Fields::read(*plain, version, field::items<uint16_t>(items))) return std::nullopt;
  const bool isKnown = version == digestOfCipher || version == digestOfPlain;
  const QByteArray digest = AuthexMd5HashBuffer(version == digestOfCipher ? cipher : *plain);
  return isKnown && digest == seal.digest ? noticeIn(items) : std::nullopt;
}
