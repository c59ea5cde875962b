#include <gmock/gmock.h>

#include "platform/ui/controls/Button.h"
#include "platform/ui/controls/SegmentedControl.h"
#include "platform/ui/testing/Phone.h"

namespace ui {
namespace {

using ::testing::HasSubstr;
using ::testing::ThrowsMessage;

struct Driving : ::testing::Test {
  template <class Face>
  void addButton(const Face& face, const std::string& name, bool enabled = true) {
    const auto button = std::make_shared<Button>(face, [this, name](Control&) { tapped += name; });
    button->setEnabled(enabled);
    addRow(button);
  }
  void addRow(const ViewPtr& view) {
    view->setFrame(QRectF(0, 50.0 * phone.window().children().size(), 300, 44));
    phone.window().add(view);
  }

  testing::Phone phone;
  const Driver& driver = phone.driver;
  std::string tapped;
};

TEST_F(Driving, AMissThrowsWithWhatIsOnTheScreen) {
  phone.run([&] {
    addButton(QString("取消全选"), "none");
    addButton(QString("删除"), "delete", false);
  });
  EXPECT_THAT([&] { driver.tap("全选"); },
              ThrowsMessage<Driver::Miss>(HasSubstr("取消全选 | 删除")));
  EXPECT_THAT([&] { driver.tap("删除"); }, ThrowsMessage<Driver::Miss>(HasSubstr("disabled")));
  EXPECT_FALSE(driver.isEnabled("删除"));
  driver.tap(containing("全选"));
  EXPECT_EQ(tapped, "none");
}

TEST_F(Driving, ReachesPicturesAndEverySegment) {
  phone.run([&] {
    addButton(Image::named("index_more.png"), "first ");
    addButton(Image::named("index_more.png").tinted(Qt::red), "second ");
    const auto segments = std::make_shared<SegmentedControl>(QStringList{"全部", "照片", "视频"});
    segments->on(ControlEvent::valueChanged, [this, raw = segments.get()](Control&) {
      tapped += std::to_string(raw->selectedIndex());
    });
    addRow(segments);
  });
  driver.tap(picture("index_more").nth(1));
  driver.tap(picture("index_more"));
  driver.tap("视频");
  EXPECT_EQ(tapped, "second first 2");
}

}  // namespace
}  // namespace ui
