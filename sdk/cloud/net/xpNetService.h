#pragma once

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
enum Failure { databaseFailed = -1, notSignedIn = -2, requestNotPacked = -4, answerNotRead = -5 };

/// One command of the service: which part of it answers, under which number, with which messages.
template <class Request, class Answer>
struct Command {
  const char* service;
  uint32_t number;
};

template <class Answer>
using AnswerBlock = std::function<void(int code, std::shared_ptr<const Answer> answer)>;

}  // namespace cloud

/// Sends one command and hands back its response. Any thread.
class xpNetService {
 public:
  /// Calls back exactly once: before it returns when nobody is signed in or the request can't be
  /// packed, else on the thread that brings the responses. With code 0 there is a response, an
  /// empty one when the service left it out; a code of the transport or the service comes with an
  /// empty answer, a failure of the core with none.
  template <class Request, class Answer>
  static void sendRecv(const cloud::Command<Request, Answer>& command,
                       std::unique_ptr<Request> request,
                       std::type_identity_t<cloud::AnswerBlock<Answer>> answer,
                       const cloud::Login& login = cloud::currentLogin()) {
    exchange(
        command.service, command.number, *request, std::make_shared<Answer>(),
        [answer = std::move(answer)](int code, std::shared_ptr<Message> message) {
          answer(code, std::static_pointer_cast<const Answer>(std::move(message)));
        },
        login);
  }

 private:
  using Message = google::protobuf::MessageLite;
  static void exchange(const std::string& service, uint32_t number, const Message& request,
                       std::shared_ptr<Message> answer,
                       std::function<void(int, std::shared_ptr<Message>)> done,
                       const cloud::Login& login);
};
