// links: app_filelist platform_ui platform_foundation

#include <unicode/coll.h>

#include <algorithm>
#include <cstdio>
#include <random>

#include "app/shared/filelist/ZVBaseTypeViewController.h"
#include "app/shared/images/TZImageLoader.h"
#include "bench/Frames.h"
#include "bench/ScreenProgram.h"
#include "platform/ui/touch/TouchRouter.h"
#include "sdk/cloud/model/ZelvarFile.h"

/// 100,000 photos with Chinese names: sorting them beside the collator alone, the longest that the
/// main thread is busy meanwhile, and the frames of a pinch at 750 × 1334 pixels.
namespace {

constexpr int kPhotos = 100'000;

ListSection makePhotos() {
  writeThumbnails(256);
  std::mt19937 random(1);
  ListSection photos;
  for (int i = 0; i < kPhotos; ++i) {
    QString name;
    for (size_t left = 2 + random() % 7; left > 0; --left)
      name += QChar(char16_t(0x4E00 + random() % 6'000));
    const auto file = std::make_shared<ZelvarFile>();
    file->setFid(QString::number(i));
    file->setName(name + QString::number(random() % 100) + ".jpg");
    setThumbnail(*file, i);
    photos.push_back(file);
  }
  return photos;
}

void sortAlone(const ListSection& photos) {
  UErrorCode status = U_ZERO_ERROR;
  const std::unique_ptr<icu::Collator> collator(
      icu::Collator::createInstance(icu::Locale("zh", "CN"), status));
  collator->setAttribute(UCOL_NUMERIC_COLLATION, UCOL_ON, status);
  std::vector<icu::UnicodeString> names;
  for (const ListItem& photo : photos) {
    names.emplace_back(photo.as<ZelvarFile>()->name().toStdU16String().c_str());
  }
  const double limit = milliseconds([&] {
    std::ranges::sort(
        names, [&](auto& a, auto& b) { return collator->compare(a, b, status) == UCOL_LESS; });
  });
  ListSection sorted = photos;
  const double ours = milliseconds([&] { sortItems(sorted, ItemOrder::nameAToZ); });
  printRatio("sort by name", "ms", ours, "collator alone", limit);
}

void sortOnScreen(const ListSection& photos) {
  const auto list = std::make_shared<ZVBaseTypeViewController>();
  FrameTimer display(list);
  const auto longestUntilShown = [&](const char* what, const std::function<void()>& change) {
    const uint64_t before = list->sectionsVersion();
    double longest = display.frame(change);
    while (list->sectionsVersion() == before) longest = std::max(longest, display.frame());
    std::printf("%-17s longest block of the main thread %.1f ms\n", what, longest);
  };
  longestUntilShown("new listing", [&] { list->showSections({photos}); });
  longestUntilShown("order by name", [&] { list->setOrder(ItemOrder::nameAToZ); });
}

class Grid final : public ZVCollectionViewController {
 public:
  Grid() { shouldUseZoomPinch = true; }
};

void pinch(const ListSection& photos) {
  const auto grid = std::make_shared<Grid>();
  grid->setSectionArray({photos});
  FrameTimer display(grid);
  display.frame([&] { grid->collectionView()->setOffset({0, 1'000'000}); });
  ui::TouchRouter& fingers = ui::Screen::main().touches();
  for (const double step : {-3, -3, 6, 6}) {
    for (int rest = 0; rest < 60; ++rest) display.frame();
    const int columns = grid->currentLayout()->columnCount();
    QPointF moving(step < 0 ? 300 : 180, 350);
    fingers.down(0, {100, 350});
    fingers.down(1, moving);
    std::vector<double> frames;
    for (int i = 0; i < 30; ++i) {
      frames.push_back(display.frame([&] { fingers.move(1, moving += QPointF(step, 0)); }));
    }
    fingers.up(1, moving);
    fingers.up(0, {100, 350});
    while (!grid->currentLayout()) frames.push_back(display.frame());
    std::ranges::sort(frames);
    std::printf("pinch %2d to %2d    median frame %.1f ms, 90%% under %.1f, worst %.1f\n", columns,
                grid->currentLayout()->columnCount(), frames[frames.size() / 2],
                frames[frames.size() * 9 / 10], frames.back());
  }
}

}  // namespace

int main(int argc, char** argv) {
  const ScreenProgram program(argc, argv);
  TZImageConfig::config();
  const ListSection photos = makePhotos();
  sortAlone(photos);
  sortOnScreen(photos);
  pinch(photos);
}
