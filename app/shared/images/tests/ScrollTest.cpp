#include <gtest/gtest.h>

#include <QLoggingCategory>

#include "app/shared/images/TZImageLoader.h"
#include "app/shared/images/TZImageView.h"
#include "app/shared/images/testing/PictureServer.h"
#include "base/Log.h"
#include "base/testing/TempFolder.h"
#include "platform/foundation/files/Folders.h"
#include "platform/foundation/testing/MainLoop.h"
#include "platform/ui/driver/ImageHost.h"
#include "platform/ui/lists/CollectionView.h"
#include "platform/ui/view/Screen.h"
#include "platform/ui/view/Window.h"

using Kind = PictureServer::Kind;
using platform::testing::runUntil;

namespace {

constexpr int kPictures = 5000;

/// Passes on to the real source and counts what runs at once.
class CountingSource final : public TZImageDataSource {
 public:
  bool isValidRequest(const TZImageRequest& request) const override {
    return source_.isValidRequest(request);
  }
  void imageWithRequest(const TZImageRequest& request, QSizeF size,
                        TZImageCallback callback) const override {
    const int now = ++running_;
    for (int most = most_; now > most && !most_.compare_exchange_weak(most, now);) continue;
    source_.imageWithRequest(request, size,
                             [this, callback](const TZImageRequest& request, const ui::Image& image,
                                              const platform::Error& error, float progress) {
                               if (image || error) --running_;
                               callback(request, image, error, progress);
                             });
  }
  int most() const { return most_; }
  int running() const { return running_; }

 private:
  const TZImageDataSourceForDownloadSDK source_;
  mutable std::atomic<int> running_ = 0;
  mutable std::atomic<int> most_ = 0;
};

class PhotoCell final : public ui::CollectionCell, public TZImageViewDelegate {
 public:
  PhotoCell() { picture->setDelegate(this); }
  void layout() override {
    CollectionCell::layout();
    picture->setFrame(contentView()->bounds());
  }
  void TZImageViewImageDidLoad(TZImageView&, bool isCache, const platform::Error&) override {
    fromCache = isCache;
  }
  const std::shared_ptr<TZImageView> picture = contentView()->add(std::make_shared<TZImageView>());
  bool fromCache = false;
};

struct Photos final : ui::Object, ui::CollectionDataSource {
  explicit Photos(const PictureServer& server) : server(server) {}
  int numberOfItemsInSection(ui::CollectionView&, int) override { return kPictures; }
  ui::CellPtr cellForItemAtIndexPath(ui::CollectionView& grid, ui::IndexPath path) override {
    const auto cell = grid.dequeue<PhotoCell>("photo");
    cell->picture->setUrl(server.url(path.item));
    return cell;
  }
  const PictureServer& server;
};

/// 5,000 photos from a real server, four in a row.
class PhotoGrid : public ::testing::Test {
 protected:
  PhotoGrid() {
    base::setLogHook([](const base::LogLine&) {});
    QLoggingCategory::setFilterRules("qt.gui.imageio.*=false");  // damaged pictures are meant
    platform::setRootFolder(QString::fromStdString(folder_.path().string()));
    TZImageLoader::shareInstance()->registerImageDataSource(source_);
    TZImageLoader::shareInstance()->setTaskCountLimit(25);
    auto layout = std::make_shared<ui::FlowLayout>();
    layout->setItemSize({93, 93});
    layout->setItemSpacing(1);
    layout->setLineSpacing(1);
    grid_ = window_->add(std::make_shared<ui::CollectionView>(layout, window_->bounds()));
    grid_->registerCell<PhotoCell>("photo");
    grid_->setDataSource(photos_);
    window_->makeKeyAndVisible();
    ui::Screen::main().layoutNow();
  }
  ~PhotoGrid() override {
    window_->setHidden(true);
    runUntil([&] { return source_->running() == 0; });
    TZImageLoader::shareInstance()->unregisterImageDataSource(source_);
    base::setLogHook(nullptr);
  }

  void scrollTo(double y) {
    grid_->setOffset({0, y});
    ui::Screen::main().layoutNow();
  }
  std::vector<std::shared_ptr<PhotoCell>> cells() const {
    std::vector<std::shared_ptr<PhotoCell>> cells;
    for (const auto& cell : grid_->visibleCells()) {
      cells.push_back(std::static_pointer_cast<PhotoCell>(cell));
    }
    return cells;
  }
  /// No cell ever shows another one's picture.
  void expectRightPictures() const {
    for (const auto& cell : cells()) {
      if (!cell->picture->image()) continue;
      EXPECT_EQ(PictureServer::numberIn(cell->picture->image().pixels()), cell->indexPath().item);
    }
  }
  bool isAllThere() const {
    const auto all = cells();
    return std::ranges::all_of(all, [](const auto& cell) {
      const TZImageState state = cell->picture->state();
      return state == TZImageState::loaded || state == TZImageState::failed;
    });
  }

  const base::testing::TempFolder folder_;
  const PictureServer server_;
  const std::shared_ptr<CountingSource> source_ = std::make_shared<CountingSource>();
  const std::shared_ptr<Photos> photos_ = std::make_shared<Photos>(server_);
  ui::ImageHost host_;
  const std::shared_ptr<ui::Window> window_ = std::make_shared<ui::Window>();
  std::shared_ptr<ui::CollectionView> grid_;
};

TEST_F(PhotoGrid, AFastScrollEndsWithTheRightPictureInEveryCell) {
  int asked = 0;
  const double length = grid_->contentSize().height() - window_->height();
  for (int step = 1; step <= 16; ++step) {
    scrollTo(length * step / 20);
    asked += static_cast<int>(grid_->visiblePaths().size());
    const int64_t frame = base::clock().monotonicMs() + 8;
    runUntil([&] { return base::clock().monotonicMs() >= frame; });
    expectRightPictures();
  }
  ASSERT_TRUE(runUntil([this] { return isAllThere(); }));
  EXPECT_LT(server_.requests(), asked) << "what is seen now comes before what has gone by";
  EXPECT_LE(source_->most(), 25);
  expectRightPictures();
  for (const auto& cell : cells()) {
    const Kind kind = PictureServer::kindOf(cell->indexPath().item);
    const bool exists = kind == Kind::good || kind == Kind::slow;
    EXPECT_EQ(cell->picture->state(), exists ? TZImageState::loaded : TZImageState::failed);
  }

  // One screen on and back again: from memory, whatever still comes in of the long way here.
  const double here = grid_->offset().y();
  scrollTo(here + window_->height() + 100);
  ASSERT_TRUE(runUntil([this] { return isAllThere(); }));
  scrollTo(here);
  for (const auto& cell : cells()) {
    const Kind kind = PictureServer::kindOf(cell->indexPath().item);
    if (kind == Kind::missing || kind == Kind::damaged) continue;
    EXPECT_TRUE(cell->fromCache);
    // As it is seen at this moment, so nothing fades.
    EXPECT_EQ(PictureServer::numberIn(cell->picture->picture().pixels()), cell->indexPath().item);
  }
}

}  // namespace
