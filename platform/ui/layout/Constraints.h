#pragma once

#include <vector>

#include "platform/ui/layout/Constraint.h"

namespace ui {

/// The rules that one view holds for those below it. Solves each axis by elimination; where rules
/// contradict, the lower priority gives way, then the later one.
class Constraints {
 public:
  explicit Constraints(View& owner) : owner_(owner) {}

  void add(const ConstraintPtr& constraint);
  /// Places the views. The same numbers as last time are not solved again.
  void solve();

 private:
  void collect(View& view, std::vector<View*>& views, std::vector<Constraint*>& rules) const;
  std::vector<double> solveAxis(bool horizontal, const std::vector<View*>& views,
                                const std::vector<Constraint*>& rules,
                                const std::vector<double>& widths) const;

  View& owner_;
  std::vector<ConstraintPtr> all_;
  std::vector<double> inputs_;
  std::vector<double> solution_;
};

}  // namespace ui
