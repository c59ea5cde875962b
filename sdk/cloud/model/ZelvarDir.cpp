#include "sdk/cloud/model/ZelvarDir.h"

bool ZelvarItem::isDir() const {
  return dynamic_cast<const ZelvarDir*>(this) != nullptr;
}

bool ZelvarDir::isEqual(const platform::Model& other) const {
  const auto* const dir = dynamic_cast<const ZelvarDir*>(&other);
  return dir && (dir == this || cloud::sameIdentity(dirkey(), dir->dirkey()));
}

size_t ZelvarDir::hash() const {
  return qHash(dirkey());
}
