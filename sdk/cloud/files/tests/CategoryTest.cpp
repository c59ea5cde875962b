#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <set>

#include "base/Process.h"
#include "sdk/cloud/files/xpCloudDirBiz.h"
#include "sdk/cloud/files/xpCloudDownloadBiz.h"
#include "sdk/cloud/files/xpCloudFileBiz.h"
#include "sdk/cloud/net/testing/ScriptedPhone.h"
#include "sdk/cloud/protocol/directory.pb.h"
#include "sdk/cloud/protocol/library.pb.h"
#include "sdk/cloud/protocol/transfer.pb.h"

namespace cloud::testing {
namespace {

using ::testing::ElementsAre;
using CategoryRequest = zelvar::LibInfoListGetMsgReq;
using CategoryResponse = zelvar::LibInfoListGetMsgRsp;

class Category : public ::testing::Test, public ScriptedPhone {
 protected:
  struct Page {
    int files = 0;  // as many new ones
    std::string version;
    bool finished = false;
    std::vector<std::string> gone = {};
    int code = 0;
  };
  void serve(std::vector<Page> pages) {
    context->sent.clear();
    context->on<CategoryRequest, CategoryResponse>(
        26113, [this, pages, next = size_t{0}](const CategoryRequest&,
                                               CategoryResponse& response) mutable {
          const Page& page = pages[std::min(next++, pages.size() - 1)];
          for (int i = 0; i < page.files; ++i) {
            zelvar::FileItem& file = *response.add_files();
            file.set_file_id("f" + std::to_string(++made));
            file.set_file_name(made % 2 ? "photo.jpg" : "film.mp4");
            file.set_modify_time(made);
          }
          for (const std::string& id : page.gone) {
            response.add_files()->set_file_id(id);
            response.mutable_files(response.files_size() - 1)->set_change_status(1);
          }
          response.set_server_version(page.version);
          response.set_finish_flag(page.finished ? 1 : 0);
          return page.code;
        });
  }
  std::vector<std::string> asked() const {
    std::vector<std::string> all;
    for (const auto& sent : context->sent) {
      const auto request = ScriptedContext::bodyOf<CategoryRequest>(sent, 26113);
      all.push_back(std::to_string(request.load_type()) + " " + request.local_version());
    }
    return all;
  }

  /// Each call as "source +added -removed more end".
  std::vector<std::string> told(
      const std::function<void(const CategoryBlock&, const KeepBlock&)>& fetch) {
    std::vector<std::string> heard;
    std::set<std::string> gone;
    const auto block = [&](const FileList& added, const FileList& removed, bool more, bool finished,
                           xpZelvarDataFrom source, int code) {
      std::string line = source == xpZelvarDataFrom::database ? "cache" : "service";
      if (added) line += " +" + std::to_string(added->size());
      for (const auto& file : removed ? *removed : std::vector<FilePtr>()) {
        gone.insert(file->file_id());
      }
      if (removed) line += " -" + std::to_string(gone.size());
      if (code != 0) line += " error " + std::to_string(code);
      heard.push_back(line + (more ? " more" : "") + (finished ? " end" : ""));
      for (const auto& file : added ? *added : std::vector<FilePtr>()) kept.insert(file->file_id());
      for (const std::string& id : std::exchange(gone, {})) kept.erase(id);
    };
    const auto keep = [&](const std::vector<std::string>& ids) {
      const std::set<std::string> left(ids.begin(), ids.end());
      std::ranges::set_difference(kept, left, std::inserter(gone, gone.end()));
    };
    run([&] { fetch(block, keep); });
    return heard;
  }
  std::vector<std::string> page(bool refresh, uint32_t held) {
    return told([&](const CategoryBlock& block, const KeepBlock& keep) {
      base::shared<xpCloudFileBiz>()->fetchFileList(24, refresh, {held, held}, block, keep);
    });
  }
  std::vector<std::string> whole(uint32_t held = 0) {
    return told([&](const CategoryBlock& block, const KeepBlock& keep) {
      base::shared<xpCloudFileBiz>()->fetchFileListRecursively(24, held, block, keep);
    });
  }

  int made = 0;
  std::set<std::string> kept;  // by a caller that goes on with what it was given
};

TEST_F(Category, AsksForAPageOnlyWhenTheCacheHasNone) {
  serve({{320, "v1"}});
  EXPECT_THAT(page(true, 0), ElementsAre("service +320 -0 more end"));
  EXPECT_THAT(asked(), ElementsAre("1 "));

  serve({{5, "v2", true}});
  EXPECT_THAT(page(false, 0), ElementsAre("cache +100 more end"));
  EXPECT_THAT(asked(), ElementsAre());
  EXPECT_THAT(page(false, 250), ElementsAre("cache +70", "service +5 -0 end"));
  EXPECT_THAT(asked(), ElementsAre("1 v1"));

  // A refresh shows the first page, then follows the changes to their end.
  serve({{2, "v3", false, {"f1"}}, {1, "v4", true}});
  EXPECT_THAT(page(true, 250),
              ElementsAre("cache +100 more", "service +2 -1 more", "service +1 -0 more end"));
  EXPECT_THAT(asked(), ElementsAre("0 v2", "0 v3"));
}

TEST_F(Category, LoadsTheWholeInBatchesAndGoesOnWhereItWasCutOff) {
  serve({{1000, "v1"}, {100, "v2"}, {0, "", false, {}, 1013}});
  EXPECT_THAT(whole(), ElementsAre("service +1000 -0 more", "service +100 -0 more",
                                   "service error 1013 end"));
  // First what is new, then the rest of the first load.
  serve({{1, "v3", true}, {50, "v4"}, {2, "v5", true}});
  EXPECT_THAT(whole(), ElementsAre("cache +100 more", "cache +1000 more", "service +1 -0 more",
                                   "service +50 -0 more", "service +2 -0 end"));
  EXPECT_THAT(asked(), ElementsAre("0 v2", "1 v3", "1 v4"));
  // Complete: only the news.
  serve({{0, "v6", true, {"f1", "f2"}}});
  EXPECT_THAT(whole(1100), ElementsAre("cache +53 more", "service +0 -2 end"));
  EXPECT_THAT(asked(), ElementsAre("0 v5"));
  EXPECT_THAT(whole(1100), ElementsAre("cache +51 more", "service +0 -2 end"));
}

TEST_F(Category, LoadsTheWholeHoweverLargeItIs) {
  serve({{102'000, "v1", true}});
  whole();
  serve({{0, "v1", true}});
  EXPECT_THAT(whole(), ElementsAre("cache +100 more", "cache +1000 more", "cache +10000 more",
                                   "cache +90900 more", "service +0 -0 end"));
}

TEST_F(Category, TellsAtItsFirstEndWhatIsGone) {
  // A folder showed a picture that another device has deleted since.
  context->on<zelvar::DiskDirFileInfoListMsgReq, zelvar::DiskDirFileInfoListMsgRsp>(
      2222, [](const auto&, auto& response) {
        response.add_files()->set_file_id("old");
        response.mutable_files(0)->set_file_name("old.jpg");
        response.set_server_version("v");
        response.set_finish_flag(true);
        return 0;
      });
  run([&] { base::shared<xpCloudDirBiz>()->fetchDirFileList({"folder"}, [](auto&&...) {}); });
  serve({{3, "v1"}, {2, "v2", true}});
  EXPECT_THAT(whole(), ElementsAre("cache +1 more", "service +3 -0 more", "service +2 -1 end"));
  serve({{0, "v2", true}});
  EXPECT_THAT(whole(), ElementsAre("cache +5 more", "service +0 -0 end"));
}

TEST_F(Category, ALoadThatBeginsAnewGoesOnToTheEndWhereItShowsWhatIsGone) {
  serve({{5, "v9", true}});
  whole();
  // A service that was put back from a backup does not know the version.
  serve({{.code = kVersionLost}, {2, "v5"}, {1, "v6", true}});
  EXPECT_THAT(page(true, 5), ElementsAre("cache +5", "service +2 -0 more", "service +1 -5 end"));
  EXPECT_THAT(asked(), ElementsAre("0 v9", "1 ", "1 v5"));
}

TEST_F(Category, ALoadThatBeginsAnewGoesOnToTheEndAfterARestart) {
  serve({{5, "v9", true}});
  whole();
  serve({{.code = kVersionLost}, {2, "v5"}, {.code = 1013}});
  page(true, 5);
  restart();
  kept.clear();
  serve({{0, "v6", true}, {1, "v7", true}});
  EXPECT_THAT(page(true, 0), ElementsAre("cache +7", "service +0 -0 more", "service +1 -5 end"));
  EXPECT_THAT(asked(), ElementsAre("0 v5", "1 v6"));
}

TEST_F(Category, APartOfACacheThatBeginsAnewDoesNotStandForTheWhole) {
  serve({{5, "v1", true}});
  whole();
  std::filesystem::remove_all(context->getCachePath());
  serve({{2, "v1"}});
  EXPECT_THAT(page(true, 5), ElementsAre("service +2 -0 more end"));
}

TEST_F(Category, EndsAlsoWithAPageThatHasNoVersion) {
  serve({{3, "v1"}, {2, "", true}});
  EXPECT_THAT(whole(), ElementsAre("service +3 -0 more", "service +2 -0 end"));
  serve({{3, "v1"}, {0, "", true}});
  EXPECT_EQ(whole(5).back(), "service +0 -5 end");
}

TEST_F(Category, EndsWhenTheServiceLeadsNowhere) {
  context->on(26113, [](const auto&, int&) { return std::string(); });
  EXPECT_THAT(whole(), ElementsAre("service error -5 end"));
  EXPECT_EQ(context->sent.size(), 3u);
  context->uin = 0;
  EXPECT_THAT(page(true, 0), ElementsAre("cache error -2 end"));
}

TEST_F(Category, TellsTheTimesOfAllPicturesOnce) {
  using Times = zelvar::LibPicVideoInfoListGetMsgRsp;
  context->on<zelvar::LibPicVideoInfoListGetMsgReq, Times>(
      26114, [](const auto& request, Times& response) {
        const bool first = request.local_version().empty();
        response.add_items()->set_file_size(first ? 1 : 2);
        response.set_server_version(first ? "t1" : "t2");
        response.set_finish_flag(first ? 0 : 1);
        return 0;
      });
  std::vector<uint64_t> sizes;
  const auto fetch = [&] {
    run([&] {
      base::shared<xpCloudFileBiz>()->fetchPicVideoInfo([&](const auto& page, int code) {
        ASSERT_EQ(code, 0);
        sizes.push_back(page->items(0).file_size());
      });
    });
  };
  fetch();
  EXPECT_THAT(sizes, ElementsAre(1, 2));
  fetch();
  EXPECT_THAT(sizes, ElementsAre(1, 2, 2)) << "the second call goes on from the last version";
}

TEST_F(Category, TellsThatPicturesAreLostUntilTheirTimesAreAskedForAgain) {
  using Times = zelvar::LibPicVideoInfoListGetMsgRsp;
  std::vector<std::string> times;
  std::string lost;
  context->on<zelvar::LibPicVideoInfoListGetMsgReq, Times>(
      26114, [&](const auto& request, Times& response) {
        times.push_back(request.local_version());
        response.set_server_version("t");
        response.set_finish_flag(1);
        return request.local_version() == lost && !lost.empty() ? kVersionLost : 0;
      });
  const auto fetch = [&] {
    int result = 1;
    run([&] {
      base::shared<xpCloudFileBiz>()->fetchPicVideoInfo(
          [&](const auto&, int code) { result = code; });
    });
    return result;
  };
  serve({{3, "v9", true}});
  whole();
  EXPECT_EQ(fetch(), 0);
  // The service was put back from a backup and does not know the version.
  serve({{.code = kVersionLost}, {2, "v5", true}});
  EXPECT_THAT(whole(), ElementsAre("cache +3 more", "service +2 -3 end"));
  EXPECT_THAT(asked(), ElementsAre("0 v9", "1 "));
  EXPECT_EQ(fetch(), xpCloudFileBiz::kVersionLost);
  restart();
  EXPECT_EQ(fetch(), xpCloudFileBiz::kVersionLost);
  EXPECT_EQ(fetch(), 0);
  EXPECT_EQ(fetch(), 0);
  EXPECT_THAT(times, ElementsAre("", "", "t"));

  // The list of times may have been the only one that was asked for since the backup was made.
  lost = "t";
  times.clear();
  EXPECT_EQ(fetch(), xpCloudFileBiz::kVersionLost);
  restart();
  EXPECT_EQ(fetch(), xpCloudFileBiz::kVersionLost);
  EXPECT_EQ(fetch(), 0);
  EXPECT_THAT(times, ElementsAre("t", ""));
}

TEST_F(Category, EndsAQuestionForAnAddressThatNobodyAnswers) {
  int code = 0;
  int calls = 0;
  run([&] {
    base::shared<xpCloudDownloadBiz>()->checkDownloadFile(0, {}, [&](const auto&, int result) {
      code = result;
      ++calls;
    });
  });
  EXPECT_EQ(calls, 1);
  EXPECT_NE(code, 0);
}

}  // namespace
}  // namespace cloud::testing
