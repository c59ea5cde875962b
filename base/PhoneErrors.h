#pragma once

namespace base {

/// Network errors as the phone numbers them. These numbers go over the wire and into reports, so
/// code that hands an error on uses them and never Linux's own.
namespace PhoneErrno {
enum : int {
  tryAgain = 35,
  inProgress = 36,
  addressInUse = 48,
  noAddress = 49,
  networkDown = 50,
  noNetwork = 51,
  aborted = 53,
  reset = 54,
  notConnected = 57,
  timedOut = 60,
  refused = 61,
  hostDown = 64,
  noRoute = 65,
};
}  // namespace PhoneErrno

/// The phone's number for a Linux errno. Unknown numbers stay as they are.
int phoneErrno(int linuxErrno);

}  // namespace base
