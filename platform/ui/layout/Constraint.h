#pragma once

#include <memory>

#include "platform/ui/Object.h"

namespace ui {

class View;

enum class Attribute {
  none = 0,
  left = 1,
  right = 2,
  top = 3,
  bottom = 4,
  leading = 5,
  trailing = 6,
  width = 7,
  height = 8,
  centerX = 9,
  centerY = 10,
  baseline = 11,
};

enum class Relation { lessOrEqual = -1, equal = 0, greaterOrEqual = 1 };

inline constexpr double kRequired = 1000;

/// One rule about where views lie: first.attribute (relation) second.attribute × multiplier +
/// constant. Main thread.
class Constraint : public std::enable_shared_from_this<Constraint> {
 public:
  struct Rule {
    View* first = nullptr;
    Attribute attribute = Attribute::none;
    Relation relation = Relation::equal;
    View* second = nullptr;
    Attribute secondAttribute = Attribute::none;
    double multiplier = 1;
    double constant = 0;
    double priority = kRequired;
  };

  /// Null when the rule makes no sense: a position against a bare number, or attributes of
  /// different kinds.
  static std::shared_ptr<Constraint> make(const Rule& rule);
  explicit Constraint(const Rule& rule);

  /// Puts it in force, held by the nearest view that contains both. Its first view is placed by
  /// constraints from now on.
  void activate();

  const Rule& rule() const { return rule_; }
  bool isHorizontal() const;
  /// False once one of its views is gone.
  bool isWhole() const;

 private:
  const Rule rule_;
  const std::weak_ptr<Object> first_;
  const std::weak_ptr<Object> second_;
};

using ConstraintPtr = std::shared_ptr<Constraint>;

}  // namespace ui
