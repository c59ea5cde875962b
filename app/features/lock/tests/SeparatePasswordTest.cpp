#include <gmock/gmock.h>

#include <QRegularExpression>

#include "app/features/lock/SecuritySettingTableViewController.h"
#include "app/features/lock/password/ZVSeparatePasswordManager.h"
#include "app/services/account/ZVLoginManager.h"
#include "app/testing/AppTest.h"
#include "platform/desk/testing/WebRecorder.h"
#include "platform/ui/text/TextInput.h"
#include "service/account/CloudCaller.h"
#include "service/login/LoginServer.h"

namespace {

using Fault = service::AccessFault;
using Manager = ZVSeparatePasswordManager;
using platform::Error;

constexpr auto kLastTry = "已输入错误密码2次,您还可以尝试最后一次,若依然错误,将退出登录";

class SeparatePasswordTest : public app::testing::AppTest {
 protected:
  SeparatePasswordTest() : AppTest({.signsIn = false}) {
    phone.run([&] {
      ZVLoginManager::sharedInstance()->loginWithAccount("700100", world.home.password());
    });
    EXPECT_TRUE(driver.waitUntil([&] { return phone.isSignedIn(); }));
  }

  void tap(const ui::Target& target) {
    driver.waitFor(target);
    driver.settle();
    driver.tap(target);
  }
  void openList() {
    phone.show<SecuritySettingTableViewController>();
    driver.wait(1);
  }
  void open(const QString& row) {
    openList();
    tap("独立密码");
    tap(row);
    driver.waitFor("忘记密码");
    driver.settle();
  }
  /// Into the field that has the keyboard, in the place of what it holds.
  void enter(const QString& password) {
    phone.run(
        [] { ui::TextInput::current()->editor().press(ui::TextEditor::Key::selectAll, false); });
    driver.erase();
    driver.type(password);
  }
  void enterTwice(const QString& first, const QString& second) {
    driver.settle();
    driver.tap(QPointF(350, 106));
    enter(first);
    driver.tap(QPointF(350, 150));
    enter(second);
  }
  void closeAlert(const QString& text) {
    driver.waitFor(text);
    driver.pressAlert(0);
    driver.settle();
  }
  int64_t wrongCount(Manager::Counter counter) {
    return phone.get([=] { return Manager::wrongCount(counter); });
  }

  /// As another client would.
  template <class Request, class Reply>
  bool askService(uint32_t command, const std::string& password) {
    Request request;
    request.set_pwd(base::md5(password));
    bool isAccepted = false;
    world.inCloud([&](service::CloudCaller& cloud) {
      cloud.ask<Reply>(command, request);
      isAccepted = cloud.code() == 0;
    });
    return isAccepted;
  }
  bool setAtService(const std::string& password) {
    return askService<zelvar::PwdAddMsgReq, zelvar::PwdAddMsgRsp>(11002, password);
  }
  bool serviceAccepts(const std::string& password) {
    return askService<zelvar::PwdVerifyMsgReq, zelvar::PwdVerifyMsgRsp>(11005, password);
  }
  QString postToResetPage(const QString& form) {
    base::HttpResponse response;
    world.home.run([&] {
      response = world.home.web().answer({"POST", "/password/reset", {}, form.toStdString()});
    });
    return QString::fromStdString(response.body);
  }
  service::AccessFaults& faults() { return world.home.faults(); }
};

TEST_F(SeparatePasswordTest, IsTurnedOnChangedAndTurnedOff) {
  openList();
  phone.screenshot("security");
  tap("独立密码");
  enterTwice("0123456789abcdef", "0123456789abcdef");
  driver.type("g");  // the seventeenth
  phone.screenshot("turn-on");
  tap("确定");
  driver.waitFor("独立密码开启成功");
  EXPECT_TRUE(serviceAccepts("0123456789abcdef"));

  driver.wait(3);
  tap("独立密码");
  phone.screenshot("manage-password");
  tap("修改独立密码");
  phone.screenshot("change-first");
  enter("0123456789abcdef");
  tap("下一步");
  driver.waitFor("确认密码");
  phone.screenshot("change-second");
  enterTwice("0123456789abcdef", "0123456789abcdef");
  tap("确定");
  driver.waitFor("独立密码修改失败");  // the same as before
  enterTwice("second", "second");
  driver.pressReturn();
  driver.waitFor("独立密码修改成功");
  EXPECT_TRUE(serviceAccepts("second"));
  phone.restart();
  EXPECT_TRUE(phone.isSignedIn()) << "this phone has set it";
  openList();
  tap("独立密码");

  driver.wait(3);
  tap("关闭独立密码");
  phone.screenshot("turn-off");
  enter("second");
  tap("确定");
  driver.waitFor("独立密码已关闭");
  EXPECT_FALSE(driver.sees("已开启"));
  EXPECT_TRUE(setAtService("it was gone"));
}

TEST_F(SeparatePasswordTest, ChecksANewPasswordBeforeSendingIt) {
  openList();
  tap("独立密码");
  const std::array<const char*, 3> cases[] = {
      {"", "", "密码输入框内容为空"},
      {"secret", "", "确认密码输入框内容为空"},
      {"abc", "abd", "密码输入不一致,请重新输入"},
      {"five5", "five5", "密码长度需要在6－16之间"},
  };
  for (const auto& [first, second, alert] : cases) {
    enterTwice(first, second);
    tap("确定");
    closeAlert(alert);
  }
  EXPECT_EQ(faults().count("11002"), 0);
}

TEST_F(SeparatePasswordTest, FollowsAnotherClient) {
  openList();
  tap("独立密码");
  setAtService("theirs");
  enterTwice("my own", "my own");
  tap("确定");
  driver.waitFor("您已在其它端设置过独立密码");
  EXPECT_TRUE(phone.get([] { return Manager::sharedManager()->separatePwdOpened(); }));

  askService<zelvar::PwdDeleteMsgReq, zelvar::PwdDeleteMsgRsp>(11003, "theirs");
  openList();
  EXPECT_FALSE(driver.sees("已开启"));
  setAtService("again");
  openList();
  EXPECT_TRUE(driver.sees("已开启"));
  phone.restart();
  EXPECT_FALSE(phone.isSignedIn()) << "this phone has never been given that password";
}

TEST_F(SeparatePasswordTest, TheThirdWrongOneSignsOutAlsoAcrossRestarts) {
  phone.run([] { Manager::sharedManager()->pwdAdd(Manager::digestOf("secret"), {}); });
  driver.wait(1);
  for (const char* const alert : {"密码错误", kLastTry, "已输入错误密码3次,将重新登录"}) {
    open("关闭独立密码");
    enter("wrong");
    tap("确定");
    driver.waitFor(alert);
    EXPECT_EQ(wrongCount(Manager::Counter::modify), 0);
    EXPECT_TRUE(phone.isSignedIn());
    closeAlert(alert);
    if (phone.isSignedIn()) phone.restart();
  }
  EXPECT_FALSE(phone.isSignedIn());
  EXPECT_EQ(wrongCount(Manager::Counter::close), 0);
  EXPECT_TRUE(serviceAccepts("secret"));
}

TEST_F(SeparatePasswordTest, OnlyAVerdictOfTheServiceCountsAsWrong) {
  setAtService("secret");
  open("修改独立密码");
  enter("secret");
  for (const Fault& fault : {Fault{.kind = Fault::Kind::never, .times = 99, .command = "11005"},
                             Fault{.kind = Fault::Kind::businessCode, .value = 1000}}) {
    faults().add(fault);
    tap("下一步");
    driver.waitFor(ui::picture("ico_tip_err"), 300);
    faults().clear();
    driver.wait(3);
  }
  world.setOnline(false);
  tap("下一步");
  driver.waitFor("网络无连接");
  EXPECT_EQ(wrongCount(Manager::Counter::modify), 0);

  world.setOnline(true);
  driver.wait(5);
  world.refuse("11005", 1914);
  tap("下一步");
  closeAlert("密码错误");
  EXPECT_EQ(wrongCount(Manager::Counter::modify), 1);
  driver.type("secret");  // in the place of the refused one
  driver.pressReturn();
  driver.waitFor("确认密码");
  EXPECT_EQ(wrongCount(Manager::Counter::modify), 0);
}

TEST_F(SeparatePasswordTest, AChangeCountsWhenOnlyItsAnswerIsLost) {
  const auto loseAnswerTo = [&](const char* command) {
    faults().add({.kind = Fault::Kind::never, .command = command});
  };
  openList();
  tap("独立密码");
  enterTwice("secret", "secret");
  loseAnswerTo("11002");
  tap("确定");
  driver.waitFor("独立密码开启成功", 60);

  open("修改独立密码");
  enter("secret");
  tap("下一步");
  driver.waitFor("确认密码");
  enterTwice("second", "second");
  loseAnswerTo("11004");
  tap("确定");
  driver.waitFor("独立密码修改成功", 60);

  open("关闭独立密码");
  enter("second");
  loseAnswerTo("11003");
  tap("确定");
  driver.waitFor("独立密码已关闭", 60);
}

TEST_F(SeparatePasswordTest, NoPasswordIsWrongWhenAnotherPhoneHasTurnedItOff) {
  for (const char* const row : {"修改独立密码", "关闭独立密码"}) {
    setAtService("secret");
    open(row);
    askService<zelvar::PwdDeleteMsgReq, zelvar::PwdDeleteMsgRsp>(11003, "secret");
    enter("secret");
    driver.pressReturn();
    driver.waitFor("独立密码已关闭");
    EXPECT_TRUE(driver.sees("安全与隐私"));
  }
  EXPECT_EQ(wrongCount(Manager::Counter::modify) + wrongCount(Manager::Counter::close), 0);
}

TEST_F(SeparatePasswordTest, SendsOnePasswordAtATimeAndReportsARefusedDeletion) {
  setAtService("secret");
  open("关闭独立密码");
  faults().add({.kind = Fault::Kind::late, .value = 3000, .command = "11005"});
  world.refuse("11003", 1000);
  for (const char* const password : {"secret", "wrong"}) {
    enter(password);
    driver.tap("确定");
  }
  driver.waitFor("独立密码关闭失败");
  EXPECT_EQ(faults().count("11005"), 1);

  world.refuse("11003", 101);
  enter("secret");
  tap("确定");
  driver.waitFor("独立密码已关闭");
}

TEST_F(SeparatePasswordTest, EachRequestGetsItsOwnAnswerAndNoneOutlivesItsUser) {
  setAtService("secret");
  std::vector<std::string> events;
  const auto verify = [&](const char* password) {
    Manager::sharedManager()->pwdVerify(Manager::digestOf(password), [&, password](const Error& e) {
      events.push_back(password + std::string(e ? " refused" : " accepted"));
    });
  };
  phone.run([&] {
    Manager::sharedManager()->checkSeparatePassword(
        [&](bool passed) { events.emplace_back(passed ? "check passed" : "check failed"); });
    Manager::sharedManager()->pwdQuery();
    verify("secret");
    verify("wrong");
  });
  driver.wait(5);
  EXPECT_THAT(events,
              testing::UnorderedElementsAre("secret accepted", "wrong refused", "check passed"));

  faults().add({.kind = Fault::Kind::late, .value = 5000, .command = "11001"});
  phone.run([&] {
    Manager::sharedManager()->pwdQuery([](bool, const Error&) { ADD_FAILURE() << "answered"; });
  });
  driver.wait(1);
  phone.signOut();
  phone.signIn(world.kOtherUser);
  driver.wait(120);
  EXPECT_FALSE(phone.get([] { return Manager::sharedManager()->separatePwdOpened(); }));
}

TEST_F(SeparatePasswordTest, AForgottenOneIsRemovedWithTheCodeOfAnSms) {
  desk::testing::WebRecorder* browser = nullptr;
  phone.run([&] { desk::testing::WebRecorder::install(browser); });
  setAtService("secret");
  open("关闭独立密码");
  tap("忘记密码");
  driver.settle();
  ASSERT_NE(browser, nullptr);
  EXPECT_EQ(browser->calls.filter(QRegularExpression("^load http://.*/password/reset$")).size(), 1);

  const auto begin = [&](const QString& account) {
    const QString page = postToResetPage("account=" + account);
    return QRegularExpression("name=\"token\" value=\"(\\w+)").match(page).captured(1);
  };
  const auto finish = [&](const QString& token, const QString& code) {
    return postToResetPage("token=" + token + "&code=" + code).contains("独立密码已清除");
  };
  const auto lastCode = [&] { return world.home.login().lastSmsCode(world.home.kPhone); };

  const QString guessed = begin("700100");
  EXPECT_FALSE(finish(begin("nobody"), lastCode()));
  for (int guess = 0; guess < 10; ++guess) EXPECT_FALSE(finish(guessed, ""));
  EXPECT_FALSE(finish(guessed, lastCode())) << "wrong guesses spend the code";
  EXPECT_TRUE(serviceAccepts("secret"));

  const QString token = begin(world.home.kPhone);
  EXPECT_TRUE(finish(token, lastCode()));
  EXPECT_FALSE(finish(token, lastCode()));

  tap(ui::picture("navbar_ic_back"));
  driver.waitFor("安全与隐私");
  EXPECT_FALSE(driver.sees("已开启"));
}

}  // namespace
