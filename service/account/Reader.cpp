#include "service/account/Reader.h"

namespace service {

Reader::Reader(const std::filesystem::path& path, const std::atomic<uint64_t>& revision)
    : records_(base::Database(path)), lastRevision_(revision) {
  records_.database.execute("PRAGMA query_only=1; PRAGMA cache_size=-16384");
}

void Reader::read(const std::function<void(Records&, uint64_t revision)>& work) {
  const std::lock_guard next(readers_);
  const std::lock_guard lock(turns_);
  // Before the snapshot: clients drop what claims to show too much.
  const uint64_t revision = lastRevision_;
  const base::Database::Snapshot snapshot(records_.database);
  work(records_, revision);
}

std::unique_lock<Reader::Turns> Reader::pause(bool waits) {
  return waits ? std::unique_lock(turns_) : std::unique_lock(turns_, std::try_to_lock);
}

}  // namespace service
