// links: app_screens app_pager_testing samples platform_ui platform_foundation
#include <benchmark/benchmark.h>

#include <QFile>
#include <algorithm>
#include <cstdio>
#include <random>

#include "app/common/items/CloudItems.h"
#include "app/shared/images/TZImageCache.h"
#include "app/shared/images/TZImageLoader.h"
#include "app/shared/pager/ZVContainerViewController.h"
#include "app/shared/pager/testing/PicturePage.h"
#include "app/shared/screens/list/ZVCollectionViewController.h"
#include "base/Wait.h"
#include "bench/Measure.h"
#include "bench/ScreenProgram.h"
#include "platform/foundation/files/Files.h"
#include "platform/foundation/files/Folders.h"
#include "platform/ui/pages/NavigationController.h"
#include "platform/ui/touch/TouchRouter.h"
#include "platform/ui/view/Drawing.h"
#include "platform/ui/view/Window.h"
#include "samples/Photo.h"
#include "sdk/cloud/model/ZelvarFile.h"

/// A list of 100,000 photos as the client shows it, on a screen of 750 × 1334 pixels and one core:
/// the time that single frames and single steps of a selection take.
namespace {

constexpr int kPhotos = 100'000;
constexpr int kFiles = 2'000;  // pictures on the disk, each shown by many photos

/// Its thumbnail lies in the phone's folder.
ZelvarFilePtr photo(int number) {
  const auto file = std::make_shared<ZelvarFile>();
  file->setFid(QString("d41d8cd98f00b204e9800998ecf8427e%1").arg(number));
  file->setName("photo.jpg");
  file->setType(ZelvarFile::picture);
  file->setSha(QByteArray::number(number % kFiles));
  file->setThumbUrl(QString("file://%1/%2.jpg?").arg(platform::rootFolder()).arg(number % kFiles));
  return file;
}

class Photos final : public ZVCollectionViewController {
 public:
  explicit Photos(int sections) : sections_(sections) { shouldUseSlideSelect = true; }
  void viewDidLoad() override {
    ZVCollectionViewController::viewDidLoad();
    ListSections data(sections_);
    for (int i = 0; i < kPhotos; ++i) {
      data[static_cast<int64_t>(i) * sections_ / kPhotos].push_back(photo(i));
    }
    std::vector<ListHeader> titles(sections_, QStringLiteral("2026年12月26日"));
    setSectionArray(std::move(data));
    setHeadersArray(std::move(titles));
    reloadThumbData();
  }
  using ZVCollectionViewController::didSelectedWithSectionIndex;
  using ZVCollectionViewController::didSelectItemAtIndexPath;

 private:
  const int sections_;
};

/// Thumbnails as the cloud sends them, in files.
void makeFiles(const QString& folder) {
  std::mt19937 random(1);
  for (int i = 0; i < kFiles; ++i) {
    const auto picture = ui::drawImage({256, 256}, 1, true, [&](QPainter& painter, QRectF rect) {
      painter.fillRect(rect, QColor::fromHsv(i * 37 % 360, 120, 220));
      for (int spot = 0; spot < 40; ++spot) {
        painter.fillRect(QRectF(random() % 256, random() % 256, random() % 60, random() % 60),
                         QColor::fromHsv(random() % 360, 90, 180));
      }
    });
    QFile file(QString("%1/%2.jpg").arg(folder).arg(i));
    if (file.open(QIODevice::WriteOnly)) file.write(ui::jpegFile(picture, 0.85));
  }
}

void report(const char* what, std::vector<double> steps) {
  std::sort(steps.begin(), steps.end());
  std::printf("%-30s %6zu steps  median %.2f  95%% under %.2f  worst %.2f ms\n", what, steps.size(),
              steps[steps.size() / 2], steps[steps.size() * 95 / 100], steps.back());
}

struct Page {
  explicit Page(int sections) : photos(std::make_shared<Photos>(sections)) {
    window->setRootController(std::make_shared<ui::NavigationController>(photos));
    window->makeKeyAndVisible();
    frame();
  }
  ~Page() { window->setHidden(true); }

  /// Lays out and paints what changed, as the phone does it for each frame.
  double frame(const std::function<void()>& change = {}) {
    const double begin = threadMilliseconds();
    QCoreApplication::processEvents();  // pictures that have come
    if (change) change();
    ui::Screen::main().layoutNow();
    QPainter painter(&screen);
    ui::Screen::main().paint(painter, ui::Screen::main().bounds());
    return threadMilliseconds() - begin;
  }

  const std::shared_ptr<Photos> photos;
  const std::shared_ptr<ui::Window> window = std::make_shared<ui::Window>();
  QImage screen{750, 1334, QImage::Format_RGB32};
};

void flick() {
  Page page(2'500);
  ui::CollectionView& list = *page.photos->collectionView();
  std::vector<double> frames;
  double y = 0;
  size_t cells = 0;
  size_t pictures = 0;
  for (int i = 0; i < 1'000; ++i) {
    y += i % 250 < 200 ? 37.5 : 500;  // 2,300 points a second, and now and then far faster
    frames.push_back(page.frame([&] { list.setOffset({0, y}); }));
    for (const ui::CellPtr& cell : list.visibleCells()) {
      ++cells;
      pictures += static_cast<ZVCollectionViewCell&>(*cell).imageView()->image() ? 1 : 0;
    }
    base::pause(base::Millis(12));  // as long as the phone rests between frames
  }
  report("flick", frames);
  std::printf("%-30s %zu%%\n", "cells with their picture", 100 * pictures / cells);
  std::printf("%-30s %.0f MiB of pictures, %.0f MiB in all\n", "memory",
              static_cast<double>(TZImageCache::sharedInstance().cacheSize()) / 1048576,
              megabytes());
}

void choose() {
  Page page(1);
  Photos& photos = *page.photos;
  report("begin to choose", {page.frame([&] { photos.setEditing(true); })});
  const double begin = threadMilliseconds();
  benchmark::DoNotOptimize(ListSection(kPhotos).data());
  report("  of which for new memory", {threadMilliseconds() - begin});
  std::vector<double> all;
  ZVCollectionResuableHeaderView header;
  for (int i = 0; i < 10; ++i) {
    const double begin = threadMilliseconds();
    photos.didSelectedWithSectionIndex(header, 0, i % 2 == 0);
    all.push_back(threadMilliseconds() - begin);
    page.frame();
  }
  report("select all, and none", all);

  // A finger that rests at the edge while the list scrolls from the first photo to the last.
  ui::CollectionView& list = *photos.collectionView();
  ui::TouchRouter& finger = ui::Screen::main().touches();
  finger.down(0, {20, 130});
  finger.move(0, {60, 130});
  std::vector<double> steps;
  const double end = list.largestOffset().y();
  double x = 100;
  const auto slideTo = [&](double y) {
    list.setOffset({0, y});
    x = x == 100 ? 300 : 100;
    const double begin = threadMilliseconds();
    finger.move(0, {x, 400});
    steps.push_back(threadMilliseconds() - begin);
    page.frame();
  };
  for (int i = 0; i <= 500; ++i) slideTo(end * i / 500);
  report("slide over all", std::exchange(steps, {}));
  std::printf("%-30s %zu\n", "selected", photos.selectedSet().size());
  for (int i = 500; i >= 0; --i) slideTo(end * i / 500);
  report("and back", steps);
  finger.up(0, {x, 400});
}

/// Puts these photos' thumbnails and large pictures into the download cache.
void cachePictures(int first, int count) {
  for (const int size : {256, int{kFullSize}}) {
    const auto jpeg = samples::Photo{.size = {size, size * 3 / 4}}.jpeg();
    for (int i = first; i < first + count; ++i) {
      platform::files::replace(cachePathWithSize(*photo(i), size), QByteArray::fromStdString(jpeg));
    }
  }
}

void preview() {
  constexpr int kTurns = 40;
  constexpr ui::IndexPath kOpened{1'250, 0};
  cachePictures(kPhotos / 2, kTurns + 1);
  app::testing::PicturePage::install();
  Page page(2'500);
  Photos& photos = *page.photos;
  ui::NavigationController& navigation = *photos.navigationController();
  const auto play = [&](std::vector<double>& frames, int count) {
    for (int i = 0; i < count; ++i) {
      base::pause(base::Millis(16));
      frames.push_back(page.frame());
    }
  };
  std::vector<double> unused, taps, zooms, turns, slides;
  photos.collectionView()->scrollTo(kOpened, ui::CollectionView::Position::center, false);
  play(unused, 30);
  const auto open = [&] {
    taps.push_back(
        page.frame([&] { photos.didSelectItemAtIndexPath(*photos.collectionView(), kOpened); }));
    play(zooms, 26);
  };
  for (int i = 0; i < 5; ++i) {
    open();
    zooms.push_back(page.frame([&] { navigation.pop(true); }));
    play(zooms, 26);
  }
  open();
  auto& pages = *dynamic_cast<ZVContainerViewController&>(*navigation.topPage()).collectionView();
  for (int step = 0; step < kTurns * 10; ++step) {
    const double time =
        page.frame([&] { pages.setOffset(pages.offset() + QPointF(pages.width() / 10, 0)); });
    // The next page is made in the first step, and becomes the current one half-way.
    (step % 10 == 0 || step % 10 == 4 ? turns : slides).push_back(time);
    base::pause(base::Millis(16));
  }
  report("first tap on a photo", {taps.front()});
  report("later taps", {taps.begin() + 1, taps.end()});
  report("zoom open and closed", zooms);
  report("turn to the next picture", turns);
  report("slide between pictures", slides);
}

}  // namespace

int main(int argc, char** argv) {
  const ScreenProgram program(argc, argv);
  makeFiles(platform::rootFolder());
  TZImageConfig::config();
  flick();
  choose();
  preview();
}
