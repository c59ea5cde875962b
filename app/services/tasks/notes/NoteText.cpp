#include "app/services/tasks/notes/NoteText.h"

#include <QRegularExpression>

#include "app/common/text/Strings.h"
#include "platform/foundation/text/HtmlText.h"
#include "platform/foundation/text/Text.h"

namespace {

constexpr int kTitleWidth = 30;
constexpr int kSummaryWidth = 100;

QString shortened(const QString& summary) {
  const QString text = trim(summary);
  return text.size() > kSummaryWidth ? subStringByCharLen(text, kSummaryWidth) : text;
}

/// The summary is the rest of the line and what follows it.
NoteText split(QString line, const QString& following) {
  line.replace('\n', ' ');  // as a page shows it
  const QString title = shortenedByCharLen(line, kTitleWidth);
  const qsizetype sign = title == line ? 0 : 1;
  return {title, shortened(line.mid(title.size() - sign) + following)};
}

NoteText firstLine(const QString& html) {
  static const QRegularExpression lineBreak(
      "<br\\b[^>]*>|</?(div|p|li|blockquote|pre|t[dh]|h[1-6])\\b[^>]*>");
  qsizetype from = 0;
  // One search: each new one would check the whole text again.
  for (auto breaks = lineBreak.globalMatch(html); breaks.hasNext();) {
    const QRegularExpressionMatch found = breaks.next();
    const QString line = trim(flattenHTML(html.mid(from, found.capturedStart() - from)));
    from = found.capturedEnd();
    if (!line.isEmpty()) return split(line, flattenHTML(html.mid(from)));
  }
  return split(trim(flattenHTML(html)), {});
}

bool beginsWithPicture(const QString& html) {
  static const QRegularExpression element("<\\s*input|<\\s*img");
  const auto found = element.match(html);
  return found.hasMatch() && !found.captured().contains("input");
}

}  // namespace

NoteText getTitle(const QString& html) {
  NoteText text = firstLine(html);
  if (text.title.isEmpty() && beginsWithPicture(html)) {
    text.title = "图片笔记";
  }
  if (text.summary.isEmpty()) text.summary = text.title;
  return text;
}

QString flattenHTML(const QString& html, qsizetype maximum) {
  QString text;
  qsizetype done = 0;
  for (qsizetype tag = html.indexOf('<'); tag >= 0; tag = html.indexOf('<', done)) {
    const qsizetype end = html.indexOf('>', tag);
    if (end < 0) break;
    text += QStringView(html).sliced(done, tag - done);
    done = end + 1;
  }
  text = platform::decodedHtmlReferences(text + html.mid(done));
  return maximum < 0 ? text : platform::cut(text, maximum);
}
