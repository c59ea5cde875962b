#include "sdk/cloud/facade/tests/RequestTable.h"
#include "service/account/CloudCaller.h"

namespace {

using facade::testing::shown;
using SDK = ZelvarSDK;

/// Ada has a picture, a video, a text, an archive, and a folder with a folder in it.
class DiskRequests : public RequestTable {
 protected:
  void SetUp() override {
    run([this] {
      service::CloudCaller caller(*cloud, ada);
      zelvar::FileExtInfo media;
      media.set_taken_time(1'500'000'000'123);
      root = QByteArray::fromStdString(caller.root());
      caller.addFile(caller.root(), "lake.jpg", "pixels", media);
      caller.addFile(caller.root(), "clip.mp4", "frames!");
      caller.addFile(caller.root(), "plan.txt", "words");
      caller.addFile(caller.root(), "pack.zip", "packed");
      caller.makeFolder(caller.makeFolder(caller.root(), "旅行"), "2024");
      cloud->setUnpack([](const std::string&) {
        return service::Unpacked{.files = {{"inside.txt", base::sha1("words"), 5}}};
      });
    });
    const auto listing = last(&SDK::fetchDirFileList, root);
    trips = std::get<ZelvarDirList>(listing).at(0);
    for (const ZelvarFilePtr& file : std::get<ZelvarFileList>(listing)) files[file->name()] = file;
    lake = files.value("lake.jpg");
    plan = files.value("plan.txt");
  }

  template <class Model>
  static std::shared_ptr<Model> renamed(const std::shared_ptr<Model>& model, const QString& name) {
    const auto copy = copyOf(*model);
    copy->setName(name);
    return copy;
  }

  ZelvarFilePtr newFile(const QString& name, const std::string& content) const {
    const auto file = std::make_shared<ZelvarFile>();
    file->setName(name);
    file->setPdirkey(root);
    file->setSize(content.size());
    file->setSha(QByteArray::fromStdString(base::sha1(content)));
    return file;
  }

  /// What the block gets, and then some fields of the model in it.
  template <class Method, class... Arguments>
  QString askFor(const QStringList& fields, Method method, const Arguments&... arguments) {
    const auto call = last(method, arguments...);
    QString text = textsOf(QList{call}).first();
    for (const QString& field : std::get<0>(call) ? fields : QStringList()) {
      text += ' ' + shown(std::get<0>(call)->value(field));
    }
    return text;
  }

  QByteArray root;
  ZelvarDirPtr trips;
  QMap<QString, ZelvarFilePtr> files;
  ZelvarFilePtr lake;
  ZelvarFilePtr plan;
  const ZelvarDirList noDirs;
  const ZelvarFileList noFiles;
};

TEST_F(DiskRequests, ChangeAndListTheTreeButForNoStranger) {
  const ZelvarFileList justLake{lake};
  const ZelvarFileList justPlan{plan};
  const auto listTrips = [&] { return ask(&SDK::fetchDirFileList, trips->dirkey()); };
  check({
      {"fetchDirFileList", listTrips, "[2024] [] yes network ok", "[] [] yes network E190013"},
      {"fetchDirFileListRecursively", [&] { return ask(&SDK::fetchDirFileListRecursively, root); },
       "*B [*] [*] yes network ok", "*B [] [] yes network ok"},
      {"createDir", [&] { return ask(&SDK::createDir, root, QString("新")); }, "新 ok",
       "- E190013"},
      {"createDir, name taken", [&] { return ask(&SDK::createDir, root, QString("旅行")); },
       "- E1051", "- E190013"},
      {"modifyDir", [&] { return ask(&SDK::modifyDir, trips, renamed(trips, "Trips")); }, "ok",
       "E190013"},
      {"modifyFile", [&] { return ask(&SDK::modifyFile, plan, renamed(plan, "idea.txt")); }, "ok",
       "E190013"},
      {"fetchFileInfo", [&] { return ask(&SDK::fetchFileInfo, justPlan); }, "[idea.txt] ok",
       "[] E190013"},
      {"moveDir",
       [&] {
         return ask(&SDK::moveDir, noDirs, ZelvarFileList{files["clip.mp4"]}, root,
                    trips->dirkey());
       },
       "ok", "E190013"},
      {"moved", listTrips, "[2024] [clip.mp4] yes network ok", "* E190013"},
      {"starFile",
       [&] {
         lake->setIsStared(false);
         const QString outcome = ask(&SDK::starFile, justLake, true);
         return outcome + ' ' + shown(lake->isStared());
       },
       "ok yes", "E190013 no"},
      {"fetchStarInfo",
       [&] {
         const auto [found, error] = last(&SDK::fetchStarInfo, justLake);
         return error ? shown(error) : shown(found.at(0)->isStared());
       },
       "yes", "E190013"},
      {"fetchStarFileList", [&] { return ask(&SDK::fetchStarFileList); },
       "[lake.jpg] no yes network ok", "[] yes yes network E190013"},
      {"fetchFileList", [&] { return ask(&SDK::fetchFileList, true, 1); },
       "[idea.txt] no yes network ok", "[] yes yes network E190013"},
      {"fetchFileListRecursively", [&] { return ask(&SDK::fetchFileListRecursively, 4); },
       "[clip.mp4] no yes network ok", "[] yes yes network E190013"},
      {"fetchPicVideoInfo", [&] { return ask(&SDK::fetchPicVideoInfo); },
       "[0+7,1500000000+6] yes ok", "[] no E190013"},
      {"fetchEXIFInfo", [&] { return ask(&SDK::fetchEXIFInfo, justLake); }, "[lake.jpg] ok",
       "[] E190013"},
      {"renamed", [&] { return ask(&SDK::fetchDirFileList, root); },
       "[*Trips*] [*idea.txt*] yes network ok", "* E190013"},
      {"searchFromDB", [&] { return ask(&SDK::searchFromDB, QString("ip"), 9u, 9u, 9u); },
       "[Trips,*ip*,*ip*] ok", "[] ok"},
      {"searchFromDB, each kind to its limit",
       [&] { return ask(&SDK::searchFromDB, QString("ip"), 9u, 0u, 9u); }, "[Trips] ok", "[] ok"},
      {"deleteDir", [&] { return ask(&SDK::deleteDir, ZelvarDirList{trips}, justPlan); }, "ok",
       "E190013"},
      {"fetchRecycleList", [&] { return ask(&SDK::fetchRecycleList, 0u, 20u, false); },
       "[idea.txt] [Trips] yes ok", "[] [] no E190013"},
      {"fetchRecycleNum", [&] { return ask(&SDK::fetchRecycleNum); }, "0 0 2 0 ok",
       "0 0 0 0 E190013"},
      {"clearRecycleFile", [&] { return ask(&SDK::clearRecycleFile, justPlan, noDirs); },
       "{*=ZelvarSDK:0} {} ok", "{} {} E190013"},
      {"restoreRecycleFile, one item gone",
       [&] { return ask(&SDK::restoreRecycleFile, justPlan, ZelvarDirList{trips}); },
       "{*=ZelvarSDK:1020} {*B=ZelvarSDK:0} ok", "{} {} E190013"},
      {"fetchFileInfo, gone", [&] { return ask(&SDK::fetchFileInfo, justPlan); }, "[] ok",
       "[] E190013"},
  });
}

TEST_F(DiskRequests, OpenTransfersLinksAndArchivesButForNoStranger) {
  const QStringList server{"file_exist",    "check_key", "server_ip", "server_port",
                           "channel_count", "type",      "backupPath"};
  void (SDK::*const download)(const ZelvarFilePtr&, SDK::Block<ZelvarFilePtr>) =
      &SDK::checkDownloadFile;
  const QByteArray outside("a\0b", 3);
  QString shareKey;
  check({
      {"checkUploadFile",
       [&] { return askFor(server, &SDK::checkUploadFile, newFile("new.pdf", "new")); },
       "new.pdf ok false *B 127.0.0.1 80 3 1 ", "new.pdf E190013 false   0 0 0 "},
      {"checkUploadFile, known content",
       [&] { return askFor({"file_exist"}, &SDK::checkUploadFile, newFile("b.txt", "words")); },
       "b.txt ok true", "b.txt E190013 false"},
      {"checkBackupFile",
       [&] { return askFor(server, &SDK::checkBackupFile, newFile("IMG.jpg", "dots"), true); },
       "IMG.jpg ok false *B 127.0.0.1 80 3 2 Zelvar/照片备份/ZelvarSDK_DeviceName",
       "IMG.jpg E190013 false   0 0 0 "},
      {"checkDownloadFile",
       [&] {
         return askFor({"downloadUrl", "videoUrl"}, download, files["clip.mp4"]);
       },
       "clip.mp4 ok http://* http://*", "- E190013"},
      {"checkPreviewFile", [&] { return ask(&SDK::checkPreviewFile, plan); },
       "{cookie=*,dns=127.0.0.1,ip=127.0.0.1,key=*B,port=80,sha=20B} ok", "{} E190013"},
      {"checkShareDir",
       [&] {
         const auto [link, error] = last(&SDK::checkShareDir, noDirs, ZelvarFileList{plan});
         if (!error) shareKey = link.section('/', -1);
         return shown(link) + ' ' + shown(error);
       },
       "http://*/share/* ok", "- E190013"},
      {"checkDownloadShareFile", [&] { return ask(&SDK::checkDownloadShareFile, plan, shareKey); },
       "http://* ok", "- E190013"},
      {"saveShareData", [&] { return ask(&SDK::saveShareData, shareKey, trips->dirkey()); }, "ok",
       "E190013"},
      {"copyToOtherCloud", [&] { return ask(&SDK::copyToOtherCloud, lake, 7u, ada, outside); },
       "ok", "E190013"},
      {"copyFromOtherCloud",
       [&] { return ask(&SDK::copyFromOtherCloud, 7u, ada, outside, lake, trips->dirkey()); }, "ok",
       "E190013"},
      {"copyFromOtherCloud, key cut at its zero",
       [&] { return ask(&SDK::copyFromOtherCloud, 7u, ada, outside.left(1), lake, root); }, "E1020",
       "E190013"},
      {"both arrived", [&] { return ask(&SDK::fetchDirFileList, trips->dirkey()); },
       "[2024] [lake.jpg,plan.txt] yes network ok", "* E190013"},
      {"decompressFile", [&] { return ask(&SDK::decompressFile, files["pack.zip"], trips); }, "ok",
       "E190013"},
      {"queryDecompress", [&] { return ask(&SDK::queryDecompress, files["pack.zip"]); },
       "*B 0 0 0 2 ok", "- 0 0 0 0 E190013"},
      {"fetchNewOfficeFileInfo",
       [&] { return ask(&SDK::fetchNewOfficeFileInfo, plan, QString("app")); }, "plan.txt yes 0 ok",
       "- no 0 E190013"},
  });
}

TEST_F(DiskRequests, FindPlacesAndTagsButForNoStranger) {
  const auto tower = std::make_shared<ZelvarPOI>();
  tower->setPoi_id("p9");
  const auto shore = std::make_shared<ZelvarGPS>();
  shore->setLongitude(120.14);
  shore->setLatitude(30.25);
  check({
      {"fetchPOI", [&] { return ask(&SDK::fetchPOI, ZelvarGPSList{shore}); }, "[杭州] ok",
       "[] E190013"},
      {"fetchNearbyPOI", [&] { return ask(&SDK::fetchNearbyPOI, shore); }, "[杭州] ok",
       "[] E190013"},
      {"searchPOI", [&] { return ask(&SDK::searchPOI, QString("北京")); }, "[北京] ok",
       "[] E190013"},
      {"modifyPOI", [&] { return ask(&SDK::modifyPOI, tower, ZelvarFileList{lake}); }, "ok",
       "E190013"},
      {"fetchTagList", [&] { return ask(&SDK::fetchTagList); }, "[巴黎] 1 ok", "[] 0 E190013"},
      {"searchImageByFeature", [&] { return ask(&SDK::searchImageByFeature, QString("巴黎"), 0); },
       "[lake.jpg] yes 1 ok", "[] no 0 E190013"},
  });
}

TEST_F(DiskRequests, ServeTheAccountButNoStranger) {
  const QByteArray first("one\0digest", 10);
  const QByteArray second("one\0other", 9);
  const auto clip = std::make_shared<ZelvarClipBoardMsg>();
  clip->setDesc("from my phone");
  check({
      {"fetchUserInfo",
       [&] {
         return askFor({"uin", "used_space", "maxBatchFileMoveNumber"}, &SDK::fetchUserInfo);
       },
       "Ada network ok 1 24 100", "- network E190013"},
      {"fetchCloudConfig",
       [&] {
         return askFor({"zvShareToKXFlag", "zvShareToTovraFlag"}, &SDK::fetchCloudConfig);
       },
       "* ok true false", "- E190013"},
      {"fetchUserConfig",
       [&] { return askFor({"uploadedFlowSizeToday"}, &SDK::fetchUserConfig, SDK::dailyTraffic); },
       "* ok 24", "- E190013"},
      {"setCloudStorage",
       [&] {
         return ask(&SDK::setCloudStorage, SDK::Texts{{"键", "值"}});
       },
       "{键=值} ok", "{} E190013"},
      {"fetchCloudStorage",
       [&] {
         return ask(&SDK::fetchCloudStorage, QStringList{"键", "x"});
       },
       "{键=值} ok", "{} E190013"},
      {"addPassword", [&] { return ask(&SDK::addPassword, first); }, "32B ok", "- E190013"},
      {"queryPassword", [&] { return ask(&SDK::queryPassword); }, "yes ok", "no E190013"},
      {"modifyPassword", [&] { return ask(&SDK::modifyPassword, first, second); }, "32B ok",
       "- E190013"},
      {"verifyPassword, the old one",
       [&] { return ask(&SDK::verifyPassword, first, QByteArray()); }, "- E1913", "- E190013"},
      {"verifyPassword", [&] { return ask(&SDK::verifyPassword, second, QByteArray()); }, "32B ok",
       "- E190013"},
      {"deletePassword", [&] { return ask(&SDK::deletePassword, second, false); }, "ok", "E190013"},
      {"addClipBoard", [&] { return ask(&SDK::addClipBoard, clip); }, "1 ok", "0 E190013"},
      {"fetchClipBoard", [&] { return ask(&SDK::fetchClipBoard, 0); }, "[from my phone] 1 ok",
       "[] 0 E190013"},
      {"fetchActivity", [&] { return ask(&SDK::fetchActivity); }, "ZelvarActivity Zelvar ok",
       "- - E190013"},
      {"fetchActivityRedDot", [&] { return ask(&SDK::fetchActivityRedDot); }, "yes ok",
       "no E190013"},
      {"setActivityRedDot", [&] { return ask(&SDK::setActivityRedDot); }, "ok", "E190013"},
      {"userFeedBack", [&] { return ask(&SDK::userFeedBack, QString("好")); }, "感谢您的反馈 ok",
       "- E190013"},
      {"fetchOfficeAuthCode", [&] { return ask(&SDK::fetchOfficeAuthCode, QString("x")); },
       "*-*-* ok", "- E190013"},
      {"fetchGxLoginTicketWithOpenID",
       [&] { return ask(&SDK::fetchGxLoginTicketWithOpenID, QString("id"), ada); }, "32B 1 ok",
       "- 0 E190013"},
      {"checkUpdate",
       [&] { return askFor({"showDialog"}, &SDK::checkUpdate, false, false, QString("12.4")); },
       "ZelvarUpdateInfo ok false", "- E190013"},
      {"statisticsReport",
       [&] {
         return ask(&SDK::statisticsReport,
                    ZelvarModelList{std::make_shared<ZelvarReport40Item>()});
       },
       "ok", "E190013"},
      {"fetchGroupInfo", [&] { return askFor({"groupId"}, &SDK::fetchGroupInfo, 5); },
       "ZelvarOrganization network ok 5", "- network E190013"},
  });
}

TEST_F(DiskRequests, WithoutABlockTheRequestIsMadeAndNoModelChanges) {
  withoutBlocks = true;
  EXPECT_EQ(ask(&SDK::starFile, ZelvarFileList{lake}, true), "silent");
  const ZelvarFilePtr upload = newFile("copy.txt", "words");
  EXPECT_EQ(ask(&SDK::checkUploadFile, upload), "silent");
  EXPECT_EQ(ask(&SDK::fetchFileListRecursively, 1), "silent");
  EXPECT_FALSE(lake->isStared());
  EXPECT_TRUE(upload->fid().isNull());

  withoutBlocks = false;
  EXPECT_EQ(ask(&SDK::fetchStarFileList), "[lake.jpg] no yes network ok");
  EXPECT_EQ(textsOf(*calls(&SDK::fetchFileList, true, 1)).first(),
            "[plan.txt,copy.txt] yes no memory ok");
}

/// A screen that comes back to a folder of 100,000 files need not get 100,000 new models.
TEST_F(DiskRequests, AFolderHasTheSameModelsUntilItChanges) {
  const auto listed = [this] { return std::get<1>(last(&SDK::fetchDirFileList, root)); };
  const ZelvarFileList before = listed();
  EXPECT_EQ(listed(), before);
  last(&SDK::modifyFile, plan, renamed(plan, "new.txt"));
  const ZelvarFileList after = listed();
  EXPECT_NE(after, before);
  EXPECT_EQ(std::ranges::count(after, "new.txt", &ZelvarFile::name), 1);
}

TEST_F(DiskRequests, ALookUpInsideABlockOfTheCacheDoesNotWaitForItself) {
  const QByteArray year = std::get<0>(last(&SDK::fetchDirFileList, trips->dirkey()))[0]->dirkey();
  signIn(ada);
  QString path;
  run([&] {
    const auto sdk = base::shared<SDK>();
    sdk->fetchDirFileList(root, [&, sdk](auto, auto, bool, ZelvarDataFrom source, auto) {
      if (source == ZelvarDataFrom::database) path = shown(sdk->getDirFullParent(year));
    });
    EXPECT_FALSE(sdk->getDir({}));
    EXPECT_EQ(shown(sdk->getDirFullParent("unknown")), "[]");
  });
  EXPECT_EQ(path, "[旅行,2024]");
}

}  // namespace
