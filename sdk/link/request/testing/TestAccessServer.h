#pragma once

#include <functional>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "base/Clock.h"
#include "sdk/link/wire/ServerPackets.h"

/// An access server without a network: takes the frames of one connection and says what comes back.
/// Unless told otherwise it answers business commands with their own data.
class TestAccessServer {
 public:
  using Request = NEWZMF_PROTOCAL::ZmfUpstream;
  using Response = NEWZMF_PROTOCAL::ZmfDownstream;

  struct Reply {
    Response response;
    uint32_t flags = 0;
    /// Follow the response.
    std::vector<std::string> pieces;
    bool silent = false;
    /// Breaks the connection off in place of a response.
    bool close = false;
    base::Millis delay{10};
    /// None for the key of the request.
    std::optional<uint8_t> encryptType;
  };
  using Handler = std::function<void(const Request&, Reply&)>;

  /// One frame on its way to the client; pieces have no head of their own.
  struct Frame {
    std::string bytes;
    bool isPiece = false;
    bool isLast = false;
  };
  struct Delivery {
    std::vector<Frame> frames;
    bool close = false;
    base::Millis delay{0};
  };

  TestAccessServer();

  /// Changes the reply to a command.
  void on(const std::string& command, Handler handler) { handlers_[command] = std::move(handler); }
  Delivery receive(const std::string& frame);
  /// The connection is a new one.
  void forgetClient() { identifiedAs_.reset(); }

  /// A packet that nobody asked for, under the ticket's key.
  std::string push(const std::string& command, const std::string& businessData,
                   const std::string& ticket) const;

  std::string fixedKey = "its fixed 16 key";
  /// Ticket to key.
  std::map<std::string, std::string> tickets;
  /// What has arrived, decoded and with its business data unpacked.
  std::vector<Request> requests;
  std::vector<QelPacketHead> heads;

 private:
  std::string keyOf(const QelPacketHead& head) const;
  bool identify(Request& request);
  std::vector<Frame> framesOf(const QelPacketHead& requestHead, const Reply& reply);

  std::map<std::string, Handler> handlers_;
  /// The hash under which the connection's client has identified itself, and how.
  std::optional<Request> identifiedAs_;
};
