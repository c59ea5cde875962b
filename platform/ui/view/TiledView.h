#pragma once

#include <functional>
#include <list>
#include <map>

#include "platform/ui/view/View.h"

namespace ui {

/// Something too large to be one picture: a worker paints the tiles that can be seen, over a
/// thumbnail that is there at once. Set the zoom when the view around it comes to rest.
class TiledView : public View {
 public:
  /// Paints the part of the view, in points, with this many pixels to a point. On a worker.
  using Paint = std::function<Image(const QRectF& part, double scale)>;

  explicit TiledView(Paint paint);
  ~TiledView() override;

  void setThumbnail(const Image& thumbnail) { repaint(thumbnail_, thumbnail); }
  void setZoom(double zoom) { repaint(zoom_, zoom); }
  /// Forgets all tiles.
  void reset();

  void paint(QPainter& painter, const QRectF& rect) override;
  void willMoveToWindow(Window* window) override;

 private:
  struct Tiles;
  using Key = std::tuple<int, int, int>;  // level, column, row

  void ask(const Key& key, const QRectF& part, double scale);

  std::shared_ptr<Tiles> tiles_;
  Image thumbnail_;
  double zoom_ = 1;
};

}  // namespace ui
