#include <zbar.h>

#include "app/shared/share/ZVShareManager.h"
#include "app/shared/share/tests/ShareTest.h"

namespace {

class QRCodeTest : public ShareTest {
 protected:
  void openCode(const ZelvarItemList& items) {
    phone.run([&] {
      ZVShareManager::sharedInstance()->showShareViewController(
          items, [this](bool success) { results.push_back(success); });
    });
    driver.settle();
    driver.tap("二维码");
  }

  /// What a camera reads from the screen, logo and all.
  QString scan() {
    driver.waitFor(ui::picture("img_qrcodelogo"));
    driver.settle();
    const QImage grey =
        phone.get([] { return ui::Screen::main().picture(ui::Driver::kWindowScale); })
            .convertToFormat(QImage::Format_Grayscale8);
    zbar::Image frame(grey.bytesPerLine(), grey.height(), "Y800", grey.bits(), grey.sizeInBytes());
    zbar::ImageScanner scanner;
    scanner.set_config(zbar::ZBAR_NONE, zbar::ZBAR_CFG_ENABLE, 0);
    scanner.set_config(zbar::ZBAR_QRCODE, zbar::ZBAR_CFG_ENABLE, 1);
    if (scanner.scan(frame) != 1) return {};
    return QString::fromStdString(frame.symbol_begin()->get_data());
  }

  std::vector<bool> results;
};

TEST_F(QRCodeTest, TheCodeCarriesTheLinkExpiresAndReloads) {
  const char* const expired = "二维码已过期，点击重试";
  const auto photo = addPhoto("lake.jpg");
  faults().add({Fault::late, 5000, 1, "12100"});
  openCode({photo});
  driver.wait(1);
  phone.screenshot("qr-loading");
  const QString link = scan();
  EXPECT_TRUE(pageAt(link).contains("lake.jpg")) << link.toStdString();
  phone.screenshot("qr-code");

  driver.wait(298);
  EXPECT_FALSE(driver.sees(expired));
  driver.waitFor(expired, 3);
  phone.screenshot("qr-expired");
  driver.tap(QPointF(187, 280));
  const QString second = scan();
  EXPECT_NE(second, link);
  EXPECT_TRUE(pageAt(second).contains("lake.jpg"));

  driver.tap(ui::picture("navbar_ic_back"));
  driver.waitFor("文件");
  driver.settle();
  EXPECT_EQ(results, std::vector{true});
  openCode({addFile("很长的名字 " + std::string(60, 'x') + ".pdf")});
  EXPECT_FALSE(scan().isEmpty());
  phone.screenshot("qr-long-name");
}

TEST_F(QRCodeTest, AFailureIsNotToldOnceThePageIsLeft) {
  const auto file = addFile("plan.txt");
  faults().add({Fault::never, 0, 9, "12100"});
  openCode({file});
  driver.wait(1);
  driver.tap(ui::picture("navbar_ic_back"));
  EXPECT_FALSE(driver.waitForText("网络繁忙，请稍后再试", 60));
}

TEST_F(QRCodeTest, AFailureCanBeRetried) {
  const auto file = addFile("plan.txt");
  refuseNextLink();
  openCode({file});
  driver.waitFor("获取分享链接失败");
  driver.wait(5);
  phone.screenshot("qr-failed");

  world.setOnline(false);
  driver.tap(ui::picture("img_qrcode_link_broken"));
  driver.waitFor("请检查您的网络，并点击重试", 120);
  driver.wait(5);
  phone.screenshot("qr-offline");

  world.setOnline(true);
  driver.wait(5);
  driver.tap(ui::picture("img_qrcode_wifi"));
  EXPECT_TRUE(pageAt(scan()).contains("plan.txt"));
}

}  // namespace
