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

std::filesystem::path copyOf(std::filesystem::path path) {
  return path += ".copy";
}

/// Without the second there is still the first; an old one would bring back what was removed.
bool replaceBoth(const std::filesystem::path& path, std::string_view bytes) {
  if (!base::replaceFile(path, bytes, base::Durable::machine)) return false;
  std::error_code failed;
  if (!base::replaceFile(copyOf(path), bytes, base::Durable::machine))
    std::filesystem::remove(copyOf(path), failed);
  return true;
}

/// False after damage, and when the program has died between the two.
bool isCopied(const std::filesystem::path& path) {
  return base::readFile(path) == base::readFile(copyOf(path));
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
  key_.clear();
  const bool isNew = version == kNoFile && versionOf(copyOf(file_)) == kNoFile;
  auto items = isNew ? Items() : readFiles();
  if (!items) {
    base::logError("Keychain", "the keychain cannot be read");
    return false;
  }
  items_ = std::move(*items);
  version_ = version;
  isRead_ = true;
  return true;
}

std::optional<Keychain::Items> Keychain::readFiles() const {
  for (const auto& keyFile : {keyFile_, copyOf(keyFile_)}) {
    const auto key = base::readFile(keyFile, kKeySize);
    if (!key) continue;
    for (const auto& file : {file_, copyOf(file_)}) {
      const auto sealed = base::readFile(file);
      const auto bytes = sealed ? unseal(*key, *sealed) : std::nullopt;
      if (!bytes) continue;
      key_ = *key;
      return unpack<Items>(*bytes);
    }
  }
  return std::nullopt;
}

bool Keychain::writeFiles(const Items& items) {
  std::string key = key_;
  if (key.empty()) {
    key.resize(kKeySize);
    if (!base::random().fill(key.data(), key.size())) return false;
  }
  const auto holdsKey = [&](const auto& path) { return base::readFile(path, kKeySize) == key; };
  const bool isKeyKept = holdsKey(keyFile_) && holdsKey(copyOf(keyFile_));
  if (!isKeyKept && !replaceBoth(keyFile_, key)) return false;
  const auto sealed = seal(key, pack(items));
  if (!sealed || !replaceBoth(file_, *sealed)) return false;
  key_ = std::move(key);
  return true;
}

bool Keychain::change(const std::function<void(Items&)>& edit) {
  // Another program on the same phone may have written meanwhile.
  const auto turn =
      base::File::open(std::filesystem::path(file_) += ".lock", base::FileMode::readWrite);
  if (!turn || ::flock(turn->descriptor(), LOCK_EX) != 0 || !refresh()) return false;
  Items items = items_;
  edit(items);
  const bool isStored = items == items_ && versionOf(file_) == version_;
  if (isStored && isCopied(file_) && isCopied(keyFile_)) return true;
  if (!writeFiles(items)) {
    base::logError("Keychain", "the keychain cannot be written");
    return isStored;
  }
  items_ = std::move(items);
  version_ = versionOf(file_);
  return true;
}

bool Keychain::startOver() {
  std::lock_guard lock(mutex_);
  if (refresh()) return false;
  for (const auto& path : {file_, keyFile_, copyOf(file_), copyOf(keyFile_)}) {
    std::error_code hasNone;
    std::filesystem::rename(path, std::filesystem::path(path) += ".unreadable", hasNone);
  }
  return refresh();
}

}  // namespace platform
