#include "platform/ui/layout/Constraint.h"

#include "platform/ui/layout/Constraints.h"
#include "platform/ui/view/View.h"

namespace ui {
namespace {

enum class Kind { none, x, y, width, height };

Kind kindOf(Attribute attribute) {
  switch (attribute) {
    case Attribute::left:
    case Attribute::right:
    case Attribute::leading:
    case Attribute::trailing:
    case Attribute::centerX:
      return Kind::x;
    case Attribute::top:
    case Attribute::bottom:
    case Attribute::centerY:
    case Attribute::baseline:
      return Kind::y;
    case Attribute::width:
      return Kind::width;
    case Attribute::height:
      return Kind::height;
    case Attribute::none:
      return Kind::none;
  }
  return Kind::none;
}

bool isSize(Kind kind) {
  return kind == Kind::width || kind == Kind::height;
}

std::weak_ptr<Object> weak(View* view) {
  return view ? view->weak_from_this() : std::weak_ptr<Object>();
}

}  // namespace

ConstraintPtr Constraint::make(const Rule& rule) {
  const Kind first = kindOf(rule.attribute);
  const Kind second = kindOf(rule.secondAttribute);
  if (!rule.first || first == Kind::none) return nullptr;
  if (!rule.second && !isSize(first)) return nullptr;
  if (rule.second && first != second && !(isSize(first) && isSize(second))) return nullptr;
  return std::make_shared<Constraint>(rule);
}

Constraint::Constraint(const Rule& rule)
    : rule_(rule), first_(weak(rule.first)), second_(weak(rule.second)) {}

void Constraint::activate() {
  if (!isWhole()) return;
  View* owner = rule_.first->parent() ? rule_.first->parent() : rule_.first;
  while (rule_.second && !rule_.second->isInside(owner) && owner->parent()) {
    owner = owner->parent();
  }
  if (owner != rule_.first) rule_.first->setConstrained(true);
  owner->constraints().add(shared_from_this());
  owner->constraintsChanged();
}

bool Constraint::isHorizontal() const {
  const Kind kind = kindOf(rule_.attribute);
  return kind == Kind::x || kind == Kind::width;
}

bool Constraint::isWhole() const {
  return !first_.expired() && (!rule_.second || !second_.expired());
}

}  // namespace ui
