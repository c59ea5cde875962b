#pragma once

#include "platform/documents/SandboxConverter.h"

namespace platform {

/// Turns RAR and 7z archives into zip archives with the same files, for unzip() and zipEntries().
/// Any thread.
class ArchiveConverter final : public SandboxConverter {
 public:
  explicit ArchiveConverter(QString cacheFolder);

 private:
  bool accepts(QFile& file, const QString& extension) const override;
};

}  // namespace platform
