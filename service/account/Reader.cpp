#include "service/account/Reader.h"

namespace service {

Reader::Reader(const std::filesystem::path& path, const std::atomic<uint64_t>& revision)
    : records_(base::Database(path)), lastRevision_(revision) {
  records_.database.execute("PRAGMA query_only=1; PRAGMA cache_size=-16384");
}

void Reader::read(const std::function<void(Records&, uint64_t revision)>& work) {
  const std::lock_guard next(readers_);
  const std::lock_guard lock(turns_);
  if (held_) return work(records_, heldRevision_);
  // Before the snapshot: clients drop what claims to show too much.
  const uint64_t revision = lastRevision_;
  const base::Database::Snapshot snapshot(records_.database);
  work(records_, revision);
}

void Reader::hold() {
  const std::lock_guard lock(turns_);
  if (held_) return;
  heldRevision_ = lastRevision_;
  held_.emplace(records_.database);
}

void Reader::release() {
  const std::lock_guard lock(turns_);
  held_.reset();
}

void Reader::pause(const std::function<void()>& work) {
  const std::lock_guard lock(turns_);
  work();
}

void Reader::tryPause(const std::function<void()>& work) {
  const std::unique_lock lock(turns_, std::try_to_lock);
  if (lock) work();
}

}  // namespace service
