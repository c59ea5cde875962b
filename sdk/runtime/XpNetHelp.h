#pragma once

#include <memory>
#include <string>

#include "sdk/runtime/CXPCombineTCPSocket.h"
#include "sdk/runtime/CXPITCPCnnSocket.h"
#include "sdk/runtime/CXPTaskIO.h"

class CXPIReverseTcpSocketCreater;

/// The proxy of the whole program and the makers of sockets.

enum class XPProxyType { none = 0, http = 1, socks5 = 2 };

struct XPProxy {
  XPProxyType type = XPProxyType::none;
  std::string host;
  uint16_t port = 0;
  std::string user;
  std::string password;
};

/// Any thread; later connections use it. A new host comes with its own credentials, or none. Empty
/// texts with XPProxyType::none only switch the proxy off.
void XPSetGlobalProxyInfo(XPProxyType type, const std::string& host, uint16_t port,
                          const std::string& user, const std::string& password);
XPProxy XPGetGlobalProxyInfo();

/// Sockets belong to the I/O task whose call makes them.
std::unique_ptr<CXPCombineTCPSocket> XPCreateCombineTCPSocket();
/// Connects through the program's proxy, if one is set; null when that is incomplete.
std::unique_ptr<CXPITCPCnnSocket> XPCreateCnnTCPSocket();
std::unique_ptr<CXPITCPCnnSocket> XPCreateNoneProxyCnnTCPSocket();
std::unique_ptr<CXPITCPCnnSocket> XPCreateProxyCnnTCPSocket(const XPProxy& proxy);
/// Its connection comes from the creator.
std::unique_ptr<CXPITCPCnnSocket> XPCreateReverseCnnTCPSocket(
    std::shared_ptr<CXPIReverseTcpSocketCreater> creator, CScopePtr<CXPTaskIO> task);
