#include "app/shared/actions/ZVUIAddFolderAction.h"

#include "app/common/text/ZelvarErrorMessage.h"
#include "app/shared/actions/NamePrompt.h"
#include "app/shared/views/messages/ZVMessageTip.h"
#include "base/Process.h"
#include "platform/foundation/queues/Queue.h"
#include "sdk/cloud/facade/ZelvarSDK.h"
#include "sdk/cloud/model/ZelvarDir.h"

namespace {

/// The cache learns of a folder, and so of its path, only from its parent's listing. That merges
/// what has come since, which takes long in a large folder.
void listAgain(const QByteArray& dirkey) {
  platform::Queue::global().async(
      [key = dirkey.toStdString()] { base::shared<ZelvarSDK>()->refresh({.folders = {key}}, {}); });
}

/// Comes back with the typed text when the cloud does not allow such a name.
void askForName(const QByteArray& pdirkey, ui::ViewController& page, const QString& text,
                const ZVUIAddFolderAction::Completion& completion) {
  const QString hint = "请输入一个文件夹名称";
  const auto askAgain =
      page.weakly([=, &page](const QString& name) { askForName(pdirkey, page, name, completion); });
  const auto create = [=](const QString& name) {
    if (name.isEmpty()) return ZVMessageTip::tip(hint);
    const auto created = [=](const ZelvarDirPtr& dir, const platform::Error& error) {
      ZVMessageTip::hide(true);
      if (error) actions::showFailure(error, "文件夹创建失败");
      if (error.code == ZelvarErrorCode::badName) askAgain(name);
      if (dir) dir->setPdirkey(pdirkey);
      if (!error) listAgain(pdirkey);
      if (completion) completion(dir, error);
    };
    ZVMessageTip::loading("正在新建文件夹");
    base::shared<ZelvarSDK>()->createDir(pdirkey, name, platform::onMain(created));
  };
  NamePrompt{.title = "新建文件夹", .placeholder = hint, .text = text, .confirmed = create}.show(
      page);
}

}  // namespace

void ZVUIAddFolderAction::createDir(const QByteArray& pdirkey, ui::ViewController& page,
                                    Completion completion) {
  askForName(pdirkey, page, {}, completion);
}
