#include "app/common/items/CloudItems.h"
#include "app/common/settings/CommonSources.h"
#include "app/services/local/ZVLocalFileManager.h"
#include "app/services/tasks/TaskStartup.h"
#include "app/services/tasks/notes/ZVNoteTaskManager.h"
#include "app/services/tasks/notes/ZelvarNoteWrapper.h"
#include "app/shared/actions/UploadChooseDirectoryViewController.h"
#include "app/shared/actions/ZVUIAddStarFileAction.h"
#include "app/shared/actions/ZVUIDeleteFilesAction.h"
#include "app/shared/actions/ZVUIDownloadAction.h"
#include "app/shared/actions/ZVUIMoveFileAction.h"
#include "app/shared/actions/ZVUIRenameFileAction.h"
#include "app/testing/AppTest.h"
#include "app/testing/CloudListing.h"
#include "platform/events/Application.h"
#include "platform/net/NetworkFacts.h"
#include "platform/ui/pages/NavigationController.h"
#include "platform/ui/text/TextInput.h"
#include "sdk/cloud/facade/ZelvarSDK.h"
#include "sdk/cloud/model/ZelvarSDKModel.h"

namespace {

using app::testing::cloudListing;
using platform::Error;
using Chooser = UploadChooseDirectoryViewController;

class Caller final : public ui::ViewController, public UploadChooseDirectoryViewControllerDelegate {
 public:
  void didCancel(Chooser& chooser) override { chooser.dismiss(true); }
  void didConfirmChoose(Chooser& chooser, const ZelvarDirPtr& dir) override {
    chosen = dir;
    chooser.dismiss(true);
  }
  ZelvarDirPtr chosen;
};

class Actions : public app::testing::AppTest {
 protected:
  Actions() : AppTest({.services = tasks::services, .launched = tasks::startTransfers}) {
    driver.waitUntil([] { return rootZelvarDir() != nullptr; });
  }

  /// Folders first, each kind by name.
  ZelvarItemList itemsIn(const std::string& folder = {}) {
    return std::get<0>(phone.await<ZelvarItemList>([&](auto done) {
      const auto key =
          folder.empty() ? rootZelvarDir()->dirkey() : QByteArray::fromStdString(folder);
      base::shared<ZelvarSDK>()->fetchDirFileList(
          key, [done](ZelvarDirList dirs, ZelvarFileList files, bool finished, auto, auto) {
            std::ranges::sort(dirs, {}, &ZelvarItem::name);
            std::ranges::sort(files, {}, &ZelvarItem::name);
            ZelvarItemList items(dirs.begin(), dirs.end());
            if (finished) done(items << ZelvarItemList(files.begin(), files.end()));
          });
    }));
  }
  service::AccessFaults& faults() { return world.home.faults(); }
  void askToDelete(const ZelvarItemList& items) {
    phone.run([&] {
      ZVUIDeleteFilesAction::deleteItems(items, page,
                                         [this](const Error& error) { result = error; });
    });
    driver.settle();
  }
  void askToRename(const ZelvarItemPtr& item) {
    phone.run([&] {
      ZVUIRenameFileAction::executeInViewController(page, item, [this](bool success, auto name) {
        attempts << (success ? "+" : "-") + name;
      });
    });
    driver.settle();
  }
  void enterName(const QString& shown, const QString& name) {
    driver.waitFor(shown);
    driver.settle();
    driver.erase(static_cast<int>(shown.size()));
    driver.type(name);
    driver.tap("确定");
  }

  Caller& page = phone.show<Caller>();
  std::optional<Error> result;
  QStringList attempts;
};

TEST(DeleteTitle, NamesWhatTheItemsHaveInCommon) {
  const auto file = [](const char* name, int type) -> ZelvarItemPtr {
    const auto made = std::make_shared<ZelvarFile>();
    made->setName(name);
    made->setType(type);
    return made;
  };
  const auto folder = std::make_shared<ZelvarDir>();
  folder->setName("looks like.jpg");
  const std::pair<ZelvarItemList, const char*> cases[] = {
      {{file("a", 2), file("b.jpg", 0)}, "删除2张照片"},
      {{file("a.mp4", 0)}, "删除1个视频"},
      {{file("a", 6)}, "删除1条笔记"},
      {{file("a", 3)}, "删除1首音乐"},
      {{folder, folder}, "删除2个文件夹"},
      {{file("a", 2), file("b", 1)}, "删除2项"},
      {{file("a", 1), file("b", 5)}, "删除2个文件"},
      {{}, ""},
  };
  for (const auto& [items, title] : cases) {
    EXPECT_EQ(ZVUIDeleteFilesAction::deleteTitle(items).toStdString(), title);
  }
}

TEST_F(Actions, DeletesInBatchesAndReportsTheFirstError) {
  for (int i = 100; i < 350; ++i) world.addFile(std::to_string(i) + ".txt", "text");
  const ZelvarItemList items = itemsIn();
  phone.run([] { currentLoginUser()->setMaxBatchFileDeleteNumber(0); });
  askToDelete(items);
  driver.tap("取消");
  driver.settle();
  EXPECT_EQ(faults().count("2509"), 0u);

  world.refuse("2509");
  askToDelete(items);
  EXPECT_TRUE(driver.sees("删除文件30天内可在回收站找回"));
  driver.tap("删除250个文件");
  driver.waitFor("部分文件删除失败");
  EXPECT_EQ(faults().count("2509"), 3u);
  EXPECT_EQ(result.value().code, 77777);
  EXPECT_EQ(itemsIn().size(), 100);
}

TEST_F(Actions, DeletesNotesAndFilesOfOneBatch) {
  world.addFile("a.txt", "text");
  auto [note, error] = phone.await<ZelvarNotePtr, Error>([](auto done) {
    const auto draft = std::make_shared<ZelvarNote>();
    draft->setName("note");
    base::shared<ZelvarSDK>()->addNote(draft, done);
  });
  ASSERT_FALSE(error);
  askToDelete(itemsIn() << note);
  EXPECT_FALSE(driver.sees("删除文件30天内可在回收站找回")) << "the bin takes no notes";
  EXPECT_TRUE(driver.sees("笔记删除后无法找回"));
  driver.tap("删除2项");
  driver.waitFor("删除成功");
  EXPECT_EQ(cloudListing(world), "");
  EXPECT_EQ(faults().count("14002"), 1u);
}

TEST_F(Actions, StarsAllOfNotesAndFiles) {
  for (const char* name : {"a.txt", "b.txt"}) world.addFile(name, name);
  ZelvarFileList items = actions::itemsOf<ZelvarFile>(itemsIn());
  for (int number = 0; number < 2; ++number) {
    const auto [note, error] = phone.await<ZelvarNotePtr, Error>([](auto done) {
      const auto draft = std::make_shared<ZelvarNote>();
      draft->setName("note");
      base::shared<ZelvarSDK>()->addNote(draft, done);
    });
    items << note;
  }
  phone.run([&] { ZVUIAddStarFileAction::starFile(items, true); });
  driver.waitFor("收藏成功");
  EXPECT_EQ(cloudListing(world), "a.txt* b.txt*");
  const auto [notes, error] = phone.await<ZelvarNoteList, Error>(
      [](auto done) { base::shared<ZelvarSDK>()->fetchStarNoteList(done); });
  EXPECT_EQ(notes.size(), 2);
}

TEST_F(Actions, StarsHoweverManyFilesAreChosen) {
  // Their names alone are more than one request may hold.
  constexpr int kFiles = 2500;
  for (int number = 0; number < kFiles; ++number) {
    world.addFile(std::string(210, 'n') + std::to_string(number), "text");
  }
  const auto files = actions::itemsOf<ZelvarFile>(itemsIn());
  phone.run([&] { ZVUIAddStarFileAction::starFile(files, true); });
  driver.waitFor("收藏成功");
  const auto [starred] = phone.await<qsizetype>([](auto done) {
    const auto count = std::make_shared<qsizetype>(0);
    base::shared<ZelvarSDK>()->fetchStarFileList(
        [=](const ZelvarFileList& page, bool, bool finished, auto, const Error& error) {
          *count += page.size();
          if (finished || error) done(*count);
        });
  });
  EXPECT_EQ(starred, kFiles);
}

TEST_F(Actions, ADeletedNoteDoesNotComeBackWithItsUnsentSave) {
  const auto wrapper = std::make_shared<ZelvarNoteWrapper>(nullptr);
  phone.run([&] { wrapper->saveNoteWithTitle("note", "one", {}); });
  driver.waitUntil(
      [&] { return ZVNoteTaskManager::sharedInstance()->updateNoteWrapper(*wrapper); });
  world.refuse("14003");
  phone.run([&] { wrapper->saveNoteWithTitle("note", "two", {}); });
  driver.wait(5);
  askToDelete({wrapper->note()});
  driver.tap("删除1条笔记");
  driver.waitFor("删除成功");
  phone.restart();
  driver.wait(10);
  EXPECT_EQ(faults().count("14003") + faults().count("14001"), 2u);
}

TEST_F(Actions, MovesItemsOutOfSeveralFolders) {
  const std::string one = world.addFolder("one");
  const std::string target = world.addFolder("target");
  world.addFile("a.txt", "a");
  world.addFile("b.txt", "b", one);
  world.addFile("c.txt", "c", target);
  const ZelvarItemList items = itemsIn().mid(2) + itemsIn(one) + itemsIn(target);
  const auto [error] = phone.await<Error>([&](auto done) {
    ZVUIMoveFileAction::moveItems(items, QByteArray::fromStdString(target), done);
  });
  EXPECT_FALSE(error);
  driver.waitFor("移动成功");
  EXPECT_EQ(cloudListing(world, target), "a.txt b.txt c.txt");
  EXPECT_EQ(faults().count("2618"), 2u);
}

TEST_F(Actions, SendsNoFurtherBatchForTheNextUser) {
  for (const char* name : {"a", "b", "c"}) world.addFile(name, name);
  const ZelvarItemList items = itemsIn();
  phone.run([] { currentLoginUser()->setMaxBatchFileDeleteNumber(1); });
  faults().add({.kind = service::AccessFault::Kind::late, .value = 2'000, .command = "2509"});
  askToDelete(items);
  driver.tap("删除3个文件");
  ASSERT_TRUE(driver.waitUntil([&] { return faults().count("2509") == 1; }));
  phone.run([] { CommonSources::setCurrentUin(app::testing::World::kOtherUser); });
  ASSERT_TRUE(driver.waitUntil([&] { return result.has_value(); }));
  EXPECT_TRUE(*result);
  EXPECT_EQ(cloudListing(world), "b c");
}

TEST_F(Actions, DownloadAsksAboutFoldersAndTheCellularNetwork) {
  world.addFolder("folder");
  world.addFile("a.txt", "text");
  const ZelvarItemList items = itemsIn();
  const auto download = [&](const ZelvarItemList& chosen, const char* question,
                            const char* answer) {
    phone.run([&] { ZVUIDownloadAction::downloadFiles(chosen, page); });
    driver.waitFor(ui::containing(question));
    driver.settle();
    driver.tap(answer);
    driver.settle();
  };
  const auto isLocal = [&] {
    return ZVLocalFileManager::hasLocalFile(static_cast<ZelvarFile&>(*items[1]));
  };
  phone.run([] {
    auto facts = platform::NetworkFacts::current();
    facts.status = platform::NetworkFacts::cellular;
    platform::NetworkFacts::set(facts);
  });
  driver.wait(5);
  download({items[0]}, "文件夹暂时不支持存到本地", "确定");
  download({items[1]}, "非WiFi", "取消");
  EXPECT_FALSE(driver.waitUntil(isLocal, 5));

  download(items, "是否继续下载其它文件", "继续");
  driver.tap("继续");
  driver.waitFor("已添加到下载队列");
  EXPECT_TRUE(driver.waitUntil(isLocal));
}

TEST_F(Actions, RenameAsksAgainUntilANameIsAccepted) {
  world.addFile("a.tar.gz", "a");
  askToRename(itemsIn().first());
  EXPECT_FALSE(driver.isEnabled("确定"));
  phone.screenshot("rename");
  enterName("a.tar", "A.TAR");
  driver.waitFor("与原文件名相同");
  driver.wait(1);
  world.refuse("2605");
  enterName("A.TAR", "b");
  driver.waitFor("文件重命名失败");
  driver.wait(1);
  enterName("b", "c😀d.GZ");
  driver.waitFor("重命名成功");
  EXPECT_EQ(attempts, QStringList({"-A.TAR.gz", "-b.gz", "+cd.GZ"}));
  EXPECT_EQ(cloudListing(world), "cd.GZ");
}

TEST_F(Actions, AFolderIsRenamedWholeAndItsDialogClosesInTheBackground) {
  world.addFolder("★x.y");
  const ZelvarItemPtr folder = itemsIn().first();
  askToRename(folder);
  phone.run([] {
    platform::NotificationCenter::shared()->post(platform::kApplicationDidEnterBackground);
  });
  driver.settle();
  EXPECT_FALSE(driver.sees("重命名该文件夹"));

  askToRename(folder);
  phone.run([] { ui::TextInput::current()->editor().select({2, 0}); });
  for (const char* proposal : {"n", "ni"}) driver.compose(proposal);
  driver.commit("你");
  driver.type("😀z");
  driver.pressReturn();
  driver.waitFor("重命名成功");
  EXPECT_EQ(attempts, QStringList("+x你z.y"));
  EXPECT_EQ(cloudListing(world), "x你z.y/");
}

TEST_F(Actions, TheChooserCanBeLeftWhenThePageThatAskedHasGone) {
  phone.run([&] {
    const auto gone = std::make_shared<Caller>();
    page.present(Chooser::inNavigation({gone.get(), "确定"}), true);
  });
  driver.waitFor("取消");
  driver.settle();
  driver.tap("取消");
  driver.settle();
  EXPECT_FALSE(driver.sees("取消"));
}

TEST_F(Actions, TheChooserReadsItsFolderOnceThereIsANetwork) {
  world.addFolder("inner", world.addFolder("outer"));
  itemsIn();
  world.setOnline(false);
  phone.run([&] { page.present(Chooser::inNavigation({&page, "移动"}), true); });
  driver.wait(1);
  driver.tap("outer");
  driver.wait(5);
  EXPECT_FALSE(driver.sees("inner"));
  world.setOnline(true);
  driver.waitFor("inner");
}

TEST_F(Actions, TheChooserListsTheNewestFolderFirst) {
  for (const char* name : {"older", "newer"}) {  // the cache keeps them as they came
    world.addFolder(name);
    itemsIn();
    driver.wait(2);
  }
  phone.restart();
  auto& caller = phone.show<Caller>();
  phone.run([&] { caller.present(Chooser::inNavigation({&caller, "移动"}), true); });
  driver.waitFor("newer");
  driver.settle();
  EXPECT_LT(driver.frameOf("newer").top(), driver.frameOf("older").top());
}

TEST_F(Actions, TheChooserHidesWhatMovesAndOpensANewFolder) {
  const std::string outer = world.addFolder("outer");
  world.addFolder("moved", outer);
  const std::string inner = world.addFolder("inner", outer);
  world.addFile("一个名字很长很长很长很长很长很长很长很长很长的文件.pdf", "a", outer);
  const ZelvarItemPtr moved = itemsIn(outer)[1];
  phone.run([&] { page.present(Chooser::inNavigation({&page, "移动", 3, {moved}}), true); });
  driver.waitFor("outer");
  driver.settle();
  driver.tap("outer");
  driver.waitFor("inner");
  driver.settle();
  EXPECT_FALSE(driver.sees("moved"));
  EXPECT_TRUE(driver.sees("(3)"));
  phone.screenshot("chooser");
  driver.tap("inner");
  driver.waitFor("将文件保存到这里");
  driver.settle();
  phone.screenshot("chooser-empty");

  driver.tap("新建文件夹");
  driver.settle();
  driver.type("😀 ");
  EXPECT_FALSE(driver.isEnabled("确定")) << "nobody would see such a name";
  driver.erase(1);
  driver.type("a/b");
  driver.tap("确定");
  driver.waitFor("名称过长，或者名称包含非法字符");
  enterName("a/b", "new");
  driver.wait(3);
  driver.tap("移动");
  driver.settle();
  ASSERT_TRUE(page.chosen);
  EXPECT_EQ(page.chosen->name(), "new");
  EXPECT_EQ(cloudListing(world, inner), "new/");
  EXPECT_FALSE(driver.sees("新建文件夹"));

  const auto levels = [&](const ZelvarDirPtr& dir) {
    return phone.get([&] { return Chooser::stackViewControllers(dir, {}).size(); });
  };
  EXPECT_EQ(levels(page.chosen), 4u);
  page.chosen->setDirkey("unknown");
  EXPECT_EQ(levels(page.chosen), 1u);
}

}  // namespace
