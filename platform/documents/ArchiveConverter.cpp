#include "platform/documents/ArchiveConverter.h"

namespace platform {
namespace {

constexpr const char* kArchiveScript =
    "for archive in /in/*; do "
    "bsdtar -cf - --format=zip --options=zip:compression=store @\"$archive\"; done";

}  // namespace

ArchiveConverter::ArchiveConverter(QString cacheFolder)
    : SandboxConverter(std::move(cacheFolder), kArchiveScript, ".zip") {}

bool ArchiveConverter::accepts(QFile& file, const QString&) const {
  const QByteArray head = file.peek(8);
  return head.startsWith("Rar!\x1A\x07") || head.startsWith("7z\xBC\xAF\x27\x1C");
}

}  // namespace platform
