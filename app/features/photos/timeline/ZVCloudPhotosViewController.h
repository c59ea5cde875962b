#pragma once

#include "app/features/photos/timeline/PhotoGridViewController.h"
#include "app/routes/Photos.h"

/// The cloud photos of a place, taken from the timeline, or those of a tag, which the service's
/// image search gives page by page. Main thread.
class ZVCloudPhotosViewController final : public PhotoGridViewController {
 public:
  ZVCloudPhotosViewController(route::Photos::Source sourceType, const QString& tagName);

  void viewDidLoad() override;
  void beginLoadData(bool refresh) override;
  void endLoadData(bool hasMore, const platform::Error& error) override;

 private:
  void showPlace();
  /// From page `first` on, until so many are there.
  void loadTagPages(int first, int count);

  const route::Photos::Source sourceType_;
  const QString tagName_;
  int pageCount_ = 0;
  int pageCountAfterLoad_ = 0;
  platform::Observer observer_{this};
};
