#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "base/Database.h"
#include "service/account/Albums.h"
#include "service/account/ListVersion.h"

namespace service {

/// A batch of files that a member has added to an album. Every file belongs to one.
struct Post {
  std::string id;
  uint64_t album = 0;
  uint64_t author = 0;
  int64_t time = 0;  // microseconds since 1970; no two are the same
  std::string description;
};

/// What can be commented on and liked: a file or a post.
struct Subject {
  Album album;
  std::string key;
  uint64_t author = 0;
};

struct Comment {
  int64_t id = 0;
  uint64_t author = 0;
  int64_t time = 0;  // milliseconds since 1970
  std::string text;
  int64_t repliesTo = 0;
  uint64_t repliedUser = 0;
};

/// Tells one member what another one did.
struct AlbumMessage {
  enum class Type { comment = 1, like = 2, joined = 3, posted = 4 };

  int64_t time = 0;  // as for posts, and its id
  Type type = Type::comment;
  uint64_t album = 0;
  uint64_t actor = 0;
  std::string subject;
  int64_t comment = 0;
};

/// The life in the shared albums: posts, comments, likes and messages. Whoever hands it an album or
/// a subject has checked the membership. Belongs to the thread that has the database.
class AlbumFeed {
 public:
  AlbumFeed(base::Database& database, Albums& albums);

  /// Gives the id of the batch's post, which shows once its first file is there.
  std::string preparePost(const Album& album, uint64_t author, const std::string& batch,
                          const std::string& description);
  void addFile(const Album& album, uint64_t author, const std::string& postId, const Entry& file);
  /// Tells the members how many files the post has. Counts them, so once for many that are added.
  void reportFiles(const Album& album, uint64_t author, const std::string& postId);

  std::optional<Post> post(const std::string& id) const;
  std::optional<Post> lastPost(const Album& album) const;
  std::vector<std::string> filesOf(const Post& post, int limit) const;
  /// How many files one member has added, or with 0 all of them.
  int64_t fileCount(const Album& album, uint64_t author) const;

  int64_t comment(const Subject& subject, uint64_t author, const std::string& text,
                  int64_t repliesTo);
  /// The comment's author and the album's owner may remove it. One that is gone counts as removed.
  void removeComment(const Subject& subject, uint64_t user, int64_t id);
  void like(const Subject& subject, uint64_t user, bool on);
  std::vector<Comment> comments(const std::string& subject) const;
  std::vector<uint64_t> likes(const std::string& subject) const;

  void tellOfJoin(const Album& album, uint64_t member);

  /// The next page of what the user's albums hold, the newest first; the version moves behind it.
  std::vector<Post> posts(uint64_t user, ListVersion& version, size_t pageSize) const;
  std::vector<AlbumMessage> messages(uint64_t user, ListVersion& version, size_t pageSize) const;

 private:
  void tell(uint64_t recipient, const AlbumMessage& message);
  int64_t nextTime(const std::string& table);

  base::Database& database_;
  Albums& albums_;
};

}  // namespace service
