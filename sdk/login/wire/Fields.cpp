#include "sdk/login/wire/Fields.h"

#include "base/Text.h"

namespace {

constexpr qsizetype kBytesBefore = 3;
constexpr qsizetype kEnvelopeSize = kBytesBefore + 1;

}  // namespace

void Fields::raw(QByteArray& bytes, size_t size) {
  if (!ok()) return;
  if (!reads()) {
    out_->append(bytes);
  } else if (size > left()) {
    fail();
  } else {
    bytes = bytesOf(in_->take(size));
  }
}

void Fields::raw(QString& text, size_t size) {
  QByteArray bytes = reads() ? QByteArray() : text.toUtf8();
  raw(bytes, size);
  if (!reads() || !ok()) return;
  text =
      base::isUtf8(viewOf(bytes)) ? QString::fromUtf8(bytes.constData(), bytes.size()) : QString();
}

QByteArray framed(const QByteArray& content) {
  if (content.isNull()) return {};
  return Fields::write([&](Fields& f) {
    QByteArray bytes = content;
    f(field::constant(kStartByte));
    f.count<uint16_t>(static_cast<size_t>(content.size() + kEnvelopeSize));
    f(field::rest(bytes), field::constant(kEndByte));
  });
}

std::optional<QByteArray> unframed(const QByteArray& packet) {
  uint8_t start = 0;
  uint16_t length = 0;
  const bool isWhole = Fields::read(packet, start, length) && start == kStartByte &&
                       length == packet.size() && length >= kEnvelopeSize &&
                       packet.back() == kEndByte;
  if (!isWhole) return std::nullopt;
  return packet.mid(kBytesBefore, length - kEnvelopeSize);
}
