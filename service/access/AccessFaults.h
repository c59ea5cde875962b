#pragma once

#include <cstdint>
#include <mutex>
#include <optional>
#include <string>
#include <vector>

#include "service/common/FaultQueue.h"

namespace service {

/// One way in which the access server misbehaves.
struct AccessFault {
  enum class Kind {
    late,          // answers after `value` milliseconds
    never,         // did it, but does not answer
    code,          // refuses with this code of the server, nothing was done
    businessCode,  // refuses with this code of the business behind it and `body`, nothing was done
    empty,         // answers without business data
    replaced,      // answers with `body` as its business data
    damaged,       // turns a byte of the response
    cutOff,        // sends the first `value` bytes of the response and ends the connection
    twice,         // answers twice
    close,         // ends the connection, nothing was done
    closeAfter,    // did it, but ends the connection instead of answering
    overload,      // answers, and says that there is too much to do
    redirect,      // a handshake that sends the client to `address`
  };
  Kind kind = Kind::late;
  int64_t value = 0;
  int times = 1;
  /// Only commands that contain this text; all when empty.
  std::string command;
  /// "127.0.0.2:8080"
  std::string address;
  std::string body;
};

/// A request as it came in.
struct SeenRequest {
  std::string command;
  uint64_t user = 0;
  std::string body;
};

/// The faults still to come, in order, and the requests that came. Any thread.
class AccessFaults {
 public:
  void add(AccessFault fault) { faults_.add(std::move(fault)); }
  void clear();
  /// Notes the request; gives the fault that is due for it.
  std::optional<AccessFault> take(SeenRequest request);

  /// How many requests contained the text in their command.
  size_t count(const std::string& command) const;
  /// The last ones, the oldest first; of a large body only the first 16 KB.
  std::vector<SeenRequest> requests() const;

 private:
  mutable std::mutex mutex_;
  FaultQueue<AccessFault> faults_;
  std::vector<SeenRequest> requests_;
};

}  // namespace service
