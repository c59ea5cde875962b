#include "platform/documents/ArchiveConverter.h"

#include "platform/sandbox/Sandbox.h"

namespace platform {
namespace {

/// Reads everything first, since bsdtar packs damaged files anew without a word. Without a
/// password, even a wrong one, it would ask for it.
constexpr const char* kArchiveScript =
    "for archive in /in/*; do bsdtar --passphrase - -xOf \"$archive\" >/dev/null && "
    "bsdtar -cf - --format=zip --options=zip:compression=store @\"$archive\"; done";

/// Names of files stand before what it says of them.
constexpr const char* kLockScript =
    "bsdtar --passphrase - -xOf /in/archive 2>&1 >/dev/null | grep -qiE ': .*(crypt|passphrase)'";

}  // namespace

ArchiveConverter::ArchiveConverter(QString cacheFolder)
    : SandboxConverter(std::move(cacheFolder), kArchiveScript, ".zip") {}

bool ArchiveConverter::accepts(QFile& file, const QString&) const {
  const QByteArray head = file.peek(8);
  return head.startsWith("PK") || head.startsWith("Rar!\x1A\x07") ||
         head.startsWith("7z\xBC\xAF\x27\x1C");
}

bool ArchiveConverter::isLocked(const QString& archive) {
  const auto nothing = base::File::open("/dev/null", base::FileMode::readWrite);
  return nothing &&
         runInSandbox(
             {.script = kLockScript, .input = archive.toStdString(), .inputName = "archive"},
             *nothing);
}

}  // namespace platform
