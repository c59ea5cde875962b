#include "service/account/Cloud.h"

#include <sqlite3.h>

#include <algorithm>
#include <atomic>
#include <limits>
#include <mutex>
#include <unordered_map>
#include <utility>

#include "base/Clock.h"
#include "base/Digest.h"
#include "base/Log.h"
#include "base/RandomSource.h"
#include "base/Text.h"
#include "base/Wait.h"
#include "sdk/cloud/protocol/Envelope.h"
#include "service/account/Account.h"
#include "service/account/Archives.h"
#include "service/account/ContentChecks.h"
#include "service/account/DiskReserve.h"
#include "service/account/Items.h"
#include "service/account/KeptDatabase.h"
#include "service/account/Notes.h"
#include "service/account/Reader.h"
#include "service/account/Records.h"
#include "service/account/RepeatedRequests.h"
#include "service/account/Shares.h"
#include "service/account/Sql.h"
#include "service/account/Values.h"

namespace service {
namespace {

constexpr const char* kAccountTables = R"(
  CREATE TABLE IF NOT EXISTS value (
    user INTEGER NOT NULL, name TEXT NOT NULL, value BLOB NOT NULL, PRIMARY KEY (user, name))
    WITHOUT ROWID;
  CREATE TABLE IF NOT EXISTS shared (link TEXT NOT NULL, user INTEGER NOT NULL, entry BLOB NOT NULL);
  DROP INDEX IF EXISTS shared_link;
  CREATE INDEX IF NOT EXISTS shared_entry ON shared (link, entry);
  CREATE TABLE IF NOT EXISTS shared_note (
    link TEXT NOT NULL, user INTEGER NOT NULL, note TEXT NOT NULL);
  CREATE INDEX IF NOT EXISTS shared_note_link ON shared_note (link);
  CREATE TABLE IF NOT EXISTS outside (
    user INTEGER NOT NULL, area INTEGER NOT NULL, key BLOB NOT NULL, name TEXT NOT NULL,
    sha BLOB NOT NULL, size INTEGER NOT NULL, PRIMARY KEY (user, area, key)) WITHOUT ROWID;
  CREATE INDEX IF NOT EXISTS outside_sha ON outside (sha);
  CREATE TABLE IF NOT EXISTS clip (
    id INTEGER PRIMARY KEY AUTOINCREMENT, user INTEGER NOT NULL, message BLOB NOT NULL);
  CREATE INDEX IF NOT EXISTS clip_user ON clip (user);
  CREATE TABLE IF NOT EXISTS note (
    user INTEGER NOT NULL, id TEXT NOT NULL, change INTEGER NOT NULL, starred INTEGER NOT NULL,
    deleted INTEGER NOT NULL, message BLOB NOT NULL, PRIMARY KEY (user, id)) WITHOUT ROWID;
  CREATE UNIQUE INDEX IF NOT EXISTS note_change ON note (user, change);
  CREATE INDEX IF NOT EXISTS note_starred ON note (user, starred) WHERE starred > 0;
  -- By their change times, the texts that notes have had. Of the lost ones, only devices knew.
  CREATE TABLE IF NOT EXISTS past_text (
    user INTEGER NOT NULL, note TEXT NOT NULL, time INTEGER NOT NULL, lost INTEGER NOT NULL,
    PRIMARY KEY (user, note, time)) WITHOUT ROWID;
  DROP TABLE IF EXISTS run;
  CREATE TABLE IF NOT EXISTS note_picture (
    id TEXT PRIMARY KEY, user INTEGER NOT NULL, md5 BLOB NOT NULL, sha BLOB, size INTEGER);
  CREATE INDEX IF NOT EXISTS note_picture_md5 ON note_picture (user, md5);
  CREATE INDEX IF NOT EXISTS note_picture_sha ON note_picture (sha);
  CREATE TABLE IF NOT EXISTS shown_picture (
    id TEXT NOT NULL, user INTEGER NOT NULL, note TEXT NOT NULL, PRIMARY KEY (id, user, note))
    WITHOUT ROWID;
  -- Those that no note shows any more, and since when.
  CREATE TABLE IF NOT EXISTS unused_picture (id TEXT PRIMARY KEY, since INTEGER NOT NULL)
    WITHOUT ROWID;
  CREATE INDEX IF NOT EXISTS unused_picture_since ON unused_picture (since);
  CREATE TABLE IF NOT EXISTS picture_group (
    user INTEGER NOT NULL, id INTEGER NOT NULL, name TEXT NOT NULL, created INTEGER NOT NULL,
    modified INTEGER NOT NULL, cover TEXT NOT NULL, PRIMARY KEY (user, id)) WITHOUT ROWID;
  CREATE TABLE IF NOT EXISTS report (
    id INTEGER PRIMARY KEY AUTOINCREMENT, user INTEGER NOT NULL, kind TEXT NOT NULL,
    time INTEGER NOT NULL, text BLOB NOT NULL);
  -- Kept for ever, since no clock is always right. Earlier versions forget them at their expiry.
  CREATE TABLE IF NOT EXISTS used_ticket (
    digest BLOB PRIMARY KEY, holder BLOB NOT NULL, expiry INTEGER NOT NULL) WITHOUT ROWID;
  CREATE TABLE IF NOT EXISTS answered (
    user INTEGER NOT NULL, request BLOB NOT NULL, time INTEGER NOT NULL, answer BLOB NOT NULL,
    PRIMARY KEY (user, request)) WITHOUT ROWID;
)";

/// Values of the service itself stand beside those of the users.
constexpr uint64_t kNobody = 0;

/// Pages of SQLite's write-ahead log: so many are worth moving to the database, and with so many it
/// has to be done.
constexpr int kLongLog = 1000;
constexpr int kVeryLongLog = 8 * kLongLog;

/// One that names more than a few hundred files.
constexpr size_t kLongRequest = 64 << 10;

std::unordered_map<uint32_t, Command> allCommands() {
  std::unordered_map<uint32_t, Command> all;
  for (const auto& subject :
       {archiveCommands(), folderCommands(), libraryCommands(), transferCommands(), binCommands(),
        placeCommands(), noteCommands(), passwordCommands(), serviceCommands(), feedCommands(),
        groupCommands(), albumCommands(), albumFileCommands(), albumFeedCommands(),
        shareCommands()}) {
    for (const Command& each : subject) all.emplace(each.number, each);
  }
  return all;
}

/// What goes with every response.
std::string headOf(const Account& account) {
  zelvar::RspHead head;
  head.set_revision(account.revision());
  return zelvar::packHead(head);
}

/// "zelvar.disk_get.2222" is 2222; 0 for anything else.
uint32_t commandNumber(std::string_view text) {
  return base::toNumber<uint32_t>(text.substr(text.rfind('.') + 1)).value_or(0);
}

}  // namespace

/// One changes the database at a time. Whoever only reads it goes on meanwhile.
class Cloud::Model {
 public:
  Model(const std::filesystem::path& folder, ContentAddress address, base::Durable durable)
      : reserve_(reserveIn(folder, durable)),
        records_(prepare(folder, durable)),
        links_(std::move(address), secret()),
        lists_(databasePath(folder), revision_),
        searches_(databasePath(folder), revision_),
        checks_([this](const auto& work) { with(kNobody, work); },
                [this](const auto& work) { read(work); }, background_),
        archives_(records_.database,
                  [this](uint64_t user, const auto& work) { with(user, work); }) {
    // In place of SQLite's own, which shortens the log at any time: see shortenLog().
    const auto count = [](void* pages, sqlite3*, const char*, int now) {
      *static_cast<int*>(pages) = now;
      return SQLITE_OK;
    };
    sqlite3_wal_hook(records_.database.handle().getHandle(), count, &logPages_);
    // SQLite's own 2 MB would read a large account from the disk's cache again and again.
    records_.database.execute("PRAGMA cache_size=-65536");
    withRoom(DiskReserve::Use::start, kNobody, [](Account& all) {
      all.tree.skipChanges();
      upgrade(all.database, [&] {
        all.tree.renewKinds();
        all.tree.noteAllDetails();
        all.contents.noteUnread();
        noteShownPictures(all);
      });
    });
    // On a full disk, the log would keep what the login's database needs to be opened.
    if (!reserve_ || reserve_->isWhole()) return;
    while (!endLog() && reserve_->free(DiskReserve::Use::start)) continue;
    reserve_->leaveSome();
  }

  ~Model() { background_->stop(); }

  /// Runs the work in a transaction, with the user's part of the model.
  void with(uint64_t user, const std::function<void(Account&)>& work) {
    std::unique_lock lock(mutex_);
    if (reserve_) reserve_->fill();
    try {
      records_.database.transaction([&] {
        Account account = accountOf(records_, user, firstRevision_);
        work(account);
      });
    } catch (...) {
      records_.albums.takeChanged();  // nothing has happened
      noteRevision();
      throw;
    }
    noteRevision();
    if (logPages_ >= kLongLog) shortenLog(logPages_ >= kVeryLongLog);
    freeReleased();
    const std::set<uint64_t> members = records_.albums.takeChanged();
    if (members.empty() || !albumNews_) return;
    const AlbumNews notify = albumNews_;
    lock.unlock();
    for (const uint64_t member : members) notify(member);
  }

  /// On a full disk, the work is done again in a log that begins anew, then with the reserve.
  void withRoom(DiskReserve::Use use, uint64_t user, const std::function<void(Account&)>& work) {
    for (;;) {
      try {
        return with(user, work);
      } catch (const SQLite::Exception& error) {
        if (error.getErrorCode() != SQLITE_FULL || !makeRoom(use)) throw;
      }
    }
  }

  /// Runs the work on what was last changed, without waiting for changes that are being made.
  void read(const std::function<void(const View&)>& work) {
    readAs(kNobody, lists_, [&](Account& account) { work(account); });
  }
  /// The same for work that reads very much.
  void readAll(uint64_t user, const std::function<void(const View&)>& work) {
    readAs(user, searches_, [&](Account& account) { work(account); });
  }

  /// Runs the work as its command asks for. Short work that reads waits for no long one.
  void run(const Command& command, bool isLong, uint64_t user,
           const std::function<void(Account&)>& work) {
    if (command.way == Command::Way::change) return withRoom(command.reserve, user, work);
    try {
      readAs(user, isLong ? searches_ : lists_, work);
    } catch (const SQLite::Exception& error) {
      const bool hasToWrite = error.getErrorCode() == SQLITE_READONLY;
      if (command.way != Command::Way::seldomChange || !hasToWrite) throw;
      withRoom(command.reserve, user, work);
    }
  }

  void setAlbumNews(AlbumNews notify) {
    std::lock_guard lock(mutex_);
    albumNews_ = std::move(notify);
  }

  void setStore(const Store& store) {
    const std::lock_guard lock(mutex_);
    records_.contents.setStore(store);
    for (Reader* const reader : {&lists_, &searches_}) {
      reader->read([&](Records& records, uint64_t) { records.contents.setStore(store); });
    }
  }

  const Links& links() const { return links_; }
  ContentChecks& checks() { return checks_; }
  Archives& archives() { return archives_; }

 private:
  static std::optional<DiskReserve> reserveIn(const std::filesystem::path& folder,
                                              base::Durable durable) {
    if (durable == base::Durable::process) return std::nullopt;
    return std::make_optional<DiskReserve>(folder / "reserve",
                                           databasePath(folder).string() + "-wal");
  }

  base::Database prepare(const std::filesystem::path& folder, base::Durable durable) {
    expectAllPages(databasePath(folder));
    base::Database database(databasePath(folder), durable);
    checkVersion(database);
    isFreeing_ = !checkTables(database, "small_content");  // then nothing is freed in this run
    shrink(database);
    database.execute(kAccountTables);
    // As with the numbers of changes in Tree: a backup may have lost messages that devices know.
    base::run(database, "UPDATE sqlite_sequence SET seq = max(seq, ?) WHERE name = 'clip'",
              base::clock().wallMs() * 1000);
    return database;
  }

  bool makeRoom(DiskReserve::Use use) {
    const std::lock_guard lock(mutex_);
    // The log begins anew once the database has taken all that it holds, and may grow by that.
    if (logPages_ > 0 && shortenLog(true)) return true;
    if (!reserve_) return false;
    if (logPages_ > 0 && reserve_->free(use) && shortenLog(true)) return true;
    if (reserve_->give(use)) return true;
    if (reserve_->isInLog()) endLog();
    return false;
  }

  void readAs(uint64_t user, Reader& reader, const std::function<void(Account&)>& work) {
    reader.read([&](Records& records, uint64_t revision) {
      Account account = accountOf(records, user, revision);
      work(account);
    });
  }

  void noteRevision() { revision_ = accountOf(records_, kNobody, firstRevision_).revision(); }

  /// Moves the log to the database while nobody reads. Beside a reader, SQLite would move a part of
  /// it, sync the database only with the last part, and never move the first again: what a failed
  /// fsync had lost of that would be gone.
  bool shortenLog(bool waits, int way = SQLITE_CHECKPOINT_PASSIVE) {
    const auto searches = searches_.pause(waits);
    const auto lists = lists_.pause(waits);
    if (!searches || !lists) return false;
    int pages = 0;
    int moved = 0;
    const int result = sqlite3_wal_checkpoint_v2(records_.database.handle().getHandle(), "main",
                                                 way, &pages, &moved);
    const bool isEmpty = result == SQLITE_OK && moved == pages;
    if (isEmpty) logPages_ = 0;  // else the next commit tries again
    return isEmpty;
  }

  /// The log keeps the room that a long change has taken, also in vain. This gives it back to the
  /// reserve.
  bool endLog() {
    const bool isEmpty = shortenLog(true, SQLITE_CHECKPOINT_TRUNCATE);
    if (isEmpty) reserve_->take();
    return isEmpty;
  }

  /// Thousands of contents go little by little, so that nobody has to wait for them.
  void freeReleased() {
    if (isFreeing_) return;
    isFreeing_ = records_.contents.freeReleased();
    if (!isFreeing_) return;
    background_->postAfter(ContentChecks::kPause, [this] {
      const std::lock_guard lock(mutex_);
      isFreeing_ = false;
      freeReleased();
    });
  }

  Account accountOf(Records& records, uint64_t user, uint64_t firstRevision) {
    return {records.database,
            records.tree,
            records.pictures,
            records.feed,
            records.albums,
            records.albumFeed,
            records.contents,
            records.uploads,
            archives_,
            links_,
            user,
            firstRevision};
  }

  /// What signs the addresses for contents, made at the first start.
  std::string secret() {
    Account service = accountOf(records_, kNobody, firstRevision_);
    if (!value(service, "secret")) setValue(service, "secret", base::random().bytes(32));
    return *value(service, "secret");
  }

  std::mutex mutex_;
  const uint64_t firstRevision_ = static_cast<uint64_t>(base::clock().wallMs()) * 1000;
  /// Of what everybody may see.
  std::atomic<uint64_t> revision_ = firstRevision_;
  int logPages_ = 0;
  std::optional<DiskReserve> reserve_;  // outlives the database
  AlbumNews albumNews_;
  bool isFreeing_ = false;  // goes on after a pause
  Records records_;
  const Links links_;
  Reader lists_;
  Reader searches_;  // for those who read very much
  const base::ExecutorPtr background_ = base::makeExecutor("contents");
  ContentChecks checks_;
  Archives archives_;  // the first to end, since its thread uses all others
};

Cloud::Cloud(const std::filesystem::path& folder, ContentAddress address, base::Durable durable)
    : model_(openKept(databasePath(folder), [&] {
        return std::make_unique<Model>(folder, std::move(address), durable);
      })) {}

std::filesystem::path Cloud::databasePath(const std::filesystem::path& folder) {
  return folder / "accounts.db";
}

Cloud::~Cloud() = default;

void Cloud::publish(const Release& release) {
  model_->with(0, [&](Account& account) { storeRelease(account, release); });
}

void Cloud::addUser(uint64_t user, const std::string& nickname) {
  model_->with(user, [&](Account& account) {
    if (account.tree.addUser(user)) setValue(account, "nickname", nickname);
  });
}

void Cloud::removeSeparatePassword(uint64_t user) {
  model_->with(user, [](Account& account) { removeValue(account, "password"); });
}

bool Cloud::hasUser(uint64_t user) const {
  bool isKnown = false;
  model_->read([&](const View& account) { isKnown = account.tree.hasUser(user); });
  return isKnown;
}

Answer Cloud::answer(uint64_t user, const std::string& command, const std::string& request) {
  static const std::unordered_map<uint32_t, Command> commands = allCommands();
  const auto found = commands.find(commandNumber(command));
  if (found == commands.end()) {
    base::logWarning("cloud", "nobody answers " + command);
    return {static_cast<int>(Code::badRequest), {}};
  }
  std::optional<RepeatedRequest> repeated;
  if (found->second.isDoneOnce) repeated = RepeatedRequest::of(found->first, request);
  const bool isLong = found->second.readsMuch || request.size() > kLongRequest;
  Answer answer;
  std::vector<Entry> promised;
  const auto work = [&](Account& account) {
    answer = {0, headOf(account)};
    if (!account.tree.hasUser(user)) throw Refusal{Code::badRequest};
    if (const auto earlier = repeated ? repeated->earlierAnswer(account) : std::nullopt) {
      answer.body = *earlier + headOf(account);
      return;
    }
    try {
      std::string body = found->second.work(account, request);
      if (repeated) repeated->keepAnswer(account, body);
      answer.body = std::move(body) + headOf(account);
    } catch (const Refusal& refusal) {
      if (refusal.keep == Refusal::Keep::nothing) throw;
      answer.code = static_cast<int>(refusal.code);
    }
    promised = std::move(account.promised);
  };
  try {
    do {
      model_->run(found->second, isLong, user, work);
    } while (model_->checks().checkPromised(std::exchange(promised, {})));
  } catch (const Refusal& refusal) {
    return {static_cast<int>(refusal.code), std::move(answer.body)};
  } catch (const std::exception& error) {
    base::logError("cloud", command + ": " + error.what());
    const auto* const database = dynamic_cast<const SQLite::Exception*>(&error);
    const bool isFull = database && database->getErrorCode() == SQLITE_FULL;
    return {static_cast<int>(isFull ? Code::noSpace : Code::failed), {}};
  }
  return answer;
}

bool Cloud::useUpTicket(const std::string& ticket, const std::string& holder) {
  const std::string digest = base::sha1(ticket);
  const std::string by = base::sha1(holder);
  bool isTheirs = false;
  // Whoever signs in may want to delete.
  model_->withRoom(DiskReserve::Use::erase, kNobody, [&](Account& account) {
    run(account.database, "INSERT OR IGNORE INTO used_ticket VALUES (?, ?, ?)", Blob{digest},
        Blob{by}, std::numeric_limits<int64_t>::max());
    isTheirs = number(account.database, "SELECT holder = ? FROM used_ticket WHERE digest = ?",
                      Blob{by}, Blob{digest}) != 0;
  });
  return isTheirs;
}

std::optional<std::string> Cloud::loginSeal(uint64_t user, const std::string& login) const {
  std::optional<std::string> seal;
  model_->read([&](const View& account) {
    const int64_t ends =
        number(account.database, "SELECT count(*) FROM used_ticket WHERE digest = ?",
               Blob{base::sha1(login)});
    if (ends == 0) seal = loginSealOf(account, user);
  });
  return seal;
}

void Cloud::endLogins(uint64_t user) {
  model_->withRoom(DiskReserve::Use::throwAway, user,
                   [](Account& account) { renewLoginSeal(account); });
}

std::optional<Upload> Cloud::upload(const std::string& checkKey) const {
  std::optional<Upload> upload;
  model_->with(kNobody, [&](Account& account) { upload = account.uploads.find(checkKey); });
  return upload;
}

bool Cloud::expectsUpload(uint64_t user, const std::string& sha, int64_t size) const {
  bool isExpected = false;
  model_->with(kNobody, [&](Account& account) {
    isExpected = !account.uploads.underWay(user, sha, static_cast<uint64_t>(size)).empty();
  });
  return isExpected;
}

bool Cloud::finishUpload(const std::string& checkKey, std::string_view smallContent) {
  bool isFinished = false;
  try {
    const std::optional<Upload> announced = upload(checkKey);
    if (!announced) return false;
    const auto facts = model_->checks().readFacts(*announced, smallContent, Patience::little);
    model_->with(kNobody, [&](Account& account) {
      isFinished = account.uploads.finish(checkKey, smallContent, facts);
    });
    if (!facts) model_->checks().readLater(announced->sha);
  } catch (const std::exception& error) {
    // The client hears of a failure and comes again.
    base::logError("cloud", std::string("an upload cannot be finished: ") + error.what());
    return false;
  }
  return isFinished;
}

std::optional<std::string> Cloud::smallContent(const std::string& sha) const {
  std::optional<std::string> bytes;
  model_->read([&](const View& account) { bytes = account.contents.small(sha); });
  return bytes;
}

void Cloud::setStore(Store store) {
  model_->setStore(std::move(store));
}

void Cloud::noteMissing(const Download& download) {
  try {
    model_->with(kNobody, [&](Account& account) {
      // An address may outlive its file.
      for (const Entry& file : account.tree.filesWith(download.sha)) account.contents.has(file);
    });
  } catch (const std::exception& error) {
    base::logError("cloud", std::string("a lost content cannot be noted: ") + error.what());
  }
}

void Cloud::checkContents() {
  model_->checks().start();
}

bool Cloud::replaceContent(uint64_t user, const std::string& fileId, const std::string& sha,
                           int64_t size) {
  Entry written;
  written.sha = sha;
  written.size = size;
  bool isReplaced = false;
  model_->with(user, [&](Account& account) {
    account.contents.add(sha, {});
    const std::optional<Entry> file = account.tree.find(user, fileId);
    // No file has named the content yet: it may have been freed since it came.
    isReplaced = file && !file->isFolder && !file->bin &&
                 size - file->size <= kTotalSpace - account.tree.usedSpace(user) &&
                 account.contents.has(written);
    if (isReplaced) account.tree.setContent(*file, sha, size);
    // Whichever of the two contents no file names now.
    account.contents.release(isReplaced ? file->sha : sha);
  });
  return isReplaced;
}

bool Cloud::addNotePicture(const std::string& id, std::string_view bytes,
                           const std::function<bool()>& store) {
  Entry picture;
  picture.size = std::ssize(bytes);
  picture.sha = base::sha1(bytes);
  picture.md5 = base::md5(bytes);
  bool isAccepted = false;
  model_->read([&](const View& account) { isAccepted = isNotePicture(account, id, picture); });
  if (!isAccepted || !store()) return false;
  model_->with(kNobody,
               [&](Account& account) { isAccepted = acceptNotePicture(account, id, picture); });
  return isAccepted;
}

std::optional<uint64_t> Cloud::senderOfNotePicture(const std::string& id) const {
  std::optional<uint64_t> sender;
  model_->read([&](const View& account) {
    eachRow(query(account.database, "SELECT user FROM note_picture WHERE id = ?", id),
            [&](Row row) { sender = row.user(); });
  });
  return sender;
}

void Cloud::setAlbumNews(AlbumNews notify) {
  model_->setAlbumNews(std::move(notify));
}

void Cloud::setUnpack(Unpack unpack) {
  model_->archives().setUnpack(std::move(unpack));
}

std::optional<SharedView> Cloud::sharedView(const std::string& key, std::string_view place,
                                            int from) const {
  std::optional<SharedView> view;
  try {
    model_->readAll(kNobody, [&](const View& all) { view = Share(all, key).view(place, from); });
  } catch (const Refusal&) {
    return std::nullopt;
  }
  return view;
}

std::vector<SharedLink> Cloud::sharedLinks(uint64_t user) const {
  std::vector<SharedLink> links;
  model_->readAll(user, [&](const View& account) { links = Share::linksOf(account); });
  return links;
}

std::string Cloud::avatar(uint64_t user) const {
  return model_->links().avatar(user);
}

std::optional<uint64_t> Cloud::avatarOwner(std::string_view path) const {
  return model_->links().avatarOwner(path);
}

void Cloud::endSharing(uint64_t user, const std::string& key) {
  model_->with(user, [&](Account& account) { Share::end(account, key); });
}

std::optional<Download> Cloud::download(const std::string& target,
                                        const std::string& cookie) const {
  const auto renew = [this](Grant grant, const std::string& sha) {
    bool holds = false;
    model_->read([&](const View& account) {
      holds = grant.shareKey.empty()
                  ? grant.album == 0 || account.albums.holds(grant.member, grant.album, sha)
                  : Share::holds(account, grant.shareKey, sha);
      grant.loginSeal = loginSealOf(account, grant.member);
    });
    return holds ? std::optional(grant) : std::nullopt;
  };
  if (!target.starts_with(Links::kNotePictures)) {
    return model_->links().read(target, cookie, renew);
  }
  std::optional<Download> picture;
  model_->read([&](const View& all) { picture = notePictureAt(all, target); });
  return picture;
}

}  // namespace service
