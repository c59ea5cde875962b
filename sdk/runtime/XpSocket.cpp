#include "sdk/runtime/XpSocket.h"

#include "base/PhoneErrors.h"
#include "sdk/runtime/XpLog.h"
#include "sdk/runtime/net/Network.h"

using runtime::Network;

namespace {

constexpr int kNotASocket = 9;

}  // namespace

bool XPTransfer::wouldBlock() const {
  return error == base::PhoneErrno::tryAgain;
}

int64_t xpsocket_create(XPTransport transport, bool reuse) {
  const bool onlyIPv6 = xpnet_getipstack() == XPIpStack::ipv6;
  xpsyslog(XPLogLevel::notice, "xpnet", __LINE__, "xpsocket_create istcp:%d isipv6:%d",
           transport == XPTransport::tcp, onlyIPv6);
  return xpsocket_create6(transport, reuse, onlyIPv6 ? kPhoneIPv6 : kPhoneIPv4);
}

int64_t xpsocket_create6(XPTransport transport, bool reuse, int family) {
  return Network::current().create(transport, reuse, family == kPhoneIPv4 ? AF_INET : AF_INET6);
}

bool xpsocket_close(int64_t descriptor) {
  return xpsocket_isvalid(descriptor) && Network::current().close(descriptor);
}

int xpsocket_connect(int64_t descriptor, const std::string& host, uint16_t port) {
  if (!xpsocket_isvalid(descriptor)) return kNotASocket;
  const int family = xpsocket_getsockname6(descriptor).family();
  const XPAddress address = xpnet_gethostbyname6(host, family);
  if (address.empty()) {
    xpsyslog(XPLogLevel::error, "xpnet", __LINE__, "xpsocket_connect dns[%s] fail", host.c_str());
    return base::PhoneErrno::noRoute;
  }
  const std::string text = xpnet_iptostr6(address);
  if (text != host) {
    xpsyslog(XPLogLevel::notice, "xpnet", __LINE__, "xpsocket_connect dns[%s->%s] ", host.c_str(),
             text.c_str());
  }
  return xpsocket_connect(descriptor, address.withPort(port));
}

int xpsocket_connect(int64_t descriptor, const XPAddress& address) {
  return xpsocket_isvalid(descriptor) ? Network::current().connect(descriptor, address)
                                      : kNotASocket;
}

bool xpsocket_bind(int64_t descriptor, const std::string& address, uint16_t port) {
  if (!xpsocket_isvalid(descriptor)) return false;
  const int family = address.find(':') == std::string::npos ? kPhoneIPv4 : kPhoneIPv6;
  const auto parsed = xpnet_strtoip6(family, address);
  return parsed && Network::current().bind(descriptor, parsed->withPort(port));
}

int xpsocket_takeerror(int64_t descriptor) {
  return xpsocket_isvalid(descriptor) ? Network::current().takeError(descriptor) : kNotASocket;
}

XPTransfer xpsocket_send(int64_t descriptor, std::string_view bytes) {
  if (!xpsocket_isvalid(descriptor)) return {0, kNotASocket};
  return bytes.empty() ? XPTransfer() : Network::current().send(descriptor, bytes);
}

XPTransfer xpsocket_recv(int64_t descriptor, char* buffer, size_t size) {
  if (!xpsocket_isvalid(descriptor)) return {0, kNotASocket};
  return size == 0 ? XPTransfer() : Network::current().receive(descriptor, buffer, size);
}

XPTransfer xpsocket_peek(int64_t descriptor, char* buffer, size_t size) {
  return xpsocket_isvalid(descriptor) ? Network::current().peek(descriptor, buffer, size)
                                      : XPTransfer{0, kNotASocket};
}

size_t xpsocket_getunreaddatalen(int64_t descriptor) {
  return xpsocket_isvalid(descriptor) ? Network::current().unread(descriptor) : 0;
}

bool xpsocket_setsendbufsize(int64_t descriptor, int size) {
  return Network::current().setOption(descriptor, Network::Option::sendBuffer, size);
}
bool xpsocket_setrecvbufsize(int64_t descriptor, int size) {
  return Network::current().setOption(descriptor, Network::Option::receiveBuffer, size);
}
int xpsocket_getsendbufsize(int64_t descriptor) {
  return Network::current().option(descriptor, Network::Option::sendBuffer);
}
int xpsocket_getrecvbufsize(int64_t descriptor) {
  return Network::current().option(descriptor, Network::Option::receiveBuffer);
}
bool xpsocket_setnodelay(int64_t descriptor, bool on) {
  return Network::current().setOption(descriptor, Network::Option::noDelay, on);
}

bool xpsocket_setmaxseg(int64_t descriptor, int size) {
  return Network::current().setOption(descriptor, Network::Option::maxSegment, size);
}
bool xpsocket_setacktimeout(int64_t descriptor, int milliseconds) {
  return Network::current().setOption(descriptor, Network::Option::acknowledgeTimeout,
                                      milliseconds);
}

XPAddress xpsocket_getpeername6(int64_t descriptor) {
  return xpsocket_isvalid(descriptor) ? Network::current().peerName(descriptor) : XPAddress();
}
XPAddress xpsocket_getsockname6(int64_t descriptor) {
  return xpsocket_isvalid(descriptor) ? Network::current().socketName(descriptor) : XPAddress();
}
