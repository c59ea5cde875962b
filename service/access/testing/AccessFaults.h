#pragma once

#include <cstdint>
#include <functional>
#include <mutex>
#include <optional>
#include <string>
#include <vector>

#include "service/access/AccessServer.h"
#include "service/common/testing/FaultQueue.h"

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

/// Stands between an access server and its clients: notes the requests, and misbehaves in the
/// server's place. Any thread.
class AccessFaults {
 public:
  /// The keys are the server's.
  AccessFaults(Cloud& cloud, AccessServer& server, AccessServer::Keys keys);

  void add(AccessFault fault) { faults_.add(std::move(fault)); }
  void clear();
  /// How many requests contained the text in their command.
  size_t count(const std::string& command) const;
  /// The last ones, the oldest first.
  std::vector<SeenRequest> requests() const;

  /// Hands over what reaches the client, which may be nothing; what is late comes on this executor.
  using Deliver = std::function<void(const AccessReply&)>;
  void answer(const std::shared_ptr<AccessClient>& client, std::string_view packet,
              const Deliver& deliver);

 private:
  /// What a client has sent, opened.
  struct Sent {
    QelPacketHead head;
    std::string key;
    NEWZMF_PROTOCAL::ZmfUpstream request;
    AccessReply answered(NEWZMF_PROTOCAL::ZmfDownstream body) const;
  };
  std::optional<Sent> open(std::string_view packet) const;
  /// Notes the request. A fault that does nothing when none is due.
  AccessFault take(const Sent& sent);

  AccessServer& server_;
  const std::string fixedKey_;
  const Tickets tickets_;
  FaultQueue<AccessFault> faults_;
  mutable std::mutex mutex_;
  std::vector<SeenRequest> requests_;
};

}  // namespace service
