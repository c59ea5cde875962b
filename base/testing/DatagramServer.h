#pragma once

#include <netinet/in.h>
#include <sys/socket.h>

#include <functional>
#include <string>
#include <string_view>
#include <thread>

#include "base/net/LoopbackServer.h"

namespace base::testing {

/// Answers each datagram that comes to its loopback port, on a thread of its own.
class DatagramServer {
 public:
  using Answer = std::function<std::string(std::string_view datagram)>;

  explicit DatagramServer(Answer answer) : answer_(std::move(answer)) {
    address_ = {.sin_family = AF_INET, .sin_port = 0, .sin_addr = {htonl(INADDR_LOOPBACK)}};
    ::bind(socket_.descriptor(), raw(address_), size_);
    ::getsockname(socket_.descriptor(), raw(address_), &size_);
    thread_ = std::jthread([this](const std::stop_token& stop) { serve(stop); });
  }
  ~DatagramServer() {
    thread_.request_stop();
    socket_.shutdown();
  }
  DatagramServer(const DatagramServer&) = delete;
  DatagramServer& operator=(const DatagramServer&) = delete;

  uint16_t port() const { return ntohs(address_.sin_port); }

 private:
  static sockaddr* raw(sockaddr_in& address) { return reinterpret_cast<sockaddr*>(&address); }

  void serve(const std::stop_token& stop) const {
    while (!stop.stop_requested()) {
      char bytes[512];
      sockaddr_in sender{};
      socklen_t size = sizeof sender;
      const ssize_t count =
          ::recvfrom(socket_.descriptor(), bytes, sizeof bytes, 0, raw(sender), &size);
      if (count <= 0) continue;
      const std::string answer = answer_({bytes, static_cast<size_t>(count)});
      ::sendto(socket_.descriptor(), answer.data(), answer.size(), 0, raw(sender), size);
    }
  }

  const Answer answer_;
  Connection socket_{::socket(AF_INET, SOCK_DGRAM | SOCK_CLOEXEC, 0)};
  sockaddr_in address_{};
  socklen_t size_ = sizeof address_;
  std::jthread thread_;
};

}  // namespace base::testing
