#include "app/shared/actions/ZVUIRenameFileAction.h"

#include "app/common/LogModules.h"
#include "app/common/NotificationNames.h"
#include "app/common/ZVNotification.h"
#include "app/common/text/ZelvarErrorMessage.h"
#include "app/shared/actions/ActionSupport.h"
#include "app/shared/actions/NamePrompt.h"
#include "app/shared/views/messages/ZVMessageTip.h"
#include "base/Process.h"
#include "platform/foundation/Log.h"
#include "platform/foundation/queues/Queue.h"
#include "platform/foundation/text/Text.h"
#include "sdk/cloud/facade/ZelvarSDK.h"
#include "sdk/cloud/model/ZelvarDir.h"
#include "sdk/cloud/model/ZelvarFile.h"
#include "sdk/cloud/model/ZelvarUser.h"

namespace {

constexpr double kAskAgainSeconds = 0.6;

/// With its dot; empty for folders, and for names like ".profile" or "end.".
QString suffixOf(const ZelvarItem& item) {
  const QString extension = platform::pathExtension(item.name());
  return item.isDir() || extension.isEmpty() ? QString() : "." + extension;
}

/// One renaming, over all its attempts. Its dialog or its request keeps it alive.
struct Renaming : std::enable_shared_from_this<Renaming> {
  void ask(const QString& text);
  void attempt(const QString& typed);
  void send(const QString& name, const ZelvarSDK::StatusBlock& done) const;
  void fail(const QString& typed, const QString& message);
  void giveUp(const QString& name, const QString& message);

  ui::Weak<ui::ViewController> page;
  ZelvarItemPtr item;
  ZelvarDirPtr root;  // null in the user's own cloud
  QString title;
  QString suffix;
  ZVUIRenameFileAction::AfterExecution afterExecution;
};

void Renaming::ask(const QString& text) {
  const auto shown = page.lock();
  if (!shown) return;
  NamePrompt{
      .title = title,
      .placeholder = "请输入新名字",
      .text = text,
      .confirmed = std::bind_front(&Renaming::attempt, shared_from_this()),
      .cancelled = [] { platform::logDebug(kModuleNone, "重命名文件夹--取消"); },
  }
      .show(*shown);
}

void Renaming::attempt(const QString& typed) {
  if (typed.isEmpty()) return fail(typed, "请输入新的名称");
  const QString name = typed.endsWith(suffix, Qt::CaseInsensitive) ? typed : typed + suffix;
  if (name.toLower() == item->name().toLower()) return fail(typed, "与原文件名相同");
  ZVMessageTip::loading();
  send(name, platform::onMain([=, this, self = shared_from_this()](const platform::Error& error) {
         const char* fallback = root || item->isDir() ? "重命名失败" : "文件重命名失败";
         if (ZelvarErrorMessage::isGone(error))
           return giveUp(name, cloudErrorDesc(error, fallback));
         if (error) return fail(typed, cloudErrorDesc(error, fallback));
         ZVMessageTip::success("重命名成功");
         ZVNotification::postNotificationName(kFileStatusChangedNotification, {});
         if (afterExecution) afterExecution(true, name);
       }));
}

void Renaming::send(const QString& name, const ZelvarSDK::StatusBlock& done) const {
  const auto renamed = [&](const auto& model) {
    const auto copy = copyOf(*model);
    copy->setName(name);
    return copy;
  };
  const auto& sdk = base::shared<ZelvarSDK>();
  const ZelvarUserPtr creator = root ? root->createUser() : nullptr;
  const uint64_t owner = creator ? creator->uin() : 0;
  if (const auto dir = std::dynamic_pointer_cast<ZelvarDir>(item)) {
    if (!root) return sdk->modifyDir(dir, renamed(dir), done);
    return sdk->renameShareDirDir(dir, renamed(dir), owner, root->dirkey(), done);
  }
  const auto file = std::dynamic_pointer_cast<ZelvarFile>(item);
  if (!file) return done(cloudErrorWithCodeDesc(-1, "重命名失败"));
  if (!root) return sdk->modifyFile(file, renamed(file), done);
  sdk->renameShareDirFile(file, renamed(file), owner, root->dirkey(), done);
}

void Renaming::giveUp(const QString& name, const QString& message) {
  ZVMessageTip::warnning(message);
  if (afterExecution) afterExecution(false, name);
}

void Renaming::fail(const QString& typed, const QString& message) {
  ZVMessageTip::warnning(message);
  platform::Queue::main().after(kAskAgainSeconds,
                                [self = shared_from_this(), typed] { self->ask(typed); });
  if (afterExecution) afterExecution(false, typed + suffix);
}

}  // namespace

void ZVUIRenameFileAction::executeInViewController(ui::ViewController& page,
                                                   const ZelvarItemPtr& item,
                                                   AfterExecution afterExecution) {
  if (!item) return ZVMessageTip::error("没有选择重命名文件！");
  executeInViewController(page, item, nullptr, std::move(afterExecution));
}

void ZVUIRenameFileAction::executeInViewController(ui::ViewController& page,
                                                   const ZelvarItemPtr& item,
                                                   const ZelvarDirPtr& root,
                                                   AfterExecution afterExecution,
                                                   bool asSharedDirectory) {
  if (!item) return ZVMessageTip::error("没有选择重全名文件！");
  const char* const folderTitle = asSharedDirectory ? "重命名共享目录" : "重命名该文件夹";
  const auto renaming = std::make_shared<Renaming>();
  renaming->page = &page;
  renaming->item = item;
  renaming->root = root;
  renaming->title = item->isDir() ? folderTitle : "重命名该文件";
  renaming->suffix = suffixOf(*item);
  renaming->afterExecution = std::move(afterExecution);
  renaming->ask(item->name().chopped(renaming->suffix.size()));
}
