#include "app/features/files/tests/FilesTabTest.h"

#include <set>

#include "app/common/NotificationNames.h"
#include "app/common/ZVNotification.h"
#include "app/common/items/CloudItems.h"
#include "app/routes/Folder.h"
#include "app/routes/Routes.h"
#include "app/services/tasks/notes/ZelvarNoteWrapper.h"
#include "app/testing/CloudListing.h"
#include "platform/foundation/files/Folders.h"
#include "platform/photos/PhotoLibrary.h"
#include "platform/photos/testing/CameraRoll.h"
#include "samples/Photo.h"
#include "sdk/cloud/protocol/note.pb.h"
#include "sdk/cloud/protocol/picgroup.pb.h"
#include "service/account/CloudCaller.h"

namespace {

using app::testing::cloudListing;

TEST_F(FilesTabTest, BrowsesFoldersAndShowsAnotherPhonesChangeAfterAPull) {
  const std::string trip = world.addFolder("Trip");
  addFiles({"plan.txt", "budget.xlsx"}, trip);
  open();
  phone.screenshot("files-root");
  tap("Trip");
  EXPECT_EQ(shown(), "budget.xlsx plan.txt");
  addFiles({"late.pdf"}, trip);
  pull();
  EXPECT_EQ(shown(), "late.pdf budget.xlsx plan.txt");
  phone.screenshot("files-folder");
}

TEST_F(FilesTabTest, AListThatCouldNotBeReadIsReadAgainSoon) {
  open();
  addFiles({"late.pdf"});
  world.refuse("2222", 77777, 99);
  phone.run([&] { frame->currentViewController()->startLoad(true); });
  rest();
  EXPECT_EQ(shown(), "");
  world.home.faults().clear();
  driver.wait(10);
  EXPECT_EQ(shown(), "late.pdf");
}

TEST_F(FilesTabTest, AnotherTapOnTheTabNeverCutsTheSearchField) {
  open();
  std::set<double> heights;
  for (const char* name : {"1", "2", "3", "4", "5", "6", "7", "8", "9", "10", "11"}) {
    addFiles({name});
    pull();
    phone.run([&] { frame->tabBarControllerDidAgainSelected(); });
    rest();
    heights.insert(driver.frameOf("搜索").height());
  }
  EXPECT_EQ(heights.size(), 2u) << "whole or hidden";
}

TEST_F(FilesTabTest, ADeletionNeverCutsTheSearchField) {
  addFiles({"1", "2", "3", "4", "5", "6", "7", "8", "9", "10"});
  open();
  std::set<double> tops;
  for (int deleted = 0; deleted < 3; ++deleted) {
    tap(kRowMenu);
    tap("删除");
    tap("删除1个文件");
    tops.insert(driver.frameOf("搜索").top());
  }
  EXPECT_EQ(tops.size(), 2u) << "whole or hidden";
}

TEST_F(FilesTabTest, ARefusedDeleteLeavesTheListAsTheCloudHasIt) {
  const std::string trip = world.addFolder("Trip");
  addFiles({"a.txt", "b.txt"}, trip);
  open();
  tap("Trip");
  for (const bool isRefused : {true, false}) {
    if (isRefused) world.refuse("2509");
    select({"a.txt"});
    tap(kDelete);
    tap("删除1个文件");
    EXPECT_EQ(cloudListing(world, trip), isRefused ? "a.txt b.txt" : "b.txt");
    EXPECT_EQ(shown(), isRefused ? "b.txt a.txt" : "b.txt");
  }
}

TEST_F(FilesTabTest, ASignOutSilencesTheActionThatItCutsShort) {
  addFiles({"a.txt"});
  open();
  world.home.faults().add({.kind = service::AccessFault::Kind::never, .command = "2509"});
  tap(kRowMenu);
  tap("删除");
  driver.tap("删除1个文件");
  phone.signOut();
  EXPECT_FALSE(driver.waitForText("删除失败", 5));
  phone.signIn(app::testing::World::kOtherUser);
  EXPECT_FALSE(driver.waitForText("删除失败", 5));
}

TEST_F(FilesTabTest, EachCategoryListsItsKindFromAllFolders) {
  addFiles({"plan.docx", "song.mp3", "clip.mp4"}, world.addFolder("Trip"));
  open("文档");
  EXPECT_EQ(shown(), "plan.docx");
  for (const char* category : {"图片", "视频", "笔记", "音乐"}) {
    tap(category);
    phone.screenshot(QString("files-") + category);
    EXPECT_FALSE(driver.sees("plan.docx")) << category;
  }
  EXPECT_TRUE(driver.sees(ui::containing("song")));
}

TEST_F(FilesTabTest, ACategoryShowsWhatAnotherPhoneAddedWhenItAppearsAgain) {
  open("文档");
  addFiles({"plan.docx"});
  tap("图片");
  tap("文档");
  EXPECT_EQ(shown(), "plan.docx");
}

TEST_F(FilesTabTest, AnEmptyListOffersNoSelection) {
  open("文档");
  EXPECT_FALSE(driver.isEnabled(kEdit));
  addFiles({"plan.docx"});
  tap("全部");
  select({"plan.docx"});
  tap(kDelete);
  tap(ui::containing("删除1"));
  EXPECT_EQ(shown(), "");
  EXPECT_FALSE(driver.isEnabled(kEdit));
}

class FollowedNotes : public FilesTabTest {
 protected:
  void writeElsewhere(const std::string& title) {
    world.inCloud([&](service::CloudCaller& cloud) {
      zelvar::NoteAddMsgReq note;
      note.set_title(title);
      note.set_note_type(zelvar::NOTE_TYPE_2);
      note.mutable_html_text()->set_html_content("text");
      cloud.ask<zelvar::NoteAddMsgRsp>(14001, note);
    });
  }
};

TEST_F(FollowedNotes, ShowWhatAnotherPhoneWritesWithoutLosingOnesPlace) {
  for (int number = 0; number < 30; ++number) writeElsewhere("Old " + std::to_string(number));
  open("笔记");
  driver.drag({180, 600}, {180, 300}, 0.6);
  rest();
  const auto list = [&]() -> ZVCollectionViewController& {
    return *frame->currentViewController();
  };
  const auto version = [&] { return phone.get([&] { return list().sectionsVersion(); }); };
  const uint64_t before = version();
  const QString read = driver.texts().filter("Old").value(4);
  const QRectF place = driver.frameOf(read);
  driver.wait(130);
  EXPECT_EQ(version(), before) << "nothing has changed";
  writeElsewhere("Plan");
  driver.wait(60);
  EXPECT_EQ(phone.get([&] { return list().itemCount(); }), 31u);
  EXPECT_EQ(driver.frameOf(read), place);
}

TEST_F(FollowedNotes, ShowWhatAnotherPhoneWroteWhenTheyAppearAgain) {
  open("笔记");
  writeElsewhere("Plan");
  tap("文档");
  tap("笔记");
  EXPECT_TRUE(driver.sees("Plan"));

  world.setOnline(false);
  tap("文档");
  rest();
  driver.tap("笔记");
  driver.wait(1);
  EXPECT_TRUE(driver.sees("Plan"));
  EXPECT_FALSE(driver.sees(ui::picture("ico_tip_err"))) << "nobody has asked for a load";
  driver.drag({180, 260}, {180, 560}, 0.6);
  driver.waitFor(ui::picture("ico_tip_err"));
}

TEST_F(FilesTabTest, AFolderFollowsTheCloudAgainAfterAPullThatItDidNotAnswer) {
  addFiles({"1", "2", "3", "4", "5", "6", "7", "8", "9", "10", "11", "12"});
  open();
  phone.restart();
  world.home.faults().add({service::AccessFault::Kind::never, 0, 99, "2222"});
  open();
  for (int pull = 0; pull < 3; ++pull) driver.drag({180, 560}, {180, 160}, 0.6);
  driver.wait(120);
  world.home.faults().clear();
  driver.wait(90);  // it loads again what has failed
  addFiles({"late.pdf"});
  driver.wait(90);
  EXPECT_EQ(phone.get([&] { return frame->currentViewController()->itemCount(); }), 13u);
}

TEST_F(FilesTabTest, ANoteThatWasWrittenWithoutNetworkIsListedOnceAlsoWhenItHasArrived) {
  open("笔记");
  world.setOnline(false);
  phone.run(
      [] { std::make_shared<ZelvarNoteWrapper>(nullptr)->saveNoteWithTitle("Plan", "text", {}); });
  driver.waitFor("Plan");
  EXPECT_FALSE(driver.sees(ui::picture("ico_tip_err"))) << "as if the note had not been saved";
  EXPECT_TRUE(driver.sees("今天"));
  phone.restart();
  open("笔记");
  EXPECT_TRUE(driver.sees("Plan"));
  phone.screenshot("files-unsent-note");
  world.setOnline(true);
  rest();
  EXPECT_EQ(driver.texts().count("Plan"), 1);
  EXPECT_TRUE(driver.sees("1条笔记"));
}

TEST_F(FilesTabTest, ANewNoteIsListedBeforeThePhoneHasHeardThatTheNetworkIsGone) {
  open("笔记");
  for (int number = 1; number <= 12; ++number) {  // each time in another order of events
    const QString title = QString("Plan %1").arg(number);
    world.setOnline(false);
    phone.run([&] {
      std::make_shared<ZelvarNoteWrapper>(nullptr)->saveNoteWithTitle(title, "text", {});
    });
    driver.waitFor(title);
    world.setOnline(true);
    rest();
  }
}

/// Who sees it twice deletes one, and with it the other. An equal note from before stays.
TEST_F(FilesTabTest, ANewNoteIsListedOnceWhileItsSaveIsUnansweredAndStaysDeleted) {
  const auto write = [&] {
    phone.run([] {
      std::make_shared<ZelvarNoteWrapper>(nullptr)->saveNoteWithTitle("Plan", "text", {});
    });
    rest();
  };
  open("笔记");
  write();
  world.home.faults().add({service::AccessFault::Kind::never, 0, 1, "14001"});
  write();
  pull();
  EXPECT_TRUE(driver.sees("2条笔记"));
  phone.screenshot("files-unanswered-note");
  tap(kRowMenu);
  tap("删除");
  tap("删除1条笔记");
  EXPECT_TRUE(driver.sees("1条笔记"));
  pull();
  EXPECT_TRUE(driver.sees("1条笔记"));
  driver.wait(120);
  pull();
  EXPECT_TRUE(driver.sees("1条笔记"));
}

TEST_F(FilesTabTest, AJumpFromAnotherTabStacksTheFolderOnItsAncestors) {
  std::string folder;
  for (const char* name : {"Trip", "Week", "Day", "Hour"}) folder = world.addFolder(name, folder);
  addFiles({"plan.txt"}, folder);
  open();
  for (const char* name : {"Trip", "Week", "Day"}) tap(name);
  phone.run([&] {
    tabs->setSelectedIndex(0);
    routes::open(*tabs->selectedPage(),
                 route::Folder{.dirkey = QByteArray::fromStdString(folder), .inFilesTab = true});
  });
  rest();
  EXPECT_EQ(shown(), "plan.txt");
  for (const char* name : {"Hour", "Day", "Week", "Trip"}) {
    back();
    EXPECT_TRUE(driver.sees(name)) << name;
  }
  EXPECT_TRUE(driver.sees("文档"));
}

TEST_F(FilesTabTest, AJumpToWhatIsNewFindsItBelowManyFolders) {
  for (int i = 0; i < 20; ++i) world.addFolder("Folder " + std::to_string(i));
  open();
  addFiles({"unpacked.txt"});
  phone.run([&] {
    routes::open(*tabs->selectedPage(),
                 route::Folder{
                     .dirkey = rootZelvarDir()->dirkey(), .inFilesTab = true, .showsNewest = true});
  });
  rest();
  EXPECT_TRUE(driver.sees("unpacked.txt"));
}

TEST_F(FilesTabTest, SortsALargeFolderAndMovesFilesIntoANewOne) {
  const std::string large = world.addFolder("Large");
  addNumbered(1200, large);
  addFiles({"z.txt"}, large);
  open();
  tap("Large");
  EXPECT_TRUE(shown().starts_with("z.txt ")) << shown();
  tap(kTitleArrow);
  phone.screenshot("files-title-menu");
  tap("按A-Z排序");
  EXPECT_TRUE(shown().starts_with("1.txt 2.txt 3.txt 4.txt")) << shown();
  tap(kTitleArrow);
  tap("缩略图视图");
  EXPECT_EQ(driver.frameOf("1.txt").top(), driver.frameOf("3.txt").top());

  const std::string few = makeFolder("Few");
  EXPECT_TRUE(driver.sees("点击右上角加号添加文件"));
  back();
  select({"1.txt", "2.txt", "3.txt"});
  phone.screenshot("files-grid-editing");
  moveTo({"Large", "Few"});
  EXPECT_EQ(cloudListing(world, few), "1.txt 2.txt 3.txt");
  EXPECT_TRUE(shown().starts_with("4.txt ")) << shown();
  EXPECT_EQ(phone.get([&] { return openFolder().itemCount(); }), 1199u);
}

TEST_F(FilesTabTest, DeletesAllOfAFolderInBatches) {
  const std::string large = world.addFolder("Large");
  addNumbered(250, large);
  open();
  tap("Large");
  tap(kEdit);
  tap("全选");
  tap(kDelete);
  tap("删除250个文件");
  EXPECT_EQ(cloudListing(world, large), "");
  EXPECT_EQ(world.home.faults().count("2509"), 3u);
  EXPECT_TRUE(driver.sees("点击右上角加号添加文件"));
}

TEST_F(FilesTabTest, WhatIsBeingDeletedDoesNotComeBackWithALoadMeanwhile) {
  addNumbered(150, world.addFolder("Large"));
  open();
  tap("Large");
  tap(kEdit);
  tap("全选");
  world.home.faults().add(
      {.kind = service::AccessFault::Kind::late, .value = 6000, .times = 2, .command = "2509"});
  tap(kDelete);
  driver.tap("删除150个文件");
  driver.wait(1);
  phone.run([&] { openFolder().startLoad(true); });
  driver.wait(2);
  EXPECT_EQ(phone.get([&] { return openFolder().itemCount(); }), 0u);
  driver.wait(20);
  EXPECT_TRUE(driver.sees("点击右上角加号添加文件"));
}

TEST_F(FilesTabTest, UploadsArriveInANewFolderAndInCoveredLists) {
  phone.run([] {
    for (const int number : {1, 2}) {
      platform::photos::testing::writePhoto(
          QString("%1/%2.jpg").arg(platform::photosFolder()).arg(number), number);
    }
    platform::photos::PhotoLibrary::shared()->setAuthorization(
        platform::photos::Authorization::authorized);
  });
  open("图片");
  tap("全部");
  const std::string trip = makeFolder("Trip");
  tap(kPlus);
  tap("图片");
  tap(ui::picture("checkbox_off"));
  EXPECT_TRUE(driver.sees("上传目录: Zelvar/Trip"));
  tap("上传");
  EXPECT_EQ(cloudListing(world, trip), "1.jpg 2.jpg");
  EXPECT_TRUE(driver.sees("2个文件"));
  back();
  tap("图片");
  EXPECT_TRUE(driver.sees("2张图片"));
}

TEST_F(FilesTabTest, OtherListsFollowAMoveARenameAndADeletedFolder) {
  addFiles({"a.txt", "b.txt"}, world.addFolder("Trip"));
  open("文档");
  tap("全部");
  tap("Trip");
  select({"a.txt"});
  moveTo({});
  back();
  EXPECT_EQ(shown(), "a.txt");

  select({"a.txt"});
  tap(kMore);
  tap("重命名");
  enterName("c");
  rest();
  EXPECT_EQ(cloudListing(world), "Trip/ c.txt");
  tap("文档");
  EXPECT_EQ(shown(), "c.txt b.txt");

  tap("全部");
  select({"Trip"});
  tap(kDelete);
  tap(ui::containing("删除1"));
  tap("文档");
  EXPECT_EQ(shown(), "c.txt");
}

TEST_F(FilesTabTest, SelectAllTakesWhatTheFilterShowsAndATabSwitchEndsEditing) {
  addFiles({"a.xlsx", "b.docx", "c.xls"});
  open("文档");
  tap("XLS");
  EXPECT_EQ(shown(), "c.xls a.xlsx");
  EXPECT_TRUE(driver.sees("2个EXCEL文档"));
  tap(kEdit);
  tap("全选");
  phone.screenshot("files-filter-editing");
  const auto documents = phone.get([&] { return frame->currentViewController(); });
  tap("视频");
  EXPECT_TRUE(driver.sees(kPlus));
  EXPECT_FALSE(phone.get([&] { return documents->isVisible() || documents->isEditing(); }));

  tap("文档");
  EXPECT_TRUE(phone.get([&] { return documents->isVisible(); }));
  tap(kEdit);
  tap("全选");
  tap(kDelete);
  tap(ui::containing("删除2"));
  EXPECT_EQ(cloudListing(world), "b.docx");
}

TEST_F(FilesTabTest, MakesFillsAndDeletesPictureGroups) {
  // "name:count", with the cover of a group that the user has made.
  const auto groups = [&] {
    std::string text;
    world.inCloud([&](service::CloudCaller& cloud) {
      const auto reply =
          cloud.ask<zelvar::LibGetPicGroupMsgRsp>(26121, zelvar::LibGetPicGroupMsgReq());
      for (const auto& group : reply.groups()) {
        if (group.group_id() == 1) continue;
        text += group.group_name() + ':' + std::to_string(group.photo_count()) + ':' +
                group.cover_file().file_name();
      }
    });
    return text;
  };
  for (int number = 1; number <= 5; ++number) {
    driver.wait(2);
    world.addFile(std::to_string(number) + ".jpg", samples::Photo{number, {300, 200}}.jpeg());
  }
  open("图片");
  phone.screenshot("files-pictures");
  tap("分组照片");
  tap("新建分组");
  enterName("Trip");
  rest();
  tap("新建分组");
  for (const auto& [name, refusal] : {std::pair("NUL", "名称存在非法字符，请重新输入"),
                                      std::pair("trip", "存在重名相册，请重新输入")}) {
    enterName(name);
    driver.waitFor(refusal);
    rest();
  }
  tap("取消");
  EXPECT_EQ(groups(), "Trip:0:");

  tap("未分组");
  tap(kEdit);
  tap("全选");
  tap("移动");
  phone.screenshot("files-group-chooser");
  driver.tap(driver.frameOf("Trip").center());
  rest();
  EXPECT_TRUE(driver.sees("图片分组为空"));
  back();
  phone.screenshot("files-groups");
  world.refuse("26121");
  driver.drag({180, 260}, {180, 560}, 0.6);
  rest();
  EXPECT_TRUE(driver.sees("Trip")) << "after a failed reload";
  tap("Trip");
  tap(kEdit);
  tap(ui::picture("checkbox_off").nth(2));
  phone.screenshot("files-group");
  tap("设为封面");
  tap("确定");
  EXPECT_EQ(groups(), "Trip:5:3.jpg");

  tap(kEdit);
  tap("删除分组");
  tap("确定");
  EXPECT_EQ(groups(), "");
  EXPECT_TRUE(driver.sees("新建分组"));
  EXPECT_FALSE(driver.sees("Trip"));
  tap("未分组");
  EXPECT_FALSE(driver.sees("图片分组为空")) << "its photos are there again";
}

TEST_F(FilesTabTest, GroupsThatWereOpenedWithoutNetworkArriveOnceThereIsOne) {
  open("图片");
  world.setOnline(false);
  tap("分组照片");
  driver.waitFor("读取列表失败");
  phone.screenshot("files-groups-offline");
  EXPECT_TRUE(driver.sees("新建分组"));
  world.setOnline(true);
  driver.waitFor("未分组", 30);
}

/// It shows what the list of pictures has brought, which may not be all.
TEST_F(FilesTabTest, AFolderThatWasNeverReadSaysSo) {
  addFiles({"plan.txt", "lake.jpg"});
  world.refuse("2222", 1013, 99);
  open("图片");
  driver.tap("全部");
  driver.waitFor("系统繁忙，请稍后尝试");
  EXPECT_EQ(shown(), "lake.jpg");
}

TEST_F(FilesTabTest, AFolderThatCouldNotBeReadArrivesOnceThereIsANetwork) {
  for (const char* name : {"Trip", "Work"}) addFiles({"plan.txt"}, world.addFolder(name));
  open();
  for (const auto& [folder, isShown] : {std::pair("Trip", true), {"Work", false}}) {
    SCOPED_TRACE(folder);
    world.setOnline(false);
    tap(folder);
    EXPECT_TRUE(driver.waitForText("读取列表失败", 60));
    if (!isShown) phone.run([&] { tabs->setSelectedIndex(0); });
    world.setOnline(true);
    rest();
    if (!isShown) phone.run([&] { tabs->setSelectedIndex(1); });
    driver.waitFor("plan.txt");
    back();
  }
}

TEST_F(FilesTabTest, MovesAWholeGroupHoweverManyPicturesItHas) {
  // Their names alone are more than one request may hold.
  constexpr int kPictures = 2500;
  const auto moved = [&] {
    int count = 0;
    world.inCloud([&](service::CloudCaller& cloud) {
      const auto reply =
          cloud.ask<zelvar::LibGetPicGroupMsgRsp>(26121, zelvar::LibGetPicGroupMsgReq());
      for (const auto& group : reply.groups()) {
        if (group.group_name() == "Trip") count = group.photo_count();
      }
    });
    return count;
  };
  world.home.content().add("picture");  // else all are taken for lost and told anew each time
  world.inCloud([&](service::CloudCaller& cloud) {
    zelvar::LibCreatePicGroupMsgReq group;
    group.set_group_name("Trip");
    cloud.ask<zelvar::LibCreatePicGroupMsgRsp>(26122, group);
    const std::string root = cloud.root();
    for (int number = 0; number < kPictures; ++number) {
      cloud.addFile(root, std::string(200, 'n') + std::to_string(number) + ".jpg", "picture");
    }
  });
  open("图片");
  tap("分组照片");
  tap("未分组");
  tap(kEdit);
  tap("全选");
  tap("移动");
  driver.tap(driver.frameOf("Trip").center());
  rest();
  EXPECT_EQ(moved(), kPictures);
}

TEST_F(FilesTabTest, AGroupOfManyPicturesIsNotListedAnewForEachPageOfThem) {
  world.inCloud([](service::CloudCaller& cloud) {
    for (int number = 0; number < 1500; ++number) {
      cloud.addFile(cloud.root(), std::to_string(number) + ".jpg", "picture");
    }
  });
  open("图片");
  tap("分组照片");
  tap("未分组");
  phone.run([&] {
    const auto& group = dynamic_cast<ZVBaseTypeViewController&>(*stack->topPage());
    EXPECT_EQ(group.itemCount(), 1500u);
    EXPECT_LT(group.sectionsVersion(), 10u);
  });
}

TEST_F(FilesTabTest, GroupsSongsBySingerAndByAlbum) {
  world.inCloud([](service::CloudCaller& cloud) {
    for (const auto& [name, singer, album] :
         {std::tuple("a.mp3", "Ann", "Dawn"), {"b.mp3", "Ann", "Dusk"}, {"c.mp3", "", "Dusk"}}) {
      zelvar::FileExtInfo media;
      media.mutable_music_info()->set_singer_name(singer);
      media.mutable_music_info()->set_album_name(album);
      cloud.addFile(cloud.root(), name, name, media);
    }
  });
  open("音乐");
  tap("专辑");
  EXPECT_TRUE(driver.sees("2张专辑"));
  phone.screenshot("files-albums");
  tap("歌手");
  EXPECT_TRUE(driver.sees("未知歌手"));
  EXPECT_FALSE(driver.isEnabled(kEdit));
  tap("Ann");
  EXPECT_TRUE(driver.sees("2个音乐文件"));
  select({"a.mp3"});
  tap(kDelete);
  tap(ui::containing("删除1"));
  EXPECT_EQ(cloudListing(world), "b.mp3 c.mp3");
  back();
  EXPECT_FALSE(driver.sees("2首歌曲"));
  phone.screenshot("files-singers");
}

TEST_F(FilesTabTest, SongsOfASingerThatWereDeletedDoNotComeBackWhenOthersStay) {
  world.inCloud([](service::CloudCaller& cloud) {
    zelvar::FileExtInfo media;
    media.mutable_music_info()->set_singer_name("Ann");
    for (int song = 1; song <= 130; ++song) {
      const std::string name = std::to_string(song) + ".mp3";
      cloud.addFile(cloud.root(), name, name, media);
    }
  });
  open("音乐");
  driver.drag({180, 260}, {180, 360});  // a long list begins below what lies on top
  rest();
  tap("歌手");
  tap("Ann");
  tap(kEdit);
  tap("全选");
  world.refuse("2509");  // the first hundred
  tap(kDelete);
  tap(ui::containing("删除130"));
  rest();
  EXPECT_EQ(phone.get([&] { return openFolder().itemCount(); }), 100u);
}

TEST_F(FilesTabTest, AFolderIsNotCalledEmptyWhileLoadingAndStaysListedOffline) {
  const std::string longName = "很长的名字 " + std::string(120, 'x');
  addFiles({(longName + ".txt").c_str(), "plan.txt"}, world.addFolder(longName));
  open();
  world.home.faults().add(
      {.kind = service::AccessFault::Kind::late, .value = 6000, .command = "2222"});
  driver.tap(ui::containing("很长的名字"));
  driver.wait(2);
  EXPECT_FALSE(driver.sees("点击右上角加号添加文件"));
  phone.screenshot("files-loading");
  driver.waitFor("plan.txt");
  back();

  world.setOnline(false);
  tap(ui::containing("很长的名字"));
  EXPECT_TRUE(driver.sees("plan.txt"));
  phone.screenshot("files-offline-long-names");
  back();
  tap("视频");
  driver.wait(60);
  phone.screenshot("files-offline-not-cached");
}

// --- Another phone changes the folder, or the user does not wait ---

class ChangingFolder : public FilesTabTest {
 protected:
  ChangingFolder() {
    addFiles({"b.txt"}, trip);
    open();
    tap("Trip");
  }

  void renameElsewhere(const std::string& name) {
    zelvar::DiskFileRenameMsgReq request;
    request.set_file_id(a);
    request.set_new_file_name(name);
    world.inCloud([&](service::CloudCaller& cloud) {
      cloud.ask<zelvar::DiskFileRenameMsgRsp>(2605, request);
    });
  }

  void moveElsewhere() {
    zelvar::DiskDirFileBatchMoveMsgReq request;
    request.add_files()->set_file_id(a);
    request.set_src_dirkey(trip);
    request.set_dst_dirkey(kept);
    world.inCloud([&](service::CloudCaller& cloud) {
      cloud.ask<zelvar::DiskDirFileBatchMoveMsgRsp>(2618, request);
    });
  }

  void deleteElsewhere(const std::string& folder, const std::string& file = {}) {
    world.inCloud([&](service::CloudCaller& cloud) {
      zelvar::DiskDirFileBatchDeleteExMsgReq request;
      if (file.empty()) {
        request.add_dirs()->set_dirkey(folder);
        request.mutable_dirs(0)->set_parent_dirkey(cloud.root());
      } else {
        request.add_files()->set_file_id(file);
        request.mutable_files(0)->set_parent_dirkey(folder);
      }
      cloud.ask<zelvar::DiskDirFileBatchDeleteExMsgRsp>(2509, request);
    });
  }

  void reload() {
    phone.run([&] { openFolder().beginLoadData(true); });
    rest();
  }

  const std::string kept = world.addFolder("Kept");
  const std::string trip = world.addFolder("Trip");
  const std::string a = world.addFile("a.txt", "text", trip);
};

TEST_F(ChangingFolder, TheSelectionHoldsOnlyWhatIsListedAndAsItIsListed) {
  select({"a.txt", "b.txt"});
  renameElsewhere("c.pdf");
  reload();
  EXPECT_TRUE(phone.get([&] {
    return std::ranges::count(openFolder().selectedItems(), "c.pdf", &ZelvarItem::name) == 1;
  }));

  moveElsewhere();
  reload();
  EXPECT_TRUE(driver.sees("选中1项"));
  tap(kDelete);
  tap("删除1个文件");
  EXPECT_EQ(cloudListing(world, trip) + '|' + cloudListing(world, kept), "|c.pdf");
}

TEST_F(ChangingFolder, AMoveKeepsTheNameThatAnotherPhoneGave) {
  select({"a.txt"});
  renameElsewhere("c.txt");
  moveTo({"Kept"});
  EXPECT_EQ(cloudListing(world, kept), "c.txt");
}

TEST_F(ChangingFolder, AMoveOfNothingIsNoSuccess) {
  select({"a.txt"});
  tap(kMore);
  tap("移动");
  moveElsewhere();
  reload();
  driver.tap("移动");
  driver.waitFor("文件移动失败");
}

TEST_F(ChangingFolder, ARowThatCannotBeDeletedBecauseItHasMovedLeavesTheList) {
  moveElsewhere();
  const double y = driver.frameOf("a.txt").center().y();
  driver.drag({300, y}, {60, y});
  tap("删除");
  tap("删除1个文件");
  EXPECT_EQ(cloudListing(world, kept), "a.txt");
  EXPECT_EQ(shown(), "b.txt");
}

TEST_F(ChangingFolder, WhatAnotherPhoneHasDeletedLeavesTheListsOnceItIsMissed) {
  select({"a.txt"});
  tap(kMore);
  tap("重命名");
  deleteElsewhere(trip, a);
  enterName("c");
  driver.waitFor("文件不存在");
  rest();
  EXPECT_EQ(shown(), "b.txt");
  EXPECT_FALSE(driver.sees("重命名该文件"));

  phone.run([&] { openFolder().setEditing(false); });
  back();
  deleteElsewhere(trip);
  driver.tap("Trip");
  driver.waitFor("目录不存在，或您已无法访问");
  driver.wait(10);
  EXPECT_TRUE(driver.sees("目录不存在，或您已无法访问")) << "the list says it, too";
  back();
  EXPECT_FALSE(driver.sees("Trip"));
}

TEST_F(ChangingFolder, AFileLeavesTheListsWhenItsLinkCannotBeMade) {
  back();
  tap("文档");
  deleteElsewhere(trip, a);
  driver.tap({driver.frameOf(kRowMenu).center().x(), driver.frameOf("a.txt").bottom()});
  driver.wait(1);
  driver.tap("复制链接");
  driver.waitFor("文件不存在");
  rest();
  EXPECT_EQ(shown(), "b.txt");
}

TEST_F(ChangingFolder, WhatAnotherPhoneHasDoneIsSeenWhenTheFolderAppearsAgain) {
  const auto lookAway = [&] {
    for (const int tab : {0, 1}) {
      phone.run([&] { tabs->setSelectedIndex(tab); });
      rest();
    }
  };
  const auto listings = [&] { return openFolder().sectionsVersion(); };
  const uint64_t before = phone.get(listings);
  lookAway();
  EXPECT_EQ(phone.get(listings), before) << "nothing has changed";
  renameElsewhere("c.txt");
  lookAway();
  EXPECT_EQ(shown(), "c.txt b.txt");
  deleteElsewhere(trip);
  lookAway();
  EXPECT_EQ(shown(), "");
}

TEST_F(ChangingFolder, AnUploadThatEndsWhileAResponseIsOnItsWayIsSeen) {
  world.home.faults().add({.value = 3000, .times = 2, .command = "2222"});
  phone.run([&] { openFolder().beginLoadData(true); });
  driver.wait(3.3);  // the load asks for the news, then for the rest
  addFiles({"new.txt"}, trip);
  phone.run([] { base::shared<ZelvarSDK>()->cloudChanged(); });
  driver.wait(15);
  EXPECT_EQ(shown(), "new.txt b.txt a.txt");
}

TEST_F(ChangingFolder, WhatAnotherPhoneDoesIsSeenWithoutLosingOnesPlace) {
  addNumbered(50, trip);
  reload();
  driver.drag({180, 600}, {180, 300}, 0.6);
  rest();
  const QString read = QString::fromStdString(shown()).section(' ', 4, 4);
  const QRectF place = driver.frameOf(read);
  renameElsewhere("c.txt");
  addFiles({"new.txt", "newer.txt"}, trip);
  driver.wait(60);
  const auto listed = [&](const char* name) {
    return phone.get([&] {
      return std::ranges::count(openFolder().itemArray(), name,
                                [](const ListItem& item) { return item.as<ZelvarItem>()->name(); });
    });
  };
  for (const char* name : {"c.txt", "new.txt", "newer.txt"}) EXPECT_EQ(listed(name), 1) << name;
  EXPECT_EQ(driver.frameOf(read), place) << read.toStdString();
}

TEST_F(ChangingFolder, AFolderThatCouldNotBeReadIsReadOnceTheServiceIsBack) {
  back();
  world.refuse("2222", 77777, 9);
  tap("Kept");
  EXPECT_TRUE(driver.sees("读取列表失败"));
  world.home.faults().clear();
  driver.waitFor("点击右上角加号添加文件", 70);
}

TEST_F(ChangingFolder, TheRowOfAnAbandonedMenuIsNotSelectedLater) {
  tap(kRowMenu.nth(1));
  phone.run([] { ZVNotification::postNotificationName(kZVWillOpenUrlPage, {}); });
  rest();
  select({"b.txt"});
  EXPECT_TRUE(driver.sees("选中1项"));
}

TEST_F(ChangingFolder, TheSecondHalfOfADoubleTapChoosesNothing) {
  const auto tapTwice = [&](QPointF at, double pause) {
    driver.press(at, 0.05);
    driver.wait(pause);
    driver.press(at, 0.05);
    rest();
  };
  // The button that confirms comes to lie where the menu's was.
  for (const double pause : {0.05, 0.1, 0.2}) {
    tap(kRowMenu);
    tapTwice(driver.frameOf(ui::picture("more_ic_dele")).center() + QPointF(0, 15), pause);
    ASSERT_EQ(cloudListing(world, trip), "a.txt b.txt") << pause;
    tap("取消");
  }

  // The menu slides over the button of a low row.
  addNumbered(10, trip);
  reload();
  tapTwice(driver.frameOf(kRowMenu.nth(8)).center(), 0.2);
  tap("取消");
}

TEST_F(ChangingFolder, NamesThatNoFileMayHaveAreRefused) {
  select({"a.txt"});
  tap(kMore);
  tap("重命名");
  for (const char* name : {"../x", "x/y", "b"}) {
    enterName(name);
    rest();
    EXPECT_EQ(cloudListing(world, trip), "a.txt b.txt") << name;
  }
  enterName("%1 it's");
  rest();
  EXPECT_EQ(cloudListing(world, trip), "%1 it's.txt b.txt");
}

}  // namespace
