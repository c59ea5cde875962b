#pragma once

#include "app/shared/pager/UWZoomView.h"
#include "sdk/cloud/model/ModelTypes.h"

/// A cloud picture to zoom into: its cached thumbnail at once, then the local copy, or without one
/// the large picture of the service. Main thread.
class CloudPictureView final : public UWZoomView {
 public:
  using UWZoomView::UWZoomView;

  /// Null clears the view. What still loads for an earlier file is not shown. `failed` is called
  /// when there is nothing to show, not even a thumbnail.
  void setFile(const ZelvarFilePtr& file, std::function<void()> failed = {});
  /// False while there is a thumbnail at best.
  bool showsLargePicture() const { return showsLargePicture_; }

 private:
  using Arrival = std::function<void(const ui::Image& image)>;

  /// False when only the placeholder shows.
  bool showThumbnail(const ZelvarFile& file);
  static void loadLargePicture(const ZelvarFilePtr& file, const Arrival& arrived);

  int load_ = 0;
  bool showsLargePicture_ = false;
};
