#pragma once

#include "app/features/preview/archive/ZVDecompressOnlineToolBar.h"
#include "app/shared/actions/UploadChooseDirectoryViewController.h"
#include "platform/foundation/Error.h"
#include "platform/foundation/queues/Timer.h"
#include "sdk/cloud/facade/ZelvarSDK.h"

/// Has the server extract one archive, and runs the tool bar for it: the choice of a folder, the
/// progress, the way to the result. The server goes on when this object has gone. Main thread.
class ArchiveExtraction final : public ui::Object,
                                public UploadChooseDirectoryViewControllerDelegate {
 public:
  /// Gets the text of an error to show; null takes it away.
  using Notice = std::function<void(const QString& text)>;

  /// The page owns this object.
  ArchiveExtraction(ui::ViewController& page, ZelvarFilePtr archive, Notice notice);

  const std::shared_ptr<ZVDecompressOnlineToolBar>& toolBarView() const { return toolBarView_; }
  /// Takes up an extraction that is running already.
  void updateDecompressBarStatusWhenFirstEntered();

 private:
  void setDestination(const ZelvarDirPtr& dir, const QString& title = "解压目录:");
  void decompressPathAction();
  void didCancel(UploadChooseDirectoryViewController& chooser) override { chooser.dismiss(true); }
  void didConfirmChoose(UploadChooseDirectoryViewController& chooser,
                        const ZelvarDirPtr& dir) override;
  void beginDecompressAction();
  void followProgress();
  /// One after the other, so that no answer overtakes a newer one.
  void queryLater();
  void didGetState(uint32_t state, const platform::Error& error);
  using StateBlock =
      std::function<void(const QByteArray& dirkey, uint32_t state, const platform::Error& error)>;
  void query(StateBlock answer);
  void showError(const platform::Error& error);
  void showDecompressResultAction();

  ui::ViewController& page_;
  const ZelvarFilePtr archive_;
  const Notice notice_;
  const std::shared_ptr<ZVDecompressOnlineToolBar> toolBarView_;
  ZelvarDirPtr decompressDestDir_;
  bool isStarting_ = false;
  QString requestName_ = ZelvarSDK::newRequestName();
  platform::Timer decompressProcessQueryTimer_;
};
