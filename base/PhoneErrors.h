#pragma once

namespace base {

/// The phone's number for a Linux errno. These numbers go over the wire and into reports, so code
/// that hands an error on uses them and never Linux's own. Unknown numbers stay as they are.
int phoneErrno(int linuxErrno);

}  // namespace base
