#pragma once

#include "platform/ui/controls/Control.h"
#include "platform/ui/text/TextInput.h"
#include "platform/ui/view/Label.h"

namespace ui {

class Button;
class TextField;

class TextFieldDelegate {
 public:
  virtual ~TextFieldDelegate() = default;
  virtual bool shouldBeginEditing(TextField&) { return true; }
  virtual void didBeginEditing(TextField&) {}
  virtual void didEndEditing(TextField&) {}
  virtual bool shouldChange(TextField&, TextRange /*range*/, const QString& /*replacement*/) {
    return true;
  }
  /// What of it there is room for. Not asked while it is composed.
  virtual QString fitting(TextField&, TextRange /*range*/, const QString& replacement) {
    return replacement;
  }
  virtual void returnPressed(TextField&) {}
};

enum class Showing { never, whileEditing, always };

/// One line to type into.
class TextField : public Control, public TextInput {
 public:
  TextField();

  void setDelegate(Weak<TextFieldDelegate> delegate) { delegate_ = delegate; }
  const QString& text() const { return const_cast<TextField*>(this)->editor().text(); }
  /// Fires nothing.
  void setText(const QString& text);
  void setPlaceholder(const QString& text);
  void setPlaceholder(std::vector<TextRun> runs);
  void setFont(const QFont& font);
  void setTextColor(const QColor& color) { editor().setColor(color); }
  void setSecure(bool secure) { editor().setSecure(secure); }
  void setInsets(const QMarginsF& insets) { relayout(insets_, insets); }

  void setClearButton(Showing showing);
  void setLeftView(ViewPtr view);
  void setRightView(ViewPtr view, Showing showing);
  const ViewPtr& rightView() const { return right_.view; }

  /// Where the text lies; subclasses move it.
  virtual QRectF textRect(const QRectF& bounds) const;

  View& inputView() override { return *this; }
  bool isEditable() const override { return isEnabled(); }
  void layout() override;
  void paint(QPainter& painter, const QRectF& rect) override;
  void didMoveToWindow() override { movedToWindow(); }
  QSizeF sizeThatFits(QSizeF available) const override;
  QSizeF intrinsicSize() const override;
  QString shownText() const override;

 protected:
  bool beginTracking(const Touch& touch) override;
  bool continueTracking(const Touch& touch) override;
  void endTracking(const Touch& touch) override;
  bool mayBegin() override;
  void began() override;
  void ended() override;
  bool returnPressed() override;
  QPointF textOrigin() const override;
  void caretMoved() override;

 private:
  struct Side {
    ViewPtr view;
    Showing showing = Showing::never;
  };
  bool shows(const Side& side) const;
  void clear();

  Weak<TextFieldDelegate> delegate_;
  TextBlock placeholder_;
  QMarginsF insets_;
  Side left_;
  Side right_;
  Side clear_;
  double scroll_ = 0;
};

}  // namespace ui
