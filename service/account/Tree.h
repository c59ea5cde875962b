#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/Database.h"
#include "service/account/FileKind.h"
#include "service/account/Refusal.h"

namespace service {

/// A folder or a file of a user.
struct Entry {
  int64_t id = 0;  // grows in the order of making
  uint64_t user = 0;
  bool isFolder = false;
  std::string key;  // opaque: bytes for a folder, text for a file
  int64_t parent = 0;
  std::string parentKey;
  std::string parentName;
  std::string name;
  int64_t size = 0;
  std::string sha;
  std::string md5;
  int64_t created = 0;  // all times in milliseconds since 1970
  int64_t modified = 0;
  FileKind kind = FileKind::none;
  int64_t starred = 0;    // when; 0 without a star
  std::string media;      // what the client told of a picture or video, as it came
  int64_t change = 0;     // number of the last change
  int64_t bin = 0;        // 0, or the entry that was thrown away: this one or a folder above it
  int64_t binned = 0;     // when
  int64_t keptUntil = 0;  // in the bin
};

constexpr int64_t kKeptInBinMs = 30LL * 24 * 3600 * 1000;

constexpr size_t kLongestName = 255;  // bytes, as on the disks that files come from and go to
/// Each list brings the details of its files to everybody who has the folder. Longer ones, such as
/// a song can have in it, are not kept.
constexpr size_t kLongestDetails = 16 << 10;

/// Refuses what cannot be the name of an entry.
void checkName(const std::string& name);
/// "holiday.jpg" and 2 make "holiday(2).jpg"; 0 leaves the name as it is. The stem is shortened
/// where the result would be too long.
std::string numberedName(const std::string& name, int number);

/// What can be told of very many files at once, where whole entries would take ten times as long.
struct FileFacts {
  int64_t id = 0;
  std::string key;
  std::string name;
  std::string media;
};

/// What a client is told to bring its copy of a list up to date.
struct Page {
  struct Gone {
    bool isFolder;
    std::string key;
  };
  std::vector<Entry> entries;
  std::vector<Gone> gone;
  std::string version;
  bool finished = false;
};

/// The folders and files of all users, with numbered changes, so that a client can ask for what it
/// lacks. A version text is "change:place". The first load of a list goes back in time, from the
/// last change to the first; `place` is how far it came, 0 when it has ended. Whatever happens
/// after `change` comes as a change, whether the first load has passed it or not.
///
/// A client may know changes that the database has lost, because an older copy of it was put back.
/// It is answered with an empty version: it has to load the list anew.
///
/// Belongs to one thread at a time. Every call that writes runs inside a transaction of the
/// database. Refusals are thrown.
class Tree {
 public:
  explicit Tree(base::Database& database);

  /// An older copy of the database may have been put back. So that new changes get higher numbers
  /// than the lost ones, each run begins with the time in microseconds, which is far ahead of any
  /// count.
  void skipChanges();
  /// False when there is such a user already.
  bool addUser(uint64_t user);
  bool hasUser(uint64_t user) const;
  /// Removes the user with all folders and files.
  void removeUser(uint64_t user);
  Entry root(uint64_t user) const;
  int64_t usedSpace(uint64_t user) const;
  /// Bytes of the files made since the time.
  int64_t addedSince(uint64_t user, int64_t time) const;

  // Looking up. The first two refuse what is missing or thrown away.
  Entry folder(uint64_t user, std::string_view key) const;
  Entry file(uint64_t user, std::string_view id) const;
  std::optional<Entry> find(uint64_t user, std::string_view key) const;
  std::optional<Entry> findById(uint64_t user, int64_t id) const;
  /// A picture or film with this content.
  std::optional<Entry> findMedia(uint64_t user, std::string_view sha, uint64_t size) const;
  /// A film that a phone has made from one with this content.
  std::optional<Entry> findCompressed(uint64_t user, std::string_view originalSha) const;
  /// The files of all users that have this content.
  std::vector<Entry> filesWith(std::string_view sha) const;
  /// In whose tree the folder or file lies; 0 for an unknown key.
  uint64_t ownerOf(std::string_view key) const;
  std::optional<Entry> child(const Entry& folder, const std::string& name) const;
  std::vector<Entry> children(const Entry& folder) const;
  /// Some of them, the folders first.
  std::vector<Entry> childrenByName(const Entry& folder, int start, int count) const;
  /// All files of a category, the last changed first.
  void eachFile(uint64_t user, FileKind kind,
                const std::function<void(const FileFacts&)>& use) const;
  /// Whether the entry is the one with the id, or lies anywhere below it.
  bool isInside(const Entry& entry, int64_t id) const;

  // Lists that clients keep. `first` goes on with the first load, else the changes come.
  Page listFolder(const Entry& folder, bool first, std::string_view version, int limit) const;
  Page listFiles(uint64_t user, const std::vector<FileKind>& kinds, bool first,
                 std::string_view version, int limit) const;
  /// Files whose number of change is greater, in the order of change.
  std::vector<Entry> filesSince(uint64_t user, FileKind kind, int64_t change, int limit) const;
  /// Files of the category that have been thrown away since that change.
  std::vector<Entry> binnedSince(uint64_t user, FileKind kind, int64_t change, int limit) const;
  /// The last starred first, from behind the file with this star and id.
  std::vector<Entry> starredFiles(uint64_t user, int64_t starred, int64_t id, int limit) const;
  /// Folders in whose list something changed.
  std::vector<std::string> foldersSince(uint64_t user, int64_t change) const;
  int64_t lastChange(uint64_t user) const;
  /// Numbers a change; outside of the tree, those of notes.
  int64_t nextChange(uint64_t user);
  /// False for the number of a change that the database has lost.
  bool knowsChange(uint64_t user, int64_t change) const;
  /// Treats all changes so far as lost, so that clients load their lists anew.
  void forgetChanges(uint64_t user);

  // Working.
  Entry makeFolder(const Entry& parent, const std::string& name);
  /// Takes name, size, digests, media and, when given, key and times.
  Entry addFile(const Entry& parent, Entry file);
  /// Adds many files whose names are free, which costs less, and gives them their keys.
  void addFiles(const Entry& parent, std::vector<Entry>& files);
  void rename(const Entry& entry, const std::string& name);
  /// Gives their present kind to files that got theirs when names told less.
  void renewKinds();
  /// For pictures and films that came when fewer of their details were noted.
  void noteAllDetails();
  void move(const Entry& entry, const Entry& to, const std::string& name);
  void star(const Entry& file, bool on);
  void setMedia(const Entry& file, const std::string& media);
  void setContent(const Entry& file, const std::string& sha, int64_t size);
  /// What the folder has of the entry: one of the same name, or that with a number, and the same
  /// content with everything below. An earlier request may have brought it, and its answer was
  /// lost. In an album, the files of other members don't count: they may delete them.
  std::optional<Entry> same(uint64_t sender, const Entry& folder, const Entry& entry) const;
  /// Copies with everything below what the folder does not have yet; a taken name gets a number.
  /// Refuses more bytes than there is room for, and more entries than others can wait for.
  void copy(std::vector<Entry> entries, const Entry& to, int64_t room);
  /// Adds the copies to their new folder, where their names are free.
  struct Copier {
    std::function<Entry(Entry folder, const Entry& parent)> folder;
    std::function<void(std::vector<Entry> files, const Entry& parent)> files;
  };
  /// Calls the copier for the entries that the folder does not have yet, and for everything below
  /// them.
  void copyEach(uint64_t sender, std::vector<Entry> entries, const Entry& to, int64_t room,
                const Copier& copier);
  /// The name, or the name with the first free number behind it.
  std::string freeName(const Entry& folder, const std::string& name) const;
  /// Puts all that lies in the root, and below, into the bin with a new folder that is still to be
  /// thrown away. Lists learn nothing of it until then.
  Entry gather(const Entry& root, const std::string& name);

  // The recycle bin. What lies in a folder follows it.
  void throwAway(const Entry& entry);
  /// Puts the entry into the root, which is where the client sends the user to look.
  void restore(const Entry& entry);
  void erase(const Entry& entry);
  /// Moves what was thrown away with the entry into the bins of its owners. The folders go to the
  /// owner of the entry; who else has files in them gets folders of the same names.
  void handOver(const Entry& entry, const std::function<uint64_t(const Entry&)>& ownerOf);
  /// The entries in the bin that are kept for longer than until now.
  std::vector<Entry> bin(uint64_t user, int64_t now, int start, int count, bool oldestFirst) const;
  /// How many entries have to go between the two times.
  int64_t binCount(uint64_t user, int64_t now, int64_t until) const;
  /// The first entry that had to go by this time.
  std::optional<Entry> overdue(uint64_t user, int64_t time) const;
  /// Keeps everything in it longer by the time, at most as long as what is thrown away now.
  void keepBinLonger(uint64_t user, int64_t ms, int64_t now);

 private:
  /// One list that clients keep: its owner, the condition for its entries with a value, and the
  /// number under which removals are noted.
  struct List {
    uint64_t user;
    const char* condition;
    int64_t value;
    int64_t removals;
  };

  /// One entry that has come to a list, or changed, or left it.
  struct Change;

  Page page(const std::vector<List>& lists, bool first, std::string_view version, int limit) const;
  Page olderEntries(const std::vector<List>& lists, int64_t change, int64_t place,
                    size_t limit) const;
  Page changes(const std::vector<List>& lists, int64_t change, int64_t place, size_t limit) const;

  std::vector<Change> changesOf(const List& list, int64_t since, size_t most) const;
  bool isIn(const std::vector<List>& lists, const std::string& key) const;

  void insert(std::vector<Entry>& entries);
  Entry insert(Entry entry);
  void setKind(const Entry& entry, FileKind kind);
  void listFilesAnew(const Entry& folder);
  void noteDetails(int64_t id, uint64_t user, const std::string& media);
  std::vector<int64_t> childIds(int64_t folder) const;
  int64_t sizeWithAll(const Entry& entry) const;
  bool haveSameContent(const Entry& one, const Entry& other, uint64_t sender) const;
  void setLastChange(uint64_t user, int64_t change);
  void touch(int64_t folder, int64_t change);
  void noteGone(const Entry& entry, int64_t list, int64_t change);

  base::Database& database_;
};

}  // namespace service
