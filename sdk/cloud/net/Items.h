#pragma once

#include <compare>
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "sdk/cloud/net/xpToolkit.h"
#include "sdk/cloud/protocol/item.pb.h"

namespace cloud {

/// The opaque key of a directory. Keys and file ids are both strings of bytes and stand side by
/// side everywhere; as types of their own they can't be taken for each other.
struct Dirkey {
  std::string bytes;
  auto operator<=>(const Dirkey&) const = default;
};

struct FileId {
  std::string text;
  auto operator<=>(const FileId&) const = default;
};

/// Lists and their items never change once they are handed out: whoever holds one may read it as
/// long as it likes, on any thread. A change makes a new list.
using DirPtr = std::shared_ptr<const zelvar::DirItem>;
using FilePtr = std::shared_ptr<const zelvar::FileItem>;
template <class Item>
using ListOf = std::shared_ptr<const std::vector<std::shared_ptr<const Item>>>;
using DirList = ListOf<zelvar::DirItem>;
using FileList = ListOf<zelvar::FileItem>;

template <class Item>
ListOf<Item> makeList(std::vector<std::shared_ptr<const Item>> items = {}) {
  return std::make_shared<const std::vector<std::shared_ptr<const Item>>>(std::move(items));
}

/// For whoever has read items one by one and owes a list.
template <class Item>
auto asList(std::function<void(ListOf<Item> items, int code)> callback) {
  return
      [callback = std::move(callback)](std::vector<std::shared_ptr<const Item>> items, int code) {
        callback(makeList<Item>(std::move(items)), code);
      };
}

inline Dirkey keyOf(const zelvar::DirItem& dir) {
  return {dir.dirkey()};
}
inline Dirkey parentOf(const zelvar::DirItem& dir) {
  return {dir.parent_dirkey()};
}
inline Dirkey parentOf(const zelvar::FileItem& file) {
  return {file.parent_dirkey()};
}
/// The file's own, else the one that its name tells; 0 when there is neither.
inline int categoryOf(const zelvar::FileItem& file) {
  const bool isTold = file.file_type() != 0 || file.file_name().empty();
  return isTold ? file.file_type() : xpToolkit::file_type(file.file_name());
}

}  // namespace cloud

/// Where a list comes from.
enum class xpZelvarDataFrom { memory = 0, database = 1, network = 2 };
