#include "platform/documents/OfficeConverter.h"

#include <QCryptographicHash>
#include <QDir>
#include <QRegularExpression>

#include "base/Log.h"
#include "platform/documents/Sandbox.h"
#include "platform/foundation/files/Files.h"

namespace platform {
namespace {

constexpr qint64 kCacheBytes = 256 << 20;
/// A suite that finds no profile of its version first tests its graphics, which takes far longer
/// than a document: so it finds one of a version that never was.
constexpr const char* kScript = R"(
user=/tmp/.config/libreoffice/4/user
mkdir -p $user && cat >$user/registrymodifications.xcu <<'END'
<?xml version="1.0" encoding="UTF-8"?>
<oor:items xmlns:oor="http://openoffice.org/2001/registry">
  <item oor:path="/org.openoffice.Setup/Product">
    <prop oor:name="ooSetupLastVersion" oor:op="fuse"><value>99.9</value></prop>
  </item>
</oor:items>
END
soffice --headless --norestore --convert-to pdf --outdir /tmp /in/* >&2 && cat document.pdf)";

/// The suite would take anything else for plain text, and print pages of noise or an empty one.
bool looksLikeOfficeFile(QFile& file, const QString& extension) {
  const QByteArray head = file.peek(64);
  if (head.startsWith("PK\x03\x04") || head.startsWith("\xD0\xCF\x11\xE0")) return true;
  // Exports of other programs hide markup behind the old extensions.
  const QByteArray text = head.mid(head.startsWith("\xEF\xBB\xBF") ? 3 : 0).trimmed();
  return text.startsWith("{\\rtf") ||
         (text.startsWith('<') && (extension == "doc" || extension == "xls"));
}

QByteArray digestOf(QFile& file) {
  QCryptographicHash hash(QCryptographicHash::Sha1);
  return hash.addData(&file) ? hash.result() : QByteArray();
}

}  // namespace

QString OfficeConverter::convert(const Document& document, const std::function<bool()>& isWanted) {
  static const QRegularExpression unsafe("[^a-z0-9]");
  const QString extension = document.extension.toLower().remove(unsafe).left(8);
  QFile file(document.path);
  if (!file.open(QIODevice::ReadOnly) || !looksLikeOfficeFile(file, extension)) return {};
  const QByteArray digest = document.digest.isEmpty() ? digestOf(file) : document.digest;
  if (digest.isEmpty()) return {};
  const QString result = cacheFolder_ + '/' + digest.toHex() + ".pdf";
  if (files::isFile(result)) return result;

  const std::lock_guard lock(converting_);
  if (files::isFile(result)) return result;
  files::createFolder(cacheFolder_);
  dropOldResults();
  const QString partial = cacheFolder_ + "/partial";
  const auto output = files::open(partial, base::FileMode::write);
  const SandboxJob job{.script = kScript,
                       .input = document.path.toStdString(),
                       .inputName = "document." + extension.toStdString(),
                       .isWanted = isWanted};
  if (output && runInSandbox(job, *output) && output->sync() && files::move(partial, result)) {
    return result;
  }
  files::remove(partial);
  if (!isWanted || isWanted()) base::logWarning("office", "a document could not be converted");
  return {};
}

void OfficeConverter::dropOldResults() const {
  qint64 total = 0;
  for (const QFileInfo& each : QDir(cacheFolder_).entryInfoList(QDir::Files, QDir::Time)) {
    total += each.size();
    if (total > kCacheBytes) files::remove(each.filePath());
  }
}

}  // namespace platform
