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
#include "service/account/CommitLog.h"
#include "service/account/ContentChecks.h"
#include "service/account/DiskReserve.h"
#include "service/account/Items.h"
#include "service/account/KeptDatabase.h"
#include "service/account/Notes.h"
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
  -- Each start of the cloud, by a number of its own.
  CREATE TABLE IF NOT EXISTS run (place INTEGER PRIMARY KEY, id INTEGER NOT NULL UNIQUE);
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

constexpr auto kLoginSeal = "login.seal";
constexpr size_t kLoginSealSize = 16;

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

/// "zelvar.disk_get.2222" is 2222; 0 for anything else.
uint32_t commandNumber(std::string_view text) {
  return base::toNumber<uint32_t>(text.substr(text.rfind('.') + 1)).value_or(0);
}

/// Tells whether others wait for it.
class WatchedMutex {
 public:
  void lock() {
    ++waiting_;
    mutex_.lock();
    --waiting_;
  }
  void unlock() { mutex_.unlock(); }
  bool isWanted() const { return waiting_ > 0; }

 private:
  std::mutex mutex_;
  std::atomic<int> waiting_ = 0;
};

/// The mutex is free as long as this lives.
class Pause {
 public:
  explicit Pause(WatchedMutex& mutex) : mutex_(mutex) { mutex_.unlock(); }
  ~Pause() { mutex_.lock(); }
  Pause(const Pause&) = delete;
  Pause& operator=(const Pause&) = delete;

 private:
  WatchedMutex& mutex_;
};

}  // namespace

/// The database and what works on it, for one caller at a time.
class Cloud::Model {
 public:
  Model(const std::filesystem::path& folder, ContentAddress address, base::Durable durable)
      : log_(durable),
        reserve_(reserveIn(folder, durable)),
        database_(prepare(folder)),
        tree_(*database_, [this] { letOthersIn(); }),
        pictures_(tree_),
        feed_(*database_, tree_),
        albums_(*database_, tree_),
        albumFeed_(*database_, albums_),
        contents_(*database_, tree_),
        uploads_(*database_, tree_, albums_, contents_,
                 [this](uint64_t sender, const Entry& file) { announce(sender, file); }),
        links_(std::move(address), secret()),
        checks_([this](const auto& work) { with(kNobody, work); },
                [this](const auto& work) { read(work); }, background_),
        archives_(*database_, [this](uint64_t user, const auto& work) { with(user, work); }) {
    // The service is alone with its folder, and asking for the lock takes longer than most
    // commands.
    if (durable == base::Durable::machine) database_->execute("PRAGMA locking_mode=EXCLUSIVE");
    log_.attach(*database_);
    // Else SQLite plans a statement anew for each value of "bin = ?": some may ask for another
    // index.
    sqlite3_db_config(database_->handle().getHandle(), SQLITE_DBCONFIG_ENABLE_QPSG, 1, nullptr);
    // SQLite's own 2 MB would read a large account from the disk's cache again and again.
    database_->execute("PRAGMA cache_size=-65536");
    upgrade(*database_, [this] {
      tree_.renewKinds();
      tree_.noteAllDetails();
      contents_.noteUnread();
      Account all = accountOf(kNobody);
      noteShownPictures(all);
    });
  }

  ~Model() { background_->stop(); }

  /// Runs the work in a transaction, with the user's part of the model.
  void with(uint64_t user, const std::function<void(Account&)>& work) {
    std::unique_lock lock(mutex_);
    if (reserve_) reserve_->adapt();
    const int changes = database_->handle().getTotalChanges();
    bool mustLast = true;
    try {
      database_->transaction([&] {
        Account account = accountOf(user);
        work(account);
        mustLast = account.mustLast || log_.isLong();
      });
    } catch (...) {
      albums_.takeChanged();  // nothing has happened
      throw;
    }
    if (database_->handle().getTotalChanges() == changes && !log_.hasUnsynced()) return;
    if (mustLast) log_.sync();
    freeReleased();
    const std::set<uint64_t> members = albums_.takeChanged();
    if (members.empty() || !albumNews_) return;
    const AlbumNews notify = albumNews_;
    lock.unlock();
    for (const uint64_t member : members) notify(member);
  }

  /// What goes with a response that is made now: called in the work. Each row that is written makes
  /// the revision grow, and so does each start, by the clock.
  std::string head() const {
    const int64_t written = sqlite3_total_changes64(database_->handle().getHandle());
    zelvar::RspHead head;
    head.set_revision(firstRevision_ + static_cast<uint64_t>(written));
    return zelvar::packHead(head);
  }

  /// For work that only reads.
  void read(const std::function<void(const Account&)>& work) {
    const std::lock_guard lock(mutex_);
    work(accountOf(kNobody));
  }

  void setAlbumNews(AlbumNews notify) {
    std::lock_guard lock(mutex_);
    albumNews_ = std::move(notify);
  }

  void setStore(Store store) {
    const std::lock_guard lock(mutex_);
    contents_.setStore(std::move(store));
  }

  const Links& links() const { return links_; }
  ContentChecks& checks() { return checks_; }
  Archives& archives() { return archives_; }

 private:
  /// In the middle of reading that takes long: lets everybody have their turn who waits for the
  /// model.
  void letOthersIn() {
    static constexpr base::Millis kTurn{1};
    constexpr int kMostTurns = 50;  // so that it goes on when many ask without end
    database_->interrupt([this] {
      const Pause pause(mutex_);
      int turns = 0;
      do base::pause(kTurn);
      while (mutex_.isWanted() && ++turns < kMostTurns);
    });
  }

  static std::optional<DiskReserve> reserveIn(const std::filesystem::path& folder,
                                              base::Durable durable) {
    if (durable == base::Durable::process) return std::nullopt;
    return DiskReserve(folder / "reserve");
  }

  static std::unique_ptr<base::Database> prepare(const std::filesystem::path& folder) {
    auto database = std::make_unique<base::Database>(databasePath(folder));
    checkVersion(*database);
    shrink(*database);
    database->execute(kAccountTables);
    // As with the numbers of changes in Tree: a backup may have lost messages that devices know.
    run(*database, "UPDATE sqlite_sequence SET seq = max(seq, ?) WHERE name = 'clip'",
        base::clock().wallMs() * 1000);
    run(*database, "INSERT INTO run (id) VALUES (?)",
        base::random().below(std::numeric_limits<int64_t>::max()));
    return database;
  }

  /// Thousands of contents go little by little, so that nobody has to wait for them.
  void freeReleased() {
    // A power cut may still bring back the files whose contents would go.
    if (log_.hasUnsynced() || isFreeing_) return;
    isFreeing_ = contents_.freeReleased();
    if (!isFreeing_) return;
    background_->postAfter(ContentChecks::kPause, [this] {
      const std::lock_guard lock(mutex_);
      isFreeing_ = false;
      freeReleased();
    });
  }

  Account accountOf(uint64_t user) {
    return {*database_, tree_,    pictures_, feed_,  albums_, albumFeed_,
            contents_,  uploads_, archives_, links_, user};
  }

  /// An uploaded file shows in the feed of its album, or in that of its user.
  void announce(uint64_t sender, const Entry& file) {
    if (const std::optional<Album> album = albums_.find(sender, file.user)) {
      const std::string post = mediaOf(file).feed_id();
      albumFeed_.addFile(*album, sender, post, file);
      albumFeed_.reportFiles(*album, sender, post);
    } else {
      feed_.add(RecentFeed::Activity::uploaded, file);
    }
  }

  /// What signs the addresses for contents, made at the first start.
  std::string secret() {
    const Account service = accountOf(kNobody);
    if (!value(service, "secret")) setValue(service, "secret", base::random().bytes(32));
    return *value(service, "secret");
  }

  WatchedMutex mutex_;
  const uint64_t firstRevision_ = static_cast<uint64_t>(base::clock().wallMs()) * 1000;
  CommitLog log_;
  std::optional<DiskReserve> reserve_;
  AlbumNews albumNews_;
  const std::unique_ptr<base::Database> database_;
  Tree tree_;
  PictureSearch pictures_;
  RecentFeed feed_;
  Albums albums_;
  AlbumFeed albumFeed_;
  StoredContents contents_;
  Uploads uploads_;
  const Links links_;
  bool isFreeing_ = false;  // goes on after a pause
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
  model_->read([&](const Account& account) { isKnown = account.tree.hasUser(user); });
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
  if (found->second.isDoneOnce) repeated = RepeatedRequest::of(command, found->first, request);
  Answer answer;
  std::vector<Entry> promised;
  const auto work = [&](Account& account) {
    answer.body = model_->head();
    if (!account.tree.hasUser(user)) throw Refusal{Code::badRequest};
    if (const auto earlier = repeated ? repeated->earlierAnswer(account) : std::nullopt) {
      answer.body = *earlier + model_->head();
      return;
    }
    try {
      std::string body = found->second.work(account, request);
      if (repeated) repeated->keepAnswer(account, body);
      answer.body = std::move(body) + model_->head();
    } catch (const Refusal& refusal) {
      if (refusal.keep == Refusal::Keep::nothing) throw;
      answer.code = static_cast<int>(refusal.code);
    }
    promised = std::move(account.promised);
  };
  try {
    do {
      model_->with(user, work);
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
  model_->with(kNobody, [&](Account& account) {
    run(account.database, "INSERT OR IGNORE INTO used_ticket VALUES (?, ?, ?)", Blob{digest},
        Blob{by}, std::numeric_limits<int64_t>::max());
    isTheirs = number(account.database, "SELECT holder = ? FROM used_ticket WHERE digest = ?",
                      Blob{by}, Blob{digest}) != 0;
  });
  return isTheirs;
}

std::optional<std::string> Cloud::loginSeal(uint64_t user, const std::string& login) const {
  std::optional<std::string> seal;
  model_->read([&](Account account) {
    const int64_t ends =
        number(account.database, "SELECT count(*) FROM used_ticket WHERE digest = ?",
               Blob{base::sha1(login)});
    if (ends > 0) return;
    account.user = user;
    seal = value(account, kLoginSeal).value_or("");
  });
  return seal;
}

void Cloud::endLogins(uint64_t user) {
  model_->with(user, [](Account& account) {
    setValue(account, kLoginSeal, base::random().bytes(kLoginSealSize));
  });
}

std::optional<Upload> Cloud::upload(const std::string& checkKey) const {
  std::optional<Upload> upload;
  model_->read([&](const Account& account) { upload = account.uploads.find(checkKey); });
  return upload;
}

bool Cloud::expectsUpload(uint64_t user, const std::string& sha, int64_t size) const {
  bool isExpected = false;
  model_->read([&](const Account& account) {
    isExpected = !account.uploads.underWay(user, sha, static_cast<uint64_t>(size)).empty();
  });
  return isExpected;
}

bool Cloud::finishUpload(const std::string& checkKey, std::string_view smallContent) {
  bool isFinished = false;
  try {
    const std::optional<Upload> announced = upload(checkKey);
    if (!announced) return false;
    const auto facts = model_->checks().readFacts(*announced, smallContent);
    model_->with(kNobody, [&](Account& account) {
      isFinished = account.uploads.finish(checkKey, smallContent, facts);
    });
  } catch (const std::exception& error) {
    // The client hears of a failure and comes again.
    base::logError("cloud", std::string("an upload cannot be finished: ") + error.what());
    return false;
  }
  return isFinished;
}

std::optional<std::string> Cloud::smallContent(const std::string& sha) const {
  std::optional<std::string> bytes;
  model_->read([&](const Account& account) { bytes = account.contents.small(sha); });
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
  model_->read([&](const Account& account) { isAccepted = isNotePicture(account, id, picture); });
  if (!isAccepted || !store()) return false;
  model_->with(kNobody,
               [&](Account& account) { isAccepted = acceptNotePicture(account, id, picture); });
  return isAccepted;
}

bool Cloud::expectsNotePicture(const std::string& id) const {
  bool isExpected = false;
  model_->read([&](const Account& account) {
    isExpected =
        number(account.database, "SELECT count(*) FROM note_picture WHERE id = ?", id) != 0;
  });
  return isExpected;
}

void Cloud::setAlbumNews(AlbumNews notify) {
  model_->setAlbumNews(std::move(notify));
}

void Cloud::setUnpack(Unpack unpack) {
  model_->archives().setUnpack(std::move(unpack));
}

std::optional<SharedView> Cloud::sharedView(const std::string& key, std::string_view place) const {
  std::optional<SharedView> view;
  try {
    model_->with(kNobody, [&](Account& account) { view = Share(account, key).view(place); });
  } catch (const Refusal&) {
    return std::nullopt;
  }
  return view;
}

std::vector<SharedLink> Cloud::sharedLinks(uint64_t user) const {
  std::vector<SharedLink> links;
  model_->with(user, [&](Account& account) { links = Share::linksOf(account); });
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
  const auto stillHolds = [this](const Grant& grant) {
    bool holds = false;
    model_->read([&](const Account& account) {
      holds = grant.shareKey.empty() ? account.albums.find(grant.member, grant.album).has_value()
                                     : Share::opens(account, grant.shareKey);
    });
    return holds;
  };
  if (!target.starts_with(Links::kNotePictures)) {
    return model_->links().read(target, cookie, stillHolds);
  }
  std::optional<Download> picture;
  model_->with(kNobody, [&](Account& account) { picture = notePictureAt(account, target); });
  return picture;
}

}  // namespace service
