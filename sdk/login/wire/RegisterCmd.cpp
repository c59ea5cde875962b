#include "sdk/login/wire/RegisterCmd.h"

#include <QJsonArray>
#include <QJsonDocument>

using field::count8;

namespace {

constexpr int kBadJson = -2;

void requestHead(Fields& f, uint16_t& version, uint16_t& command) {
  f(version, command, field::constant<uint8_t>(4), field::constant<uint32_t>());
}

/// A bare number or string counts, which the parser takes only inside an array.
bool isJson(const QByteArray& text) {
  return QJsonDocument::fromJson('[' + text + ']').array().size() == 1;
}

}  // namespace

int RegisterCmd::encode(QByteArray& out) {
  const QByteArray packet = framed(Fields::write([this](Fields& f) { request(f); }));
  out += packet;
  return packet.isNull() ? -1 : 0;
}

int RegisterCmd::decode(const QByteArray& packet) {
  base::ByteReader in(viewOf(packet));
  Fields f(in);
  uint16_t length = 0;
  f(field::constant(kStartByte), length);
  if (length != packet.size()) return -1;
  answer(f);
  return f.result();
}

std::optional<RegisterCmd::Preview> RegisterCmd::preview(const QByteArray& packet) {
  const QByteArray content = unframed(packet).value_or("");
  base::ByteReader in(viewOf(content));
  Fields f(in);
  Preview seen;
  uint16_t version = 0;
  requestHead(f, version, seen.wCmd);
  if (!f.ok()) return std::nullopt;
  f(count8(seen.tokenData));
  return seen;
}

bool RegisterCmd::decodeRequest(const QByteArray& packet) {
  const auto content = unframed(packet);
  return content && Fields::read(*content, [this](Fields& f) { request(f); });
}

QByteArray RegisterCmd::encodeResponse() {
  return framed(Fields::write([this](Fields& f) { answer(f); }));
}

void RegisterCmd::request(Fields& f) {
  requestHead(f, wVer, wCmd);
  requestBody(f);
}

void RegisterCmd::answer(Fields& f) {
  f(wVer, wCmd, field::reserved<uint8_t>(), cReplayCode);
  if (f.ok()) responseBody(f);
}

void RegisterCmd::responseBody(Fields& f) {
  if (!f.reads()) {
    f(Fields::write([this](Fields& part) { extraPart(part); }));
  } else if (f.count<uint16_t>(0) != 0 && !extraPart(f)) {
    f.fail();
  }
  f(count8(tokenData), noticeInfo);
}

bool RegisterCmd::extraPart(Fields& f) {
  switch (cReplayCode) {
    case success:
      f(field::constant<uint16_t>(), dwVerifyRst, count8(returnInfo));
      return true;
    case needPicture:
      f(picData, picSigData);
      return true;
    case needUpSms:
      f(count8(upSmsNo), count8(upSmsMsg));
      return true;
    case needWebPage:
      f(jumpUrl);
      return true;
    default:
      return false;
  }
}

void RegisterCmd::jsonPart(Fields& f) {
  f(jsonData);
  if (f.reads() && !isJson(jsonData)) f.fail(kBadJson);
}

void RegisterCmd::sealedBody(Fields& f, const QByteArray& key,
                             const std::function<void(Fields&)>& more) {
  const auto secret = [&](Fields& inner) {
    inner(count8(tokenData));
    if (more) more(inner);
  };
  f(count8(tokenData), field::sealed<uint8_t>(key, secret));
}
