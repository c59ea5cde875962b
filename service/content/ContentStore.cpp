#include "service/content/ContentStore.h"

#include "base/Text.h"

namespace service {

namespace fs = std::filesystem;

ContentStore::ContentStore(fs::path folder) : folder_(std::move(folder)) {
  fs::create_directories(folder_ / "arriving");
}

fs::path ContentStore::path(std::string_view sha1) const {
  const std::string name = base::toHex(sha1);
  return folder_ / "whole" / name.substr(0, 2) / name;
}

fs::path ContentStore::arrivingPath(std::string_view name) const {
  return folder_ / "arriving" / base::toHex(name);
}

std::optional<int64_t> ContentStore::size(std::string_view sha1) const {
  std::error_code error;
  const auto size = fs::file_size(path(sha1), error);
  if (error) return std::nullopt;
  return static_cast<int64_t>(size);
}

std::optional<base::File> ContentStore::open(std::string_view sha1) const {
  return base::File::open(path(sha1), base::FileMode::read);
}

bool ContentStore::add(std::string_view sha1, std::string_view bytes) {
  return size(sha1) || base::replaceFile(path(sha1), bytes, base::Durable::process);
}

bool ContentStore::acceptArrived(std::string_view name, std::string_view sha1) {
  std::error_code error;
  fs::create_directories(path(sha1).parent_path(), error);
  fs::rename(arrivingPath(name), path(sha1), error);
  return !error;
}

}  // namespace service
