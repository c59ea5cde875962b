#pragma once

#include "app/features/clipboard/RecvMsgHandler.h"
#include "app/features/clipboard/SendDataModel.h"
#include "app/services/account/ZVServiceManager.h"
#include "platform/foundation/Error.h"
#include "platform/foundation/NotificationCenter.h"
#include "platform/foundation/queues/DelayedCalls.h"
#include "platform/foundation/queues/Queue.h"
#include "sdk/cloud/model/ModelTypes.h"

/// Posted on main when ZVClipboard::hasNewItem() or lastFetch() has changed.
inline const QString kZVClipboardRefreshItemNotification =
    QStringLiteral("_kZVClipboardRefreshItemNotification_");

/// The clipboard that the user's devices share: sends texts, and fetches those of the other devices
/// whenever the app comes to the front. Main thread, the callbacks too; the received items are read
/// and written on a queue of its own. Whatever was asked for a user who has left is dropped.
class ZVClipboard final : public ZVServiceProtocol,
                          public std::enable_shared_from_this<ZVClipboard> {
 public:
  static const std::shared_ptr<ZVClipboard>& sharedInstance();

  void willLogin() override;
  void willLogout() override;

  /// Does nothing while a fetch is out. A failure is retried, three times for each login.
  void checkToLoadClipboard();
  enum class Fetch { unanswered, failed, succeeded };
  /// Since the login; before a success nobody knows whether there are texts.
  Fetch lastFetch() const { return lastFetch_; }
  bool hasNewItem() const { return hasNewItem_; }
  void checkedAllNewItems() { setHasNewItem(false); }

  /// The newest first.
  void loadMessages(int limit, std::function<void(const RecvMsgList&)> done);
  void markAsRead(int64_t id);
  void deleteMessage(int64_t id, std::function<void()> done);

  QString unsentText() const { return sendData_ ? sendData_->clipText() : QString(); }
  void setUnsentText(const QString& text);
  /// Fails while another text is on its way. A success empties the unsent text if it is still this.
  /// A second try adds nothing if the first one has arrived.
  void sendText(const QString& text, std::function<void(bool success)> done);

 private:
  /// Lets one request out at a time; one that stays unanswered for long counts as lost.
  class InFlight {
   public:
    bool tryBegin();
    void end() { sentMs_.reset(); }

   private:
    std::optional<int64_t> sentMs_;
  };

  /// A callable for any thread that runs the step on main, unless the user has changed by then.
  template <class Step>
  auto forThisUser(Step step);
  /// Runs the work on the store's queue, and hands its result to `done` on main.
  template <class Work, class Done>
  void inStore(Work work, Done done);

  void requestClipBoardDownload(int64_t localVersion);
  void storeAnswer(const ZelvarClipBoardMsgList& messages, int64_t askedVersion, int64_t version);
  void retryDownloadClipBoard();
  void setLastFetch(Fetch fetch);
  void setHasNewItem(bool hasNewItem);

  /// 0 while nobody is signed in.
  int64_t uin_ = 0;
  std::optional<SendDataModel> sendData_;
  bool hasNewItem_ = false;
  Fetch lastFetch_ = Fetch::unanswered;
  int retryCount_ = 0;
  InFlight download_;
  InFlight upload_;
  const platform::Queue storeQueue_{"clipboard store"};
  platform::DelayedCalls calls_;
  platform::Observer observer_{this};
};
