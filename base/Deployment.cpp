#include "base/Deployment.h"

#include <cstdlib>

#include "base/Files.h"
#include "base/Text.h"

namespace base {
namespace {

std::filesystem::path folderFromEnvironment(const char* variable, const char* below) {
  const char* const folder = std::getenv(variable);
  return folder && *folder ? std::filesystem::path(folder) / below : std::filesystem::path();
}

}  // namespace

std::filesystem::path Deployment::defaultPath() {
  if (const char* const given = std::getenv("ZELVAR_DEPLOYMENT"); given && *given) return given;
  auto folder = folderFromEnvironment("XDG_DATA_HOME", "zelvar");
  if (folder.empty()) folder = folderFromEnvironment("HOME", ".local/share/zelvar");
  return folder / "deployment";
}

std::optional<Deployment> Deployment::load(const std::filesystem::path& path) {
  const auto content = readFile(path, 1 << 20);
  if (!content) return std::nullopt;
  Deployment deployment;
  for (const std::string_view line : split(*content, '\n')) {
    const size_t equals = line.find('=');
    if (equals == std::string_view::npos || trim(line).front() == '#') continue;
    deployment.values_.insert_or_assign(std::string(trim(line.substr(0, equals))),
                                        std::string(trim(line.substr(equals + 1))));
  }
  return deployment;
}

bool Deployment::save(const std::filesystem::path& path) const {
  std::string content = "# Written by the service at its first start.\n";
  for (const auto& [name, value] : values_) content += name + " = " + value + "\n";
  // A full disk has no room for a second one.
  return readFile(path) == content || replaceFile(path, content);
}

std::string Deployment::text(std::string_view name) const {
  const auto found = values_.find(name);
  return found == values_.end() ? std::string() : found->second;
}

int64_t Deployment::number(std::string_view name) const {
  return toNumber<int64_t>(text(name)).value_or(0);
}

std::string Deployment::bytes(std::string_view name) const {
  return fromBase64(text(name)).value_or("");
}

void Deployment::setText(const std::string& name, std::string value) {
  values_[name] = std::move(value);
}
void Deployment::setNumber(const std::string& name, int64_t value) {
  values_[name] = std::to_string(value);
}
void Deployment::setBytes(const std::string& name, std::string_view value) {
  values_[name] = toBase64(value);
}

}  // namespace base
