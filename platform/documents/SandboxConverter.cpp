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
/// A letter takes less than a second.
constexpr base::Millis kMoment{5'000};
constexpr base::Millis kLongest{300'000};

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
  const std::string content = digest.toStdString();
  const auto turn = turns_.take(content);
  auto place = turn ? short_.take(content) : nullptr;
  for (bool isLong = false; place; isLong = true) {
    if (files::isFile(result)) return result;
    if (isTooLarge(digest) || (isWanted && !isWanted())) return {};
    const int64_t begin = base::clock().monotonicMs();
    const auto hasTaken = [&](base::Millis time) {
      return base::clock().monotonicMs() - begin >= time.count();
    };
    const auto goesOn = [&] {
      if (isWanted && !isWanted()) return false;
      if (isLong || !hasTaken(kMoment)) return true;
      isLong = true;
      place = long_.take(content, base::Millis(0));
      return place != nullptr;
    };
    const SandboxJob job{.script = script_,
                         .input = document.path.toStdString(),
                         .inputName = "document." + extension.toStdString(),
                         .timeLimit = kLongest,
                         .isWanted = goesOn};
    if (run(job, result)) return result;
    if (place) {
      if (hasTaken(kLongest)) noteTooLarge(digest);
      break;
    }
    place = long_.take(content);
  }
  if (place && (!isWanted || isWanted())) {
    base::logWarning("documents", "a file could not be converted");
  }
  return {};
}

bool SandboxConverter::run(const SandboxJob& job, const QString& result) const {
  files::createFolder(cacheFolder_);
  dropOldResults();
  const QString partial = cacheFolder_ + "/partial-" + QFileInfo(result).fileName();
  const auto output = files::open(partial, base::FileMode::write);
  if (output && runInSandbox(job, *output) && output->sync() && files::move(partial, result)) {
    return true;
  }
  files::remove(partial);
  return false;
}

void SandboxConverter::noteTooLarge(const QByteArray& digest) {
  const std::lock_guard lock(mutex_);
  tooLarge_.insert(digest);
}

bool SandboxConverter::isTooLarge(const QByteArray& digest) const {
  const std::lock_guard lock(mutex_);
  return tooLarge_.contains(digest);
}

void SandboxConverter::dropOldResults() const {
  qint64 total = 0;
  for (const QFileInfo& each : QDir(cacheFolder_).entryInfoList(QDir::Files, QDir::Time)) {
    total += each.size();
    // A kill leaves those that were growing.
    const int64_t age = base::clock().wallMs() - each.lastModified().toMSecsSinceEpoch();
    const bool isGrowing = each.fileName().startsWith("partial") && age < kLongest.count();
    if (total > kCacheBytes && !isGrowing) files::remove(each.filePath());
  }
}

}  // namespace platform
