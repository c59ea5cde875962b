#pragma once

#include <QSize>
#include <QString>

namespace platform::photos::testing {

/// Puts a small JPEG file, unlike that of any other number, at the path, as a camera would. It was
/// taken `number` minutes after a fixed day in 2017. Call PhotoLibrary::rescan() afterwards.
void writePhoto(const QString& path, int number, QSize size = {320, 240});

}  // namespace platform::photos::testing
