#include <gtest/gtest.h>

#include "app/common/NotificationNames.h"
#include "app/routes/Link.h"
#include "app/routes/Routes.h"
#include "app/services/account/reports/CrashReportHelper.h"
#include "app/shell/launch/ScreenHooks.h"
#include "app/shell/prompts/ZVAlertItem.h"
#include "platform/ui/pages/NavigationController.h"
#include "platform/ui/testing/Phone.h"

namespace {

struct Home final : ui::ViewController {};
struct Player final : ui::ViewController {};

struct Hooks : ::testing::Test {
  Hooks() {
    phone.show([this] {
      ScreenHooks::install([this](const QString& name, int64_t elapse, const QVariantMap&) {
        reports.emplace_back(name, elapse);
      });
      const auto made = std::make_shared<ui::NavigationController>(std::make_shared<Home>());
      stack = made.get();
      return made;
    });
  }
  void step(const std::function<void()>& block) {
    phone.run(block);
    phone.driver.settle();
  }
  ZVAlertItem item(const QString& title) {
    return {title, [this, title](const QString&, auto) { pressed << title; }};
  }

  std::vector<std::pair<QString, int64_t>> reports;
  QStringList pressed;
  ui::testing::Phone phone;
  ui::NavigationController* stack = nullptr;
};

TEST_F(Hooks, EveryAppearanceIsInTheTrailAndOnlyTheFirstIsTimed) {
  step([&] { stack->push(std::make_shared<Player>(), true); });
  step([&] { stack->pop(true); });
  ASSERT_EQ(reports.size(), 2u);
  EXPECT_EQ(reports[0].first, "Home");
  EXPECT_EQ(reports[1].first, "Player");
  EXPECT_GT(reports[1].second, 200) << "the push takes its time";
  phone.run([] {
    EXPECT_EQ(CrashReportHelper::shareInstance()->attachLog(),
              "|NavigationController|Home|Player|Home");
  });
}

TEST_F(Hooks, TheTrailOfALongDayTellsItsEnd) {
  phone.run([] {
    const auto& trail = CrashReportHelper::shareInstance();
    for (int i = 0; i < 5000; ++i) trail->setControllerName(QString("Page%1").arg(i));
    EXPECT_LE(trail->attachLog().size(), CrashReportHelper::kMostLetters);
    EXPECT_TRUE(trail->attachLog().startsWith("|Page")) << "begins with a whole name";
    EXPECT_TRUE(trail->attachLog().endsWith("|Page4998|Page4999"));
  });
}

TEST_F(Hooks, PoppingTheLastPageDoesNotBlockLaterPushes) {
  step([&] { EXPECT_EQ(stack->pop(true), nullptr); });
  step([&] { stack->push(std::make_shared<Player>(), true); });
  EXPECT_EQ(stack->pages().size(), 2u);
}

TEST_F(Hooks, ALinkClosesAlertsWithoutPressingAnything) {
  step([&] { alertWithItems("Update", {}, item("now"), {item("later")})->show(); });
  step([&] { alertWithItems("Offline", {}, std::nullopt, {item("retry")})->show(); });
  step([] { platform::NotificationCenter::shared()->post(kZVWillOpenUrlPage); });
  EXPECT_EQ(phone.driver.texts(), QStringList());
  EXPECT_EQ(pressed, QStringList());
}

TEST_F(Hooks, AlertItemsRunTheirActionAndAreReleased) {
  std::weak_ptr<ui::Alert> shown;
  const auto ask = [&](int button) {
    step([&] {
      const auto alert = alertWithItems("Rate us", {}, item("no"), {item("yes")});
      addButtonItem(
          *alert, *ZVAlertItem::itemWithDictionary({{"title", "more"}, {"url", "zelvar://about"}}));
      addButtonItem(*alert, {"holds the alert", [alert](const QString&, auto) {}});
      routes::add<route::Link>([&](auto&, const route::Link& link) { pressed << link.url; });
      alert->show();
      shown = alert;
    });
    phone.driver.pressAlert(button);
    phone.driver.settle();
    EXPECT_TRUE(shown.expired());
  };
  for (const int button : {0, 1, 2}) ask(button);
  EXPECT_EQ(pressed, (QStringList{"no", "yes", "zelvar://about"}));
  EXPECT_FALSE(ZVAlertItem::itemWithDictionary({}));
}

}  // namespace
