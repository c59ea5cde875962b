#include <gtest/gtest.h>

#include <algorithm>

#include "base/Bytes.h"
#include "sdk/link/session/QelHTTPConnection.h"
#include "sdk/link/session/QelTcpConnection.h"
#include "sdk/link/session/testing/LinkMachine.h"
#include "sdk/link/wire/QelPacketHead.h"

namespace {

using namespace std::chrono_literals;
using Peer = std::shared_ptr<runtime::SimulatedNetwork::Peer>;

constexpr const char* kServer = "10.4.0.1";
constexpr uint16_t kPort = 9000;

std::string frame(uint32_t seqNo, size_t bodySize = 0, uint32_t flags = 0) {
  QelPacketHead head;
  head.seqNo = seqNo;
  head.flags = flags;
  return head.encode(bodySize) + std::string(bodySize, 'b');
}

/// One piece of a response: length, flags, data.
std::string piece(char flags, const std::string& data) {
  base::ByteWriter writer;
  writer.write<uint32_t>(static_cast<uint32_t>(5 + data.size())).write<char>(flags).write(data);
  return writer.bytes();
}

/// Writes down what a connection tells.
struct Owner : QelConnectionCallback {
  std::vector<std::string> events;

  void add(const char* what, const QelDataPtr& data) {
    events.push_back(std::string(what) + " " + std::to_string(data->seqNo) +
                     (data->errCode ? " error " + std::to_string(data->errCode) : ""));
  }
  void sendDataSuccess(QelConnectionBase&, const QelDataPtr& data) override { add("sent", data); }
  void sendDataFail(QelConnectionBase&, const QelDataPtr& data) override { add("unsent", data); }
  void packetReceiveTimeout(QelConnectionBase&, const QelDataPtr& data) override {
    add("late", data);
  }
  bool dataReceived(QelConnectionBase&, const QelDataPtr& data) override {
    add("got", data);
    if (data->isTlvBody) events.back() += " piece " + std::to_string(data->tlvIndex);
    if (data->isFinish) events.back() += " last";
    return true;
  }
  void stateChanged(QelConnectionBase&, QelConnectionState, QelConnectionState to,
                    int error) override {
    events.push_back(std::string(ToString(to)) + (error ? " " + std::to_string(error) : ""));
  }
};

/// A connection to a server that a test plays by hand.
class Connection : public testing::Test {
 protected:
  Connection() {
    machine.onCloud([this](AccessNetwork&) {
      machine.network->listen(kServer, kPort, [this](Peer accepted) {
        accepted->onReceive = [this, number = peers.size()](std::string_view bytes) {
          received[number] += bytes;
        };
        received.emplace_back();
        peers.push_back(std::move(accepted));
      });
    });
  }
  ~Connection() override {
    machine.onTask([this](WholeLink&) {
      tcp = nullptr;
      http = nullptr;
    });
  }

  void connectTcp(const std::string& host = kServer) {
    machine.onTask([&](WholeLink& link) {
      tcp = std::make_shared<QelTcpConnection>(&link.context);
      tcp->setCallback(owner);
      tcp->connect(host, kPort, 20s);
    });
    machine.pass(100ms);
  }
  void connectHttp() {
    machine.onTask([this](WholeLink& link) {
      http = std::make_shared<QelHTTPConnection>(&link.context);
      http->setCallback(owner);
      http->connect(kServer, kPort);
    });
  }
  void send(QelConnectionBase& connection, int64_t seqNo, QelReqPriority priority = 5,
            size_t size = 10, base::Millis timeout = 20s) {
    machine.onTask([&](WholeLink&) {
      const auto data = std::make_shared<QelData>();
      data->data = frame(static_cast<uint32_t>(seqNo), size);
      connection.send(data, seqNo, priority, timeout);
    });
  }
  void answer(size_t peer, const std::string& bytes) {
    machine.onCloud([&](AccessNetwork&) { peers[peer]->send(bytes); });
    machine.pass(100ms);
  }
  /// The connection over which a frame has come.
  size_t peerOf(uint32_t seqNo) const {
    const auto found = std::ranges::find_if(received, [&](const std::string& bytes) {
      return bytes.find(frame(seqNo, 10)) != std::string::npos;
    });
    return static_cast<size_t>(found - received.begin());
  }
  static std::string post(const std::string& body) {
    return "HTTP/1.1 200 OK\r\nContent-Length: " + std::to_string(body.size()) + "\r\n\r\n" + body;
  }
  std::vector<std::string> takeEvents() { return std::exchange(owner->events, {}); }

  LinkMachine machine;
  const std::shared_ptr<Owner> owner = std::make_shared<Owner>();
  std::shared_ptr<QelTcpConnection> tcp;
  std::shared_ptr<QelHTTPConnection> http;
  std::vector<Peer> peers;
  std::vector<std::string> received;
};

using Events = std::vector<std::string>;

TEST_F(Connection, CutsTheStreamIntoFrames) {
  const std::string pieces = frame(2, 4, QelPacketFlag::Tlv) + piece(0, "one") + piece(0, "") +
                             piece(1, "three") + frame(3);
  struct Case {
    std::string bytes;
    Events events;
  };
  const std::vector<Case> cases = {
      {frame(1) + frame(2), {"got 1", "got 2"}},
      {pieces, {"got 2", "got 2 piece 1", "got 2 piece 2", "got 2 piece 3 last", "got 3"}},
      {frame(1, 1'048'575 - frame(1).size()), {"got 1"}},
      {frame(1, 1'048'576 - frame(1).size()), {"DisConnected"}},
      {"HTTP/1.1 400 Bad Request", {"DisConnected"}},
      {std::string("qel\0\0\0\0\7", 8), {"DisConnected"}},
  };
  for (const Case& each : cases) {
    for (const size_t step : {each.bytes.size(), size_t{7}}) {
      if (each.bytes.size() / step > 1000) continue;
      connectTcp();
      EXPECT_EQ(takeEvents(), (Events{"Connecting", "Connected"}));
      for (size_t at = 0; at < each.bytes.size(); at += step) {
        machine.onCloud([&](AccessNetwork&) { peers.back()->send(each.bytes.substr(at, step)); });
      }
      machine.pass(1s);
      EXPECT_EQ(takeEvents(), each.events);
    }
  }
}

TEST_F(Connection, WritesOneFrameAfterTheOtherByPriority) {
  connectTcp();
  takeEvents();
  // The first is larger than what the socket takes at once; nothing may be lost behind it.
  send(*tcp, 1, 5, 900'000);
  for (const auto& [seqNo, priority] : {std::pair{2, 5}, {3, 1}, {4, 5}, {5, 3}}) {
    send(*tcp, seqNo, priority);
  }
  machine.pass(1s);
  const Events events = takeEvents();
  EXPECT_EQ(events.size(), 5u);
  EXPECT_EQ(events.front(), "sent 1");
  EXPECT_EQ(received.back().size(), frame(1, 900'000).size() + 4 * frame(1, 10).size());
  send(*tcp, 6, 5, 1'048'576);
  EXPECT_EQ(takeEvents(), Events{"unsent 6"});
}

TEST_F(Connection, TellsWhatWasNotAnsweredInTime) {
  connectTcp();
  send(*tcp, 1, 5, 10, 5s);
  send(*tcp, 2, 5, 10, 5s);
  machine.onTask([this](WholeLink&) { tcp->cancelPacket(2); });
  machine.pass(6s);
  EXPECT_EQ(takeEvents(),
            (Events{"Connecting", "Connected", "sent 1", "sent 2", "late 1 error -622"}));

  machine.network->setConditions(kServer, {runtime::SimulatedNetwork::Answer::silent, 20ms});
  connectTcp();
  send(*tcp, 3, 5, 10, 5s);
  machine.pass(21s);
  EXPECT_EQ(takeEvents(), (Events{"Connecting", "unsent 3 error -621", "DisConnected 60"}));
}

TEST_F(Connection, PostsFiveFramesAtOnceAndKeepsTheRestWaiting) {
  connectHttp();
  for (int seqNo = 1; seqNo <= 7; ++seqNo) send(*http, seqNo, seqNo == 7 ? 1 : 5);
  machine.pass(1s);
  EXPECT_EQ(takeEvents(), (Events{"Connected", "sent 1", "sent 2", "sent 3", "sent 4", "sent 5"}));
  ASSERT_EQ(peers.size(), 5u);
  answer(peerOf(1), post(frame(1)));
  EXPECT_EQ(takeEvents(), (Events{"got 1", "sent 7"}));
  EXPECT_EQ(peers.size(), 5u) << "over the same connection";

  // The page of a proxy is no response, and a frame that is given up leaves its place to the next.
  answer(peerOf(2), post("<html>sign in here</html>"));
  EXPECT_EQ(takeEvents(), (Events{"unsent 2", "sent 6"}));
  const std::string pieces = frame(3, 4, QelPacketFlag::Tlv) + piece(0, "one") + piece(1, "two");
  answer(peerOf(3), post(pieces));
  EXPECT_EQ(takeEvents(), (Events{"got 3", "got 3 piece 1", "got 3 piece 2 last"}));
}

TEST_F(Connection, APostThatIsCancelledMeetsNoOtherFrame) {
  connectHttp();
  send(*http, 1, 5, 10, 5s);
  machine.pass(6s);
  EXPECT_EQ(takeEvents(), (Events{"Connected", "sent 1", "late 1 error -622"}));
  machine.onTask([this](WholeLink&) { http->cancelPacket(1); });
  send(*http, 2);
  machine.pass(1s);
  answer(0, post(frame(1)));
  answer(peerOf(2), post(frame(2)));
  EXPECT_EQ(takeEvents(), (Events{"sent 2", "got 2"}));
}

/// The server may have added a note. Whether to ask again is the request's to say.
TEST_F(Connection, AFrameThatWasPostedWholeIsNotPostedAgain) {
  connectHttp();
  send(*http, 1);
  machine.pass(1s);
  answer(0, post(frame(1)));
  const auto unanswered = [this](uint32_t seqNo, const std::string& cutResponse) {
    takeEvents();
    send(*http, seqNo);
    machine.pass(1s);
    answer(peers.size() - 1, cutResponse);
    machine.onCloud([this](AccessNetwork&) { peers.back()->close(); });
    machine.pass(30s);
    return takeEvents();
  };
  EXPECT_EQ(unanswered(2, ""), (Events{"sent 2", "unsent 2"})) << "over the kept connection";
  EXPECT_EQ(unanswered(3, post(frame(3)).substr(0, 50)), (Events{"sent 3", "unsent 3"}));
  EXPECT_EQ(peers.size(), 2);
}

TEST_F(Connection, ResolvesAHostName) {
  machine.network->addHost("test.home", {kServer});
  for (const auto& [host, end] :
       {std::pair{"test.home", "Connected"}, std::pair{"nowhere.home", "DisConnected 49"}}) {
    connectTcp(host);
    machine.pass(5s);
    EXPECT_EQ(takeEvents(), (Events{"Connecting", end}));
  }
}

TEST_F(Connection, AServerThatCannotBeReachedByPostsIsLost) {
  machine.network->setConditions(kServer, {runtime::SimulatedNetwork::Answer::refuse, 20ms});
  connectHttp();
  send(*http, 1);
  machine.pass(30s);
  EXPECT_EQ(takeEvents(), (Events{"Connected", "sent 1", "DisConnected 61"}));
}

}  // namespace
