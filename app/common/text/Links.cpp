#include "app/common/text/Links.h"

#include "base/Text.h"
#include "platform/foundation/text/HtmlText.h"

namespace {

constexpr auto kReserved = ":/?#[]@!$&'()*+,;=";

/// The lines of the text; a break at the end begins no further one.
QStringList paragraphs(QString text) {
  text.replace("\r\n", "\n").replace('\r', '\n').replace(QChar(0x2029), '\n');
  QStringList lines = text.split('\n');
  if (lines.last().isEmpty()) lines.removeLast();
  return lines;
}

}  // namespace

QMap<QString, QString> stingToDictionaryWithInnerGlue(const QString& text, const QString& innerGlue,
                                                      const QString& outterGlue) {
  QMap<QString, QString> dictionary;
  for (const QString& piece : text.split(outterGlue)) {
    const QStringList parts = piece.split(innerGlue);
    if (parts.size() == 2) dictionary.insert(parts[0], parts[1]);
  }
  return dictionary;
}

QMap<QString, QString> stingToDictionaryWithInnerGlueUTF8Decode(const QString& text,
                                                                const QString& innerGlue,
                                                                const QString& outterGlue,
                                                                bool isCompatibleMode) {
  const auto raw = stingToDictionaryWithInnerGlue(text, innerGlue, outterGlue);
  QMap<QString, QString> dictionary;
  for (auto entry = raw.begin(); entry != raw.end(); ++entry) {
    QString value = entry.value();
    if (isCompatibleMode) value.replace('+', "%20");
    const QString decoded = platform::percentDecoded(value);
    dictionary.insert(entry.key().toLower(), decoded.isEmpty() ? entry.value() : decoded);
  }
  return dictionary;
}

QString urlEncode(const QString& text) {
  return platform::percentEncoded(text, "!$&'()*+,;=:@/?");
}

bool isPlainText(const QString& text) {
  const QString word = text.trimmed().section(' ', 0, 0);
  return !word.isEmpty() && platform::Url(word).scheme().isEmpty() && !word.startsWith("www");
}

platform::Url URLWithUTF8String(const QString& text) {
  const std::string bytes = text.toStdString();
  std::string escaped;
  for (size_t at = 0; at < bytes.size(); ++at) {
    // An escape that stands there already is not escaped once more.
    const bool isEscape =
        bytes[at] == '%' && base::fromHex(bytes.substr(at + 1, 2)).value_or("") != "";
    escaped += isEscape ? "%" : base::percentEncode({&bytes[at], 1}, kReserved);
  }
  return platform::Url(QString::fromStdString(escaped));
}

QString htmlStringFromText(const QString& text) {
  QString page =
      "<html><head><meta name=\"viewport\" content=\"user-scalable=no\" /></head>"
      "<body style='word-break:break-all;'><font size='10px'>";
  for (const QString& line : paragraphs(text)) page += platform::escapedForHtml(line) + "<br/>\n";
  return page + "</font></body></html>";
}

bool isAssetURL(const platform::Url& url) {
  return url.scheme() == "assets-library";
}

QString assetExtension(const platform::Url& url) {
  if (!isAssetURL(url)) return {};
  const QString mark = "&ext=";
  const qsizetype at = url.text().lastIndexOf(mark);
  return at < 0 ? url.text() : url.text().mid(at + mark.size());
}

QString assetIdString(const platform::Url& url) {
  const QString mark = "?id=";
  const qsizetype from = url.text().indexOf(mark);
  const qsizetype to = url.text().indexOf("&ext", from);
  if (!isAssetURL(url) || from < 0 || to < 0) return {};
  return url.text().mid(from + mark.size(), to - from - mark.size());
}
