#include "sdk/cloud/files/DirMemory.h"

#include <unordered_map>
#include <unordered_set>
#include <utility>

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

/// Takes the entries with the ids of these items out of the list, in the order of the items. What
/// the list does not hold is passed over.
template <class Item>
Items<Item> take(ListOf<Item>& list, const Items<Item>& items) {
  std::unordered_map<std::string_view, std::shared_ptr<const Item>> found;
  for (const auto& item : items) found.emplace(idOf(*item), nullptr);
  Items<Item> rest;
  for (const auto& entry : *list) {
    const auto wanted = found.find(idOf(*entry));
    if (wanted == found.end()) {
      rest.push_back(entry);
    } else {
      wanted->second = entry;
    }
  }
  if (rest.size() == list->size()) return {};
  list = makeList<Item>(std::move(rest));
  Items<Item> taken;
  for (const auto& item : items) {
    if (auto& entry = found[idOf(*item)]) taken.push_back(std::exchange(entry, nullptr));
  }
  return taken;
}

/// What the list holds already stays as it is: it had been moved there before, by another device or
/// with a response that was lost, and the old place knows less of it.
template <class Item>
void append(ListOf<Item>& list, const Items<Item>& moved, const Dirkey& parent) {
  std::unordered_set<std::string_view> missing;
  for (const auto& each : moved) missing.insert(idOf(*each));
  for (const auto& item : *list) missing.erase(idOf(*item));
  Items<Item> items = *list;
  for (const auto& each : moved) {
    if (!missing.contains(idOf(*each))) continue;
    auto item = std::make_shared<Item>(*each);
    item->set_parent_dirkey(parent.bytes);
    items.push_back(std::move(item));
  }
  list = makeList<Item>(std::move(items));
}

/// The list with copies of these files that carry the star.
FileList withStar(const FileList& list, const std::unordered_set<std::string_view>& ids,
                  bool star) {
  Items<FileItem> items = *list;
  for (auto& item : items) {
    if ((item->star_flag() != 0) == star || !ids.contains(item->file_id())) continue;
    const auto copy = std::make_shared<FileItem>(*item);
    copy->set_star_flag(star);
    item = copy;
  }
  return makeList<FileItem>(std::move(items));
}

}  // namespace

Entries& DirMemory::Listing::merged() {
  const auto id = [](const auto& item) -> const std::string& { return idOf(item); };
  entries = {applied(entries.dirs, std::exchange(dirSteps, {}), id),
             applied(entries.files, std::exchange(fileSteps, {}), id)};
  return entries;
}

Entries DirMemory::of(const Dirkey& dirkey) {
  const auto found = lists_.find(dirkey);
  return found != lists_.end() ? found->second.merged() : nothing();
}

void DirMemory::drop(const Dirkey& dirkey) {
  lists_.erase(dirkey);
  loads_.erase(dirkey);
}

void DirMemory::beginLoad(const Dirkey& dirkey) {
  loads_[dirkey] = {{of(dirkey)}};
}

bool DirMemory::hasLoadedTo(const Dirkey& dirkey, const std::string& version) const {
  const auto load = loads_.find(dirkey);
  return load != loads_.end() && load->second.version == version;
}

void DirMemory::endLoad(const Dirkey& dirkey) {
  if (auto load = loads_.extract(dirkey)) remove(load.mapped().unconfirmed.merged());
}

void DirMemory::apply(const Dirkey& dirkey, const DirPage& page, bool upward) {
  if (const auto found = loads_.find(dirkey); found != loads_.end()) {
    Load& load = found->second;
    load.unconfirmed.dirSteps.push_back({{.removed = page.dirsAdded}});
    load.unconfirmed.fileSteps.push_back({{.removed = page.filesAdded}});
    load.version = page.version;
  }
  Listing& listing = lists_[dirkey];
  listing.dirSteps.push_back({{page.dirsAdded, page.dirsDeleted}, upward});
  listing.fileSteps.push_back({{page.filesAdded, page.filesDeleted}, upward});
}

void DirMemory::remove(const Entries& entries) {
  const auto removeAll = [this](const auto& items, auto member) {
    std::map<Dirkey, std::decay_t<decltype(*items)>> byParent;
    for (const auto& item : *items) byParent[parentOf(*item)].push_back(item);
    for (const auto& [parent, children] : byParent) {
      const auto list = lists_.find(parent);
      if (list != lists_.end()) take(list->second.merged().*member, children);
    }
  };
  removeAll(entries.dirs, &Entries::dirs);
  removeAll(entries.files, &Entries::files);
}

void DirMemory::star(const FileList& files, bool star) {
  std::map<Dirkey, std::unordered_set<std::string_view>> byParent;
  for (const auto& file : *files) byParent[parentOf(*file)].insert(file->file_id());
  for (const auto& [parent, ids] : byParent) {
    const auto list = lists_.find(parent);
    if (list == lists_.end()) continue;
    Entries& entries = list->second.merged();
    entries.files = withStar(entries.files, ids, star);
  }
}

void DirMemory::move(const Dirkey& source, const Dirkey& destination, const Entries& entries) {
  const auto from = lists_.find(source);
  if (from == lists_.end()) return;
  const auto to = lists_.find(destination);
  const auto moveAll = [&](const auto& items, auto member) {
    const auto moved = take(from->second.merged().*member, *items);
    if (to != lists_.end()) append(to->second.merged().*member, moved, destination);
  };
  moveAll(entries.dirs, &Entries::dirs);
  moveAll(entries.files, &Entries::files);
}

}  // namespace cloud
