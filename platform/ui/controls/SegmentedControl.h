#pragma once

#include <QStringList>

#include "platform/ui/controls/Control.h"

namespace ui {

/// A row of titles of which one is chosen. It is lower than a finger, so it also takes touches a
/// little above and below.
class SegmentedControl : public Control {
 public:
  explicit SegmentedControl(const QStringList& titles = {});

  const QStringList& titles() const { return titles_; }
  int selectedIndex() const { return selected_; }
  /// By code, without an event; -1 for none.
  void setSelectedIndex(int index);
  /// Of the titles that are not chosen, and of the lines; both are the tint colour at first.
  void setRestingColors(const QColor& title, const QColor& line);
  QRectF segmentFrame(int index) const;

  void paint(QPainter& painter, const QRectF& rect) override;
  QSizeF intrinsicSize() const override;
  bool contains(QPointF point) const override;

 protected:
  void endTracking(const Touch& touch) override;

 private:
  QStringList titles_;
  QColor titleColor_;
  QColor lineColor_;
  int selected_ = 0;
};

}  // namespace ui
