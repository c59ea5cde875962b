#include "app/features/clipboard/SendMessageView.h"

#include "app/common/device/CloudNetworkUtils.h"
#include "app/features/clipboard/Cards.h"
#include "app/features/clipboard/SystemText.h"
#include "app/features/clipboard/ZVClipboard.h"
#include "app/shared/views/messages/ZVMessageTip.h"
#include "platform/foundation/text/Text.h"
#include "platform/ui/layout/Pin.h"
#include "platform/ui/view/Fonts.h"

namespace clipboard {
namespace {

/// In UTF-16 units.
constexpr qsizetype kLongestText = 3000;
constexpr auto kLimitWarning = "最多允许输入";

void warnOfLimit(const QString& lead) {
  ZVMessageTip::warnning(lead + QString::number(kLongestText) + "个字");
}

}  // namespace

SendMessageView::SendMessageView()
    : sendMessageTextView_(std::make_shared<ui::TextView>()),
      noSendedMessageView_(emptyState("输入文字，发送到您的其它设备")),
      btn_send_(blueButton("发送", weakly([this] { sendClipBoardMessage(); }))) {
  btn_send_->setTakesDoubleClicks(false);  // the second click would find no message
}

std::shared_ptr<SendMessageView> SendMessageView::make() {
  auto view = std::make_shared<SendMessageView>();
  view->build();
  return view;
}

void SendMessageView::build() {
  const ui::ViewPtr card = makeCard();
  addCardOverButtons(
      *this, card,
      {whiteButton("获取系统剪贴板", weakly([this] { getSystemClipboard(); })), btn_send_});
  ui::Pin(card->add(sendMessageTextView_)).edges({7, 4, 7, 4});
  ui::Pin(card->add(noSendedMessageView_)).edges();
  noSendedMessageView_->onTap(weakly([this](ui::Control&) { beginTyping(); }));

  const QString unsent = ZVClipboard::sharedInstance()->unsentText();
  sendMessageTextView_->setBackgroundColor(Qt::transparent);
  sendMessageTextView_->setFont(ui::systemFont(16));
  sendMessageTextView_->setText(unsent);
  sendMessageTextView_->setTextDelegate(this);
  setComposing(!unsent.isEmpty());
  if (unsent.size() >= kLongestText) warnOfLimit(kLimitWarning);
}

void SendMessageView::setComposing(bool composing) {
  noSendedMessageView_->setHidden(composing);
  btn_send_->setEnabled(composing);
}

void SendMessageView::beginTyping() {
  setComposing(true);
  takeKeyboard();
}

bool SendMessageView::shouldChange(ui::TextView& view, ui::TextRange range,
                                   const QString& replacement) {
  if (view.text().size() - range.length + replacement.size() <= kLongestText) return true;
  warnOfLimit(kLimitWarning);
  // Deleting and replacing always work, so that a text that is too long can be shortened.
  return range.length > 0;
}

void SendMessageView::didChange(ui::TextView& view) {
  if (!view.text().isEmpty()) setComposing(true);
  ZVClipboard::sharedInstance()->setUnsentText(view.text());
}

void SendMessageView::getSystemClipboard() {
  beginTyping();
  const QString text = systemText();
  if (text.isEmpty()) return ZVMessageTip::warnning("您的系统剪贴板没有内容");
  if (text == sendMessageTextView_->text()) {
    return ZVMessageTip::success("当前已是系统剪贴板最新内容");
  }
  // Not selected first: when this is undone, all would be again, and the next letter replace it.
  ui::TextEditor& editor = sendMessageTextView_->editor();
  editor.endEdit();
  editor.replace({0, static_cast<int>(editor.text().size())}, platform::cut(text, kLongestText),
                 false);
  editor.endEdit();
  if (text.size() > kLongestText) warnOfLimit("已截取系统剪贴板中前");
}

void SendMessageView::sendClipBoardMessage() {
  const QString text = sendMessageTextView_->text();
  if (text.isEmpty()) return ZVMessageTip::warnning("不能发送空消息");
  if (text.size() > kLongestText) return warnOfLimit("消息过长, 最多允许输入");
  ZVMessageTip::tip("正在发送...");
  // What was typed while the message travelled stays.
  const auto clear = weakly([this, text] {
    if (sendMessageTextView_->text() == text) sendMessageTextView_->setText("");
  });
  ZVClipboard::sharedInstance()->sendText(text, [clear](bool success) {
    if (!success) {
      return ZVMessageTip::tip(CloudNetworkUtils::isNetworkEnable() ? "网络繁忙，请稍后重试"
                                                                    : kNoNetworkTip);
    }
    ZVMessageTip::success("发送成功!\n现在可以在其它Zelvar设备上粘贴了");
    clear();
  });
}

}  // namespace clipboard
