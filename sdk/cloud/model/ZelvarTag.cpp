#include "sdk/cloud/model/ZelvarTag.h"

bool ZelvarTag::isEqual(const platform::Model& other) const {
  const auto* const tag = dynamic_cast<const ZelvarTag*>(&other);
  return tag && (tag == this || cloud::sameIdentity(tagName(), tag->tagName()));
}

size_t ZelvarTag::hash() const {
  return qHash(tagName());
}
