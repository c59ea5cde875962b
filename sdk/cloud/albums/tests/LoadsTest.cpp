#include <gmock/gmock.h>

#include <deque>

#include "base/Process.h"
#include "sdk/cloud/albums/xpCloudShareAlbumBiz.h"
#include "sdk/cloud/net/testing/ScriptedPhone.h"
#include "sdk/cloud/net/testing/ServiceTable.h"
#include "sdk/cloud/protocol/albumfeed.pb.h"
#include "sdk/cloud/protocol/albumfile.pb.h"

namespace cloud::testing {
namespace {

using namespace zelvar;
using ::testing::Contains;
using ::testing::ElementsAre;
using ::testing::IsEmpty;
using ::testing::SizeIs;
using Lines = std::vector<std::string>;

std::string idOf(const ShareDirDir& album) {
  return album.dir().dirkey();
}
std::string idOf(const FileItem& file) {
  return file.file_id();
}
std::string idOf(const ShareDirFeed& feed) {
  return feed.feed_id();
}

class AlbumLoads : public ::testing::Test, public ScriptedPhone {
 protected:
  /// A page of a folder or of the feed. Ids are letters; a capital removes its small letter.
  struct Page {
    std::string ids;
    std::string version;
    bool finished = true;
    int code = 0;
  };

  AlbumLoads() {
    context->on<ShareDirDirListMsgReq, ShareDirDirListMsgRsp>(245205, [this](auto&, auto& list) {
      if (!albumKey.empty()) list.add_dirs()->mutable_dir()->set_dirkey(albumKey);
      return 0;
    });
    context->on<ShareDirFileListMsgReq, ShareDirFileListMsgRsp>(
        245222, [this](const auto& request, auto& response) {
          const Page page = nextPage(request);
          for (const char id : page.ids) {
            FileItem& file = *response.add_files();
            file.set_file_id({static_cast<char>(std::tolower(id))});
            file.set_change_status(std::isupper(id) != 0);
          }
          response.set_server_version(page.version);
          response.set_finish_flag(page.finished);
          return page.code;
        });
    context->on<ShareDirFeedListMsgReq, ShareDirFeedListMsgRsp>(
        245240, [this](const auto& request, auto& response) {
          const Page page = nextPage(request);
          for (const char id : page.ids) response.add_feeds()->set_feed_id({id});
          response.set_server_version(page.version);
          return 0;
        });
  }

  static xpCloudShareAlbumBiz& albums() { return *base::shared<xpCloudShareAlbumBiz>(); }

  template <class Request>
  Page nextPage(const Request& request) {
    asked.push_back((request.load_type() == 0 ? "up " : "down ") + request.local_version());
    if (pages.empty()) return {.version = request.local_version()};
    const Page page = pages.front();
    pages.pop_front();
    return page;
  }

  /// "ab" is a delivery of two entries, "ab." the last one.
  template <class List>
  static std::string lineOf(const List& list, bool finished, int code) {
    if (code != 0) return std::to_string(code);
    std::string line;
    for (const auto& item : *list) line += idOf(*item);
    return line + (finished ? "." : "");
  }
  static auto albumsInto(Lines& lines) {
    return [&lines](const auto& list, bool finished, int code) {
      lines.push_back(lineOf(list, finished, code));
    };
  }
  static auto into(Lines& lines) {
    return [&lines](const auto& list, const auto&, bool finished, int code) {
      lines.push_back(lineOf(list, finished, code));
    };
  }

  Lines listFolder(std::deque<Page> script) {
    pages = std::move(script);
    asked.clear();
    Lines lines;
    run([&] { albums().fetchShareAlbumFileList({"r"}, {}, into(lines)); });
    return lines;
  }
  void loadFeed(xpZelvarDataLoadType type, Page page, Lines& lines) {
    pages = {std::move(page)};
    run([&] { albums().fetchShareAlbumFeedList(type, into(lines)); });
  }

  std::string albumKey = "a";
  std::deque<Page> pages;
  Lines asked;
};

TEST_F(AlbumLoads, CallersShareOneRequestAndMayCallAgainFromADelivery) {
  Lines first;
  Lines late;
  Lines nested;
  context->holding = true;
  run([&] {
    albums().fetchShareAlbumList([&](const auto& list, bool finished, int code) {
      albumsInto(first)(list, finished, code);
      if (!finished) albums().fetchShareAlbumList(albumsInto(nested));
    });
  });
  run([&] { albums().fetchShareAlbumList(albumsInto(late)); });
  release(0);
  EXPECT_THAT(context->sent, SizeIs(1));
  EXPECT_THAT(first, ElementsAre("", "a."));
  EXPECT_THAT(nested, ElementsAre("", "a."));
  EXPECT_THAT(late, ElementsAre("a."));

  Lines next;
  run([&] {
    albums().fetchShareAlbumList(albumsInto(next));
    EXPECT_THAT(next, ElementsAre("a")) << "memory answers inside the call";
  });
}

TEST_F(AlbumLoads, AResponseServesOnlyItsOwnLoad) {
  Lines before;
  Lines after;
  context->holding = true;
  run([&] { albums().fetchShareAlbumList(albumsInto(before)); });
  albumKey = "b";
  run([&] {
    albums().reset();
    albums().fetchShareAlbumList(albumsInto(after));
  });
  release(0);
  release(0);
  EXPECT_THAT(before, ElementsAre(""));
  EXPECT_THAT(after, ElementsAre("", "b."));
}

TEST_F(AlbumLoads, AResetInsideADeliveryDropsTheOtherCallers) {
  Lines second;
  context->holding = true;
  run([&] {
    albums().fetchShareAlbumList([](const auto&, bool finished, int) {
      if (finished) albums().reset();
    });
  });
  run([&] { albums().fetchShareAlbumList(albumsInto(second)); });
  release(0);
  EXPECT_THAT(second, IsEmpty());
}

TEST_F(AlbumLoads, AFolderIsPagedDownAndLaterCaughtUp) {
  context->logging = true;
  EXPECT_THAT(listFolder({{"ab", "1", false}, {"c", "2"}}), ElementsAre("", "ab", "abc."));
  EXPECT_THAT(asked, ElementsAre("down ", "down 1"));
  EXPECT_THAT(context->log,
              Contains("xpCloudShareAlbumBiz::fetchFileListFromNetwork - dirkey:72,upward:0,"
                       "finished:0,local_version:1"));
  restart();
  EXPECT_THAT(listFolder({{"cA", "3"}, {"d", "4"}}), ElementsAre("abc", "cb", "cbd."));
  EXPECT_THAT(asked, ElementsAre("up 2", "down 3"));
  EXPECT_THAT(listFolder({}), ElementsAre("bcd", "bcd."));
  EXPECT_THAT(asked, ElementsAre("up 4", "down 4"));
}

TEST_F(AlbumLoads, AFolderIsLoadedAnewWhenTheServiceDoesNotKnowItsVersion) {
  listFolder({{"abc", "9"}});
  EXPECT_THAT(listFolder({{.code = kVersionLost}, {"a", "4", false}, {"d", "5"}}),
              ElementsAre("abc", "a", "ad", "ad."));
  EXPECT_THAT(asked, ElementsAre("up 9", "down ", "down 4"));
  restart();
  EXPECT_THAT(listFolder({}), ElementsAre("ad", "ad."));
}

TEST_F(AlbumLoads, AFolderEndsWhoseLastPageHasNoVersion) {
  for (const std::string last : {"b", ""}) {
    SCOPED_TRACE(last);
    restart();
    const Lines lines =
        listFolder({{"a", "1", false}, {last, ""}, {"a", "1", false}, {last, ""}, {"x", "2"}});
    EXPECT_EQ(lines.back(), "a" + last + ".");
  }
}

TEST_F(AlbumLoads, AFailingCacheLosesNoFiles) {
  listFolder({{"a", "1"}});
  tamperWithCache(
      "CREATE TRIGGER full BEFORE INSERT ON table_file WHEN new.key = CAST('b' AS BLOB) "
      "BEGIN SELECT raise(ABORT, 'disk full'); END");
  listFolder({{"b", "2", false}, {"c", "3"}});
  listFolder({});
  EXPECT_EQ(asked.front(), "up 1");

  tamperWithCache("DROP TABLE table_file");
  EXPECT_THAT(listFolder({{"abc", "3"}}), ElementsAre("abc", "abc."));
  EXPECT_THAT(asked, ElementsAre("down "));
}

TEST_F(AlbumLoads, ALateSingleFileDoesNotComeBackIntoItsFolder) {
  bool isThere = true;
  context->on<ShareDirFileMsgReq, ShareDirFileMsgRsp>(245223, [&](auto&, auto& response) {
    response.mutable_file()->set_file_id("a");
    response.mutable_file()->set_parent_dirkey("r");
    return isThere ? 0 : 1020;
  });
  context->revision = 1;
  listFolder({{"ab", "1"}});
  context->holding = true;
  run([] { albums().fetchShareAlbumFile({"a"}, {"r"}, {}, [](auto&&...) {}); });
  context->holding = false;
  context->revision = 2;
  listFolder({{"A", "2"}});
  isThere = false;
  release(0);
  EXPECT_THAT(listFolder({}), ElementsAre("b", "b."));
}

TEST_F(AlbumLoads, AnAlbumThatTheUserHasLeftDoesNotComeBack) {
  Lines heard;
  const auto list = [&] {
    heard.clear();
    run([&] { albums().fetchShareAlbumList(albumsInto(heard)); });
  };
  const auto leave = [&](uint64_t member) {
    run([&] { albums().leaveShareAlbum({"a"}, member, [](int) {}); });
  };
  list();
  leave(2);  // the owner removes somebody else
  restart();
  list();
  EXPECT_THAT(heard, ElementsAre("a", "a."));
  leave(0);
  context->holding = true;
  list();
  EXPECT_THAT(heard, ElementsAre("")) << "no response comes";
  context->holding = false;
  release(0);

  context->holding = true;
  context->revision = 1;
  list();
  context->holding = false;
  context->revision = 2;
  albumKey.clear();
  leave(0);
  release(0);
  EXPECT_THAT(heard, ElementsAre("a", ".")) << "the response comes too late";
}

TEST_F(AlbumLoads, RefreshingAndScrollingTheFeedAtOnce) {
  Lines first;
  Lines refreshed;
  Lines scrolled;
  loadFeed(xpZelvarDataLoadType::newest, {"ab", "1"}, first);
  context->holding = true;
  loadFeed(xpZelvarDataLoadType::newest, {"", "1"}, refreshed);
  loadFeed(xpZelvarDataLoadType::older, {"bc", "2"}, scrolled);
  release(1);
  release(0);
  EXPECT_THAT(first, ElementsAre("ab."));
  EXPECT_THAT(scrolled, ElementsAre("abc."));
  EXPECT_THAT(refreshed, ElementsAre("ab", "ab."));

  context->holding = false;
  Lines later;
  loadFeed(xpZelvarDataLoadType::older, {"d", "3"}, later);
  EXPECT_EQ(asked.back(), "down 2");
  loadFeed(xpZelvarDataLoadType::newest, {"x", "4"}, later);
  loadFeed(xpZelvarDataLoadType::newest, {"", "4"}, later);
  EXPECT_THAT(later, ElementsAre("d.", "abcd", "x.", "x", "x."));
}

TEST_F(AlbumLoads, AFirstPageOfTheFeedDropsEntriesThatWereLoadedAlone) {
  context->on<ShareDirFeedMsgReq, ShareDirFeedMsgRsp>(245241, [](auto&, auto& response) {
    response.mutable_feed()->set_feed_id("x");
    return 0;
  });
  run([] { albums().fetchShareAlbumFeed("x", [](auto&&...) {}); });
  Lines lines;
  loadFeed(xpZelvarDataLoadType::older, {"a", "1"}, lines);
  loadFeed(xpZelvarDataLoadType::newest, {"", "1"}, lines);
  EXPECT_THAT(lines, ElementsAre("a.", "a", "a."));
}

TEST_F(AlbumLoads, CommentsAreAskedOnlyForWhatIsCached) {
  const Said said;
  const auto ask = [&] {
    run([&] { albums().fetchShareAlbumFileComment({"a"}, {"r"}, {}, said); });
  };
  ask();
  EXPECT_THAT(context->sent, IsEmpty());
  listFolder({{"a", "1"}});
  ask();
  EXPECT_THAT(said.lines(), ElementsAre("none false -3", "[] false 0"));
  const auto request = ScriptedContext::bodyOf<ShareDirFileMsgReq>(context->sent.back(), 245223);
  EXPECT_EQ(fieldsOf(request.SerializeAsString()), "1:'a' 2:'r' 4:1 5:x08001200");
}

}  // namespace
}  // namespace cloud::testing
