#include <gtest/gtest.h>

#include <atomic>

#include "app/shared/screens/ThemeConstant.h"
#include "app/shared/screens/web/WebViewController.h"
#include "base/net/HttpServer.h"
#include "base/testing/TempFolder.h"
#include "platform/foundation/files/Folders.h"
#include "platform/ui/driver/Driver.h"
#include "platform/ui/driver/ImageHost.h"
#include "platform/ui/view/Window.h"
#include "tests/webpage/tests/Patience.h"

namespace {

constexpr QPointF kLink(180, 164);

/// A page with one link, which fills its top.
base::HttpResponse pageWithLink(const std::string& title, const std::string& target,
                                int status = 200) {
  return {status,
          {{"Content-Type", "text/html; charset=utf-8"}},
          "<title>" + title + "</title><body style='margin:0'><a href='" + target +
              "' style='display:block;height:200px;background:#def'>下一页</a>"};
}

TEST(WebPageJourney, FollowsLinksGoesBackShowsFailuresAndCloses) {
  const base::testing::TempFolder folder;
  platform::setRootFolder(QString::fromStdString(folder.path()));
  std::atomic<bool> knowsTheApp = false;
  const base::HttpServer server([&](const base::HttpRequest& request,
                                    base::Connection&) -> std::optional<base::HttpResponse> {
    if (request.path() == "/") knowsTheApp = request.header("User-Agent").ends_with("(IPhone)");
    if (request.path() == "/") return pageWithLink("首页", "/moved");
    if (request.path() == "/moved") return base::HttpResponse{302, {{"Location", "/second"}}, ""};
    if (request.path() == "/second") return pageWithLink("第二页", "/gone");
    if (request.path() == "/gone") return pageWithLink("链接不存在", "/broken", 404);
    return std::nullopt;
  });
  const ui::ImageHost host;
  const ui::Driver driver;
  const auto picture = [&](const QString& name) {
    const QString pictures = qEnvironmentVariable("ZELVAR_SCREENSHOTS");
    if (!pictures.isEmpty()) driver.save(pictures + '/' + name + ".png");
  };
  applyAppearance();
  const auto navigation =
      std::make_shared<ui::NavigationController>(std::make_shared<ui::ViewController>());
  const auto window = std::make_shared<ui::Window>();
  window->setRootController(navigation);
  window->makeKeyAndVisible();
  const auto page = WebViewController::viewControllerWithUserInfos(
      {{"url", QString::fromStdString(server.url("/"))}});
  navigation->push(page, false);

  driver.waitFor("首页", kPatience);
  EXPECT_TRUE(knowsTheApp);
  EXPECT_FALSE(driver.sees("关闭"));
  driver.tap(kLink);
  driver.waitFor("第二页", kPatience);
  driver.waitFor("关闭", kPatience);
  page->setToolbarHidden(false, true);
  driver.settle();
  EXPECT_FALSE(driver.isEnabled(ui::picture("h5_ic_right_dis")));
  picture("web-second");

  driver.tap(ui::picture("navbar_ic_back"));
  driver.waitFor("首页", kPatience);
  EXPECT_TRUE(driver.waitUntil([&] { return !driver.sees("关闭"); }));
  driver.tap(ui::picture("h5_ic_right"));
  driver.waitFor("第二页", kPatience);

  page->executJS("document.links[0].click()");
  driver.waitFor("链接不存在", kPatience);
  EXPECT_FALSE(driver.sees("重新加载")) << "the server's own page says more";
  page->executJS("document.links[0].click()");
  driver.waitFor("加载失败", kPatience);
  driver.wait(0.5);
  picture("web-failed");
  EXPECT_TRUE(driver.sees("加载失败")) << "the engine's error page does not rename it";
  driver.tap("关闭");
  EXPECT_TRUE(driver.waitUntil([&] { return navigation->pages().size() == 1; }));
  driver.settle();
  window->setHidden(true);
}

}  // namespace
