#include "sdk/cloud/facade/convert/ToMessages.h"
#include "sdk/cloud/facade/convert/ToModels.h"
#include "sdk/cloud/facade/tests/Scripted.h"
#include "sdk/cloud/net/Items.h"
#include "sdk/cloud/protocol/album.pb.h"
#include "sdk/cloud/protocol/config.pb.h"
#include "sdk/cloud/protocol/note.pb.h"
#include "sdk/cloud/protocol/place.pb.h"
#include "sdk/cloud/protocol/recycle.pb.h"
#include "sdk/cloud/protocol/share.pb.h"
#include "sdk/cloud/protocol/statistics.pb.h"
#include "sdk/cloud/protocol/transfer.pb.h"

namespace {

using namespace facade;
using facade::testing::shown;
using SDK = ZelvarSDK;
using namespace std::string_literals;

TEST(Conversions, TextEndsAtAZeroAndIsNullOnlyWhenItIsNoUtf8) {
  EXPECT_EQ(toText("名\0rest"s), "名");
  EXPECT_FALSE(toText({}).isNull());
  EXPECT_TRUE(toText("a\xE5\x90").isNull());
  EXPECT_FALSE(toData({}).isNull());
  EXPECT_EQ(bytes(toData("a\0b"s)), "a\0b"s);
}

TEST(Conversions, AFilesCategoryComesFromItsNameOnlyWhenTheServiceNamesNone) {
  zelvar::FileItem item;
  EXPECT_EQ(fileWithFileItem(item)->type(), 0);
  item.set_file_name("a.JPG");
  EXPECT_EQ(fileWithFileItem(item)->type(), ZelvarFile::picture);
  item.set_file_type(ZelvarFile::video);
  const ZelvarFilePtr video = fileWithFileItem(item);
  EXPECT_EQ(video->type(), ZelvarFile::video);

  video->setThumbUrl("http://t/%1");
  EXPECT_EQ(SDK::getThumbURL(*video, 120), "http://t/%1/120");
  video->setType(ZelvarFile::picture);
  EXPECT_EQ(SDK::getThumbURL(*video, 120), "http://t/%1&size=120*120");
}

TEST(Conversions, AFileIsItsOwnOriginalUnlessItNamesOne) {
  zelvar::FileItem item;
  item.set_file_size(9);
  const ZelvarFilePtr plain = fileWithFileItem(item);
  EXPECT_EQ(plain->origSize(), 9u);
  EXPECT_TRUE(plain->origSHA().isNull());
  EXPECT_FALSE(plain->musicInfo());
  EXPECT_EQ(plain->uploader()->uin(), 0);

  item.mutable_ext_info()->set_orig_size(90);
  item.mutable_ext_info()->set_orig_sha("s");
  item.mutable_ext_info()->set_uploader_name("Ben");
  const ZelvarFilePtr compressed = fileWithFileItem(item);
  EXPECT_EQ(compressed->origSize(), 90u);
  EXPECT_EQ(compressed->origSHA(), "s");
  EXPECT_EQ(compressed->uploader()->name(), "Ben");

  plain->gps()->setPoi_id("moved");
  EXPECT_EQ(fileWithFileItem({})->gps()->poi_id(), "");
}

TEST(Conversions, ALongListKeepsItsOrderAcrossThreads) {
  std::vector<cloud::FilePtr> items;
  for (int number = 0; number < 20'001; ++number) {
    const auto item = std::make_shared<zelvar::FileItem>();
    item->set_file_size(number);
    items.push_back(item);
  }
  const ZelvarFileList files = filesOf(cloud::makeList(items));
  ASSERT_EQ(files.size(), 20'001);
  for (uint64_t number = 0; const ZelvarFilePtr& file : files) ASSERT_EQ(file->size(), number++);
}

TEST(Conversions, EachKindOfAlbumTimeHasItsOwnUnit) {
  zelvar::ShareDirFeed item;
  item.set_create_time(1'500'000);
  item.mutable_owner()->set_join_time(1'500'000);
  item.add_comments()->set_create_time(1'500'000);
  item.add_comments()->set_create_time(UINT64_MAX);
  item.mutable_dir()->mutable_dir()->set_dirkey("album");
  item.add_files()->set_parent_dirkey("elsewhere");
  const ShareAlbumFeedPtr feed = feedWithShareAlbumFeed(item);
  EXPECT_EQ(feed->createTime().toMSecsSinceEpoch(), 1'500);
  EXPECT_EQ(feed->owner()->join_time().toMSecsSinceEpoch(), 1'000);
  EXPECT_EQ(feed->commentList()[0]->createTime().toSecsSinceEpoch(), 1'500'000);
  EXPECT_FALSE(feed->commentList()[1]->createTime().isValid());
  EXPECT_EQ(feed->fileList()[0]->pdirkey(), "album");
  EXPECT_FALSE(feed->dir()->coverFile());
}

TEST(Conversions, ACollectedArticleSurvivesTheWayThereAndBack) {
  zelvar::NoteItem item;
  zelvar::ArticleMsg& article = *item.mutable_article();
  article.set_raw_url("raw");
  article.set_title("title");
  article.set_article_url("stored");
  article.set_pic_store_url("store");
  article.set_thumb_id("thumb");
  article.set_text_content("text");
  article.mutable_comment()->set_html_content("<p>");
  article.mutable_comment()->add_pic_urls("picture");
  const ZelvarNotePtr note = noteWithNoteItem(item);
  EXPECT_FALSE(note->htmlText());

  const ZelvarHtmlPtr comment = note->noteArtcileComment();
  comment->setNotePics(comment->notePics() << std::make_shared<ZelvarNotePic>());
  EXPECT_EQ(articleMsgWithNote(note)->SerializeAsString(), article.SerializeAsString());
  note->setNoteRawUrl({});
  EXPECT_FALSE(articleMsgWithNote(note));
}

TEST(Conversions, ReportRowsGoToTheirTablesAndPastTheUnusedNumber) {
  const auto start = std::make_shared<ZelvarReport39Item>();
  start->setNet_type(8);
  start->setIntext_1(-10);
  const auto action = std::make_shared<ZelvarReport40Item>();
  action->setThractiontype_id(11);
  action->setIntext_1(13);
  const auto transfer = std::make_shared<ZelvarReport41Item>();
  transfer->setOp_time(25);
  transfer->setIntext_1(27);
  transfer->setStringext_24("五十");
  const auto command = std::make_shared<ZelvarReportMMItem>();
  command->setDetail("last");
  const auto request =
      convertToCppStruct(ZelvarModelList{action, start, std::make_shared<ZelvarFile>(), command,
                                         transfer, std::make_shared<ZelvarReport40Item>()});

  EXPECT_EQ(request->table39().items(0).net_type(), 8);
  EXPECT_EQ(request->table39().items(0).intext_1(), -10);
  EXPECT_TRUE(request->table39().items(0).has_web_referer());
  ASSERT_EQ(request->table40().items_size(), 2);
  EXPECT_EQ(request->table40().items(0).thractiontype_id(), 11);
  EXPECT_EQ(request->table40().items(0).intext_1(), 13);
  EXPECT_EQ(request->table41().items(0).op_time(), 25);
  EXPECT_EQ(request->table41().items(0).intext_1(), 27);
  EXPECT_EQ(request->table41().items(0).stringext_24(), "五十");
  EXPECT_EQ(request->mm_info().items(0).detail(), "last");
  EXPECT_TRUE(convertToCppStruct(ZelvarModelList())->has_table41());
}

TEST_F(Scripted, ANoteAmongSharedFilesGoesByItsId) {
  const auto note = std::make_shared<ZelvarNote>();
  note->setFid("note");
  ask(&SDK::checkShareDir, ZelvarDirList(), ZelvarFileList{note, std::make_shared<ZelvarFile>()});
  const auto request = lastRequest<zelvar::ZelvarShareAddV2MsgReq>(12100);
  EXPECT_EQ(request.files_size(), 1);
  EXPECT_EQ(request.note_ids(0), "note");
}

// What the real service never sends.

class OddResponses : public Scripted {
 protected:
  template <class Response>
  void respond(uint32_t command, const Response& response) {
    service->on(command,
                [=](const auto&, int&) { return zelvar::packResponse(command, response); });
  }

  const ZelvarFilePtr file = std::make_shared<ZelvarFile>();
};

TEST_F(OddResponses, AnEntryThatIsNoUtf8IsLeftOut) {
  zelvar::CloudConfigGetMsgRsp storage;
  for (const auto& [key, value] : {std::pair("\xFF", "v"), {"k", "\xFF"}, {"a", "1"}, {"a", "2"}}) {
    zelvar::CloudConfigItem& item = *storage.add_items();
    item.set_key(key);
    item.set_value(value);
  }
  respond(207001, storage);
  EXPECT_EQ(ask(&SDK::fetchCloudStorage, QStringList()), "{a=2} ok");

  zelvar::DiskConfigGetMsgRsp config;
  *config.mutable_key_value_info()->mutable_items() = storage.items();
  EXPECT_EQ(shown(configWithConfigGetRsp(config)->keyValueInfo()), "{a=2}");

  zelvar::DiskFileDocDownloadAbsMsgRsp preview;
  preview.set_cookie("\xFF");
  preview.set_port(8080);
  respond(2414, preview);
  EXPECT_EQ(ask(&SDK::checkPreviewFile, file), "{port=8080} ok");

  zelvar::DiskRecycleDirFileBatchRestoreMsgRsp restored;
  restored.add_files()->set_file_id("\xFF");
  respond(2708, restored);
  EXPECT_EQ(ask(&SDK::restoreRecycleFile, ZelvarFileList(), ZelvarDirList()), "{} {} ok");
}

TEST_F(OddResponses, ADownloadCheckWithoutItemsEndsInOneError) {
  void (SDK::*const download)(const ZelvarFilePtr&, SDK::Block<ZelvarFilePtr>) =
      &SDK::checkDownloadFile;
  const auto received = calls(download, file);
  ASSERT_EQ(received->size(), 1);
  EXPECT_FALSE(std::get<ZelvarFilePtr>(received->first()));
  EXPECT_TRUE(std::get<platform::Error>(received->first()));
}

TEST_F(OddResponses, AnUploadCheckWithoutAnIdKeepsTheOldOne) {
  file->setFid("old");
  file->setOrigSize(70);
  EXPECT_EQ(std::get<0>(last(&SDK::checkUploadFile, file)), file);
  EXPECT_EQ(file->fid(), "old");
  EXPECT_EQ(lastRequest<zelvar::DiskFileUploadMsgReq>(2301).ext_info().orig_size(), 70u);
}

TEST_F(OddResponses, APositionWithoutAPlaceKeepsItsIndex) {
  zelvar::GetPoiInfoByLongLatMsgRsp response;
  response.add_pois();
  zelvar::PoiInfoMsg& known = *response.add_pois();
  known.add_addrs()->set_name("near");
  known.add_addrs()->set_name("far");
  respond(243600, response);
  EXPECT_EQ(ask(&SDK::fetchPOI, ZelvarGPSList()), "[ZelvarPOI,near] ok");
}

TEST_F(OddResponses, TheBinsCountsComeInTheirOwnOrder) {
  zelvar::DiskRecycleOverdueDirFileNumGetMsgRsp counts;
  counts.set_overdue_num_1(3);
  counts.set_overdue_num_2(4);
  counts.set_extra_3(9);
  counts.set_total_num_4(10);
  counts.set_total_num_5(11);
  respond(2709, counts);
  EXPECT_EQ(ask(&SDK::fetchRecycleNum), "4 3 10 11 ok");
}

TEST(Context, WithoutOneNobodyIsSignedInAndOneThatCannotSendFails) {
  struct Mute : ZelvarSDKContext {
    int64_t getUin() const override { return 1; }
  };
  facade::testing::SdkPhone phone;
  EXPECT_EQ(phone.ask(&SDK::fetchCloudConfig), "- E-2");
  const auto mute = std::make_shared<Mute>();
  phone.run([&] { base::shared<SDK>()->setContext(mute); });
  EXPECT_EQ(phone.ask(&SDK::fetchCloudConfig), "- E-2");
}

}  // namespace
