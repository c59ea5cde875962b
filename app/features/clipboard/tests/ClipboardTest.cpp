#include <gmock/gmock.h>

#include "app/features/clipboard/Cards.h"
#include "app/features/clipboard/ClipboardViewController.h"
#include "app/features/clipboard/SystemText.h"
#include "app/features/clipboard/tests/ClipboardPhone.h"
#include "app/services/account/ZVLoginManager.h"
#include "app/services/tasks/notes/ZelvarNoteWrapper.h"
#include "app/testing/AppTest.h"
#include "base/Database.h"
#include "platform/events/Application.h"
#include "platform/foundation/files/Files.h"
#include "platform/foundation/files/Folders.h"
#include "platform/ui/text/TextInput.h"

namespace clipboard::testing {
namespace {

using ::testing::ElementsAre;
using ::testing::IsEmpty;
using Fault = service::AccessFault;

constexpr auto kEmptyState = "输入文字，发送到您的其它设备";
constexpr auto kNothingReceived = "还没有收到其它设备的消息";
constexpr auto kSent = "发送成功!\n现在可以在其它Zelvar设备上粘贴了";
constexpr auto kFetch = "13002";

class ClipboardTest : public app::testing::AppTest {
 protected:
  ClipboardTest() : AppTest(withClipboard()) {}

  static void openPage(Phone& phone) {
    phone.show<ClipboardViewController>();
    phone.driver().settle();
  }
  void openReceived() {
    openPage(phone);
    driver.tap("收到的消息");
    driver.wait(1);
  }
  void fetch() {
    phone.run([] { ZVClipboard::sharedInstance()->checkToLoadClipboard(); });
    driver.wait(1);
  }
  /// From a device that is not one of the phones.
  void send(const std::vector<std::string>& texts, int64_t timeMs = 0) {
    zelvar::ClipBoardUploadMsgReq request;
    request.mutable_msg()->set_device_id("desktop");
    request.mutable_msg()->set_create_time(timeMs);
    for (const std::string& text : texts) request.mutable_msg()->add_items()->set_content(text);
    world.inCloud([&](service::CloudCaller& cloud) {
      cloud.ask<zelvar::ClipBoardUploadMsgRsp>(13001, request);
    });
  }
  QString unsentText() {
    return phone.get([] { return ZVClipboard::sharedInstance()->unsentText(); });
  }
  static QString storePath() {
    return platform::libraryFolder() + "/Zelvar/Clipboard/mini_700100.db";
  }
  void changeStore(const std::string& sql) {
    base::Database(phone.get(storePath).toStdString()).execute(sql);
  }
  service::AccessFaults& faults() { return world.home.faults(); }
};

TEST_F(ClipboardTest, ATextTravelsToTheOtherPhoneAndIsCopiedAndDeletedThere) {
  const QString text = "会议室 B-204，it's \"15:30\" 😀";
  Phone& sender = world.addPhone(withClipboard());
  openPage(sender);
  EXPECT_FALSE(sender.driver().isEnabled("发送"));
  EXPECT_TRUE(sender.driver().sees(kEmptyState));
  sender.screenshot("send-empty");
  sender.driver().type(text.first(7));
  EXPECT_FALSE(sender.driver().sees(kEmptyState));
  sender.driver().tap("收到的消息");
  sender.driver().tap("发送消息");
  sender.driver().type(text.sliced(7));
  sender.restart();
  openPage(sender);
  sender.screenshot("send");
  sender.driver().tap("发送");
  sender.driver().waitFor(kSent);
  EXPECT_FALSE(sender.driver().sees(text));
  sender.driver().tap("收到的消息");
  sender.driver().wait(3);
  EXPECT_TRUE(sender.driver().sees(kNothingReceived)) << "its own text";
  sender.screenshot("received-empty");

  phone.run([] { platform::Application::shared()->becomeActive(); });
  driver.wait(1);
  phone.restart();
  EXPECT_TRUE(phone.get([] { return ZVClipboard::sharedInstance()->hasNewItem(); }));
  EXPECT_FALSE(storedItems(phone).at(0).isread);
  openReceived();
  EXPECT_FALSE(phone.get([] { return ZVClipboard::sharedInstance()->hasNewItem(); }));
  driver.tap(text);
  driver.waitFor(ui::containing("-来自 "));
  driver.settle();
  EXPECT_TRUE(storedItems(phone).at(0).isread);
  EXPECT_FALSE(driver.sees("保存为笔记")) << "a chat-app account has no notes";

  driver.tap("复制");
  driver.waitFor("已成功复制到您的系统剪贴板,\n现在可以粘贴了。");
  EXPECT_EQ(phone.get(systemText), text);
  driver.tap("复制");
  driver.waitFor("已存在您的剪贴板,\n现在可以粘贴了。");
  driver.tap("删除");
  driver.waitFor("确定删除此条消息?");
  driver.tap("确定");
  driver.waitFor(kNothingReceived);
  fetch();
  EXPECT_THAT(storedTexts(phone), IsEmpty());
}

TEST_F(ClipboardTest, WhatArrivesWhileThePageIsOpenIsShown) {
  openReceived();
  for (const char* text : {"first", "second"}) {
    send({text});
    driver.waitFor(text);
  }
  phone.run([] { platform::Application::shared()->enterBackground(); });
  driver.wait(10);
  const size_t fetches = faults().count(kFetch);
  driver.wait(60);
  EXPECT_EQ(faults().count(kFetch), fetches) << "nobody looks";
}

TEST_F(ClipboardTest, ListsTheFiveNewestAndSavesOneAsANote) {
  phone.signOut();
  phone.run(
      [&] { ZVLoginManager::sharedInstance()->loginWithAccount("700100", world.home.password()); });
  ASSERT_TRUE(driver.waitUntil([&] { return phone.isSignedIn(); }));
  const int64_t first = QDateTime(QDate(2016, 6, 15), QTime(9, 5)).toMSecsSinceEpoch() + 999;
  send({"if a<b\n<script>c</script>"}, first);
  send({"oldest"}, first - 9000);
  send({"取件码 8-2-3016", "http://127.0.0.1/s/abc", std::string(400, 'w'), "明早八点出发"},
       first - 5000);
  openReceived();
  EXPECT_TRUE(driver.sees("明早八点出发"));
  EXPECT_FALSE(driver.sees("oldest"));
  phone.screenshot("received");

  driver.tap(ui::containing("if a<b"));
  driver.waitFor("09:05 2016-6-15");
  phone.screenshot("message");
  const auto requestsWith = [&](const char* text) {
    return std::ranges::count_if(faults().requests(), [text](const auto& request) {
      return request.body.find(text) != std::string::npos;
    });
  };
  phone.run([] {
    std::make_shared<ZelvarNoteWrapper>(nullptr)->saveNoteWithTitle({}, "an earlier note", {});
  });
  EXPECT_FALSE(driver.waitForText("已经保存为笔记")) << "this message is not saved";
  EXPECT_GE(requestsWith("an earlier note"), 1);

  driver.tap(driver.frameOf("保存为笔记").center(), 2);
  driver.waitFor("已经保存为笔记");
  driver.wait(10);
  EXPECT_EQ(requestsWith("if a&lt;b<br/>&lt;script&gt;"), 1);
}

TEST_F(ClipboardTest, KeepsToTheLimitWithoutSplittingACharacter) {
  openPage(phone);
  const QString almostFull(2999, 'a');
  const std::array<QString, 3> pasteboards[] = {
      {"", "", "您的系统剪贴板没有内容"},
      {almostFull + "😀", almostFull, "已截取系统剪贴板中前3000个字"},
      {almostFull, almostFull, "当前已是系统剪贴板最新内容"},
  };
  for (const auto& [pasteboard, taken, tip] : pasteboards) {
    phone.run([text = pasteboard] { setSystemText(text); });
    driver.tap("获取系统剪贴板");
    driver.waitFor(tip);
    EXPECT_EQ(unsentText(), taken);
  }
  phone.run([] { setSystemText("short"); });
  driver.tap("获取系统剪贴板");
  EXPECT_EQ(unsentText(), "short");
  phone.run([] { ui::TextInput::current()->undo(); });
  EXPECT_EQ(unsentText(), almostFull) << "what was written before";
  driver.type("bc");
  driver.waitFor("最多允许输入3000个字");
  EXPECT_EQ(unsentText().size(), 3000);

  phone.run(
      [] { ui::TextInput::current()->editor().press(ui::TextEditor::Key::selectAll, false); });
  driver.paste(QString(3010, 'b'));
  driver.tap("发送");
  driver.waitFor("消息过长, 最多允许输入3000个字");
  EXPECT_EQ(faults().count("13001"), 0);
}

TEST_F(ClipboardTest, KeepsWhatWasNotSent) {
  openPage(phone);
  driver.tap(kEmptyState);
  driver.tap("发送");
  driver.waitFor("不能发送空消息");

  faults().add({.kind = Fault::Kind::late, .value = 5000, .command = "13001"});
  driver.type("first");
  driver.tap("发送");
  driver.type(" and more");
  driver.tap("发送");
  driver.waitFor("网络繁忙，请稍后重试");
  driver.waitFor(kSent);
  EXPECT_TRUE(driver.sees("first and more"));
  EXPECT_THAT(textsAtService(world, world.kUser), ElementsAre("first"));

  world.setOnline(false);
  driver.tap("发送");
  driver.waitFor(kNoNetworkTip, 300);
  EXPECT_EQ(unsentText(), "first and more");
}

TEST_F(ClipboardTest, ATextWhoseAnswerWasLostIsSentOnceAndCanBeSentAgainOnPurpose) {
  openPage(phone);
  const auto send = [&](const char* outcome) {
    driver.tap("发送");
    driver.waitFor(outcome, 60);
    driver.wait(100);
  };
  driver.tap(kEmptyState);
  driver.type("first");
  faults().add({.kind = Fault::Kind::never, .times = 9, .command = "13001"});
  send("网络繁忙，请稍后重试");
  faults().clear();
  send(kSent);
  EXPECT_THAT(textsAtService(world, world.kUser), ElementsAre("first"));
  driver.type("first");
  send(kSent);
  EXPECT_THAT(textsAtService(world, world.kUser), ElementsAre("first", "first"));

  // The next day, before anything could be fetched.
  for (const char* command : {"13001", kFetch}) world.refuse(command, 1000, 99);
  phone.restart();
  openPage(phone);
  driver.tap(kEmptyState);
  driver.type("first");
  send("网络繁忙，请稍后重试");
  faults().clear();
  send(kSent);
  EXPECT_THAT(textsAtService(world, world.kUser), ElementsAre("first", "first", "first"));
}

TEST_F(ClipboardTest, RetriesThreeTimesForEachLogin) {
  world.refuse(kFetch, 1000, 99);
  for (const size_t expected : {4, 5}) {
    fetch();
    driver.wait(20);
    EXPECT_EQ(faults().count(kFetch), expected);
  }
  phone.signOut();
  phone.signIn(phone.user());
  fetch();
  driver.wait(20);
  EXPECT_EQ(faults().count(kFetch), 9);
}

TEST_F(ClipboardTest, AnAnswerThatCannotBeStoredWholeIsFetchedAgain) {
  changeStore("");  // a file without tables
  fetch();
  // "dHdv" is "two".
  changeStore(
      "CREATE TRIGGER refuse BEFORE INSERT ON RecvTable WHEN NEW.content = 'dHdv' "
      "BEGIN SELECT RAISE(FAIL, 'full'); END");
  send({"one", "two"});
  fetch();
  EXPECT_THAT(storedTexts(phone), IsEmpty());
  changeStore("DROP TRIGGER refuse");
  driver.wait(5);
  EXPECT_THAT(storedTexts(phone), ElementsAre("one", "two"));
  EXPECT_EQ(storedItems(phone).front().content, "two") << "of the same second";
}

TEST_F(ClipboardTest, ADamagedStoreIsBegunAnewWithTheLastTexts) {
  send({"one", "two"});
  fetch();
  changeStore("PRAGMA wal_checkpoint(TRUNCATE)");
  const QString path = phone.get(storePath);
  const qint64 size = platform::files::size(path);
  ASSERT_TRUE(platform::files::replace(path, QByteArray(size, 'x')));
  send({"three"});
  fetch();
  EXPECT_THAT(storedTexts(phone), ElementsAre("one", "three", "two"));
}

TEST_F(ClipboardTest, TheStoreTakesOnlyOneOfTwoAnswersToTheSameVersion) {
  const RecvMsgHandler store(QString::fromStdString(phone.folder() / "other.db"));
  EXPECT_EQ(store.addUnReadRecvMsgs({{}}, 0, 8), RecvMsgHandler::Added::all);
  EXPECT_EQ(store.addUnReadRecvMsgs({{}, {}}, 0, 9), RecvMsgHandler::Added::stale);
  EXPECT_EQ(store.version(), 8);
  EXPECT_EQ(store.getRecvMsgList(5).size(), 1);
}

}  // namespace
}  // namespace clipboard::testing
