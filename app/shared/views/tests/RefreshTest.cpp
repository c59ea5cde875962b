#include <gtest/gtest.h>

#include "app/common/device/CloudDeviceManager.h"
#include "app/shared/views/controls/ScrollViewRefresh.h"
#include "platform/net/NetworkFacts.h"
#include "platform/ui/lists/ScrollView.h"
#include "platform/ui/testing/Phone.h"
#include "platform/ui/touch/TouchRouter.h"

namespace {

/// A list below a bar of 64 points, with a header that counts its refreshes.
class Refresh : public ::testing::Test {
 protected:
  Refresh() {
    phone.run([this] {
      list = phone.window().add(std::make_shared<ui::ScrollView>(phone.window().bounds()));
      list->setContentSize({375, 2000});
      list->addToInset({0, 64, 0, 0});
      addHeader();
    });
  }
  ~Refresh() override {
    phone.run([this] {
      header.reset();
      list.reset();
    });
  }

  void addHeader() {
    header = addTopRefreshViewWithDidRefreshBlock(*list, [this](UWRefreshView&) { ++started; });
  }
  /// Pulls until the list shows so much room above its content.
  void pull(double room, bool holds = false) {
    phone.driver.drag({200, 200}, {200, 200}, 0, true);
    double to = 200;
    for (double shown = 0; shown < room; to += 2) {
      phone.run([&] {
        ui::Screen::main().touches().move(0, {200, to});
        shown = -64 - list->offset().y();
      });
    }
    if (!holds) phone.run([&] { ui::Screen::main().touches().up(0, {200, to}); });
  }
  double top() {
    double top = 0;
    phone.run([&] { top = list->inset().top(); });
    return top;
  }
  QString text() const { return header->textLabel()->text(); }

  int started = 0;
  ui::testing::Phone phone;
  std::shared_ptr<ui::ScrollView> list;
  std::shared_ptr<UWRefreshView> header;
};

TEST_F(Refresh, APullFarEnoughStartsIt) {
  pull(40);
  phone.driver.settle();
  EXPECT_EQ(started, 0);
  EXPECT_EQ(header->status(), UWRefreshView::idle);
  pull(60, true);
  EXPECT_EQ(text(), "释放刷新");
  phone.run([&] { ui::Screen::main().touches().up(0, {200, 400}); });
  phone.driver.settle();
  EXPECT_EQ(started, 1);
  EXPECT_EQ(text(), "加载中...");
  EXPECT_EQ(top(), 114);
  EXPECT_EQ(list->offset().y(), -114) << "the header stays in sight";
  pull(60);
  phone.driver.settle();
  EXPECT_EQ(started, 1) << "a drag meanwhile changes nothing";

  phone.run([&] { endRefreshAfterDelay(*list, 0.1); });
  phone.driver.wait(0.2);
  EXPECT_EQ(header->status(), UWRefreshView::refreshing);
  phone.driver.wait(0.1);
  EXPECT_EQ(text(), "加载成功") << "to be read while it slides away";
  phone.driver.settle();
  EXPECT_EQ(header->status(), UWRefreshView::idle);
  EXPECT_EQ(top(), 64);
  EXPECT_EQ(list->offset().y(), -64);
}

TEST_F(Refresh, OneThatIsOverAtOnceLeavesNoHeaderInSight) {
  phone.run([this] {
    list->setOffset({0, -30});
    header->refresh();
    endRefreshAfterDelay(*list, 0);
  });
  phone.driver.settle();
  EXPECT_EQ(started, 1);
  EXPECT_EQ(top(), 64);
  EXPECT_EQ(list->offset().y(), -64);
}

TEST_F(Refresh, AnErrorWithoutANetworkIsExplained) {
  phone.run([&] {
    CloudDeviceManager::sharedManager();
    platform::NetworkFacts::set({.status = platform::NetworkFacts::none});
  });
  phone.driver.settle();
  phone.run([&] {
    beginTopRefreshing(*list);
    errorEndRefreshAfterDelay(*list, 1000);
  });
  EXPECT_EQ(text(), "加载失败");
  EXPECT_TRUE(phone.driver.sees("网络未连接，请检查网络后再试"));
}

TEST_F(Refresh, AStartWhileItSlidesAwayHolds) {
  phone.run([&] {
    beginTopRefreshing(*list);
    endRefreshAfterDelay(*list, 0);
  });
  phone.driver.wait(0.2);
  phone.run([&] { beginTopRefreshing(*list); });
  phone.driver.settle();
  EXPECT_EQ(header->status(), UWRefreshView::refreshing);
  EXPECT_EQ(top(), 114);
  EXPECT_EQ(started, 2);
}

TEST_F(Refresh, AReplacedHeaderHearsNothingMore) {
  phone.run([&] {
    const auto old = header;
    addHeader();
    EXPECT_EQ(header, old) << "the first one stays";
    beginTopRefreshing(*list);
    setRefreshView(*list, std::make_shared<UWRefreshView>(QRectF(0, -50, 375, 50), nullptr));
    EXPECT_EQ(list->inset().top(), 64);
    header = refreshView(*list);
  });
  pull(60);
  phone.driver.settle();
  EXPECT_EQ(started, 1);
  EXPECT_EQ(header->status(), UWRefreshView::refreshing);
}

}  // namespace
