#pragma once

#include <gtest/gtest.h>

#include "base/testing/QuietLog.h"
#include "platform/ciphers/EcKeyPair.h"
#include "platform/net/HttpDelivery.h"
#include "sdk/login/engine/testing/EnginePhone.h"

/// A phone with the engine, and a login server that answers what the test says, over TCP and HTTP.
class ScriptedServerTest : public ::testing::Test {
 protected:
  /// A request as the server has opened it.
  struct Request {
    bool byHttp = false;
    RequestFrame frame;
    QByteArray key;
    LoginRequestBody body;

    QByteArray reply(const QByteArray& plain) const {
      return ReplyFrame::seal(frame.head, plain, key);
    }
    QByteArray reply(uint8_t code, const TlvList& records = TlvList()) const {
      return reply(Fields::write(LoginReplyBody{body.wSubCmd, code, records}));
    }
  };

  ScriptedServerTest() {
    machine.call(server_, [this] {
      for (const uint16_t port : {443, 8080}) {
        network->listen("10.0.0.1", port, [this](const auto& peer) { accept(peer); });
      }
    });
  }

  /// Every request gets this reply from now on.
  void answerWith(uint8_t code, const TlvList& records = TlvList()) {
    script = [=](const Request& request) { return request.reply(code, records); };
  }

  base::testing::QuietLog quiet;
  base::Simulation machine{1};
  const std::shared_ptr<runtime::SimulatedNetwork> network = runtime::SimulatedNetwork::make();

  /// Gives the bytes to send. Over HTTP, none is a time-out.
  std::function<QByteArray(const Request&)> script = [](const Request& r) { return r.reply(0); };
  bool closesAfterReply = false;
  int httpStatus = 200;
  std::vector<Request> requests;
  /// Posts that carry no frame. They get no answer.
  std::vector<platform::HttpRequest> otherPosts;

 private:
  struct Post : platform::HttpCall {
    /// Weak: a post that is never answered would else keep itself for ever.
    std::weak_ptr<platform::HttpDelivery> delivery;
    void cancel() override {}
    void abandon() override {
      if (const auto running = delivery.lock()) running->abandon();
    }
  };
  struct Http : platform::HttpTransport {
    explicit Http(ScriptedServerTest& test) : test(test) {}
    std::shared_ptr<platform::HttpCall> start(const platform::HttpRequest& request,
                                              platform::HttpEvents events,
                                              const platform::Queue& queue) override {
      const auto post = std::make_shared<Post>();
      deliveries.push_back(std::make_shared<platform::HttpDelivery>(std::move(events), queue));
      post->delivery = deliveries.back();
      test.answerPost(request, *deliveries.back());
      return post;
    }
    ScriptedServerTest& test;
    std::vector<std::shared_ptr<platform::HttpDelivery>> deliveries;
  };

  void answerPost(const platform::HttpRequest& request, platform::HttpDelivery& delivery) {
    if (request.url != "http://10.0.0.2:80/cgi-bin/authex_proxy_login") {
      return otherPosts.push_back(request);
    }
    const QByteArray bytes = answer(request.body, true);
    if (bytes.isEmpty()) return delivery.end({platform::kHttpErrorDomain, platform::httpTimedOut});
    delivery.response({.status = httpStatus});
    delivery.data(bytes);
    delivery.end({});
  }

  void accept(const std::shared_ptr<runtime::SimulatedNetwork::Peer>& peer) {
    peers_.push_back(peer);
    peer->onClose = [] {};
    peer->onReceive = [this, line = peer.get(),
                       arrived = QByteArray()](std::string_view bytes) mutable {
      arrived += bytesOf(bytes);
      if (!unframed(arrived)) return;
      const QByteArray reply = answer(std::exchange(arrived, {}), false);
      if (!reply.isEmpty()) line->send(viewOf(reply));
      if (closesAfterReply) line->close();
    };
  }

  QByteArray answer(const QByteArray& bytes, bool byHttp) {
    Request request{byHttp};
    request.frame =
        RequestFrame::open(bytes, [&](const QByteArray& client) {
          return request.key = AuthexMd5HashBuffer(bytesOf(*keys_.agreeWithPoint(viewOf(client))));
        }).value();
    if (request.key.isNull()) request.key = request.frame.randomKey;
    Fields::read(request.frame.body, request.body);
    requests.push_back(request);
    return script(request);
  }

  base::Deployment settings() const {
    base::Deployment all;
    for (const std::string kind : {".addresses", ".names"}) {
      all.setText("login.tcp" + kind, "10.0.0.1:443,10.0.0.1:443");
      all.setText("login.http" + kind, "10.0.0.2:80,10.0.0.2:80");
    }
    all.setBytes("login.ecdhKey", keys_.publicPoint(platform::EcKeyPair::Point::uncompressed));
    all.setText("login.notice.urls", "http://a/msg,http://b/msg");
    all.setText("login.log.url", "https://logs");
    return all;
  }

  const platform::EcKeyPair keys_ = *platform::EcKeyPair::generate(platform::Curve::secp192k1);
  const base::Simulation::Program server_ = machine.start("server");
  std::vector<std::shared_ptr<runtime::SimulatedNetwork::Peer>> peers_;

 protected:
  EnginePhone phone{machine, network, settings(), [this] { return std::make_shared<Http>(*this); }};
};
