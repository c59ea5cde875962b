#include <gtest/gtest.h>

#include "app/features/preview/archive/ArchiveWebView.h"
#include "app/features/preview/online/FileWebView.h"
#include "base/testing/TempFolder.h"
#include "platform/foundation/Deployment.h"
#include "platform/ui/driver/Driver.h"
#include "platform/ui/driver/ImageHost.h"
#include "platform/ui/pages/ViewController.h"
#include "platform/ui/touch/TouchRouter.h"
#include "platform/ui/view/Screen.h"
#include "platform/ui/view/Window.h"
#include "service/account/CloudCaller.h"
#include "service/home/HomeCloud.h"
#include "tests/webpage/tests/Patience.h"

namespace {

std::string sample(const std::string& path) {
  return base::readFile(SOURCE_FOLDER "/" + path).value();
}

/// The client's web views over the real engine, on the real service's page.
class OnlinePreviewJourney : public ::testing::Test {
 protected:
  OnlinePreviewJourney() {
    platform::setDeployment(home.deployment());
    window->setRootController(std::make_shared<ui::ViewController>());
    window->makeKeyAndVisible();
  }
  ~OnlinePreviewJourney() override {
    if (shown) std::exchange(shown, nullptr)->removeFromParent();
    driver.wait(0.5);
    window->setHidden(true);
  }

  OnlinePreview add(const std::string& type, const std::string& content) {
    home.content().add(content);
    zelvar::DiskFileDocDownloadAbsMsgReq request;
    request.set_file_id(user.addFile(user.root(), std::to_string(++files) + '.' + type, content));
    const auto reply = user.ask<zelvar::DiskFileDocDownloadAbsMsgRsp>(2414, request);
    return {.domain = reply.ip().c_str(),
            .port = QString::number(reply.port()),
            .fileType = type.c_str(),
            .pageName = "preview.html",
            .downloadKey = QByteArray::fromStdString(reply.key()),
            .cookie = reply.cookie().c_str()};
  }

  template <class View>
  void show(const OnlinePreview& preview) {
    if (shown) shown->removeFromParent();
    shown = window->rootController()->view()->add(
        std::make_shared<View>(preview, [] { ADD_FAILURE() << "the page has not loaded"; }));
    shown->setFrame(window->bounds());
    shown->loadRequest(kPatience);
  }

  /// Until the script gives true.
  bool waitForScript(const QString& script) {
    const auto holds = std::make_shared<bool>(false);
    const auto ask = [&] {
      static_cast<desk::WebView&>(*shown->children().front())
          .evaluate(script, [holds](const QVariant& value) { *holds |= value.toBool(); });
      return *holds;
    };
    return driver.waitUntil(ask, kPatience);
  }
  bool waitForText(const QString& text) {
    return waitForScript("document.body?.innerText.includes(`" + text + "`)");
  }
  bool waitForColor(QPoint at, const QColor& color) {
    const auto isNear = [&] {
      const QColor seen = host.picture().pixelColor(at * 2);
      return std::abs(seen.red() - color.red()) + std::abs(seen.green() - color.green()) +
                 std::abs(seen.blue() - color.blue()) <
             20;
    };
    return driver.waitUntil(isNear, kPatience);
  }
  void picture(const QString& name) {
    const QString pictures = qEnvironmentVariable("ZELVAR_SCREENSHOTS");
    if (pictures.isEmpty()) return;
    driver.wait(1);
    driver.save(pictures + "/online-" + name + ".png");
  }

  const base::testing::TempFolder folder;
  service::HomeCloud home{folder / "cloud"};
  service::CloudCaller user{home.cloud(), 700100};
  int files = 0;
  const ui::ImageHost host;
  const ui::Driver driver;
  const std::shared_ptr<ui::Window> window = std::make_shared<ui::Window>();
  std::shared_ptr<PreviewWebView> shown;
};

TEST_F(OnlinePreviewJourney, ShowsDocumentsAndAddsPagesAsTheUserScrolls) {
  show<FileWebView>(add("pptx", sample("platform/documents/tests/files/slides.pptx")));
  EXPECT_TRUE(waitForColor({187, 190}, Qt::red));
  picture("slides");

  show<FileWebView>(add("pdf", sample("app/features/preview/tests/files/long.pdf")));
  ASSERT_TRUE(waitForColor({187, 335}, Qt::red));
  EXPECT_TRUE(waitForScript("document.querySelectorAll('.sheet').length == 10"));
  picture("pdf");
  ui::ScrollView& scroll = shown->scrollView();
  const auto scrollsOn = [&] {
    scroll.setOffset({0, scroll.offset().y() == 0 ? scroll.largestOffset().y() : 0});
    driver.wait(0.3);
    return scroll.contentSize().height() > 10'000;
  };
  ASSERT_TRUE(waitForScript("window.online ||= fetch; fetch = () => Promise.reject(); true"));
  EXPECT_FALSE(scrollsOn());
  EXPECT_TRUE(waitForText("请检查网络"));
  ASSERT_TRUE(waitForScript("fetch = online; true"));
  EXPECT_TRUE(driver.waitUntil(scrollsOn, kPatience));

  show<FileWebView>(add("txt", "<b>\xC9\xBD\xB8\xDF\xD4\xC2\xD0\xA1</b>"));
  EXPECT_TRUE(waitForText("<b>山高月小</b>"));
  picture("text");
}

/// What lies under the mouse stays there.
TEST_F(OnlinePreviewJourney, EnlargesAPaperByDoubleClickAndPinch) {
  show<FileWebView>(add("pdf", sample("app/features/preview/tests/files/long.pdf")));
  ASSERT_TRUE(waitForColor({187, 335}, Qt::red));
  const QPointF mouse(100, 300);
  const QPointF offset(0, 2000);
  ui::ScrollView& scroll = shown->scrollView();
  scroll.setOffset(offset);
  ASSERT_TRUE(waitForScript("scrollY == 2000"));
  const auto waitForZoom = [&](double zoom) {
    const QPointF expected = (offset + mouse) * zoom - mouse;
    return driver.waitUntil([&] { return (scroll.offset() - expected).manhattanLength() < 15; });
  };
  for (const double zoom : {3, 1}) {
    driver.press(mouse, 0.05);
    driver.press(mouse, 0.05);
    EXPECT_TRUE(waitForZoom(zoom)) << zoom;
    driver.wait(0.6);
  }
  ui::Screen::main().touches().pinchWheel(mouse, 2);
  EXPECT_TRUE(waitForZoom(2));
}

TEST_F(OnlinePreviewJourney, WalksThroughTheFoldersOfAnArchive) {
  show<ArchiveWebView>(add("zip", sample("app/features/preview/tests/files/trip.zip")));
  // A folder's icon shows when the rows are in place.
  const auto tapRow = [&](int row, int folderRow) {
    ASSERT_TRUE(waitForColor({14, 55 * folderRow + 28}, QColor(0xFFC247)));
    driver.tap(QPointF(180, 55 * row + 28));
  };
  ASSERT_TRUE(waitForText("说明.txt"));
  picture("archive");
  tapRow(1, 0);
  ASSERT_TRUE(waitForText("<b>.txt"));
  picture("archive-folder");
  ASSERT_TRUE(waitForColor({14, 28}, QColor(0x9AA5B8)));  // the way back
  tapRow(0, 1);
  EXPECT_TRUE(waitForText("说明.txt"));
}

TEST_F(OnlinePreviewJourney, SaysWhyAFileIsNotShown) {
  const QString damaged = "文件已损坏或格式不支持";
  OnlinePreview foreign = add("txt", "not for you");
  foreign.cookie = add("txt", "mine").cookie;
  const std::string firstPageIsMissing =
      "%PDF-1.4\n1 0 obj\n<</Type/Catalog/Pages 2 0 R>>\nendobj\n"
      "2 0 obj\n<</Type/Pages/Count 2/Kids[9 0 R 3 0 R]>>\nendobj\n"
      "3 0 obj\n<</Type/Page/Parent 2 0 R/MediaBox[0 0 20 20]>>\nendobj\n"
      "trailer<</Root 1 0 R>>\n%%EOF\n";
  const std::pair<OnlinePreview, QString> files[] = {
      {add("pdf", sample("app/features/preview/tests/files/locked.pdf")),
       "文档已加密，请下载后查看"},
      {add("pdf", sample("app/features/preview/tests/files/long.pdf").substr(0, 40'000)), damaged},
      {add("pdf", firstPageIsMissing), damaged},
      {add("docx", "plain text"), damaged},
      {add("docx", sample("platform/documents/tests/files/locked.docx")),
       "文档已加密，请下载后用其他应用打开"},
      {add("txt", ""), "空文本"},
      {foreign, "预览已过期"},
  };
  for (const auto& [preview, text] : files) {
    show<FileWebView>(preview);
    EXPECT_TRUE(waitForText(text)) << text.toStdString();
  }
  show<ArchiveWebView>(
      add("zip", sample("app/features/preview/tests/files/trip.zip").substr(0, 200)));
  EXPECT_TRUE(waitForText(damaged));
  picture("damaged");
}

}  // namespace
