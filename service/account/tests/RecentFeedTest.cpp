#include <gmock/gmock.h>

#include "base/testing/TempFolder.h"
#include "sdk/cloud/protocol/feed.pb.h"
#include "service/account/CloudCaller.h"

namespace service {
namespace {

using namespace zelvar;
using ::testing::ElementsAre;

class RecentActivity : public ::testing::Test {
 protected:
  PageGetRecentFeedListMsgRsp page(uint32_t loadType = 0, const std::string& version = {}) {
    PageGetRecentFeedListMsgReq request;
    request.set_load_type(loadType);
    request.set_local_version(version);
    return ada.ask<PageGetRecentFeedListMsgRsp>(27001, request);
  }

  std::vector<std::string> descriptions() {
    std::vector<std::string> texts;
    const auto first = page();
    for (const auto& entry : first.feeds()) texts.push_back(entry.description());
    return texts;
  }

  bool hasNews(const std::string& version) {
    CheckFeedListHasUpdateMsgReq request;
    request.set_local_version(version);
    return !ada.ask<CheckFeedListHasUpdateMsgRsp>(27010, request).nothing_new();
  }

  const base::testing::TempFolder folder;
  Cloud cloud{folder.path()};
  CloudCaller ada{cloud, 1};
  CloudCaller eve{cloud, 2};
  const std::string root = ada.root();
};

TEST_F(RecentActivity, FollowsWhatTheUserDoesAndWhatStillExists) {
  const std::string trip = ada.makeFolder(root, "trip");
  ada.addFile(trip, "a.jpg", "a");
  ada.addFile(trip, "b.jpg", "b");
  ada.addFile(trip, "map.pdf", "map");
  ada.addFile(root, "plan.txt", "c");
  ada.ask<NoteAddMsgRsp>(14001, NoteAddMsgReq());
  eve.addFile(eve.root(), "other.jpg", "d");
  EXPECT_THAT(descriptions(), ElementsAre("新建了1条笔记", "上传了1个文件", "上传了1个文件",
                                          "上传了2个文件", "新建了1个文件夹"));
  const std::string version = page().server_version();
  EXPECT_TRUE(page(0, version).unchanged());

  DiskDirFileBatchDeleteExMsgReq remove;
  remove.add_dirs()->set_dirkey(trip);
  remove.mutable_dirs(0)->set_parent_dirkey(root);
  ada.ask<DiskDirFileBatchDeleteExMsgRsp>(2509, remove);
  EXPECT_THAT(descriptions(), ElementsAre("新建了1条笔记", "上传了1个文件"));
  EXPECT_FALSE(page(0, version).unchanged());
  EXPECT_FALSE(hasNews(version)) << "a deletion changes the list, but is no news";
  ada.makeFolder(root, "next");
  EXPECT_TRUE(hasNews(version));
}

TEST_F(RecentActivity, ListAndItemsComeInPagesToTheirOwnerAlone) {
  for (int i = 0; i < 6; ++i) ada.addFile(ada.makeFolder(root, std::to_string(i)), "a", "a");
  for (int i = 0; i < 120; ++i) ada.addFile(root, std::to_string(i) + ".jpg", "a");
  const auto first = page();
  const auto second = page(1, first.server_version());
  EXPECT_EQ(first.feeds_size() + second.feeds_size(), 13);
  EXPECT_TRUE(!first.finish_flag() && second.finish_flag());

  PageGetRecentFeedDetailMsgReq request;
  request.set_feed_id(first.feeds(0).feed_id());
  request.set_load_type(1);
  EXPECT_EQ(eve.ask<PageGetRecentFeedDetailMsgRsp>(27002, request).detail().files_size(), 0);
  const auto some = ada.ask<PageGetRecentFeedDetailMsgRsp>(27002, request);
  request.set_local_version(some.server_version());
  const auto rest = ada.ask<PageGetRecentFeedDetailMsgRsp>(27002, request);
  EXPECT_EQ(some.detail().files_size() + rest.detail().files_size(), 120);
  EXPECT_TRUE(rest.finish_flag());

  BatchDelRecentFeedItemMsgReq remove;
  remove.add_feed_ids(request.feed_id());
  eve.ask<BatchDelRecentFeedItemMsgRsp>(27070, remove);
  EXPECT_EQ(page().feeds(0).file_total_num(), 120u);
}

}  // namespace
}  // namespace service
