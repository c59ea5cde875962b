// How the phone learns what others have changed in the cloud, and tells what it has changed.

#include "base/Process.h"
#include "platform/foundation/NotificationCenter.h"
#include "sdk/cloud/core/xpZelvarSDK.h"
#include "sdk/cloud/facade/ListNews.h"
#include "sdk/cloud/facade/ZelvarSDKBiz.h"
#include "sdk/cloud/facade/requests/Adapters.h"

using namespace facade;

namespace {

/// Of these the phone keeps no copy that could be compared: whoever shows them loads them again.
constexpr uint32_t kNotStored =
    CloudLists::favourites | CloudLists::pictureGroups | CloudLists::recycleBin;
constexpr uint32_t kTimeline = CloudLists::pictures | CloudLists::videos;

void refreshCategories(uint32_t kinds, const ZelvarSDKBiz::FilesBlock& block) {
  const auto lists = base::shared<ZelvarSDKBiz>();
  if ((kinds & kTimeline) == kTimeline) {
    lists->fetchFileListRecursively(kPicturesAndVideos, block);
    kinds &= ~kTimeline;
  }
  for (int category = 1; 1U << category <= CloudLists::otherFiles; ++category) {
    if (kinds & 1U << category) lists->fetchFileList(true, category, block);
  }
}

}  // namespace

void ZelvarSDK::refresh(const CloudLists& lists, StatusBlock block) {
  const auto ended = [block = std::move(block)](bool finished, const Error& error) {
    if (finished && block) block(error);
  };
  for (const std::string& folder : lists.folders) {
    core().fetchDirFileList({folder}, [ended](const auto&, const auto&, bool finished, auto,
                                              int code) { ended(finished, errorOf(code)); });
  }
  refreshCategories(lists.kinds & CloudLists::allFiles,
                    [ended](const auto&, bool, bool finished, auto, const Error& error) {
                      ended(finished, error);
                    });
  if (lists.kinds & CloudLists::notes) {
    core().fetchNoteList(
        [ended](const auto&, bool finished, auto, int code) { ended(finished, errorOf(code)); });
  }
  if (lists.kinds & CloudLists::sharedFolders) {
    core().fetchShareAlbumList(
        [ended](const auto&, bool finished, int code) { ended(finished, errorOf(code)); });
  }
  if (lists.kinds & CloudLists::feed) {
    core().checkFeedList([this, ended](bool nothingNew, uint32_t, int code) {
      if (!nothingNew) listsChanged({.kinds = CloudLists::feed});
      ended(true, errorOf(code));
    });
  }
  listsChanged({.kinds = lists.kinds & kNotStored});
}

void ZelvarSDK::listsChanged(const CloudLists& lists) {
  if (!lists.empty()) base::shared<ListNews>()->add(lists);
}

void ZelvarSDK::cloudChanged() {
  platform::NotificationCenter::shared()->postOnMain(kCloudChangedNotification);
}
