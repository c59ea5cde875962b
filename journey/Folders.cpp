#include "journey/Folders.h"

#include <algorithm>

#include "app/common/files/CloudDiskFileHandle.h"
#include "base/Text.h"
#include "platform/foundation/files/Files.h"

namespace journey {
namespace {

namespace fs = std::filesystem;

std::vector<fs::path> entriesOf(const fs::path& folder) {
  std::vector<fs::path> entries;
  for (const auto& entry : fs::directory_iterator(folder)) entries.push_back(entry.path());
  std::ranges::sort(entries);
  return entries;
}

std::string nameOf(const ZelvarItem& item) {
  return platform::files::safeName(item.name()).toStdString();
}

std::string sha1Of(const fs::path& path) {
  const auto file =
      CloudLocalFileHandle::initWithPathForReading(QString::fromStdString(path.string()));
  QByteArray sha1;
  if (file) file->calculateMD5(nullptr, &sha1);
  return sha1.toStdString();
}

}  // namespace

QByteArray sendFolder(Phone& phone, const fs::path& folder, const QByteArray& into,
                      const Progress& progress) {
  const QByteArray target = phone.folder(into, QString::fromStdString(folder.filename().string()));
  const std::vector<fs::path> entries = entriesOf(folder);
  for (size_t i = 0; i < entries.size(); ++i) {
    const fs::path& entry = entries[i];
    if (fs::is_directory(entry)) {
      sendFolder(phone, entry, target, progress);
    } else if (fs::is_regular_file(entry)) {
      const bool hasNext = i + 1 < entries.size() && fs::is_regular_file(entries[i + 1]);
      const bool isNew = phone.upload(target, entry, hasNext ? entries[i + 1] : fs::path());
      progress(entry.filename().string(), static_cast<int64_t>(fs::file_size(entry)), isNew);
    }
  }
  return target;
}

void fetchFolder(Phone& phone, const QByteArray& folder, const fs::path& to,
                 const Progress& progress) {
  fs::create_directories(to);
  const Phone::Listing listing = phone.list(folder);
  for (qsizetype i = 0; i < listing.files.size(); ++i) {
    const ZelvarFilePtr& file = listing.files[i];
    const fs::path target = to / nameOf(*file);
    const bool isNew = !fs::exists(target) || sha1Of(target) != file->sha().toStdString();
    if (isNew) phone.download(file, target, listing.files.value(i + 1));
    progress(nameOf(*file), static_cast<int64_t>(file->size()), isNew);
  }
  for (const ZelvarDirPtr& dir : listing.dirs) {
    fetchFolder(phone, dir->dirkey(), to / nameOf(*dir), progress);
  }
}

std::string contentsOf(const fs::path& folder) {
  std::vector<std::string> lines;
  for (const auto& entry : fs::recursive_directory_iterator(folder)) {
    const std::string name = fs::relative(entry.path(), folder).string();
    lines.push_back(entry.is_directory() ? name + "/\n"
                                         : name + " " + base::toHex(sha1Of(entry.path())) + "\n");
  }
  std::ranges::sort(lines);
  std::string all;
  for (const std::string& line : lines) all += line;
  return all;
}

}  // namespace journey
