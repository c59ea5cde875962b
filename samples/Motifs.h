#pragma once

#include <QImage>

namespace samples {

/// One of fourteen motifs, in turn; the number also varies its colours, arrangement and crop.
QImage paintMotif(int number, QSize size);

}  // namespace samples
