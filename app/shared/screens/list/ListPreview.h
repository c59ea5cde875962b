#pragma once

#include <optional>

#include "app/shared/pager/ZVContainerDataSource.h"
#include "app/shared/screens/list/PreviewIndex.h"
#include "platform/ui/view/ImageView.h"

class ZVCollectionViewCell;
class ZVCollectionViewController;

/// The way from a list to the preview and back. It pages the preview through those of the list's
/// items that can be shown, and keeps the list beside it, so that a picture flies from its cell and
/// back to it. Main thread.
class ListPreview final : public ui::Object, public ZVContainerDataSource {
 public:
  explicit ListPreview(ZVCollectionViewController& list) : list_(list) {}

  std::shared_ptr<ZVContainerViewController> makeContainer(ui::IndexPath path);
  /// The preview shows this item now. Selects its cell and brings it into view.
  void follow(const ListItem& item, int index);

  // The list's end of the zoom.
  std::shared_ptr<ui::ImageView> transitionSourceImageView();
  QRectF transitionDestinationImageViewFrame();

 private:
  const PreviewIndex& index();
  int numberOfItemsInContainerViewController(ZVContainerViewController&) override;
  ListItem previewItemAtIndexPath(ZVContainerViewController&, ui::IndexPath path) override;
  ui::IndexPath shownPath();
  std::shared_ptr<ZVCollectionViewCell> revealCell();

  ZVCollectionViewController& list_;
  std::optional<PreviewIndex> index_;
  struct {
    ListItem item;
    ui::IndexPath path;  // where it was last seen
  } shown_;
};
