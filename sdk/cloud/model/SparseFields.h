#pragma once

#include <any>
#include <forward_list>
#include <string_view>
#include <utility>

namespace cloud {

/// Values by name that take no room until they are set. Not for two threads at once.
class SparseFields {
 public:
  /// Zero or null when it was never set.
  template <class Value>
  Value get(std::string_view name) const {
    for (const Entry& entry : entries_) {
      if (entry.name == name) return std::any_cast<Value>(entry.value);
    }
    return {};
  }

  /// The name must be a literal. Returns what stood before.
  std::any exchange(std::string_view name, std::any value) {
    for (Entry& entry : entries_) {
      if (entry.name == name) return std::exchange(entry.value, std::move(value));
    }
    entries_.push_front({name, std::move(value)});
    return {};
  }

 private:
  struct Entry {
    std::string_view name;
    std::any value;
  };
  std::forward_list<Entry> entries_;
};

}  // namespace cloud
