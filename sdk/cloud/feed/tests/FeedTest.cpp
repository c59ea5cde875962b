#include <gmock/gmock.h>

#include "base/Process.h"
#include "sdk/cloud/feed/xpCloudFeedBiz.h"
#include "sdk/cloud/net/testing/ScriptedPhone.h"
#include "sdk/cloud/protocol/feed.pb.h"

namespace cloud::testing {
namespace {

using namespace zelvar;
using ::testing::ElementsAre;
using Lines = std::vector<std::string>;

/// The service has 25 entries and sends 10 at a time; a version is the number of those sent.
class Feed : public ::testing::Test, public ScriptedPhone {
 protected:
  Feed() {
    context->on<PageGetRecentFeedListMsgReq, PageGetRecentFeedListMsgRsp>(
        27001, [this](const auto& request, auto& page) {
          const bool refresh = request.load_type() == 0;
          page.set_unchanged(refresh && !request.local_version().empty());
          int next = refresh ? 0 : std::stoi(request.local_version());
          while (next < 25 && page.feeds_size() < 10) {
            page.add_feeds()->set_feed_id(std::to_string(next++));
          }
          page.set_server_version(std::to_string(next));
          page.set_finish_flag(next == 25);
          return code;
        });
  }

  static std::string show(const FeedList& entries) {
    return entries->front()->feed_id() + "-" + entries->back()->feed_id();
  }
  static std::string show(const xpCloudFeedBiz::FeedDetail& detail) {
    return std::to_string(detail->notes_size()) + " notes";
  }

  static auto into(Lines& lines) {
    return [&lines](const auto& content, bool unchanged, bool more, bool finished,
                    xpZelvarDataFrom source, int result) {
      lines.push_back((content ? show(content) : "none") + (unchanged ? "" : " fresh") +
                      (more ? " more" : "") + (finished ? " final" : "") +
                      (source == xpZelvarDataFrom::database ? " cache" : "") +
                      (result != 0 ? " " + std::to_string(result) : ""));
    };
  }

  Lines list(bool refresh, uint32_t held) {
    Lines lines;
    run([&] { base::shared<xpCloudFeedBiz>()->fetchFeedList(refresh, held, into(lines)); });
    return lines;
  }
  Lines detail(bool refresh) {
    Lines lines;
    run([&] { base::shared<xpCloudFeedBiz>()->fetchFeedDetail("7", refresh, 0, into(lines)); });
    return lines;
  }

  int code = 0;
};

TEST_F(Feed, ScrollsThroughTheCacheAndThenTheServiceToTheEnd) {
  EXPECT_THAT(list(true, 0), ElementsAre("0-9 fresh more final"));
  EXPECT_THAT(list(false, 10), ElementsAre("10-19 fresh more final"));
  restart();
  EXPECT_THAT(list(true, 0), ElementsAre("0-9 more cache", "none more final"));
  context->sent.clear();
  EXPECT_THAT(list(false, 10), ElementsAre("10-19 more final cache"));
  EXPECT_TRUE(context->sent.empty());
  code = 1013;
  EXPECT_THAT(list(false, 20), ElementsAre("none final 1013"));
  code = 0;
  EXPECT_THAT(list(false, 20), ElementsAre("20-24 fresh final"));
  EXPECT_THAT(list(false, 20), ElementsAre("20-24 cache", "none final cache"));
  EXPECT_THAT(list(true, 25), ElementsAre("none final"));
  EXPECT_THAT(list(true, 10), ElementsAre("none more final")) << "the cache has 15 more";
  context->uin = 0;
  EXPECT_THAT(list(true, 0), ElementsAre("none final cache -2"));
}

TEST_F(Feed, AnUnreadableCacheIsNotTakenForAnUnchangedList) {
  list(true, 0);
  tamperWithCache("DROP TABLE table_feed");
  EXPECT_THAT(list(true, 0), ElementsAre("0-9 fresh more final"));
}

TEST_F(Feed, AnEntryOfNotesAloneNeverOpensEmpty) {
  context->on<PageGetRecentFeedDetailMsgReq, PageGetRecentFeedDetailMsgRsp>(
      27002, [](const auto& request, auto& page) {
        const std::string& known = request.local_version();
        page.set_unchanged(request.load_type() == 0 && !known.empty());
        page.mutable_detail()->add_notes()->mutable_basic_info()->set_note_id("n" + known);
        page.set_server_version(known + "v");
        page.set_finish_flag(!known.empty());
        return 0;
      });
  EXPECT_THAT(detail(false), ElementsAre("1 notes fresh more final"));
  EXPECT_THAT(detail(true), ElementsAre("1 notes more final"));
  EXPECT_THAT(detail(false), ElementsAre("2 notes fresh final"));
  EXPECT_THAT(detail(false), ElementsAre("2 notes final cache"));
}

TEST_F(Feed, AnEntryEndsWhoseNextPageNeverBringsAnything) {
  context->on<PageGetRecentFeedDetailMsgReq, PageGetRecentFeedDetailMsgRsp>(
      27002, [](const auto&, auto& page) {
        page.mutable_detail();
        page.set_server_version("v");
        return 0;
      });
  detail(false);
  EXPECT_THAT(detail(false), ElementsAre("none final -5"));
}

}  // namespace
}  // namespace cloud::testing
