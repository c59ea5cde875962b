#include "app/shared/screens/web/WebViewController.h"
#include "app/shared/views/drawing/ViewSugar.h"
#include "app/shared/views/messages/XKActivityIndicatorView.h"
#include "app/testing/AppTest.h"
#include "platform/desk/testing/WebRecorder.h"
#include "platform/events/Application.h"
#include "platform/ui/view/Screen.h"
#include "platform/ui/view/Window.h"

namespace {

using platform::Url;

class WebPage : public app::testing::AppTest {
 protected:
  WebPage() {
    phone.run([&] { desk::testing::WebRecorder::install(browser); });
  }

  /// The first thing that the link's page asks of the browser; "refused" without a page.
  QString firstLoadOf(const std::function<ui::PagePtr()>& make) {
    return phone.get([&] {
      const ui::PagePtr page = make();
      if (!page) return QString("refused");
      page->view();
      return browser->calls.value(0);
    });
  }

  desk::testing::WebRecorder* browser = nullptr;
};

TEST_F(WebPage, ALinkOpensOnlyWebAddressesAndText) {
  const std::pair<QString, QString> cases[] = {{"https://a.test/x", "load https://a.test/x"},
                                               {"HTTP://a.test", "load HTTP://a.test"},
                                               {"www.a.test", "load http://www.a.test"},
                                               {"hello", "html <html>"},
                                               {"/etc/passwd", "html <html>"},
                                               {"file:///etc/passwd", "refused"},
                                               {"JavaScript:alert(1)", "refused"},
                                               {" javascript:alert(1)", "refused"},
                                               {"data:text/html,x", "refused"},
                                               {"view-source:file:///etc/passwd", "refused"}};
  for (const auto& [target, expected] : cases) {
    const QString direct = firstLoadOf([url = Url(target)] {
      return WebViewController::viewControllerWithUserInfos({{"url", QVariant::fromValue(url)}});
    });
    const Url link("zelvar://openweb?a=1&tageturl=" +
                   target.toUtf8().toBase64().toPercentEncoding());
    const QString wrapped = firstLoadOf([&]() -> ui::PagePtr {
      const auto stack = WebViewController::viewControllerWithSchemeURL(link);
      return stack ? stack->pages().front() : nullptr;
    });
    EXPECT_TRUE(direct.startsWith(expected)) << qPrintable(target + ": " + direct);
    EXPECT_EQ(wrapped, direct);
  }
}

TEST_F(WebPage, ATextIsShownAsItIs) {
  const QString shown = firstLoadOf([] {
    return WebViewController::viewControllerWithUserInfos({{"url", "你好 <b>100%</b>"}});
  });
  EXPECT_TRUE(shown.contains("你好 &lt;b&gt;100%&lt;/b&gt;")) << qPrintable(shown);
}

TEST_F(WebPage, TheTitleHidesTheKeyInTheAddress) {
  phone.show([] {
    const auto page = std::make_shared<WebViewController>();
    page->setLoadedURL(Url("https://a.test/b?key=SECRET"));
    return page;
  });
  EXPECT_TRUE(driver.sees("https://a.test/b"));
  EXPECT_FALSE(driver.sees(ui::containing("SECRET")));
}

TEST_F(WebPage, OnlyRealFailuresReplaceAFixedTitle) {
  phone.show([] {
    const auto page = std::make_shared<WebViewController>();
    page->defaultTitle = "帮助";
    page->setLoadedURL(Url("https://a.test"));
    return page;
  });
  const auto fail = [&](const QString& domain, int code) {
    phone.run([&] { browser->events.failed({domain, code, {}, {}}); });
    driver.settle();
  };
  phone.run([&] {
    EXPECT_FALSE(browser->events.mayStart("jsbridge://call", desk::WebNavigation::other));
    EXPECT_TRUE(browser->events.mayStart("odd://thing", desk::WebNavigation::linkClicked));
    const Url own("zelvar://savefile?share_key=1");
    EXPECT_FALSE(browser->events.mayStart(own.text(), desk::WebNavigation::linkClicked));
    EXPECT_EQ(platform::Application::shared()->urlOpener().opened(), QList<Url>{own});
    EXPECT_EQ(browser->agent.count("Zelvar/"), 1);
  });
  fail("HttpErrorDomain", -999);
  fail("WebKitErrorDomain", 102);
  fail("HttpErrorDomain", -1002);
  EXPECT_TRUE(driver.sees("帮助"));
  EXPECT_TRUE(browser->calls.filter("html ").value(0).contains("odd://thing"));
  fail("HttpErrorDomain", -1004);
  EXPECT_TRUE(driver.sees("加载失败"));
  EXPECT_TRUE(driver.sees("请检查网络后重新加载"));
  phone.run([&] { browser->events.started(); });
  driver.settle();
  EXPECT_TRUE(driver.sees("帮助")) << "a second try";
}

TEST_F(WebPage, ASpinnerShowsWhileAPageTakesLong) {
  phone.show([] {
    const auto page = std::make_shared<WebViewController>();
    page->setLoadedURL(Url("https://a.test"));
    return page;
  });
  const auto spinsAfter = [&](auto event) {
    phone.run([&] { event(browser->events); });
    driver.wait(1.5);
    return phone.get([] {
      return std::ranges::any_of(ui::Screen::main().windows(), [](const auto& window) {
        return !window->isHidden() && views::firstViewOfClass<XKActivityIndicatorView>(*window);
      });
    });
  };
  EXPECT_TRUE(spinsAfter([](auto& events) { events.started(); }));
  EXPECT_FALSE(spinsAfter([](auto& events) { events.finished(); }));
}

TEST(WebQuery, TheLastOfEqualKeysHoldsAndAPlusIsASpace) {
  const QMap<QString, QString> expected{{"a", "2"}, {"b", "x y=%"}};
  EXPECT_EQ(WebViewController::dictionaryForQueryString("a=1&b=x+y=%25&c&a=2"), expected);
}

}  // namespace
