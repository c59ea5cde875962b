#include "platform/foundation/files/TableRescue.h"

#include <leveldb/comparator.h>
#include <leveldb/env.h>
#include <leveldb/table.h>
#include <leveldb/table_builder.h>

#include <array>
#include <filesystem>
#include <memory>
#include <optional>

#include "base/Bytes.h"
#include "base/Files.h"

namespace platform {
namespace {

using base::ByteOrder;
using base::ByteReader;
namespace fs = std::filesystem;

/// What a key ends with: its place in the order of writing, and whether it was deleted.
constexpr size_t kKeyTail = 8;
/// What follows each block: the kind of its compression, 0 for none, and a checksum of both.
constexpr size_t kBlockTail = 5;

/// CRC-32C, byte by byte.
uint32_t extended(uint32_t crc, char byte) {
  static const auto table = [] {
    std::array<uint32_t, 256> all{};
    for (uint32_t i = 0; i < all.size(); ++i) {
      all[i] = i;
      for (int bit = 0; bit < 8; ++bit) all[i] = all[i] >> 1 ^ (all[i] & 1 ? 0x82F63B78 : 0);
    }
    return all;
  }();
  return table[(crc ^ static_cast<uint8_t>(byte)) & 0xFF] ^ crc >> 8;
}

/// The block at the beginning. Nothing tells its size: it ends where the checksum fits.
std::optional<std::string_view> firstBlock(std::string_view bytes) {
  uint32_t crc = ~0u;
  for (size_t size = 0; size + kBlockTail <= bytes.size(); ++size) {
    if (bytes[size] == 0) {
      const uint32_t whole = ~extended(crc, 0);
      const uint32_t stored = (whole >> 15 | whole << 17) + 0xA282EAD8;
      if (ByteReader::numberAt<uint32_t>(&bytes[size + 1], ByteOrder::little) == stored) {
        return bytes.substr(0, size);
      }
    }
    crc = extended(crc, bytes[size]);
  }
  return std::nullopt;
}

/// Seven bits a byte, the lowest first.
uint32_t readVarint(ByteReader& reader) {
  uint32_t number = 0;
  for (int shift = 0; shift < 35; shift += 7) {
    const auto byte = reader.read<uint8_t>();
    number |= static_cast<uint32_t>(byte & 0x7F) << shift;
    if (byte < 0x80) return number;
  }
  reader.fail();
  return 0;
}

/// False for a block without records, as the first one behind them is.
bool copyRecords(std::string_view block, leveldb::TableBuilder& table) {
  // Behind the records stand places to begin reading at, and their number.
  constexpr size_t kNumber = sizeof(uint32_t);
  if (block.size() < kNumber) return false;
  const size_t places =
      ByteReader::numberAt<uint32_t>(&block[block.size() - kNumber], ByteOrder::little);
  if (places >= block.size() / kNumber) return false;
  ByteReader reader(block.substr(0, block.size() - (places + 1) * kNumber));
  if (reader.atEnd()) return false;
  std::string key;
  while (!reader.atEnd()) {
    const size_t shared = readVarint(reader);  // with the key before
    const size_t own = readVarint(reader);
    const size_t length = readVarint(reader);
    if (shared > key.size()) return false;
    key.resize(shared);
    key += reader.take(own);
    const std::string_view value = reader.take(length);
    if (!reader.ok() || key.size() < kKeyTail) return false;
    table.Add(key, {value.data(), value.size()});
  }
  return true;
}

/// That of leveldb's own tables: of two records with one key, the later comes first.
class TableOrder final : public leveldb::Comparator {
 public:
  int Compare(const leveldb::Slice& a, const leveldb::Slice& b) const override {
    const int byKey = nameOf(a).compare(nameOf(b));
    if (byKey != 0) return byKey;
    const auto timeOf = [](const leveldb::Slice& key) {
      return ByteReader::numberAt<uint64_t>(key.data() + key.size() - kKeyTail, ByteOrder::little);
    };
    return timeOf(a) > timeOf(b) ? -1 : timeOf(a) < timeOf(b);
  }
  const char* Name() const override { return "leveldb.InternalKeyComparator"; }
  void FindShortestSeparator(std::string*, const leveldb::Slice&) const override {}
  void FindShortSuccessor(std::string*) const override {}

 private:
  static leveldb::Slice nameOf(const leveldb::Slice& key) {
    return {key.data(), key.size() - kKeyTail};
  }
};

bool canBeOpened(const std::string& path) {
  leveldb::RandomAccessFile* file = nullptr;
  if (!leveldb::Env::Default()->NewRandomAccessFile(path, &file).ok()) return false;
  const std::unique_ptr<leveldb::RandomAccessFile> closing(file);
  leveldb::Options options;
  options.paranoid_checks = true;
  leveldb::Table* table = nullptr;
  std::error_code failed;
  const bool isOpened =
      leveldb::Table::Open(options, file, fs::file_size(path, failed), &table).ok();
  delete table;
  return isOpened;
}

void rescueTable(const std::string& path) {
  const std::optional<std::string> bytes = base::readFile(path);
  if (!bytes) return;
  const std::string copy = path + ".rescued";
  leveldb::WritableFile* file = nullptr;
  if (!leveldb::Env::Default()->NewWritableFile(copy, &file).ok()) return;
  const std::unique_ptr<leveldb::WritableFile> closing(file);
  const TableOrder order;
  leveldb::Options options;
  options.comparator = &order;
  options.compression = leveldb::kNoCompression;
  leveldb::TableBuilder table(options, file);
  std::string_view rest = *bytes;
  while (const auto block = firstBlock(rest)) {
    if (!copyRecords(*block, table)) break;
    rest.remove_prefix(block->size() + kBlockTail);
  }
  if (table.NumEntries() == 0) table.Abandon();
  const bool isWritten = table.NumEntries() > 0 && table.Finish().ok() && file->Sync().ok();
  std::error_code failed;
  if (isWritten) return fs::rename(copy, path, failed);
  fs::remove(copy, failed);
}

}  // namespace

void rescueTables(const std::string& folder) {
  std::error_code failed;
  for (const auto& file : fs::directory_iterator(folder, failed)) {
    if (file.path().extension() == ".ldb" && !canBeOpened(file.path())) rescueTable(file.path());
  }
}

}  // namespace platform
