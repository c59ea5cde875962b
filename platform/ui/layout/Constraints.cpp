#include "platform/ui/layout/Constraints.h"

#include <algorithm>
#include <cmath>

#include "platform/ui/view/View.h"

namespace ui {
namespace {

constexpr double kNothing = 1e-7;
constexpr double kNaturalSize = 250;   // a view likes to be as large as its content
constexpr double kContentShows = 750;  // and dislikes to be smaller

/// Equations with one unknown solved out of each as it comes.
class System {
 public:
  explicit System(size_t unknowns) : unknowns_(unknowns), rowOf_(unknowns, -1) {}

  /// One that contradicts those before it is left out.
  void add(std::vector<double> row) {
    for (size_t i = 0; i < unknowns_; ++i) {
      if (rowOf_[i] >= 0 && row[i] != 0) subtract(row, rows_[rowOf_[i]], row[i]);
    }
    const auto largest =
        std::max_element(row.begin(), row.begin() + static_cast<long>(unknowns_),
                         [](double a, double b) { return std::abs(a) < std::abs(b); });
    const auto unknown = static_cast<size_t>(largest - row.begin());
    if (unknown >= unknowns_ || std::abs(*largest) < kNothing) return;
    const double factor = 1 / *largest;
    for (double& value : row) value *= factor;
    for (auto& other : rows_) {
      if (other[unknown] != 0) subtract(other, row, other[unknown]);
    }
    rowOf_[unknown] = static_cast<int>(rows_.size());
    rows_.push_back(std::move(row));
  }

  std::vector<double> solution() const {
    std::vector<double> values(unknowns_);
    for (size_t i = 0; i < unknowns_; ++i) {
      if (rowOf_[i] >= 0) values[i] = rows_[rowOf_[i]][unknowns_];
    }
    return values;
  }

 private:
  void subtract(std::vector<double>& row, const std::vector<double>& other, double times) const {
    for (size_t i = 0; i <= unknowns_; ++i) row[i] -= other[i] * times;
  }

  size_t unknowns_;
  std::vector<int> rowOf_;
  std::vector<std::vector<double>> rows_;
};

struct Equation {
  std::vector<double> row;  // coefficients, then the constant
  Relation relation;
  double priority;
};

bool isBroken(const Equation& limit, const std::vector<double>& values) {
  if (limit.relation == Relation::equal) return false;
  double sum = -limit.row.back();
  for (size_t i = 0; i < values.size(); ++i) sum += limit.row[i] * values[i];
  return limit.relation == Relation::lessOrEqual ? sum > 0.001 : sum < -0.001;
}

/// One axis of a tree of views: unknown 2i is where view i begins in its parent, 2i + 1 its length.
class Axis {
 public:
  Axis(bool horizontal, View& root, const std::vector<View*>& views)
      : horizontal_(horizontal), root_(root), views_(views) {}

  Equation equationOf(const Constraint::Rule& rule) const {
    Equation equation{std::vector<double>(unknowns() + 1), rule.relation, rule.priority};
    equation.row.back() = rule.constant;
    addTerm(equation.row, rule.first, rule.attribute, 1);
    if (rule.second) {
      addTerm(equation.row, rule.second, rule.secondAttribute, -rule.multiplier);
    }
    return equation;
  }

  /// Gives one unknown a value.
  std::vector<double> rowOf(size_t unknown, double value) const {
    std::vector<double> row(unknowns() + 1);
    row[unknown] = 1;
    row.back() = value;
    return row;
  }

  /// Of the exact ones. What nobody says stays as it is.
  std::vector<double> solutionOf(const std::vector<Equation>& equations) const {
    System system(unknowns());
    for (const Equation& equation : equations) {
      if (equation.relation == Relation::equal) system.add(equation.row);
    }
    for (size_t i = 0; i < views_.size(); ++i) {
      const QRectF frame = views_[i]->frame();
      system.add(rowOf(i * 2, horizontal_ ? frame.x() : frame.y()));
      system.add(rowOf(i * 2 + 1, horizontal_ ? frame.width() : frame.height()));
    }
    return system.solution();
  }

 private:
  size_t unknowns() const { return views_.size() * 2; }

  void addTerm(std::vector<double>& row, View* view, Attribute attribute, double times) const {
    if (attribute == Attribute::width || attribute == Attribute::height) {
      // A width may depend on a height of the same axis only; the other axis is known by then.
      return addLength(row, view, attribute == Attribute::width, times);
    }
    addStart(row, view, times);
    if (attribute == Attribute::right || attribute == Attribute::bottom ||
        attribute == Attribute::trailing || attribute == Attribute::baseline) {
      addLength(row, view, horizontal_, times);
    }
    if (attribute == Attribute::centerX || attribute == Attribute::centerY) {
      addLength(row, view, horizontal_, times / 2);
    }
  }

  long indexOf(const View* view) const {
    const auto at = std::find(views_.begin(), views_.end(), view);
    return at == views_.end() ? -1 : at - views_.begin();
  }

  void addLength(std::vector<double>& row, View* view, bool width, double times) const {
    const long index = width == horizontal_ ? indexOf(view) : -1;
    if (index >= 0) {
      row[index * 2 + 1] += times;
    } else {
      row.back() -= times * (width ? view->width() : view->height());
    }
  }

  void addStart(std::vector<double>& row, View* view, double times) const {
    for (View* at = view; at && at != &root_; at = at->parent()) {
      const long index = indexOf(at);
      if (index >= 0) {
        row[index * 2] += times;
      } else {
        row.back() -= times * (horizontal_ ? at->frame().x() : at->frame().y());
      }
    }
  }

  bool horizontal_;
  View& root_;
  const std::vector<View*>& views_;
};

}  // namespace

void Constraints::add(const ConstraintPtr& constraint) {
  all_.push_back(constraint);
  inputs_.clear();
}

/// Rules of constrained views below belong to the same system; others solve their own.
void Constraints::collect(View& view, std::vector<View*>& views,
                          std::vector<Constraint*>& rules) const {
  if (view.constraints_) {
    auto& all = view.constraints_->all_;
    std::erase_if(all, [](const auto& constraint) { return !constraint->isWhole(); });
    for (const auto& constraint : all) rules.push_back(constraint.get());
  }
  for (const auto& child : view.children()) {
    if (!child->isConstrained()) continue;
    views.push_back(child.get());
    collect(*child, views, rules);
  }
}

void Constraints::solve() {
  if (owner_.isConstrained() && owner_.parent()) {
    for (View* view = owner_.parent(); view; view = view->parent()) {
      if (view->constraints_) return;  // solved with its parent
      if (!view->isConstrained()) break;
    }
  }
  std::vector<View*> views;
  std::vector<Constraint*> rules;
  collect(owner_, views, rules);
  if (views.empty()) return;

  std::vector<double> inputs{owner_.width(), owner_.height()};
  for (const View* view : views) {
    const QSizeF natural = view->intrinsicSize();
    inputs.insert(inputs.end(), {natural.width(), natural.height()});
  }
  for (const Constraint* constraint : rules) {
    const Constraint::Rule& rule = constraint->rule();
    inputs.insert(inputs.end(), {rule.constant, rule.priority});
    const View* other = rule.second;
    if (!other || other == &owner_ || other->isConstrained()) continue;
    const QRectF frame = other->frame();
    inputs.insert(inputs.end(), {frame.x(), frame.y(), frame.width(), frame.height()});
  }
  if (inputs != inputs_) {
    inputs_ = std::move(inputs);
    const auto across = solveAxis(true, views, rules, {});
    const auto down = solveAxis(false, views, rules, across);
    solution_.clear();
    for (size_t i = 0; i < views.size(); ++i) {
      solution_.insert(solution_.end(),
                       {across[i * 2], down[i * 2], across[i * 2 + 1], down[i * 2 + 1]});
    }
  }
  for (size_t i = 0; i < views.size(); ++i) {
    const double* values = &solution_[i * 4];
    views[i]->setFrame(QRectF(QPointF(values[0], values[1]),
                              QSizeF(std::max(values[2], 0.0), std::max(values[3], 0.0))));
  }
}

std::vector<double> Constraints::solveAxis(bool horizontal, const std::vector<View*>& views,
                                           const std::vector<Constraint*>& rules,
                                           const std::vector<double>& widths) const {
  const Axis axis(horizontal, owner_, views);
  std::vector<Equation> equations;
  for (const Constraint* constraint : rules) {
    if (constraint->isHorizontal() == horizontal) {
      equations.push_back(axis.equationOf(constraint->rule()));
    }
  }
  for (size_t i = 0; i < views.size(); ++i) {
    const QSizeF natural = views[i]->intrinsicSize();
    double length = horizontal ? natural.width() : natural.height();
    if (length < 0) continue;
    if (!horizontal) length = views[i]->sizeThatFits({widths[i * 2 + 1], 0}).height();
    const std::vector<double> row = axis.rowOf(i * 2 + 1, length);
    equations.push_back({row, Relation::equal, kNaturalSize});
    equations.push_back({row, Relation::greaterOrEqual, kContentShows});
  }
  std::stable_sort(equations.begin(), equations.end(),
                   [](const auto& a, const auto& b) { return a.priority > b.priority; });

  // Limits count only once they are broken; then they hold exactly.
  for (size_t round = 0;; ++round) {
    std::vector<double> values = axis.solutionOf(equations);
    const auto broken = std::find_if(equations.begin(), equations.end(),
                                     [&](const auto& each) { return isBroken(each, values); });
    if (broken == equations.end() || round > equations.size()) return values;
    broken->relation = Relation::equal;
  }
}

}  // namespace ui
