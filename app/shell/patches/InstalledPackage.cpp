#include "app/shell/patches/InstalledPackage.h"

#include <QSet>

#include "platform/foundation/Deployment.h"
#include "platform/foundation/files/Files.h"
#include "platform/foundation/files/Unzip.h"
#include "platform/foundation/records/Json.h"
#include "sdk/patch/package/SignedPackage.h"

namespace files = platform::files;

namespace shell {
namespace {

constexpr int64_t kMaxUnpackedSize = 64 << 20;
constexpr auto kArchives = "/signed";

std::optional<int64_t> signedVersionOf(const QString& archive) {
  const auto bytes = files::read(archive, patch::kMaxPackageSize);
  if (!bytes) return std::nullopt;
  return patch::signedVersion(bytes->toStdString(), platform::deployment()->bytes("patch.key"));
}

QSet<QString> namesIn(const QString& archive) {
  QSet<QString> names;
  const auto entries = platform::zipEntries(archive);
  for (const platform::ZipEntry& entry : entries.value_or(std::vector<platform::ZipEntry>()))
    names.insert(entry.path);
  return names;
}

}  // namespace

int64_t InstalledPackage::version() const {
  const QByteArray config = files::read(folder_ + "/config.json").value_or(QByteArray());
  return platform::jsonInteger(platform::jsonObject(config).value("version")).value_or(0);
}

QString InstalledPackage::archiveOf(int64_t version) const {
  return folder_ + kArchives + '/' + QString::number(version) + ".zip";
}

/// The oldest first.
QList<int64_t> InstalledPackage::keptVersions() const {
  QList<int64_t> versions;
  for (const QString& name : files::list(folder_ + kArchives))
    versions.append(name.section('.', 0, 0).toLongLong());
  std::ranges::sort(versions);
  return versions;
}

bool InstalledPackage::install(const QString& archive) const {
  const auto offered = signedVersionOf(archive);
  if (!offered || *offered <= version()) return false;
  // All that a kill can leave behind lies in here.
  const QString workshop = folder_ + ".new";
  files::remove(workshop);
  const InstalledPackage next(workshop + "/src");
  const bool isInstalled =
      files::createFolder(next.folder_ + kArchives) && carryOver(archive, next) &&
      platform::unzip(archive, next.folder_, kMaxUnpackedSize) && next.version() == *offered &&
      files::copy(archive, next.archiveOf(*offered)) && files::move(next.folder_, folder_);
  files::remove(workshop);
  return isInstalled;
}

/// Takes along each older archive that has a file which the new one lacks.
bool InstalledPackage::carryOver(const QString& archive, const InstalledPackage& next) const {
  const QSet<QString> replaced = namesIn(archive);
  return std::ranges::all_of(keptVersions(), [&](int64_t version) {
    const QString older = archiveOf(version);
    if (signedVersionOf(older) != version || replaced.contains(namesIn(older))) return true;
    return platform::unzip(older, next.folder_, kMaxUnpackedSize) &&
           files::copy(older, next.archiveOf(version));
  });
}

InstalledPackage::Reader::Reader(const InstalledPackage& package) : package_(package) {
  const int64_t newest = package.version();
  if (newest > 0) unchecked_.append(newest);
  for (const int64_t version : package.keptVersions()) {
    if (version < newest && newest > 0) unchecked_.insert(1, version);
  }
}

std::optional<QByteArray> InstalledPackage::Reader::read(const QString& path) {
  for (const QString& archive : checked_) {
    if (auto bytes = platform::readFromZip(archive, path, kMaxUnpackedSize)) return bytes;
  }
  return checkNext() ? read(path) : std::nullopt;
}

bool InstalledPackage::Reader::checkNext() {
  if (isDamaged_ || unchecked_.isEmpty()) return false;
  const int64_t version = unchecked_.takeFirst();
  checked_.append(package_.archiveOf(version));
  isDamaged_ = signedVersionOf(checked_.last()) != version;
  return !isDamaged_;
}

}  // namespace shell
