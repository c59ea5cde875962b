#pragma once

#include "app/features/photos/timeline/PhotoGridViewController.h"
#include "app/routes/TabPage.h"

/// The timeline's sections, or the names of their places, have changed.
inline const QString kPhotoTimelineChangedNotification =
    QStringLiteral("kPhotoTimelineChangedNotification");

/// The Photos tab: all pictures and videos of the cloud. Main thread.
class JXRBackupedCollectionViewController final : public PhotoGridViewController, public TabPage {
 public:
  /// Makes the default one. It loads before it is shown, since the search asks it for places.
  static std::shared_ptr<JXRBackupedCollectionViewController> make();
  /// Null while there is none.
  static std::shared_ptr<JXRBackupedCollectionViewController> defaultViewController();

  JXRBackupedCollectionViewController();

  /// Those whose place's name contains the text, in their order; none for an empty text.
  ListSections sectionObjectsForPoi(const QString& text) const;

  void viewDidLoad() override;
  void viewDidLayoutSubviews() override;
  void setEditing(bool editing, bool animated = false, ui::Finished completion = {}) override;
  void beginLoadData(bool refresh) override;
  void tabBarControllerDidAgainSelected() override;
  void showNewest() override;

 private:
  void observeChanges();
  void addBackupBar();
  void updateBackupBar();

  void contentDidChange() override;
  void setupNormalNavigationItem() override;
  void setupEditNavigationItem() override;
  ZVEmptyView::Ptr makeEmptyView() override;

  std::shared_ptr<ui::BarItem> taskItem_;
  std::shared_ptr<ui::BarItem> plusItem_;
  std::shared_ptr<ui::Button> backupBar_;
  platform::Timer afterUploads_;
  platform::Observer observer_{this};
};
