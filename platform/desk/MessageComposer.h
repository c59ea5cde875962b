#pragma once

#include "platform/desk/Outbox.h"
#include "platform/ui/pages/NavigationController.h"

namespace desk {

/// The phone's form for one mail or text message, filled in by the app and sent by the user to the
/// Outbox. Present it; it stays until its owner dismisses it. Main thread.
class MessageComposer final : public ui::NavigationController {
 public:
  enum class Result { cancelled, sent, failed };
  using Finished = std::function<void(MessageComposer& composer, Result result)>;

  /// `finished` is called once.
  MessageComposer(Message message, Finished finished);

 private:
  void askWhetherToGiveUp();
  void finish(Result result);

  Finished finished_;
};

}  // namespace desk
