#include "platform/desk/FingerprintPrompt.h"

#include "platform/events/Application.h"
#include "platform/events/FingerprintSensor.h"
#include "platform/foundation/queues/Queue.h"
#include "platform/ui/pages/Alert.h"

namespace desk {
namespace {

constexpr int kMostMismatches = 3;

}  // namespace

bool FingerprintPrompt::isAvailable() {
  return platform::FingerprintSensor::shared().hasEnrolledFinger();
}

std::shared_ptr<FingerprintPrompt> FingerprintPrompt::show(const QString& reason,
                                                           const QString& fallbackTitle,
                                                           Reply reply) {
  if (!isAvailable()) return nullptr;
  const auto window = std::make_shared<ui::Window>();
  auto prompt = std::make_shared<FingerprintPrompt>();
  prompt->reason_ = reason;
  prompt->fallbackTitle_ = fallbackTitle;
  prompt->reply_ = std::move(reply);
  prompt->window_ = window;
  prompt->view()->setBackgroundColor(Qt::transparent);
  window->setLevel(ui::WindowLevel::alert);
  window->setRootController(prompt);
  window->setHidden(false);

  prompt->observer_.observe(platform::kFingerprintRead, [self = prompt.get()](const auto& read) {
    self->fingerRead(read.value("matches").toBool());
  });
  prompt->observer_.observe(platform::kApplicationWillResignActive,
                            [self = prompt.get()](const auto&) { self->cancel(); });
  prompt->ask("验证指纹");
  return prompt;
}

void FingerprintPrompt::ask(const QString& title) {
  if (const auto before = std::exchange(alert_, nullptr)) before->close(false);
  alert_ = ui::Alert::make(title, reason_);
  alert_->addCancel("取消");
  const int fallback = alert_->addButton(fallbackTitle_);
  alert_->setPressed(weakly([this, fallback](int index) {
    finish(index == fallback ? Outcome::userFallback : Outcome::userCancel);
  }));
  // The app closes all alerts at times. This one is not the app's.
  alert_->setGone(weakly([this, title, shown = alert_.get()](int) {
    if (reply_ && alert_.get() == shown) ask(title);
  }));
  alert_->show(this);
}

void FingerprintPrompt::fingerRead(bool matches) {
  if (matches) return finish(Outcome::accepted);
  ++mismatches_ < kMostMismatches ? ask("再试一次") : finish(Outcome::tooManyMismatches);
}

void FingerprintPrompt::finish(Outcome outcome) {
  if (!reply_) return;
  const auto self = ui::strong(this);
  observer_.removeAll();
  platform::Queue::main().async([reply = std::exchange(reply_, {}), outcome] { reply(outcome); });
  alert_->close(false);
  if (const auto window = window_.lock()) window->setHidden(true);
}

}  // namespace desk
