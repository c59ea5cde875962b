// links: platform_ui platform_foundation
#include <benchmark/benchmark.h>

#include <QGuiApplication>
#include <algorithm>
#include <cstdio>

#include "bench/Measure.h"
#include "platform/foundation/queues/MainQueue.h"
#include "platform/ui/driver/ImageHost.h"
#include "platform/ui/lists/CollectionView.h"
#include "platform/ui/view/Drawing.h"
#include "platform/ui/view/Fonts.h"
#include "platform/ui/view/FrameScaler.h"
#include "platform/ui/view/ImageView.h"
#include "platform/ui/view/Label.h"
#include "platform/ui/view/Window.h"

/// A flick through long lists on a screen of 750 × 1334 pixels, each beside a painter that draws
/// the same pictures and texts and nothing else. "worst_ms" is the slowest frame.
namespace {

using namespace ui;

constexpr int kItems = 100'000;

Image thumbnail(int number, double side) {
  return drawImage({side, side}, 2, true, [&](QPainter& painter, const QRectF& rect) {
    painter.fillRect(rect, QColor::fromHsv(number * 37 % 360, 120, 220));
    painter.fillRect(rect.adjusted(8, 8, -8, -8), QColor::fromHsv(number * 91 % 360, 90, 180));
  });
}

const std::vector<Image>& thumbnails(double side) {
  static std::map<double, std::vector<Image>> all;
  auto& images = all[side];
  while (images.size() < 64) images.push_back(thumbnail(static_cast<int>(images.size()), side));
  return images;
}

QString title(int item) {
  return QStringLiteral("旅行照片和视频 %1.jpg").arg(item % 97);
}
QString detail(int item) {
  return QStringLiteral("2026年12月%1日  上传自手机").arg(item % 28 + 1);
}

class PhotoCell final : public CollectionCell {
 public:
  std::shared_ptr<ImageView> picture = contentView()->add(std::make_shared<ImageView>());
  void layout() override {
    CollectionCell::layout();
    picture->setFrame(contentView()->bounds());
  }
};

class RowCell final : public CollectionCell {
 public:
  std::shared_ptr<ImageView> picture = contentView()->add(std::make_shared<ImageView>());
  std::shared_ptr<Label> name =
      contentView()->add(std::make_shared<Label>(QString(), systemFont(16)));
  std::shared_ptr<Label> more =
      contentView()->add(std::make_shared<Label>(QString(), systemFont(12), rgb(0x8A919C)));
  void layout() override {
    CollectionCell::layout();
    picture->setFrame(QRectF(15, 7, 40, 40));
    name->setFrame(QRectF(67, 8, 290, 21));
    more->setFrame(QRectF(67, 31, 290, 16));
  }
};

struct Source final : Object, CollectionDataSource {
  explicit Source(double side) : side(side) {}
  double side;  // 0 for rows
  int numberOfItemsInSection(CollectionView&, int) override { return kItems; }
  CellPtr cellForItemAtIndexPath(CollectionView& list, IndexPath path) override {
    if (side > 0) {
      const auto cell = list.dequeue<PhotoCell>("cell");
      cell->picture->setImage(thumbnails(side)[path.item % 64]);
      return cell;
    }
    const auto cell = list.dequeue<RowCell>("cell");
    cell->picture->setImage(thumbnails(40)[path.item % 64]);
    cell->name->setText(title(path.item));
    cell->more->setText(detail(path.item));
    return cell;
  }
};

struct Screenful {
  const char* name;
  double side;
  double gap;
  int columns;
};

void flick(benchmark::State& state, const Screenful& kind) {
  ImageHost host;
  const double before = residentMegabytes();
  const double start = threadMilliseconds();
  auto window = std::make_shared<Window>();
  auto layout = std::make_shared<FlowLayout>();
  layout->setItemSize(kind.side > 0 ? QSizeF(kind.side, kind.side) : QSizeF(375, 55));
  layout->setItemSpacing(kind.gap);
  layout->setLineSpacing(kind.gap);
  const auto source = std::make_shared<Source>(kind.side);
  auto list = window->add(std::make_shared<CollectionView>(layout, window->bounds()));
  kind.side > 0 ? list->registerCell<PhotoCell>("cell") : list->registerCell<RowCell>("cell");
  list->setShowsIndicators(false);
  list->setDataSource(source.get());
  window->makeKeyAndVisible();
  QImage screen(750, 1334, QImage::Format_RGB32);
  const auto paint = [&] {
    Screen::main().layoutNow();
    QPainter painter(&screen);
    Screen::main().paint(painter, Screen::main().bounds());
  };
  paint();
  const double first = threadMilliseconds() - start;
  const double memory = residentMegabytes() - before;

  double total = 0;
  double worst = 0;
  double bare = 0;
  double y = 0;
  for (auto _ : state) {
    const double begin = threadMilliseconds();
    y += 37.5;  // 2,300 points a second
    list->setOffset({0, y});
    paint();
    const double one = threadMilliseconds() - begin;
    total += one;
    worst = std::max(worst, one);
    state.SetIterationTime(one / 1000);

    const auto frames = list->visiblePaths();
    const double limit = threadMilliseconds();
    QPainter painter(&screen);
    painter.fillRect(screen.rect(), Qt::white);
    const QFont large = systemFont(32);
    const QFont small = systemFont(24);
    for (const IndexPath& path : frames) {
      const QPoint at = ((list->frameOf(path).topLeft() - QPointF(0, y)) * 2).toPoint();
      if (kind.side > 0) {
        painter.drawImage(at, thumbnails(kind.side)[path.item % 64].pixels());
        continue;
      }
      painter.drawImage(at + QPoint(30, 14), thumbnails(40)[path.item % 64].pixels());
      painter.setFont(large);
      painter.drawText(at + QPoint(134, 50), title(path.item));
      painter.setFont(small);
      painter.drawText(at + QPoint(134, 86), detail(path.item));
    }
    painter.end();
    bare += threadMilliseconds() - limit;
  }
  state.counters["cells"] = static_cast<double>(list->visiblePaths().size());
  state.counters["bare_ms"] = bare / static_cast<double>(state.iterations());
  printRatio(kind.name, "ms", total, "bare painter", bare);
  state.counters["worst_ms"] = worst;
  state.counters["first_ms"] = first;
  state.counters["memory_mb"] = memory;
  window->setHidden(true);
}

void photos36(benchmark::State& state) {
  flick(state, {"flick through 36 photos a screen", 93, 1, 4});
}
void photos190(benchmark::State& state) {
  flick(state, {"flick through 190 photos a screen", 33, 5, 10});
}
void rows(benchmark::State& state) {
  flick(state, {"flick through rows", 0, 0, 1});
}

/// What a window at a fractional scale adds to each whole frame, beside Qt's smooth scaling.
void shrinkFrame(benchmark::State& state) {
  const QSize output = (QSizeF(375, 667) * static_cast<double>(state.range(0)) / 1000).toSize();
  FrameScaler frame({750, 1334}, output);
  double total = 0;
  double bare = 0;
  for (auto _ : state) {
    const double start = threadMilliseconds();
    frame.update(frame.canvas().rect());
    const double one = threadMilliseconds() - start;
    total += one;
    state.SetIterationTime(one / 1e3);
    const std::clock_t allThreads = std::clock();
    benchmark::DoNotOptimize(
        frame.canvas().scaled(output, Qt::IgnoreAspectRatio, Qt::SmoothTransformation));
    bare += 1e3 * static_cast<double>(std::clock() - allThreads) / CLOCKS_PER_SEC;
  }
  printRatio("shrinking a frame to " + std::to_string(state.range(0)) + "/1000", "ms", total,
             "Qt's smooth scaling", bare);
}

BENCHMARK(shrinkFrame)
    ->Arg(1016)
    ->Arg(1484)
    ->UseManualTime()
    ->Unit(benchmark::kMillisecond)
    ->Iterations(200);
BENCHMARK(photos36)->UseManualTime()->Unit(benchmark::kMillisecond)->Iterations(1000);
BENCHMARK(photos190)->UseManualTime()->Unit(benchmark::kMillisecond)->Iterations(1000);
BENCHMARK(rows)->UseManualTime()->Unit(benchmark::kMillisecond)->Iterations(1000);

}  // namespace

int main(int argc, char** argv) {
  qputenv("QT_QPA_PLATFORM", "offscreen");
  const QGuiApplication application(argc, argv);
  const platform::MainQueue main;
  benchmark::Initialize(&argc, argv);
  benchmark::RunSpecifiedBenchmarks();
}
