#pragma once

#include <cstdint>
#include <string>

#include "service/common/FaultQueue.h"

namespace service {

/// One way in which the HTTP endpoint misbehaves.
struct ContentFault {
  enum class Kind {
    late,         // answers after `value` milliseconds
    dropBefore,   // breaks the connection off, nothing was done
    dropAfter,    // did it, but the response is lost
    status,       // answers with this HTTP status and a page of text
    retcode,      // refuses with this code
    badChannel,   // names a channel 0
    badOffset,    // names this offset
    fractions,    // writes whole numbers as 1.0
    errorHeader,  // a download's "X-ErrNo" with this value
    cutOff,       // ends a download's body after this many bytes
    slow,         // pauses so many milliseconds between pieces of a download
    wrongRange,   // a partial response that starts this many bytes too late
    ignoreRange,  // sends the whole file although a part was asked for
  };
  Kind kind = Kind::late;
  int64_t value = 0;
  int times = 1;
  /// Only requests whose target contains this text.
  std::string target;
};

using ContentFaults = FaultQueue<ContentFault>;

}  // namespace service
