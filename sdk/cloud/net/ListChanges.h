#pragma once

#include <string_view>
#include <unordered_set>

#include "sdk/cloud/net/Items.h"

namespace cloud {

/// The entries of a response as a list. Nothing is copied: each entry keeps the response alive.
template <class Response, class Item>
ListOf<Item> listIn(const std::shared_ptr<const Response>& response,
                    const google::protobuf::RepeatedPtrField<Item>& entries) {
  std::vector<std::shared_ptr<const Item>> items;
  items.reserve(static_cast<size_t>(entries.size()));
  for (const Item& entry : entries) items.emplace_back(response, &entry);
  return makeList<Item>(std::move(items));
}

/// What one page of a sync changes in a list.
template <class Item>
struct ListChanges {
  ListOf<Item> added = makeList<Item>();  // new or changed
  ListOf<Item> removed = makeList<Item>();

  /// Copies the entries, so that one long-lived entry does not keep its whole page in memory.
  template <class IsRemoved>
  static ListChanges split(const google::protobuf::RepeatedPtrField<Item>& entries,
                           IsRemoved isRemoved) {
    std::vector<std::shared_ptr<const Item>> added;
    std::vector<std::shared_ptr<const Item>> removed;
    for (const Item& entry : entries) {
      (isRemoved(entry) ? removed : added).push_back(std::make_shared<const Item>(entry));
    }
    return {makeList<Item>(std::move(added)), makeList<Item>(std::move(removed))};
  }

  bool empty() const { return added->empty() && removed->empty(); }

  /// A new list, in one pass: the old one (null counts as empty) without the entries that the page
  /// names, and the added ones in front of it or behind it.
  template <class IdOf>
  ListOf<Item> applyTo(const ListOf<Item>& old, bool inFront, IdOf idOf) const {
    if (!old) return added;
    if (empty()) return old;
    std::unordered_set<std::string_view> named;
    for (const auto& item : *added) named.insert(idOf(*item));
    for (const auto& item : *removed) named.insert(idOf(*item));

    std::vector<std::shared_ptr<const Item>> merged;
    merged.reserve(old->size() + added->size());
    if (inFront) merged.assign(added->begin(), added->end());
    for (const auto& item : *old) {
      if (!named.contains(idOf(*item))) merged.push_back(item);
    }
    if (!inFront) merged.insert(merged.end(), added->begin(), added->end());
    return makeList<Item>(std::move(merged));
  }
};

}  // namespace cloud
