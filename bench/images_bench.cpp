// links: app_images app_images_testing platform_ui platform_foundation
#include <benchmark/benchmark.h>

#include <QBuffer>
#include <QGuiApplication>
#include <QImageReader>
#include <algorithm>

#include "app/shared/images/TZImageCache.h"
#include "app/shared/images/TZImageLoader.h"
#include "app/shared/images/TZImageView.h"
#include "app/shared/images/testing/PictureServer.h"
#include "base/testing/TempFolder.h"
#include "bench/Measure.h"
#include "platform/foundation/files/Folders.h"
#include "platform/foundation/queues/MainQueue.h"
#include "platform/ui/driver/ImageHost.h"
#include "platform/ui/lists/CollectionView.h"
#include "platform/ui/view/Drawing.h"
#include "platform/ui/view/Window.h"
#include "sdk/transfer/download/DownloadCache.h"

/// What pictures cost: a thumbnail from its file to its pixels, each beside the plain decoder; and
/// a flick through 100,000 photos whose thumbnails are decoded on the way, at 750 × 1334 pixels.
namespace {

using ui::Image;

constexpr int kPhotos = 100'000;
constexpr int kFiles = 500;  // the photos repeat, their keys do not

/// As rich in detail as a photo: waves of several lengths.
QByteArray photo(int width, int height, int seed = 0) {
  QImage image(width, height, QImage::Format_RGB32);
  for (int y = 0; y < height; ++y) {
    auto* line = reinterpret_cast<QRgb*>(image.scanLine(y));
    for (int x = 0; x < width; ++x) {
      const double wave = std::sin(x * 0.013 + seed) + std::sin(y * 0.021) +
                          0.3 * std::sin(x * 0.4 + y * 0.3 + seed);
      const int level = static_cast<int>(128 + 50 * wave);
      line[x] = qRgb(level, (level + seed * 13) & 255, 255 - level);
    }
  }
  return ui::jpegFile(Image(image), 0.85);
}

void thumbnail(benchmark::State& state) {
  const auto width = static_cast<int>(state.range(0));
  const QByteArray file = photo(width, width * 3 / 4);
  const TZImagePredrawOperation draw({93, 93}, kScaleAspectFill, {0.5, 0.5});
  double own = 0;
  double bare = 0;
  for (auto _ : state) {
    const double begin = threadMilliseconds();
    benchmark::DoNotOptimize(draw.processOperation(decodePicture(file, {93, 93})));
    const double middle = threadMilliseconds();
    benchmark::DoNotOptimize(QImage::fromData(file));
    own += middle - begin;
    bare += threadMilliseconds() - middle;
    state.SetIterationTime((middle - begin) / 1000);
  }
  printRatio("thumbnail of " + std::to_string(width) + " pixels", "ms", own, "decoder alone", bare);
}
BENCHMARK(thumbnail)
    ->UseManualTime()
    ->Unit(benchmark::kMillisecond)
    ->Arg(128)
    ->Arg(320)
    ->Arg(640)
    ->Arg(4032)
    ->Iterations(30);

/// A whole screen behind frosted glass, for several radii.
void blur(benchmark::State& state) {
  const Image screen = Image::decoded(photo(750, 1334), 0, 2);
  const TZImageBlurOperation operation(static_cast<double>(state.range(0)));
  for (auto _ : state) benchmark::DoNotOptimize(operation.processOperation(screen));
}
BENCHMARK(blur)->Unit(benchmark::kMillisecond)->Arg(2)->Arg(20)->Arg(60);

class PhotoCell final : public ui::CollectionCell {
 public:
  const std::shared_ptr<TZImageView> picture = contentView()->add(std::make_shared<TZImageView>());
  void layout() override {
    CollectionCell::layout();
    picture->setFrame(contentView()->bounds());
  }
};

/// Photos whose thumbnails lie on the phone already.
struct Photos final : ui::Object, ui::CollectionDataSource {
  int numberOfItemsInSection(ui::CollectionView&, int) override { return kPhotos; }
  ui::CellPtr cellForItemAtIndexPath(ui::CollectionView& grid, ui::IndexPath path) override {
    const auto cell = grid.dequeue<PhotoCell>("photo");
    cell->picture->setRequest(TZImageRequest::requestWithUrl(
        QString("file://%1/%2?%3").arg(folder).arg(path.item % kFiles).arg(path.item)));
    return cell;
  }
  QString folder;
};

/// 1,000 frames at 2,300 points a second, then on through all photos in steps of a screen.
void flick(benchmark::State& state) {
  const base::testing::TempFolder folder;
  for (int i = 0; i < kFiles; ++i) {
    std::ofstream(folder / std::to_string(i)) << photo(320, 240, i).toStdString();
  }
  ui::ImageHost host;
  auto window = std::make_shared<ui::Window>();
  auto layout = std::make_shared<ui::FlowLayout>();
  layout->setItemSize({93, 93});
  layout->setItemSpacing(1);
  layout->setLineSpacing(1);
  const auto photos = std::make_shared<Photos>();
  photos->folder = QString::fromStdString(folder.path().string());
  const auto grid = window->add(std::make_shared<ui::CollectionView>(layout, window->bounds()));
  grid->registerCell<PhotoCell>("photo");
  grid->setShowsIndicators(false);
  grid->setDataSource(photos);
  window->makeKeyAndVisible();
  QImage screen(750, 1334, QImage::Format_RGB32);
  const auto frame = [&] {
    QCoreApplication::processEvents();
    ui::Screen::main().layoutNow();
    QPainter painter(&screen);
    ui::Screen::main().paint(painter, ui::Screen::main().bounds());
  };
  frame();

  const auto isThere = [&] {
    return std::ranges::all_of(grid->visibleCells(), [](const auto& cell) {
      return static_cast<PhotoCell&>(*cell).picture->state() == TZImageState::loaded;
    });
  };
  std::vector<double> frames;
  double y = 0;
  int whole = 0;
  for (auto _ : state) {
    const int64_t next = base::clock().monotonicMs() + 16;
    const double begin = threadMilliseconds();
    y += 37.5;
    grid->setOffset({0, y});
    frame();
    frames.push_back(threadMilliseconds() - begin);
    state.SetIterationTime(frames.back() / 1000);
    whole += isThere();
    while (base::clock().monotonicMs() < next) base::pause(base::Millis(1));
  }
  std::ranges::sort(frames);
  state.counters["p95_ms"] = frames[frames.size() * 95 / 100];
  state.counters["worst_ms"] = frames.back();
  state.counters["whole_frames"] = whole / static_cast<double>(frames.size());

  const double before = residentMegabytes();
  double most = 0;
  const double end = grid->contentSize().height() - window->height();
  for (; y < end; y += window->height()) {
    grid->setOffset({0, y});
    frame();
    most = std::max(most, residentMegabytes());
  }
  while (!isThere()) frame();
  state.counters["memory_mb"] = residentMegabytes();
  state.counters["memory_before"] = before;
  state.counters["memory_most"] = most;
  state.counters["cache_mb"] =
      static_cast<double>(TZImageCache::sharedInstance().cacheSize()) / 1e6;
  window->setHidden(true);
}
BENCHMARK(flick)->UseManualTime()->Unit(benchmark::kMillisecond)->Iterations(1000);

}  // namespace

int main(int argc, char** argv) {
  qputenv("QT_QPA_PLATFORM", "offscreen");
  const QGuiApplication application(argc, argv);
  const platform::MainQueue main;
  TZImageConfig::config();
  benchmark::Initialize(&argc, argv);
  benchmark::RunSpecifiedBenchmarks();
}
