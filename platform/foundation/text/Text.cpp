#include "platform/foundation/text/Text.h"

#include <unicode/ucnv.h>

#include <QRegularExpression>
#include <QStringDecoder>
#include <QTextBoundaryFinder>
#include <limits>
#include <memory>

namespace platform {

QString textFromUtf8(const QByteArray& bytes) {
  if (bytes.isNull()) return {};
  QStringDecoder decoder(QStringDecoder::Utf8,
                         QStringDecoder::Flag::Stateless | QStringDecoder::Flag::ConvertInitialBom);
  const QString text = decoder(bytes);
  if (decoder.hasError()) return {};
  return text.isNull() ? QString("") : text;
}

QString textFromGb18030(const QByteArray& bytes) {
  UErrorCode status = U_ZERO_ERROR;
  const std::unique_ptr<UConverter, decltype(&ucnv_close)> converter(ucnv_open("gb18030", &status),
                                                                     &ucnv_close);
  ucnv_setToUCallBack(converter.get(), UCNV_TO_U_CALLBACK_STOP, nullptr, nullptr, nullptr, &status);
  if (U_FAILURE(status)) return {};
  const auto size = static_cast<int32_t>(bytes.size());
  QString text(size, Qt::Uninitialized);  // no character takes more units than bytes
  text.truncate(ucnv_toUChars(converter.get(), reinterpret_cast<UChar*>(text.data()), size,
                              bytes.constData(), size, &status));
  return U_SUCCESS(status) ? text : QString();
}

QByteArray toGb18030(const QString& text) {
  UErrorCode status = U_ZERO_ERROR;
  const std::unique_ptr<UConverter, decltype(&ucnv_close)> converter(ucnv_open("gb18030", &status),
                                                                     &ucnv_close);
  ucnv_setFromUCallBack(converter.get(), UCNV_FROM_U_CALLBACK_STOP, nullptr, nullptr, nullptr,
                        &status);
  if (text.isNull() || U_FAILURE(status)) return {};
  QByteArray bytes(text.size() * 4 + 4, '\0');
  const int32_t size = ucnv_fromUChars(
      converter.get(), bytes.data(), static_cast<int32_t>(bytes.size()),
      reinterpret_cast<const UChar*>(text.utf16()), static_cast<int32_t>(text.size()), &status);
  if (U_FAILURE(status)) return {};
  bytes.truncate(size);
  return bytes;
}

QString cut(const QString& text, qsizetype units) {
  if (units >= text.size()) return text;
  if (units <= 0) return QString("");
  const bool splits = text[units - 1].isHighSurrogate() && text[units].isLowSurrogate();
  return text.first(splits ? units - 1 : units);
}

QList<QStringView> composedCharacters(const QString& text) {
  QList<QStringView> characters;
  QTextBoundaryFinder finder(QTextBoundaryFinder::Grapheme, text.data(), text.size());
  for (qsizetype from = 0, to = finder.toNextBoundary(); to >= 0; to = finder.toNextBoundary()) {
    if (to > from) characters << QStringView(text).sliced(from, to - from);
    from = to;
  }
  return characters;
}

QString dialledNumber(const QString& written) {
  static const QRegularExpression notDialled(QStringLiteral("[^0-9+*#]"));
  return written.normalized(QString::NormalizationForm_KC).remove(notDialled);
}

int64_t integerValue(const QString& text) {
  using Limits = std::numeric_limits<int64_t>;
  auto at = text.begin();
  while (at != text.end() && at->isSpace()) ++at;
  const bool isNegative = at != text.end() && *at == '-';
  if (at != text.end() && (*at == '-' || *at == '+')) ++at;
  int64_t value = 0;  // kept negative, where there is room for one more
  for (; at != text.end() && *at >= '0' && *at <= '9'; ++at) {
    const int digit = at->unicode() - '0';
    if (value < (Limits::min() + digit) / 10) return isNegative ? Limits::min() : Limits::max();
    value = value * 10 - digit;
  }
  if (isNegative) return value;
  return value == Limits::min() ? Limits::max() : -value;
}

double doubleValue(const QString& text) {
  static const QRegularExpression number(
      QStringLiteral(R"(^\s*([+-]?(\d+(\.\d*)?|\.\d+)([eE][+-]?\d+)?))"));
  return number.match(text).captured(1).toDouble();
}

bool matches(const QString& text, const QString& pattern) {
  const QRegularExpression expression(pattern);
  return expression.isValid() && expression.match(text).hasMatch();
}

QString lastPathComponent(const QString& path) {
  QStringView left = path;
  while (left.size() > 1 && left.endsWith('/')) left.chop(1);
  const qsizetype slash = left.size() > 1 ? left.lastIndexOf('/') : -1;
  return left.sliced(slash + 1).toString();
}

QString pathExtension(const QString& path) {
  const QString name = lastPathComponent(path);
  const qsizetype dot = name.lastIndexOf('.');
  return dot > 0 ? name.mid(dot + 1) : QString("");
}

QString withoutPathExtension(const QString& path) {
  const QString extension = pathExtension(path);
  return extension.isEmpty() ? path : path.left(path.lastIndexOf('.' + extension));
}

}  // namespace platform
