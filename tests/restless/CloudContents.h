#pragma once

#include <map>
#include <set>
#include <string>

#include "app/testing/World.h"

namespace restless {

/// What the service has of one user, told by itself. Drive it from the test's thread.
class CloudContents {
 public:
  struct File {
    std::string name;
    std::string sha;
  };
  struct Note {
    std::string title;
    std::string html;
  };
  /// The names of all that lies in each folder, by the folder's key.
  using Folders = std::map<std::string, std::multiset<std::string>>;

  CloudContents(app::testing::World& world, uint64_t user) : world_(world), user_(user) {}

  std::string root() const;
  /// By id, without the recycle bin.
  std::map<std::string, File> files() const;
  Folders folders() const;
  /// By id.
  std::map<std::string, Note> notes() const;
  /// Throws away one file or folder in the root, and gives its name.
  std::string deleteOne(size_t lot) const;
  /// Whether the file lies in the recycle bin, or a folder does, whose files the bin doesn't tell.
  bool mayHaveInBin(const std::string& fileId) const;
  void emptyBinIntoFolders() const;

 private:
  template <class Visit>
  void visitFolders(const Visit& visit) const;

  app::testing::World& world_;
  const uint64_t user_;
};

}  // namespace restless
