#pragma once

#include <QMap>

#include "platform/ui/Object.h"
#include "sdk/openplatform/objects/KXApiObject.h"
#include "sdk/openplatform/objects/KXApiSendResult.h"

struct SendMessageToKXReq {
  KXApiObjectPtr message;
};

/// The messenger asks the app for content.
struct GetMessageFromKXReq {};
struct GetMessageFromKXResp {
  KXApiObjectPtr message;
};

/// The messenger asks the app to show content; null when that cannot be read.
struct ShowMessageFromKXReq {
  KXApiObjectPtr message;
};
struct ShowMessageFromKXResp {
  QString result;
  QString errorDescription;
};

/// `result` is "0" when the share was sent and "-4" when the user gave up.
struct SendMessageToKXResp {
  QString result;
  QString errorDescription;
  QString extendInfo;
};

/// Any app can send what arrives here: it is untrusted.
class KXApiInterfaceDelegate {
 public:
  virtual ~KXApiInterfaceDelegate() = default;
  virtual void onReq(const GetMessageFromKXReq&) {}
  virtual void onReq(const ShowMessageFromKXReq&) {}
  virtual void onResp(const SendMessageToKXResp&) {}
  virtual void isOnlineResponse(const QMap<QString, bool>& /*byUin*/) {}
};

/// Sharing into the KX messenger and its social space Tovra. Make a MarvaneOAuth first: that
/// registers the app. Main thread.
class KXApiInterface {
 public:
  static bool isKXInstalled();
  static bool isKXSupportApi();
  static QString getKXInstallUrl();
  static bool openKX();

  static KXApiSendResult sendReq(const SendMessageToKXReq& request);
  static KXApiSendResult SendReqToTovra(const SendMessageToKXReq& request);
  static KXApiSendResult SendReqToKXGroupTribe(const SendMessageToKXReq& request);
  static KXApiSendResult sendResp(const GetMessageFromKXResp& response);
  static KXApiSendResult sendResp(const ShowMessageFromKXResp& response);

  /// Tells the delegate before it returns. False for a link that is none of the messenger's.
  static bool handleOpenURL(const platform::Url& url, KXApiInterfaceDelegate& delegate);
  /// The delegate hears nothing when the service cannot be reached.
  static void getKXUinOnlineStatues(const QStringList& uins,
                                    ui::Weak<KXApiInterfaceDelegate> delegate);
};
