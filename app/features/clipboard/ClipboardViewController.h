#pragma once

#include "app/features/clipboard/RecvMsgHandler.h"
#include "app/features/clipboard/SendMessageView.h"
#include "platform/foundation/NotificationCenter.h"
#include "platform/foundation/queues/Timer.h"
#include "platform/ui/controls/Button.h"
#include "platform/ui/lists/TableView.h"
#include "platform/ui/pages/ViewController.h"

/// The page of the shared clipboard: one tab to send a text, one with the newest texts from the
/// user's other devices. Main thread.
class ClipboardViewController final : public ui::ViewController,
                                      public ui::TableDataSource,
                                      public ui::TableDelegate {
 public:
  ClipboardViewController();

  void viewDidLoad() override;
  void viewWillAppear(bool animated) override;
  void viewWillDisappear(bool) override;

 private:
  int numberOfRowsInSection(ui::TableView&, int) override;
  ui::CellPtr cellForRowAtIndexPath(ui::TableView& table, ui::IndexPath path) override;
  void didSelectRowAtIndexPath(ui::TableView& table, ui::IndexPath path) override;

  ui::ViewPtr makeReceiveMessageView();
  void setSelectedIndex(int index);
  bool showsReceived() const { return !receiveMessageView_->isHidden(); }
  void didRefreshClipboard();
  void refreshReceiveTableView();

  std::shared_ptr<clipboard::SendMessageView> sendMessageView_;
  ui::ViewPtr receiveMessageView_;
  std::shared_ptr<ui::Button> noReceivedMessageLabel_;
  std::shared_ptr<ui::TableView> messageTableView_;
  RecvMsgList messages_;
  platform::Timer checkTimer_;
  platform::Observer observer_{this};
};
