#include "platform/foundation/files/KeyValueStore.h"

#include <leveldb/db.h>
#include <leveldb/write_batch.h>

#include <QFile>
#include <condition_variable>
#include <filesystem>
#include <map>
#include <mutex>

#include "base/Log.h"
#include "base/Process.h"
#include "platform/foundation/files/Files.h"
#include "platform/foundation/files/Folders.h"
#include "platform/foundation/files/TableRescue.h"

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

/// For the content of the files with that ending once more.
bool hasRoomFor(const QString& ending, const QString& folder) {
  uintmax_t needed = 256 << 10;
  for (const QString& name : files::list(folder)) {
    if (name.endsWith(ending)) needed += static_cast<uintmax_t>(files::size(folder + '/' + name));
  }
  std::error_code failed;
  return std::filesystem::space(QFile::encodeName(folder).toStdString(), failed).available >=
         needed;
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

std::unique_ptr<leveldb::DB> openDatabase(const QString& folder) {
  const std::string path = QFile::encodeName(folder).toStdString();
  leveldb::Options options;
  options.create_if_missing = true;
  options.compression = leveldb::kNoCompression;  // for rescueTables()
  const auto open = [&](leveldb::Status& status) {
    leveldb::DB* database = nullptr;
    status = leveldb::DB::Open(options, path, &database);
    return std::unique_ptr<leveldb::DB>(database);
  };
  leveldb::Status status;
  std::unique_ptr<leveldb::DB> database = open(status);
  const bool isDamaged =
      database ? !isWhole(*database) : status.IsCorruption() || status.IsInvalidArgument();
  // A repair writes the files anew. On a full disk it would lose them.
  if (isDamaged && hasRoomFor("", folder)) {
    base::logError("KeyValueStore", "damaged, trying to repair it: " + status.ToString());
    database.reset();
    rescueTables(path);
    options.paranoid_checks = true;  // else a block of nonsense counts as readable
    succeeded(leveldb::RepairDB(path, options));
    options.paranoid_checks = false;
    database = open(status);
  }
  succeeded(status);
  return database;
}

/// Writes nothing, as a full disk demands: the journal stays as it is. It must not be written to,
/// since half a record may end it.
std::unique_ptr<leveldb::DB> openToRead(const QString& folder) {
  leveldb::Options options;
  options.reuse_logs = true;
  options.write_buffer_size = 64 << 20;  // a journal that holds more goes into a table
  leveldb::DB* database = nullptr;
  succeeded(leveldb::DB::Open(options, QFile::encodeName(folder).toStdString(), &database));
  return std::unique_ptr<leveldb::DB>(database);
}

QString pathOf(const QString& name) {
  return libraryFolder() + '/' + name;
}

}  // namespace

/// A second handle on the same folder is refused, so an entry stays until its database is closed.
/// An expired entry is a store that some thread is about to close.
struct KeyValueStore::Registry {
  std::mutex mutex;
  std::condition_variable closed;
  std::map<QString, std::weak_ptr<KeyValueStore>> open;
};

KeyValueStore::KeyValueStore(QString path) : path_(std::move(path)) {
  openAgain();
}

KeyValueStore::~KeyValueStore() = default;

std::shared_ptr<KeyValueStore> KeyValueStore::open(const QString& name) {
  const QString path = pathOf(name);
  const std::shared_ptr<Registry> registry = base::shared<Registry>();
  std::unique_lock lock(registry->mutex);
  while (registry->open.contains(path)) {
    if (auto store = registry->open[path].lock()) return store;
    registry->closed.wait(lock);
  }
  files::createFolder(path);
  const auto close = [weak = std::weak_ptr(registry)](KeyValueStore* last) {
    const std::shared_ptr<Registry> still = weak.lock();
    if (!still) return delete last;
    std::lock_guard closing(still->mutex);
    still->open.erase(last->path_);
    delete last;
    still->closed.notify_all();
  };
  std::unique_ptr<KeyValueStore> opened(new KeyValueStore(path));
  if (!opened->database_) return nullptr;
  const std::shared_ptr<KeyValueStore> store(opened.release(), close);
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

QStringList KeyValueStore::openNames() {
  const auto registry = base::shared<Registry>();
  std::lock_guard lock(registry->mutex);
  QStringList names;
  for (const auto& [path, store] : registry->open) {
    names << path.mid(libraryFolder().size() + 1);
  }
  return names;
}

std::shared_ptr<leveldb::DB> KeyValueStore::toRead() const {
  const std::lock_guard lock(mutex_);
  if (!database_) openAgain();
  return database_;
}

void KeyValueStore::openAgain() const {
  database_ = openDatabase(path_);
  isReadOnly_ = !database_;
  if (isReadOnly_) database_ = openToRead(path_);
}

/// A write that failed has left half a record in the journal, and whatever follows that is dropped
/// at the next start. Opening the database anew begins another journal.
bool KeyValueStore::readyToWrite() {
  if (isReadOnly_) {
    const bool isBeingRead = database_.use_count() > 1;
    // Opening writes the journal's content into a table.
    if (isBeingRead || !hasRoomFor(".log", path_)) return false;
    database_.reset();
  }
  if (!database_) openAgain();
  return !isReadOnly_;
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
