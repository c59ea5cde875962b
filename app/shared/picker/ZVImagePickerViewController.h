#pragma once

#include <unordered_set>

#include "app/routes/ZVSchemeHandlerDelegate.h"
#include "app/services/local/ZVAlbumFileListHandleForIPhone.h"
#include "app/services/tasks/records/ZVUploadTaskInfo.h"
#include "app/shared/actions/UploadChooseDirectoryViewController.h"
#include "app/shared/picker/ZVVideoQualityBar.h"
#include "app/shared/screens/list/ZVCollectionViewController.h"

class ZVEmptyView;
class ZVUploadToolBar;
struct UnusableAssets;

/// Follows the selection of a picker. Main thread.
class ZVImagePickerProtocol {
 public:
  virtual ~ZVImagePickerProtocol() = default;
  virtual void didSelectedWithAllSeletcedInfos(const ZVAssetInfoList& assets,
                                               ZVUploadQuality quality) = 0;
  /// The user has confirmed in a picker with isFromShareAlbum.
  virtual void didComfirmUploadSelectedInfos(const ZVAssetInfoList&, ZVUploadQuality) {}
};

/// The phone's photos and videos by day, from which the user chooses what to upload, where to and
/// in which quality. Always in edit mode; it closes itself after a start. Main thread.
///
///   present(ZVImagePickerViewController::inNavigation({.selectedDir = dir}), true);
class ZVImagePickerViewController final : public ZVCollectionViewController,
                                          public UploadChooseDirectoryViewControllerDelegate,
                                          public ZVVideoQualityBarDelegate,
                                          public ZVSchemeHandlerDelegate {
 public:
  struct Options {
    QString title = "选择照片";
    ZVAssetFilterType filter = ZVAssetFilterType::both;
    /// The destination; null is the root. The root itself gives way to the last destination used.
    ZelvarDirPtr selectedDir = nullptr;
    /// Null is the camera roll.
    ZVAssetsGroupInfoPtr selectedGroup = nullptr;
    /// Lists only what is not backed up, and uploads it as a backup.
    bool passBackedupFile = false;
    /// Uploads nothing: the delegate gets the selection.
    bool isFromShareAlbum = false;
    bool hideCloudIcon = false;
    /// No tool bar under the grid, and no button in that of the preview.
    bool hideUploadButton = false;
    ui::Weak<ZVImagePickerProtocol> delegate = {};
  };

  /// Ready to be presented.
  static std::shared_ptr<ui::NavigationController> inNavigation(Options options);
  static ui::PagePtr viewControllerWithUserInfos(const QVariantMap&);
  /// The phone backs up its photos by itself, and nothing is left for passBackedupFile.
  static bool isBackupOn();
  /// What passBackedupFile lists: what the user's own cloud neither has nor is about to get.
  static ZVAssetsGroupInfo::Records notBackedUp();

  explicit ZVImagePickerViewController(Options options);

  /// In the order in which they were chosen.
  ZVAssetInfoList selectedAssets();
  ZVUploadQuality needCompress() const;
  /// The preview of a tapped photo gets no tool bar.
  void setBottomContainerToolBarHidden(bool hidden) { bottomContainerToolBarHidden_ = hidden; }
  /// Both are null until the view is loaded.
  const std::shared_ptr<ZVUploadToolBar>& bootomToolBar() const { return bootomToolBar_; }
  const std::shared_ptr<ZVVideoQualityBar>& videoQualityBar() const { return videoQualityBar_; }

  void setEditing(bool, bool animated = false, ui::Finished completion = {}) override;
  /// Also updates the bars and tells the delegate.
  void thumbReloadSelectedStyleAnimated(bool animated) override;

  void viewDidLoad() override;
  void viewWillAppear(bool animated) override;
  void viewDidAppear(bool animated) override;

 private:
  // The list
  void loadData();
  void showAssets(ZVAssetsGroupInfo::Records assets);
  void showDays(ListSections sections, const QStringList& titles);
  void reloadCloudMarks();
  void updateEmptyView();
  void checkAuthorization();
  ListViewClass cellClass() const override;
  std::shared_ptr<ZVCollectionViewFlowLayout> makeLayout() const override;
  ui::CellPtr cellForItemAtIndexPath(ui::CollectionView& list, ui::IndexPath path) override;

  // The selection
  void thumbSelectItemWithIndexPath(ui::IndexPath path) override;
  void didSelectedWithSectionIndex(ZVCollectionResuableHeaderView& header, int section,
                                   bool isSelected) override;
  void sliderMutableSelectDidReloadData() override;
  void deselect(const UnusableAssets& unusable);
  void selectAllAction();
  bool hasSelectedVideo();
  void tellDelegate();

  // The bars
  void setupBars();
  std::shared_ptr<ZVUploadToolBar> makeToolBar(double y);
  void updateBeginUploadButtonTitle();
  void showCount(ZVUploadToolBar& bar, bool animated);

  // The upload
  void restoreLastDestination();
  void setDestination(const ZelvarDirPtr& dir);
  void findPath(const ZelvarDirPtr& dir, std::function<void(const QString& path)> found);
  void showDestination(const QString& path);
  void uploadPathAction();
  void didCancel(UploadChooseDirectoryViewController& chooser) override;
  void didConfirmChoose(UploadChooseDirectoryViewController& chooser,
                        const ZelvarDirPtr& dir) override;
  void beginUploadAction(ZVUploadToolBar& bar);
  void startUpload(ZVUploadToolBar& bar, bool force);
  void close();

  // The preview
  void didSelectItemAtIndexPath(ui::CollectionView& list, ui::IndexPath path) override;
  std::shared_ptr<ZVContainerViewController> makeContainer(ui::IndexPath path) override;
  void containerDidSelectItemAtIndexPath(ZVContainerViewController& container,
                                         ui::IndexPath) override;
  void scrollFromIndex(ZVContainerViewController& container, int from, int to,
                       const ListItem& object) override;
  void updateContainerBars(ZVContainerViewController& container, bool animated);
  void settingChanged(ZVVideoQualityBar&, bool isOrigin) override;

  Options options_;
  QString destination_;  // as the bars name it
  bool bottomContainerToolBarHidden_ = false;
  bool isClosing_ = false;
  /// What the list shows, or is being grouped for it.
  ZVAssetsGroupInfo::Records allPhotos_;
  ZVAssetsGroupInfo::Records backupAssetInfos_;
  std::unordered_set<const platform::Model*> backupAssetInfoSet_;
  std::shared_ptr<ZVUploadToolBar> bootomToolBar_;
  std::shared_ptr<ZVUploadToolBar> containerBottomToolBar_;
  std::shared_ptr<ZVVideoQualityBar> videoQualityBar_;
  std::shared_ptr<ui::BarItem> selectAllButton_;
  std::shared_ptr<ZVEmptyView> emptyView_;
  ui::Weak<ui::ViewController> authorizationViewController_;
  platform::Observer observer_{this};
};
