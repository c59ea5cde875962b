#pragma once

#include <QMarginsF>
#include <QSizeF>

#include "platform/ui/layout/Constraint.h"

namespace ui {

/// Writes constraints for one view, mostly against its parent, in the order they are read:
///   Pin(title).left(12).below(icon, 8).height(20);
/// Each is in force at once. The view must have its parent already.
class Pin {
 public:
  explicit Pin(const std::shared_ptr<View>& view) : view_(view.get()) {}
  explicit Pin(View* view) : view_(view) {}

  Pin& edges(const QMarginsF& insets = {});
  Pin& left(double gap = 0) { return to(Attribute::left, parent(), Attribute::left, gap); }
  Pin& top(double gap = 0) { return to(Attribute::top, parent(), Attribute::top, gap); }
  Pin& right(double gap = 0) { return to(Attribute::right, parent(), Attribute::right, -gap); }
  Pin& bottom(double gap = 0) { return to(Attribute::bottom, parent(), Attribute::bottom, -gap); }
  Pin& centerX(double shift = 0) {
    return to(Attribute::centerX, parent(), Attribute::centerX, shift);
  }
  Pin& centerY(double shift = 0) {
    return to(Attribute::centerY, parent(), Attribute::centerY, shift);
  }
  Pin& center() { return centerX().centerY(); }

  Pin& below(const View* other, double gap = 0) {
    return to(Attribute::top, other, Attribute::bottom, gap);
  }
  Pin& above(const View* other, double gap = 0) {
    return to(Attribute::bottom, other, Attribute::top, -gap);
  }
  Pin& after(const View* other, double gap = 0) {
    return to(Attribute::left, other, Attribute::right, gap);
  }

  Pin& width(double value, Relation relation = Relation::equal);
  Pin& height(double value, Relation relation = Relation::equal);
  Pin& size(QSizeF size) { return width(size.width()).height(size.height()); }
  /// Any other rule.
  Pin& to(Attribute attribute, const View* other, Attribute otherAttribute, double constant = 0,
          Relation relation = Relation::equal, double multiplier = 1);

 private:
  const View* parent() const;

  View* view_;
};

}  // namespace ui
