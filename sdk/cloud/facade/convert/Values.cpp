#include "sdk/cloud/facade/convert/Values.h"

#include "platform/foundation/text/Convert.h"
#include "platform/foundation/text/Text.h"

namespace facade {

QString toText(std::string_view utf8) {
  utf8 = utf8.substr(0, utf8.find('\0'));
  if (utf8.empty()) return QString("");
  const auto size = static_cast<qsizetype>(utf8.size());
  // Ids and addresses are ASCII, and most of what a list holds.
  unsigned char bits = 0;
  for (const char byte : utf8) bits |= static_cast<unsigned char>(byte);
  if (bits < 0x80) return QString::fromLatin1(utf8.data(), size);
  return platform::textFromUtf8(QByteArray::fromRawData(utf8.data(), size));
}

QByteArray toData(std::string_view bytes) {
  return platform::bytesOf(bytes);
}

std::string utf8(const QString& text) {
  return text.toUtf8().constData();
}

}  // namespace facade
