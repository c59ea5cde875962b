#include "base/PhoneErrors.h"

#include <cerrno>

namespace base {

int phoneErrno(int linuxErrno) {
  switch (linuxErrno) {
    case EAGAIN:
      return PhoneErrno::tryAgain;
    case EINPROGRESS:
      return PhoneErrno::inProgress;
    case EADDRINUSE:
      return PhoneErrno::addressInUse;
    case EADDRNOTAVAIL:
      return PhoneErrno::noAddress;
    case ENETDOWN:
      return PhoneErrno::networkDown;
    case ENETUNREACH:
      return PhoneErrno::noNetwork;
    case ECONNABORTED:
      return PhoneErrno::aborted;
    case ECONNRESET:
      return PhoneErrno::reset;
    case ENOTCONN:
      return PhoneErrno::notConnected;
    case ETIMEDOUT:
      return PhoneErrno::timedOut;
    case ECONNREFUSED:
      return PhoneErrno::refused;
    case EHOSTDOWN:
      return PhoneErrno::hostDown;
    case EHOSTUNREACH:
      return PhoneErrno::noRoute;
    default:
      return linuxErrno;
  }
}

}  // namespace base
