#include "platform/foundation/text/FileSize.h"

#include <QLocale>

namespace platform {

QString fileSizeText(int64_t bytes) {
  return QLocale::c()
      .formattedDataSize(bytes, 1, QLocale::DataSizeTraditionalFormat)
      .replace("bytes", "B")
      .replace("kB", "KB")
      .remove(".0")
      .remove(' ');
}

}  // namespace platform
