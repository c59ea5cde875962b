#pragma once

#include <curl/curl.h>
#include <sys/socket.h>

#include <cstddef>
#include <cstring>

#include "base/net/SocketFolder.h"

namespace base {

/// Sees each address to which the library is about to connect, also after a redirect, and may
/// change it.
inline curl_socket_t openCurlSocket(void*, curlsocktype, curl_sockaddr* to) {
  if (const auto instead = SocketFolder::insteadOf(to->addr)) {
    to->family = instead->sun_family;
    to->protocol = 0;
    to->addrlen = sizeof *instead;
    // The library has room for any kind of address there.
    std::memcpy(reinterpret_cast<char*>(to) + offsetof(curl_sockaddr, addr), &*instead,
                sizeof *instead);
  }
  return ::socket(to->family, to->socktype | SOCK_CLOEXEC, to->protocol);
}

/// A handle for a request of this program, with what all of them need.
inline CURL* newCurl() {
  CURL* const handle = curl_easy_init();
  curl_easy_setopt(handle, CURLOPT_OPENSOCKETFUNCTION, &openCurlSocket);
  curl_easy_setopt(handle, CURLOPT_PROXY, "");  // the environment's is for other programs
  curl_easy_setopt(handle, CURLOPT_NOSIGNAL, 1L);
  return handle;
}

}  // namespace base
