#pragma once

#include <cstdint>
#include <string_view>

#include "sdk/runtime/XpNet.h"

/// Non-blocking sockets by their descriptors; -1 is none. Under a simulation the descriptors belong
/// to its network (see Network.h) and mean nothing to the system's own calls. Errors are the
/// phone's numbers.

enum class XPTransport { tcp, udp };

/// A socket of the family that the default route of this machine speaks.
int64_t xpsocket_create(XPTransport transport, bool reuse = false);
/// The family is kPhoneIPv4 or kPhoneIPv6. -1 on failure.
int64_t xpsocket_create6(XPTransport transport, bool reuse, int family);
inline bool xpsocket_isvalid(int64_t descriptor) {
  return descriptor != -1;
}
bool xpsocket_close(int64_t descriptor);

/// Looks the host up and starts to connect: 0 when connected or on the way, else the error.
int xpsocket_connect(int64_t descriptor, const std::string& host, uint16_t port);
/// The same for an address that is known.
int xpsocket_connect(int64_t descriptor, const XPAddress& address);
bool xpsocket_bind(int64_t descriptor, const std::string& address, uint16_t port);
/// Why the socket failed; 0 when it did not. Asking clears it.
int xpsocket_takeerror(int64_t descriptor);

/// What became of a read or write: a number of bytes, or why there are none.
struct XPTransfer {
  size_t bytes = 0;
  int error = 0;
  /// Nothing can be moved just now; an event will tell.
  bool wouldBlock() const;
};
XPTransfer xpsocket_send(int64_t descriptor, std::string_view bytes);
/// 0 bytes without an error: the peer has ended.
XPTransfer xpsocket_recv(int64_t descriptor, char* buffer, size_t size);
/// The same, but leaves the bytes where they are.
XPTransfer xpsocket_peek(int64_t descriptor, char* buffer, size_t size);
/// Bytes that wait to be read.
size_t xpsocket_getunreaddatalen(int64_t descriptor);

bool xpsocket_setsendbufsize(int64_t descriptor, int size);
bool xpsocket_setrecvbufsize(int64_t descriptor, int size);
/// -1 when unknown.
int xpsocket_getsendbufsize(int64_t descriptor);
int xpsocket_getrecvbufsize(int64_t descriptor);
bool xpsocket_setnodelay(int64_t descriptor, bool on);
/// The largest pieces that TCP sends at once, either way. Only before the socket connects.
bool xpsocket_setmaxseg(int64_t descriptor, int size);
/// The connection breaks off when the peer has not taken what was sent for so many milliseconds.
bool xpsocket_setacktimeout(int64_t descriptor, int milliseconds);

/// Empty when there is none.
XPAddress xpsocket_getpeername6(int64_t descriptor);
XPAddress xpsocket_getsockname6(int64_t descriptor);
