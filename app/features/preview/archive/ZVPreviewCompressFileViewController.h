#pragma once

#include "app/features/preview/ZVPreviewBaseFileViewController.h"
#include "app/services/notices/ZVYellowBarViewHeader.h"
#include "app/shared/views/messages/LoadingTip.h"

class ArchiveExtraction;
class ArchiveWebView;
struct OnlinePreview;

/// The viewer of archives that the server can list. Nothing is downloaded: the server shows the
/// files, and extracts them into a cloud folder. Main thread.
class ZVPreviewCompressFileViewController final : public ZVPreviewBaseFileViewController,
                                                  public ZVYellowBarHost {
 public:
  static bool canPreviewItem(const ListItem& item);

  bool isFullScreenModeEnabled() const override { return false; }
  /// Taps belong to the list.
  void willShowInContainerViewController(ZVContainerViewController&, ui::TapGesture& tap) override {
    tap.setEnabled(false);
  }
  void viewDidLayoutSubviews() override;

 private:
  void reloadContentView() override;
  void clean() override;

  void loadOnlinePreviewConfig();
  void loadCurrentConfigWebView(const OnlinePreview& preview);
  void showPreviewError(int code);
  void removeList();
  void resetCompressToolBar();
  void setupYellowBar(const QString& text);
  void unSetupYellowBar() override { setupYellowBar({}); }

  std::shared_ptr<ArchiveWebView> onlineView_;
  std::shared_ptr<ArchiveExtraction> extraction_;
  std::shared_ptr<ZVYellowBarViewHeader> yellowBar_;
  LoadingTip loadingTip_;
};
