#include "app/features/clipboard/ClipboardViewController.h"

#include "app/common/device/CloudDeviceManager.h"
#include "app/common/device/CloudNetworkUtils.h"
#include "app/features/clipboard/Cards.h"
#include "app/features/clipboard/ClipBoardMessageDetailViewController.h"
#include "app/features/clipboard/ZVClipboard.h"
#include "app/shared/screens/settings/SettingsCells.h"
#include "app/shared/views/Colors.h"
#include "app/shared/views/messages/ZVMessageTip.h"
#include "platform/events/Application.h"
#include "platform/foundation/text/Text.h"
#include "platform/ui/controls/SegmentedControl.h"
#include "platform/ui/layout/Pin.h"
#include "platform/ui/pages/NavigationController.h"
#include "platform/ui/pages/NavigationItem.h"
#include "platform/ui/view/Fonts.h"

using namespace clipboard;

namespace {

constexpr auto kCell = "CilpboardTableViewCellIdentifier";
constexpr int kReceivedTab = 1;
constexpr int kShownMessages = 5;
constexpr double kCheckSeconds = 5;
constexpr double kRowHeight = 72;

/// The beginning of a received text, in two lines.
class CilpboardTableViewCell final : public SettingsBaseTableViewCell {
 public:
  CilpboardTableViewCell() : abstractLabel_(contentView()->add(std::make_shared<ui::Label>())) {
    abstractLabel_->setFont(ui::systemFont(15));
    abstractLabel_->setLines(2);
    ui::Pin(abstractLabel_).edges({kMargin, 8, 2 * kMargin + 5, 8});
    showArrow();
  }

  void setText(const QString& text) {
    constexpr qsizetype kMoreThanFits = 200;
    abstractLabel_->setText(platform::cut(text.simplified(), kMoreThanFits));
  }

 private:
  const std::shared_ptr<ui::Label> abstractLabel_;
};

ZVClipboard& service() {
  return *ZVClipboard::sharedInstance();
}

QString hintWhenEmpty() {
  switch (service().lastFetch()) {
    case ZVClipboard::Fetch::unanswered:
      return "加载中...";
    case ZVClipboard::Fetch::failed:
      return "网络繁忙，请稍后再试";
    case ZVClipboard::Fetch::succeeded:
      return "还没有收到其它设备的消息";
  }
  return {};
}

}  // namespace

ClipboardViewController::ClipboardViewController() {
  setTitle("剪贴板");
  setReachesUnderBars(false);
  setHidesBottomBarWhenPushed(true);
  navigationItem()->setBackTitle("");
}

void ClipboardViewController::viewDidLoad() {
  view()->setBackgroundColor(colors::settingsPage);
  const auto segments =
      view()->add(std::make_shared<ui::SegmentedControl>(QStringList{"发送消息", "收到的消息"}));
  segments->on(ui::ControlEvent::valueChanged, weakly([this](ui::Control& changed) {
                 setSelectedIndex(static_cast<ui::SegmentedControl&>(changed).selectedIndex());
               }));
  ui::Pin(segments).left(kMargin).right(kMargin).top(kMargin).height(32);

  sendMessageView_ = SendMessageView::make();
  receiveMessageView_ = makeReceiveMessageView();
  ui::Pin(view()->add(sendMessageView_)).left().right().below(segments.get()).bottom();
  ui::Pin(view()->add(receiveMessageView_))
      .left(kMargin)
      .right(kMargin)
      .below(segments.get(), kMargin)
      .bottom(kMargin);
  receiveMessageView_->setHidden(true);
  observer_.observe(kZVClipboardRefreshItemNotification,
                    [this](const auto&) { didRefreshClipboard(); });
  observer_.observe(kCloudNetworkStatusChange,
                    [](const auto&) { service().checkToLoadClipboard(); });
}

ui::ViewPtr ClipboardViewController::makeReceiveMessageView() {
  ui::ViewPtr card = makeCard();
  messageTableView_ = card->add(std::make_shared<ui::TableView>());
  messageTableView_->setBackgroundColor(Qt::transparent);
  messageTableView_->setRowHeight(kRowHeight);
  messageTableView_->registerCell<CilpboardTableViewCell>(kCell);
  messageTableView_->setDataSource(this);
  messageTableView_->setDelegate(this);
  ui::Pin(messageTableView_).edges({1, 4, 1, 4});

  noReceivedMessageLabel_ = card->add(emptyState({}));
  noReceivedMessageLabel_->setTakesTouches(false);
  noReceivedMessageLabel_->setHidden(true);
  ui::Pin(noReceivedMessageLabel_).edges();
  return card;
}

void ClipboardViewController::viewWillAppear(bool) {
  CloudNetworkUtils::isNetworkEnable() ? service().checkToLoadClipboard()
                                       : ZVMessageTip::tip(kNoNetworkTip);
  refreshReceiveTableView();
  if (!showsReceived()) sendMessageView_->takeKeyboard();
  // Nobody tells when another device sends, and the user may be waiting for it here.
  checkTimer_.repeat(kCheckSeconds, [] {
    using platform::Application;
    const bool isLookedAt = Application::shared()->state() != Application::State::background;
    if (isLookedAt && CloudNetworkUtils::isNetworkEnable()) service().checkToLoadClipboard();
  });
}

void ClipboardViewController::viewWillDisappear(bool) {
  checkTimer_.cancel();
  view()->endEditing();
}

void ClipboardViewController::setSelectedIndex(int index) {
  service().checkToLoadClipboard();
  receiveMessageView_->setHidden(index != kReceivedTab);
  sendMessageView_->setHidden(showsReceived());
  if (!showsReceived()) return sendMessageView_->takeKeyboard();
  if (!CloudNetworkUtils::isNetworkEnable()) ZVMessageTip::tip(kNoNetworkTip);
  view()->endEditing();
  didRefreshClipboard();
}

void ClipboardViewController::didRefreshClipboard() {
  if (showsReceived()) service().checkedAllNewItems();
  refreshReceiveTableView();
}

void ClipboardViewController::refreshReceiveTableView() {
  service().loadMessages(kShownMessages, weakly([this](const RecvMsgList& messages) {
                           messages_ = messages;
                           noReceivedMessageLabel_->setTitle(hintWhenEmpty());
                           noReceivedMessageLabel_->setHidden(!messages_.empty());
                           messageTableView_->setHidden(messages_.empty());
                           messageTableView_->reload();
                         }));
}

int ClipboardViewController::numberOfRowsInSection(ui::TableView&, int) {
  return static_cast<int>(messages_.size());
}

ui::CellPtr ClipboardViewController::cellForRowAtIndexPath(ui::TableView& table,
                                                           ui::IndexPath path) {
  auto cell = table.dequeue<CilpboardTableViewCell>(kCell);
  cell->setText(messages_[path.item].content);
  return cell;
}

void ClipboardViewController::didSelectRowAtIndexPath(ui::TableView& table, ui::IndexPath path) {
  const RecvMsgData& message = messages_[path.item];
  if (!message.isread) service().markAsRead(message.idMsg);
  navigationController()->push(std::make_shared<ClipBoardMessageDetailViewController>(
                                   message, weakly([this] { refreshReceiveTableView(); })),
                               true);
  table.deselect(true);
}
