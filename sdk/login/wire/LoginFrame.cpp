#include "sdk/login/wire/LoginFrame.h"

namespace {

constexpr uint8_t kKeyBlockMarker = 0x01;
constexpr uint16_t kKeyBlockVersion = 0x0102;

/// Everything between the length and the end byte.
void content(Fields& f, RequestFrame& frame, QByteArray& cipher) {
  f(frame.head);
  if (frame.head.cCmdVer == AuthexPkgHead::withoutKeyBlock) {
    f(field::fixed(frame.randomKey));
  } else {
    f(field::constant(kKeyBlockMarker), frame.keyType, field::fixed(frame.randomKey),
      field::constant(kKeyBlockVersion), frame.publicKey);
  }
  f(field::rest(cipher));
}

}  // namespace

bool RequestFrame::usesSharedKey() const {
  return head.cCmdVer != AuthexPkgHead::withoutKeyBlock && keyType == sharedKey;
}

QByteArray RequestFrame::seal(const QByteArray& shareKey) const {
  QByteArray cipher = AuthexUlvoEncrypt(body, usesSharedKey() ? shareKey : randomKey);
  if (body.isNull() || cipher.isEmpty() || randomKey.size() != kAuthexKeySize) return {};
  RequestFrame frame = *this;
  if (!usesSharedKey()) frame.publicKey.clear();
  return framed(Fields::write([&](Fields& f) { content(f, frame, cipher); }));
}

std::optional<RequestFrame> RequestFrame::open(
    const QByteArray& bytes, const std::function<QByteArray(const QByteArray&)>& agree) {
  RequestFrame frame;
  QByteArray cipher;
  const auto inner = unframed(bytes);
  if (!inner || !Fields::read(*inner, [&](Fields& f) { content(f, frame, cipher); })) {
    return std::nullopt;
  }
  const auto body =
      AuthexUlvoDecrypt(cipher, frame.usesSharedKey() ? agree(frame.publicKey) : frame.randomKey);
  if (!body) return std::nullopt;
  frame.body = *body;
  return frame;
}

QByteArray ReplyFrame::seal(const AuthexPkgHead& request, const QByteArray& body,
                            const QByteArray& key) {
  AuthexPkgHead head = request;
  uint16_t wFlag = 0;
  QByteArray cipher = AuthexUlvoEncrypt(body, key);
  return framed(Fields::write(head.wVersion, head.wCommand, head.wSeq_num, head.dwUin, wFlag,
                              head.cRetryTimes, field::rest(cipher)));
}

std::optional<qsizetype> ReplyFrame::restLength(const QByteArray& head) {
  uint8_t start = 0;
  uint16_t length = 0;
  const bool isSound = head.size() >= kHeadSize && Fields::read(head, start, length) &&
                       start == kStartByte && length > kHeadSize;
  return isSound ? std::optional(length - kHeadSize) : std::nullopt;
}

std::optional<QByteArray> ReplyFrame::openRest(const QByteArray& rest,
                                               const QList<QByteArray>& keys, qsizetype room) {
  if (!rest.endsWith(static_cast<char>(kEndByte))) return std::nullopt;
  for (const QByteArray& key : keys) {
    if (auto plain = AuthexUlvoDecrypt(rest.chopped(1), key, room)) return plain;
  }
  return std::nullopt;
}
