#include "app/features/clipboard/ZVClipboard.h"

#include "app/common/device/CloudDeviceManager.h"
#include "app/common/device/CloudNetworkUtils.h"
#include "app/common/device/ZVUtil.h"
#include "app/common/settings/CloudUserDefaultsUtils.h"
#include "app/services/account/ZVUserManager.h"
#include "base/Clock.h"
#include "base/Process.h"
#include "platform/events/Application.h"
#include "platform/foundation/files/Folders.h"
#include "sdk/cloud/facade/ZelvarSDK.h"
#include "sdk/cloud/model/ZelvarClipBoardMsg.h"
#include "sdk/patch/runtime/Stubs.h"

namespace {

using Added = RecvMsgHandler::Added;
using Defaults = CloudUserDefaultsUtils;
using platform::Error;

constexpr auto kRedDotKey = "ClipBoardAddRedDot";
constexpr auto kVersionKey = "USER_DEFAULTS_UTILS_CLIP_LOCAL_VERSION";
constexpr int32_t kTextItem = 1;
constexpr int64_t kLostAfterMs = 15'000;
constexpr int kMostRetries = 3;
constexpr double kRetrySeconds = 2;

QString pathOf(int64_t uin, const QString& extension) {
  return platform::libraryFolder() + "/Zelvar/Clipboard/mini_" + QString::number(uin) + extension;
}

const QString& thisDevice() {
  return CloudDeviceManager::sharedManager()->deviceID;
}

/// Up to which the texts have been fetched.
int64_t storedVersion() {
  return Defaults::objectForUserKey(kVersionKey).toLongLong();
}

RecvMsgList itemsOfOtherDevices(const ZelvarClipBoardMsgList& messages) {
  RecvMsgList items;
  for (const ZelvarClipBoardMsgPtr& message : messages) {
    if (message->deviceID() == thisDevice()) continue;
    for (const ZelvarClipBoardItemPtr& item : message->items()) {
      items.push_back({.itemType = item->type(),
                       .receiveTime = message->ctime() / 1000,
                       .content = item->content(),
                       .deviceId = message->deviceID(),
                       .msgInfoFrom = message->desc()});
    }
  }
  return items;
}

ZelvarClipBoardMsgPtr messageOf(const QString& text) {
  const auto item = std::make_shared<ZelvarClipBoardItem>();
  item->setType(kTextItem);
  item->setContent(text);
  auto message = std::make_shared<ZelvarClipBoardMsg>();
  message->setItems({item});
  message->setDeviceID(thisDevice());
  message->setDesc("-来自 " + ZVUtil::getDevicePlatform());
  return message;
}

}  // namespace

const std::shared_ptr<ZVClipboard>& ZVClipboard::sharedInstance() {
  return base::shared<ZVClipboard>();
}

bool ZVClipboard::InFlight::tryBegin() {
  const int64_t now = base::clock().monotonicMs();
  if (sentMs_ && now - *sentMs_ < kLostAfterMs) return false;
  sentMs_ = now;
  return true;
}

template <class Step>
auto ZVClipboard::forThisUser(Step step) {
  return platform::answerOn(
      platform::Queue::main(), weak_from_this(), [this, uin = uin_] { return uin == uin_; }, step);
}

template <class Work, class Done>
void ZVClipboard::inStore(Work work, Done done) {
  if (uin_ == 0) return;
  storeQueue_.async([store = RecvMsgHandler(pathOf(uin_, ".db")), work, reply = forThisUser(done)] {
    if constexpr (std::is_void_v<decltype(work(store))>) {
      work(store);
      reply();
    } else {
      reply(work(store));
    }
  });
}

// ---- The session.

void ZVClipboard::willLogin() {
  uin_ = ZVUserManager::sharedInstance()->uin();
  sendData_.emplace(pathOf(uin_, ".bd"));
  hasNewItem_ = Defaults::boolForUserKey(kRedDotKey);
  lastFetch_ = Fetch::unanswered;
  retryCount_ = 0;
  observer_.removeAll();
  observer_.observe(platform::kApplicationDidBecomeActive,
                    [this](const auto&) { checkToLoadClipboard(); });
}

void ZVClipboard::willLogout() {
  uin_ = 0;
  sendData_.reset();
  hasNewItem_ = false;
  download_.end();
  upload_.end();
  calls_.cancelAll();
  observer_.removeAll();
  // A reset of the app deletes the files next.
  storeQueue_.sync([] {});
}

// ---- Receiving.

void ZVClipboard::checkToLoadClipboard() {
  PATCHABLE(ZVClipboard::checkToLoadClipboard);
  if (uin_ == 0 || !download_.tryBegin()) return;
  inStore([](const RecvMsgHandler& store) { return store.version(); },
          [this](std::optional<int64_t> version) {
            requestClipBoardDownload(version.value_or(storedVersion()));
          });
}

void ZVClipboard::requestClipBoardDownload(int64_t localVersion) {
  const auto answered = [this, localVersion](const ZelvarClipBoardMsgList& messages,
                                             int64_t version, const Error& error) {
    // The store's queue takes this answer before the next fetch reads the version.
    download_.end();
    error ? retryDownloadClipBoard() : storeAnswer(messages, localVersion, version);
  };
  base::shared<ZelvarSDK>()->fetchClipBoard(localVersion, forThisUser(answered));
}

void ZVClipboard::storeAnswer(const ZelvarClipBoardMsgList& messages, int64_t askedVersion,
                              int64_t version) {
  const RecvMsgList items = itemsOfOtherDevices(messages);
  const auto add = [=](const RecvMsgHandler& store) {
    return store.addUnReadRecvMsgs(items, askedVersion, version);
  };
  inStore(add, [this, version, hasItems = !items.empty()](Added added) {
    if (added == Added::failed) return retryDownloadClipBoard();
    // An overlapping fetch came first, perhaps with less.
    if (added == Added::stale) return checkToLoadClipboard();
    Defaults::setUserObject(QString::number(version), kVersionKey);
    if (hasItems) setHasNewItem(true);
    setLastFetch(Fetch::succeeded);
  });
}

void ZVClipboard::setLastFetch(Fetch fetch) {
  if (std::exchange(lastFetch_, fetch) == fetch) return;
  platform::NotificationCenter::shared()->postLater(kZVClipboardRefreshItemNotification);
}

void ZVClipboard::retryDownloadClipBoard() {
  setLastFetch(Fetch::failed);
  if (retryCount_ >= kMostRetries || !CloudNetworkUtils::isNetworkEnable()) return;
  ++retryCount_;
  calls_.later("retry", kRetrySeconds, [this] { checkToLoadClipboard(); });
}

void ZVClipboard::setHasNewItem(bool hasNewItem) {
  if (std::exchange(hasNewItem_, hasNewItem) == hasNewItem) return;
  Defaults::setUserBool(hasNewItem, kRedDotKey);
  platform::NotificationCenter::shared()->postLater(kZVClipboardRefreshItemNotification);
}

void ZVClipboard::loadMessages(int limit, std::function<void(const RecvMsgList&)> done) {
  if (!done) return;
  inStore([limit](const RecvMsgHandler& store) { return store.getRecvMsgList(limit); }, done);
}

void ZVClipboard::markAsRead(int64_t id) {
  PATCHABLE(ZVClipboard::markAsRead, id);
  inStore([id](const RecvMsgHandler& store) { store.updateUnreadMsgToReaded(id); }, [] {});
}

void ZVClipboard::deleteMessage(int64_t id, std::function<void()> done) {
  PATCHABLE(ZVClipboard::deleteMessage, id, done);
  if (!done) done = [] {};
  inStore([id](const RecvMsgHandler& store) { store.delateReadedMsg(id); }, done);
}

// ---- Sending.

void ZVClipboard::setUnsentText(const QString& text) {
  PATCHABLE(ZVClipboard::setUnsentText, text);
  if (sendData_) sendData_->setClipText(text);
}

void ZVClipboard::sendText(const QString& text, std::function<void(bool)> done) {
  PATCHABLE(ZVClipboard::sendText, text, done);
  if (!done) done = [](bool) {};
  if (uin_ == 0 || !upload_.tryBegin()) return forThisUser(done)(false);
  const auto sent = [this, text, done](int64_t, const Error& error) {
    upload_.end();
    if (!error) {
      sendData_->setArrived(text);
      if (unsentText() == text) setUnsentText("");
    }
    done(!error);
  };
  base::shared<ZelvarSDK>()->addClipBoard(messageOf(text), forThisUser(sent),
                                          sendData_->requestNameFor(text));
}
