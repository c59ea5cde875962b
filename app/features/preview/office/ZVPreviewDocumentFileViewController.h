#pragma once

#include "app/features/preview/pdf/PDFHostViewController.h"
#include "app/routes/ZVSchemeHandlerDelegate.h"
#include "app/shared/views/messages/LoadingTip.h"

class FileWebView;
struct OnlinePreview;

/// The viewer of documents. A local copy is converted to PDF and read here; any other file is shown
/// by the server's preview page. After an edit in an office app, the "docpreview" link brings the
/// page back with the new version. Main thread.
class ZVPreviewDocumentFileViewController final : public PDFHostViewController,
                                                  public ZVSchemeHandlerDelegate {
 public:
  static bool canPreviewItem(const ListItem& item);
  static QStringList requiredParams() { return {"c", "z"}; }
  /// Null when the link is refused, or a page on screen has taken it.
  static ui::PagePtr viewControllerWithUserInfos(const QVariantMap& params);

  ZVTransitionType transitionType() const override { return ZVTransitionType::modal; }
  void viewDidLoad() override;
  void setFullScreen(bool fullScreen) override;

 private:
  bool shouldAutoDownload() const override { return !isFileNeedDownload(*currentFile()); }
  void reloadContentView() override;
  void clean() override;
  void removeContent();
  void buildEditButton();

  // A local copy
  void convertLocalCopy();
  void converted(const QString& pdfPath, bool isLocked);

  // The online preview
  void loadOnlinePreviewConfig();
  void buildAndLoadWebView(const OnlinePreview& preview);
  void showPreviewErrorAndDownload();
  void panAction(const ui::PanGesture& pan);

  // Back from the office app
  void returnFromEdit();
  void updateFileInfo(int attempt);
  void showNewVersion(const ZelvarFilePtr& file, uint32_t delayMs);
  void later(double seconds, base::Block block);

  std::shared_ptr<FileWebView> fileWebView_;
  std::shared_ptr<void> conversion_;  // dropping it calls the conversion off
  std::shared_ptr<ui::Button> editButton_;
  LoadingTip loadingTip_;
};
