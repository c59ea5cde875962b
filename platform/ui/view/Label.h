#pragma once

#include <QFont>
#include <QTextLayout>
#include <memory>
#include <vector>

#include "platform/ui/view/View.h"

namespace ui {

/// A piece of text with a look of its own.
struct TextRun {
  QString text;
  QFont font;
  QColor color;
  bool underline = false;
  bool strikeOut = false;
};

enum class Truncation { end, middle, start, clip };

/// Text laid out in lines: what labels, buttons and fields paint. Keeps the last result.
class TextBlock {
 public:
  void setRuns(std::vector<TextRun> runs);
  const std::vector<TextRun>& runs() const { return runs_; }
  QString text() const;
  void setAlignment(Qt::Alignment alignment) { change(alignment_, alignment); }
  void setLines(int lines) { change(lines_, lines); }
  void setTruncation(Truncation truncation) { change(truncation_, truncation); }
  /// Lines of about the same length, which cut no word.
  void setBalanced(bool balanced) { change(balanced_, balanced); }

  /// The room it takes at this width, rounded up to pixels; 0 is without limit.
  QSizeF size(double width) const;
  /// Vertically centred.
  void paint(QPainter& painter, const QRectF& rect) const;
  /// The index of the letter at this point of the painted rectangle, -1 beside the text.
  int indexAt(QPointF point, const QRectF& rect) const;

 private:
  template <class T>
  void change(T& field, T value) {
    if (field == value) return;
    field = value;
    laidOut_ = -1;
  }
  void layOut(double width) const;

  std::vector<TextRun> runs_;
  Qt::Alignment alignment_ = Qt::AlignLeft;
  Truncation truncation_ = Truncation::end;
  int lines_ = 1;
  bool balanced_ = false;

  mutable double laidOut_ = -1;
  mutable std::unique_ptr<QTextLayout> layout_;
  mutable QSizeF size_;
};

/// Shows text.
class Label : public View {
 public:
  Label();
  explicit Label(const QString& text, const QFont& font = {}, const QColor& color = {});

  QString text() const { return block_.text(); }
  void setText(const QString& text);
  void setRuns(std::vector<TextRun> runs);
  const QFont& font() const { return font_; }
  void setFont(const QFont& font);
  const QColor& textColor() const { return color_; }
  void setTextColor(const QColor& color);
  void setAlignment(Qt::Alignment alignment);
  /// 0 is as many as fit.
  void setLines(int lines);
  void setTruncation(Truncation truncation);
  void setBalanced(bool balanced);
  /// Room between the view's edges and the text.
  void setInsets(const QMarginsF& insets);
  /// Letters that respond to a tap; the label then takes touches.
  void setLink(int start, int length, std::function<void()> tapped);

  void paint(QPainter& painter, const QRectF& rect) override;
  QSizeF sizeThatFits(QSizeF available) const override;
  QSizeF intrinsicSize() const override;
  void touchesBegan(const Touch& touch) override;
  void touchesEnded(const Touch& touch) override;
  QString shownText() const override { return text(); }

 private:
  void rebuild();
  void changed();
  bool isOnLink(const Touch& touch) const;

  TextBlock block_;
  QString text_;
  bool plain_ = true;
  QFont font_;
  QColor color_;
  QMarginsF insets_;
  int linkStart_ = 0;
  int linkLength_ = 0;
  std::function<void()> linkTapped_;
};

}  // namespace ui
