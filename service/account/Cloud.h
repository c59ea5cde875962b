#pragma once

#include <cstdint>
#include <filesystem>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "base/Files.h"
#include "service/account/Release.h"
#include "service/account/SharedView.h"

namespace service {

struct Answer {
  /// 0, or the code that the client has a text for.
  int code = 0;
  /// The serialised envelope; with a refusal, its head alone.
  std::string body;
};

/// Where the content endpoints are reached; it goes into the responses that send a client there.
struct ContentAddress {
  std::string host = "127.0.0.1";
  uint16_t uploadPort = 80;
  uint16_t downloadPort = 80;
};

/// An upload that the cloud has agreed to.
struct Upload {
  uint64_t user = 0;
  std::string sha;  // SHA-1, 20 raw bytes
  int64_t size = 0;
  /// The user has a file with this content already. Everybody else has to send the bytes.
  bool isOwned = false;
  std::string name;
};

/// What lies behind an address that the cloud gave out.
struct Download {
  std::string sha;  // SHA-1, 20 raw bytes
  int64_t size = 0;
  std::string name;
  /// The longer side that a preview picture may have, in pixels; 0 asks for the content itself.
  int thumbnailSize = 0;
};

/// What a content tells about itself, serialised.
struct ContentFacts {
  std::string media;  // a FileExtInfo: what lists show
  std::string shot;   // a PictureDetailItem: with what a picture was taken, and how
};

/// How long somebody waits for what a content tells: for a moment, or until it has been tried in
/// earnest.
enum class Patience { little, full };

/// What an archive holds. The contents lie in the store already.
struct UnpackedFile {
  std::string path;  // with its folders; one that ends in "/" is an empty folder
  std::string sha;
  int64_t size = 0;
  std::optional<ContentFacts> facts;  // as Cloud::Store::read gives them
};
struct Unpacked {
  /// 0, or the code that tells the client why not.
  int code = 0;
  /// After a failure, what the store had taken before; it is removed again.
  std::vector<UnpackedFile> files;
};

/// The accounts with all that they hold: folders, files, recycle bin, notes, albums, clipboard,
/// settings. Answers every command of the client and keeps its state in one database, so that
/// whatever was answered with success is still there when the program is killed the moment after.
/// Any thread.
class Cloud {
 public:
  /// Takes up what an earlier run left in the folder. `durable` is what a success has to survive.
  explicit Cloud(const std::filesystem::path& folder, ContentAddress address = {},
                 base::Durable durable = base::Durable::process);
  static std::filesystem::path databasePath(const std::filesystem::path& folder);
  ~Cloud();
  Cloud(const Cloud&) = delete;
  Cloud& operator=(const Cloud&) = delete;

  /// Nothing happens when there is such a user already.
  void addUser(uint64_t user, const std::string& nickname);
  bool hasUser(uint64_t user) const;
  /// Whoever calls has proof that the user asks for it.
  void removeSeparatePassword(uint64_t user);
  /// Tells phones of a newer program. Nothing calls it yet but tests.
  void publish(const Release& release);

  /// The command is the client's text, such as "zelvar.clip_board.13001"; its number alone counts.
  /// Request and response are serialised message envelopes. Whoever calls has checked who asks.
  Answer answer(uint64_t user, const std::string& command, const std::string& request);

  /// Hears of each member one of whose shared albums has changed, or is gone. Called without the
  /// lock.
  using AlbumNews = std::function<void(uint64_t member)>;
  void setAlbumNews(AlbumNews notify);

  // Signed tickets are valid until they expire, unless they are noted here.

  /// Notes that the ticket is used up. False when another holder did so before.
  bool useUpTicket(const std::string& ticket, const std::string& holder);
  /// What the user's tickets are sealed with; nullopt for a login that was used up.
  std::optional<std::string> loginSeal(uint64_t user, const std::string& login) const;
  /// Signs the user out everywhere.
  void endLogins(uint64_t user);

  // For the endpoints that take in and hand out content. They keep it by its digest.

  /// nullopt when the cloud never gave out this check key.
  std::optional<Upload> upload(const std::string& checkKey) const;
  /// The user has announced such a file, and the cloud waits for it.
  bool expectsUpload(uint64_t user, const std::string& sha, int64_t size) const;
  /// The content lies whole at the service: the file appears in its folder. Calling it again
  /// changes nothing. False for an unknown key. A small content comes along instead: one commit
  /// brings its bytes to the disk together with the record of the file.
  bool finishUpload(const std::string& checkKey, std::string_view smallContent = {});
  /// Up to this size SQLite keeps bytes with less effort than the file system.
  static constexpr int64_t kLargestSmallContent = 128 << 10;
  /// nullopt when it is not in the database.
  std::optional<std::string> smallContent(const std::string& sha) const;
  /// The store of all other contents. With it, lost and damaged content is asked for again, and
  /// content that no file names any more is removed. Its calls are made by any thread; during
  /// remove() nothing changes that file names.
  struct Store {
    std::function<bool(const std::string& sha, int64_t size)> has = {};
    std::function<void(const std::string& sha)> remove = {};
    /// Reads the content, to see whether it is still the one with this digest.
    std::function<bool(const std::string& sha, int64_t size)> isWhole = {};
    /// Whether that takes longer than a client waits for an answer.
    std::function<bool(const std::string& sha, int64_t size)> takesLong = {};
    /// How many bytes may still come.
    std::function<int64_t()> room = {};
    /// What an uploaded content tells about itself; nullopt when nobody could ask it, and it is
    /// read later. A small one comes along.
    std::function<std::optional<ContentFacts>(const Upload& upload, std::string_view smallContent,
                                              Patience patience)>
        read = {};
  };
  void setStore(Store store);
  /// Somebody could not fetch this: when the store has lost it, it is asked for again.
  void noteMissing(const Download& download);
  /// Begins to look whether the store still has what the files name: a disk may have lost some of
  /// it, or a copy that was put back may lack it. Then reads the facts of contents that nobody read
  /// when they came. The store has to outlive this cloud then.
  void checkContents();
  /// Gives the user's file another content, which has just come to the store. False when there is
  /// no such file, no space for it, or the content is gone again.
  bool replaceContent(uint64_t user, const std::string& fileId, const std::string& sha,
                      int64_t size);
  /// A picture of a note, under the id that its announcement gave. `store` keeps the bytes; it is
  /// called only when they are the announced ones, and without the lock.
  bool addNotePicture(const std::string& id, std::string_view bytes,
                      const std::function<bool()>& store);
  /// Who has announced it; nullopt when nobody has.
  std::optional<uint64_t> senderOfNotePicture(const std::string& id) const;
  /// How archives are unpacked, by the SHA-1 of their content. Until it is set they are refused.
  using Unpack = std::function<Unpacked(const std::string& sha)>;
  void setUnpack(Unpack unpack);
  /// For a request's path with its query, and the value of its "Cookie" header. nullopt when the
  /// address is not one of ours or the cookie does not allow it.
  std::optional<Download> download(const std::string& target, const std::string& cookie) const;

  /// For the pages of share links. nullopt for an unknown key, or a place that the link does not
  /// hold.
  std::optional<SharedView> sharedView(const std::string& key, std::string_view place,
                                       int from = 0) const;
  /// The user's own links that still show something, the latest first.
  std::vector<SharedLink> sharedLinks(uint64_t user) const;
  /// The link opens nothing from now on. Nothing happens when it is not one of the user's.
  void endSharing(uint64_t user, const std::string& key);

  /// The address of the picture by which others know the user.
  std::string avatar(uint64_t user) const;
  /// Whose picture is asked for; nullopt for an address that the cloud never gave out.
  std::optional<uint64_t> avatarOwner(std::string_view path) const;

 private:
  class Model;

  const std::unique_ptr<Model> model_;
};

}  // namespace service
