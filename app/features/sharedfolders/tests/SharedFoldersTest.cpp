#include <gtest/gtest.h>

#include "app/common/NotificationNames.h"
#include "app/common/ZVNotification.h"
#include "app/features/sharedfolders/SharedFolderCells.h"
#include "app/features/sharedfolders/ZVShareDocGroupsViewController.h"
#include "app/routes/FileInfo.h"
#include "app/routes/Routes.h"
#include "app/routes/SharedFolders.h"
#include "app/services/backup/testing/BackupPhone.h"
#include "app/services/tasks/download/ZVDownloadManager.h"
#include "app/shared/images/TZImageLoader.h"
#include "app/shared/pager/testing/PicturePage.h"
#include "app/shared/screens/ThemeConstant.h"
#include "app/shared/share/ZVShareDocGroupsManager.h"
#include "app/shared/views/bars/ZVNavigationItem.h"
#include "app/shared/views/drawing/ViewSugar.h"
#include "app/shared/views/messages/XKActivityIndicatorView.h"
#include "app/testing/CloudListing.h"
#include "base/Text.h"
#include "platform/events/Application.h"
#include "platform/ui/pages/Keys.h"
#include "platform/ui/view/Screen.h"
#include "platform/ui/view/Window.h"
#include "samples/Photo.h"
#include "sdk/cloud/model/ZelvarUser.h"
#include "service/account/AlbumCaller.h"

namespace {

using namespace app::testing;
using service::AlbumCaller;

const ui::Target kMembers = ui::picture("ic_share");
const ui::Target kRowMenu = ui::picture("index_more");
const ui::Target kUnchecked = ui::picture("checkbox_off");
const ui::Target kRedDot = ui::picture("ic_reddot");
const ui::Target kRemoveMark = ui::picture("circle-x");
constexpr uint64_t kOwner = World::kUser;
constexpr uint64_t kGuest = World::kOtherUser;

ZVServiceManager::Services services() {
  return {ZVDownloadManager::sharedInstance(), ZVShareDocGroupsManager::sharedInstance()};
}

void launch() {
  applyAppearance();
  ZVNavigationItem::install();
  TZImageConfig::config();
  PicturePage::install();
  ZVShareDocGroupsViewController::addRoutes();
}

/// A user with a phone, which shows an empty page at first.
struct Member {
  Member(World& world, uint64_t user)
      : roll(world, {.user = user, .services = services, .launched = launch}) {}

  void openList(const route::SharedFolders& route = {}) {
    phone.run([&] { routes::open(home, route); });
    driver.wait(3);
  }
  /// Each tap is followed by the time that answers and toasts take.
  void tap(std::initializer_list<ui::Target> targets) {
    for (const ui::Target& target : targets) {
      driver.tap(target);
      driver.wait(4);
    }
  }
  void tapFor(const ui::Target& target, const ui::Target& toast) {
    driver.tap(target);
    driver.waitFor(toast);
    driver.wait(6);
  }
  void replaceText(const QString& text) {
    driver.erase(30);
    driver.type(text);
  }
  void back() {
    phone.run(ui::goBack);
    driver.wait(3);
  }
  void pull() {
    driver.drag({180, 260}, {180, 560}, 0.6);
    driver.wait(4);
  }
  /// The menu of the row with this name.
  void openMenu(const char* name) {
    driver.tap({driver.frameOf(kRowMenu).center().x(), driver.frameOf(name).bottom()});
    driver.wait(1);
  }

  BackupPhone roll;
  Phone& phone = roll.phone;
  const ui::Driver& driver = phone.driver();
  ui::ViewController& home = phone.show<ui::ViewController>();
};

class SharedFolders : public ::testing::Test {
 protected:
  void as(uint64_t user, const std::function<void(AlbumCaller&)>& work) {
    world.home.run([&] {
      AlbumCaller caller(world.home.cloud(), user);
      work(caller);
    });
  }
  /// "Trip", with both users in it, and the folder "sub".
  void makeTrip() {
    as(kOwner, [&](AlbumCaller& user) {
      user.invite(trip = user.makeAlbum("Trip"));
      user.makeAlbum("sub", trip);
    });
    world.machine.runFor(std::chrono::seconds(2));
    as(kGuest, [&](AlbumCaller& user) { user.join(trip); });
  }
  /// A file of the owner's, newer than all before it.
  void post(const std::string& name, const std::string& content) {
    world.machine.runFor(std::chrono::seconds(2));
    zelvar::ShareDirDirFileCopyFromZelvarMsgReq request;
    request.set_dst_dirkey(trip);
    request.add_files()->set_file_id(world.addFile(name, content));
    as(kOwner, [&](AlbumCaller& user) {
      user.ask<zelvar::ShareDirDirFileCopyFromZelvarMsgRsp>(245230, request);
    });
  }
  /// The names in "Trip" at the service, sorted.
  std::string listing() {
    QStringList names;
    as(kOwner, [&](AlbumCaller& user) {
      const auto reply = user.listAlbum(trip);
      for (const auto& dir : reply.dirs()) names << (dir.dir_name() + "/").c_str();
      for (const auto& file : reply.files()) names << file.file_name().c_str();
    });
    names.sort();
    return names.join(' ').toStdString();
  }
  zelvar::ShareDirDirListMsgRsp albumsOf(uint64_t user) {
    zelvar::ShareDirDirListMsgRsp albums;
    as(user, [&](AlbumCaller& caller) { albums = caller.albums(); });
    return albums;
  }
  static std::string photo(int number) {
    return samples::Photo{.number = number, .size = {400, 300}}.jpeg();
  }

  World world;
  Member owner{world, kOwner};
  Member guest{world, kGuest};
  std::string trip;
};

TEST_F(SharedFolders, CreatingLeadsThroughTheInvitationToTheNewFolder) {
  owner.openList();
  EXPECT_TRUE(owner.driver.sees("暂时没有共享目录"));
  owner.phone.screenshot("list-empty");
  owner.tap({"新建共享目录"});
  EXPECT_TRUE(owner.driver.sees(ui::containing("新建的共享目录")));
  owner.phone.screenshot("create");
  owner.driver.type(" ");
  owner.tapFor("下一步", "请输入目录名称");
  owner.driver.tap({180, 215});
  owner.replaceText("Trip");
  world.refuse("245200");
  owner.tapFor("下一步", "共享目录创建失败");
  owner.driver.tap(owner.driver.frameOf("下一步").center(), 2);
  owner.driver.wait(3);
  ASSERT_EQ(albumsOf(kOwner).dirs_size(), 1);
  owner.phone.screenshot("invite");

  // Without the partners' apps the link leaves by the entrances that need none.
  world.refuse("12100");
  owner.tapFor("KX邀请好友", "获取分享链接失败");
  owner.tap({"KX邀请好友"});
  owner.phone.screenshot("invite-sheet");
  owner.tap({"复制链接"});
  const QString link = owner.phone.get([] { return ui::Screen::main().host()->clipboardText(); });
  EXPECT_TRUE(link.contains(base::toHex(albumsOf(kOwner).dirs(0).dir().dirkey()).c_str()));
  for (const char* entrance : {"短信", "邮件"}) {
    owner.tap({"Gabblo邀请好友", entrance});
    EXPECT_TRUE(owner.driver.sees(ui::containing(link))) << entrance;
    owner.phone.screenshot(QString("invite-") + entrance);
    owner.tap({"取消"});
  }

  QString handedOver;
  owner.phone.run([&] {
    for (const char* scheme : {"mkx", "mkxapi"}) {
      platform::Application::shared()->urlOpener().install(
          scheme, [&](const platform::Url& url) { handedOver = url.query(); });
    }
  });
  owner.tap({"KX邀请好友"});
  EXPECT_TRUE(handedOver.contains("&url=" + link.toUtf8().toBase64()));

  owner.tap({"完成"});
  EXPECT_TRUE(owner.driver.sees("暂时没有共享文件") && owner.driver.sees("添加文件"));
  owner.phone.screenshot("detail-empty");
  owner.tap({"添加文件"});
  EXPECT_TRUE(owner.driver.sees("切换到本地相册上传一点图片吧"));
  owner.tap({"关闭"});
  owner.back();
  EXPECT_TRUE(owner.driver.sees("Trip") && owner.driver.sees("共享目录"));
  EXPECT_FALSE(owner.driver.sees("暂时没有共享目录"));
}

TEST_F(SharedFolders, AnInvitationThatTakesLongShowsASpinner) {
  makeTrip();
  owner.openList();
  owner.tap({"Trip", kMembers});
  const auto isSpinning = [&] {
    return owner.phone.get([] {
      return std::ranges::any_of(ui::Screen::main().windows(), [](const auto& window) {
        return !window->isHidden() && views::firstViewOfClass<XKActivityIndicatorView>(*window);
      });
    });
  };
  world.home.faults().add(
      {.kind = service::AccessFault::Kind::late, .value = 5000, .command = "12100"});
  owner.tap({"KX邀请好友"});
  EXPECT_TRUE(isSpinning());
  owner.driver.waitFor("复制链接");
  owner.driver.settle();
  EXPECT_FALSE(isSpinning());
}

TEST_F(SharedFolders, AnOperationOfOneLightsTheDotOfTheOtherUntilTheFolderIsOpened) {
  makeTrip();
  as(kGuest, [](AlbumCaller& user) { user.makeAlbum("Recipes"); });
  guest.openList();
  EXPECT_FALSE(guest.driver.sees(kRedDot));

  owner.openList();
  owner.tap({"Trip", kMembers, "名称"});
  owner.phone.screenshot("rename");
  owner.replaceText("Journey");
  world.refuse("245228");
  owner.tapFor("保存", "重命名失败!");
  owner.tapFor("保存", "修改成功");
  EXPECT_TRUE(owner.driver.sees("成员") && owner.driver.sees("Journey"));
  owner.back();
  EXPECT_TRUE(owner.driver.sees("添加文件") && owner.driver.sees("Journey"));

  guest.pull();
  EXPECT_TRUE(guest.driver.sees(kRedDot));
  guest.phone.screenshot("list");
  guest.tap({"Recipes"});
  guest.back();
  EXPECT_TRUE(guest.driver.sees(kRedDot));
  guest.tap({"Journey"});
  guest.back();
  EXPECT_FALSE(guest.driver.sees(kRedDot));
}

TEST_F(SharedFolders, OwnFilesAndPhotosAreAddedTogether) {
  makeTrip();
  for (const char* name : {"a.txt", "b.txt", "private.txt"}) world.addFile(name, name);
  world.addFile("deep.txt", "deep", world.addFolder("docs"));
  world.addFolder("nothing");
  owner.roll.addFile("lake.jpg", photo(1), 1'425'787'200);
  owner.openList();
  owner.tap({"Trip", "添加文件"});
  owner.tapFor("共享", "请选择需要共享的文件");

  // Going down forgets the selection.
  owner.tap({"private.txt", "nothing"});
  EXPECT_TRUE(owner.driver.sees("切换到本地相册上传一点图片吧"));
  owner.phone.screenshot("chooser-empty");
  owner.back();
  owner.tap({"a.txt", "b.txt", "本地", kUnchecked});
  owner.phone.screenshot("chooser-local");
  owner.driver.tap({30, 170});  // the photo itself
  owner.driver.wait(2);
  EXPECT_FALSE(owner.driver.sees("本地"));
  owner.phone.screenshot("chooser-preview");
  owner.back();
  owner.tap({"Zelvar"});
  EXPECT_TRUE(owner.driver.sees(ui::containing("(3)")));
  owner.phone.screenshot("chooser");
  owner.tapFor("共享", "文件已添加到上传列表");
  owner.driver.waitFor("lake.jpg", 30);
  EXPECT_EQ(listing(), "a.txt b.txt lake.jpg sub/");

  owner.tap({"添加文件"});
  owner.driver.tap({25, owner.driver.frameOf("docs").center().y()});
  owner.tapFor("共享", "正在添加到共享目录");
  owner.driver.wait(1);
  EXPECT_TRUE(owner.driver.sees("docs")) << "it does not wait for more to come";
  owner.phone.screenshot("detail");
  owner.tap({"docs"});
  EXPECT_TRUE(owner.driver.sees("deep.txt"));
  EXPECT_FALSE(owner.driver.sees("添加文件"));
}

TEST_F(SharedFolders, PhotosWaitForConsentOnACellularNetworkAndTheSelectionForANetwork) {
  makeTrip();
  world.addFile("a.txt", "a");
  owner.roll.addFile("lake.jpg", photo(1), 1'425'787'200);
  owner.openList();
  owner.tap({"Trip", "添加文件", "a.txt"});
  world.setOnline(false);
  owner.tapFor("共享", "网络未连接，请检查网络后再试");
  world.setOnline(true);

  owner.roll.setCellular(true);
  owner.tap({"本地", kUnchecked, "共享", "取消"});
  owner.driver.wait(30);
  EXPECT_EQ(listing(), "sub/");
  owner.driver.tap({30, 170});  // the photo itself
  owner.driver.wait(2);
  owner.tap({"分享", "继续"});
  owner.driver.waitFor("lake.jpg", 30);
  EXPECT_EQ(listing(), "a.txt lake.jpg sub/");
}

TEST_F(SharedFolders, AFolderThatCouldNotBeReadForChoosingIsPulledAgain) {
  makeTrip();
  world.addFile("deep.txt", "deep", world.addFolder("docs"));
  owner.openList();
  owner.tap({"Trip", "添加文件"});
  world.setOnline(false);
  owner.tap({"docs"});
  EXPECT_TRUE(owner.driver.sees("下拉重新加载"));
  world.setOnline(true);
  owner.pull();
  EXPECT_TRUE(owner.driver.sees("deep.txt"));
}

TEST_F(SharedFolders, AChosenFileThatAnotherDeviceDeletesIsNotAdded) {
  makeTrip();
  zelvar::DiskDirFileBatchDeleteExMsgReq request;
  request.add_files()->set_file_id(world.addFile("a.txt", "a"));
  world.addFile("b.txt", "b");
  owner.openList();
  owner.tap({"Trip", "添加文件", "a.txt", "b.txt"});
  world.inCloud([&](service::CloudCaller& cloud) {
    request.mutable_files(0)->set_parent_dirkey(cloud.root());
    cloud.ask<zelvar::DiskDirFileBatchDeleteExMsgRsp>(2509, request);
  });
  owner.pull();
  EXPECT_TRUE(owner.driver.sees(ui::containing("(1)")));
  owner.tapFor("共享", "正在添加到共享目录");
  EXPECT_EQ(listing(), "b.txt sub/");
}

TEST_F(SharedFolders, ASecondTryToCreateOneTakesNoFriendsFolderOfThatNameForIt) {
  owner.openList();
  owner.tap({"新建共享目录"});
  owner.replaceText("Trip");
  world.refuse("245200");
  owner.tapFor("下一步", "共享目录创建失败");
  as(kGuest, [&](AlbumCaller& friendOfOwner) {
    friendOfOwner.invite(trip = friendOfOwner.makeAlbum("Trip"));
  });
  as(kOwner, [&](AlbumCaller& user) { user.join(trip); });
  owner.tapFor("下一步", "新建成功");
  EXPECT_EQ(albumsOf(kOwner).dirs_size(), 2);
}

TEST_F(SharedFolders, ItemsOfTheFileBrowserGoIntoTheFolderThatIsPickedAndOnlyOnce) {
  makeTrip();
  const auto file = std::make_shared<ZelvarFile>();
  file->setName("report.final.pdf");
  file->setFid(world.addFile("report.final.pdf", "pdf").c_str());
  owner.openList({.dirs = {}, .files = {file}, .srcDirkey = "root"});
  owner.tap({"新建共享目录"});
  EXPECT_TRUE(owner.driver.sees("report.final"));
  owner.back();
  owner.tap({"Trip", "取消", "Trip"});
  world.setOnline(false);
  owner.tapFor("确定", "网络未连接，请检查网络后再试");
  world.setOnline(true);
  owner.tap({"Trip", "确定"});
  owner.driver.waitFor("report.final.pdf");
  owner.back();
  owner.tap({"Trip"});
  EXPECT_TRUE(owner.driver.sees("添加文件"));
  EXPECT_EQ(listing(), "report.final.pdf sub/");
}

TEST_F(SharedFolders, ItemsOfTheFileBrowserGoIntoANewFolder) {
  const auto file = std::make_shared<ZelvarFile>();
  file->setName("report.pdf");
  file->setFid(world.addFile("report.pdf", "pdf").c_str());
  owner.openList({.dirs = {}, .files = {file}, .srcDirkey = "root"});
  owner.tap({"新建共享目录"});
  owner.driver.pressReturn();
  owner.driver.wait(4);
  owner.tap({"完成"});
  EXPECT_TRUE(owner.driver.sees("report.pdf"));
  owner.back();
  owner.tap({"report"});
  EXPECT_TRUE(owner.driver.sees("添加文件")) << "it asks again whether to add it";
}

TEST_F(SharedFolders, ThePreviewPagesInTheOrderShownAndItsBarActsOnTheFileShown) {
  makeTrip();
  for (const int number : {2, 1, 3}) post(std::to_string(number) + ".jpg", photo(number));
  guest.openList();
  guest.tap({"Trip", "3.jpg"});
  guest.driver.drag({330, 330}, {30, 330});
  guest.driver.wait(2);
  EXPECT_TRUE(guest.driver.sees("1.jpg"));
  guest.phone.screenshot("preview");

  guest.tap({ui::picture("zelvar_down")});
  world.refuse("245231");
  guest.tapFor("确定", "转存失败!");
  guest.tapFor("确定", "转存成功");
  EXPECT_EQ(guest.roll.cloudNames(kGuest), BackupPhone::Names{"1.jpg"});

  guest.tapFor(ui::picture("bottombar_ic_download"), "已添加到下载队列");
  guest.tapFor(ui::picture("bottombar_ic_download"), "文件本地已存在");
  guest.tap({ui::picture("rename")});
  guest.replaceText("one");
  guest.tap({"确定"});
  EXPECT_TRUE(guest.driver.sees("one.jpg"));
  EXPECT_FALSE(guest.driver.sees("添加文件"));

  guest.tap({ui::picture("bottombar_ic_dele")});
  guest.tapFor(ui::containing("删除1"), "删除成功");
  EXPECT_EQ(listing(), "2.jpg 3.jpg sub/");
  EXPECT_TRUE(guest.driver.sees("添加文件"));
  EXPECT_FALSE(guest.driver.sees("one.jpg"));
}

TEST_F(SharedFolders, AFolderWhoseSaveWasUnansweredIsSavedOnceAndSavedAgainWhenItHasChanged) {
  makeTrip();
  const auto postIntoFolder = [&](const char* name) {
    as(kOwner, [&](AlbumCaller& user) {
      user.post(user.listAlbum(trip).dirs(0).dirkey(), AlbumCaller::fileNamed(name));
    });
  };
  postIntoFolder("a.txt");
  world.addFolder("sub");
  owner.openList();
  owner.tap({"Trip"});
  const auto save = [&](const ui::Target& outcome) {
    owner.openMenu("sub");
    owner.tap({"转存到Zelvar"});
    owner.driver.tap("确定");
    owner.driver.waitFor(outcome, 60);
    owner.driver.wait(6);
    if (owner.driver.sees("取消")) owner.tap({"取消"});
  };
  world.home.faults().add(
      {.kind = service::AccessFault::Kind::never, .times = 9, .command = "245231"});
  save(ui::containing("网络"));
  world.home.faults().clear();
  save("转存成功");
  EXPECT_EQ(cloudListing(world), "sub(1)/ sub/");

  postIntoFolder("b.txt");
  world.refuse("245231");
  save("转存失败!");
  save("转存成功");
  EXPECT_EQ(cloudListing(world), "sub(1)/ sub(2)/ sub/");
}

TEST_F(SharedFolders, TheMenuOfARowActsOnItsItem) {
  makeTrip();
  post("a.txt", "a");
  ZelvarFilePtr informed;
  guest.phone.run([&] {
    routes::add<route::FileInfo>([&](auto&, const route::FileInfo& to) { informed = to.file; });
  });
  guest.openList();
  guest.tap({"Trip"});
  guest.openMenu("a.txt");
  guest.phone.screenshot("menu");
  guest.tap({"文件信息"});
  ASSERT_TRUE(informed);
  EXPECT_EQ(informed->shareCreaterUin(), kOwner);
  EXPECT_EQ(informed->shareRootDirKey().toStdString(), trip);

  world.refuse("245221");
  for (const char* outcome : {"删除失败!", "删除成功"}) {
    guest.openMenu("sub");
    EXPECT_FALSE(guest.driver.sees("下载") || guest.driver.sees("复制链接"));
    guest.tap({"删除"});
    guest.tapFor(ui::containing("删除1"), outcome);
  }
  EXPECT_EQ(listing(), "a.txt");
  EXPECT_FALSE(guest.driver.sees("sub"));
}

TEST_F(SharedFolders, ARemovedMemberGetsNothingMoreFromThePagesThatAreStillOpen) {
  makeTrip();
  post("a.jpg", photo(2));
  guest.openList();
  guest.tap({"Trip"});
  guest.openMenu("a.jpg");

  const QString name = "User " + QString::number(kGuest);
  owner.openList();
  owner.tap({"Trip", "sub", kMembers});
  EXPECT_TRUE(owner.driver.sees(name));
  owner.phone.screenshot("members");
  owner.tap({"删除成员"});
  EXPECT_FALSE(owner.driver.sees(kRemoveMark.nth(1)));
  owner.tap({kRemoveMark});
  owner.phone.screenshot("members-remove");
  const double buttonBelow = owner.driver.frameOf("解散共享目录").top();
  world.refuse("245204");
  owner.tap({"移除"});
  owner.tapFor("确定踢出", "踢出失败: 77777");
  owner.tap({kRemoveMark, "移除"});
  owner.tapFor("确定踢出", "踢出成功");
  EXPECT_FALSE(owner.driver.sees(name) || owner.driver.sees("取消"));
  EXPECT_LT(owner.driver.frameOf("解散共享目录").top(), buttonBelow);
  owner.back();
  owner.back();
  owner.tap({kMembers});
  EXPECT_FALSE(owner.driver.sees(name) || owner.driver.sees("删除成员"));

  guest.tapFor("下载", "已添加到下载队列");
  const auto unfinished = [] { return ZVDownloadManager::sharedInstance()->processList().size(); };
  EXPECT_EQ(guest.phone.get(unfinished), 1);
  EXPECT_TRUE(guest.driver.sees("目录不存在，或您已无法访问"));
  guest.back();
  EXPECT_TRUE(guest.driver.sees("暂时没有共享目录"));
}

TEST_F(SharedFolders, ARemovedMemberAddsNothingFromAPageThatIsStillOpen) {
  makeTrip();
  world.addFile("own.txt", "own", {}, kGuest);
  guest.roll.addFile("lake.jpg", photo(1), 1'425'787'200);
  guest.openList();
  guest.tap({"Trip"});
  as(kOwner, [&](AlbumCaller& user) { user.leave(trip, kGuest); });
  guest.tap({"添加文件", "own.txt", "本地", kUnchecked, "共享"});
  guest.driver.wait(60);
  EXPECT_EQ(listing(), "sub/");
}

TEST_F(SharedFolders, ARemovedMemberLeavesAListThatWasLoadedDuringTheQuestion) {
  makeTrip();
  owner.openList();
  owner.tap({"Trip", kMembers});
  const QString name = "User " + QString::number(kGuest);
  const double y = owner.driver.frameOf(name).center().y();
  owner.driver.drag({300, y}, {180, y});
  owner.tap({"移除"});
  owner.phone.run(
      [] { base::shared<ZelvarSDK>()->listsChanged({.kinds = CloudLists::sharedFolders}); });
  owner.driver.wait(4);
  owner.tapFor("确定踢出", "踢出成功");
  EXPECT_FALSE(owner.driver.sees(name));
}

TEST_F(SharedFolders, TheMemberPageShowsWhoHasJoinedSinceTheFolderWasListed) {
  as(kOwner, [&](AlbumCaller& user) { user.invite(trip = user.makeAlbum("Trip")); });
  owner.openList();
  owner.tap({"Trip"});
  as(kGuest, [&](AlbumCaller& user) { user.join(trip); });
  owner.tap({kMembers});
  EXPECT_TRUE(owner.driver.sees("User " + QString::number(kGuest)));
  EXPECT_TRUE(owner.driver.sees("删除成员"));
}

TEST_F(SharedFolders, WhoJoinsWhileMembersAreBeingRemovedIsShownAfterwards) {
  constexpr uint64_t kThird = kGuest + 1;
  makeTrip();
  owner.openList();
  owner.tap({"Trip", kMembers, "删除成员"});
  world.home.run([&] { world.home.cloud().addUser(kThird, "Third"); });
  as(kThird, [&](AlbumCaller& user) { user.join(trip); });
  owner.phone.run([] { base::shared<ZelvarSDK>()->cloudChanged(); });
  owner.driver.wait(6);
  EXPECT_FALSE(owner.driver.sees("Third"));
  owner.tap({"取消"});
  EXPECT_TRUE(owner.driver.sees("Third"));
  EXPECT_TRUE(owner.driver.sees("删除成员"));
}

TEST_F(SharedFolders, TheOutcomeReachesWhoeverHasGoneBackMeanwhile) {
  makeTrip();
  const auto answerLate = [&](const char* command) {
    world.home.faults().add(
        {.kind = service::AccessFault::Kind::late, .value = 6000, .command = command});
  };
  owner.openList();
  owner.tap({"Trip", kMembers, "名称"});
  owner.replaceText("Journey");
  answerLate("245228");
  owner.driver.tap("保存");
  owner.back();
  EXPECT_TRUE(owner.driver.sees("成员"));
  owner.driver.waitFor("Journey");

  answerLate("245202");
  owner.tap({"解散共享目录"});
  owner.driver.tap("解散共享目录");
  owner.driver.wait(1);
  owner.back();
  EXPECT_TRUE(owner.driver.sees(kMembers));
  owner.driver.waitFor("解散共享目录成功");
  owner.driver.wait(6);
  EXPECT_TRUE(owner.driver.sees("暂时没有共享目录"));

  owner.tap({"新建共享目录"});
  world.refuse("245200");
  owner.tapFor("下一步", "共享目录创建失败");
  answerLate("245200");
  owner.driver.tap("下一步");
  owner.driver.wait(1);
  owner.back();
  EXPECT_TRUE(owner.driver.sees("创建中"));
  owner.driver.wait(10);
  EXPECT_FALSE(owner.driver.sees("创建中"));
}

TEST_F(SharedFolders, LeavingAndDissolvingFromASubFolderMeanTheWholeSharedFolder) {
  makeTrip();
  for (const auto& [member, title] :
       {std::pair(&guest, QString("退出共享目录")), std::pair(&owner, QString("解散共享目录"))}) {
    SCOPED_TRACE(title.toStdString());
    member->openList();
    member->tap({"Trip", "sub", kMembers});
    EXPECT_FALSE(member->driver.sees("删除成员"));
    member->tap({title});
    EXPECT_TRUE(member->driver.sees("Trip")) << "the question names what will be lost";
    member->phone.screenshot("members-" + title);
    member->driver.tap(title);
    member->driver.waitFor(title + "成功");
    // No page of the folder that has gone asks for it once more.
    const size_t listings = world.home.faults().count("245222");
    member->driver.wait(6);
    EXPECT_EQ(world.home.faults().count("245222"), listings);
    EXPECT_TRUE(member->driver.sees("暂时没有共享目录"));
    EXPECT_EQ(albumsOf(member->phone.user()).dirs_size(), 0);
  }
}

TEST_F(SharedFolders, AnOpenPageKeepsItsRowsWithoutNetworkButNotOnceItsFolderIsDissolved) {
  makeTrip();
  post("a.txt", "a");
  guest.openList();
  guest.tap({"Trip"});
  world.setOnline(false);
  guest.pull();
  EXPECT_TRUE(guest.driver.sees("a.txt"));
  world.setOnline(true);
  as(kOwner, [&](AlbumCaller& user) {
    zelvar::ShareDirDirDeleteMsgReq request;
    request.set_dirkey(trip);
    user.ask<zelvar::ShareDirDirDeleteMsgRsp>(245202, request);
  });
  guest.pull();
  guest.driver.wait(6);
  EXPECT_FALSE(guest.driver.sees("a.txt") || guest.driver.sees("添加文件"));
  EXPECT_TRUE(guest.driver.sees("目录不存在，或您已无法访问")) << "also when the toast has gone";
  guest.phone.screenshot("dissolved");
}

TEST_F(SharedFolders, WhoHasBeenRemovedCanStillLeave) {
  makeTrip();
  guest.openList();
  guest.tap({"Trip", kMembers, "退出共享目录"});
  as(kOwner, [&](AlbumCaller& user) { user.leave(trip, kGuest); });
  guest.driver.tap("退出共享目录");
  guest.driver.waitFor("退出共享目录成功");
  guest.driver.wait(6);
  EXPECT_TRUE(guest.driver.sees("暂时没有共享目录"));
}

TEST_F(SharedFolders, ARowShowsTheAvatarsOfTheFirstFourMembersAndNoneAfterReuse) {
  const std::vector<std::pair<QString, int>> cases = {
      {"x", 1}, {"xx", 2}, {"x-xxx", 3}, {"xxxxx", 4}, {"----x", 0}};  // x has an avatar
  std::vector<std::shared_ptr<ZVShareDocGroupCell>> rows;
  owner.phone.run([&] {
    for (const auto& [members, count] : cases) {
      ZelvarUserList users;
      for (const QChar member : members) {
        users << std::make_shared<ZelvarUser>();
        if (member == 'x') users.last()->setLogo("http://10.0.0.1:8000/gone");
      }
      const auto dir = std::make_shared<ZelvarDir>();
      dir->setName(members);
      dir->setUserList(users);
      rows.push_back(owner.home.view()->add(std::make_shared<ZVShareDocGroupCell>()));
      rows.back()->setFrame({0, 30 + 55. * static_cast<double>(rows.size()), 375, 55});
      rows.back()->setCurrentCellItem(dir);
      rows.back()->showUserLogos();
      rows.back()->willDisplay();
    }
  });
  owner.driver.wait(2);
  owner.phone.screenshot("avatars");
  const auto avatars = [&] { return owner.driver.pictures().count("user_avatar"); };
  for (size_t i = 0; i < rows.size(); ++i) {
    const auto before = avatars();
    owner.phone.run([&] { rows[i]->prepareForReuse(); });
    EXPECT_EQ(before - avatars(), cases[i].second) << i;
  }
  owner.phone.run([&] { rows.clear(); });
}

}  // namespace
