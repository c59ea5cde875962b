#pragma once

#include <algorithm>
#include <cstdint>

#include "app/common/items/ListItem.h"

/// The selection of a list: items by equality, in the order in which they came. Adding, removing
/// and looking one up take the same time whatever its size.
class ItemSet {
 public:
  bool contains(const ListItem& item) const { return find(item) != kNone; }
  /// False when an equal one is in it; that one stays.
  bool add(const ListItem& item);
  bool remove(const ListItem& item);
  void addAll(const ListSection& items);
  void removeAll(const ListSection& items);
  /// Keeps the room that it has.
  void clear();
  /// Makes room for so many more, ready to be written to.
  void reserve(size_t more);

  size_t size() const { return size_; }
  bool isEmpty() const { return size_ == 0; }
  ListItem first() const;
  /// Without the copy that items() makes.
  template <class Test>
  bool any(const Test& test) const {
    return std::ranges::any_of(entries_, [&](const ListItem& item) { return item && test(item); });
  }
  ListSection items() const;

 private:
  static constexpr uint32_t kNone = UINT32_MAX;
  static constexpr uint32_t kRemoved = UINT32_MAX - 1;

  size_t slotOf(size_t hash) const;
  size_t find(const ListItem& item) const;

  ListSection entries_;          // empty where one was removed
  std::vector<uint32_t> slots_;  // a power of two of places in entries_
  size_t size_ = 0;
};
