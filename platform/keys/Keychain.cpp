#include "platform/keys/Keychain.h"

#include <sys/file.h>
#include <sys/stat.h>

#include <cerrno>

#include "base/Bytes.h"
#include "base/Files.h"
#include "base/Format.h"
#include "base/Log.h"
#include "base/Process.h"
#include "platform/ciphers/Ciphers.h"
#include "platform/foundation/files/Folders.h"

namespace platform {
namespace {

constexpr uint8_t kFormat = 1;
constexpr size_t kKeySize = 32;
const std::string kNoFile = "none";

/// Changes with every replacement; empty when the disk does not say.
std::string versionOf(const std::filesystem::path& path) {
  struct stat status {};
  if (::stat(path.c_str(), &status) != 0) return errno == ENOENT ? kNoFile : std::string();
  return base::format("%lu-%ld-%ld.%ld", status.st_ino, status.st_size, status.st_mtim.tv_sec,
                      status.st_mtim.tv_nsec);
}

std::string pack(const std::map<std::string, std::string, std::less<>>& items) {
  base::ByteWriter out;
  out.write<uint8_t>(kFormat);
  for (const auto& [key, bytes] : items) {
    out.writeCounted<uint32_t>(key).writeCounted<uint32_t>(bytes);
  }
  return std::move(out).bytes();
}

template <class Items>
std::optional<Items> unpack(std::string_view bytes) {
  Items items;
  base::ByteReader in(bytes);
  if (in.read<uint8_t>() != kFormat) return std::nullopt;
  while (in.ok() && !in.atEnd()) {
    const std::string key(in.takeCounted<uint32_t>());
    items[key] = in.takeCounted<uint32_t>();
  }
  return in.ok() ? std::optional(std::move(items)) : std::nullopt;
}

}  // namespace

const std::shared_ptr<Keychain>& Keychain::shared() {
  return base::shared<Keychain>();
}

Keychain::Keychain() : Keychain(rootFolder().toStdString()) {}

Keychain::Keychain(std::filesystem::path folder)
    : file_(folder / "keychain"), keyFile_(folder / "keychain.key") {}

Keychain::Item Keychain::load(const QString& key) const {
  std::lock_guard lock(mutex_);
  if (!isRead_ && !refresh()) return {State::unreadable, {}};
  const auto found = items_.find(key.toStdString());
  if (found == items_.end()) return {State::missing, {}};
  return {State::found, QByteArray::fromStdString(found->second)};
}

bool Keychain::replace(const QString& key, const QByteArray& bytes) {
  std::lock_guard lock(mutex_);
  return change([&](Items& items) { items[key.toStdString()] = bytes.toStdString(); });
}

bool Keychain::remove(const QString& key) {
  std::lock_guard lock(mutex_);
  return change([&](Items& items) { items.erase(key.toStdString()); });
}

bool Keychain::refresh() const {
  const std::string version = versionOf(file_);
  // What somebody deleted under us is still in memory, and the next change brings it back.
  if (isRead_ && (version == version_ || version == kNoFile)) return true;
  isRead_ = false;
  Items items;
  if (version != kNoFile) {
    const auto key = base::readFile(keyFile_, kKeySize);
    const auto sealed = base::readFile(file_);
    const auto bytes = key && sealed ? unseal(*key, *sealed) : std::nullopt;
    auto unpacked = bytes ? unpack<Items>(*bytes) : std::nullopt;
    if (!unpacked) {
      base::logError("Keychain", "the keychain cannot be read");
      return false;
    }
    items = std::move(*unpacked);
  }
  items_ = std::move(items);
  version_ = version;
  isRead_ = true;
  return true;
}

std::optional<std::string> Keychain::makeFileKey() const {
  if (versionOf(keyFile_) != kNoFile) return base::readFile(keyFile_, kKeySize);
  std::string key(kKeySize, '\0');
  const bool ok = base::random().fill(key.data(), key.size()) && base::replaceFile(keyFile_, key);
  return ok ? std::optional(key) : std::nullopt;
}

bool Keychain::change(const std::function<void(Items&)>& edit) {
  // Another program on the same phone may have written meanwhile.
  const auto turn =
      base::File::open(std::filesystem::path(file_) += ".lock", base::FileMode::readWrite);
  if (!turn || ::flock(turn->descriptor(), LOCK_EX) != 0 || !refresh()) return false;
  Items items = items_;
  edit(items);
  if (items == items_) return true;
  const auto key = makeFileKey();
  const auto sealed = key ? seal(*key, pack(items)) : std::nullopt;
  if (!sealed || !base::replaceFile(file_, *sealed, base::Durable::machine)) {
    base::logError("Keychain", "the keychain cannot be written");
    return false;
  }
  items_ = std::move(items);
  version_ = versionOf(file_);
  return true;
}

bool Keychain::startOver() {
  std::lock_guard lock(mutex_);
  if (refresh()) return false;
  std::error_code failed;
  std::error_code hadNone;
  std::filesystem::rename(file_, std::filesystem::path(file_) += ".unreadable", failed);
  std::filesystem::rename(keyFile_, std::filesystem::path(keyFile_) += ".unreadable", hadNone);
  return !failed && refresh();
}

}  // namespace platform
