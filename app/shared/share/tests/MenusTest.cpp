#include <QDir>

#include "app/common/NotificationNames.h"
#include "app/services/local/ZVLocalFileManager.h"
#include "app/shared/share/ZVDropDownAction.h"
#include "app/shared/share/ZVShareManager.h"
#include "app/shared/share/ZVUIOpenTypeAction.h"
#include "app/shared/share/tests/ShareTest.h"
#include "platform/desk/Outbox.h"
#include "platform/events/Application.h"
#include "platform/foundation/files/Files.h"
#include "platform/foundation/files/Folders.h"
#include "platform/ui/view/Window.h"

namespace {

using Key = ZVDropDownAction::Key;
using Events = QStringList;

class MenusTest : public ShareTest {
 protected:
  void openMenu(const ZelvarItemPtr& item, const std::vector<int>& keys, bool sharing = true) {
    ZVDropDownAction::Blocks blocks;
    for (const int key : keys) blocks[key] = [this, key] { events << QString("run %1").arg(key); };
    phone.run([&] {
      ZVDropDownAction::actionWithBlockDict(blocks)
          .setDisableShare(!sharing)
          .showActionFromController(&page, item, [this](bool done, int key) {
            events << QString("%1 %2").arg(done ? "done" : "not done").arg(key);
          });
    });
    driver.settle();
  }
  void openSheet(const ZelvarItemList& items) {
    phone.run([&] {
      ZVShareManager::sharedInstance()->showShareViewController(
          items, [this](bool success) { events << (success ? "shared" : "failed"); });
    });
    driver.settle();
  }
  /// What the callers were told, once nothing but the page is left in the window.
  std::string closedWith() {
    EXPECT_TRUE(driver.waitUntil([&] { return phone.window().children().size() == 1; }));
    driver.wait(5);  // until toasts have gone
    return std::exchange(events, {}).join(", ").toStdString();
  }
  void typeRecipient(const QString& text) {
    driver.settle();
    driver.tap(QPointF(250, driver.frameOf("收件人：").center().y()));
    driver.type(text);
  }
  QString clipboard() {
    return phone.get([] { return ui::Screen::main().host()->clipboardText(); });
  }
  QByteArray lastMessage(const QString& pattern) {
    const QDir outbox(phone.get(desk::Outbox::folder));
    return platform::files::read(outbox.filePath(outbox.entryList({pattern}).value(0)))
        .value_or("");
  }
  void installApp(const QString& scheme) {
    phone.run([&] {
      platform::Application::shared()->urlOpener().install(
          scheme, [this](const platform::Url& url) { opened = url; });
    });
  }

  Events events;
  platform::Url opened;
};

TEST_F(MenusTest, TheDropDownOffersWhatSuitsTheItem) {
  const auto typed = [](const QString& name, int type) {
    const auto file = made(name);
    file->setType(type);
    return file;
  };
  const std::tuple<ZelvarItemPtr, std::vector<int>, const char*> cases[] = {
      {made("file"), {9, 2, 5, 11, 10}, "下载|文件信息|打开方式|跳转到目录|重命名 "},
      {typed("photo", ZelvarFile::picture), {5, 12, 13}, "图片信息|还原|隐藏"},
      {typed("video", ZelvarFile::video), {1, 3, 5}, "转存到Zelvar|打开|视频信息"},
      {made<ZelvarNote>("note"),
       {2, 4, 5, 6, 7, 8, 9, 10, 11},
       "下载|和好友共享|删除|收藏|打开方式"},
      {made<ZelvarDir>("folder"), {2, 4, 5, 6, 7, 8, 9, 11}, "和好友共享|移动到|删除|重命名 "},
  };
  for (const auto& [item, keys, labels] : cases) {
    openMenu(item, keys, false);
    QStringList shown = driver.texts();
    shown = shown.mid(shown.indexOf(item->name()) + 1);
    EXPECT_EQ(shown.join('|').toStdString(), labels + std::string("|取消"));
    phone.screenshot("menu-" + item->name());
    driver.tap("取消");
    EXPECT_EQ(closedWith(), "not done 0");
  }
}

TEST_F(MenusTest, TheDropDownEndsOnce) {
  const auto file = addFile("很长的名字 " + std::string(150, 'x') + ".txt");
  openMenu(file, {2, 4, 5, 6, 7, 9, 11});
  phone.screenshot("menu-long-name");
  EXPECT_EQ(faults().count("26251"), 0u);
  driver.tap(ui::containing("很长的名字"));
  openMenu(file, {Key::kHide});
  EXPECT_FALSE(driver.sees("隐藏"));
  driver.tap(driver.frameOf("删除").center(), 2);
  EXPECT_EQ(closedWith(), "not done 0, run 7, done 7");

  openMenu(file, {2, 4, 5, 6, 7, 9, 11});
  EXPECT_FALSE(driver.sees("重命名 "));
  driver.wheel(driver.frameOf("删除").center(), {0, -240});
  driver.waitFor("重命名 ");
  driver.tap(QPointF(100, 100), 2);
  EXPECT_EQ(closedWith(), "not done 0");

  openMenu(file, {Key::kDelete});
  driver.tap("复制链接");
  driver.waitFor("外链地址已复制");
  EXPECT_EQ(closedWith(), "done 15");
  EXPECT_TRUE(pageAt(clipboard()).contains(file->name()));
}

TEST_F(MenusTest, TheStarFollowsTheCloud) {
  const auto file = addFile("plan.txt");
  phone.await<Error>([&](auto done) { base::shared<ZelvarSDK>()->starFile({file}, true, done); });
  file->setIsStared(false);
  openMenu(file, {2, 4, 7, 8, 9, 11});
  driver.waitFor(ui::picture("more_ic_star_on"));
  EXPECT_TRUE(file->isStared());
  phone.screenshot("menu-starred");
}

TEST_F(MenusTest, TheSheetCopiesALinkOrSaysWhyNot) {
  const auto draft = made<ZelvarNote>("ideas");
  const auto [note, error] = phone.await<ZelvarNotePtr, Error>(
      [&](auto done) { base::shared<ZelvarSDK>()->addNote(draft, done); });
  openSheet({note});
  phone.screenshot("sheet");
  EXPECT_FALSE(driver.sees("KX") || driver.sees("Gabblo"));
  driver.tap("复制链接");
  EXPECT_EQ(closedWith(), "shared");
  const QString link = clipboard();
  EXPECT_TRUE(pageAt(link).contains("ideas"));

  refuseNextLink();
  openSheet({note});
  driver.tap("复制链接");
  driver.waitFor("获取分享链接失败");
  EXPECT_EQ(closedWith(), "failed");
  EXPECT_EQ(clipboard(), link);

  world.setOnline(false);
  openSheet(ZelvarItemList(501, note));
  driver.waitFor("最多分享前500个文件");
  driver.tap("邮件");
  driver.waitFor("网络未连接，请检查网络后再试");
  phone.screenshot("sheet-offline");
  driver.tap("取消");
  EXPECT_EQ(closedWith(), "");
}

TEST_F(MenusTest, MailAndSmsLandInTheOutbox) {
  const auto photo = addPhoto("lake.jpg");
  openSheet({photo});
  driver.tap(driver.frameOf("邮件").center(), 2);
  driver.waitFor("新邮件");
  typeRecipient("ben@example.org");
  phone.screenshot("sheet-mail");
  driver.tap("发送");
  EXPECT_EQ(closedWith(), "shared");
  EXPECT_TRUE(lastMessage("*.eml").contains("image/jpg"));

  refuseNextLink();
  openSheet({photo});
  driver.tap("短信");
  driver.waitFor("获取分享链接失败");
  driver.tap("短信");
  driver.waitFor("新信息");
  typeRecipient("13800000001");
  phone.screenshot("sheet-sms");
  driver.tap("发送");
  EXPECT_EQ(closedWith(), "shared");
  const QString text = lastMessage("*.txt");
  EXPECT_TRUE(pageAt(text.section("我通过Zelvar分享了lake.jpg\n下载地址：", 1).trimmed())
                  .contains("lake.jpg"));

  openSheet({photo});
  driver.tap("邮件");
  driver.waitFor("新邮件");
  driver.settle();
  driver.tap("取消");
  EXPECT_EQ(closedWith(), "failed");
}

TEST_F(MenusTest, ASlowLinkShowsThatItIsFetched) {
  const auto file = addFile("plan.txt");
  // The spinner has a window of its own.
  const auto showsSpinner = [&] {
    return phone.get([] { return ui::Screen::main().windows().size() > 1; });
  };
  for (const auto& [entrance, page] : {std::pair{"邮件", "新邮件"}, {"短信", "新信息"}}) {
    faults().add({Fault::late, 5'000, 1, "12100"});
    openSheet({file});
    driver.tap(entrance);
    driver.wait(1);
    EXPECT_TRUE(showsSpinner()) << entrance;
    driver.waitFor(page);
    driver.settle();
    EXPECT_FALSE(showsSpinner()) << entrance;
    driver.tap("取消");
    closedWith();
  }
}

TEST_F(MenusTest, TheMailAppGetsTheNameEscaped) {
  installApp("kxmail");
  world.addFolder("R&D %2");
  openSheet({listed("R&D %2")});
  driver.tap("邮件");
  EXPECT_EQ(closedWith(), "shared");
  const QString body = platform::percentDecoded(opened.query().section("&mailcontent=", 1));
  EXPECT_TRUE(
      body.startsWith("Zelvar分享：<br>我通过Zelvar分享了R&amp;D %2 <br>下载地址：<a href=http"))
      << body.toStdString();
}

TEST_F(MenusTest, ALinkOrASignOutTakesTheMenuAway) {
  const auto file = addFile("plan.txt");
  openSheet({file});
  driver.tap("邮件");
  driver.waitFor("新邮件");
  phone.run([] { platform::NotificationCenter::shared()->post(kZVWillOpenUrlPage); });
  EXPECT_EQ(closedWith(), "");

  openMenu(file, {Key::kDelete});
  ASSERT_TRUE(driver.sees("plan.txt"));
  phone.signOut();
  EXPECT_EQ(closedWith(), "");
}

TEST_F(MenusTest, OpenWithHandsOverACopy) {
  const auto file = addFile("run.log", "first");
  const auto offer = [&] {
    phone.run([&] {
      ZVUIOpenTypeAction::sharedInstance()->executeInViewController(
          page, file, [this](bool sent) { events << (sent ? "sent" : "no app"); });
    });
    driver.settle();
  };
  offer();
  driver.waitFor("文件异常，请稍等再试");

  const QString download = phone.get([&] {
    const QString path = ZVLocalFileManager::downloadFilePath(*file);
    platform::files::createFolder(QFileInfo(path).path());
    EXPECT_TRUE(platform::files::replace(path, "first"));
    return path;
  });
  offer();
  driver.waitFor("无法找到其他打开方式");
  EXPECT_EQ(closedWith(), "no app");

  installApp("file");
  offer();
  phone.screenshot("open-with");
  driver.tap("取消");
  EXPECT_EQ(closedWith(), "");
  EXPECT_FALSE(opened.isValid());

  offer();
  driver.tap("用桌面程序打开");
  EXPECT_EQ(closedWith(), "sent");
  EXPECT_EQ(opened.lastPathComponent(), "run.log.txt");
  EXPECT_EQ(platform::files::read(opened.path()), "first");
  // An editor would save into the copy, which the next one replaces.
  EXPECT_FALSE(QFile::permissions(opened.path()) & QFileDevice::WriteOwner);
  EXPECT_TRUE(QFile::permissions(download) & QFileDevice::WriteOwner);
}

TEST_F(MenusTest, OpenWithKeepsNoCopyForGood) {
  installApp("file");
  std::vector<std::filesystem::path> copies;
  for (const char* const name : {"old.mp4", "new.mp4"}) {
    const auto file = addFile(name, "film");
    phone.run([&] {
      const QString path = ZVLocalFileManager::downloadFilePath(*file);
      platform::files::createFolder(QFileInfo(path).path());
      EXPECT_TRUE(platform::files::replace(path, "film"));
      ZVUIOpenTypeAction::sharedInstance()->executeInViewController(page, file, {});
    });
    driver.waitFor("用桌面程序打开");
    driver.settle();
    driver.tap("用桌面程序打开");
    closedWith();
    copies.emplace_back(opened.path().toStdString());
    const auto folder = copies.back().parent_path();
    std::filesystem::last_write_time(
        folder, std::filesystem::last_write_time(folder) - std::chrono::days(8));
  }
  EXPECT_FALSE(exists(copies[0]));
  EXPECT_TRUE(exists(copies[1]));
}

}  // namespace
