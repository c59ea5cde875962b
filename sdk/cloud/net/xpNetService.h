#pragma once

#include <google/protobuf/arena.h>

#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <type_traits>

#include "sdk/cloud/net/Login.h"

namespace google::protobuf {
class MessageLite;
}

namespace cloud {

/// The core's own result codes. Any other code is the transport's or the service's.
enum Failure { databaseFailed = -1, notSignedIn = -2, requestNotPacked = -4, responseNotRead = -5 };

/// One command of the service: which part of it answers, under which number, with which messages.
template <class Request, class Response>
struct Command {
  const char* service;
  uint32_t number;
};

template <class Response>
using MessageBlock = std::function<void(int code, std::shared_ptr<const Response> response)>;

}  // namespace cloud

/// Sends one command and hands back its response. Any thread.
class xpNetService {
 public:
  /// Calls back exactly once: before it returns when nobody is signed in or the request can't be
  /// packed, else on the thread that brings the responses. With code 0 there is a response, an
  /// empty one when the service left it out; a code of the transport or the service comes with an
  /// empty one, a failure of the core with none.
  template <class Request, class Response>
  static void sendRecv(const cloud::Command<Request, Response>& command,
                       std::unique_ptr<Request> request,
                       std::type_identity_t<cloud::MessageBlock<Response>> callback,
                       const cloud::Login& login = cloud::currentLogin()) {
    // The entries of a long list share one piece of memory.
    const auto arena = std::make_shared<google::protobuf::Arena>();
    std::shared_ptr<Response> response(
        arena, google::protobuf::Arena::CreateMessage<Response>(arena.get()));
    exchange(
        command.service, command.number, *request, std::move(response),
        [callback = std::move(callback)](int code, std::shared_ptr<Message> message) {
          callback(code, std::static_pointer_cast<const Response>(std::move(message)));
        },
        login);
  }

 private:
  using Message = google::protobuf::MessageLite;
  static void exchange(const std::string& service, uint32_t number, const Message& request,
                       std::shared_ptr<Message> response,
                       std::function<void(int, std::shared_ptr<Message>)> done,
                       const cloud::Login& login);
};
