#include "sdk/runtime/XpNetHelp.h"

#include <mutex>

#include "base/Process.h"
#include "sdk/runtime/connect/CXPHttpProxyTCPCnnSocket.h"
#include "sdk/runtime/connect/CXPReverseTCPCnnSocket.h"
#include "sdk/runtime/connect/CXPSocks5ProxyTCPCnnSocket.h"
#include "sdk/runtime/connect/CXPTCPCnnSocket.h"

namespace {

struct GlobalProxy {
  std::mutex mutex;
  XPProxy proxy;
};

}  // namespace

void XPSetGlobalProxyInfo(XPProxyType type, const std::string& host, uint16_t port,
                          const std::string& user, const std::string& password) {
  GlobalProxy& global = *base::shared<GlobalProxy>();
  std::lock_guard lock(global.mutex);
  global.proxy.type = type;
  global.proxy.port = port;
  // A new proxy must never be sent the credentials of the one before.
  if (!host.empty()) {
    global.proxy.host = host;
    global.proxy.user = user;
    global.proxy.password = password;
  }
}

XPProxy XPGetGlobalProxyInfo() {
  GlobalProxy& global = *base::shared<GlobalProxy>();
  std::lock_guard lock(global.mutex);
  return global.proxy;
}

std::unique_ptr<CXPCombineTCPSocket> XPCreateCombineTCPSocket() {
  return std::make_unique<CXPCombineTCPSocket>();
}

std::unique_ptr<CXPITCPCnnSocket> XPCreateCnnTCPSocket() {
  return XPCreateProxyCnnTCPSocket(XPGetGlobalProxyInfo());
}

std::unique_ptr<CXPITCPCnnSocket> XPCreateNoneProxyCnnTCPSocket() {
  return std::make_unique<CXPTCPCnnSocket>();
}

std::unique_ptr<CXPITCPCnnSocket> XPCreateProxyCnnTCPSocket(const XPProxy& proxy) {
  if (proxy.type == XPProxyType::none) return XPCreateNoneProxyCnnTCPSocket();
  if (proxy.host.empty() || proxy.port == 0) return nullptr;
  if (proxy.type == XPProxyType::http) return std::make_unique<CXPHttpProxyTCPCnnSocket>(proxy);
  return std::make_unique<CXPSocks5ProxyTCPCnnSocket>(proxy);
}

std::unique_ptr<CXPITCPCnnSocket> XPCreateReverseCnnTCPSocket(
    std::shared_ptr<CXPIReverseTcpSocketCreater> creator, CScopePtr<CXPTaskIO> task) {
  return std::make_unique<CXPReverseTCPCnnSocket>(std::move(creator), std::move(task));
}
