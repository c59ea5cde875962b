#pragma once

#include <google/protobuf/arena.h>

#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <type_traits>

#include "sdk/cloud/net/Login.h"

namespace google::protobuf {
class MessageLite;
}

namespace cloud {

/// The core's own result codes. Any other code is the transport's or the service's.
enum Failure { databaseFailed = -1, notSignedIn = -2, requestNotPacked = -4, responseNotRead = -5 };

/// What the service says of a list when it does not know the version that the phone has: an older
/// copy of its data was put back.
constexpr int kVersionLost = 190410;
/// The same when nothing is lost, but the addresses in the list open nothing any more.
constexpr int kAddressesEnded = 190411;

/// One command of the service: which part of it answers, under which number, with which messages.
template <class Request, class Response>
struct Command {
  const char* service;
  uint32_t number;
  /// Of one request that its caller may repeat; see zelvar::ExtReqHead. All others get one each.
  std::string_view requestName = {};

  /// Sent at once: the name need not live longer.
  Command named(std::string_view name) const { return {service, number, name}; }
};

template <class Response>
using MessageBlock = std::function<void(int code, std::shared_ptr<const Response> response)>;

/// What a change ends in. `isLatest` is false when it comes too late to be repeated in the lists of
/// the phone: they show a later state already, or will with their next sync.
template <class Response>
using ChangeBlock =
    std::function<void(int code, std::shared_ptr<const Response> response, bool isLatest)>;

}  // namespace cloud

/// Sends one command and hands back its response. Any thread.
///
/// Several requests are under way at any time, and their responses may arrive in another order than
/// the states of the service that they show. An old one could bring back a deleted file, or lose
/// one that was moved, and nobody would ever ask again. So whatever changes the phone's lists comes
/// by sendList() and sendChange(), which keep to the order of the states. Nobody else compares.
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
    send(command, *request, Effect::none, withoutOrder(std::move(callback)), login);
  }

  /// For all or a part of a list. A response that comes too late is requested once more.
  template <class Request, class Response>
  static void sendList(const cloud::Command<Request, Response>& command,
                       std::unique_ptr<Request> request,
                       std::type_identity_t<cloud::MessageBlock<Response>> callback,
                       const cloud::Login& login) {
    send(command, *request, Effect::list, withoutOrder(std::move(callback)), login);
  }

  template <class Request, class Response>
  static void sendChange(const cloud::Command<Request, Response>& command,
                         std::unique_ptr<Request> request,
                         std::type_identity_t<cloud::ChangeBlock<Response>> callback,
                         const cloud::Login& login) {
    send(command, *request, Effect::change, std::move(callback), login);
  }

 private:
  /// On the lists of the phone.
  enum class Effect { none, list, change };
  using Message = google::protobuf::MessageLite;
  struct Exchange {
    std::string command;
    uint32_t number;
    std::string requestName;
    Effect effect;
    cloud::Login login;
    std::shared_ptr<Message> response;
    std::function<void(int code, std::shared_ptr<Message> response, bool isLatest)> done;
    std::string bytes = {};  // of the request
  };

  template <class Response>
  static cloud::ChangeBlock<Response> withoutOrder(cloud::MessageBlock<Response> callback) {
    return [callback = std::move(callback)](int code, std::shared_ptr<const Response> response,
                                            bool) { callback(code, std::move(response)); };
  }

  template <class Request, class Response>
  static void send(const cloud::Command<Request, Response>& command, const Request& request,
                   Effect effect, cloud::ChangeBlock<Response> callback,
                   const cloud::Login& login) {
    // The entries of a long list share one piece of memory.
    const auto arena = std::make_shared<google::protobuf::Arena>();
    std::shared_ptr<Response> response(
        arena, google::protobuf::Arena::CreateMessage<Response>(arena.get()));
    pack(
        request,
        {.command = std::string("zelvar.") + command.service + "." + std::to_string(command.number),
         .number = command.number,
         .requestName = std::string(command.requestName),
         .effect = effect,
         .login = login,
         .response = std::move(response),
         .done = [callback = std::move(callback)](int code, std::shared_ptr<Message> message,
                                                  bool isLatest) {
           callback(code, std::static_pointer_cast<const Response>(std::move(message)), isLatest);
         }});
  }
  static void pack(const Message& request, Exchange exchange);
  static void send(const std::shared_ptr<const Exchange>& exchange);
  static void receive(const std::shared_ptr<const Exchange>& exchange, uint64_t knownRevision,
                      int code, std::string_view received);
};
