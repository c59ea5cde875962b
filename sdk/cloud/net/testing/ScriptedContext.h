#pragma once

#include <functional>
#include <map>
#include <string>
#include <vector>

#include "base/Executor.h"
#include "base/testing/TempFolder.h"
#include "sdk/cloud/net/xpNetService.h"
#include "sdk/cloud/protocol/Envelope.h"

namespace cloud::testing {

/// A phone whose service answers as the test says. Responses arrive one after the other on a queue
/// of their own. Use it inside one simulation.
class ScriptedContext final : public xpZelvarSDKContext {
 public:
  struct Sent {
    std::string command;
    std::string bytes;
  };
  using Service = std::function<std::string(const Sent& request, int& code)>;

  ScriptedContext() { serveThisProgram(); }
  /// After a restart: the phone and its service stay, the program is another.
  void serveThisProgram() { responses_ = base::makeExecutor("responses"); }

  /// What the service does with a command: fills the response, returns the code.
  template <class Request, class Response>
  void on(uint32_t number, std::function<int(const Request&, Response&)> serve) {
    script_[number] = [number, serve = std::move(serve)](const Sent& sent, int& code) {
      Request request;
      Response response;
      zelvar::unpackRequest(sent.bytes, number, nullptr, request);
      code = serve(request, response);
      return zelvar::packResponse(number, response);
    };
  }
  /// The same with raw bytes, for damaged and missing responses.
  void on(uint32_t number, Service serve) { script_[number] = std::move(serve); }

  /// The body of a request as it went out.
  template <class Request>
  static Request bodyOf(const Sent& sent, uint32_t number) {
    Request request;
    zelvar::unpackRequest(sent.bytes, number, nullptr, request);
    return request;
  }
  size_t count(const std::string& command) const;

  std::string getCachePath() const override { return folder_.path().string(); }
  uint64_t getUin() const override { return uin; }
  uint64_t getLoginType() const override { return loginType; }
  std::string getOpenID() const override { return openId; }
  std::string getOpenKey() const override { return "key"; }
  std::string getAccessToken() const override { return "access"; }
  std::string getRefreshToken() const override { return "refresh"; }
  ScreenSize getScreenSize() const override { return {.width = 750, .height = 1334}; }
  void traceLog(const std::string& line, xpZelvarLogLevel) override { log.push_back(line); }
  bool wantsLog(xpZelvarLogLevel) const override { return logging; }
  void sendRequest(const std::string& command, std::string request, Completion completion) override;

  /// That of the service's data, which goes with each response; 0 for a service that tells none.
  uint64_t revision = 0;
  uint64_t uin = 10'001;
  uint64_t loginType = 0;
  std::string openId;
  bool logging = false;
  std::vector<Sent> sent;
  std::vector<std::string> log;
  /// Responses wait here while the test holds them back.
  bool holding = false;
  std::vector<base::Block> held;
  void release();

 private:
  base::ExecutorPtr responses_;
  const base::testing::TempFolder folder_;
  std::map<uint32_t, Service> script_;
};

}  // namespace cloud::testing
