#pragma once

#include <cstddef>
#include <cstdint>
#include <string>

namespace base {

/// Where all randomness comes from, so that a simulation can draw it from a seed. Any thread. In a
/// real run it is fit for keys.
class RandomSource {
 public:
  virtual ~RandomSource() = default;

  /// Fills the span; false when the source fails, and then nothing may be built on the bytes.
  virtual bool fill(void* bytes, size_t size) = 0;

  uint64_t next();
  /// A number from 0 to limit - 1, each as likely; 0 when limit is 0.
  uint64_t below(uint64_t limit);
  std::string bytes(size_t size);
  /// A random UUID, version 4, in upper case: "8F6C...".
  std::string uuid();
};

/// The random source of the running program.
RandomSource& random();

}  // namespace base
