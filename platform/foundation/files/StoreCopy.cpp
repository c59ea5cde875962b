#include "platform/foundation/files/StoreCopy.h"

#include <leveldb/db.h>
#include <leveldb/env.h>
#include <leveldb/helpers/memenv.h>
#include <leveldb/table.h>

#include <QFile>
#include <algorithm>
#include <array>
#include <filesystem>
#include <optional>
#include <vector>

#include "base/Bytes.h"
#include "base/Files.h"
#include "base/Log.h"
#include "platform/foundation/files/Files.h"

namespace platform {
namespace {

using base::ByteOrder;
using base::ByteReader;
using base::ByteWriter;

/// Tells which of the other files count.
constexpr const char* kCurrent = "CURRENT";
constexpr const char* kTable = ".ldb";
constexpr const char* kJournal = ".log";

/// A file that tells of a repair from then on.
constexpr const char* kRepaired = "repaired";

std::vector<std::string> namesIn(leveldb::Env& files, const std::string& folder) {
  std::vector<std::string> names;
  files.GetChildren(folder, &names);
  // In memory it names those of the folders in it, too.
  std::erase_if(names, [](const std::string& name) { return name.find('/') != std::string::npos; });
  return names;
}

bool holdsRecords(const std::string& name) {
  return name.ends_with(kTable) || name.ends_with(kJournal);
}

std::string contentOf(leveldb::Env& files, const std::string& path) {
  std::string content;
  leveldb::ReadFileToString(&files, path, &content);
  return content;
}

/// CRC-32C as leveldb stores it.
class Checksum {
 public:
  void add(char byte) { crc_ = table()[(crc_ ^ static_cast<uint8_t>(byte)) & 0xFF] ^ crc_ >> 8; }
  Checksum with(std::string_view bytes) const {
    Checksum sum = *this;
    for (const char byte : bytes) sum.add(byte);
    return sum;
  }
  uint32_t stored() const { return (~crc_ >> 15 | ~crc_ << 17) + 0xA282EAD8; }
  bool isAt(const char* place) const {
    return ByteReader::numberAt<uint32_t>(place, ByteOrder::little) == stored();
  }

 private:
  static const std::array<uint32_t, 256>& table() {
    static const auto all = [] {
      std::array<uint32_t, 256> sums{};
      for (uint32_t i = 0; i < sums.size(); ++i) {
        sums[i] = i;
        for (int bit = 0; bit < 8; ++bit) sums[i] = sums[i] >> 1 ^ (sums[i] & 1 ? 0x82F63B78 : 0);
      }
      return sums;
    }();
    return all;
  }
  uint32_t crc_ = ~0u;
};

// Journals: pages of records, each behind its checksum, its length and its kind. Behind a damaged
// one, leveldb gives up the rest of the page.

constexpr size_t kPage = 32 << 10;
constexpr size_t kRecordHead = 7;
constexpr char kLastKind = 4;
constexpr char kUnknownKind = 7;  // the two between stand for the end and for damage

/// The size of the record at the beginning; 0 when it is damaged or none.
size_t wholeRecord(std::string_view page) {
  const size_t size = kRecordHead + ByteReader::numberAt<uint16_t>(&page[4], ByteOrder::little);
  const bool isPossible = page[6] > 0 && page[6] <= kLastKind && size <= page.size();
  return isPossible && Checksum().with(page.substr(6, size - 6)).isAt(page.data()) ? size : 0;
}

/// Makes one record of the bytes, of a kind that leveldb passes over. False for the few that may be
/// left at the end of a page.
bool passOver(char* from, size_t size) {
  if (size < kRecordHead) return false;
  ByteWriter kindAndContent;
  kindAndContent.write<char>(kUnknownKind).write({from + kRecordHead, size - kRecordHead});
  const std::string record = ByteWriter(ByteOrder::little)
                                 .write<uint32_t>(Checksum().with(kindAndContent.bytes()).stored())
                                 .write<uint16_t>(static_cast<uint16_t>(size - kRecordHead))
                                 .write(kindAndContent.bytes())
                                 .bytes();
  std::ranges::copy(record, from);
  return true;
}

/// False when all whole records are in a row, as also when the writer has died.
bool passOverDamage(std::string& journal) {
  bool hasGap = false;
  bool isDamaged = false;
  for (size_t begin = 0; begin < journal.size(); begin += kPage) {
    const size_t end = std::min(begin + kPage, journal.size());
    size_t wholeUntil = begin;
    for (size_t at = begin; at + kRecordHead <= end; ++at) {
      const size_t size = wholeRecord(std::string_view(journal).substr(at, end - at));
      if (size == 0) continue;
      hasGap |= passOver(&journal[wholeUntil], at - wholeUntil);
      isDamaged |= hasGap;
      wholeUntil = at + size;
      at = wholeUntil - 1;
    }
    hasGap |= passOver(&journal[wholeUntil], end - wholeUntil);
  }
  return isDamaged;
}

// Tables: blocks of records, each before the kind of its compression and a checksum of both; an
// empty block; an index of the places of the others; and where that lies.

constexpr size_t kBlockTail = 5;
constexpr char kLastCompression = 1;
constexpr std::string_view kEmptyBlock("\0\0\0\0\1\0\0\0", 8);

/// The block at the beginning. Nothing tells its size: it ends where the checksum fits.
std::optional<std::string_view> firstBlock(std::string_view bytes) {
  Checksum sum;
  for (size_t size = 0; size + kBlockTail <= bytes.size(); ++size) {
    const char kind = bytes[size];
    sum.add(kind);
    if (size > 0 && kind >= 0 && kind <= kLastCompression && sum.isAt(&bytes[size + 1]))
      return bytes.substr(0, size);
  }
  return std::nullopt;
}

/// Seven bits a byte, the lowest first.
std::string varint(uint64_t number) {
  std::string bytes;
  for (; number >= 0x80; number >>= 7) bytes += static_cast<char>(number | 0x80);
  return bytes + static_cast<char>(number);
}

/// In place of whatever follows the records. It has no keys, but RepairDB() only reads from the
/// first block to the last. That one is missing, so the whole table is written anew then.
void renewIndex(std::string& table) {
  std::string index;
  const auto add = [&](size_t at, size_t size) {
    const std::string place = varint(at) + varint(size);
    index += std::string(2, 0) + static_cast<char>(place.size()) + place;
  };
  size_t end = 0;
  while (const auto block = firstBlock(std::string_view(table).substr(end))) {
    if (*block == kEmptyBlock) break;
    add(end, block->size());
    end += block->size() + kBlockTail;
  }
  add(end, 0);
  index += kEmptyBlock;  // one place to begin reading at: the first
  std::string footer = varint(0) + varint(0) + varint(end) + varint(index.size());
  footer.resize(40);
  table.resize(end);
  table += ByteWriter(ByteOrder::little)
               .write(index)
               .write<char>(0)
               .write<uint32_t>(Checksum().with(index).with(std::string(1, 0)).stored())
               .write(footer)
               .write<uint64_t>(0xDB4775248B80FB57)
               .bytes();
}

bool hasIndex(leveldb::Env& files, const std::string& path) {
  uint64_t size = 0;
  leveldb::RandomAccessFile* file = nullptr;
  if (!files.GetFileSize(path, &size).ok() || !files.NewRandomAccessFile(path, &file).ok())
    return false;
  const std::unique_ptr<leveldb::RandomAccessFile> closing(file);
  leveldb::Options options;
  options.paranoid_checks = true;
  leveldb::Table* table = nullptr;
  const bool isOpened = leveldb::Table::Open(options, file, size, &table).ok();
  delete table;
  return isOpened;
}

}  // namespace

bool StoreCopy::hasDamagedJournal(leveldb::Env& files, const std::string& folder) {
  return std::ranges::any_of(namesIn(files, folder), [&](const std::string& name) {
    std::string content = name.ends_with(kJournal) ? contentOf(files, folder + '/' + name) : "";
    return passOverDamage(content);
  });
}

bool StoreCopy::hasRecords(leveldb::Env& files, const std::string& folder) {
  return std::ranges::any_of(namesIn(files, folder), holdsRecords);
}

bool StoreCopy::wasRepaired(const std::string& folder, const QDateTime& since) {
  const QString mark = QFile::decodeName(QByteArray::fromStdString(folder + '/' + kRepaired));
  const QDateTime repaired = files::created(mark);
  const bool isEarlier = since.isValid() && repaired.isValid() && repaired < since;
  return files::exists(mark) && !isEarlier;
}

std::optional<StoreCopy> StoreCopy::of(const std::string& folder) {
  leveldb::Env& disk = *leveldb::Env::Default();
  leveldb::FileLock* lock = nullptr;
  if (!disk.LockFile(folder + "/LOCK", &lock).ok()) return std::nullopt;
  StoreCopy copy(folder, {lock, [&disk](leveldb::FileLock* held) { disk.UnlockFile(held); }});
  return copy.read() ? std::optional(std::move(copy)) : std::nullopt;
}

StoreCopy::StoreCopy(std::string folder, Lock lock)
    : folder_(std::move(folder)),
      lock_(std::move(lock)),
      memory_(leveldb::NewMemEnv(leveldb::Env::Default())) {}

bool StoreCopy::read() {
  leveldb::Env& disk = *leveldb::Env::Default();
  std::vector<std::string> names;
  if (!disk.GetChildren(folder_, &names).ok()) return false;
  for (const std::string& name : names) {
    const bool isContent = name == kCurrent || name.starts_with("MANIFEST") || holdsRecords(name);
    if (!isContent) continue;
    std::string content;
    const bool isRead = leveldb::ReadFileToString(&disk, pathOf(name), &content).ok();
    // As when too many files are open. One that ends in the middle counts as damaged.
    if (!isRead && content.empty()) return false;
    leveldb::WriteStringToFile(memory_.get(), content, pathOf(name));
  }
  return true;
}

void StoreCopy::repair() {
  for (const std::string& name : namesIn(*memory_, folder_)) {
    const std::string path = pathOf(name);
    std::string content = contentOf(*memory_, path);
    if (name.ends_with(kJournal)) {
      passOverDamage(content);
    } else if (name.ends_with(kTable) && !hasIndex(*memory_, path)) {
      renewIndex(content);
    } else {
      continue;
    }
    leveldb::WriteStringToFile(memory_.get(), content, path);
  }
  leveldb::Options options;
  options.env = memory_.get();
  options.paranoid_checks = true;  // else a block of nonsense counts as readable
  const leveldb::Status status = leveldb::RepairDB(folder_, options);
  if (!status.ok()) base::logError("StoreCopy", status.ToString());
  // It has forgotten which table is the newest, where get() looks first.
  leveldb::DB* database = nullptr;
  if (leveldb::DB::Open(options, folder_, &database).ok()) database->CompactRange(nullptr, nullptr);
  delete database;
  leveldb::WriteStringToFile(memory_.get(), "", pathOf(kRepaired));
}

bool StoreCopy::replaceOriginal() const {
  const auto write = [this](const std::string& name) {
    return base::replaceFile(pathOf(name), contentOf(*memory_, pathOf(name)));
  };
  // Until the last one is replaced, the store is what it was.
  for (const std::string& name : namesIn(*memory_, folder_)) {
    if (name != kCurrent && !write(name)) return false;
  }
  if (!write(kCurrent)) return false;
  // The repair has moved their records into tables.
  for (const std::string& name : namesIn(*leveldb::Env::Default(), folder_)) {
    std::error_code failed;
    if (name.ends_with(kJournal)) std::filesystem::remove(pathOf(name), failed);
  }
  return true;
}

}  // namespace platform
