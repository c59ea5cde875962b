#include "service/account/ContentChecks.h"

#include <algorithm>

#include "base/Digest.h"
#include "base/Log.h"

namespace service {
namespace {

constexpr int64_t kLargestReadFirst = 256 << 20;

}  // namespace

void ContentChecks::start() {
  findLost(0);
}

/// Little by little, so that nobody has to wait.
void ContentChecks::findLost(int64_t from) {
  background_->postAfter(kPause, [this, from] {
    int64_t next = 0;
    try {
      next = compareWithStore(from);
    } catch (const std::exception& error) {
      base::logError("cloud", std::string("lost contents cannot be noted: ") + error.what());
    }
    next != 0 ? findLost(next) : readNextFacts("");
  });
}

/// Notes what the store has lost of some files, beginning behind the id, and what it has again.
/// Gives the id to go on from; 0 at the end. Others go on while it looks at the disk.
int64_t ContentChecks::compareWithStore(int64_t from) {
  std::vector<StoredContents::Noted> files;
  Cloud::Store store;
  read_([&](const Account& account) {
    files = account.contents.notedBehind(from);
    store = account.contents.store();
  });
  const int64_t last = files.empty() ? 0 : files.back().file.id;
  std::erase_if(files, [&](const StoredContents::Noted& each) {
    const auto& [file, isLost] = each;
    return isLost ? !isWhole(file) : !store.has || store.has(file.sha, file.size);
  });
  if (files.empty()) return last;
  change_([&](const Account& account) {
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
    try {
      const std::string next = readUnread(last);
      if (!next.empty()) readNextFacts(next);
    } catch (const std::exception& error) {
      base::logError("cloud", std::string("facts cannot be kept: ") + error.what());
    }
  });
}

/// Gives the content that it has tried; empty at the end.
std::string ContentChecks::readUnread(const std::string& last) {
  Upload upload;
  std::optional<std::string> small;
  read_([&](const Account& account) {
    upload.sha = account.contents.nextUnread(last);
    if (upload.sha.empty()) return;
    const std::vector<Entry> files = account.tree.filesWith(upload.sha);
    if (!files.empty()) upload.name = files.front().name;
    small = account.contents.small(upload.sha);
  });
  if (upload.sha.empty()) return {};
  const auto facts = readFacts(upload, small.value_or(""));
  if (!facts) return upload.sha;
  change_([&](Account& account) {
    account.mustLast = false;
    account.contents.keep(upload.sha, facts);
    for (const Entry& file : account.tree.filesWith(upload.sha)) {
      const std::string media = account.uploads.media(file);
      if (media != file.media) account.tree.setMedia(file, media);
    }
  });
  return upload.sha;
}

bool ContentChecks::checkPromised(std::vector<Entry> files) {
  const auto large = std::ranges::partition(
      files, [](const Entry& file) { return file.size <= kLargestReadFirst; });
  if (!large.empty()) {
    background_->post([this, later = std::vector<Entry>(large.begin(), large.end())] {
      try {
        noteDamaged(later);
      } catch (const std::exception& error) {
        base::logError("cloud", std::string("lost contents cannot be noted: ") + error.what());
      }
    });
  }
  files.erase(large.begin(), large.end());
  return noteDamaged(std::move(files));
}

/// True when there are some.
bool ContentChecks::noteDamaged(std::vector<Entry> files) {
  std::erase_if(files, [this](const Entry& file) { return isWhole(file); });
  if (files.empty()) return false;
  change_([&](const Account& account) {
    for (const Entry& file : files) account.contents.noteLost(file.sha);
  });
  return true;
}

/// Others go on meanwhile.
bool ContentChecks::isWhole(const Entry& file) const {
  std::optional<std::string> small;
  std::function<bool(const std::string&, int64_t)> check;
  read_([&](const Account& account) {
    small = account.contents.small(file.sha);
    check = account.contents.store().isWhole;
  });
  return small ? base::sha1(*small) == file.sha : !check || check(file.sha, file.size);
}

std::optional<ContentFacts> ContentChecks::readFacts(const Upload& upload,
                                                     std::string_view smallContent) const {
  Cloud::Store store;
  read_([&](const Account& account) { store = account.contents.store(); });
  if (!store.read) return ContentFacts();
  try {
    return store.read(upload, smallContent);
  } catch (const std::exception& error) {
    // The file is worth keeping without them.
    base::logError("cloud", std::string("a content cannot be read: ") + error.what());
    return std::nullopt;
  }
}

}  // namespace service
