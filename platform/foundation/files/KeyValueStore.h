#pragma once

#include <QByteArray>
#include <QDateTime>
#include <QString>
#include <functional>
#include <memory>
#include <mutex>
#include <optional>
#include <utility>
#include <vector>

#include "base/Files.h"

namespace leveldb {
class DB;
}

namespace platform {

/// An ordered store of bytes under bytes, in a folder below Library. What a call has written
/// survives the death of the program, and that of the machine when asked to. Damage costs only the
/// records that it has hit. Any thread. Everybody who opens the same name shares one store; it
/// closes with the last reference.
class KeyValueStore {
 public:
  /// Made with its folders when missing, repaired when damaged; none when the disk refuses. From a
  /// full one it can still be read.
  static std::shared_ptr<KeyValueStore> open(const QString& name);
  /// Deletes the whole store; false while somebody has it open.
  static bool destroy(const QString& name);

  ~KeyValueStore();

  std::optional<QByteArray> get(const QByteArray& key) const;
  bool put(const QByteArray& key, const QByteArray& value);
  /// True also when there was none.
  bool remove(const QByteArray& key);

  /// All or nothing: no value means remove.
  using Changes = std::vector<std::pair<QByteArray, std::optional<QByteArray>>>;
  bool write(const Changes& changes, base::Durable durable = base::Durable::process);

  /// In the order of the keys, over the content as it stands now, until `next` returns false. The
  /// bytes are only lent: copy what you keep. False when the disk fails on the way.
  bool walk(const std::function<bool(const QByteArray& key, const QByteArray& value)>& next,
            const QByteArray& prefix = {}) const;

  /// Damage may have cost it records that were written since that time; an invalid one stands for
  /// the beginning.
  bool mayLackRecords(const QDateTime& writtenSince = {}) const;

 private:
  struct Registry;
  static std::shared_ptr<KeyValueStore> shared(const QString& path);
  explicit KeyValueStore(QString path);
  void openAgain() const;
  /// Null while it cannot be opened again.
  std::shared_ptr<leveldb::DB> toRead() const;
  bool readyToWrite();

  const QString path_;
  mutable std::mutex mutex_;
  mutable std::shared_ptr<leveldb::DB> database_;
  /// Since a write has failed, or as long as the disk does not let it be opened. Then this is a
  /// copy in memory.
  mutable bool isReadOnly_ = false;
};

}  // namespace platform
