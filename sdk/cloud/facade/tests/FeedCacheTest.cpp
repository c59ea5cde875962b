#include "sdk/cloud/facade/tests/Scripted.h"
#include "sdk/cloud/protocol/feed.pb.h"

namespace {

using facade::testing::shown;
using SDK = ZelvarSDK;

class FeedCache : public Scripted {
 protected:
  /// A page of entries, each of five files that shows two. No entries: nothing has changed.
  void serve(const QStringList& entries) {
    using Page = zelvar::PageGetRecentFeedListMsgRsp;
    service->on<zelvar::PageGetRecentFeedListMsgReq, Page>(27001, [=](const auto&, Page& page) {
      page.set_unchanged(entries.isEmpty());
      page.set_server_version("v" + entries.join("").toStdString());
      for (const QString& entry : entries) {
        zelvar::RecentFeedItem& feed = *page.add_feeds();
        feed.set_feed_id(entry.toStdString());
        feed.set_description(feed.feed_id());
        feed.set_file_total_num(5);
        addFiles(*feed.mutable_preview(), 2);
      }
      return 0;
    });
  }

  static void addFiles(zelvar::RecentFeedDetail& detail, int count) {
    for (int number = 1; number <= count; ++number) {
      zelvar::FileItem& file = *detail.add_files();
      file.set_file_id(std::to_string(number));
      file.set_file_name(file.file_id());
    }
  }
};

TEST_F(FeedCache, PagesAreAppendedAndOnlyARefreshWithNewsReplacesThem) {
  serve({"b", "c"});
  EXPECT_EQ(ask(&SDK::fetchFeedList, true), "[b,c] yes yes network ok");
  serve({"d"});
  EXPECT_EQ(ask(&SDK::fetchFeedList, false), "[b,c,d] yes yes network ok");
  serve({});
  EXPECT_EQ(textsOf(*calls(&SDK::fetchFeedList, true)),
            QStringList({"[b,c,d] yes no memory ok", "[b,c,d] yes yes network ok"}));
  serve({"a", "b"});
  EXPECT_EQ(ask(&SDK::fetchFeedList, true), "[a,b] yes yes network ok");

  EXPECT_EQ(ask(&SDK::deleteFeedList, QStringList{"a", "unknown"}), "[b] ok");
}

TEST_F(FeedCache, RequestsThatOverlapListAnEntryOnce) {
  serve({"a", "b"});
  service->holding = true;
  calls(&SDK::fetchFeedList, false);
  const auto second = calls(&SDK::fetchFeedList, false);
  release();
  EXPECT_EQ(textsOf(*second).last(), "[a,b] yes yes network ok");
}

TEST_F(FeedCache, ALatePageNeverReachesTheNextUser) {
  serve({"private"});
  service->holding = true;
  calls(&SDK::fetchFeedList, false);
  run([&] {
    base::shared<SDK>()->reset();
    ++service->uin;
  });
  release();
  serve({"mine"});
  EXPECT_EQ(textsOf(*calls(&SDK::fetchFeedList, true)), QStringList("[mine] yes yes network ok"));
}

TEST_F(FeedCache, RemovedItemsLeaveTheEntryItsPreviewAndItsTotal) {
  using Page = zelvar::PageGetRecentFeedDetailMsgRsp;
  service->on<zelvar::PageGetRecentFeedDetailMsgReq, Page>(27002, [](const auto&, Page& page) {
    addFiles(*page.mutable_detail(), 5);
    page.mutable_detail()->add_dirs()->set_dir_name("folder");
    page.set_finish_flag(true);
    return 0;
  });
  serve({"a", "b"});
  const ZelvarFeedList feeds = std::get<0>(last(&SDK::fetchFeedList, true));
  const ZelvarItemList items = std::get<0>(last(&SDK::fetchFeedDetail, QString("a"), true));
  ASSERT_EQ(shown(items), "[folder,1,2,3,4,5]");

  const auto fileAt = [&](int index) { return std::static_pointer_cast<ZelvarFile>(items[index]); };
  EXPECT_EQ(ask(&SDK::deleteItemInFeed, QString("a"), ZelvarFileList{fileAt(1), fileAt(4)},
                ZelvarDirList()),
            "[a,b] [folder,2,3,5] ok");
  EXPECT_EQ(shown(feeds[0]->feedDetail()->fileList()), "[2]");
  EXPECT_EQ(feeds[0]->fileTotalNum(), 3u);
  EXPECT_EQ(feeds[1]->fileTotalNum(), 5u);
}

}  // namespace
