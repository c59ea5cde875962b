#include "app/actions/ZVUIAddFolderAction.h"

#include "app/actions/NamePrompt.h"
#include "app/common/ZelvarErrorMessage.h"
#include "app/views/ZVMessageTip.h"
#include "base/Process.h"
#include "sdk/cloud/facade/ZelvarSDK.h"
#include "sdk/cloud/model/ZelvarDir.h"

void ZVUIAddFolderAction::createDir(const QByteArray& pdirkey, ui::ViewController& page,
                                    Completion completion) {
  const QString hint = "请输入一个文件夹名称";
  const auto created = [=](const ZelvarDirPtr& dir, const platform::Error& error) {
    ZVMessageTip::hide(true);
    if (error) ZVMessageTip::error(cloudErrorDesc(error, "文件夹创建失败"));
    if (dir) dir->setPdirkey(pdirkey);
    if (!error) actions::postFileStatusChanged();
    if (completion) completion(dir, error);
  };
  const auto create = [=](const QString& name) {
    if (name.isEmpty()) return ZVMessageTip::tip(hint);
    ZVMessageTip::loading("正在新建文件夹");
    base::shared<ZelvarSDK>()->createDir(pdirkey, name, actions::onMain(created));
  };
  NamePrompt{.title = "新建文件夹", .placeholder = hint, .confirmed = create}.show(page);
}
