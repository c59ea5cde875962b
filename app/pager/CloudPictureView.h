#pragma once

#include "app/pager/UWZoomView.h"
#include "sdk/cloud/model/ModelTypes.h"

/// A cloud picture to zoom into: its cached thumbnail at once, the large picture when that has
/// loaded. Main thread.
class CloudPictureView final : public UWZoomView {
 public:
  using UWZoomView::UWZoomView;

  /// Null clears the view. What still loads for an earlier file is not shown.
  void setFile(const ZelvarFilePtr& file);

 private:
  void showThumbnail(const ZelvarFile& file);

  int load_ = 0;
};
