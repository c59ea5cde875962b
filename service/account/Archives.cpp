#include "service/account/Archives.h"

#include "base/Clock.h"
#include "base/Log.h"
#include "base/Text.h"
#include "service/account/Account.h"
#include "service/account/Sql.h"
#include "service/account/Transfers.h"

namespace service {
namespace {

constexpr const char* kArchiveTables = R"(
  CREATE TABLE IF NOT EXISTS unpacking (
    archive BLOB PRIMARY KEY, user INTEGER NOT NULL, folder BLOB NOT NULL, state INTEGER NOT NULL)
    WITHOUT ROWID;
)";

enum JobState { running = 0, done = -1 };  // else the code of the failure

/// Puts the files under the folder, with the folders that their paths name.
void addFiles(Account& account, const Entry& to, const std::vector<UnpackedFile>& files) {
  Tree& tree = account.tree;
  // One time for all: they come in any order, in which clients would list the newest first.
  const int64_t now = base::clock().wallMs();
  for (const UnpackedFile& file : files) {
    checkSpace(account, to, file.size);
    Entry folder = to;
    std::vector<std::string_view> names = base::split(file.path, '/');
    const std::string last(names.back());
    names.pop_back();
    for (const std::string_view each : names) {
      const std::string name(each);
      const auto known = tree.child(folder, name);
      folder =
          known && known->isFolder ? *known : tree.makeFolder(folder, tree.freeName(folder, name));
    }
    if (last.empty()) continue;
    account.contents.add(file.sha, {});
    account.contents.keep(file.sha, file.facts);
    Entry added{
        .name = tree.freeName(folder, last), .size = file.size, .sha = file.sha, .created = now};
    added.media = account.uploads.media(added);
    tree.addFile(folder, std::move(added));
  }
}

}  // namespace

Archives::Archives(base::Database& database, With with)
    : database_(database), with_(std::move(with)) {
  database_.execute(kArchiveTables);
}

Archives::~Archives() {
  queue_->stop();
}

void Archives::setUnpack(Cloud::Unpack unpack) {
  {
    std::lock_guard lock(mutex_);
    unpack_ = std::move(unpack);
  }
  std::vector<std::pair<uint64_t, std::string>> undone;
  with_(0, [&](Account&) {
    SQLite::Statement& rows =
        query(database_, "SELECT user, archive FROM unpacking WHERE state = ?",
              static_cast<int>(running));
    while (rows.executeStep()) {
      undone.emplace_back(rows.getColumn(0).getInt64(), rows.getColumn(1).getString());
    }
  });
  for (const auto& [user, archive] : undone) {
    queue_->post([this, user, archive] { work(user, archive); });
  }
}

void Archives::begin(const Entry& archive, const Entry& to) {
  {
    std::lock_guard lock(mutex_);
    if (!unpack_) throw Refusal{Code::failed};
    unrecordedFailures_.erase(archive.key);
  }
  run(database_, "INSERT OR REPLACE INTO unpacking VALUES (?, ?, ?, ?)", Blob{archive.key},
      archive.user, Blob{to.key}, static_cast<int>(running));
  queue_->post([this, user = archive.user, key = archive.key] { work(user, key); });
}

void Archives::work(uint64_t user, const std::string& archive) {
  try {
    unpack(user, archive);
  } catch (const Refusal& refusal) {
    fail(user, archive, refusal.code);
  } catch (const std::exception& error) {
    base::logError("cloud", std::string("an archive cannot be unpacked: ") + error.what());
    fail(user, archive, Code::failed);
  }
}

void Archives::fail(uint64_t user, const std::string& archive, Code code) {
  try {
    with_(user, [&](Account&) {
      run(database_, "UPDATE unpacking SET state = ? WHERE archive = ?", static_cast<int>(code),
          Blob{archive});
    });
  } catch (const std::exception&) {
    std::lock_guard lock(mutex_);
    unrecordedFailures_[archive] = code;
  }
}

void Archives::unpack(uint64_t user, const std::string& archive) {
  Cloud::Unpack unpack;
  {
    std::lock_guard lock(mutex_);
    unpack = unpack_;
  }
  std::optional<Entry> file;
  with_(user, [&](Account& account) { file = account.tree.find(user, archive); });
  const Unpacked result = file ? unpack(file->sha) : Unpacked{static_cast<int>(Code::noFile), {}};
  // Whatever goes wrong from here on, contents that no file has got are freed with the end of this.
  with_(user, [&](Account& account) {
    for (const UnpackedFile& each : result.files) account.contents.release(each.sha);
  });
  if (result.code == kInterrupted) return;
  with_(user, [&](Account& account) {
    SQLite::Statement& row =
        query(database_, "SELECT folder FROM unpacking WHERE archive = ? AND state = ?",
              Blob{archive}, static_cast<int>(running));
    if (!row.executeStep()) return;  // somebody has asked twice
    const auto to = account.tree.find(user, row.getColumn(0).getString());
    row.reset();
    int state = result.code ? result.code : done;
    if (!to || to->bin) state = static_cast<int>(Code::noFolder);
    if (state == done) addFiles(account, *to, result.files);
    run(database_, "UPDATE unpacking SET state = ? WHERE archive = ?", state, Blob{archive});
  });
}

Archives::Progress Archives::progress(base::Database& database, const Entry& archive) const {
  {
    std::lock_guard lock(mutex_);
    const auto failed = unrecordedFailures_.find(archive.key);
    if (failed != unrecordedFailures_.end()) throw Refusal{failed->second};
  }
  SQLite::Statement& row =
      query(database, "SELECT folder, state FROM unpacking WHERE archive = ?", Blob{archive.key});
  if (!row.executeStep()) return {};
  Progress progress{row.getColumn(0).getString(), row.getColumn(1).getInt() == done};
  const int state = row.getColumn(1).getInt();
  row.reset();
  if (state > 0) throw Refusal{static_cast<Code>(state)};
  return progress;
}

}  // namespace service
