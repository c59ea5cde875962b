#include "app/common/items/ItemOrder.h"

#include <algorithm>
#include <numeric>

#include "platform/foundation/text/NameOrder.h"
#include "sdk/cloud/model/ZelvarFile.h"

namespace {

/// What the order looks at, read once for each item. Most times differ, so that few names are read
/// for an order by time.
class Key {
 public:
  enum Kind { foreign, file, folder };

  Key(const ListItem& entry, ItemOrder order)
      : item_(dynamic_cast<const ZelvarItem*>(entry.model())) {
    if (!item_) return;
    const auto* starred = dynamic_cast<const ZelvarFile*>(item_);
    const bool isByStar = order == ItemOrder::newestStarFirst;
    kind = isByStar && !starred ? folder : file;
    if (order == ItemOrder::newestFirst) time = item_->mtime();
    if (isByStar && starred) time = starred->starTime();
  }

  const QByteArray& name() const {
    if (name_.isNull()) name_ = platform::nameSortKey(item_->name());
    return name_;
  }

  Kind kind = foreign;
  uint64_t time = 0;

 private:
  const ZelvarItem* item_;
  mutable QByteArray name_;
};

bool goesAfter(const Key& a, const Key& b, ItemOrder order) {
  if (a.kind == Key::foreign || b.kind == Key::foreign) return false;
  const bool areFiles = a.kind == Key::file && b.kind == Key::file;
  if (areFiles && a.time != b.time) return a.time < b.time;
  return order == ItemOrder::nameZToA ? a.name() < b.name() : b.name() < a.name();
}

/// The rule above is no strict order, so the library's sorts may run out of bounds on it.
template <class Rule>
void mergeSort(std::vector<uint32_t>& places, const Rule& isAfter) {
  const size_t size = places.size();
  std::vector<uint32_t> merged(size);
  for (size_t run = 1; run < size; run *= 2) {
    for (size_t start = 0; start < size; start += 2 * run) {
      const size_t middle = std::min(start + run, size);
      const size_t end = std::min(middle + run, size);
      for (size_t left = start, right = middle, out = start; out < end; ++out) {
        const bool takesRight =
            left == middle || (right < end && isAfter(places[left], places[right]));
        merged[out] = places[takesRight ? right++ : left++];
      }
    }
    places.swap(merged);
  }
}

}  // namespace

void sortItems(ListSection& items, ItemOrder order) {
  if (items.size() < 2) return;
  std::vector<Key> keys;
  keys.reserve(items.size());
  for (const ListItem& item : items) keys.emplace_back(item, order);
  std::vector<uint32_t> places(items.size());
  std::iota(places.begin(), places.end(), 0);
  mergeSort(places, [&](uint32_t a, uint32_t b) { return goesAfter(keys[a], keys[b], order); });

  ListSection sorted;
  sorted.reserve(items.size());
  for (const uint32_t place : places) sorted.push_back(std::move(items[place]));
  items = std::move(sorted);
}
