#pragma once

#include <algorithm>
#include <ranges>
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

  /// The list after this page; null counts as empty.
  template <class IdOf>
  ListOf<Item> applyTo(const ListOf<Item>& old, bool inFront, IdOf idOf) const;
};

template <class Item>
struct ListStep {
  ListChanges<Item> changes;
  /// Where the added entries go, else behind the others.
  bool inFront = false;
};

/// The list after some pages, made in one pass: what the last page to name an entry says of it
/// counts.
template <class Item, class IdOf>
ListOf<Item> applied(const ListOf<Item>& old, const std::vector<ListStep<Item>>& steps, IdOf idOf) {
  std::unordered_set<std::string_view> named;
  const auto isOpen = [&](const auto& item) { return !named.contains(idOf(*item)); };
  std::vector<std::shared_ptr<const Item>> merged;
  std::vector<std::shared_ptr<const Item>> behind;  // the last one first
  for (const auto& [changes, inFront] : std::views::reverse(steps)) {
    if (inFront) {
      std::ranges::copy_if(*changes.added, std::back_inserter(merged), isOpen);
    } else {
      std::ranges::copy_if(std::views::reverse(*changes.added), std::back_inserter(behind), isOpen);
    }
    for (const auto& list : {changes.added, changes.removed}) {
      for (const auto& item : *list) named.insert(idOf(*item));
    }
  }
  if (named.empty()) return old;
  merged.reserve(merged.size() + old->size() + behind.size());
  std::ranges::copy_if(*old, std::back_inserter(merged), isOpen);
  merged.insert(merged.end(), behind.rbegin(), behind.rend());
  return makeList<Item>(std::move(merged));
}

template <class Item>
template <class IdOf>
ListOf<Item> ListChanges<Item>::applyTo(const ListOf<Item>& old, bool inFront, IdOf idOf) const {
  return old ? applied<Item>(old, {{*this, inFront}}, idOf) : added;
}

}  // namespace cloud
