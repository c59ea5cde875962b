#pragma once

#include "app/features/clipboard/RecvMsgHandler.h"
#include "platform/foundation/NotificationCenter.h"
#include "platform/ui/pages/ViewController.h"

class ZelvarNoteWrapper;

/// One received text in full, to be copied, saved as a note or deleted. Main thread.
class ClipBoardMessageDetailViewController final : public ui::ViewController {
 public:
  /// `deleted` runs when the item has left the store, also after this page has gone.
  ClipBoardMessageDetailViewController(RecvMsgData message, std::function<void()> deleted);

  void viewDidLoad() override;

 private:
  void fill(ui::View& card) const;
  void messageCopy() const;
  /// Once: another tap would make a second note.
  void saveMessage();
  void deleteMessage();

  const RecvMsgData message_;
  const std::function<void()> deleted_;
  /// Null until the message is saved.
  std::shared_ptr<ZelvarNoteWrapper> note_;
  platform::Observer observer_{this};
};
