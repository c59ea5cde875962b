#pragma once

#include "platform/ui/controls/Button.h"
#include "platform/ui/text/TextView.h"

namespace clipboard {

/// The send tab: a text that is typed or taken from the phone's pasteboard, and kept until it has
/// been sent. Main thread.
class SendMessageView final : public ui::View, public ui::TextViewDelegate {
 public:
  static std::shared_ptr<SendMessageView> make();
  SendMessageView();

  void takeKeyboard() { sendMessageTextView_->becomeFocus(); }

 private:
  bool shouldChange(ui::TextView&, ui::TextRange range, const QString& replacement) override;
  void didChange(ui::TextView&) override;

  /// Constraints need a view that is owned already.
  void build();
  void setComposing(bool composing);
  void beginTyping();
  void getSystemClipboard();
  void sendClipBoardMessage();

  const std::shared_ptr<ui::TextView> sendMessageTextView_;
  const std::shared_ptr<ui::Button> noSendedMessageView_;
  const std::shared_ptr<ui::Button> btn_send_;
};

}  // namespace clipboard
