#pragma once

#include "platform/documents/SandboxConverter.h"

namespace platform {

/// Turns office files into PDF with LibreOffice. Any thread.
class OfficeConverter : public SandboxConverter {
 public:
  explicit OfficeConverter(QString cacheFolder);

 private:
  bool accepts(QFile& file, const QString& extension) const override;
};

}  // namespace platform
