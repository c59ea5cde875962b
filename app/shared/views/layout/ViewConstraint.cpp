#include "app/shared/views/layout/ViewConstraint.h"

namespace views {

std::vector<ui::ConstraintPtr> constraintsWithCustomVFL(const QStringList& lines,
                                                        const VFLMetrics& metrics,
                                                        const VFLViews& views) {
  ZVVFLParser parser(views, metrics);
  std::vector<ui::ConstraintPtr> constraints;
  for (const QString& line : lines) {
    if (auto each = parser.parseLayoutConstraintWithVFLString(line)) constraints.push_back(each);
  }
  return constraints;
}

void addSubviews(ui::View& container, VFLViews views, const QStringList& lines,
                 const VFLMetrics& metrics) {
  for (const auto& [name, view] : views) {
    if (!view || view.get() == &container) continue;
    if (!view->parent()) container.add(view);
    view->setConstrained(true);
  }
  // Does not own the container, which may still be in its constructor.
  views.emplace("superview", ui::ViewPtr(ui::ViewPtr(), &container));
  for (const auto& each : constraintsWithCustomVFL(lines, metrics, views)) each->activate();
}

}  // namespace views
