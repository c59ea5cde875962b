#include "platform/ui/layout/Pin.h"

#include "platform/ui/view/View.h"

namespace ui {

const View* Pin::parent() const {
  return view_->parent();
}

Pin& Pin::edges(const QMarginsF& insets) {
  return left(insets.left()).top(insets.top()).right(insets.right()).bottom(insets.bottom());
}

Pin& Pin::width(double value, Relation relation) {
  return to(Attribute::width, nullptr, Attribute::none, value, relation);
}
Pin& Pin::height(double value, Relation relation) {
  return to(Attribute::height, nullptr, Attribute::none, value, relation);
}

Pin& Pin::to(Attribute attribute, const View* other, Attribute otherAttribute, double constant,
             Relation relation, double multiplier) {
  const ConstraintPtr rule = Constraint::make(
      {view_, attribute, relation, const_cast<View*>(other), otherAttribute, multiplier, constant});
  if (rule) rule->activate();
  return *this;
}

}  // namespace ui
