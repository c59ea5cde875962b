#pragma once

#include <string>

#include "platform/ui/lists/IndexPath.h"
#include "platform/ui/view/View.h"

namespace ui {

/// One cell of a list, used again for other items once it has scrolled out of view. Section headers
/// and footers are made of the same class.
class CollectionCell : public View {
 public:
  CollectionCell();

  /// The parent of all that the cell shows, so that the content can move aside.
  const ViewPtr& contentView() const { return content_; }
  /// The item that the cell shows; invalid while the cell waits for its next use.
  IndexPath indexPath() const { return path_; }

  bool isSelected() const { return selected_; }
  virtual void setSelected(bool selected, bool animated);
  bool isHighlighted() const { return highlighted_; }
  virtual void setHighlighted(bool highlighted, bool animated);
  /// A view behind the content, seen only while the cell is highlighted or selected.
  void setSelectedBackground(ViewPtr view);

  /// Tells its item from all others, for a finger that is on it during a reload: by its texts,
  /// unless a cell knows better. 0 when it cannot tell.
  virtual size_t itemHash() const;

  /// Called before the cell is given out again: forget the old item, stop its loads.
  virtual void prepareForReuse() {}
  void layout() override;

 protected:
  virtual void lookChanged(bool animated);

 private:
  friend class CollectionView;
  ViewPtr content_;
  ViewPtr selectedBackground_;
  IndexPath path_;
  std::string reuseName_;
  bool selected_ = false;
  bool highlighted_ = false;
};

}  // namespace ui
