#include "platform/ui/text/TextEditor.h"

#include <QTextBoundaryFinder>
#include <algorithm>

#include "platform/ui/view/Fonts.h"

namespace ui {

/// The text is another one, in which no place of the old one means anything.
void TextEditor::textChanged(int caret) {
  anchor_ = caret;
  caret_ = {caret};
  column_.reset();
  lastTap_.reset();
  layout_.reset();
}

void TextEditor::setText(const QString& text) {
  composing_ = {};
  text_ = text;
  history_.clear();
  textChanged(static_cast<int>(text.size()));
  if (moved) moved();
}

void TextEditor::apply(TextRange range, const QString& text, bool wasComposing) {
  if (!secure_ && !isRestoring_) {
    const bool wasSelected = range.length > 0 && range == selection();
    history_.add(text_, {range.start, text_.mid(range.start, range.length), text, wasSelected},
                 wasComposing);
    if (wasComposing && !isComposing()) history_.endEdit();
  }
  text_.replace(range.start, range.length, text);
  if (text_.isNull()) text_ = QStringLiteral("");
  textChanged(range.start + static_cast<int>(text.size()));
}

bool TextEditor::replace(TextRange range, const QString& whole, bool composing) {
  const int size = static_cast<int>(text_.size());
  range.start = std::clamp(range.start, 0, size);
  range.length = std::clamp(range.length, 0, size - range.start);
  const bool mustFit = fitting && !composing && !isRestoring_;
  const QString text = mustFit ? fitting(range, whole) : whole;
  if (text.isEmpty() && !whole.isEmpty()) return false;
  if (range.length == 0 && text.isEmpty()) {
    composing_ = {};
    return true;
  }
  const auto ask = shouldChange;
  const QString before = text_;
  if (ask && !ask(range, text)) return false;
  if (text_ != before) return false;  // the answer came with a text of its own
  const bool wasComposing = isComposing();
  composing_ = composing ? TextRange{range.start, static_cast<int>(text.size())} : TextRange();
  apply(range, text, wasComposing);
  if (const auto tell = changed) tell();
  if (moved) moved();
  return true;
}

void TextEditor::compose(const QString& proposal, int caret) {
  if (proposal.isEmpty() && !isComposing()) return;
  if (!replace(target(), proposal, true)) return;
  if (isComposing()) {
    anchor_ = composing_.start + std::clamp<int>(caret, 0, composing_.length);
    caret_ = {anchor_};
  }
  if (moved) moved();
}

void TextEditor::commit(const QString& text, int replaceFrom, int replaceLength) {
  TextRange range = target();
  if (replaceLength > 0) {
    range.start += replaceFrom;
    range.length = replaceLength;
  }
  const bool refused = !replace(range, text, false);
  if (refused && isComposing()) replace(composing_, QString(), false);  // must not stay
}

TextRange TextEditor::selection() const {
  return {std::min(anchor_, caret_.index), std::abs(caret_.index - anchor_)};
}

void TextEditor::select(TextRange range) {
  const int size = static_cast<int>(text_.size());
  anchor_ = std::clamp(range.start, 0, size);
  moveTo({std::clamp(range.end(), 0, size)}, true);
}

void TextEditor::moveTo(Place place, bool extends, std::optional<double> column) {
  history_.endEdit();
  caret_ = place;
  column_ = column;
  if (!extends) anchor_ = place.index;
  if (moved) moved();
}

QTextLine TextEditor::caretLine() const {
  const QTextLayout& lines = layout();
  const QTextLine line = lines.lineForTextPosition(caret_.index);
  const bool isAbove = caret_.endsLine && line.textStart() == caret_.index && line.lineNumber() > 0;
  return isAbove ? lines.lineAt(line.lineNumber() - 1) : line;
}

/// Before the space or break at which the next line begins.
TextEditor::Place TextEditor::endOf(const QTextLine& line) const {
  const int end = line.textStart() + line.textLength();
  if (line.lineNumber() + 1 == layout().lineCount()) return {end};
  return text_[end - 1].isSpace() ? Place{end - 1} : Place{end, true};
}

/// The layout takes what lies right of a line that wraps for the place before its last letter.
TextEditor::Place TextEditor::placeIn(const QTextLine& line, double x) const {
  const auto distance = [&](int index) { return std::abs(line.cursorToX(index) - x); };
  const Place end = endOf(line);
  const int index = line.xToCursor(x);
  return distance(end.index) <= distance(index) ? end : Place{index};
}

double TextEditor::column() const {
  return column_.value_or(caretLine().cursorToX(caret_.index));
}

TextEditor::Place TextEditor::steppedByLines(int count) const {
  const QTextLayout& lines = layout();
  const QTextLine line = caretLine();
  const int number = line.lineNumber() + count;
  if (number < 0) return {0};
  if (number >= lines.lineCount()) return {static_cast<int>(text_.size())};
  return placeIn(lines.lineAt(number), column());
}

TextEditor::Place TextEditor::stepped(Key key, bool isFar) const {
  QTextLayout& lines = layout();
  const auto mode = isFar ? QTextLayout::SkipWords : QTextLayout::SkipCharacters;
  const int page = std::max(static_cast<int>(pageHeight_ / lineHeight(font_)), 1);
  switch (key) {
    case Key::left:
    case Key::backspace:
      return {lines.previousCursorPosition(caret_.index, mode)};
    case Key::right:
    case Key::erase:
      return {lines.nextCursorPosition(caret_.index, mode)};
    case Key::home:
      return {isFar ? 0 : caretLine().textStart()};
    case Key::end:
      return isFar ? Place{static_cast<int>(text_.size())} : endOf(caretLine());
    case Key::up:
      return steppedByLines(-1);
    case Key::down:
      return steppedByLines(1);
    case Key::pageUp:
      return steppedByLines(-page);
    case Key::pageDown:
      return steppedByLines(page);
    case Key::selectAll:
      return caret_;
  }
  return caret_;
}

void TextEditor::press(Key key, bool extends, bool isFar) {
  const TextRange chosen = selection();
  if (key == Key::selectAll) return select({0, static_cast<int>(text_.size())});
  if (key == Key::backspace || key == Key::erase) {
    TextRange range = chosen;
    if (range.length == 0) {
      const int other = stepped(key, isFar).index;
      range = {std::min(other, anchor_), std::abs(other - anchor_)};
    }
    if (range.length > 0) replace(range, QString(), false);
    return;
  }
  const bool isStep = !extends && !isFar && (key == Key::left || key == Key::right);
  const bool collapses = isStep && chosen.length > 0;
  const Place side{key == Key::left ? chosen.start : chosen.end()};
  const bool isByLines =
      key == Key::up || key == Key::down || key == Key::pageUp || key == Key::pageDown;
  moveTo(collapses ? side : stepped(key, isFar), extends,
         isByLines ? std::optional(column()) : std::nullopt);
}

void TextEditor::restore(const TextHistory::Edit* last, bool undoes) {
  if (!last) return;
  const TextHistory::Edit edit = *last;  // whoever hears of it may set another text
  const QString& gone = undoes ? edit.inserted : edit.removed;
  const QString& back = undoes ? edit.removed : edit.inserted;
  isRestoring_ = true;
  const bool refused = !replace({edit.start, static_cast<int>(gone.size())}, back, false);
  isRestoring_ = false;
  if (refused) {
    undoes ? history_.redo() : history_.undo();
  } else if (undoes && edit.wasSelected && text_.mid(edit.start, back.size()) == back) {
    select({edit.start, static_cast<int>(back.size())});
  }
}

void TextEditor::undo() {
  if (!isComposing()) restore(history_.undo(), true);
}

void TextEditor::redo() {
  if (!isComposing()) restore(history_.redo(), false);
}

QTextLine TextEditor::lineAt(double y) const {
  const QTextLayout& lines = layout();
  int number = 0;
  const auto isAbove = [y](const QTextLine& line) { return y > line.y() + line.height(); };
  while (number + 1 < lines.lineCount() && isAbove(lines.lineAt(number))) ++number;
  return lines.lineAt(number);
}

/// Whoever taps below a text means to go on with it.
TextEditor::Place TextEditor::placeAt(QPointF point) const {
  if (isBelowText(point)) return {static_cast<int>(text_.size())};
  return placeIn(lineAt(point.y()), point.x());
}

TextRange TextEditor::partAt(int letter) const {
  if (lastTap_->count > 2 || secure_) {
    const auto start = static_cast<int>(text_.left(letter).lastIndexOf('\n')) + 1;
    return {start, static_cast<int>(text_.mid(start).section('\n', 0, 0).size())};
  }
  QTextBoundaryFinder words(QTextBoundaryFinder::Word, text_);
  words.setPosition(letter);
  const int start = words.isAtBoundary() ? letter : static_cast<int>(words.toPreviousBoundary());
  words.setPosition(letter);
  return {start, std::max(static_cast<int>(words.toNextBoundary()) - start, 0)};
}

void TextEditor::tap(QPointF point, int taps, bool extends) {
  lastTap_ = Tap{taps, {}};
  if (isBelowText(point)) return moveTo(placeAt(point), extends);
  const int letter = lineAt(point.y()).xToCursor(point.x(), QTextLine::CursorOnCharacter);
  const bool isWord = secure_ || (letter < text_.size() && !text_[letter].isSpace());
  const bool isPart = taps > 2 || (taps == 2 && isWord);
  if (!isPart || extends) return moveTo(placeAt(point), extends);
  lastTap_->selected = partAt(letter);
  select(lastTap_->selected);
}

void TextEditor::dragTo(QPointF point) {
  if (!lastTap_) return;
  const auto& [taps, tapped] = *lastTap_;
  const Place place = placeAt(point);
  if (tapped.length == 0) return moveTo(place, true);
  const TextRange part = partAt(place.index);
  const int end = taps == 2 && part.start == place.index ? part.start : part.end();
  const bool isBefore = place.index < tapped.start;
  anchor_ = isBefore ? tapped.end() : tapped.start;
  moveTo({isBefore ? part.start : std::max(end, tapped.end())}, true);
}

void TextEditor::pointTo(QPointF point) {
  const TextRange chosen = selection();
  const int place = placeAt(point).index;
  const bool isSelected = chosen.length > 0 && chosen.start <= place && place <= chosen.end();
  if (!isSelected) tap(point, 1);
}

// --- Look ---

void TextEditor::setSecure(bool secure) {
  if (secure != secure_) history_.clear();
  change(secure_, secure);
}

QString TextEditor::shown() const {
  if (secure_) return QString(text_.size(), QChar(0x2022));
  QString text = withNarrowApostrophes(text_);
  return text.replace('\n', multiline_ ? QChar::LineSeparator : QChar::Space);
}

QTextLayout& TextEditor::layout() const {
  if (layout_) return *layout_;
  layout_ = std::make_unique<QTextLayout>(shown(), font_);
  layout_->setCacheEnabled(true);
  QTextOption option(Qt::AlignLeft);
  option.setWrapMode(multiline_ ? QTextOption::WrapAtWordBoundaryOrAnywhere : QTextOption::NoWrap);
  option.setUseDesignMetrics(true);
  layout_->setTextOption(option);
  const double height = lineHeight(font_);
  double y = 0;
  layout_->beginLayout();
  for (QTextLine line = layout_->createLine(); line.isValid(); line = layout_->createLine()) {
    line.setLineWidth(multiline_ ? std::max(width_, 10.0) : 1e6);
    line.setPosition(QPointF(0, y + (height - line.height()) / 2));
    y += height;
  }
  layout_->endLayout();
  return *layout_;
}

QSizeF TextEditor::size() const {
  QTextLayout& lines = layout();
  const double height = lineHeight(font_);
  double widest = 0;
  for (int i = 0; i < lines.lineCount(); ++i) {
    widest = std::max(widest, lines.lineAt(i).naturalTextWidth());
  }
  return {widest, height * std::max(lines.lineCount(), 1)};
}

QRectF TextEditor::caretRect() const {
  const QTextLine line = caretLine();
  const double height = lineHeight(font_);
  const double middle = line.y() + line.height() / 2;
  // Inside the text, since nobody repaints what lies outside a field.
  const double x = std::max(line.cursorToX(caret_.index) - 1, 0.0);
  return {x, middle - height / 2, 2, height};
}

void TextEditor::paint(QPainter& painter, bool focused, bool caretShown, const QColor& tint) const {
  QTextLayout& lines = layout();
  QList<QTextLayout::FormatRange> formats;
  const TextRange chosen = selection();
  if (focused && chosen.length > 0) {
    QTextLayout::FormatRange range{chosen.start, chosen.length, {}};
    QColor back = tint;
    back.setAlphaF(0.25f);
    range.format.setBackground(back);
    formats.push_back(range);
  }
  if (isComposing()) {
    QTextLayout::FormatRange range{composing_.start, composing_.length, {}};
    range.format.setFontUnderline(true);
    formats.push_back(range);
  }
  painter.setPen(color_);
  lines.draw(&painter, QPointF(), formats, painter.clipBoundingRect());
  if (focused && caretShown && chosen.length == 0) painter.fillRect(caretRect(), tint);
}

}  // namespace ui
