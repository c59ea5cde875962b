#pragma once

#include <filesystem>
#include <functional>
#include <map>

#include "base/Deployment.h"
#include "base/net/HttpServer.h"

namespace service {

class AccessServer;
class Cloud;
class Content;

/// The cloud's small HTTP services: pages, report collectors, the partners' platforms. Services.h
/// lists them. Handlers run on any thread, side by side.
class Web {
 public:
  /// What a service may use; all of it outlives the Web.
  struct Context {
    /// The cloud's folder.
    std::filesystem::path folder;
    base::Deployment deployment;
    Cloud& cloud;
    Content& content;
    AccessServer& access;
  };
  using Handler = std::function<base::HttpResponse(const base::HttpRequest&)>;

  /// Writes the services' addresses, and keys that are missing, into the clients' settings. The
  /// origin is "http://127.0.0.1:4711".
  static void describe(base::Deployment& deployment, const std::string& origin);

  explicit Web(Context context);

  const Context& context() const { return context_; }
  /// Who sends a body of megabytes behind this head; nullopt refuses it.
  using SenderOf = std::function<std::optional<uint64_t>(const base::HttpRequest& head)>;
  /// Before the first request. A path that ends with a slash serves everything below it.
  void add(const std::string& path, Handler handler, SenderOf senderOf = {});
  /// The same for what people open in a browser, and what pages show, those in the client included:
  /// any program of this machine can ask for it, and nobody knows who does. So it only shows
  /// something, and never does anything.
  void addForBrowsers(const std::string& path, Handler handler);

  std::optional<uint64_t> senderOf(const base::HttpRequest& head) const;
  bool serves(const std::string& path) const { return find(path) != nullptr; }
  bool isForBrowsers(const std::string& path) const;
  /// 404 for a path that nobody serves, and for a picture that is not for browsers; 500 when the
  /// handler throws.
  base::HttpResponse answer(const base::HttpRequest& request) const;

 private:
  struct Page {
    std::string path;
    Handler handler;
    SenderOf senderOf = {};
    bool isForBrowsers = false;
  };
  const Page* find(const std::string& path) const;

  const Context context_;
  std::map<std::string, Page> pages_;
};

}  // namespace service
