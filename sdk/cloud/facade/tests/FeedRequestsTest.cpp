#include "sdk/cloud/facade/tests/RequestTable.h"
#include "service/account/CloudCaller.h"

namespace {

using facade::testing::shown;
using SDK = ZelvarSDK;

/// Ada has made a folder and then uploaded two pictures.
class FeedRequests : public RequestTable {
 protected:
  void SetUp() override {
    run([&] {
      service::CloudCaller caller(*cloud, ada);
      caller.makeFolder(caller.root(), "旅行");
      caller.addFile(caller.root(), "lake.jpg", "pixels");
      caller.addFile(caller.root(), "hill.jpg", "more pixels");
    });
    const ZelvarFileList pictures = std::get<0>(last(&SDK::fetchFileListRecursively, 2));
    for (const ZelvarFilePtr& file : pictures) {
      (file->name() == "lake.jpg" ? lake : hill) = file;
    }
  }

  ZelvarFilePtr lake;
  ZelvarFilePtr hill;
};

TEST_F(FeedRequests, ShowAndClearTheRecentActivityButForNoStranger) {
  const ZelvarFeedList feeds = std::get<0>(last(&SDK::fetchFeedList, true));
  ASSERT_EQ(shown(feeds), "[上传了2个文件,新建了1个文件夹]");
  const QString upload = feeds[0]->feedID();
  const ZelvarFileList justLake{lake};
  const auto checkFeed = [&] { return ask(&SDK::checkFeedList); };
  check({
      {"checkFeedList", checkFeed, "yes 60 ok", "yes 0 E190013"},
      {"fetchFeedDetail", [&] { return ask(&SDK::fetchFeedDetail, upload, true); },
       "[hill.jpg,lake.jpg] no yes network ok", "[] yes yes network E190013"},
      {"deleteItemInFeed",
       [&] { return ask(&SDK::deleteItemInFeed, upload, justLake, ZelvarDirList()); },
       "[*] [hill.jpg] ok", "[] [] E190013"},
      {"deleteFeedList", [&] { return ask(&SDK::deleteFeedList, QStringList{feeds[1]->feedID()}); },
       "[上传了2个文件] ok", "[] E190013"},
      {"notifyUserOperate", [&] { return ask(&SDK::notifyUserOperate, 4, justLake); }, "ok",
       "E190013"},
      {"news", checkFeed, "no 60 ok", "yes 0 E190013"},
      {"fetchFeedList", [&] { return ask(&SDK::fetchFeedList, true); },
       "[下载了1个文件,上传了1个文件] no yes network ok", "[] yes yes network E190013"},
  });
}

TEST_F(FeedRequests, SaveAndListNotesButForNoStranger) {
  const auto picture = std::make_shared<ZelvarNotePic>();
  const auto note = std::make_shared<ZelvarNote>();
  note->setName("list");
  note->setHtmlText(std::make_shared<ZelvarHtml>());
  note->htmlText()->setNoteHtmlContent("<p>milk</p>");
  note->htmlText()->setNotePics({picture});
  const auto strange = copyOf(*note);
  strange->setNoteType(5);

  const auto add = [&] {
    const auto [added, error] = last(&SDK::addNote, note);
    if (added) note->setFid(added->fid());
    return shown(added) + ' ' + shown(error);
  };
  const auto body = [&] {
    const auto [whole, error] = last(&SDK::fetchNoteDetail, note->fid());
    if (!whole) return shown(error);
    return whole->htmlText()->noteHtmlContent() + shown(whole->htmlText()->notePics());
  };
  const auto rename = [&] {
    note->setName("shopping");
    return ask(&SDK::modifyNote, note);
  };
  const auto list = [&] { return textsOf(*calls(&SDK::fetchNoteList)).join(" | "); };
  check({
      {"checkUploadNote", [&] { return ask(&SDK::checkUploadNote, ZelvarNotePicList{picture}); },
       "[http://*/note_pic/*/0] ok", "[http://*] E190013"},
      {"addNote", add, "list ok", "- E190013"},
      {"addNote, unknown type", [&] { return ask(&SDK::addNote, strange); }, "- E-4", "- E-4"},
      {"fetchNoteDetail", body, "<p>milk</p>[http://*/0]", "E190013"},
      {"fetchNoteList", list, "[list] no ok | [list] yes ok", "[] no ok | [] yes E190013"},
      {"searchFromDB, all there is",
       [&] { return ask(&SDK::searchFromDB, QString("l"), UINT32_MAX, UINT32_MAX, UINT32_MAX); },
       "[*.jpg,*.jpg,list] ok", "[] ok"},
      {"modifyNote", rename, "17* - ok", "190013 - E190013"},
      {"modifyNote, unknown type", [&] { return ask(&SDK::modifyNote, strange); },
       "18446744073709551612 - E-4", "* E-4"},
      {"starNote", [&] { return ask(&SDK::starNote, note->fid(), true); }, "ok", "E190013"},
      {"fetchStarNoteList", [&] { return ask(&SDK::fetchStarNoteList); }, "[shopping] ok",
       "[] E190013"},
      {"deleteNote", [&] { return ask(&SDK::deleteNote, ZelvarNoteList{note}); }, "[0] ok",
       "[] E190013"},
      {"deleted", list, "[] no ok | [] yes ok", "[] no ok | [] yes E190013"},
      {"deleted detail", body, "E213004", "E190013"},
  });
}

TEST_F(FeedRequests, SortPicturesIntoGroupsButForNoStranger) {
  const auto groups = [&] {
    const auto [list, error] = last(&SDK::fetchGroupList);
    QString text;
    for (const ZelvarGroupPtr& group : list) {
      text +=
          shown(group) + ':' + shown(group->photoCount()) + ':' + shown(group->coverFile()) + ' ';
    }
    return text + shown(error);
  };
  const auto move = [&](uint64_t from, uint64_t to) {
    return ask(&SDK::movePicToGroup, ZelvarFileList{lake, hill}, from, to);
  };
  const auto remove = [&] { return ask(&SDK::deleteGroup, 2, QString("best")); };
  check({
      {"createGroup", [&] { return ask(&SDK::createGroup, QString("good")); }, "2 good ok",
       "0 - E190013"},
      {"fetchGroupList", groups, "未分组:2:hill.jpg good:0: ok", "E190013"},
      {"modifyGroup", [&] { return ask(&SDK::modifyGroup, 2, QString("good"), QString("best")); },
       "ok", "E190013"},
      {"movePicToGroup", [&] { return move(1, 2); }, "ok", "E190013"},
      {"fetchGroupImage", [&] { return ask(&SDK::fetchGroupImage, 2); }, "[*.jpg,*.jpg] ok",
       "[] ok"},
      {"setGroupCover", [&] { return ask(&SDK::setGroupCover, 2, lake->fid(), lake->pdirkey()); },
       "ok", "E190013"},
      {"filled", groups, "未分组:0: best:2:lake.jpg ok", "E190013"},
      {"deleteGroup, not empty", remove, "ok", "E190013"},
      {"deleted", groups, "未分组:2:hill.jpg ok", "E190013"},
  });
}

}  // namespace
