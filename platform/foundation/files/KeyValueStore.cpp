#include "platform/foundation/files/KeyValueStore.h"

#include <leveldb/db.h>
#include <leveldb/env.h>
#include <leveldb/write_batch.h>

#include <QFile>
#include <condition_variable>
#include <map>
#include <mutex>

#include "base/Log.h"
#include "base/Process.h"
#include "platform/foundation/files/Files.h"
#include "platform/foundation/files/Folders.h"
#include "platform/foundation/files/StoreCopy.h"

namespace platform {
namespace {

leveldb::Slice slice(const QByteArray& bytes) {
  return {bytes.constData(), static_cast<size_t>(bytes.size())};
}

QByteArray lent(const leveldb::Slice& bytes) {
  return QByteArray::fromRawData(bytes.data(), static_cast<qsizetype>(bytes.size()));
}

bool succeeded(const leveldb::Status& status) {
  if (!status.ok()) base::logError("KeyValueStore", status.ToString());
  return status.ok();
}

/// Reads it all. A damaged block would hide its records, and as soon as the database merges its
/// file with others, nothing more could be written.
bool isWhole(leveldb::DB& database) {
  leveldb::ReadOptions options;
  options.verify_checksums = true;
  options.fill_cache = false;
  const std::unique_ptr<leveldb::Iterator> place(database.NewIterator(options));
  for (place->SeekToFirst(); place->Valid();) place->Next();
  return succeeded(place->status());
}

/// Null unless all of it can be read.
std::shared_ptr<leveldb::DB> openWhole(const std::shared_ptr<leveldb::Env>& files,
                                       const std::string& folder) {
  if (StoreCopy::hasDamagedJournal(*files, folder)) return nullptr;
  leveldb::Options options;
  options.env = files.get();
  options.paranoid_checks = true;  // else it drops what it cannot read of its journal
  // One that lacks only the file that names the others would be emptied.
  options.create_if_missing = !StoreCopy::hasRecords(*files, folder);
  leveldb::DB* opened = nullptr;
  const bool isOpen = succeeded(leveldb::DB::Open(options, folder, &opened));
  const std::shared_ptr<leveldb::DB> database(opened, [files](leveldb::DB* last) { delete last; });
  return isOpen && isWhole(*database) ? database : nullptr;
}

QString pathOf(const QString& name) {
  return libraryFolder() + '/' + name;
}

std::string folderOf(const QString& path) {
  return QFile::encodeName(path).toStdString();
}

}  // namespace

/// A second handle on the same folder is refused, so an entry stays until its database is closed.
/// An expired entry is a store that some thread is about to close.
struct KeyValueStore::Registry {
  std::mutex mutex;
  std::condition_variable closed;
  std::map<QString, std::weak_ptr<KeyValueStore>> open;
};

KeyValueStore::KeyValueStore(QString path) : path_(std::move(path)) {}

KeyValueStore::~KeyValueStore() = default;

std::shared_ptr<KeyValueStore> KeyValueStore::open(const QString& name) {
  const std::shared_ptr<KeyValueStore> store = shared(pathOf(name));
  return store->toRead() ? store : nullptr;
}

std::shared_ptr<KeyValueStore> KeyValueStore::shared(const QString& path) {
  const std::shared_ptr<Registry> registry = base::shared<Registry>();
  std::unique_lock lock(registry->mutex);
  while (registry->open.contains(path)) {
    if (auto store = registry->open[path].lock()) return store;
    registry->closed.wait(lock);
  }
  files::createFolder(path);
  const auto close = [path, weak = std::weak_ptr(registry)](KeyValueStore* last) {
    delete last;
    const std::shared_ptr<Registry> still = weak.lock();
    if (!still) return;
    const std::lock_guard closing(still->mutex);
    still->open.erase(path);
    still->closed.notify_all();
  };
  const std::shared_ptr<KeyValueStore> store(new KeyValueStore(path), close);
  registry->open[path] = store;
  return store;
}

bool KeyValueStore::destroy(const QString& name) {
  const QString path = pathOf(name);
  const auto registry = base::shared<Registry>();
  std::unique_lock lock(registry->mutex);
  while (registry->open.contains(path)) {
    if (!registry->open[path].expired()) return false;
    registry->closed.wait(lock);
  }
  return !files::exists(path) || files::remove(path);
}

std::shared_ptr<leveldb::DB> KeyValueStore::toRead() const {
  const std::lock_guard lock(mutex_);
  if (!database_) openAgain();
  return database_;
}

void KeyValueStore::openAgain() const {
  const std::string folder = folderOf(path_);
  const std::shared_ptr<leveldb::Env> disk(std::shared_ptr<void>(), leveldb::Env::Default());
  database_ = openWhole(disk, folder);
  isReadOnly_ = !database_;
  if (!isReadOnly_) return;
  std::optional<StoreCopy> copy = StoreCopy::of(folder);
  if (!copy) return;
  const std::shared_ptr<leveldb::Env> memory = copy->files();
  database_ = openWhole(memory, folder);
  if (database_) return;  // only the disk is at fault
  base::logError("KeyValueStore", "damaged, repairing it");
  copy->repair();
  const bool isRepaired = copy->replaceOriginal();
  copy.reset();
  if (isRepaired) database_ = openWhole(disk, folder);
  isReadOnly_ = !database_;
  if (isReadOnly_) database_ = openWhole(memory, folder);
}

/// A write that failed has left half a record in the journal, and whatever follows that is dropped
/// at the next start. Opening the database anew begins another journal.
bool KeyValueStore::readyToWrite() {
  if (isReadOnly_) {
    constexpr uint64_t kRoom = 1 << 20;  // opening it writes, too
    const bool isBeingRead = database_.use_count() > 1;
    if (isBeingRead || files::freeBytes(path_).value_or(0) < kRoom) return false;
    database_.reset();
  }
  if (!database_) openAgain();
  return !isReadOnly_;
}

bool KeyValueStore::mayLackRecords(const QDateTime& writtenSince) const {
  const std::lock_guard lock(mutex_);
  return isReadOnly_ || StoreCopy::wasRepaired(folderOf(path_), writtenSince);
}

std::optional<QByteArray> KeyValueStore::get(const QByteArray& key) const {
  const auto database = toRead();
  if (!database) return std::nullopt;
  std::string value;
  const leveldb::Status status = database->Get(leveldb::ReadOptions(), slice(key), &value);
  if (status.IsNotFound() || !succeeded(status)) return std::nullopt;
  return QByteArray::fromStdString(value);
}

bool KeyValueStore::put(const QByteArray& key, const QByteArray& value) {
  return write({{key, value}});
}

bool KeyValueStore::remove(const QByteArray& key) {
  return write({{key, std::nullopt}});
}

bool KeyValueStore::write(const Changes& changes, base::Durable durable) {
  leveldb::WriteBatch batch;
  for (const auto& [key, value] : changes) {
    value ? batch.Put(slice(key), slice(*value)) : batch.Delete(slice(key));
  }
  const std::lock_guard lock(mutex_);
  if (!readyToWrite()) return false;
  leveldb::WriteOptions options;
  options.sync = durable == base::Durable::machine;
  isReadOnly_ = !succeeded(database_->Write(options, &batch));
  return !isReadOnly_;
}

bool KeyValueStore::walk(const std::function<bool(const QByteArray&, const QByteArray&)>& next,
                         const QByteArray& prefix) const {
  const auto database = toRead();
  if (!database) return false;
  const std::unique_ptr<leveldb::Iterator> place(database->NewIterator(leveldb::ReadOptions()));
  for (place->Seek(slice(prefix)); place->Valid() && place->key().starts_with(slice(prefix));
       place->Next()) {
    if (!next(lent(place->key()), lent(place->value()))) break;
  }
  return succeeded(place->status());
}

}  // namespace platform
