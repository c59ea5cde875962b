#pragma once

#include "sdk/openplatform/common/URLTools.h"
#include "sdk/openplatform/http/APIResponse.h"
#include "sdk/openplatform/messages/MarvaneApiInterface.h"

namespace ui {
class ViewController;
}

class MarvaneLoginDelegate {
 public:
  virtual ~MarvaneLoginDelegate() = default;
  /// One of these three ends each authorisation.
  virtual void marvaneDidLogin() {}
  virtual void marvaneDidNotLogin(bool /*cancelled*/) {}
  virtual void marvaneDidNotNetWork() {}
  /// The permissions that are really asked for.
  virtual QStringList getAuthorizedPermissions(const QStringList& permissions,
                                               const openplatform::Fields& /*extraParams*/) {
    return permissions;
  }
};

/// Hears all that happens to a MarvaneOAuth. Main thread.
class MarvaneSessionDelegate : public MarvaneLoginDelegate, public MarvaneApiInterfaceDelegate {
 public:
  enum class UpdateFailure { notAuthorized = 1, cancelled = 2, network = 3 };
  using Response = const APIResponse&;
  using Answer = void (MarvaneSessionDelegate::*)(Response);

  virtual void marvaneDidLogout() {}
  /// A call lacks these permissions. False holds its answer back, so that the delegate can ask
  /// for them.
  virtual bool marvaneNeedPerformIncrAuth(const QStringList& /*permissions*/) { return true; }
  /// The ends of an incremental authorisation or a reauthorisation.
  virtual void marvaneDidUpdate() {}
  virtual void marvaneFailedUpdate(UpdateFailure) {}
  virtual void didSendBodyData(int64_t /*sent*/, int64_t /*total*/, const QVariant& /*userData*/) {}
  /// The app is to close a page of the SDK that it shows itself.
  virtual void doCloseViewController(ui::ViewController&) {}

  /// Gets the answers of commands, and each of those below that is not overridden.
  virtual void responseDidReceived(Response, const QString& /*message*/) {}
  // clang-format off
  virtual void getUserInfoResponse(Response r) { responseDidReceived(r, "GetUserInfo"); }
  virtual void getListAlbumResponse(Response r) { responseDidReceived(r, "GetListAlbum"); }
  virtual void getListPhotoResponse(Response r) { responseDidReceived(r, "GetListPhoto"); }
  virtual void checkPageFansResponse(Response r) { responseDidReceived(r, "CheckPageFans"); }
  virtual void addShareResponse(Response r) { responseDidReceived(r, "AddShare"); }
  virtual void addAlbumResponse(Response r) { responseDidReceived(r, "AddAlbum"); }
  virtual void uploadPicResponse(Response r) { responseDidReceived(r, "UploadPic"); }
  virtual void addOneBlogResponse(Response r) { responseDidReceived(r, "AddOneBlog"); }
  virtual void addTopicResponse(Response r) { responseDidReceived(r, "AddTopic"); }
  virtual void setUserHeadpicResponse(Response r) { responseDidReceived(r, "SetUserHeadpic"); }
  virtual void getVipInfoResponse(Response r) { responseDidReceived(r, "GetVipInfo"); }
  virtual void getVipRichInfoResponse(Response r) { responseDidReceived(r, "GetVipRichInfo"); }
  virtual void matchNickTipsResponse(Response r) { responseDidReceived(r, "MatchNickTips"); }
  virtual void getIntimateFriendsResponse(Response r) { responseDidReceived(r, "GetIntimateFriends"); }
  virtual void sendStoryResponse(Response r) { responseDidReceived(r, "SendStory"); }
  // clang-format on

  /// Calls the method above that the command names. The name comes from outside.
  void deliver(const QString& command, Response response);
};
