#include "sdk/cloud/facade/tests/Scripted.h"
#include "sdk/cloud/protocol/directory.pb.h"
#include "sdk/cloud/protocol/library.pb.h"

namespace {

using facade::testing::shown;
using SDK = ZelvarSDK;

constexpr int pictures = 2;

class ListCache : public Scripted {
 protected:
  /// The next responses bring these changes: "id=name" adds or replaces, a bare id removes.
  void serve(const QStringList& changes, int code = 0) {
    using Page = zelvar::LibInfoListGetMsgRsp;
    service->on<zelvar::LibInfoListGetMsgReq, Page>(26113, [=, this](const auto&, Page& page) {
      for (const QString& change : changes) {
        zelvar::FileItem& file = *page.add_files();
        file.set_file_id(change.section('=', 0, 0).toStdString());
        file.set_file_name(change.section('=', 1).toStdString());
        file.set_file_type(pictures);
        file.set_parent_dirkey("folder");
        file.set_change_status(change.contains('=') ? 0 : 1);
      }
      page.set_server_version(std::to_string(service->sent.size()));
      page.set_finish_flag(1);
      return code;
    });
  }

  static QString namesOf(const ZelvarFileList& files) {
    QSet<QString> names;
    for (const ZelvarFilePtr& file : files) names << file->name();
    EXPECT_EQ(names.size(), files.size());
    return shown(names);
  }
};

TEST_F(ListCache, AnswersFromMemoryAtOnceAndThenWithTheMergedList) {
  serve({"1=a", "2=b", "3=c", "4=d"});
  const auto first = calls(&SDK::fetchFileListRecursively, pictures);
  EXPECT_FALSE(textsOf(*first).first().contains("memory"));

  serve({"1", "4=D", "5=e", "unknown"});
  const auto second = calls(&SDK::fetchFileList, true, pictures);
  EXPECT_EQ(textsOf(*second).first(), "[a,b,c,d] yes no memory ok");
  EXPECT_EQ(namesOf(std::get<0>(second->last())), "[D,b,c,e]");
  EXPECT_EQ(namesOf(std::get<0>(first->last())), "[a,b,c,d]") << "a list that was handed out";
}

TEST_F(ListCache, NoFileIsPassedOverWhenAnotherListTakesRowsOutOfTheCache) {
  constexpr int picturesAndVideos = 24;
  QStringList all;
  for (int number = 0; number < 150; ++number) all << QString("%1=%1").arg(number);
  for (const bool whole : {false, true}) {
    SCOPED_TRACE(whole ? "the whole category" : "page by page");
    serve(all);
    ask(&SDK::fetchFileListRecursively, pictures);
    ask(&SDK::fetchFileListRecursively, picturesAndVideos);
    run([] { base::shared<SDK>()->reset(); });
    const ZelvarFileList firstPage = std::get<0>(last(&SDK::fetchFileList, false, pictures));
    ASSERT_EQ(firstPage.size(), 100);
    serve({firstPage[0]->fid(), firstPage[1]->fid()});
    ask(&SDK::fetchFileListRecursively, picturesAndVideos);

    serve({});
    const auto rest = whole ? last(&SDK::fetchFileListRecursively, pictures)
                            : last(&SDK::fetchFileList, false, pictures);
    QSet<QString> missing;
    for (int number = 0; number < 150; ++number) missing << QString::number(number);
    for (const ZelvarFilePtr& file : firstPage + std::get<0>(rest)) missing.remove(file->fid());
    EXPECT_EQ(shown(missing), "[]");
  }
}

TEST_F(ListCache, EachListLosesWhatACloudHasLostThatWasPutBack) {
  using Request = zelvar::LibInfoListGetMsgReq;
  using Page = zelvar::LibInfoListGetMsgRsp;
  constexpr int picturesAndVideos = 24;
  serve({"1=a", "2=b"});
  ask(&SDK::fetchFileListRecursively, pictures);
  ask(&SDK::fetchFileListRecursively, picturesAndVideos);
  // It knows neither the versions nor the file that was added last.
  service->on<Request, Page>(26113, [](const Request& request, Page& page) {
    if (!request.local_version().empty()) return cloud::kVersionLost;
    page.set_finish_flag(1);
    page.add_files()->set_file_id("1");
    page.mutable_files(0)->set_file_name("a");
    page.mutable_files(0)->set_file_type(pictures);
    page.set_server_version("old");
    return 0;
  });
  EXPECT_EQ(ask(&SDK::fetchFileListRecursively, pictures), "[a] no yes network ok");
  EXPECT_EQ(ask(&SDK::fetchFileListRecursively, picturesAndVideos), "[a] no yes network ok");
}

TEST_F(ListCache, CallersOfAWholeCategoryShareOneRequestUntilItEnds) {
  for (const int code : {0, 1013}) {
    serve({"1=a"}, code);
    service->sent.clear();
    service->holding = true;
    const auto one = calls(&SDK::fetchFileListRecursively, pictures);
    const auto two = calls(&SDK::fetchFileListRecursively, pictures);
    EXPECT_EQ(service->sent.size(), 1u);
    release();
    const QString end = code == 0 ? "[a] no yes network ok" : "[] yes yes network E1013";
    EXPECT_EQ(textsOf(*one).last(), end);
    EXPECT_EQ(textsOf(*two).last(), end);
  }
  serve({});
  EXPECT_EQ(ask(&SDK::fetchFileListRecursively, pictures), "[a] no yes network ok");
}

TEST_F(ListCache, ADeletedFileLeavesItsCategoriesOnlyWhenTheServiceAgrees) {
  serve({"1=a", "2=b"});
  const ZelvarFileList gone{std::get<0>(last(&SDK::fetchFileListRecursively, pictures)).first()};
  serve({});
  for (const auto& [code, left] : {std::pair(1013, "[a,b]"), std::pair(0, "[b]")}) {
    service->on(2509, [code = code](const auto&, int& result) {
      result = code;
      return std::string();
    });
    ask(&SDK::deleteDir, ZelvarDirList(), gone);
    EXPECT_EQ(namesOf(std::get<0>(calls(&SDK::fetchFileList, false, pictures)->first())), left);
  }
}

TEST_F(ListCache, AReadOfTheCacheBringsNoFileBackThatIsDeletedMeanwhile) {
  QStringList all;
  for (int number = 0; number < 120; ++number) all << QString("%1=%1").arg(number);
  serve(all);
  ask(&SDK::fetchFileListRecursively, pictures);
  serve({}, 1013);  // nothing but the cache from now on
  service->on(2509, [](const auto&, int&) { return std::string(); });
  for (int round = 0; round < 50; ++round) {
    run([] { base::shared<SDK>()->reset(); });
    const ZelvarFilePtr file =
        std::get<0>(calls(&SDK::fetchFileList, false, pictures)->first()).first();
    run([&] {
      base::shared<SDK>()->reset();
      base::shared<SDK>()->fetchFileListRecursively(pictures, {});
      base::shared<SDK>()->deleteDir({}, {file}, {});
    });
    const auto held = std::get<0>(calls(&SDK::fetchFileList, false, pictures)->first());
    ASSERT_EQ(std::ranges::count(held, file->fid(), &ZelvarFile::fid), 0) << round;
  }
}

TEST_F(ListCache, ALateResponseNeverReachesTheNextUser) {
  serve({"1=private"});
  service->holding = true;
  calls(&SDK::fetchFileListRecursively, pictures);
  run([&] {
    base::shared<SDK>()->reset();
    ++service->uin;
  });
  serve({"2=mine"});
  const auto next = calls(&SDK::fetchFileListRecursively, pictures);
  release();
  EXPECT_EQ(textsOf(*next).last(), "[mine] no yes network ok");
  EXPECT_FALSE(textsOf(*next).join(' ').contains("private"));

  run([&] { ++service->uin; });  // without a reset in between
  serve({"3=theirs"});
  EXPECT_EQ(textsOf(*calls(&SDK::fetchFileListRecursively, pictures)),
            QStringList("[theirs] no yes network ok"));
}

TEST_F(ListCache, TheAncestorsOfAFolderBelowItsOwnChildEnd) {
  using Request = zelvar::DiskDirFileInfoListMsgReq;
  using Page = zelvar::DiskDirFileInfoListMsgRsp;
  service->on<Request, Page>(2222, [](const Request& request, Page& page) {
    const std::string child = request.dirkey() == "a" ? "b" : "a";
    zelvar::DirItem& dir = *page.add_dirs();
    dir.set_dirkey(child);
    dir.set_dir_name(child);
    page.set_server_version("1");
    page.set_finish_flag(1);
    return 0;
  });
  ask(&SDK::fetchDirFileList, QByteArray("a"));
  ask(&SDK::fetchDirFileList, QByteArray("b"));
  run([] { EXPECT_EQ(shown(base::shared<SDK>()->getDirFullParent("a")), "[b,a]"); });
}

}  // namespace
