#pragma once

#include <map>
#include <mutex>

#include "service/tickets/Tickets.h"
#include "service/web/Web.h"

namespace service {

/// The documents of users as office apps read, lock and write them, with rights of their own: these
/// open documents and nothing else, and end with the user's sign-out or this run of the cloud. Any
/// thread.
class WopiFiles {
 public:
  explicit WopiFiles(const Web::Context& context);

  /// What the user's agreement brings to an app; it buys one token.
  std::string codeFor(const TicketLogin& login) const;

  /// POST with the field "code".
  base::HttpResponse token(const base::HttpRequest& request) const;
  /// "/wopi/files/ID" and "/wopi/files/ID/contents".
  base::HttpResponse file(const base::HttpRequest& request);
  /// By the token of the request.
  std::optional<uint64_t> senderOf(const base::HttpRequest& head) const;

 private:
  struct Lock {
    std::string name;
    base::Millis end{0};
  };

  std::optional<TicketLogin> visitorOf(const base::HttpRequest& request) const;
  base::HttpResponse changeLock(const std::string& id, const base::HttpRequest& request);
  /// Only for whoever holds the lock.
  base::HttpResponse write(uint64_t user, const std::string& id, const base::HttpRequest& request);
  /// The name of the lock that stands; empty when there is none.
  std::string lockOf(const std::string& id) const;

  const Web::Context& context_;
  const Tickets tickets_;
  std::mutex mutex_;
  std::map<std::string, Lock> locks_;
};

}  // namespace service
