#pragma once

#include <functional>
#include <set>
#include <string>
#include <unordered_map>

#include "platform/ui/lists/CollectionCell.h"
#include "platform/ui/lists/FlowLayout.h"
#include "platform/ui/lists/ScrollView.h"

namespace ui {

class CollectionView;
class TransitionLayout;
using CellPtr = std::shared_ptr<CollectionCell>;

class CollectionDataSource {
 public:
  virtual ~CollectionDataSource() = default;
  virtual int numberOfSections(CollectionView&) { return 1; }
  virtual int numberOfItemsInSection(CollectionView&, int section) = 0;
  /// Take a cell with dequeueCell(), set it up, return it.
  virtual CellPtr cellForItemAtIndexPath(CollectionView&, IndexPath path) = 0;
  /// May be null.
  virtual CellPtr viewForElement(CollectionView&, ElementKind, IndexPath /*path*/) {
    return nullptr;
  }
};

/// Where a result is optional, nullopt leaves the value to the layout.
class CollectionDelegate : public ScrollDelegate {
 public:
  /// Called with every tap, also on the selected cell.
  virtual void didSelectItemAtIndexPath(CollectionView&, IndexPath) {}
  virtual void willDisplayCell(CollectionView&, CollectionCell&, IndexPath) {}
  virtual void didEndDisplayingCell(CollectionView&, CollectionCell&, IndexPath) {}

  /// Nullopt for the first item of a section means that all its items are alike.
  virtual std::optional<QSizeF> sizeForItemAtIndexPath(CollectionView&, IndexPath) { return {}; }
  virtual std::optional<QMarginsF> insetForSection(CollectionView&, int) { return {}; }
  virtual std::optional<double> itemSpacingForSection(CollectionView&, int) { return {}; }
  virtual std::optional<QSizeF> headerSizeForSection(CollectionView&, int) { return {}; }
  virtual std::optional<QSizeF> footerSizeForSection(CollectionView&, int) { return {}; }
};

/// A list or grid of any length: only cells that can be seen exist. The data source is called in
/// the next layout pass after reload(); layoutNow() has it at once.
class CollectionView : public ScrollView {
 public:
  explicit CollectionView(LayoutPtr layout = std::make_shared<FlowLayout>(),
                          const QRectF& frame = {});
  ~CollectionView() override;

  void setDataSource(Weak<CollectionDataSource> source) { source_ = source; }
  void setDelegate(Weak<CollectionDelegate> delegate);
  CollectionDelegate* collectionDelegate() const { return delegate_.get(); }

  using Maker = std::function<CellPtr()>;
  void registerCell(const std::string& name, Maker maker) { makers_[name] = std::move(maker); }
  template <class T>
  void registerCell(const std::string& name) {
    registerCell(name, [] { return std::make_shared<T>(); });
  }
  /// An old cell after prepareForReuse(), or a new one; null for an unknown name.
  CellPtr dequeueCell(const std::string& name);
  template <class T>
  std::shared_ptr<T> dequeue(const std::string& name) {
    return std::dynamic_pointer_cast<T>(dequeueCell(name));
  }

  // The data
  virtual void reload();
  void reloadItems(const std::vector<IndexPath>& paths);
  int numberOfSections() const { return static_cast<int>(counts_.size()); }
  int numberOfItems(int section) const;

  /// Change the data first, then tell here by old indexes what went; cells move to their new
  /// places.
  struct Batch {
    std::set<IndexPath> deletedItems;
    std::set<int> deletedSections;
    LayoutPtr layout;  // null keeps the old one
  };
  void update(const Batch& batch, Finished finished = {});

  // Layouts
  CollectionLayout& collectionLayout() const { return *layout_; }
  const LayoutPtr& layoutPointer() const { return layout_; }
  void setLayout(LayoutPtr layout, bool animated = false, Finished finished = {});
  /// The result is the layout until finish or cancel has ended; set its progress.
  /// The anchor keeps its height on the screen; without one the selected or the middle cell does.
  std::shared_ptr<TransitionLayout> startTransition(LayoutPtr to, Finished finished = {},
                                                    IndexPath anchor = {});
  void finishTransition();
  void cancelTransition();

  // Questions. An item that is not on the screen has no cell.
  std::vector<IndexPath> visiblePaths() const;
  std::vector<CellPtr> visibleCells() const;
  CellPtr cellAt(IndexPath path) const;
  IndexPath pathAt(QPointF point) const;
  QRectF frameOf(IndexPath path) const;

  // One selected cell, which stays after a push
  IndexPath selectedPath() const { return selected_; }
  void select(IndexPath path, bool animated = false);
  void deselect(bool animated = false);
  enum class Position { nearest, top, center, bottom, left, right };
  void scrollTo(IndexPath path, Position position, bool animated);

  void setBounds(const QRectF& bounds) override;
  void layout() override;
  void touchesBegan(const Touch& touch) override;
  void touchesEnded(const Touch& touch) override;
  void touchesCancelled(const Touch& touch) override;

 protected:
  void scrolled() override;

 private:
  friend class CollectionLayout;
  struct Shown {
    CellPtr cell;
    ElementLook look;
    unsigned round = 0;
  };
  using Key = uint64_t;
  static Key keyOf(ElementKind kind, IndexPath path);
  /// A cell under a finger during a reload.
  struct Touched {
    Key place;
    CellPtr cell;
    size_t item;
  };

  void invalidateLayout();
  void prepare();
  void placeCells();
  CellPtr make(const ElementLook& look);
  void apply(Shown& shown, const ElementLook& look, bool isNew);
  void retire(const Shown& shown);
  void retireForReload(const Shown& shown);
  void putAway(const Shown& shown);
  void recycle(const CellPtr& cell);
  void returnTouches();
  void cellTapped(IndexPath path);
  void swapLayout(LayoutPtr layout);
  void endTransition(bool finished);
  void moveCells(const std::unordered_map<Key, Shown>& before, Finished finished);

  Weak<CollectionDataSource> source_;
  Weak<CollectionDelegate> delegate_;
  LayoutPtr layout_;
  std::unordered_map<std::string, Maker> makers_;
  std::unordered_map<std::string, std::vector<CellPtr>> spare_;
  std::unordered_map<Key, Shown> shown_;
  std::vector<int> counts_;
  IndexPath selected_;
  std::weak_ptr<CollectionCell> pressed_;
  QPointF pressedAt_;             // where the finger went down on the screen
  std::vector<Touched> touched_;  // during a reload, until their places are filled again
  Finished transitionDone_;
  std::shared_ptr<void> transitionClock_;
  unsigned round_ = 0;
  int pressRound_ = 0;
  bool prepared_ = false;
  bool loaded_ = false;
  bool placing_ = false;
};

}  // namespace ui
