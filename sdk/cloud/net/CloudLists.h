#pragma once

#include <algorithm>
#include <cstdint>
#include <set>
#include <string>

/// Some of the lists that a user has in the cloud: those that a page shows, or that have changed.
struct CloudLists {
  /// One bit each. That of a category of files is its number.
  enum Kind : uint32_t {
    documents = 1 << 1,
    pictures = 1 << 2,
    music = 1 << 3,
    videos = 1 << 4,
    otherFiles = 1 << 5,
    allFiles = documents | pictures | music | videos | otherFiles,
    notes = 1 << 6,
    feed = 1 << 7,
    favourites = 1 << 8,
    pictureGroups = 1 << 9,
    sharedFolders = 1 << 10,
    recycleBin = 1 << 11,
  };

  uint32_t kinds = 0;
  /// What lies in these directories, by their keys. They may be in a shared folder.
  std::set<std::string> folders = {};

  bool empty() const { return kinds == 0 && folders.empty(); }
  bool overlap(const CloudLists& others) const {
    return (kinds & others.kinds) != 0 || std::ranges::any_of(folders, [&](const auto& key) {
             return others.folders.contains(key);
           });
  }
  void add(const CloudLists& more) {
    kinds |= more.kinds;
    folders.insert(more.folders.begin(), more.folders.end());
  }
};
