#include "platform/photos/Consent.h"

#include "platform/foundation/queues/Queue.h"
#include "platform/ui/pages/Alert.h"

namespace platform::photos {
namespace {

constexpr double kRetrySeconds = 0.5;

/// Only a person answers: while there is no page to ask over, or when code closes the alert, the
/// question comes again.
void ask(const QString& title, const QString& message, const QString& yes, ui::AlertButton kind,
         const std::function<void(bool)>& answer) {
  const auto askAgain = [=] {
    Queue::main().after(kRetrySeconds, [=] { ask(title, message, yes, kind, answer); });
  };
  const auto alert = ui::Alert::make(title, message);
  alert->addCancel("不允许");
  const int agreed = alert->addButton(yes, kind);
  const auto wasPressed = std::make_shared<bool>(false);
  alert->setPressed([wasPressed](int) { *wasPressed = true; });
  alert->setGone([=](int index) { *wasPressed ? answer(index == agreed) : askAgain(); });
  alert->show();
  if (!alert->isOpen()) askAgain();
}

}  // namespace

void askForAccess(std::function<void(bool)> answer) {
  ask("“Zelvar”想访问您的照片", "用于上传和备份照片与视频", "好", ui::AlertButton::normal, answer);
}

void askForCamera(std::function<void(bool)> answer) {
  ask("“Zelvar”想访问您的相机", "用于在笔记中插入照片", "好", ui::AlertButton::normal, answer);
}

void askToDelete(size_t count, std::function<void(bool)> answer) {
  ask(QString("要允许“Zelvar”删除这%1个项目吗？").arg(count),
      "它们会被移到照片文件夹里的“.trash”，可从那里取回。", "删除", ui::AlertButton::destructive,
      answer);
}

}  // namespace platform::photos
