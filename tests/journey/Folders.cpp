#include "tests/journey/Folders.h"

#include <algorithm>

#include "base/Digest.h"
#include "base/Text.h"

namespace journey {
namespace {

namespace fs = std::filesystem;

std::vector<fs::path> entriesOf(const fs::path& folder) {
  std::vector<fs::path> entries;
  for (const auto& entry : fs::directory_iterator(folder)) entries.push_back(entry.path());
  std::ranges::sort(entries);
  return entries;
}

std::string sha1Of(const fs::path& file) {
  const auto digests = base::digestFile(file);
  return digests ? digests->sha1 : std::string();
}

}  // namespace

cloud::Dirkey sendFolder(Phone& phone, const fs::path& folder, const cloud::Dirkey& into,
                         const Progress& progress) {
  const cloud::Dirkey target = phone.folder(into, folder.filename().string());
  for (const fs::path& entry : entriesOf(folder)) {
    if (fs::is_directory(entry)) {
      sendFolder(phone, entry, target, progress);
    } else if (fs::is_regular_file(entry)) {
      const bool isNew = phone.upload(target, entry);
      progress(entry.filename().string(), static_cast<int64_t>(fs::file_size(entry)), isNew);
    }
  }
  return target;
}

void fetchFolder(Phone& phone, const cloud::Dirkey& folder, const fs::path& to,
                 const Progress& progress) {
  fs::create_directories(to);
  const Phone::Listing listing = phone.list(folder);
  for (const cloud::FilePtr& file : *listing.files) {
    const fs::path target = to / file->file_name();
    const bool isNew = !fs::exists(target) || sha1Of(target) != file->sha();
    if (isNew) phone.download(*file, target);
    progress(file->file_name(), file->file_size(), isNew);
  }
  for (const cloud::DirPtr& dir : *listing.dirs) {
    fetchFolder(phone, cloud::keyOf(*dir), to / dir->dir_name(), progress);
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
