#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <string_view>

#include "sdk/cloud/net/CloudLists.h"

/// From the most detailed to the gravest.
enum class xpZelvarLogLevel { debug = 0, info = 1, warning = 2, error = 3 };

/// What the cloud SDK needs of the phone: who is signed in, where caches may lie, and a transport
/// to the service. The app registers one at start. Called from any thread.
class xpZelvarSDKContext {
 public:
  struct ScreenSize {
    uint64_t width = 0;
    uint64_t height = 0;
  };
  /// The transport's result, 0 for success, and the response, which is valid during the call only.
  using Completion = std::function<void(int code, std::string_view response)>;

  virtual ~xpZelvarSDKContext() = default;

  virtual std::string getCachePath() const = 0;
  virtual std::string getDocumentPath() const { return {}; }
  virtual std::string getDeviceId() const { return "ZelvarSDK_DeviceId"; }
  virtual std::string getDeviceName() const { return "ZelvarSDK_DeviceName"; }
  virtual std::string getDeviceInfo() const { return "ZelvarSDK_DeviceInfo"; }
  virtual ScreenSize getScreenSize() const { return {}; }
  virtual std::string getWifiBssid() const { return {}; }
  virtual int getNetworkType() const { return 0; }
  virtual int getNetworkStatus() const { return 0; }
  virtual int getPlatform() const { return 0; }

  /// The signed-in user; 0 means nobody.
  virtual uint64_t getUin() const = 0;
  virtual uint64_t getLoginType() const { return 0; }
  virtual std::string getOpenID() const { return {}; }
  virtual std::string getOpenKey() const { return {}; }
  virtual std::string getAccessToken() const { return {}; }
  virtual std::string getRefreshToken() const { return {}; }

  virtual void traceLog(const std::string& line, xpZelvarLogLevel level) = 0;
  /// Lines of a level that nobody wants are not even put together.
  virtual bool wantsLog(xpZelvarLogLevel) const { return true; }

  /// The phone knows these lists otherwise than before, whoever has changed them. Locks are held,
  /// so it only takes note.
  virtual void listsChanged(const CloudLists&) {}

  /// Calls back exactly once, whatever happens to the request.
  virtual void sendRequest(const std::string& command, std::string request,
                           Completion completion) = 0;
};
