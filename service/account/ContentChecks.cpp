#include "service/account/ContentChecks.h"

#include <algorithm>

#include "base/Clock.h"
#include "base/Digest.h"
#include "base/Log.h"
#include "service/account/Values.h"

namespace service {
namespace {

constexpr base::Millis kHour = std::chrono::hours(1);
/// In which every content is read once.
constexpr int64_t kHoursOfRound = 21 * 24;
/// The last hour whose contents were read.
constexpr const char* kHourRead = "contents.hour_read";

/// Digests are spread evenly: each content has its hour of the round, and begins with this or more.
std::string digestFrom(int64_t hour) {
  if (hour == kHoursOfRound) return std::string(21, '\xff');
  const int64_t head = (hour << 16) / kHoursOfRound;
  return {static_cast<char>(head >> 8), static_cast<char>(head)};
}

/// What fails in the background is tried again at the next start, or the next round.
bool attempt(const char* what, const std::function<void()>& work) {
  try {
    work();
    return true;
  } catch (const std::exception& error) {
    base::logError("cloud", std::string(what) + ": " + error.what());
    return false;
  }
}

}  // namespace

void ContentChecks::start() {
  findLost(0);
  readNextHour();
}

/// Little by little, so that nobody has to wait.
void ContentChecks::findLost(int64_t from) {
  background_->postAfter(kPause, [this, from] {
    int64_t next = 0;
    attempt("lost contents cannot be noted", [&] { next = compareWithStore(from); });
    next != 0 ? findLost(next) : readNextFacts("");
  });
}

/// Notes what the store has lost of some files, beginning behind the id, and what it has again.
/// Gives the id to go on from; 0 at the end. Others go on while it looks at the disk.
int64_t ContentChecks::compareWithStore(int64_t from) {
  std::vector<StoredContents::Noted> files;
  Cloud::Store store;
  read_([&](const View& account) {
    files = account.contents.notedBehind(from);
    store = account.contents.store();
  });
  const int64_t last = files.empty() ? 0 : files.back().file.id;
  std::erase_if(files, [&](const StoredContents::Noted& each) {
    const auto& [file, isLost] = each;
    return isLost ? !isWhole(file) : !store.has || store.has(file.sha, file.size);
  });
  if (files.empty()) return last;
  change_([&](Account& account) {
    for (const auto& [file, isLost] : files) {
      if (isLost) {
        account.contents.noteFound(file.sha);
      } else {
        account.contents.has(file);  // it may lie in the database, or have come meanwhile
      }
    }
  });
  return last;
}

/// Of contents that came when nobody read them, one after the other, beginning behind this one.
/// What still cannot be read waits for the next start.
void ContentChecks::readNextFacts(const std::string& last) {
  background_->postAfter(kPause, [this, last] {
    attempt("facts cannot be kept", [&] {
      std::string next;
      read_([&](const View& account) { next = account.contents.nextUnread(last); });
      if (next.empty()) return;
      readUnread(next);
      readNextFacts(next);
    });
  });
}

void ContentChecks::readLater(const std::string& sha) {
  background_->post([this, sha] { attempt("facts cannot be kept", [&] { readUnread(sha); }); });
}

void ContentChecks::readUnread(const std::string& sha) {
  Upload upload{.sha = sha};
  std::optional<std::string> small;
  read_([&](const View& account) {
    const std::vector<Entry> files = account.tree.filesWith(sha);
    if (!files.empty()) upload.name = files.front().name;
    small = account.contents.small(sha);
  });
  const auto facts = readFacts(upload, small.value_or(""), Patience::full);
  if (!facts) return;
  change_([&](Account& account) {
    account.contents.keep(sha, facts);
    for (const Entry& file : account.tree.filesWith(sha)) {
      const std::string media = account.uploads.media(file);
      if (media != file.media) account.tree.setMedia(file, media);
    }
  });
}

/// At once where the cloud was off meanwhile.
void ContentChecks::readNextHour() {
  std::vector<Entry> files;
  int64_t hour = 0;
  attempt("contents cannot be checked", [&] {
    const int64_t now = base::clock().wallMs() / kHour.count();
    change_([&](Account& account) {
      const int64_t last = numberValue(account, kHourRead);
      // The clock may have been ahead.
      if (last == 0 || last > now) return setValue(account, kHourRead, std::to_string(now));
      const int64_t next = std::max(last, now - kHoursOfRound) + 1;
      if (next > now) return;
      hour = next;
      const int64_t place = hour % kHoursOfRound;
      files = account.contents.between(digestFrom(place), digestFrom(place + 1));
    });
  });
  hour != 0 ? readEach(std::move(files), hour) : waitForNextHour();
}

void ContentChecks::waitForNextHour() {
  background_->postAfter(kHour, [this] { readNextHour(); });
}

/// One after the other, so that transfers have the disk in between.
void ContentChecks::readEach(std::vector<Entry> files, int64_t hour) {
  background_->postAfter(kPause, [this, files = std::move(files), hour]() mutable {
    if (files.empty()) {
      const bool isNoted = attempt("contents cannot be checked", [&] {
        change_([&](Account& account) { setValue(account, kHourRead, std::to_string(hour)); });
      });
      return isNoted ? readNextHour() : waitForNextHour();
    }
    // The hour is read again.
    if (!attempt("a content cannot be read", [&] { noteDamaged({files.back()}); })) {
      return waitForNextHour();
    }
    files.pop_back();
    readEach(std::move(files), hour);
  });
}

bool ContentChecks::checkPromised(std::vector<Entry> files) {
  if (files.empty()) return false;
  // Each content once, however many files have it.
  std::ranges::sort(files, {}, &Entry::sha);
  const auto repeated = std::ranges::unique(files, {}, &Entry::sha);
  files.erase(repeated.begin(), repeated.end());
  std::vector<Entry> later;
  read_([&](const View& account) {
    std::erase_if(files, [&](const Entry& file) {
      const bool takesLong = account.contents.takesLongToRead(file);
      if (takesLong) later.push_back(file);
      return takesLong;
    });
  });
  if (!later.empty()) {
    background_->post([this, later = std::move(later)] {
      attempt("lost contents cannot be noted", [&] { noteDamaged(later); });
    });
  }
  return noteDamaged(std::move(files));
}

/// True when there are some.
bool ContentChecks::noteDamaged(std::vector<Entry> files) {
  std::erase_if(files, [this](const Entry& file) { return isWhole(file); });
  if (files.empty()) return false;
  change_([&](Account& account) {
    for (const Entry& file : files) account.contents.noteLost(file.sha);
  });
  return true;
}

/// Others go on meanwhile.
bool ContentChecks::isWhole(const Entry& file) const {
  std::optional<std::string> small;
  std::function<bool(const std::string&, int64_t)> check;
  read_([&](const View& account) {
    small = account.contents.small(file.sha);
    check = account.contents.store().isWhole;
  });
  return small ? base::sha1(*small) == file.sha : !check || check(file.sha, file.size);
}

std::optional<ContentFacts> ContentChecks::readFacts(const Upload& upload,
                                                     std::string_view smallContent,
                                                     Patience patience) const {
  Cloud::Store store;
  read_([&](const View& account) { store = account.contents.store(); });
  if (!store.read) return ContentFacts();
  try {
    return store.read(upload, smallContent, patience);
  } catch (const std::exception& error) {
    // The file is worth keeping without them.
    base::logError("cloud", std::string("a content cannot be read: ") + error.what());
    return std::nullopt;
  }
}

}  // namespace service
