#pragma once

#include "platform/ui/lists/ScrollView.h"
#include "platform/ui/text/TextInput.h"
#include "platform/ui/view/Label.h"

namespace ui {

class TextView;

class TextViewDelegate {
 public:
  virtual ~TextViewDelegate() = default;
  virtual bool shouldBeginEditing(TextView&) { return true; }
  virtual void didBeginEditing(TextView&) {}
  virtual void didEndEditing(TextView&) {}
  /// Return is "\n".
  virtual bool shouldChange(TextView&, TextRange /*range*/, const QString& /*replacement*/) {
    return true;
  }
  virtual void didChange(TextView&) {}
};

/// Several lines to read or type, which scroll.
class TextView : public ScrollView, public TextInput {
 public:
  TextView();

  void setTextDelegate(Weak<TextViewDelegate> delegate) { delegate_ = delegate; }
  const QString& text() const { return const_cast<TextView*>(this)->editor().text(); }
  /// Fires nothing.
  void setText(const QString& text);
  void setFont(const QFont& font);
  void setPlaceholder(const QString& text);
  void setEditable(bool editable) { editable_ = editable; }
  void setTextInsets(const QMarginsF& insets) { relayout(insets_, insets); }

  View& inputView() override { return *this; }
  bool isEditable() const override { return editable_; }
  void layout() override;
  void paint(QPainter& painter, const QRectF& rect) override;
  void didMoveToWindow() override { movedToWindow(); }
  QSizeF sizeThatFits(QSizeF available) const override;
  void touchesBegan(const Touch& touch) override;
  void touchesMoved(const Touch& touch) override;
  void touchesEnded(const Touch& touch) override;
  QString shownText() const override { return text().isEmpty() ? placeholder_.text() : text(); }

 protected:
  bool mayBegin() override;
  void began() override;
  void ended() override;
  QPointF textOrigin() const override { return {insets_.left(), insets_.top()}; }
  void caretMoved() override;

 private:
  Weak<TextViewDelegate> delegate_;
  TextBlock placeholder_;
  QMarginsF insets_{5, 8, 5, 8};
  bool editable_ = true;
};

}  // namespace ui
