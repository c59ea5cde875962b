#pragma once

#include <QFont>
#include <QPainter>
#include <QString>
#include <QTextLayout>
#include <functional>
#include <memory>
#include <optional>

#include "platform/ui/text/TextHistory.h"

namespace ui {

/// A part of a text in UTF-16 units.
struct TextRange {
  int start = 0;
  int length = 0;
  int end() const { return start + length; }
  bool operator==(const TextRange&) const = default;
};

/// The text under a caret: what typing, an input method, the clipboard and the keys do to it. Every
/// edit by a person goes through replace(). Main thread.
class TextEditor {
 public:
  enum class Key {
    backspace,
    erase,
    left,
    right,
    up,
    down,
    pageUp,
    pageDown,
    home,
    end,
    selectAll
  };

  /// Asked before each edit; a paste is one. No leaves the text alone.
  std::function<bool(TextRange range, const QString& replacement)> shouldChange;
  /// What there is room for of a text that is typed, pasted or no longer composed.
  std::function<QString(TextRange range, const QString& replacement)> fitting;
  /// After an edit by a person, not after setText().
  std::function<void()> changed;
  /// The caret or the look moved.
  std::function<void()> moved;

  const QString& text() const { return text_; }
  /// By code: calls no delegate. Ends composing.
  void setText(const QString& text);

  bool replace(TextRange range, const QString& text, bool composing);
  void type(const QString& text) { replace(target(), text, false); }
  /// What an input method is still working on; replaces its last proposal.
  void compose(const QString& proposal, int caret);
  void commit(const QString& text, int replaceFrom = 0, int replaceLength = 0);
  bool isComposing() const { return composing_.length > 0; }
  TextRange composing() const { return composing_; }

  TextRange selection() const;
  void select(TextRange range);
  QString selectedText() const { return text_.mid(selection().start, selection().length); }
  /// Far is by word, or to the end of the text.
  void press(Key key, bool extends, bool isFar = false);
  /// Asks and tells like any edit by a person. Passwords keep no history.
  void undo();
  void redo();
  /// What comes next is undone apart from what was typed so far.
  void endEdit() { history_.endEdit(); }
  void tap(QPointF point, int taps, bool extends = false);
  /// Selects from where the last tap was; after two whole words, after three whole lines.
  void dragTo(QPointF point);
  /// For the menu that opens there, which is about what is selected or the place.
  void pointTo(QPointF point);

  // Look
  void setFont(const QFont& font) { change(font_, font); }
  const QFont& font() const { return font_; }
  void setColor(const QColor& color) { change(color_, color); }
  const QColor& color() const { return color_; }
  void setSecure(bool secure);
  bool isSecure() const { return secure_; }
  void setWidth(double width) { change(width_, width); }
  /// How far Page Up and Page Down go.
  void setPageHeight(double height) { pageHeight_ = height; }
  /// Breaks lines at the width.
  void setMultiline(bool multiline) { change(multiline_, multiline); }
  bool isMultiline() const { return multiline_; }
  QSizeF size() const;
  QRectF caretRect() const;
  void paint(QPainter& painter, bool focused, bool caretShown, const QColor& tint) const;

 private:
  /// Where a line wraps between two letters, one index is two places on the screen.
  struct Place {
    int index = 0;
    bool endsLine = false;
  };

  struct Tap {
    int count = 0;  // 2 for the second of a double tap
    TextRange selected;
  };

  template <class T>
  void change(T& field, const T& value) {
    if (field == value) return;
    field = value;
    layout_.reset();
    if (moved) moved();
  }
  TextRange target() const { return isComposing() ? composing_ : selection(); }
  void textChanged(int caret);
  void apply(TextRange range, const QString& text, bool wasComposing);
  void restore(const TextHistory::Edit* last, bool undoes);
  QTextLayout& layout() const;
  QString shown() const;
  QTextLine caretLine() const;
  QTextLine lineAt(double y) const;
  Place endOf(const QTextLine& line) const;
  Place placeIn(const QTextLine& line, double x) const;
  Place placeAt(QPointF point) const;
  bool isBelowText(QPointF point) const { return multiline_ && point.y() > size().height(); }
  /// The word there, or the line after three taps. A password is one word.
  TextRange partAt(int letter) const;
  Place stepped(Key key, bool isFar) const;
  Place steppedByLines(int count) const;
  double column() const;
  void moveTo(Place place, bool extends, std::optional<double> column = {});

  QString text_;
  QFont font_;
  QColor color_ = Qt::black;
  TextRange composing_;
  TextHistory history_;
  bool isRestoring_ = false;
  int anchor_ = 0;  // the selection lies between this and the caret
  Place caret_;
  std::optional<double> column_;  // which Up and Down keep past shorter lines
  std::optional<Tap> lastTap_;    // since the text was changed
  double width_ = 0;
  double pageHeight_ = 0;
  bool secure_ = false;
  bool multiline_ = false;
  mutable std::unique_ptr<QTextLayout> layout_;
};

}  // namespace ui
