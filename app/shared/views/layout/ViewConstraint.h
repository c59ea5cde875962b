#pragma once

#include <QStringList>

#include "app/shared/views/layout/ZVVFLParser.h"

namespace views {

/// Layouts written in the language of ZVVFLParser. Main thread.
/// The app does not use it yet.

/// In the order of the lines, not yet active. Lines that cannot be read are left out.
std::vector<ui::ConstraintPtr> constraintsWithCustomVFL(const QStringList& lines,
                                                        const VFLMetrics& metrics,
                                                        const VFLViews& views);

/// Adds the views that have no parent yet, in the order of their names, and activates the lines.
/// "superview" names the container, unless `views` has such an entry.
void addSubviews(ui::View& container, VFLViews views, const QStringList& lines,
                 const VFLMetrics& metrics = {});

}  // namespace views
