#pragma once

#include <QByteArray>
#include <QStringList>
#include <QVariantMap>
#include <functional>
#include <memory>

#include "platform/foundation/Error.h"
#include "platform/foundation/records/Settable.h"
#include "sdk/link/core/QelLoginTypes.h"
#include "sdk/link/core/QelReports.h"
#include "sdk/link/facade/QelDelegates.h"
#include "sdk/link/facade/transport/NewQelBizData.h"

class QelBaseLoginManager;
class QelNotificationObserver;
class QelOCDataSource;
class QelUniversalSDK;
class QelWifiAuthCallback;

namespace platform {
struct HttpRequest;
struct HttpResponse;
}  // namespace platform

/// The link's notifications, posted on main.
/// The object is a QVariant: 0 when the log has arrived.
inline const QString kQelLoguploadResultNotify = QStringLiteral("kQelLoguploadResultNotify");
/// The Wi-Fi shows a page of its own until somebody signs in there.
inline const QString kQelNeedWifiAuth = QStringLiteral("QelNeedWifiAuth");

/// What the application says of itself.
struct QelAppInfo {
  /// The product's number at the service.
  int64_t appId = 0;
  QString appName;
  QString appVersion;
  /// The client identification string.
  QString puv;
  QString releaseVersion;
  QString deviceInfo;
  QString channel;
  /// Anything but 0 connects at once.
  int64_t appType = 3;
};

struct QelBasicIPInfo {
  QString ip;
  uint16_t port = 0;
};

/// The long connection in the phone's own types: owns the core, its data source and the login
/// manager of the current login type. Until setAppInfo() every operation does nothing and answers
/// 0, false or none. Any thread. Completions come on the queue that made the call, never inline.
class QelSDK {
 public:
  QelSDK();
  virtual ~QelSDK();

  // ---- Set-up and state.

  /// Starts the link to the cloud of platform::deployment(). A second call starts a new one.
  virtual void setAppInfo(const QelAppInfo& info);
  bool isSetUp() const { return parts_.get().dataSource != nullptr; }
  void setDeviceInfo(const QString& deviceInfo);
  /// 0 no connection, 1 connecting or waiting for the login's key, 2 ready.
  int status() const;
  bool connectionAvailable() const { return status() == 2; }
  /// Called on the link's task. Set it after setAppInfo().
  void setStatusCallback(std::function<void(int status)> callback);
  /// 0 foreground, 1 background.
  void setApplicationState(int32_t state);

  void startQelConnection();
  /// Closes all connections, and connects again when told to.
  void reset(bool reconnect);
  /// The application moves data by other ways between these two.
  void startTransferData();
  void stopTransferData();
  /// Posts kQelNeedWifiAuth when it finds a portal.
  void startWifiAuth();

  /// Cancels all requests when the type changes. Waits for the link's task: hold no lock.
  void setLoginType(QelLoginType type);
  QelLoginType loginType() const { return parts_.get().loginType; }
  /// None for a type that has no manager.
  std::shared_ptr<QelBaseLoginManager> loginManager() const { return parts_.get().loginManager; }

  // ---- Requests. All answer the request's number, or the negative code of a refusal.

  int32_t sendBizData(const NewQelBizSendData& request);

  struct TransferResult {
    QString command;
    /// Null after a failure.
    QByteArray data;
    /// What the business behind the server refuses; its answer may come all the same.
    platform::Error businessError;
    platform::Error error;
    platform::Error subError;
  };
  /// A time-out below 1000 counts in seconds, any other in milliseconds.
  int64_t sendRequest(const QByteArray& body, const QString& command, uint32_t timeout,
                      std::function<void(const TransferResult&)> completion);

  /// Carries a web request as the body of a business request. No response after a failure.
  using HttpCompletion =
      std::function<void(const QString& command, const platform::HttpResponse* response,
                         const platform::Error& error, const platform::Error& subError)>;
  int64_t sendHTTPRequest(const platform::HttpRequest& request, const QString& command,
                          uint32_t timeout, HttpCompletion completion);

  /// Nobody hears of a cancelled request any more.
  void cancelRequest(int64_t seqno);
  void cancelAllRequest();

  // ---- The server's configuration. There is one delegate at a time.

  void regQelConfigDelegate(std::shared_ptr<QelConfigDelegate> delegate);
  /// The same, and asks the server now.
  void getConfig(std::shared_ptr<QelConfigDelegate> delegate);
  void setConfigCookie(const QString& cookie);
  /// Patterns of the web addresses that travel over the link, and of those that never do.
  QStringList urlWhiteList() const;
  QStringList urlBlackList() const;
  /// The link has kept failing: send web requests directly.
  bool needDisableQel() const;

  // ---- Pushes.

  using Completion = std::function<void(const platform::Error&)>;

  void registerPushReceiver(std::shared_ptr<QelPushDelegate> receiver, bool remove);
  /// Called on the link's task.
  void setPushDataReceiveBlock(std::function<void(const QString& tag, const QByteArray&)> block);
  void setDeviceToken(const QString& token, bool enablePush, bool disableDetail, int32_t scene,
                      const QString& pushTemplate,
                      std::shared_ptr<QelDeviceTokenDelegate> delegate);
  void registerRemoteNotification(const QString& token, Completion completion);
  void cancelDeviceTokenReq();
  void notifyReceiveSilentPush();

  /// With the device-id login: which account's pushes reach this device. With any other the
  /// completion is called at once, with an error.
  void bind(const QString& account, const Completion& completion);
  void unbind(const QString& account, const Completion& completion);
  /// -1 with any other login.
  int64_t wid() const;

  // ---- The network. Carrier types are those of NewQelNetworkHelper.

  int64_t getQelCarrierType() const;
  int64_t getWifiCarrierType() const;
  int64_t getWWANCarrierTypeWithClientInfo() const;
  /// Servers whose traffic costs nothing on that access network.
  void setFreeIPListForApn(int64_t apn, const QList<QelBasicIPInfo>& servers);
  void setHttpProxy(const QString& host, uint16_t port, const QString& user,
                    const QString& password);
  void setHttpOnly(bool httpOnly);
  /// In seconds.
  void ipSpeedTest(int32_t interval, int32_t failInterval);
  QStringList getDetectIPArray() const;
  int32_t getSocketMaxSeg1() const;
  int32_t getSocketMaxSeg2() const;
  int32_t getSocketMaxSeg3() const;

  // ---- For developers.

  /// One server in place of all others; an empty address ends that. On main: says so in an alert.
  void setDebugIP(const QString& ip, uint16_t port);
  void setTestIp(const QString& ip, uint16_t port, bool httpOnly);
  /// Business requests are refused meanwhile.
  void setAutoTestMode(bool enable);
  static void removeConfigFile();
  static void clearAllLoginResource();

  // ---- Statistics. The first form of each takes a sample, the second keeps every record.

  void reportData(const QelReport& report);
  void reportDataAll(const QelReport& report);
  void reportH5Data(const QString& page, int32_t ret, int64_t uin, int32_t tmcost,
                    const QString& detail);
  void reportH5DataAll(const QString& page, int32_t ret, int64_t uin, int32_t tmcost,
                       const QString& detail);
  /// "appid", "releaseversion", "puv", "device", "deviceinfo", "buildversion", "test".
  void setCommonReportInfo(const QVariantMap& info);
  /// "count", "ratio", "interval", "ratioError".
  QVariantMap accReportParamter() const;

  // ---- The log.

  /// Lines above the level are dropped: 0 errors to 3 details.
  void setLogLevel(int level);
  int logLevel() const;
  /// Called on the thread that logs; must not log.
  void setLogCallback(std::function<void(const QString& line, int level)> callback);
  void flushLog();
  void clearCurLog();
  /// Today's log, and that of each day kept, joined into one file. They block: not on main.
  QString showLogFile() const;
  QStringList showAllLogFileName() const;
  QString showLogCachePath() const;
  QString keyLog() const;
  /// Both end in kQelLoguploadResultNotify. Times are seconds since 1970.
  void reportDebugLog(const QString& title, const QString& content, double begin, double end);
  void uploadFilePath(const QString& path);

 private:
  struct Parts {
    /// Never null; does nothing until it has a data source.
    std::shared_ptr<QelUniversalSDK> core;
    std::shared_ptr<QelOCDataSource> dataSource;
    std::shared_ptr<QelNotificationObserver> notificationObserver;
    std::shared_ptr<QelBaseLoginManager> loginManager;
    QelLoginType loginType = QelLoginType::Nonlogin;
    int32_t appID = 0;
  };

  std::shared_ptr<QelUniversalSDK> core() const { return parts_.get().core; }
  void switchLoginManager(QelLoginType type);

  platform::Settable<Parts> parts_;
  const std::shared_ptr<QelWifiAuthCallback> wifiAuthCallback_;
};
