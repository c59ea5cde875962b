#include <gtest/gtest.h>

#include "app/shared/screens/cells/ZVReusableSearchHeader.h"
#include "platform/ui/testing/Phone.h"

namespace {

struct Opened final : ui::Object, ZVReusableSearchHeaderDelegate {
  void searchReusableHeaderDidClicked(ZVReusableSearchHeader&) override { ++count; }
  int count = 0;
};

TEST(ZVReusableSearchHeader, TheSearchHeaderOpensTheSearchAndTakesNoKeyboard) {
  ui::testing::Phone phone;
  std::shared_ptr<ZVReusableSearchHeader> header;
  phone.run([&] { header = phone.window().add(std::make_shared<ZVReusableSearchHeader>()); });
  phone.driver.settle();
  const auto opened = std::make_shared<Opened>();
  phone.run([&] {
    header->setFrame(QRectF(0, 0, 375, 44));
    header->setDelegate(opened);
  });
  phone.driver.tap(QPointF(200, 22));
  EXPECT_EQ(opened->count, 0) << "the veil takes it";
  phone.run([&] { header->setEditing(false); });
  phone.driver.tap(QPointF(200, 22));
  EXPECT_EQ(opened->count, 1);
  phone.run([] { EXPECT_EQ(ui::Screen::main().focus(), nullptr); });
  phone.run([&] { header.reset(); });
}

}  // namespace
