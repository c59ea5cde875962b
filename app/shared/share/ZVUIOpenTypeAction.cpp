#include "app/shared/share/ZVUIOpenTypeAction.h"

#include "app/common/LogModules.h"
#include "app/services/local/ZVLocalFileManager.h"
#include "app/shared/views/messages/ZVMessageTip.h"
#include "base/Process.h"
#include "platform/desk/OpenWithMenu.h"
#include "platform/foundation/Log.h"
#include "platform/foundation/files/Files.h"
#include "sdk/cloud/model/ZelvarFile.h"

namespace {

const QString kFileProblem = QStringLiteral("文件异常，请稍等再试");

/// Other apps know no ".log".
QString offeredPath(const QString& path) {
  return path.endsWith(".log") && platform::files::copy(path, path + ".txt") ? path + ".txt" : path;
}

}  // namespace

const std::shared_ptr<ZVUIOpenTypeAction>& ZVUIOpenTypeAction::sharedInstance() {
  return base::shared<ZVUIOpenTypeAction>();
}

void ZVUIOpenTypeAction::executeInViewController(ui::ViewController& page,
                                                 const ZelvarFilePtr& openedFile,
                                                 AfterExecution afterExecutionBlock) {
  const QString path = ZVLocalFileManager::readableFilePath(*openedFile);
  if (!platform::files::isFile(path)) {
    platform::logError(kModuleNone,
                       "其它方式打开时出现异常！filePath为空！fid:" + openedFile->fid());
    return ZVMessageTip::error(kFileProblem);
  }
  afterExecutionBlock_ = std::move(afterExecutionBlock);
  base::postToMain(page.weakly(weakly([this, &page, offer = ++offer_, path = offeredPath(path)] {
    if (offer == offer_) presentMenu(page, path);
  })));
}

void ZVUIOpenTypeAction::presentMenu(ui::ViewController& page, const QString& path) {
  using Result = desk::OpenWithMenu::Result;
  const desk::OpenWithMenu menu{
      .path = path,
      .willSend = weakly([this] {
        if (const auto delegate = delegate_.lock()) delegate->willSendToApp(*this);
      }),
      .ended = weakly([this, offer = offer_](Result result) {
        if (result == Result::failed) ZVMessageTip::error(kFileProblem);
        if (offer != offer_) return;
        delegate_ = nullptr;
        const AfterExecution block = std::exchange(afterExecutionBlock_, nullptr);
        if (block && result != Result::cancelled) block(result == Result::sent);
      }),
  };
  if (menu.present(page)) {
    return platform::logInfo(kModuleNone, "WillPresentOpenInMenu");
  }
  ZVMessageTip::error("无法找到其他打开方式");
  if (const AfterExecution block = std::exchange(afterExecutionBlock_, nullptr)) block(false);
  platform::logInfo(kModuleView, "There is no app that can open this file!");
}
