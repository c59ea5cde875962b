#include "app/common/items/ItemSet.h"

#include <algorithm>
#include <bit>

namespace {

/// The models lie all over the memory: those ahead are fetched while one is at work.
template <class Call>
void forEach(const ListSection& items, const Call& call) {
  constexpr size_t kAhead = 16;
  for (size_t i = 0; i < items.size(); ++i) {
    if (i + kAhead < items.size()) __builtin_prefetch(items[i + kAhead].model(), 1);
    call(items[i]);
  }
}

}  // namespace

/// Hashes may be bare addresses, whose low bits are all alike.
size_t ItemSet::slotOf(size_t hash) const {
  return (hash * 0x9E3779B97F4A7C15u >> 32) & (slots_.size() - 1);
}

/// The slot, kNone when there is none.
size_t ItemSet::find(const ListItem& item) const {
  if (slots_.empty()) return kNone;
  for (size_t slot = slotOf(item.hash());; slot = (slot + 1) & (slots_.size() - 1)) {
    const uint32_t entry = slots_[slot];
    if (entry == kNone) return kNone;
    if (entry != kRemoved && entries_[entry] == item) return slot;
  }
}

bool ItemSet::add(const ListItem& item) {
  if (!item || contains(item)) return false;
  reserve(1);
  size_t slot = slotOf(item.hash());
  while (slots_[slot] < kRemoved) slot = (slot + 1) & (slots_.size() - 1);
  slots_[slot] = static_cast<uint32_t>(entries_.size());
  entries_.push_back(item);
  ++size_;
  return true;
}

bool ItemSet::remove(const ListItem& item) {
  const size_t slot = find(item);
  if (slot == kNone) return false;
  entries_[slots_[slot]] = {};
  slots_[slot] = kRemoved;
  if (--size_ == 0) clear();
  return true;
}

void ItemSet::addAll(const ListSection& items) {
  reserve(items.size());
  forEach(items, [this](const ListItem& item) { add(item); });
}

void ItemSet::removeAll(const ListSection& items) {
  forEach(items, [this](const ListItem& item) { remove(item); });
}

void ItemSet::clear() {
  entries_.clear();
  std::fill(slots_.begin(), slots_.end(), kNone);
  size_ = 0;
}

/// At most two thirds of the slots are taken, also by removed items, so that searches end soon.
void ItemSet::reserve(size_t more) {
  if (const size_t size = entries_.size(); size + more > entries_.capacity()) {
    entries_.resize(size + std::max(more, size));
    entries_.resize(size);
  }
  if ((entries_.size() + more) * 3 <= slots_.size() * 2) return;
  std::erase_if(entries_, [](const ListItem& item) { return !item; });
  slots_.assign(std::bit_ceil(std::max<size_t>((size_ + more) * 2, 16)), kNone);
  for (size_t i = 0; i < entries_.size(); ++i) {
    size_t slot = slotOf(entries_[i].hash());
    while (slots_[slot] != kNone) slot = (slot + 1) & (slots_.size() - 1);
    slots_[slot] = static_cast<uint32_t>(i);
  }
}

ListItem ItemSet::first() const {
  const auto found = std::find_if(entries_.begin(), entries_.end(),
                                  [](const ListItem& item) { return bool(item); });
  return found == entries_.end() ? ListItem() : *found;
}

ListSection ItemSet::items() const {
  ListSection items;
  items.reserve(size_);
  std::copy_if(entries_.begin(), entries_.end(), std::back_inserter(items),
               [](const ListItem& item) { return bool(item); });
  return items;
}
