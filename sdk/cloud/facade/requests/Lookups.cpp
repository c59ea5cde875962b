// What is answered from the caches alone.

#include <array>

#include "base/Wait.h"
#include "sdk/cloud/core/xpZelvarSDK.h"
#include "sdk/cloud/facade/requests/Adapters.h"

using namespace facade;

namespace {

/// `ask` starts a read that calls back exactly once, with the item first.
template <class Ask>
ZelvarDirPtr waitForDir(const QByteArray& dirkey, Ask ask) {
  if (dirkey.isNull()) return nullptr;
  const auto found = std::make_shared<cloud::DirPtr>();
  const base::Signal answered;
  ask(cloud::Dirkey{bytes(dirkey)}, [found, answered](const cloud::DirPtr& dir, auto...) {
    *found = dir;
    answered.raise();
  });
  return answered.wait() && *found ? dirWithDirItem(**found) : nullptr;
}

ZelvarDirList ancestry(QByteArray dirkey, const std::function<ZelvarDirPtr(QByteArray)>& lookUp) {
  ZelvarDirList chain;
  // A cache that is behind on moves may hold a directory below its own child.
  for (QSet<QByteArray> seen; !seen.contains(dirkey);) {
    seen << dirkey;
    const ZelvarDirPtr dir = lookUp(dirkey);
    if (!dir) break;
    chain.prepend(dir);
    dirkey = dir->pdirkey();
  }
  return chain;
}

/// Joins the results of the three searches, which may come in any order.
class Search {
 public:
  enum Kind { dirs, files, notes, kKinds };

  explicit Search(ZelvarSDK::Block<ZelvarItemList> block) : block_(std::move(block)) {}

  template <class List>
  void add(Kind kind, const List& found, int code) {
    std::unique_lock lock(mutex_);
    if (code == 0) std::ranges::copy(found, std::back_inserter(found_[kind]));
    if (code != 0) lastCode_ = code;
    if (--pending_ > 0) return;
    lock.unlock();
    block_(found_[dirs] + found_[files] + found_[notes], errorOf(lastCode_));
  }

 private:
  const ZelvarSDK::Block<ZelvarItemList> block_;
  std::mutex mutex_;
  int pending_ = kKinds;
  std::array<ZelvarItemList, kKinds> found_;
  int lastCode_ = 0;
};

}  // namespace

ZelvarDirPtr ZelvarSDK::getDir(const QByteArray& dirkey) {
  return waitForDir(dirkey, [](const auto& key, auto found) { core().fetchDir(key, found); });
}

ZelvarDirList ZelvarSDK::getDirFullParent(const QByteArray& dirkey) {
  return ancestry(dirkey, std::bind_front(&ZelvarSDK::getDir, this));
}

ZelvarDirPtr ZelvarSDK::getShareAlbumDir(const QByteArray& dirkey) {
  return waitForDir(dirkey,
                    [](const auto& key, auto found) { core().fetchShareAlbumDir(key, found); });
}

ZelvarDirList ZelvarSDK::getShareAlbumDirFullParent(const QByteArray& dirkey) {
  return ancestry(dirkey, std::bind_front(&ZelvarSDK::getShareAlbumDir, this));
}

void ZelvarSDK::searchFromDB(const QString& keyword, uint32_t dirCount, uint32_t fileCount,
                             uint32_t noteCount, Block<ZelvarItemList> block) {
  if (!block) return;
  const auto search = std::make_shared<Search>(std::move(block));
  const auto adding = [&](Search::Kind kind, auto convert) {
    return [=](const auto& items, int code) { search->add(kind, modelsOf(items, convert), code); };
  };
  core().searchDirFromDB(utf8(keyword), dirCount, adding(Search::dirs, dirWithDirItem));
  core().searchFileFromDB(utf8(keyword), fileCount, adding(Search::files, fileWithFileItem));
  core().searchNoteFromDB(utf8(keyword), noteCount, adding(Search::notes, noteWithNoteItem));
}
