#pragma once

#include <QHash>
#include <functional>
#include <vector>

#include "app/services/account/ZVServiceManager.h"
#include "platform/foundation/Error.h"
#include "platform/ui/Object.h"
#include "sdk/cloud/model/ModelTypes.h"

inline const QString kShareDirTopThumbReadDate = QStringLiteral("__kShareDirTopThumbReadDate__");

/// The user's shared folders and which of them are unread. Posts
/// kZVShareDocGroupsRefreshNotification when the marks change. Main thread.
class ZVShareDocGroupsManager final : public ui::Object, public ZVServiceProtocol {
 public:
  using ListCompletion =
      std::function<void(const ZelvarDirList& dirs, bool final, const platform::Error& error)>;
  using RedDotCompletion =
      std::function<void(const ZelvarDirList& dirs, const platform::Error& error)>;

  static const std::shared_ptr<ZVShareDocGroupsManager>& sharedInstance();
  ZVShareDocGroupsManager();

  void willLogin() override;
  void willLogout() override;

  /// Delivers the cached list, then the final one from the server, the latest operation first.
  /// Callers that ask before the first delivery share one query.
  void fetchShareAlbumList(ListCompletion completion = {});
  /// The last list delivered.
  const ZelvarDirList& dirList() const { return dirList_; }
  /// The notification's object is the server's ZelvarDirList.
  void refreshShareAlbumRedhot(RedDotCompletion completion = {});

  bool needShowRedPoint(const ZelvarDir& dir) const;
  /// The user opened the folder. Takes effect in a later pass of the main queue.
  void hasReadShareDocDir(const ZelvarDirPtr& dir);

  /// Whether an unread folder had an operation since the user last looked at the entry of the
  /// shared folders.
  bool showAtTopThumb() const;
  void hasReadTopThumb();

 private:
  /// The call on the main queue, dropped when the user has signed out meanwhile.
  template <class Call>
  auto inThisSession(Call call);
  void deliverList(const ZelvarDirList& dirs, bool final, const platform::Error& error);
  void markUnread(const ZelvarDirList& dirs);
  void loadUnread();
  void storeUnread() const;

  bool requesting_ = false;
  bool notFirstFetchShareList_ = false;
  ZelvarDirList dirList_;
  QHash<QByteArray, ZelvarDirPtr> unreadRedGroupDict_;
  std::vector<ListCompletion> completeBlockArray_;
  uint64_t session_ = 0;
};
