// The user's recent activity.

#include "base/Process.h"
#include "sdk/cloud/core/xpZelvarSDK.h"
#include "sdk/cloud/facade/ZelvarSDKBiz.h"
#include "sdk/cloud/facade/requests/Adapters.h"

using namespace facade;

void ZelvarSDK::checkFeedList(std::function<void(bool, uint32_t, Error)> block) {
  core().checkFeedList(
      calling(std::move(block), [](const auto& block, bool nothingNew, uint32_t seconds, int code) {
        block(nothingNew, seconds, errorOf(code));
      }));
}

void ZelvarSDK::fetchFeedList(bool refresh, PageBlock<ZelvarFeedList> block) {
  base::shared<ZelvarSDKBiz>()->fetchFeedList(refresh, std::move(block));
}

void ZelvarSDK::fetchFeedDetail(const QString& feedID, bool refresh,
                                PageBlock<ZelvarItemList> block) {
  base::shared<ZelvarSDKBiz>()->fetchFeedDetail(feedID, refresh, std::move(block));
}

void ZelvarSDK::deleteFeedList(const QStringList& feedIDs, Block<ZelvarFeedList> block) {
  std::vector<std::string> ids;
  for (const QString& id : feedIDs) ids.push_back(utf8(id));
  core().deleteFeedList(ids, calling(std::move(block), [feedIDs](const auto& block, int code) {
                          if (code != 0) return fail(block, code);
                          base::shared<ZelvarSDKBiz>()->deleteFeedList(feedIDs, block);
                        }));
}

void ZelvarSDK::deleteItemInFeed(const QString& feedID, const ZelvarFileList& files,
                                 const ZelvarDirList& dirs,
                                 Block<ZelvarFeedList, ZelvarItemList> block) {
  std::vector<std::string> ids;
  std::vector<cloud::Dirkey> dirkeys;
  for (const ZelvarFilePtr& file : files) ids.push_back(utf8(file->fid()));
  for (const ZelvarDirPtr& dir : dirs) dirkeys.push_back({bytes(dir->dirkey())});
  const auto forget = [=](const auto& block, int code) {
    if (code != 0) return fail(block, code);
    base::shared<ZelvarSDKBiz>()->deleteItemInFeed(feedID, files, dirs, block);
  };
  core().deleteItemInFeed(utf8(feedID), ids, dirkeys, calling(std::move(block), forget));
}

void ZelvarSDK::notifyUserOperate(int operation, const ZelvarFileList& files, StatusBlock block) {
  core().notifyUserOperate(operation, itemsOf(files, fileItemOf), status(std::move(block)));
}
