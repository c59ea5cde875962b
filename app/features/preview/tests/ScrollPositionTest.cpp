#include <gtest/gtest.h>

#include "app/common/settings/CommonSources.h"
#include "app/features/preview/OffsetDBManager.h"
#include "app/features/preview/SaveContentOffsetUtils.h"
#include "base/testing/TempFolder.h"
#include "platform/foundation/files/Folders.h"
#include "platform/ui/testing/Phone.h"

namespace {

/// A viewer of one document in the app's home.
struct ScrolledViewer final : ui::Object, SaveContentOffsetUtilsDelegate {
  ScrolledViewer(ui::Window& window, QSizeF content) {
    window.add(view);
    view->setContentSize(content);
    view->setDelegate(saver);
    saver->scrollView = view;
    saver->delegate = this;
  }
  void scrollViewDidRestoreContentOffset(ui::ScrollView*, bool success) override {
    outcome = std::pair(success, base::clock().monotonicMs() - opened);
  }

  const std::shared_ptr<ui::ScrollView> view =
      std::make_shared<ui::ScrollView>(QRectF(0, 0, 300, 600));
  const std::shared_ptr<SaveContentOffsetUtils> saver =
      std::make_shared<SaveContentOffsetUtils>(platform::documentsFolder() + "/book.pdf");
  const int64_t opened = base::clock().monotonicMs();
  std::pair<bool, int64_t> outcome{false, -1};
};

TEST(ScrollPosition, ADocumentReopensWhereItWasLeft) {
  const base::testing::TempFolder folder;
  base::Simulation machine(1);
  ui::testing::Phone phone(machine, "phone",
                           [&] { platform::setRootFolder(folder.path().c_str()); });
  std::shared_ptr<ScrolledViewer> viewer;
  phone.run([&] {
    viewer = std::make_shared<ScrolledViewer>(phone.window(), QSizeF(300, 3000));
    EXPECT_EQ(viewer->saver->urlKey(), "/Documents/book.pdf");
    EXPECT_FALSE(viewer->saver->queryContentOffset());
  });
  phone.driver.wheel({100, 100}, {0, -1000});
  phone.driver.settle();
  phone.run([&] { viewer.reset(); });
  phone.kill();
  phone.start();

  const struct {
    QSizeF content;
    bool succeeds;
    int64_t afterMs;
    double offset;
  } cases[] = {{{300, 3000}, true, 0, 1000},
               {{600, 6000}, true, 200, 2000},
               {{300, 6000}, true, 600, 2000},
               {{300, 750}, true, 3000, 150},
               {{0, 0}, false, 3000, 0}};
  for (const auto& each : cases) {
    phone.run([&] {
      viewer = std::make_shared<ScrolledViewer>(phone.window(), each.content);
      EXPECT_TRUE(viewer->saver->queryContentOffset());
      viewer->saver->startRestoreContentOffset(true);
    });
    phone.driver.wait(4);
    phone.run([&] {
      EXPECT_EQ(viewer->outcome, std::pair(each.succeeds, each.afterMs));
      EXPECT_NEAR(viewer->view->offset().y(), each.offset, 0.01);
      viewer.reset();
    });
  }
}

TEST(ScrollPosition, EachUserHasPositionsOfHisOwn) {
  const base::testing::TempFolder folder;
  base::Simulation machine(1);
  machine.call(machine.start("phone"), [&] {
    platform::setRootFolder(folder.path().c_str());
    const auto& positions = OffsetDBManager::sharedInstance();
    ZVFileContentOffsetObject record;
    for (const int64_t user : {10001, 10002}) {
      CommonSources::setCurrentUin(user);
      EXPECT_FALSE(positions->getObjectForKey("/book.pdf"));
      record.contentOffset.setY(static_cast<double>(user));
      positions->storeObject(record, "/book.pdf");
    }
    CommonSources::setCurrentUin(10001);
    const auto found = positions->getObjectForKey("/book.pdf");
    ASSERT_TRUE(found);
    EXPECT_EQ(found->contentOffset.y(), 10001);
  });
}

}  // namespace
