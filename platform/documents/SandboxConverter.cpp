#include "platform/documents/SandboxConverter.h"

#include <QCryptographicHash>
#include <QDir>
#include <QRegularExpression>

#include "base/Log.h"
#include "platform/foundation/files/Files.h"
#include "platform/sandbox/Sandbox.h"

namespace platform {
namespace {

constexpr qint64 kCacheBytes = 256 << 20;

QByteArray digestOf(QFile& file) {
  QCryptographicHash hash(QCryptographicHash::Sha1);
  return hash.addData(&file) ? hash.result() : QByteArray();
}

}  // namespace

QString SandboxConverter::convert(const Document& document, const std::function<bool()>& isWanted) {
  static const QRegularExpression unsafe("[^a-z0-9]");
  const QString extension = document.extension.toLower().remove(unsafe).left(8);
  QFile file(document.path);
  if (!file.open(QIODevice::ReadOnly) || !accepts(file, extension)) return {};
  const QByteArray digest = document.digest.isEmpty() ? digestOf(file) : document.digest;
  if (digest.isEmpty()) return {};
  const QString result = cacheFolder_ + '/' + digest.toHex() + resultExtension_;
  if (files::isFile(result)) return result;

  const std::lock_guard lock(converting_);
  if (files::isFile(result)) return result;
  files::createFolder(cacheFolder_);
  dropOldResults();
  const QString partial = cacheFolder_ + "/partial" + resultExtension_;
  const auto output = files::open(partial, base::FileMode::write);
  const SandboxJob job{.script = script_,
                       .input = document.path.toStdString(),
                       .inputName = "document." + extension.toStdString(),
                       .isWanted = isWanted};
  if (output && runInSandbox(job, *output) && output->sync() && files::move(partial, result)) {
    return result;
  }
  files::remove(partial);
  if (!isWanted || isWanted()) base::logWarning("documents", "a file could not be converted");
  return {};
}

void SandboxConverter::dropOldResults() const {
  qint64 total = 0;
  for (const QFileInfo& each : QDir(cacheFolder_).entryInfoList(QDir::Files, QDir::Time)) {
    total += each.size();
    const bool isGrowing = each.fileName().startsWith("partial");  // perhaps another converter's
    if (total > kCacheBytes && !isGrowing) files::remove(each.filePath());
  }
}

}  // namespace platform
