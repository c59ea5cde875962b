#pragma once

#include <atomic>
#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "base/Deployment.h"
#include "sdk/link/config/AppInfo.h"
#include "sdk/link/config/IpInfo.h"
#include "sdk/link/core/Alarm.h"
#include "sdk/link/core/NotificationCenter.h"
#include "sdk/link/core/QelDataSource.h"
#include "sdk/link/core/QelReports.h"
#include "sdk/link/request/IdentityRequests.h"
#include "sdk/link/request/PushRequests.h"
#include "sdk/link/request/QelRequestFactory.h"
#include "sdk/link/request/QelTransferRequest.h"
#include "sdk/link/request/TicketRequests.h"
#include "sdk/runtime/XpNetHelp.h"

class ConfigManager;
class QelContext;
class QelGetConfigCallback;
class QelLogger;
class QelLoginManager;
class QelPushListener;
class QelWifiAuthCallback;
struct LogUploadInfo;
struct QelCommonStatisticsReportModel;

enum class QelStatus : int32_t {
  NoSession = 0,
  /// Also while the session stands and the login's key is still missing.
  Connecting = 1,
  Ready = 2,
};

class QelStatusChangeCallback {
 public:
  virtual ~QelStatusChangeCallback() = default;
  virtual void didQelStatusChanged(QelStatus before, QelStatus now) = 0;
};

/// The long connection, as the phone's side of the application drives it: start it once with
/// init(), then connect(). Held by a shared pointer. Any thread; the work is done, and callbacks
/// are called, on the link's own task, in the order of the calls. It may end on any thread too,
/// also inside one of its own callbacks.
class QelUniversalSDK final : public Observer,
                              public std::enable_shared_from_this<QelUniversalSDK> {
 public:
  static constexpr const char* kVersion = "3.0.9";

  QelUniversalSDK();
  ~QelUniversalSDK() override;

  /// Before every other call.
  void init(const AppInfo& appInfo, std::shared_ptr<QelLocalSystem> localSystem,
            const base::Deployment& deployment);
  /// Changes what is not 0 or empty.
  void setAppInfo(const AppInfo& appInfo);
  void setDeviceInfo(const std::string& deviceInfo);

  // ---- The connection.
  void connect();
  /// Somebody uses the phone: while the servers are away, the link tries them less and less often,
  /// but now at once.
  void connectAtOnce();
  /// Closes all sessions, and starts anew when told to.
  void reset(bool reconnect);
  QelStatus getStatus() const { return status_; }
  void setStatusChangeCallback(std::shared_ptr<QelStatusChangeCallback> callback);
  /// The link has kept failing: send requests by another route.
  bool needDisableQel() const;
  /// Facts of the phone that have changed, such as "runmode" and "networkstatus".
  void post(const std::map<std::string, std::string>& facts);
  void notifyRunMode(QELCLOUD_PROTOCAL::QEL_RUNMODE mode);

  // ---- Requests.
  /// A business request; its kind and number are set here. Answers the number, or why it was
  /// refused: then the callback has been told already, on this thread.
  int64_t sendRequest(QelRequestData request);
  int64_t sendB2LoginRequest(std::shared_ptr<QelGetB2Callback> callback);
  /// The callback is dropped without a call.
  void cancelRequest(int64_t seqNo);
  void cancelAllRequest();

  // ---- The login.
  /// Returns when it is done.
  void setLoginType(QelLoginType type);
  QelLoginType getLoginType() const;
  /// For the moment only: it ends with the link.
  std::shared_ptr<QelLoginManager> getLoginManager() const;
  void bind(const std::string& account, std::shared_ptr<QelBindCallback> callback);
  void unbind(const std::string& account, std::shared_ptr<QelUnbindCallback> callback);

  // ---- Pushes.
  /// Does nothing while the last registration is under way.
  void registerRemoteNotification(const QelPushInfo& info,
                                  std::shared_ptr<QelPushCallback> callback);
  void cancelPushReq();
  void setPushCallback(std::shared_ptr<QelPushCallback> callback);
  void addPushListener(std::shared_ptr<QelPushListener> listener);
  void removePushListener(std::shared_ptr<QelPushListener> listener);

  // ---- The server's settings.
  std::weak_ptr<ConfigManager> getConfig() const;
  void setConfigCookie(const std::string& cookie);
  void setGetConfigCallback(std::shared_ptr<QelGetConfigCallback> callback);
  /// Also asks the server for them.
  void getConfigAndSetCallback(std::shared_ptr<QelGetConfigCallback> callback);
  /// "count", "ratio", "interval" and "ratioError" of the statistics; those present stay.
  void accReportParamter(std::map<std::string, int>& settings) const;
  /// Patterns of the web addresses that travel over the link, and of those that never do.
  std::vector<std::string> urlWhiteList() const;
  std::vector<std::string> urlBlackList() const;
  int getSocketMaxSeg1() const;
  int getSocketMaxSeg2() const;
  int getSocketMaxSeg3() const;

  // ---- The route to the server.
  /// One server for tests in place of all others; an empty address ends that.
  void setDevModeIp(const std::string& ip, uint16_t port);
  void setDevModeIp(const std::string& ip, uint16_t port, bool httpOnly);
  void setHttpOnly(bool httpOnly, bool reconnect);
  /// Servers whose traffic costs nothing on that network.
  void setFreeIP(const std::vector<IpInfo>& servers, QelAPNType apn);
  /// An empty host or port 0 ends it.
  void setHttpProxy(const std::string& host, uint16_t port, const std::string& user,
                    const std::string& password);
  /// Sends small test commands again and again. Business requests are refused meanwhile.
  void setAutoTestMode(bool enable);
  /// Measures the servers that are to be tested, unless that was done within the interval (the
  /// other one after a failure); 0 keeps the intervals as they are.
  void ipSpeedTest(base::Millis interval, base::Millis failInterval);
  void getDetectIPArray(std::vector<std::string>& addresses) const;
  std::string getWifiCarrier() const;
  std::string getWWANCarrierByClientInfo() const;
  static QelAPNType code2Apn(int mobileCountryCode, int mobileNetworkCode);
  void setWifiAuthCallback(std::weak_ptr<QelWifiAuthCallback> callback);
  void startWifiAuth();
  /// The application transfers data over other connections.
  void startTransferData();
  void stopTransferData();

  // ---- Reports and logs.
  void setCommonReportInfo(const QelCommonStatisticsReportModel& info);
  void reportData(const QelReport& report);
  void reportAllData(const QelReport& report);
  void reportH5Data(const QelReport& report);
  void reportH5AllData(const QelReport& report);
  std::string keyLog() const;
  /// The log is the whole program's: 0 errors to 4 everything.
  static void setLogLevel(int level);
  static int getLogLevel();
  static void flushlog();
  static void clearCurLog();
  /// Sends the logs of a time, in seconds since 1970, with the user's feedback. 0 stands for the
  /// last day (or only now, when there is a lot) and for now.
  void reportDebugLog(const std::string& title, const std::string& content, int64_t begin,
                      int64_t end);
  void uploadFile(const std::string& path);
  void notifyReceiveSilentPush();

  void notify(const std::string& name, const std::any& payload) override;
  const char* observerName() const override { return "QelUniversalSDK"; }

 private:
  void run(std::function<void()> step);
  /// The same, and returns when the step has ended: for reading what belongs to the task.
  void runAndWait(const std::function<void()>& step) const;
  int64_t refuse(const QelRequestData& request, int sdkCode) const;
  void sendOnTask(QelRequestData request);
  void notifyQelStatus(int sessionState);
  void enterForeground();
  void enterBackground();
  /// Looks for better servers and sends reports, when nobody is kept waiting by it.
  void runIdleMaintenance();
  void uploadLog(LogUploadInfo info);
  void updateBinding(QelRequestKind kind, const std::string& stored, const std::string& account,
                     std::shared_ptr<QelRequestCallback> callback);

  /// Takes our last lines, also when the program ends and drops what it shared in any order.
  const std::shared_ptr<QelLogger> logger_;
  /// Null before init().
  std::shared_ptr<QelContext> context_;
  std::atomic<QelStatus> status_ = QelStatus::NoSession;
  std::atomic<bool> inTestMode_ = false;

  // These belong to the task.
  std::shared_ptr<QelStatusChangeCallback> statusCallback_;
  int64_t pushSeqNo_ = -1;
  uint32_t lastBatchId_ = 0;
  XPProxy proxy_;
  std::optional<qel::Alarm> halfHourTimer_;
};

/// How the client names itself to the server: "V1_IPH_CLOUDQEL_3.0.9_1_CLOUD_A".
std::string QEL_SDK_PUV(QelPlatform platform, const std::string& buildType);
