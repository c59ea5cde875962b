#pragma once

#include "sdk/openplatform/messages/MarvaneApiReq.h"

class MarvaneApiInterfaceDelegate {
 public:
  virtual ~MarvaneApiInterfaceDelegate() = default;
  /// False refuses the request: the SDK then answers it with -1.
  virtual bool onMarvaneReq(const MarvaneApiReqPtr&) { return true; }
};

/// The older app-to-app protocol: another app asks this one for content, with an archive on the
/// general pasteboard and a link that names it. Main thread.
class MarvaneApiInterface {
 public:
  enum class Result { sent, notInstalled, notSupported, invalid, notOpened };

  static bool isMarvaneAppInstall(MarvanePlatform app);
  static bool isMarvaneAppSupportMarvaneApi(MarvanePlatform app);
  static bool openThirdApp(const QString& appId);

  static bool canOpenURL(const platform::Url& url);
  /// False unless the link brings a request. Its archive can be read once.
  static bool handleOpenURL(const platform::Url& url, MarvaneApiInterfaceDelegate* delegate);
  /// Only the social space takes responses.
  static Result sendRespMessageToMarvaneApp(const MarvaneApiResp& response);

  /// The pasteboard form of a request or response. Reading gives null for anything else.
  static QByteArray dataWithMarvaneReqMessage(const platform::RecordPtr& message);
  static platform::RecordPtr messageWithData(const QByteArray& data);
};
