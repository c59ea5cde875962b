#include "app/features/clipboard/ClipBoardMessageDetailViewController.h"

#include <QRegularExpression>

#include "app/common/NotificationNames.h"
#include "app/features/clipboard/Cards.h"
#include "app/features/clipboard/SystemText.h"
#include "app/features/clipboard/ZVClipboard.h"
#include "app/services/account/ZVLoginManager.h"
#include "app/services/tasks/notes/ZelvarNoteWrapper.h"
#include "app/shared/views/Colors.h"
#include "app/shared/views/messages/ZVMessageTip.h"
#include "platform/foundation/text/Dates.h"
#include "platform/foundation/text/HtmlText.h"
#include "platform/ui/layout/Pin.h"
#include "platform/ui/pages/NavigationController.h"
#include "platform/ui/pages/NavigationItem.h"
#include "platform/ui/pages/Question.h"
#include "platform/ui/text/TextView.h"
#include "platform/ui/view/Fonts.h"
#include "sdk/cloud/model/ZelvarNote.h"

using namespace clipboard;

namespace {

/// A note is HTML: unescaped, a text with angle brackets would lose its words or run as a script.
QString noteContentOf(const QString& text) {
  return platform::escapedForHtml(text).replace(QRegularExpression("\r\n|[\r\n]"), "<br/>");
}

}  // namespace

ClipBoardMessageDetailViewController::ClipBoardMessageDetailViewController(
    RecvMsgData message, std::function<void()> deleted)
    : message_(std::move(message)), deleted_(std::move(deleted)) {
  setTitle("消息详情");
  setReachesUnderBars(false);
}

void ClipBoardMessageDetailViewController::viewDidLoad() {
  view()->setBackgroundColor(colors::settingsPage);
  navigationItem()->setRightItem(
      ui::BarItem::text("删除", weakly([this](ui::BarItem&) { deleteMessage(); })));

  std::vector<ui::ViewPtr> buttons;
  if (ZVLoginManager::sharedInstance()->loginType() != ZVLoginType::gabblo) {
    buttons.push_back(whiteButton("保存为笔记", weakly([this] { saveMessage(); })));
  }
  buttons.push_back(blueButton("复制", weakly([this] { messageCopy(); })));
  const ui::ViewPtr card = makeCard();
  addCardOverButtons(*view(), card, buttons);
  fill(*card);

  observer_.observe(kNoteUploadSuccessNotification, [this](const platform::Notification& notice) {
    if (!note_ || !note_->isOfThisNote(notice.object.as<ZelvarNote>())) return;
    ZVMessageTip::success("已经保存为笔记");
  });
}

void ClipBoardMessageDetailViewController::fill(ui::View& card) const {
  const auto addHint = [&](const QString& text) {
    return card.add(std::make_shared<ui::Label>(text, ui::systemFont(13), colors::faint));
  };
  const auto dateLabel = addHint(platform::DateFormat::of("HH:mm y-M-d")
                                     ->text(QDateTime::fromSecsSinceEpoch(message_.receiveTime)));
  ui::Pin(dateLabel).left(12).top(12).width(130);
  const auto fromLabel = addHint(message_.msgInfoFrom);
  fromLabel->setAlignment(Qt::AlignRight);
  ui::Pin(fromLabel).after(dateLabel.get()).right(12).top(12);

  const auto messageView = card.add(std::make_shared<ui::TextView>());
  messageView->setEditable(false);
  messageView->setBackgroundColor(Qt::transparent);
  messageView->setFont(ui::systemFont(16));
  messageView->setText(message_.content);
  ui::Pin(messageView).left(7).right(7).below(dateLabel.get(), 4).bottom(4);
}

void ClipBoardMessageDetailViewController::messageCopy() const {
  if (!message_.content.isEmpty() && systemText() == message_.content) {
    return ZVMessageTip::tip("已存在您的剪贴板,\n现在可以粘贴了。");
  }
  setSystemText(message_.content);
  ZVMessageTip::tip("已成功复制到您的系统剪贴板,\n现在可以粘贴了。");
}

void ClipBoardMessageDetailViewController::saveMessage() {
  if (message_.content.isEmpty() || note_) return;
  note_ = std::make_shared<ZelvarNoteWrapper>(nullptr);
  note_->saveNoteWithTitle({}, noteContentOf(message_.content), {});
}

void ClipBoardMessageDetailViewController::deleteMessage() {
  const auto erase = [this] {
    ZVClipboard::sharedInstance()->deleteMessage(message_.idMsg, deleted_);
    if (auto* const stack = navigationController()) stack->pop(true);
  };
  ui::Question{.message = "确定删除此条消息?"}.ask(weakly(erase), this);
}
