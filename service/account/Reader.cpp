#include "service/account/Reader.h"

namespace service {

Reader::Reader(const std::filesystem::path& path, const std::atomic<uint64_t>& revision)
    : records_(base::Database(path)), lastRevision_(revision) {
  records_.database.execute("PRAGMA query_only=1; PRAGMA cache_size=-16384");
}

void Reader::read(const std::function<void(Records&, uint64_t revision)>& work) {
  const std::lock_guard lock(mutex_);
  if (isHeld_) return work(records_, revision_);
  begin();
  try {
    work(records_, revision_);
  } catch (...) {
    records_.database.endSnapshot();
    throw;
  }
  records_.database.endSnapshot();
}

void Reader::hold() {
  const std::lock_guard lock(mutex_);
  if (!isHeld_) begin();
  isHeld_ = true;
}

void Reader::release() {
  const std::lock_guard lock(mutex_);
  if (isHeld_) records_.database.endSnapshot();
  isHeld_ = false;
}

void Reader::begin() {
  revision_ = lastRevision_;  // before the snapshot: clients drop what claims to show too much
  records_.database.beginSnapshot();
}

}  // namespace service
