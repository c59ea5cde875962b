#include "app/services/account/CloudSettingManager.h"
#include "app/services/tasks/notes/ZVNoteTaskManager.h"
#include "app/services/tasks/notes/ZelvarNoteWrapper.h"
#include "app/services/tasks/upload/ZVUploadManager.h"
#include "app/shared/share/ZVShareObject.h"
#include "app/shared/views/messages/ZVMessageTip.h"
#include "app/shell/patches/FixoraMgr.h"
#include "app/shell/tests/ShellTest.h"
#include "base/Files.h"
#include "base/testing/ResourceLimit.h"
#include "platform/foundation/Deployment.h"
#include "platform/foundation/UserDefaults.h"
#include "platform/foundation/files/Folders.h"
#include "platform/foundation/records/PropertyList.h"
#include "platform/net/NetworkFacts.h"
#include "platform/ui/controls/Button.h"
#include "platform/ui/view/Screen.h"
#include "sdk/cloud/facade/ZelvarSDK.h"
#include "sdk/cloud/model/ZelvarNote.h"
#include "sdk/link/log/QelZip.h"
#include "sdk/patch/package/SignedPackage.h"
#include "service/web/Patches.h"

namespace {

using namespace app::testing;
using platform::SigningKey;
using Files = std::map<std::string, std::string>;

constexpr auto kPlainText = "Copyright © Zelvar";
constexpr auto kPatchedText = "Copyright © Zelvar and friends";

std::string exampleOfTheManual(int number = 1) {
  const QByteArray page = *platform::files::read(ZELVAR_DOCS "/PATCHES.md");
  return QString(page).section("```js\n", number).section("```", 0, 0).toStdString();
}

void writeFiles(const std::filesystem::path& folder, const Files& files) {
  for (const auto& [name, content] : files) ASSERT_TRUE(base::replaceFile(folder / name, content));
}

/// A package's archive whose list has these names and types.
std::string archive(int64_t version, const QList<std::pair<QString, int>>& list, Files files) {
  QVariantList entries;
  for (const auto& [name, type] : list) entries.append(QVariantMap{{"name", name}, {"type", type}});
  files["patch.plist"] = platform::PropertyList::write(entries).toStdString();
  files["config.json"] = R"({"version":)" + std::to_string(version) + "}";
  const base::testing::TempFolder folder;
  QelZip zip;
  EXPECT_TRUE(zip.open(folder / "zip"));
  for (const auto& [name, content] : files) {
    writeFiles(folder.path(), {{"entry", content}});
    EXPECT_TRUE(zip.add(folder / "entry", name));
  }
  EXPECT_TRUE(zip.close());
  return *base::readFile(folder / "zip");
}

/// The whole app with its real screens, and the key of its cloud's patches.
class PatchTest : public ::testing::Test {
 protected:
  int64_t publish(const Files& scripts) {
    const base::testing::TempFolder folder;
    writeFiles(folder.path(), scripts);
    return phone.get([&] { return shelf.publish(folder.path(), key); });  // by the simulated clock
  }
  /// Lets the service offer any bytes as that version.
  void offer(int64_t version, const std::string& package) {
    ASSERT_TRUE(base::replaceFile(shelf.packagePath(version), package));
  }
  void restart() {
    phone.restart();
    driver.wait(20);
  }
  /// After a new start.
  bool aboutPageShows(const QString& text) {
    restart();
    return openAboutPage().contains(text);
  }
  /// Gives what it shows.
  QStringList openAboutPage() {
    for (const char* const step : {"我", "设置", "关于Zelvar"}) {
      driver.tap(step);
      driver.wait(1);
    }
    return driver.texts();
  }
  std::string readPatch() {
    return phone.get([] { return FixoraMgr::sharedInstance()->readPatch(); }).toStdString();
  }
  int64_t localVersion() {
    return phone.get([] { return FixoraMgr::sharedInstance()->localVersion(); });
  }
  std::filesystem::path packageFolder() {
    return phone.get(platform::documentsFolder).toStdString() + "/fixora/src";
  }

  const SigningKey key = *SigningKey::fromSecret(std::string(SigningKey::kSecretSize, 'k'));
  World world;
  const service::PatchShelf shelf{world.home.folder()};
  Phone& phone = world.addPhone(realApp({}, [this] {
    platform::photos::PhotoLibrary::shared()->setAuthorization(
        platform::photos::Authorization::denied);
    base::Deployment settings = *platform::deployment();
    service::PatchShelf::describeKey(settings, key);
    platform::setDeployment(settings);
  }));
  const ui::Driver& driver = phone.driver();
};

TEST_F(PatchTest, APublishedPatchChangesAScreenUntilItIsWithdrawn) {
  publish({{"about.js", exampleOfTheManual()}});
  EXPECT_TRUE(aboutPageShows(kPatchedText));
  phone.screenshot("patched-about");
  world.setOnline(false);
  EXPECT_TRUE(aboutPageShows(kPatchedText));
  world.setOnline(true);
  phone.run([&] { shelf.withdraw(); });
  EXPECT_TRUE(aboutPageShows(kPlainText));
  EXPECT_FALSE(exists(packageFolder()));
}

TEST_F(PatchTest, AfterCrashesThePackageIsLeftOutUntilThereIsANewerOne) {
  for (const char* const answer : {"取消", "重置应用"}) {
    SCOPED_TRACE(answer);
    publish({{"about.js", exampleOfTheManual()}});
    EXPECT_TRUE(aboutPageShows(kPatchedText));
    for (int crash = 0; crash < 4; ++crash) {
      phone.restart();
      driver.wait(3);
    }
    driver.tap(answer);
    driver.wait(20);
    if (!phone.isSignedIn()) phone.signIn(World::kUser);
    driver.wait(3);
    EXPECT_TRUE(openAboutPage().contains(kPlainText));
    EXPECT_TRUE(aboutPageShows(kPlainText));
  }
}

/// In turn patched and withdrawn.
TEST_F(PatchTest, TheOtherExamplesMendWhatTheyNameUntilTheyAreWithdrawn) {
  const ZelvarItemList items{std::make_shared<ZelvarFile>()};
  for (const bool isPatched : {true, false, true}) {
    SCOPED_TRACE(isPatched);
    if (isPatched) {
      publish({{"a.js", exampleOfTheManual(2)},
               {"b.js", exampleOfTheManual(3)},
               {"c.js", exampleOfTheManual(4)}});
    } else {
      phone.run([&] { shelf.withdraw(); });
    }
    restart();
    phone.run([] { platform::NetworkFacts::set({.status = platform::NetworkFacts::cellular}); });
    driver.wait(1);
    phone.run([] {
      ZVUploadManager::sharedInstance()->uploadFile("/none", "none", {}, false);
      ZVUploadManager::sharedInstance()->restartAll();
    });
    driver.wait(1);
    EXPECT_EQ(driver.sees("继续"), isPatched);
    if (isPatched) driver.tap("取消");
    driver.wait(1);

    int saved = 0;
    phone.run([&] {
      const auto button =
          std::make_shared<ui::Button>("保存为笔记", [&](ui::Control&) { ++saved; });
      ui::Screen::main().keyWindow()->add(button)->setFrame({50, 300, 200, 40});
    });
    for (int tap = 0; tap < 2; ++tap) driver.tap("保存为笔记");
    EXPECT_EQ(saved, isPatched ? 1 : 2);
    driver.wait(3);
    driver.tap("保存为笔记");
    EXPECT_EQ(saved, isPatched ? 2 : 3) << "the first may have failed";

    world.home.faults().add({.value = 5'000, .command = "12100"});
    bool isAnswered = false;
    phone.run([&] {
      ZVShareObject::fetchShareObject(items, ZVShareObject::kLink,
                                      [&](auto&, auto&) { isAnswered = true; });
    });
    driver.wait(1);
    EXPECT_EQ(driver.sees("正在获取链接"), isPatched);
    driver.wait(20);
    EXPECT_TRUE(isAnswered);
    EXPECT_FALSE(driver.sees("正在获取链接"));
  }
}

TEST_F(PatchTest, AWithdrawalAndANewPackageInOneAnswerLeaveOnlyTheNewOne) {
  publish({{"old.js", "1;"}});
  restart();
  phone.run([&] { shelf.withdraw(); });
  publish({{"new.js", "2;"}});
  restart();
  EXPECT_EQ(readPatch(), "2;\n");
  EXPECT_FALSE(exists(packageFolder() / "patch/old.js"));
}

TEST_F(PatchTest, APhoneThatIsAheadOfACloudPutBackFromAnOlderCopyFollowsItAgain) {
  publish({{"a.js", "1;"}});
  for (const bool isWithdrawn : {false, true}) {
    SCOPED_TRACE(isWithdrawn);
    restart();
    const int64_t lost = publish({{"a.js", "lost;"}});
    restart();
    ASSERT_EQ(readPatch(), "lost;\n");
    std::filesystem::remove(shelf.packagePath(lost));
    if (isWithdrawn) {
      phone.run([&] { shelf.withdraw(); });
    } else {
      publish({{"a.js", "2;"}});
    }
    restart();
    EXPECT_EQ(readPatch(), isWithdrawn ? "" : "2;\n");
  }
}

TEST_F(PatchTest, ABadPackageChangesNothing) {
  const auto bad = [](int version, Files more = {}) {
    more["patch/a.js"] = "bad;";
    return archive(version, {{"a.js", 1}}, more);
  };
  const std::string good = patch::signPackage(bad(9), 9, key);
  std::string altered = good;
  altered[10] ^= 1;  // an entry's time, which no zip reader checks
  std::string renumbered = patch::signPackage(bad(9), 8, key);
  renumbered[renumbered.size() - SigningKey::kSignatureSize - 1] = 9;
  const SigningKey stranger = *SigningKey::fromSecret(std::string(SigningKey::kSecretSize, 's'));
  const std::pair<const char*, std::string> cases[] = {
      {"unsigned", bad(9)},
      {"another key", patch::signPackage(bad(9), 9, stranger)},
      {"altered", altered},
      {"renumbered", renumbered},
      {"two versions", patch::signPackage(bad(1), 9, key)},
      {"older", patch::signPackage(bad(1), 1, key)},
      {"cut short", good.substr(0, good.size() - 1)},
      {"leads outside", patch::signPackage(bad(9, {{"../out.js", "x"}}), 9, key)},
  };
  const std::string script = exampleOfTheManual();
  offer(2, patch::signPackage(archive(2, {{"a.js", 1}}, {{"patch/a.js", script}}), 2, key));
  restart();
  for (const auto& [name, package] : cases) {
    offer(9, package);
    restart();
    EXPECT_EQ(localVersion(), 2) << name;
    EXPECT_EQ(base::readFile(packageFolder() / "patch/a.js"), script) << name;
  }
  EXPECT_FALSE(exists(packageFolder() / "../out.js"));
  EXPECT_TRUE(aboutPageShows(kPatchedText));
  offer(9, good);
  restart();
  EXPECT_EQ(readPatch(), "bad;\n");
}

TEST_F(PatchTest, FilesChangedOnThePhoneNeverRun) {
  const int64_t version = publish({{"a.js", "1;"}});
  restart();
  writeFiles(packageFolder(), {{"patch/a.js", "bad;"}});
  EXPECT_EQ(readPatch(), "1;\n");
  const std::string installed = "signed/" + std::to_string(version) + ".zip";
  ASSERT_TRUE(exists(packageFolder() / installed));
  writeFiles(packageFolder(),
             {{installed, archive(version, {{"a.js", 1}}, {{"patch/a.js", "bad;"}})}});
  EXPECT_EQ(readPatch(), "");
  restart();
  EXPECT_EQ(readPatch(), "1;\n");
}

TEST_F(PatchTest, OnAFullDiskThePackageStaysAndOnceScriptsWait) {
  const int64_t version = publish({{"a.js", "1;"}, {"b.once.js", "2;"}});
  restart();
  phone.run(
      [&] { platform::UserDefaults::standard()->remove(QString("patch_once_%1").arg(version)); });
  {
    const base::testing::ResourceLimit full(RLIMIT_FSIZE, 0);
    EXPECT_EQ(readPatch(), "1;\n\n");
  }
  EXPECT_EQ(readPatch(), "1;\n2;\n");
}

TEST_F(PatchTest, TheListNamesPlainFilesOfThisOrAnEarlierPackage) {
  const int64_t version = publish({{"a.js", "1;"}, {"b.js", "2;"}}) + 1;
  restart();
  const std::string next = archive(
      version,
      {{"a.js", 1}, {"a.js", 5}, {"../config.json", 1}, {"none.js", 1}, {"c.js", 1}, {"b.js", 1}},
      {{"patch/b.js", "3;"}, {"patch/c.js", "\xff"}});
  offer(version, patch::signPackage(next, version, key));
  restart();
  EXPECT_EQ(readPatch(), "1;\n\n\n\n\n3;\n");
}

TEST_F(PatchTest, OnceScriptsRunOnceForEachVersion) {
  const std::string count =
      "var defaults = require('UserDefaults').standard();"
      "defaults.setObject_forKey(defaults.integerForKey('runs') + 1, 'runs');";
  for (const int runs : {2, 4}) {
    publish({{"a.once.js", count}, {"b.once.js", count}});
    restart();
    restart();
    EXPECT_EQ(phone.get([] { return platform::UserDefaults::standard()->integer("runs"); }), runs);
  }
}

TEST_F(PatchTest, AScriptThatThrowsLeavesTheAppWorking) {
  publish({{"a.js",
            "defineClass('AboutTableViewController : ViewController',"
            "  {viewDidLoad: function () { throw new Error('inside') }});"
            "throw new Error('outside');"}});
  EXPECT_TRUE(aboutPageShows(kPlainText));
  const QByteArray log = phone.get([] {
    NewQelSdkHelper::sharedInstance()->flushLog();
    return *platform::files::read(NewQelSdkHelper::sharedInstance()->showLogFile());
  });
  EXPECT_TRUE(log.contains("exception(1: js exception: Error: inside"));
  EXPECT_TRUE(log.contains("msg: outside"));
}

TEST_F(PatchTest, ToastsSettingsAndServicesCanBePatched) {
  publish({{"a.js", R"(
    defineClass('ZVMessageTip', {}, {error: function (text) { self.ORIGerror(text.toJS() + '!') }});
    defineClass('CloudSettingManager', {
      backupAssetType: function () { return self.ORIGbackupAssetType() + 40 },
      willLogout: function () {
        self.ORIGwillLogout();
        require('UserDefaults').standard().setObject_forKey('yes', 'left');
      },
    });)"}});
  restart();
  phone.run([] { ZVMessageTip::error("failed"); });
  driver.waitFor("failed!");
  EXPECT_EQ(phone.get([] { return CloudSettingManager::sharedManager()->backupAssetType(); }), 40);
  phone.signOut();
  EXPECT_EQ(phone.get([] { return platform::UserDefaults::standard()->text("left"); }), "yes");
}

TEST_F(PatchTest, EveryCallOfAScreensLifeCycleReachesItsPatch) {
  publish({{"a.js", R"(
    var heard = [], methods = {};
    ['viewWillAppear', 'viewDidAppear', 'viewWillDisappear', 'viewDidDisappear'].forEach((name) => {
      methods[name] = function (animated) {
        self.jsCallOCByString('ORIG' + name)(animated);
        heard.push(name);
        require('UserDefaults').standard().setObject_forKey(heard.join(' '), 'heard');
      };
    });
    defineClass('SettingsTableViewController : ViewController', methods);)"}});
  EXPECT_TRUE(aboutPageShows(kPlainText));
  EXPECT_EQ(phone.get([] { return platform::UserDefaults::standard()->text("heard"); }),
            "viewWillAppear viewDidAppear viewWillDisappear viewDidDisappear");
}

TEST_F(PatchTest, ListsTheirItemsAndActionsAndDelegatesCanBePatched) {
  world.addFile("plan.txt", "text", world.addFolder("Trip"));
  publish({{"a.js", R"(
    var heard = [], note = function (text) {
      heard.push(text);
      require('UserDefaults').standard().setObject_forKey(heard.join(' '), 'heard');
    };
    defineClass('Chosen', {
      viewController_didConfirmChoose: function (chooser, dir) {
        note('chosen');
        chooser.dismiss(true);
      },
    });
    var chosen = require('Chosen').new();
    defineClass('ZVDirectoryViewController : FileActionsViewController', {
      beginLoadData: function (refresh) {
        if (!heard.includes('load')) note('load');
        self.ORIGbeginLoadData(refresh);
      },
      collectionView_didSelectItemAtIndexPath: function (list, path) {
        note(self.itemAt(path).valueForKey('name').toJS());
        self.ORIGcollectionView_didSelectItemAtIndexPath(list, path);
      },
      viewDidAppear: function (animated) {
        self.ORIGviewDidAppear(animated);
        if (self.title().toJS() != 'Trip') return;
        self.presentViewController_animated(
            require('UploadChooseDirectoryViewController')
                .inNavigationWithDelegate_confirmTitle(chosen, 'Choose'), true);
      },
    });)"}});
  restart();
  driver.tap("文件");
  driver.waitFor("Trip");
  driver.tap("Trip");
  driver.waitFor("Choose");
  phone.screenshot("patched-list");
  driver.tap("Choose");
  driver.wait(2);
  EXPECT_EQ(phone.get([] { return platform::UserDefaults::standard()->text("heard"); }),
            "load Trip chosen");
}

TEST_F(PatchTest, TablesAndTheDeletionOfNotesCanBePatched) {
  publish({{"a.js", R"(
    defineClass('SettingsTableViewController : ViewController', {
      tableView_cellForRowAtIndexPath: function (table, path) {
        return self.ORIGtableView_cellForRowAtIndexPath(table, path);
      },
      tableView_didSelectRowAtIndexPath: function (table, path) {
        self.ORIGtableView_didSelectRowAtIndexPath(table, path);
      },
    });
    defineClass('ZVNoteTaskManager', {
      deleteNotes_block: function (notes, block) { self.ORIGdeleteNotes_block(notes, block) },
    });)"}});
  EXPECT_TRUE(aboutPageShows(kPlainText));

  phone.run(
      [] { std::make_shared<ZelvarNoteWrapper>(nullptr)->saveNoteWithTitle({}, "text", {}); });
  driver.wait(5);
  const auto listed = std::make_shared<ZelvarNoteList>();
  phone.run([&] {
    base::shared<ZelvarSDK>()->fetchNoteList([listed](auto notes, auto...) { *listed = notes; });
  });
  driver.wait(5);
  ASSERT_EQ(listed->size(), 1);
  const auto [results, error] = phone.await<ZelvarNoteRetList, platform::Error>(
      [&](auto done) { ZVNoteTaskManager::sharedInstance()->deleteNotes(*listed, done); });
  EXPECT_FALSE(error);
  ASSERT_EQ(results.size(), 1);
  EXPECT_EQ(results[0]->noteID(), listed->at(0)->fid());
}

TEST_F(PatchTest, OneCheckRunsAtATimeAndTellsWhoAsks) {
  driver.wait(3);
  Events requests;
  world.home.web().add("/offline/check", [&](const base::HttpRequest& request) {
    requests.push_back(request.target);
    return base::HttpResponse{.body = R"({"type":1,"version":3,"url":"http://plain.test/p"})"};
  });
  QStringList addresses;
  phone.run([&] {
    for (int check = 0; check < 2; ++check) {
      FixoraMgr::sharedInstance()->checkUpdate(
          [&](const QString& address, const QString&) { addresses.append(address); });
    }
  });
  driver.wait(3);
  EXPECT_EQ(addresses, QStringList({"", "http://plain.test/p"}));
  EXPECT_THAT(requests,
              ::testing::ElementsAre(::testing::MatchesRegex(
                  R"(.*\?qver=[0-9.]+&hver=0&biz=1002&pf=2&uin=700100&osrelease=10\.3)")));
}

}  // namespace
