#pragma once

#include "sdk/cloud/protocol/note.pb.h"
#include "service/account/Account.h"
#include "service/account/SharedView.h"

namespace service {

/// What a share link gives access to, as it is now: deleted things are no part of it. The key
/// cannot be guessed and is the only right needed. Lives within one command.
class Share {
 public:
  /// Gives the key of a new link to things of the account's user.
  static std::string create(Account& account, const std::vector<std::string>& entries,
                            const std::vector<std::string>& notes);
  /// The links of the account's user that still show something, the latest first.
  static std::vector<SharedLink> linksOf(const View& account);
  /// Nothing happens when the link is not one of the user's.
  static void end(Account& account, const std::string& key);

  /// Whether the link still holds a file with this content.
  static bool holds(const View& account, const std::string& key, const std::string& sha);

  /// Refuses an unknown key, and a link of which nothing is left.
  Share(const View& account, std::string key);

  std::vector<Entry> entries() const;
  std::vector<zelvar::NoteItem> notes() const;
  /// One of the entries, or what lies below one; refuses everything else.
  Entry entry(std::string_view key) const;
  /// Where to fetch one of the files, as long as the link opens.
  std::string addressOf(const Entry& file) const;
  /// An empty place is the link itself. Refuses places outside the link. A folder is shown from one
  /// of its things on.
  SharedView view(std::string_view place, int from) const;

 private:
  std::string urlOf(std::string_view place) const;
  std::string pictureOf(const Entry& file) const;
  void list(const std::vector<Entry>& entries, SharedView& view) const;

  /// The account, with the link's owner as its user.
  View owner_;
  const std::string key_;
};

}  // namespace service
