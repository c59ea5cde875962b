#pragma once

#include <string>
#include <string_view>

#include "sdk/runtime/http/CDataReader.h"
#include "sdk/runtime/http/HttpRequest.h"

namespace runtime {

/// One request on its way out: head, body, and what follows the body.
class HttpSender {
 public:
  /// The body outlives the sender and goes on where it stands. Held is how much of the response's
  /// body there is already.
  HttpSender(const HttpRequest& request, CDataReader* body, uint64_t held)
      : head_(request.head(body ? body->GetLength() : 0, body ? body->GetSentLen() : 0, held)),
        body_(body),
        tail_(request.tail()) {}

  bool isAllSent() const {
    return headSent_ == head_.size() && isBodySent() && tailSent_ == tail_.size();
  }
  /// What to send now; empty before all is sent only when the body cannot be read.
  std::string_view next() {
    if (headSent_ < head_.size()) return std::string_view(head_).substr(headSent_);
    if (!isBodySent()) return body_->GetBuf();
    return std::string_view(tail_).substr(tailSent_);
  }
  void moved(size_t bytes) {
    if (headSent_ < head_.size()) {
      headSent_ += bytes;
    } else if (!isBodySent()) {
      body_->MoveSendPos(bytes);
    } else {
      tailSent_ += bytes;
    }
  }

 private:
  bool isBodySent() const { return !body_ || body_->IsAllSent(); }

  const std::string head_;
  size_t headSent_ = 0;
  CDataReader* const body_;
  const std::string tail_;
  size_t tailSent_ = 0;
};

}  // namespace runtime
