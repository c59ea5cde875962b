#include "platform/photos/Consent.h"

#include "platform/foundation/queues/Queue.h"
#include "platform/ui/pages/Alert.h"
#include "platform/ui/view/Screen.h"

namespace platform::photos {
namespace {

constexpr double kRetrySeconds = 0.5;

/// The phone's own question lies over all of the app, also over the spinner of a page that loads.
std::shared_ptr<ui::Window> makeWindow() {
  const auto window = std::make_shared<ui::Window>();
  const auto page = std::make_shared<ui::ViewController>();
  page->view()->setBackgroundColor(Qt::transparent);
  window->setLevel(ui::WindowLevel::alert);
  window->setRootController(page);
  return window;
}

/// Only a person answers: while there is no page to ask over, or when code closes the alert, the
/// question comes again.
void ask(const QString& title, const QString& message, const QString& yes, ui::AlertButton kind,
         const std::function<void(bool)>& answer) {
  const auto askLater = [=] {
    Queue::main().after(kRetrySeconds, [=] { ask(title, message, yes, kind, answer); });
  };
  if (!ui::Screen::main().keyWindow()) return askLater();
  const auto alert = ui::Alert::make(title, message);
  alert->addCancel("不允许");
  const int agreed = alert->addButton(yes, kind);
  const auto wasPressed = std::make_shared<bool>(false);
  alert->setPressed([wasPressed](int) { *wasPressed = true; });
  const std::shared_ptr<ui::Window> window = makeWindow();
  alert->setGone([=](int index) {
    window->setHidden(true);
    *wasPressed ? answer(index == agreed) : askLater();
  });
  window->setHidden(false);
  alert->show(window->rootController().get());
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
