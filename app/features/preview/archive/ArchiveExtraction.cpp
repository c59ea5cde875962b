#include "app/features/preview/archive/ArchiveExtraction.h"

#include "app/common/items/CloudItems.h"
#include "app/common/text/ZelvarErrorMessage.h"
#include "app/routes/Folder.h"
#include "app/routes/Routes.h"
#include "app/shared/views/messages/ZVMessageTip.h"
#include "base/Process.h"
#include "platform/foundation/queues/Queue.h"
#include "platform/ui/pages/NavigationController.h"
#include "sdk/cloud/facade/ZelvarSDK.h"
#include "sdk/cloud/model/ZelvarFile.h"

using platform::Error;

namespace {

constexpr double kQuerySeconds = 3;
constexpr double kBarHeight = 44;
/// A tool bar leaves it before its first item.
constexpr double kToolBarMargin = 16;
constexpr uint32_t kFinished = 2;
/// The code of a start whose archive is being extracted already.
constexpr int kAlreadyRunning = 101;

bool isRunning(uint32_t state) {
  return state == 1 || state == 3;
}

ZelvarDirPtr dirWithKey(const QByteArray& dirkey) {
  const auto dir = std::make_shared<ZelvarDir>();
  dir->setDirkey(dirkey);
  return dir;
}

}  // namespace

ArchiveExtraction::ArchiveExtraction(ui::ViewController& page, ZelvarFilePtr archive, Notice notice)
    : page_(page),
      archive_(std::move(archive)),
      notice_(std::move(notice)),
      toolBarView_(std::make_shared<ZVDecompressOnlineToolBar>(
          QRectF(0, 0, page.view()->width(), kBarHeight))) {
  toolBarView_->setBounds(toolBarView_->bounds().translated(kToolBarMargin, 0));
  toolBarView_->leftButton()->onTap(weakly([this](ui::Control&) { decompressPathAction(); }));
  toolBarView_->beginDecompressButton()->onTap(
      weakly([this](ui::Control&) { beginDecompressAction(); }));
  toolBarView_->showResultButton()->onTap(
      weakly([this](ui::Control&) { showDecompressResultAction(); }));
  setDestination(archive_->pdirkey().isEmpty() ? rootZelvarDir() : dirWithKey(archive_->pdirkey()));
}

// --- The destination ---

void ArchiveExtraction::setDestination(const ZelvarDirPtr& dir, const QString& title) {
  toolBarView_->leftButton()->setTitle(title);
  decompressDestDir_ = dir;
  if (!dir) return;
  const auto found = platform::onMain(weakly([this, title, dir](const QString& path) {
    if (dir == decompressDestDir_) toolBarView_->leftButton()->setTitle(title + path);
  }));
  platform::Queue::global().async(
      [dir, found] { found(fullPath(*dir)); });  // the cache may be busy
}

void ArchiveExtraction::decompressPathAction() {
  page_.present(UploadChooseDirectoryViewController::inNavigation(
                    {.delegate = this, .confirmTitle = "确定"}, decompressDestDir_),
                true);
}

void ArchiveExtraction::didConfirmChoose(UploadChooseDirectoryViewController& chooser,
                                         const ZelvarDirPtr& dir) {
  setDestination(dir, "解压目录: ");
  chooser.dismiss(true);
}

void ArchiveExtraction::showDecompressResultAction() {
  if (!decompressDestDir_ || decompressDestDir_->dirkey().isEmpty()) {
    return ZVMessageTip::error("打开解压目录失败");
  }
  routes::open(page_, route::Folder{.dirkey = decompressDestDir_->dirkey(),
                                    .name = decompressDestDir_->name(),
                                    .inFilesTab = true,
                                    .showsNewest = true});
}

// --- Extracting ---

/// A second tap before the answer would extract everything twice.
void ArchiveExtraction::beginDecompressAction() {
  if (!decompressDestDir_) return ZVMessageTip::error("文件信息不正确，无法解压");
  if (std::exchange(isStarting_, true)) return;
  const auto started = [this](const Error& error) {
    if (!error || error.code == kAlreadyRunning) return followProgress();
    isStarting_ = false;
    showError(error);
  };
  base::shared<ZelvarSDK>()->decompressFile(archive_, decompressDestDir_,
                                            platform::onMain(weakly(started)), requestName_);
}

void ArchiveExtraction::updateDecompressBarStatusWhenFirstEntered() {
  query([this](const QByteArray& dirkey, uint32_t state, const Error&) {
    if (!isRunning(state) || isStarting_) return;
    setDestination(dirWithKey(dirkey));
    followProgress();
  });
}

void ArchiveExtraction::followProgress() {
  isStarting_ = false;
  requestName_ = ZelvarSDK::newRequestName();
  toolBarView_->showProgressView();
  notice_({});
  queryLater();
}

void ArchiveExtraction::queryLater() {
  decompressProcessQueryTimer_.once(kQuerySeconds, [this] {
    query([this](const QByteArray&, uint32_t state, const Error& error) {
      didGetState(state, error);
    });
  });
}

void ArchiveExtraction::didGetState(uint32_t state, const Error& error) {
  error ? showError(error) : notice_({});
  if (state == kFinished) return toolBarView_->showResultView();
  // Without an answer it is still running, as far as anybody knows.
  if (!error || ZelvarErrorMessage::isUnanswered(error)) return queryLater();
  toolBarView_->showDecompreesView();
}

void ArchiveExtraction::query(StateBlock answer) {
  const auto arrived = [answer = std::move(answer)](const QByteArray& dirkey, uint32_t, uint32_t,
                                                    uint32_t, uint32_t state, const Error& error) {
    answer(dirkey, state, error);
  };
  base::shared<ZelvarSDK>()->queryDecompress(archive_, platform::onMain(weakly(arrived)));
}

void ArchiveExtraction::showError(const Error& error) {
  notice_(cloudErrorDesc(cloudErrorWithCodeDesc(error.code), "解压失败"));
}
