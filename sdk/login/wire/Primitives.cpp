#include "sdk/login/wire/Primitives.h"

#include <algorithm>
#include <cctype>

#include "base/Digest.h"
#include "base/RandomSource.h"
#include "sdk/runtime/Tea.h"

namespace {

constexpr qsizetype kHexDumpLimit = 4095;
constexpr qsizetype kPackageDumpLimit = 10'239;
constexpr qsizetype kDumpLine = 16;

std::string_view teaKey(const QByteArray& key) {
  return viewOf(key).substr(0, kAuthexKeySize);
}

const char* dumpSeparator(qsizetype column) {
  if (column == 3 || column == 11) return " - ";
  if (column == 7) return " | ";
  return column == kDumpLine - 1 ? "\n" : " ";
}

QByteArray randomText(qsizetype size, std::string_view alphabet) {
  QByteArray text = AuthexRandStr(size);
  for (char& letter : text) letter = alphabet[static_cast<uint8_t>(letter) % alphabet.size()];
  return text;
}

}  // namespace

QByteArray AuthexUlvoEncrypt(const QByteArray& plain, const QByteArray& key) {
  return bytesOf(ulvo_symmetry_encrypt2(viewOf(plain), teaKey(key)));
}

std::optional<QByteArray> AuthexUlvoDecrypt(const QByteArray& cipher, const QByteArray& key,
                                            qsizetype room) {
  const auto plain = ulvo_symmetry_decrypt2(viewOf(cipher), teaKey(key));
  if (!plain || std::ssize(*plain) > room) return std::nullopt;
  return bytesOf(*plain);
}

QByteArray AuthexMd5HashBuffer(const QByteArray& bytes) {
  return bytesOf(base::md5(viewOf(bytes)));
}

QByteArray AuthexHexRead(const QByteArray& text) {
  const auto end = std::find_if_not(text.begin(), text.end(),
                                    [](unsigned char digit) { return std::isxdigit(digit); });
  return QByteArray::fromHex(text.first((end - text.begin()) / 2 * 2));
}

QString DumpHex(const QByteArray& bytes) {
  return QString::fromLatin1(bytes.left(kHexDumpLimit).toHex().toUpper().left(kHexDumpLimit));
}

QString DumpPackage(const QByteArray& bytes) {
  QString text;
  for (qsizetype at = 0; at < bytes.size() && text.size() < kPackageDumpLimit; ++at) {
    if (at % kDumpLine == 0) text += QString::asprintf("%04hX: ", static_cast<uint16_t>(at));
    text +=
        QString::asprintf("%02X%s", static_cast<uint8_t>(bytes[at]), dumpSeparator(at % kDumpLine));
  }
  return text.left(kPackageDumpLimit);
}

QByteArray authex_base64_encode(const QByteArray& bytes) {
  return bytes.toBase64();
}

QByteArray authex_base64_encode_url(const QByteArray& bytes) {
  return bytes.toBase64().replace('+', '*').replace('/', '-').replace('=', '_');
}

std::optional<QByteArray> authex_base64_decode_url(const QByteArray& text) {
  QByteArray standard;
  for (const char letter : text) {
    if (letter == '\0') break;
    if (letter == '_') {
      if (standard.size() % 4 < 2) return std::nullopt;
      break;
    }
    if (letter == '*' || letter == ' ') standard += '+';
    if (letter == '-') standard += '/';
    if (std::isalnum(static_cast<uint8_t>(letter)) && letter > 0) standard += letter;
  }
  return QByteArray::fromBase64(standard);
}

QByteArray AuthexRandStr(qsizetype size) {
  QByteArray bytes(size, '\0');
  return base::random().fill(bytes.data(), static_cast<size_t>(size)) ? bytes : QByteArray();
}

QByteArray AuthexRandPasswd(qsizetype size) {
  return randomText(size, "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz12345678901");
}

QByteArray AuthexRandIntStr(qsizetype size) {
  QByteArray digits(size, '\0');
  for (char& digit : digits) digit = static_cast<char>('0' + base::random().below(10));
  return digits;
}
