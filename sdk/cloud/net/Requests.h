#pragma once

#include <functional>
#include <memory>

#include "sdk/cloud/net/xpNetService.h"

namespace cloud {

/// The shapes of an operation that is one request. Threads and codes are those of xpNetService.

using ResultBlock = std::function<void(int code)>;
/// The response is valid during the call, and empty with a failure.
template <class Response>
using ResponseBlock = std::function<void(const Response& response, int code)>;

template <class Request, class Response>
void sendForCode(const Command<Request, Response>& command, std::unique_ptr<Request> request,
                 ResultBlock block) {
  xpNetService::sendRecv(command, std::move(request),
                         [block = std::move(block)](int code, const auto&) { block(code); });
}

template <class Request, class Response>
void sendForResponse(const Command<Request, Response>& command, std::unique_ptr<Request> request,
                     std::type_identity_t<ResponseBlock<Response>> block) {
  xpNetService::sendRecv(command, std::move(request),
                         [block = std::move(block)](int code, const auto& response) {
                           block(code == 0 ? *response : Response::default_instance(), code);
                         });
}

/// The response may be kept. Null when it never came or could not be read, empty when the transport
/// or the service refused.
template <class Response>
using SharedBlock = std::function<void(std::shared_ptr<const Response> response, int code)>;

template <class Request, class Response>
void sendForShared(const Command<Request, Response>& command, std::unique_ptr<Request> request,
                   std::type_identity_t<SharedBlock<Response>> block) {
  xpNetService::sendRecv(
      command, std::move(request),
      [block = std::move(block)](int code, const auto& response) { block(response, code); });
}

/// One field of the response, by its getter; 0, false or empty with a failure.
template <class Request, class Response, class Field, class Block>
void sendForField(const Command<Request, Response>& command, std::unique_ptr<Request> request,
                  Field (Response::*field)() const, Block block) {
  sendForResponse(command, std::move(request),
                  [field, block = std::move(block)](const auto& response, int code) {
                    block((response.*field)(), code);
                  });
}

/// On success, `apply(login, response)` brings the phone's lists in line before the caller hears of
/// it, unless they show a later state already.
template <class Request, class Response, class Apply>
void sendAndApply(const Command<Request, Response>& command, std::unique_ptr<Request> request,
                  ResultBlock block, Apply apply) {
  const Login login = currentLogin();
  xpNetService::sendChange(
      command, std::move(request),
      [login, block = std::move(block), apply = std::move(apply)](int code, const auto& response,
                                                                  bool isLatest) {
        if (code == 0 && isLatest) apply(login, *response);
        block(code);
      },
      login);
}

}  // namespace cloud
