#include "app/features/preview/archive/ZVDecompressOnlineToolBar.h"
#include "app/shared/views/bars/ZVUploadToolBar.h"
#include "app/shared/views/messages/WaitingView.h"
#include "app/testing/AppTest.h"

namespace {

class ToolBars : public app::testing::AppTest {
 protected:
  ToolBars() : AppTest({.signsIn = false, .services = {}, .launched = {}}) {}

  template <class View>
  View& add(const QRectF& frame) {
    return *phone.get([&] { return page.view()->add(std::make_shared<View>(frame)).get(); });
  }

  ui::ViewController& page = phone.show<ui::ViewController>();
};

TEST_F(ToolBars, TheBarsShowOneFaceAndSurviveAChangeOfMind) {
  auto& archive = add<ZVDecompressOnlineToolBar>({0, 560, 375, 44});
  auto& upload = add<ZVUploadToolBar>({0, 623, 375, 44});
  const auto seenAfter = [&](const base::Block& change) {
    phone.run(change);
    driver.settle();
    return driver.texts();
  };
  EXPECT_EQ(seenAfter([&] {
              archive.leftButton()->setTitle("Zelvar");
              upload.leftButton()->setTitle("上传目录: 相册");
            }),
            QStringList({"Zelvar", "全部解压", "上传目录: 相册", "上传"}));
  phone.screenshot("small-bars");
  EXPECT_EQ(seenAfter([&] {
              archive.showProgressView();
              archive.setDecompressProgress(0.999);
              upload.setShow(true);
              upload.setShow(false);
              showWaitingView(page);
              showWaitingView(page);
            }),
            QStringList({"正在加载..."}));
  EXPECT_EQ(archive.progressLabel()->text(), "正在解压 99%");
  phone.screenshot("small-waiting");
  EXPECT_EQ(seenAfter([&] { hideWaitingView(page); }), QStringList({"正在解压..."}));
  EXPECT_EQ(seenAfter([&] {
              archive.showResultView();
              for (const bool show : {true, false, true}) upload.setShow(show);
            }),
            QStringList({"查看已解压文件", "上传目录: 相册", "上传"}));
}

}  // namespace
