// What comes from other users and other apps, through the whole app: invitations, share links and
// files that are handed over.
#include <QRegularExpression>

#include "app/common/files/ZVFileManager.h"
#include "app/common/items/CloudItems.h"
#include "app/services/local/ZVLocalFileManager.h"
#include "app/services/tasks/upload/ZVUploadManager.h"
#include "app/shared/share/ZVShareDocGroupsManager.h"
#include "app/shell/testing/RealAppTest.h"
#include "app/testing/CloudListing.h"
#include "base/Log.h"
#include "companions/KXApp.h"
#include "platform/events/Application.h"
#include "platform/foundation/files/Files.h"
#include "platform/foundation/files/Folders.h"
#include "platform/net/NetworkFacts.h"
#include "platform/photos/PhotoLibrary.h"
#include "platform/ui/pages/Keys.h"
#include "samples/Photo.h"
#include "sdk/cloud/facade/ZelvarSDK.h"
#include "sdk/cloud/protocol/note.pb.h"
#include "service/account/AlbumCaller.h"

namespace app::testing {
namespace {

using platform::Application;
using service::AlbumCaller;

class Sharing : public RealAppTest {
 protected:
  Sharing()
      : RealAppTest({}, [] {
          platform::photos::PhotoLibrary::shared()->setAuthorization(
              platform::photos::Authorization::denied);
        }) {
    driver.wait(4);
  }

  void asFriend(const std::function<void(AlbumCaller&)>& work) {
    world.home.run([&] {
      AlbumCaller caller(world.home.cloud(), World::kOtherUser);
      work(caller);
    });
  }
  void open(const std::string& link) {
    phone.run([&] { Application::shared()->openUrl(platform::Url(link.c_str())); });
    driver.wait(1);
  }
  void join(const std::string& invitation) {
    open(invitation);
    tap({"加入"});
  }
  /// Gives the path of the user's own file.
  QString drop(const std::string& name, const std::string& content) {
    const QString path = QString::fromStdString(phone.folder() / name);
    phone.run([&] {
      platform::files::replace(path, QByteArray::fromStdString(content));
      Application::shared()->openFile(path);
    });
    return path;
  }
  QStringList receivedFiles() {
    return phone.get([] {
      QStringList names = platform::files::list(platform::documentsFolder() + "/Inbox");
      const QString folder = ZVFileManager::openInCacheDir() + '/';
      for (const QString& name : platform::files::list(folder)) {
        if (platform::files::isFolder(folder + name)) names << platform::files::list(folder + name);
      }
      return names;
    });
  }
  void tap(std::initializer_list<ui::Target> targets) {
    for (const ui::Target& target : targets) {
      driver.waitFor(target);
      driver.settle();
      driver.tap(target);
      driver.wait(4);
    }
  }
  void back() {
    phone.run(ui::goBack);
    driver.wait(2);
  }
  QString history() {
    return phone.get([] {
      QStringList names;
      for (const auto& dir : ZVFileManager::openInFileDirs<ZelvarDir>()) names << dir->name();
      return names.join(' ');
    });
  }
};

TEST_F(Sharing, AnInvitationJoinsAndNewsLightTheMeTab) {
  std::string album, link;
  asFriend([&](AlbumCaller& user) { link = user.invite(album = user.makeAlbum("Trip")); });
  open("zelvar://group_join?dir_key=00");
  driver.tap("加入");
  driver.waitFor("目录不存在，或您已无法访问");

  open(link);
  phone.screenshot("invitation");
  tap({"取消"});
  EXPECT_FALSE(driver.sees("Trip"));
  // A second invitation comes back to the list that is open.
  join(link);
  tap({"Trip"});
  join(link);
  driver.waitFor("新建共享目录");
  back();
  EXPECT_FALSE(driver.sees("新建共享目录") || driver.sees("添加文件"));

  const auto hasDot = [&] {
    return phone.get([] { return ZVShareDocGroupsManager::sharedInstance()->showAtTopThumb(); });
  };
  EXPECT_FALSE(hasDot());
  asFriend([&](AlbumCaller& user) { user.post(album, AlbumCaller::fileNamed("plan.txt")); });
  driver.wait(4);
  phone.screenshot("tab-dot");
  EXPECT_TRUE(hasDot());
  open("zelvar://share_group");
  tap({"Trip"});
  EXPECT_TRUE(driver.sees("plan.txt"));

  for (const char* name : {"map.txt", "tickets.txt"}) {
    asFriend([&](AlbumCaller& user) { user.post(album, AlbumCaller::fileNamed(name)); });
    driver.waitFor(name);
    driver.wait(4);
  }
  zelvar::ShareDirDirModifyMsgReq rename;
  rename.set_dirkey(album);
  rename.set_dir_name("Journey");
  asFriend([&](AlbumCaller& user) { user.ask<zelvar::ShareDirDirModifyMsgRsp>(245201, rename); });
  driver.waitFor("Journey");
  driver.wait(4);
  back();
  EXPECT_FALSE(driver.sees(ui::picture("ic_reddot"))) << "the open page has shown the news";
}

TEST_F(Sharing, MembersHearOfAllNewsAtOnceAndOfABurstOnce) {
  std::string album;
  std::string link;
  asFriend([&](AlbumCaller& user) { link = user.invite(album = user.makeAlbum("Trip")); });
  const auto hasDot = [] { return ZVShareDocGroupsManager::sharedInstance()->showAtTopThumb(); };
  join(link);
  for (const char* name : {"map", "plan"}) {
    back();
    EXPECT_FALSE(phone.get(hasDot));
    const size_t before = world.home.faults().count("245205");
    asFriend([&](AlbumCaller& user) {
      for (int i = 0; i < 20; ++i) {
        user.post(album, AlbumCaller::fileNamed(name + std::to_string(i)));
      }
    });
    EXPECT_TRUE(driver.waitUntil(hasDot, 5));
    driver.wait(10);
    EXPECT_LE(world.home.faults().count("245205"), before + 3);
    open("zelvar://share_group");  // the folder itself stays closed
    driver.waitFor("Trip");
  }
  asFriend([&](AlbumCaller& user) {
    zelvar::ShareDirDirDeleteMsgReq dissolve;
    dissolve.set_dirkey(album);
    user.ask<zelvar::ShareDirDirDeleteMsgRsp>(245202, dissolve);
  });
  driver.wait(5);
  EXPECT_FALSE(driver.sees("Trip"));
}

TEST_F(Sharing, AFriendJoinsWithTheLinkThatAPartnerAppWasHanded) {
  phone.run([] { companions::CompanionApp::install<companions::KXApp>(); });
  open("zelvar://share_group");
  tap({"新建共享目录", "下一步", "KX邀请好友"});
  phone.screenshot("invitation");
  tap({"同意"});
  const QString link = phone.get([] { return ui::Screen::main().host()->clipboardText(); });

  Phone& other = world.addPhone(realApp({.user = World::kOtherUser}, [] {
    platform::photos::PhotoLibrary::shared()->setAuthorization(
        platform::photos::Authorization::denied);
  }));
  other.run([&] { Application::shared()->openUrl(platform::Url(link)); });
  other.driver().waitFor("加入");
  other.driver().tap("加入");
  other.driver().waitFor(ui::containing("新建的共享目录"));
}

TEST_F(Sharing, TheKeysOfLinksStayOutOfTheLog) {
  std::string log;
  base::setLogLevel(base::LogLevel::debug);
  base::setLogHook([&](const base::LogLine& line) { log.append(line.text) += '\n'; });
  const std::shared_ptr<void> unhook(nullptr, [](void*) {
    base::setLogHook(nullptr);
    base::setLogLevel(base::LogLevel::warning);
  });
  open("zelvar://group_join?dir_key=aaaac0ffee&group_key=bbbbc0ffee");
  open("zelvar://savefile?title=a.txt&share_key=ccccc0ffee");
  tap({"保存"});
  for (const char* start : {"aaaa…", "bbbb…", "cccc…"}) {
    EXPECT_NE(log.find(start), std::string::npos) << start;
  }
  EXPECT_EQ(log.find("c0ffee"), std::string::npos) << log;
}

TEST_F(Sharing, ADroppedFileIsUploadedAndTheOriginalStays) {
  const std::string docs = world.addFolder("docs");
  const std::string picture = samples::Photo().jpeg();
  const QString original = drop("my lake.jpg", picture);
  tap({"选择其它路径", "docs", "确定"});
  phone.screenshot("save-picture");
  driver.tap(driver.frameOf("保存").center(), 2);
  driver.wait(20);
  EXPECT_EQ(cloudListing(world, docs), "my lake.jpg");
  EXPECT_TRUE(driver.sees("docs") && driver.sees("my lake.jpg"));
  EXPECT_FALSE(driver.sees("Zelvar文件"));
  EXPECT_EQ(base::readFile(original.toStdString()), picture);
}

TEST_F(Sharing, AFileThatIsDroppedOnAnOpenFolderGoesThere) {
  const std::string docs = world.addFolder("docs");
  tap({"文件", "docs"});
  drop("a.txt", "a");
  tap({"保存"});
  driver.wait(10);
  EXPECT_EQ(cloudListing(world, docs), "a.txt");
  back();
  drop("b.txt", "b");
  tap({"保存"});
  driver.wait(10);
  EXPECT_EQ(cloudListing(world), "b.txt docs/");
}

TEST_F(Sharing, AFolderThatWasDeletedSinceIsNotOfferedAgain) {
  const std::string docs = world.addFolder("docs");
  drop("a.txt", "a");
  tap({"选择其它路径", "docs", "确定", "保存"});
  driver.wait(10);
  EXPECT_EQ(cloudListing(world, docs), "a.txt");
  phone.await<platform::Error>([&](auto done) {
    const auto dir = std::make_shared<ZelvarDir>();
    dir->setDirkey(QByteArray::fromStdString(docs));
    dir->setPdirkey(rootZelvarDir()->dirkey());
    base::shared<ZelvarSDK>()->deleteDir({dir}, {}, done);
  });
  drop("b.txt", "b");
  tap({"保存"});
  driver.wait(10);
  EXPECT_EQ(cloudListing(world), "b.txt");
}

TEST_F(Sharing, FilesGoIntoTheFolderThatWasJustMadeForThem) {
  drop("a.txt", "a");
  tap({"选择其它路径", "新建文件夹"});
  driver.type("Trip");
  // The cache learns of the folder only from its parent's list.
  world.home.faults().add(
      {.kind = service::AccessFault::Kind::late, .value = 10'000, .times = 5, .command = "2222"});
  tap({"确定", "确定"});
  EXPECT_TRUE(driver.sees("Trip"));
  tap({"保存"});
  drop("b.txt", "b");
  tap({"保存"});
  driver.wait(60);
  EXPECT_EQ(cloudListing(world), "Trip/");
}

TEST_F(Sharing, TwoFilesOfOneNameInOneSecondBothArriveOnceTheNetworkIsBack) {
  world.setOnline(false);
  for (const char* content : {"first", "second"}) {
    drop("a.txt", content);
    driver.wait(0.01);
  }
  driver.wait(2);
  tap({"保存", "保存"});
  EXPECT_FALSE(driver.sees("Zelvar文件"));
  world.setOnline(true);
  driver.wait(60);
  EXPECT_EQ(cloudListing(world), "a(1).txt a.txt");
}

TEST_F(Sharing, FilesThatAreDroppedTogetherAreOfferedTogetherWheneverTheyCome) {
  const auto dropTwo = [&](const std::string& first, const std::string& second) {
    drop(first, first);
    drop(second, second);
    driver.wait(3);
  };
  const auto inbox = [&] {
    return phone.get([] { return platform::files::list(platform::documentsFolder() + "/Inbox"); });
  };
  dropTwo("a.txt", "b.txt");
  EXPECT_TRUE(driver.sees("a.txt 等2个文件"));
  tap({"保存"});
  driver.wait(10);
  EXPECT_EQ(cloudListing(world), "a.txt b.txt");

  phone.signOut();
  dropTwo("c.txt", "d.txt");
  EXPECT_EQ(inbox().size(), 2);
  phone.signIn(World::kUser);
  driver.wait(4);
  tap({"保存"});
  driver.wait(10);
  EXPECT_EQ(cloudListing(world), "a.txt b.txt c.txt d.txt");

  // The next user gets nothing of this one's.
  dropTwo("e.txt", "f.txt");
  phone.signOut();
  phone.signIn(World::kOtherUser);
  driver.wait(4);
  EXPECT_FALSE(driver.sees("Zelvar文件"));
  EXPECT_EQ(inbox(), QStringList());
}

TEST_F(Sharing, AFileThatCannotBeCopiedIsNamed) {
  phone.run([] {
    const QString inbox = platform::documentsFolder() + "/Inbox";
    platform::files::remove(inbox);
    ASSERT_TRUE(platform::files::replace(inbox, "in the way"));
  });
  drop("film.mp4", "film");
  driver.waitFor("无法接收“film.mp4”，请检查设备存储空间");
}

TEST_F(Sharing, TheCopyOfADroppedFileGoesWithThePageOrWithTheRecordOfItsUpload) {
  const auto copies = [&] {
    return phone.get([] {
      const QStringList names = platform::files::list(ZVFileManager::openInCacheDir());
      return names.filter(QRegularExpression("^[0-9]+$")).size();
    });
  };
  drop("a.txt", "not wanted after all");
  driver.waitFor("Zelvar文件");
  EXPECT_EQ(copies(), 1);
  tap({"取消"});
  EXPECT_EQ(copies(), 0);

  world.refuse("2301");
  for (const char* name : {"refused.txt", "wanted.txt"}) {
    drop(name, name);
    tap({"保存"});
    driver.wait(20);
  }
  EXPECT_EQ(cloudListing(world), "wanted.txt");
  EXPECT_EQ(copies(), 1);  // to be tried again; the other one is a download now
  phone.run([] {
    const auto& uploads = ZVUploadManager::sharedInstance();
    const ZelvarFilePtr wanted = uploads->finishList().front()->file();
    EXPECT_TRUE(ZVLocalFileManager::hasDownloadFile(*wanted));
    ZVLocalFileManager::clearCache();
    EXPECT_FALSE(ZVLocalFileManager::hasLocalFile(*wanted));
    uploads->cleanAllFailedTask();
  });
  driver.wait(1);
  EXPECT_EQ(copies(), 0);
}

TEST_F(Sharing, AKillLeavesOnlyTheCopiesThatUploadsNeed) {
  world.setOnline(false);
  drop("saved.txt", "saved");
  tap({"保存"});
  drop("shown.txt", "shown");
  drop("next.txt", "next");
  driver.waitFor("shown.txt 等2个文件");
  driver.wait(1);
  EXPECT_EQ(receivedFiles(), QStringList({"saved.txt", "next.txt", "shown.txt"}));

  phone.restart();
  driver.wait(5);
  EXPECT_EQ(receivedFiles(), QStringList("saved.txt"));
  world.setOnline(true);
  phone.signOut();
  phone.signIn(World::kOtherUser);
  phone.restart();
  driver.wait(5);
  phone.signOut();
  phone.signIn(World::kUser);
  driver.wait(60);
  EXPECT_EQ(cloudListing(world), "saved.txt");
}

TEST_F(Sharing, ADamagedListOfUploadsCostsNoFileThatMayWaitInIt) {
  world.setOnline(false);
  drop("saved.txt", "saved");
  tap({"保存"});
  drop("shown.txt", "shown");
  driver.waitFor("shown.txt");
  const QStringList stores = phone.get([] {
    QStringList paths;
    for (const QString& name : ZVFileManager::uploadTaskDBNamesOfAllUsers()) {
      paths << platform::libraryFolder() + '/' + name;
    }
    return paths;
  });
  ASSERT_FALSE(stores.isEmpty());
  phone.kill();
  for (const QString& store : stores) {
    for (const QString& file : platform::files::list(store)) {
      if (file.startsWith("MANIFEST")) platform::files::replace(store + '/' + file, "damaged");
    }
  }
  phone.start();
  driver.wait(5);
  EXPECT_EQ(receivedFiles(), QStringList({"saved.txt", "shown.txt"}));

  // It costs no order either: what comes after the repair goes again.
  drop("later.txt", "later");
  driver.waitFor("later.txt");
  phone.restart();
  driver.wait(5);
  EXPECT_EQ(receivedFiles(), QStringList({"saved.txt", "shown.txt"}));
}

TEST_F(Sharing, AKillKeepsAnUploadWhoseFileCouldNotLeaveTheInbox) {
  phone.run([] {
    const QString folder = ZVFileManager::openInCacheDir();
    platform::files::remove(folder);
    ASSERT_TRUE(platform::files::replace(folder, "in the way"));
  });
  world.setOnline(false);
  drop("saved.txt", "saved");
  tap({"保存"});
  phone.restart();
  driver.wait(5);
  world.setOnline(true);
  driver.wait(60);
  EXPECT_EQ(cloudListing(world), "saved.txt");
}

TEST_F(Sharing, OnACellularNetworkTheUserSaysWhenToUpload) {
  phone.run([] {
    auto facts = platform::NetworkFacts::current();
    facts.status = decltype(facts.status)::cellular;
    platform::NetworkFacts::set(facts);
  });
  for (const auto& [name, choice] : {std::pair("later.txt", "等待WiFi"), {"now.txt", "立即上传"}}) {
    drop(name, name);
    tap({"保存", choice});
  }
  driver.wait(30);
  EXPECT_EQ(cloudListing(world), "now.txt");
}

TEST_F(Sharing, AShareLinkIsSavedIntoOneOfTheLastFourFolders) {
  zelvar::ZelvarShareAddV2MsgReq request;
  request.add_files()->set_file_id(world.addFile("plan.pdf", "plan", {}, World::kOtherUser));
  std::string link;
  asFriend([&](AlbumCaller& user) {
    const auto page = user.ask<zelvar::ZelvarShareAddV2MsgRsp>(12100, request).share_link();
    link = "zelvar://savefile?title=plan.pdf&share_key=" + page.substr(page.rfind('/') + 1);
  });
  std::map<std::string, std::string> folders;
  for (const char* name : {"A", "B", "C", "D"}) folders[name] = world.addFolder(name);

  open("zelvar://save?title=no-key.txt");
  phone.screenshot("save-first");
  driver.tap("保存");
  driver.waitFor("不支持保持该文件");
  tap({"取消"});

  open(link + "&file_size=4");
  for (const auto& [name, key] : folders) tap({"选择其它路径", name.c_str(), "确定"});
  tap({"Zelvar/A"});
  phone.screenshot("save-link");
  world.refuse("12005");
  driver.tap("保存");
  driver.waitFor("转存失败!");
  EXPECT_EQ(history(), "A C B D");

  // The client asks again, and does not know that it was done.
  world.home.faults().add({.kind = service::AccessFault::Kind::closeAfter, .command = "12005"});
  tap({"Zelvar/C", "保存"});
  EXPECT_EQ(cloudListing(world, folders["C"]), "plan.pdf");
  EXPECT_EQ(cloudListing(world, folders["A"]), "");
  EXPECT_TRUE(driver.sees("C") && driver.sees("plan.pdf"));
}

TEST_F(Sharing, ASharedNoteIsSavedToTheNotes) {
  zelvar::ZelvarShareAddV2MsgReq request;
  std::string link;
  asFriend([&](AlbumCaller& user) {
    zelvar::NoteAddMsgReq note;
    note.set_title("Recipe");
    request.add_note_ids(user.ask<zelvar::NoteAddMsgRsp>(14001, note).note_id());
    link = user.ask<zelvar::ZelvarShareAddV2MsgRsp>(12100, request).share_link();
  });
  open("zelvar://savefile?title=Recipe&kind=note&share_key=" + link.substr(link.rfind('/') + 1));
  driver.waitFor("Recipe");
  EXPECT_TRUE(driver.sees("笔记"));
  EXPECT_FALSE(driver.sees("选择其它路径"));
  phone.screenshot("save-note");
  driver.tap("保存");
  driver.waitFor("转存成功");
  driver.wait(4);
  EXPECT_FALSE(driver.sees("保存到："));
  world.inCloud([](service::CloudCaller& user) {
    const auto notes =
        user.ask<zelvar::NoteInfoListGetMsgRsp>(14030, zelvar::NoteInfoListGetMsgReq());
    ASSERT_EQ(notes.notes_size(), 1);
    EXPECT_EQ(notes.notes(0).basic_info().title(), "Recipe");
  });
}

}  // namespace
}  // namespace app::testing
