#include "app/features/notes/richtext/RichText.h"

namespace richtext {
namespace {

QString pixels(const char* property, double points) {
  return QString("%1:%2px; ").arg(property).arg(qRound(points));
}

QString runHtml(const QTextFragment& run) {
  const QTextCharFormat format = run.charFormat();
  const QFont font = format.font();
  QString style = pixels("font-size", font.pixelSize() > 0 ? font.pixelSize() : font.pointSizeF());
  if (format.hasProperty(QTextFormat::ForegroundBrush)) {
    style += "color:" + htmlRgbColor(format.foreground().color()) + "; ";
  }
  if (format.hasProperty(QTextFormat::BackgroundBrush)) {
    style += "background-color:" + htmlRgbColor(format.background().color()) + "; ";
  }
  QString html = QString(R"(<font face="%1"  style=" %2" >%3</font>)")
                     .arg(font.family().toHtmlEscaped(), style, run.text().toHtmlEscaped());
  const std::pair<bool, QString> wrappers[] = {{font.bold(), "b"},
                                               {font.italic(), "i"},
                                               {font.underline(), "u"},
                                               {font.strikeOut(), "strike"}};
  for (const auto& [applies, tag] : wrappers) {
    if (applies) html = QString("<%1>%2</%1>").arg(tag, html);
  }
  return html;
}

QString paragraphHtml(const QTextBlock& paragraph) {
  const QTextBlockFormat format = paragraph.blockFormat();
  QString html = "<p ";
  if (const QString align = htmlTextAlignmentString(format.alignment()); !align.isNull()) {
    html += "align=\"" + align + "\" ";
  }
  html += "style=\"";
  const double firstLineIndent = format.leftMargin() + format.textIndent();
  if (firstLineIndent > 0) html += pixels("text-indent", format.textIndent());
  if (format.leftMargin() > 0) html += pixels("margin-left", format.leftMargin());
  html += " \">";
  for (auto run = paragraph.begin(); !run.atEnd(); ++run) html += runHtml(run.fragment());
  return html + "</p>";
}

}  // namespace

QString htmlString(const QTextDocument& text) {
  if (text.isEmpty()) return "";
  const int length = text.characterCount() - 1;  // a document ends with a separator of its own
  QString html;
  for (const QTextBlock& paragraph : rangeOfParagraphsFromTextRange(text, 0, length - 1)) {
    html += paragraphHtml(paragraph);
  }
  return html;
}

QList<QTextBlock> rangeOfParagraphsFromTextRange(const QTextDocument& text, int location,
                                                 int length) {
  QList<QTextBlock> paragraphs;
  for (QTextBlock next = text.findBlock(location);
       next.isValid() && next.position() <= location + length; next = next.next()) {
    paragraphs << next;
  }
  return paragraphs;
}

QString htmlTextAlignmentString(Qt::Alignment alignment) {
  static const QHash<int, QString> kNames = {{Qt::AlignLeft, "left"},
                                             {Qt::AlignHCenter, "center"},
                                             {Qt::AlignRight, "right"},
                                             {Qt::AlignJustify, "justify"}};
  return kNames.value(alignment & Qt::AlignHorizontal_Mask & ~Qt::AlignAbsolute);
}

QString htmlRgbColor(const QColor& color) {
  const QRgba64 wide = color.rgba64();
  return QString::asprintf("rgb(%d,%d,%d)", wide.red() / 257, wide.green() / 257,
                           wide.blue() / 257);
}

QFont fontWithTraits(QFont font, const FontTraits& traits) {
  if (traits.name) font.setFamily(*traits.name);
  if (traits.size) font.setPixelSize(qRound(*traits.size));
  if (traits.bold) font.setBold(*traits.bold);
  if (traits.italic) font.setStyle(*traits.italic ? QFont::StyleOblique : QFont::StyleNormal);
  return font;
}

}  // namespace richtext
