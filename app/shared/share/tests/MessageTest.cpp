#include "app/shared/share/ViewControllerMessage.h"
#include "app/testing/AppTest.h"
#include "platform/foundation/files/Files.h"

namespace {

using Result = desk::MessageComposer::Result;

class Messages : public app::testing::AppTest {
 protected:
  QByteArray sent(const QString& name) {
    return phone.get([&] {
      return platform::files::read(desk::Outbox::folder() + '/' + name).value_or(QByteArray());
    });
  }

  ui::ViewController& page = phone.show<ui::ViewController>();
  std::optional<Result> result;
  const MessageCompletion record = [this](Result given) { result = given; };
};

TEST_F(Messages, AMailGoesToTheOutboxWithItsAttachment) {
  phone.run([&] {
    EXPECT_TRUE(sendEmailWithSubject(page, "照片\r\nBcc: spy@b.test", {}, "<b>看看这张</b>",
                                     "bytes", "a.JPG", record));
  });
  driver.settle();
  EXPECT_FALSE(driver.isEnabled("发送"));
  driver.tap(driver.frameOf("收件人：").center() + QPointF(150, 0));
  driver.type("ada@a");
  driver.tap("取消");
  driver.tap("继续填写");
  driver.type(".test");
  phone.screenshot("small-mail");
  driver.tap("发送");
  driver.settle();
  EXPECT_EQ(result, Result::sent);
  const QByteArray mail = sent("1.eml");
  EXPECT_TRUE(mail.startsWith("To: ada@a.test\r\n"));
  EXPECT_FALSE(mail.contains("\nBcc:"));
  EXPECT_TRUE(mail.contains("Content-Type: image/JPG\r\n"));
  EXPECT_TRUE(mail.contains("\r\n\r\nYnl0ZXM=\r\n"));
  EXPECT_TRUE(mail.contains(QByteArray("<b>看看这张</b>").toBase64()));
}

TEST_F(Messages, WhatIsWrittenIntoAMailsTextArrives) {
  phone.run([&] { sendEmailWithSubject(page, "照片", {"ada@a.test"}, "<b>看看这张</b>", {}, {}); });
  driver.settle();
  driver.tap("看看这张");
  driver.type("！");
  driver.tap("发送");
  driver.settle();
  const QByteArray mail = sent("1.eml");
  EXPECT_TRUE(mail.contains("Subject: 照片\r\n"));
  EXPECT_TRUE(mail.contains("text/plain"));
  EXPECT_TRUE(mail.contains(QByteArray("看看这张！").toBase64()));
}

TEST_F(Messages, GoToEachRecipientAsPeopleWriteThem) {
  const struct {
    bool isMail;
    const char* written;
    const char* sentTo;
  } kCases[] = {
      {false, "139 1234 5678", "13912345678"},
      {false, "+86\u00a0139-1234-5678；(0123) 4567", "+8613912345678, 01234567"},
      {false, "139 1234 5678\n１３８ 1234 5678、10086", "13912345678, 13812345678, 10086"},
      {false, "13912345678 13812345678 +86 13712345678",
       "13912345678, 13812345678, +8613712345678"},
      {false, "139 1234 5678 138 1234 5678", "13912345678, 13812345678"},
      {true, "ada@a.test bob@b.test，eve@c.test", "ada@a.test, bob@b.test, eve@c.test"},
      {true, "ada@a.test\nbob@b.test", "ada@a.test, bob@b.test"},
  };
  int texts = 0;
  int mails = 0;
  for (const auto& [isMail, written, sentTo] : kCases) {
    phone.run([&, isMail = isMail] {
      isMail ? sendEmailWithSubject(page, "链接", {}, "链接", {}, {})
             : sendSMSWithMessage(page, "链接");
    });
    driver.settle();
    driver.paste(written);
    driver.tap("发送");
    driver.settle();
    const QString name = isMail ? QString("%1.eml").arg(++mails) : QString("%1.txt").arg(++texts);
    EXPECT_EQ(sent(name).split('\r').front(), QByteArray("To: ") + sentTo);
  }
}

TEST_F(Messages, NothingIsSentWhenTheUserCancelsOrThePhoneCannot) {
  phone.run([&] { sendSMSWithMessage(page, "链接", record); });
  driver.settle();
  driver.type("10086");
  driver.tap("取消");
  driver.tap("放弃");
  driver.settle();
  EXPECT_EQ(result, Result::cancelled);
  EXPECT_FALSE(driver.sees("新信息"));
  EXPECT_TRUE(sent("1.txt").isNull());

  phone.run([&] {
    desk::Outbox::shared().setCanSend(desk::Message::Kind::text, false);
    EXPECT_FALSE(sendSMSWithMessage(page, "链接"));
  });
  driver.waitFor("当前设备不支持通过短信分享");
}

}  // namespace
