#include "base/PhoneErrors.h"

#include <cerrno>

namespace base {

int phoneErrno(int linuxErrno) {
  switch (linuxErrno) {
    case EAGAIN:
      return 35;
    case EINPROGRESS:
      return 36;
    case EADDRINUSE:
      return 48;
    case EADDRNOTAVAIL:
      return 49;
    case ENETDOWN:
      return 50;
    case ENETUNREACH:
      return 51;
    case ECONNABORTED:
      return 53;
    case ECONNRESET:
      return 54;
    case ENOTCONN:
      return 57;
    case ETIMEDOUT:
      return 60;
    case ECONNREFUSED:
      return 61;
    case EHOSTDOWN:
      return 64;
    case EHOSTUNREACH:
      return 65;
    default:
      return linuxErrno;
  }
}

}  // namespace base
