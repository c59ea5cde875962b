#include "service/home/Archive.h"

#include <QTemporaryDir>

#include "base/Files.h"
#include "base/Log.h"
#include "platform/documents/ArchiveConverter.h"
#include "platform/foundation/files/Unzip.h"
#include "platform/sandbox/Sandbox.h"
#include "service/account/Archives.h"
#include "service/account/Refusal.h"

namespace service {
namespace {

namespace fs = std::filesystem;

/// The app has no text for this code, and says that unpacking has failed. "Busy" would make the
/// user try again.
constexpr int kDamaged = 10407;
constexpr int kNotStored = static_cast<int>(Code::noSpace);
constexpr int kLocked = 10408;
constexpr int kTooLarge = 10606;
constexpr int64_t kLargest = 100 << 20;

/// Puts all files below the folder into the store.
Unpacked stored(Content& content, const fs::path& folder) {
  Unpacked result;
  try {
    for (const auto& entry : fs::recursive_directory_iterator(folder)) {
      if (platform::areSandboxJobsEnded()) {
        result.code = Archives::kInterrupted;
        break;
      }
      const std::string path = fs::relative(entry.path(), folder).string();
      if (entry.is_directory()) {
        result.files.push_back({path + "/", "", 0});
        continue;
      }
      const auto bytes = base::readFile(entry.path());
      if (!bytes) throw std::runtime_error("cannot read " + path);
      const std::string sha = content.add(*bytes);
      result.files.push_back({path, sha, std::ssize(*bytes), content.facts(sha, path)});
    }
  } catch (const std::exception& error) {
    base::logError("cloud", std::string("an archive cannot be unpacked: ") + error.what());
    result.code = kNotStored;
  }
  return result;
}

}  // namespace

Unpacked unpackArchive(Content& content, const std::string& sha) {
  if (content.size(sha).value_or(0) > kLargest) return {kTooLarge, {}};
  const QString archive = QString::fromStdString(content.path(sha));
  const QTemporaryDir place;
  const QString converted =
      platform::ArchiveConverter(place.filePath("converted"))
          .convert({.path = archive, .digest = QByteArray::fromStdString(sha)});
  if (converted.isNull()) {
    const bool isLocked = platform::ArchiveConverter::isLocked(archive);
    if (platform::areSandboxJobsEnded()) return {Archives::kInterrupted, {}};
    return {isLocked ? kLocked : kDamaged, {}};
  }
  if (!platform::unzip(converted, place.filePath("files"))) return {kDamaged, {}};
  return stored(content, place.filePath("files").toStdString());
}

}  // namespace service
