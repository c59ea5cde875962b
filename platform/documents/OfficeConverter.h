#pragma once

#include "platform/documents/SandboxConverter.h"

namespace platform {

/// Turns office files into PDF with LibreOffice. Any thread.
class OfficeConverter : public SandboxConverter {
 public:
  explicit OfficeConverter(QString cacheFolder);

  /// Whether a document that cannot be converted needs a password. Reads it whole.
  static bool isLocked(const QString& document);

 private:
  bool accepts(QFile& file, const QString& extension) const override;
};

}  // namespace platform
