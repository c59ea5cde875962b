#pragma once

#include <QTextBlock>
#include <QTextDocument>

/// Attributed text as HTML, and the variants of its fonts. On the document's thread.
/// The app does not use it yet.
namespace richtext {

/// One <p> for each paragraph, one <font> for each run.
QString htmlString(const QTextDocument& text);
/// The paragraphs that the range touches, in order.
QList<QTextBlock> rangeOfParagraphsFromTextRange(const QTextDocument& text, int location,
                                                 int length);
/// Null for the natural alignment.
QString htmlTextAlignmentString(Qt::Alignment alignment);
QString htmlRgbColor(const QColor& color);

/// What is not given is taken from the font that the traits are applied to.
struct FontTraits {
  std::optional<bool> bold;
  std::optional<bool> italic;
  std::optional<QString> name;
  std::optional<double> size;
};
/// Italic is a shear, also in families that have an italic face.
QFont fontWithTraits(QFont font, const FontTraits& traits);

}  // namespace richtext
