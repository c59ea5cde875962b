#include "sdk/cloud/facade/tests/RequestTable.h"
#include "service/account/AlbumCaller.h"

namespace {

using facade::testing::shown;
using SDK = ZelvarSDK;

/// Ada owns an album with a picture and a folder, and Ben is a member. The stranger has an account
/// here and knows every key: the refusals are those for somebody who is no member.
class AlbumRequests : public RequestTable {
 protected:
  void SetUp() override {
    run([this] {
      cloud->addUser(stranger, "Eve");
      service::AlbumCaller owner(*cloud, ada);
      const std::string dirkey = owner.makeAlbum("trip");
      owner.invite(dirkey);
      service::AlbumCaller(*cloud, ben).join(dirkey);
      owner.makeAlbum("day 1", dirkey);
      zelvar::FileItem picture = service::AlbumCaller::fileNamed("lake.jpg");
      picture.mutable_ext_info()->set_width(4);
      picture.mutable_ext_info()->set_height(3);
      owner.post(dirkey, picture, "morning");
      owner.addFile(owner.root(), "own.txt", "words");
      disk = QByteArray::fromStdString(owner.root());
    });
    album = std::get<0>(last(&SDK::fetchShareAlbumList)).at(0);
    key = album->dirkey();
    const auto listing = last(&SDK::fetchShareAlbumFileList, key, ada, key);
    lake = std::get<ZelvarFileList>(listing).at(0);
    day = std::get<ZelvarDirList>(listing).at(0);
  }

  /// For the many requests that end in the album's owner and root.
  template <class Method, class... Arguments>
  QString inAlbum(Method method, const Arguments&... arguments) {
    return ask(method, arguments..., ada, key);
  }
  QString list(const QByteArray& dirkey) { return inAlbum(&SDK::fetchShareAlbumFileList, dirkey); }

  template <class Model>
  static std::shared_ptr<Model> renamed(const std::shared_ptr<Model>& model, const QString& name) {
    const auto copy = copyOf(*model);
    copy->setName(name);
    return copy;
  }

  QByteArray disk;
  QByteArray key;
  ZelvarDirPtr album;
  ZelvarDirPtr day;
  ZelvarFilePtr lake;
  const ZelvarDirList noDirs;
  const ZelvarFileList noFiles;
};

TEST_F(AlbumRequests, InviteAndRemoveMembersButForNoStranger) {
  const auto members = [&] {
    const auto [found, finished, error] = last(&SDK::fetchShareAlbum, key, ada, key);
    if (!found) return shown(error);
    return shown(found) + ' ' + found->dir_desc() + ' ' + shown(found->userList());
  };
  ZelvarDirPtr second;
  const auto create = [&] {
    const auto [made, error] = last(&SDK::createShareAlbum, QString("new"), QString(), 1);
    if (!second) second = made;
    return shown(made) + ' ' + shown(error);
  };
  check({
      {"fetchShareAlbumRedDot", [&] { return ask(&SDK::fetchShareAlbumRedDot); }, "[] ok", "[] ok"},
      {"modifyShareAlbum",
       [&] { return ask(&SDK::modifyShareAlbum, key, QString(), QString("May")); }, "ok", "E1019"},
      {"fetchShareAlbum", members, "trip May [Ada,Ben]", "E1019"},
      {"inviteShareAlbum", [&] { return ask(&SDK::inviteShareAlbum, album, ada); },
       "zelvar://group_join?group_owner_uin=1&invite_nickname=Ada&dir_key=* ok", "- E1019"},
      {"kickoffShareAlbum", [&] { return ask(&SDK::kickoffShareAlbum, key, ben); }, "ok", "E1019"},
      {"removed", members, "trip May [Ada]", "E1019"},
      {"leaveShareAlbum, as the owner", [&] { return ask(&SDK::leaveShareAlbum, key); }, "E1030",
       "E1019"},
      {"createShareAlbum", create, "new ok", "new ok"},
      {"createShareAlbum, no name",
       [&] { return ask(&SDK::createShareAlbum, QString(""), QString(), 1); }, "- E1088",
       "- E1088"},
      {"joinShareAlbum, not invited", [&] { return ask(&SDK::joinShareAlbum, second->dirkey()); },
       "ok", "E1019"},
      {"fetchShareAlbumList", [&] { return ask(&SDK::fetchShareAlbumList); }, "[new,trip] yes ok",
       "[new] yes ok"},
  });

  EXPECT_EQ(ask(&SDK::joinShareAlbum, key), "ok");
  EXPECT_EQ(inAlbum(&SDK::deleteShareAlbum, album), "E1030");
  EXPECT_EQ(ask(&SDK::leaveShareAlbum, key), "ok");
  EXPECT_EQ(inAlbum(&SDK::deleteShareAlbum, album), "E1019");
  signIn(ada);
  EXPECT_EQ(ask(&SDK::fetchShareAlbumRedDot), "[trip] ok");
  EXPECT_EQ(inAlbum(&SDK::deleteShareAlbum, album), "ok");
  EXPECT_EQ(ask(&SDK::fetchShareAlbumList), "[new] yes ok");
  signIn(0);
  EXPECT_EQ(ask(&SDK::fetchShareAlbumList), "[] yes E-2");
  EXPECT_EQ(ask(&SDK::fetchShareAlbumRedDot), "[] E-2");
}

TEST_F(AlbumRequests, FillAndSortAnAlbumButForNoStranger) {
  EXPECT_TRUE(lake->isShare());
  EXPECT_EQ(shown(lake->uploader()), "Ada");
  const ZelvarFileList own = std::get<ZelvarFileList>(last(&SDK::fetchDirFileList, disk));
  const ZelvarFileList justLake{lake};
  const ZelvarDirList justDay{day};
  check({
      {"createShareAlbumDir",
       [&] { return inAlbum(&SDK::createShareAlbumDir, QString("x"), day->dirkey()); }, "x ok",
       "- E1019"},
      {"modifyShareAlbumDir",
       [&] { return inAlbum(&SDK::modifyShareAlbumDir, album, renamed(album, "tour")); }, "ok",
       "E1019"},
      {"renameShareDirDir",
       [&] { return inAlbum(&SDK::renameShareDirDir, day, renamed(day, "Monday")); }, "ok",
       "E1019"},
      {"renameShareDirFile",
       [&] { return inAlbum(&SDK::renameShareDirFile, lake, renamed(lake, "sea.jpg")); }, "ok",
       "E1020"},
      {"fetchShareAlbumFileList", [&] { return list(key); }, "[sea.jpg] [Monday] yes ok",
       "[] [] yes E1019"},
      {"fetchShareAlbumEXIFInfo",
       [&] { return inAlbum(&SDK::fetchShareAlbumEXIFInfo, lake->fid(), key); }, "[sea.jpg] ok",
       "[] E1020"},
      {"copyShareAlbumDirFileFromZelvar",
       [&] { return inAlbum(&SDK::copyShareAlbumDirFileFromZelvar, noDirs, own, disk, key); }, "ok",
       "E1019"},
      {"moveShareAlbumDir",
       [&] { return inAlbum(&SDK::moveShareAlbumDir, noDirs, justLake, key, day->dirkey()); }, "ok",
       "E1019"},
      {"moved", [&] { return list(day->dirkey()); }, "[sea.jpg] [x] yes ok", "[] [] yes E1019"},
      {"copyShareAlbumDirFileToZelvar",
       [&] { return inAlbum(&SDK::copyShareAlbumDirFileToZelvar, justDay, noFiles, key, disk); },
       "ok", "E1019"},
      {"copied", [&] { return ask(&SDK::fetchFileListRecursively, 2); }, "[sea.jpg] * ok",
       "[] * ok"},
      {"deleteShareAlbumDir",
       [&] { return inAlbum(&SDK::deleteShareAlbumDir, justDay, noFiles, key); }, "ok", "E1019"},
      {"deleted", [&] { return list(key); }, "[own.txt] [] yes ok", "[] [] yes E1019"},
  });
}

TEST_F(AlbumRequests, ALargeFolderComesInPagesAndIsCaughtUp) {
  const auto addAsBen = [&](int first, int count) {
    run([&] {
      service::AlbumCaller member(*cloud, ben);
      for (int i = first; i < first + count; ++i) {
        member.post(day->dirkey().toStdString(), member.fileNamed(std::to_string(i)), "batch");
      }
    });
  };
  const auto sizes = [&] {
    QList<qsizetype> counts;
    const auto deliveries = calls(&SDK::fetchShareAlbumFileList, day->dirkey(), ada, key);
    for (const auto& each : *deliveries) counts << std::get<ZelvarFileList>(each).size();
    return shown(counts);
  };
  addAsBen(0, 1200);
  EXPECT_EQ(sizes(), "[0,500,1000,1200]");
  addAsBen(1200, 3);
  EXPECT_EQ(sizes(), "[1200,1203,1203]");
}

TEST_F(AlbumRequests, BringAndFetchFilesButForNoStranger) {
  const auto upload = [&] {
    const auto file = std::make_shared<ZelvarFile>();
    file->setName("new.jpg");
    file->setPdirkey(key);
    file->setSha(QByteArray(20, 'x'));
    file->setSize(5);
    const QString text = inAlbum(&SDK::uploadShareAlbumFile, file, QString("b"), QString(), 1, 0);
    run([&] { cloud->finishUpload(file->check_key().toStdString()); });
    return text + ' ' + shown(file->check_key());
  };
  const auto download = [&] {
    const auto [file, error] = last(&SDK::downloadShareAlbumFile, lake, ada, key, 0);
    return file ? file->downloadUrl() + ' ' + file->cookieName() : shown(error);
  };
  check({
      {"uploadShareAlbumFile", upload, "new.jpg ok 20B", "new.jpg E1019 -"},
      {"uploaded", [&] { return list(key); }, "[new.jpg,lake.jpg] [day 1] yes ok", "* E1019"},
      {"downloadShareAlbumFile", download, "http://*name=lake.jpg zvticket", "E1020"},
      {"previewShareAlbumFile", [&] { return inAlbum(&SDK::previewShareAlbumFile, lake); },
       "{cookie=*,dns=*,ip=*,key=*,port=80,sha=20B} ok", "{} E1020"},
  });
}

TEST_F(AlbumRequests, CommentAndLikeButForNoStranger) {
  const QString id = lake->fid();
  const QString post = lake->feedID();
  signIn(ben);
  const QString question = std::get<QString>(last(&SDK::addShareAlbumFileComment, id, key, ada,
                                                  QString("where?"), QString(), ZelvarUserPtr()));
  signIn(ada);
  const ZelvarUserPtr author = album->userList().at(1);
  const auto file = [&] {
    const auto [found, flag, finished, error] = last(&SDK::fetchShareAlbumFile, id, key, ada, key);
    if (!found) return shown(error);
    return shown(found->likeList()) + shown(found->commentList()) +
           shown(found->commentList().last()->replyUser());
  };
  const auto entry = [&] {
    const auto [found, flag, finished, error] = last(&SDK::fetchShareAlbumFeed, post);
    if (!found) return shown(error);
    return shown(found->fileList()) + shown(found->likeList()) + shown(found->commentList());
  };
  const auto here = std::make_shared<ZelvarGPS>();
  here->setLongitude(120.14);
  here->setLatitude(30.25);
  check({
      {"addShareAlbumFileComment",
       [&] {
         return ask(&SDK::addShareAlbumFileComment, id, key, ada, QString("here"), question,
                    author);
       },
       "2 ok", "- E1020"},
      {"likeShareAlbumFile", [&] { return ask(&SDK::likeShareAlbumFile, id, key, ada, true); },
       "ok", "E1020"},
      {"fetchShareAlbumFile", file, "[Ada][where?,here]Ben", "E1020"},
      {"fetchShareAlbumMessageList", [&] { return ask(&SDK::fetchShareAlbumMessageList, true); },
       "[ShareAlbumMessage,ShareAlbumMessage] no yes ok", "[] no yes ok"},
      {"deleteShareAlbumFileComment",
       [&] { return ask(&SDK::deleteShareAlbumFileComment, id, key, ada, question); }, "ok",
       "E1020"},
      {"fetchShareAlbumFileComment",
       [&] { return inAlbum(&SDK::fetchShareAlbumFileComment, id, key); }, "[here] no ok",
       "[] no E-3"},
      {"fetchShareAlbumFeedList", [&] { return ask(&SDK::fetchShareAlbumFeedList, true); },
       "[morning] no yes ok", "[] no yes ok"},
      {"older entries", [&] { return ask(&SDK::fetchShareAlbumFeedList, false); }, "[] no yes ok",
       "[] no yes ok"},
      {"addShareAlbumFeedComment",
       [&] {
         return ask(&SDK::addShareAlbumFeedComment, post, QString("hi"), QString(),
                    ZelvarUserPtr());
       },
       "3 ok", "- E1020"},
      {"likeShareAlbumFeed", [&] { return ask(&SDK::likeShareAlbumFeed, post, true); }, "ok",
       "E1020"},
      {"fetchShareAlbumFeed", entry, "[lake.jpg][Ada][hi]", "E1020"},
      {"deleteShareAlbumFeedComment",
       [&] { return ask(&SDK::deleteShareAlbumFeedComment, post, QString("3")); }, "ok", "E1020"},
      {"fetchShareAlbumFeedComment", [&] { return ask(&SDK::fetchShareAlbumFeedComment, post); },
       "[] no ok", "[] no E-3"},
      {"fetchShareAlbumPOI", [&] { return ask(&SDK::fetchShareAlbumPOI, ZelvarGPSList{here}); },
       "[杭州] ok", "[杭州] ok"},
  });
}

}  // namespace
