#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "base/Clock.h"

namespace runtime {

/// The network of a base::Simulation: programs that joined it reach each other's servers through
/// the runtime's ordinary sockets, and a test sets the conditions of each address. Names are only
/// known when told.
///
///   auto network = SimulatedNetwork::make();
///   machine.call(service, [&] { network->listen("10.0.0.1", 8080, serve); });
///   machine.call(phone, [&] { network->join(); });  // before the phone makes its first task
class SimulatedNetwork : public std::enable_shared_from_this<SimulatedNetwork> {
 public:
  /// The server's end of one connection. Its calls arrive on the executor that listens.
  class Peer {
   public:
    virtual ~Peer() = default;
    std::function<void(std::string_view bytes)> onReceive;
    /// The client has ended or vanished; nothing follows.
    std::function<void()> onClose;

    virtual void send(std::string_view bytes) = 0;
    /// An orderly end, behind what was sent.
    virtual void close() = 0;
    /// Breaks the connection off; what is under way is lost.
    virtual void reset() = 0;
  };
  /// Sets onReceive and onClose and keeps the peer as long as it wants to hear from it.
  using Accept = std::function<void(std::shared_ptr<Peer>)>;

  enum class Answer {
    accept,  // as far as somebody listens there
    refuse,
    // While these last, open connections carry nothing.
    silent,   // neither connects nor fails
    offline,  // no route: the attempt fails at once
  };
  struct Conditions {
    Answer answer = Answer::accept;
    /// For each direction.
    base::Millis delay{20};
    /// Of the client's packets; those above vanish as often as they are sent. 0 lets all pass.
    int largestPacket = 0;
  };

  static std::shared_ptr<SimulatedNetwork> make();
  virtual ~SimulatedNetwork() = default;

  /// The sockets of the program that calls stand on this network from now on. When the program is
  /// killed, its connections break off.
  virtual void join() = 0;
  /// Called on an executor of the program that serves.
  virtual void listen(const std::string& address, uint16_t port, Accept accept) = 0;
  virtual void stopListening(const std::string& address, uint16_t port) = 0;
  virtual void addHost(const std::string& name, std::vector<std::string> addresses) = 0;

  /// For one address, or for all that have none of their own.
  virtual void setConditions(const std::string& address, Conditions conditions) = 0;
  virtual void setConditions(Conditions conditions) = 0;
  /// Breaks off all connections to the address; to every one when it is empty.
  virtual void cut(const std::string& address = "") = 0;
  /// All open connections carry nothing any more and nobody is told, as when a router on the way
  /// has forgotten them. New ones meet the present conditions.
  virtual void forget() = 0;
};

}  // namespace runtime
