#include "app/shared/views/messages/LoadingTip.h"

#include "app/shared/views/messages/ZVMessageTip.h"

void LoadingTip::show(const QString& text) {
  if (message_) return;
  message_ = std::make_shared<char>();
  ZVMessageTip::onMain([text, message = message_](ZVMessageTip& tip) {
    tip.showLoading(text, true);
    tip.owned_ = message;
  });
}

void LoadingTip::hide(bool animated) {
  if (!message_) return;
  ZVMessageTip::onMain([animated, message = std::exchange(message_, nullptr)](ZVMessageTip& tip) {
    if (tip.owned_ == message) tip.hud_->hide(animated);
  });
}
