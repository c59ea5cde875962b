#pragma once

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "base/Database.h"
#include "service/account/Albums.h"
#include "service/account/Cloud.h"
#include "service/account/StoredContents.h"
#include "service/account/Tree.h"

namespace service {

/// The files that clients have announced and not yet brought. They lie in the memory of the
/// connection that writes, since each write to the disk takes as long as a small file: after a
/// restart, clients announce theirs again. Belongs to the thread that has the database.
class Uploads {
 public:
  /// Hears of each file when it appears in its folder.
  using Arrived = std::function<void(uint64_t sender, const Entry& file)>;

  Uploads(base::Database& database, Tree& tree, Albums& albums, StoredContents& contents,
          Arrived arrived);

  struct Expected {
    /// The file's id, now or once its content is there.
    std::string fileId;
    /// Empty when nothing has to be sent.
    std::string checkKey;
  };
  /// The file gets a number behind its name when another one has the name already. Asking again for
  /// the same file finds the one there is, so that a client that lost a response doubles nothing.
  Expected expect(uint64_t sender, const Entry& folder, const Entry& file);

  /// The files with this content that the user has announced and not yet brought: their names and
  /// the keys of their folders.
  std::vector<Entry> underWay(uint64_t user, const std::string& sha, uint64_t size) const;

  std::optional<Upload> find(const std::string& checkKey) const;
  bool finish(const std::string& checkKey, std::string_view smallContent,
              const std::optional<ContentFacts>& facts);
  /// The details of a new file: what its upload said, and else what its content tells.
  std::string media(const Entry& file) const;

 private:
  Entry add(uint64_t sender, const Entry& folder, Entry file);
  bool owns(uint64_t user, const std::string& sha, int64_t size) const;
  Expected announce(uint64_t sender, const Entry& folder, const Entry& file,
                    const std::optional<Entry>& existing);
  /// Some of those that were asked for before.
  void forgetOldest(int64_t asked);

  base::Database& database_;
  Tree& tree_;
  Albums& albums_;
  StoredContents& contents_;
  const Arrived arrived_;
};

}  // namespace service
