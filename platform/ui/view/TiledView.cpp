#include "platform/ui/view/TiledView.h"

#include <algorithm>
#include <cmath>
#include <set>

#include "base/Executor.h"
#include "platform/ui/view/Drawing.h"
#include "platform/ui/view/Screen.h"

namespace ui {
namespace {

constexpr int kTilePixels = 1024;
constexpr size_t kMostTiles = 24;  // about 100 MB

}  // namespace

struct TiledView::Tiles {
  Paint paint;
  base::ExecutorPtr worker;
  std::map<Key, Image> ready;
  std::list<Key> order;  // the latest used first
  std::set<Key> asked;
  int round = 0;
};

TiledView::TiledView(Paint paint) : tiles_(std::make_shared<Tiles>()) {
  tiles_->paint = std::move(paint);
  setClips(true);
}

TiledView::~TiledView() = default;

void TiledView::reset() {
  ++tiles_->round;
  tiles_->ready.clear();
  tiles_->order.clear();
  tiles_->asked.clear();
  setNeedsDisplay();
}

void TiledView::willMoveToWindow(Window* window) {
  if (!window) reset();
}

void TiledView::ask(const Key& key, const QRectF& part, double scale) {
  if (!tiles_->asked.insert(key).second) return;
  if (!tiles_->worker) tiles_->worker = base::makeExecutor("tiles");
  const auto arrived = weakly([this, key, round = tiles_->round](const Image& image) {
    if (round != tiles_->round) return;
    tiles_->asked.erase(key);
    tiles_->ready[key] = image;
    tiles_->order.push_front(key);
    while (tiles_->order.size() > kMostTiles) {
      tiles_->ready.erase(tiles_->order.back());
      tiles_->order.pop_back();
    }
    setNeedsDisplay();
  });
  tiles_->worker->post(
      [tiles = std::weak_ptr(tiles_), paint = tiles_->paint, part, scale, arrived] {
        if (tiles.expired()) return;
        const Image image = paint(part, scale);
        base::postToMain([arrived, image] { arrived(image); });
      });
}

void TiledView::paint(QPainter& painter, const QRectF& rect) {
  thumbnail_.draw(painter, rect);
  // Whole levels: 1, 2, 4 ... times the screen's own density.
  const int level = std::max(0, static_cast<int>(std::ceil(std::log2(std::max(zoom_, 1.0)) - 0.2)));
  const double scale = Screen::main().scale() * std::pow(2.0, level);
  const double side = kTilePixels / scale;
  const QRectF seen = painter.clipBoundingRect() & rect;
  if (seen.isEmpty()) return;
  for (int row = static_cast<int>(seen.top() / side); row * side < seen.bottom(); ++row) {
    for (int column = static_cast<int>(seen.left() / side); column * side < seen.right();
         ++column) {
      const Key key(level, column, row);
      const QRectF part = QRectF(column * side, row * side, side, side) & rect;
      const auto found = tiles_->ready.find(key);
      if (found == tiles_->ready.end()) {
        ask(key, part, scale);
        continue;
      }
      found->second.draw(painter, part);
      tiles_->order.remove(key);
      tiles_->order.push_front(key);
    }
  }
}

}  // namespace ui
