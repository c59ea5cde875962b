#include "sdk/cloud/facade/ZelvarSDKBiz.h"

#include "sdk/cloud/core/xpZelvarSDK.h"
#include "sdk/cloud/facade/requests/Adapters.h"

using namespace facade;

namespace {

/// Returns how many the caller holds now.
template <class List>
uint32_t answerFromMemory(const List& list, const ZelvarSDK::PageBlock<List>& block) {
  if (!list.isEmpty() && block) block(list, true, false, ZelvarDataFrom::memory, {});
  return static_cast<uint32_t>(list.size());
}

template <class List>
void answerPage(const ZelvarSDK::PageBlock<List>& block, const List& list, bool more, bool finished,
                xpZelvarDataFrom source, int code) {
  if (block) block(list, more || code != 0, finished || code != 0, sourceOf(source), errorOf(code));
}

}  // namespace

ZelvarFileList ZelvarSDKBiz::Lists::filesOf(int fileType) {
  const std::lock_guard lock(mutex);
  return files[fileType].files();
}

template <class Items>
ZelvarFileList ZelvarSDKBiz::Lists::merge(int fileType, const Items& added, const Items& removed) {
  ZelvarFileList newFiles = modelsOf(added, fileWithFileItem);
  const ZelvarFileList goneFiles = modelsOf(removed, fileWithFileItem);
  const std::lock_guard lock(mutex);
  FileSet& set = files[fileType];
  set.remove(goneFiles);
  set.insert(std::move(newFiles));
  return set.files();
}

bool ZelvarSDKBiz::Lists::join(int fileType, FilesBlock block) {
  const std::lock_guard lock(mutex);
  waiters[fileType].push_back(std::move(block));
  return waiters[fileType].size() == 1;
}

std::vector<ZelvarSDKBiz::FilesBlock> ZelvarSDKBiz::Lists::waitersOf(int fileType, bool ended) {
  const std::lock_guard lock(mutex);
  return ended ? std::exchange(waiters[fileType], {}) : waiters[fileType];
}

void ZelvarSDKBiz::fetchFileList(bool refresh, int fileType, FilesBlock block) {
  const auto lists = lists_.get();
  const uint32_t held = answerFromMemory(lists->filesOf(fileType), block);
  core().fetchFileList(fileType, refresh, held,
                       [=](const cloud::FileList& added, const cloud::FileList& removed, bool more,
                           bool finished, xpZelvarDataFrom source, int code) {
                         const auto files =
                             code == 0 ? lists->merge(fileType, added, removed) : ZelvarFileList();
                         answerPage(block, files, more, finished, source, code);
                       });
}

void ZelvarSDKBiz::fetchFileListRecursively(int fileType, FilesBlock block) {
  const auto lists = lists_.get();
  const uint32_t held = answerFromMemory(lists->filesOf(fileType), block);
  if (!lists->join(fileType, std::move(block))) return;
  core().fetchFileListRecursively(
      fileType, held,
      [=](const cloud::FileList& added, const cloud::FileList& removed, bool more, bool finished,
          xpZelvarDataFrom source, int code) {
        const auto files = code == 0 ? lists->merge(fileType, added, removed) : ZelvarFileList();
        for (const FilesBlock& waiter : lists->waitersOf(fileType, finished || code != 0)) {
          answerPage(waiter, files, more, finished, source, code);
        }
      });
}

void ZelvarSDKBiz::deleteFile(const ZelvarFileList& files) {
  const auto lists = lists_.get();
  const std::lock_guard lock(lists->mutex);
  for (auto& [fileType, set] : lists->files) set.remove(files);
}
