#include "platform/desk/WebView.h"

#include <gtest/gtest.h>

#include "platform/desk/testing/WebRecorder.h"
#include "platform/ui/testing/Phone.h"
#include "platform/ui/text/TextField.h"

namespace desk {
namespace {

struct Delegate final : ui::Object, WebViewDelegate {
  std::string log;
  bool shouldStartLoad(WebView&, const QString& url, WebNavigation kind) override {
    log += url.toStdString() + "/" + std::to_string(static_cast<int>(kind)) + " ";
    return url != "no://Where";
  }
  void didFinishLoad(WebView&) override { log += "finished "; }
  void didReceiveMessage(WebView&, const QString& name, const QVariant& value) override {
    log += name.toStdString() + "=" + value.toString().toStdString() + " ";
  }
};

TEST(WebView, ScrollsLikeAnyListAndPassesTheRestOn) {
  const auto delegate = std::make_shared<Delegate>();
  testing::WebRecorder* page = nullptr;
  ui::testing::Phone phone;
  std::shared_ptr<WebView> view;
  phone.run([&] {
    testing::WebRecorder::install(page);
    view = phone.window().add(std::make_shared<WebView>());
    view->setFrame(QRectF(0, 100, 375, 500));
    view->setDelegate(delegate.get());
    view->loadUrl("https://Zelvar.example/Seite");
    page->events.sized({375, 2000});
    EXPECT_TRUE(page->events.mayStart("yes://Where", WebNavigation::linkClicked));
    EXPECT_FALSE(page->events.mayStart("no://Where", WebNavigation::other));
    page->events.said("editor", "changed");
    page->events.finished();
  });
  EXPECT_EQ(delegate->log, "yes://Where/0 no://Where/5 editor=changed finished ");
  phone.driver.wheel({100, 300}, {0, -120});
  phone.driver.settle();
  phone.driver.tap(QPointF(50, 150));
  phone.run([&] {
    EXPECT_EQ(page->calls.front(), "load https://Zelvar.example/Seite");
    EXPECT_EQ(page->calls.back(), "click 50,50") << "on the screen, not in the document";
    EXPECT_TRUE(page->calls.contains("scroll 120"));
    EXPECT_TRUE(view->hasFocus());
    // Only one has the keyboard.
    auto field = phone.window().add(std::make_shared<ui::TextField>());
    field->becomeFocus();
    EXPECT_EQ(page->calls.back(), "blur");
    field->removeFromParent();
    view->removeFromParent();
    view.reset();
  });
}

TEST(WebView, LeavesArrowsAndRollsToThePagesAroundIt) {
  testing::WebRecorder* page = nullptr;
  ui::testing::Phone phone;
  std::shared_ptr<ui::ScrollView> pages;
  phone.run([&] {
    testing::WebRecorder::install(page);
    pages = phone.window().add(std::make_shared<ui::ScrollView>(QRectF(0, 0, 375, 600)));
    pages->setPaging(true);
    pages->setContentSize({750, 600});
    pages->add(std::make_shared<WebView>())->setFrame(pages->bounds());
  });
  phone.driver.tap(QPointF(100, 300));
  phone.driver.wheel({100, 300}, {-120, 0});
  phone.driver.settle();
  phone.run([&] {
    EXPECT_FALSE(ui::KeyTarget::current());
    EXPECT_EQ(pages->offset().x(), 375);
    std::exchange(pages, nullptr)->removeFromParent();
  });
}

}  // namespace
}  // namespace desk
