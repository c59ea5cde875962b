#pragma once

#include <functional>

namespace platform {

/// Root of the objects that lists show and selections hold. Two objects may stand for the same
/// thing, as two records of one file do: they are equal then and have the same hash, which never
/// changes.
class Model {
 public:
  virtual ~Model() = default;
  virtual bool isEqual(const Model& other) const { return this == &other; }
  virtual size_t hash() const { return std::hash<const void*>()(this); }
};

}  // namespace platform
