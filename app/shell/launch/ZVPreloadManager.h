#pragma once

#include "app/services/account/ZVServiceManager.h"
#include "platform/foundation/Error.h"
#include "sdk/cloud/model/ModelTypes.h"

/// Fetches at sign-in what the first screens show: the feed, the root folder, all photos and the
/// notes. Tells the overlay when the first three have answered. On the main thread.
class ZVPreloadManager final : public ZVServiceProtocol,
                               public std::enable_shared_from_this<ZVPreloadManager> {
 public:
  static const std::shared_ptr<ZVPreloadManager>& sharedInstance();

  void willLogin() override;
  /// Also resets the cloud SDK.
  void willLogout() override;

  /// The feed that came before the main screen appeared, for the Recent page. Given once.
  ZelvarFeedList takeFeedPreloadDatas() { return std::exchange(feedPreloadDatas_, {}); }

 private:
  enum Fetch : uint8_t { kFeed = 1, kRoot = 2, kPhotos = 4, kAll = 7 };

  /// A callable for any thread that runs the handler on main, unless this sign-in is over by then.
  template <class Handler>
  auto ofThisLogin(Handler handler);

  void fetchFeed();
  void fetchRoot(const QByteArray& root);
  void fetchPhotos(const QByteArray& root);
  void markDone(Fetch fetch);

  uint64_t login_ = 0;
  uint8_t finishFlag_ = 0;
  ZelvarFeedList feedPreloadDatas_;
};
