#pragma once

#include "app/common/items/ItemSet.h"
#include "platform/ui/lists/CollectionView.h"

/// A drag that knows where the finger went down: it has left that cell when the drag begins.
class SlideGesture final : public ui::PanGesture {
 public:
  QPointF start() const { return start_; }

 protected:
  void touchedDown() override { start_ = location(nullptr); }

 private:
  QPointF start_;
};

/// Selects, or takes out of the selection, all items between the one where a finger went down and
/// the one where it is now, and scrolls the list while it rests near an edge. Each step touches
/// only what came into the range or left it. Main thread.
class SlideSelection : public ui::Object {
 public:
  SlideSelection(ui::CollectionView& list, const ListSections& sections, ItemSet& selected)
      : list_(list), sections_(sections), selected_(selected) {}

  /// Called after each change of the selection.
  void setChanged(std::function<void()> changed) { changed_ = std::move(changed); }

  /// False when there is no item under the finger. Points are the screen's.
  bool begin(QPointF onScreen);
  /// Up and down are -1 and 1; 0 stops the list.
  void move(QPointF onScreen, int scrollDirection);
  void end();
  bool isRunning() const { return first_.isValid(); }

  /// The item that a finger means at a point of the list: the one under it, else the nearest on the
  /// side that the slide comes from. Invalid only when there are no items.
  ui::IndexPath itemAt(QPointF point, bool goesUp) const;

 private:
  /// Both ends are in it. They may point beside the items of their section.
  struct Range {
    ui::IndexPath first;
    ui::IndexPath last;
  };

  bool exists(ui::IndexPath path) const;
  ui::IndexPath itemOnLine(QPointF point, bool goesUp) const;
  void resolve();
  void apply(ui::IndexPath to);
  template <class Call>
  void forEach(const Range& range, const Call& call) const;
  bool scroll(double now);

  ui::CollectionView& list_;
  const ListSections& sections_;
  ItemSet& selected_;
  std::function<void()> changed_;

  ui::IndexPath first_;
  ui::IndexPath last_;  // under the finger now
  Range range_;
  bool selects_ = true;
  double firstTop_ = 0;
  QPointF finger_;
  int direction_ = 0;
  double lastStep_ = 0;
  std::shared_ptr<void> clock_;
};
