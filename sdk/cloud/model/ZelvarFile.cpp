#include "sdk/cloud/model/ZelvarFile.h"

bool ZelvarFile::isEqual(const platform::Model& model) const {
  const auto* const file = dynamic_cast<const ZelvarFile*>(&model);
  return file && (file == this || cloud::sameIdentity(fid(), file->fid()));
}

size_t ZelvarFile::hash() const {
  return qHash(fid());
}

void ZelvarFile::writeRare(std::string_view name, std::any value) {
  const std::lock_guard lock(lock_);
  value = rare_.exchange(name, std::move(value));
}
