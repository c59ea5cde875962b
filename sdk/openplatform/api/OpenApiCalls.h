#pragma once

#include "sdk/openplatform/api/MWAPIRequest.h"
#include "sdk/openplatform/auth/MarvaneSession.h"
#include "sdk/openplatform/http/APIBase.h"

/// The calls of the open platform's API on the user's behalf. Each gives false, and sends nothing,
/// without a valid session; else the session's delegate gets one answer. Parameters are as those
/// of APIBase. Calls end with this object. Main thread. The app does not use it yet.
class OpenApiCalls : public ui::Object {
 public:
  using Params = const QVariantMap&;

  explicit OpenApiCalls(std::shared_ptr<MarvaneSession> session) : session_(std::move(session)) {}

  MarvaneSession& session() const { return *session_; }

  bool getUserInfo();
  bool getVipInfo();
  bool getVipRichInfo();
  bool getListAlbum();
  /// "albumid"
  bool getListPhotoWithParams(Params params);
  /// "albumname", "albumdesc", "priv", "question", "answer"
  bool addAlbumWithParams(Params params);
  /// "picture", "title", "photodesc", "albumid", "mobile", "x", "y", "needfeed", "successnum",
  /// "picnum"
  bool uploadPicWithParams(Params params);
  /// "title", "url", "comment", "summary", "images", "type", "playurl", "site", "fromurl", "nswb"
  bool addShareWithParams(Params params);
  /// "title", "content"
  bool addOneBlogWithParams(Params params);
  /// "con", "richtype", "richval", "lbs_nm", "lbs_x", "lbs_y", "third_source"
  bool addTopicWithParams(Params params);
  /// "page_id"
  bool checkPageFansWithParams(Params params);
  /// "match", "reqnum"
  bool matchNickTips(Params params);
  /// "reqnum"
  bool getIntimateFriends(Params params);

  /// Sets the session's nick, without a word to the delegate.
  bool fetchNick(std::function<void()> fetched);
  /// `answered` comes before the delegate.
  bool uploadHeadPicture(const QByteArray& file, const QString& fileName,
                         APIBase::Completion answered);

  /// False also when the request was sent before, or its address is not safe for a token.
  bool sendAPIRequest(const std::shared_ptr<MWAPIRequest>& request,
                      ui::Weak<MWAPIRequestDelegate> callback);

  /// The oldest call with this user data; false when there is none.
  bool cancel(const QVariant& userData);
  void cancelAllAPIRequest() { apiRequests_.clear(); }

 private:
  struct Api {
    const char* path;
    MarvaneSessionDelegate::Answer answer = nullptr;
    int traits = 0;
  };

  bool call(const Api& api, Params params = {}, APIBase::Completion first = {});
  APIBase::Credentials tokenCredentials() const;
  int start(APIBase::Call call, APIBase::Completion completion);
  bool isHeldBack(const APIResponse& response, const QString& url) const;
  void takeNick(const APIResponse& response);

  const std::shared_ptr<MarvaneSession> session_;
  QMap<int, std::shared_ptr<APIBase>> apiRequests_;
};
