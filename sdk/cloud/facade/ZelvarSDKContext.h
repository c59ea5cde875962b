#pragma once

#include <QByteArray>
#include <QSizeF>
#include <QString>
#include <functional>

#include "platform/foundation/Error.h"

/// From the most detailed to the gravest.
enum class ZelvarLogLevel { debug = 0, info = 1, warning = 2, error = 3 };

/// What the cloud SDK asks of the app: who is signed in, on which device, and a way to the service.
/// Every method has a fallback, which also answers while no context is set. Called from any thread,
/// often from several at once.
class ZelvarSDKContext {
 public:
  /// Only the error's code is read.
  using Response = std::function<void(const QByteArray& response, const platform::Error& error)>;

  virtual ~ZelvarSDKContext() = default;

  /// The phone's caches and documents folders.
  virtual QString getCachePath() const;
  virtual QString getDocumentPath() const;

  virtual QString getDeviceId() const { return "ZelvarSDK_DeviceId"; }
  virtual QString getDeviceName() const { return "ZelvarSDK_DeviceName"; }
  virtual QString getDeviceInfo() const { return "ZelvarSDK_DeviceInfo"; }
  virtual QSizeF getScreenSize() const { return {0, 0}; }
  virtual QString getWifiBssid() const { return "ZelvarSDK_WiFi_BSSID"; }
  virtual int getNetworkType() const { return 0; }
  virtual int getNetworkStatus() const { return 0; }
  virtual int getPlatform() const { return 0; }

  /// The signed-in user; with 0 every request fails.
  virtual int64_t getUin() const { return 0; }
  virtual int64_t getLoginType() const { return 1; }
  virtual QString getOpenID() const { return {}; }
  virtual QString getOpenKey() const { return {}; }
  virtual QString getAccessToken() const { return {}; }
  virtual QString getRefreshToken() const { return {}; }

  /// Writes to the program's log.
  virtual void traceLog(const QString& line, ZelvarLogLevel level);

  /// Must respond exactly once, and to all requests on one serial queue. Time-outs and retries are
  /// the context's business. The fallback fails at once, as if nobody were signed in.
  virtual void sendRequest(const QByteArray& request, const QString& cmd, Response response);
};
