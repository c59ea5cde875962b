// links: app_filelist platform_ui platform_foundation
#include <time.h>

#include <QFile>
#include <QGuiApplication>
#include <algorithm>
#include <cstdio>
#include <random>

#include "app/filelist/ZVBaseTypeViewController.h"
#include "app/images/TZImageLoader.h"
#include "base/Wait.h"
#include "base/testing/TempFolder.h"
#include "platform/foundation/Folders.h"
#include "platform/foundation/MainQueue.h"
#include "platform/foundation/NameOrder.h"
#include "platform/ui/driver/ImageHost.h"
#include "platform/ui/pages/NavigationController.h"
#include "platform/ui/touch/TouchRouter.h"
#include "platform/ui/view/Drawing.h"
#include "platform/ui/view/Window.h"
#include "sdk/cloud/model/ZelvarFile.h"

/// 100,000 photos with Chinese names: sorting them beside the collator alone, the longest that the
/// main thread is busy meanwhile, and the frames of a pinch at 750 × 1334 pixels.
namespace {

constexpr int kPhotos = 100'000;
constexpr int kThumbnails = 500;

/// Of this thread alone, so that a busy machine does not count.
template <class Work>
double milliseconds(const Work& work) {
  const auto now = [] {
    timespec time{};
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return static_cast<double>(time.tv_sec) * 1e3 + static_cast<double>(time.tv_nsec) / 1e6;
  };
  const double begin = now();
  work();
  return now() - begin;
}

QString thumbnailPath(int number) {
  return QString("%1/%2.jpg").arg(platform::rootFolder()).arg(number % kThumbnails);
}

ListSection makePhotos() {
  for (int i = 0; i < kThumbnails; ++i) {
    const auto picture = ui::drawImage({256, 256}, 1, true, [&](QPainter& painter, QRectF rect) {
      painter.fillRect(rect, QColor::fromHsv(i * 37 % 360, 120, 220));
    });
    QFile file(thumbnailPath(i));
    if (file.open(QIODevice::WriteOnly)) file.write(ui::jpegFile(picture, 0.85));
  }
  std::mt19937 random(1);
  ListSection photos;
  for (int i = 0; i < kPhotos; ++i) {
    QString name;
    for (size_t left = 2 + random() % 7; left > 0; --left)
      name += QChar(char16_t(0x4E00 + random() % 6'000));
    const auto file = std::make_shared<ZelvarFile>();
    file->setFid(QString::number(i));
    file->setName(name + QString::number(random() % 100) + ".jpg");
    file->setType(ZelvarFile::picture);
    file->setSha(QByteArray::number(i % kThumbnails));
    file->setThumbUrl("file://" + thumbnailPath(i) + "?");
    photos.push_back(file);
  }
  return photos;
}

struct Display {
  explicit Display(const ui::PagePtr& page) {
    window->setRootController(std::make_shared<ui::NavigationController>(page));
    window->makeKeyAndVisible();
    frame();
  }
  ~Display() { window->setHidden(true); }

  /// All that the main thread does for one frame.
  double frame(const std::function<void()>& change = {}) {
    base::pause(base::Millis(12));
    return milliseconds([&] {
      QCoreApplication::processEvents();
      if (change) change();
      ui::Screen::main().layoutNow();
      QPainter painter(&screen);
      ui::Screen::main().paint(painter, ui::Screen::main().bounds());
    });
  }

  const std::shared_ptr<ui::Window> window = std::make_shared<ui::Window>();
  QImage screen{750, 1334, QImage::Format_RGB32};
};

void sortAlone(const ListSection& photos) {
  QStringList names;
  for (const ListItem& photo : photos) names << photo.as<ZelvarFile>()->name();
  const double limit = milliseconds([&] {
    std::ranges::sort(names, [](auto& a, auto& b) { return platform::compareNames(a, b) < 0; });
  });
  ListSection sorted = photos;
  const double ours = milliseconds([&] { sortItems(sorted, ItemOrder::nameAToZ); });
  std::printf("sort by name      %.0f ms, collator alone %.0f ms: %.2f times\n", ours, limit,
              ours / limit);
}

void sortOnScreen(const ListSection& photos) {
  const auto list = std::make_shared<ZVBaseTypeViewController>();
  Display display(list);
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
  Display display(grid);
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
  qputenv("QT_QPA_PLATFORM", "offscreen");
  const QGuiApplication application(argc, argv);
  const platform::MainQueue main;
  const base::testing::TempFolder folder;
  platform::setRootFolder(QString::fromStdString(folder.path().string()));
  const ui::ImageHost host;
  TZImageConfig::config();
  const ListSection photos = makePhotos();
  sortAlone(photos);
  sortOnScreen(photos);
  pinch(photos);
}
