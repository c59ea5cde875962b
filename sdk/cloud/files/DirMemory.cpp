#include "sdk/cloud/files/DirMemory.h"

#include <algorithm>
#include <unordered_set>

namespace cloud {
namespace {

using zelvar::DirItem;
using zelvar::FileItem;

template <class Item>
using Items = std::vector<std::shared_ptr<const Item>>;

const std::string& idOf(const DirItem& dir) {
  return dir.dirkey();
}
const std::string& idOf(const FileItem& file) {
  return file.file_id();
}

template <class Item>
ListOf<Item> applied(const ListOf<Item>& old, const ListOf<Item>& added,
                     const ListOf<Item>& deleted, bool upward) {
  if (added->empty() && deleted->empty()) return old;
  std::unordered_set<std::string_view> replaced;
  for (const auto& list : {added, deleted}) {
    for (const auto& item : *list) replaced.insert(idOf(*item));
  }
  Items<Item> items;
  items.reserve(old->size() + added->size());
  if (upward) items = *added;
  std::copy_if(old->begin(), old->end(), std::back_inserter(items),
               [&](const auto& item) { return !replaced.contains(idOf(*item)); });
  if (!upward) items.insert(items.end(), added->begin(), added->end());
  return makeList<Item>(std::move(items));
}

/// Takes the entry with the id out of the list; none when it is not there.
template <class Item>
std::shared_ptr<const Item> take(ListOf<Item>& list, const std::string& id) {
  const auto found =
      std::find_if(list->begin(), list->end(), [&](const auto& item) { return idOf(*item) == id; });
  if (found == list->end()) return nullptr;
  std::shared_ptr<const Item> item = *found;
  Items<Item> rest(list->begin(), found);
  rest.insert(rest.end(), found + 1, list->end());
  list = makeList<Item>(std::move(rest));
  return item;
}

template <class Item>
void append(ListOf<Item>& list, const Item& item, const Dirkey& parent) {
  auto moved = std::make_shared<Item>(item);
  moved->set_parent_dirkey(parent.bytes);
  Items<Item> items = *list;
  items.push_back(std::move(moved));
  list = makeList<Item>(std::move(items));
}

}  // namespace

Entries DirMemory::of(const Dirkey& dirkey) const {
  const auto found = lists_.find(dirkey);
  return found != lists_.end() ? found->second : nothing();
}

void DirMemory::apply(const Dirkey& dirkey, const DirPage& page, bool upward) {
  const Entries old = of(dirkey);
  set(dirkey, {applied(old.dirs, page.dirsAdded, page.dirsDeleted, upward),
               applied(old.files, page.filesAdded, page.filesDeleted, upward)});
}

void DirMemory::remove(const Entries& entries) {
  const auto removeAll = [this](const auto& items, auto member) {
    for (const auto& item : *items) {
      const auto parent = lists_.find(parentOf(*item));
      if (parent != lists_.end()) take(parent->second.*member, idOf(*item));
    }
  };
  removeAll(entries.dirs, &Entries::dirs);
  removeAll(entries.files, &Entries::files);
}

void DirMemory::move(const Dirkey& source, const Dirkey& destination, const Entries& entries) {
  const auto from = lists_.find(source);
  if (from == lists_.end()) return;
  const auto to = lists_.find(destination);
  const auto moveAll = [&](const auto& items, auto member) {
    for (const auto& item : *items) {
      const auto moved = take(from->second.*member, idOf(*item));
      if (moved && to != lists_.end()) append(to->second.*member, *moved, destination);
    }
  };
  moveAll(entries.dirs, &Entries::dirs);
  moveAll(entries.files, &Entries::files);
}

}  // namespace cloud
