#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/Database.h"
#include "service/account/Cloud.h"
#include "service/account/Tree.h"

namespace service {

/// The contents behind the files: the smallest lie in the database, all others in a store. Knows
/// which of them nobody needs any more, and which the disk has lost. Belongs to the thread that has
/// the database.
class StoredContents {
 public:
  StoredContents(base::Database& database, Tree& tree);

  void setStore(Cloud::Store store) { store_ = std::move(store); }
  const Cloud::Store& store() const { return store_; }

  /// Whether the file's content is whole, as far as anybody knows. Notes it when it turns out to be
  /// lost.
  bool has(const Entry& file);
  std::optional<std::string> small(const std::string& sha) const;
  /// Whether the content cannot be read before the response that speaks of it.
  bool takesLongToRead(const Entry& file) const;
  /// How many bytes the disk may still take.
  int64_t room() const;
  /// Refuses a file that the disk cannot take.
  void expectRoom(int64_t size) const;
  /// The content has come. A small one brings its bytes along.
  void add(const std::string& sha, std::string_view small);

  /// Keeps what the content tells about itself, for all its files. Notes it as unread when nobody
  /// could ask it.
  void keep(const std::string& sha, const std::optional<ContentFacts>& facts);
  ContentFacts facts(const std::string& sha) const;
  /// Notes as unread the contents that came when nobody read them, and all songs: older versions
  /// took every tag for Latin-1.
  void noteUnread();
  /// The next unread content behind this one; empty at the end.
  std::string nextUnread(const std::string& sha) const;

  /// The content may be removed once no file names it any more.
  void release(const std::string& sha);
  /// Removes some of the released contents; true when there may be more. Call outside a
  /// transaction, so that nothing goes for a change that is rolled back. Never throws.
  bool freeReleased();

  /// The photo lists leave out what is lost, and every client has to load its lists anew: whoever
  /// still has the originals brings them again.
  void noteLost(const std::string& sha);
  bool isLost(const std::string& sha) const;
  /// A lost content lies in the store again.
  void noteFound(const std::string& sha);
  struct Noted {
    Entry file;
    bool isLost = false;
  };
  /// Each content of a file whose digest is not below `from`, and below `to`.
  std::vector<Entry> between(const std::string& from, const std::string& to) const;
  /// What is known of some files, beginning behind the id.
  std::vector<Noted> notedBehind(int64_t id) const;

 private:
  bool isStored(const Entry& file) const;

  base::Database& database_;
  Tree& tree_;
  Cloud::Store store_;
};

}  // namespace service
