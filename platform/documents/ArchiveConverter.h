#pragma once

#include "platform/documents/SandboxConverter.h"

namespace platform {

/// Turns zip, RAR and 7z archives into plain zip archives with the same files, for unzip() and
/// zipEntries(). Any thread.
class ArchiveConverter final : public SandboxConverter {
 public:
  explicit ArchiveConverter(QString cacheFolder);

  /// Whether an archive that cannot be converted needs a password. Blocks for seconds.
  static bool isLocked(const QString& archive);

 private:
  bool accepts(QFile& file, const QString& extension) const override;
};

}  // namespace platform
