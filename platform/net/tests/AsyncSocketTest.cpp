#include "platform/net/AsyncSocket.h"

#include <gtest/gtest.h>

#include "base/Wait.h"
#include "base/net/LoopbackServer.h"

namespace platform {
namespace {

/// Writes down what it hears.
struct Listener : AsyncSocketDelegate {
  void didConnectToHost(const QString&, uint16_t) override { add("connected"); }
  void didWriteData(int64_t tag) override { add("wrote " + std::to_string(tag)); }
  void didReadData(const QByteArray& data, int64_t tag) override {
    add(std::to_string(tag) + "=" + data.toStdString());
  }
  void didDisconnect(const Error& error) override {
    add("end " + std::to_string(error.code));
    ended.raise();
  }
  void add(const std::string& word) { heard += heard.empty() ? word : ", " + word; }

  std::string heard;  // on its queue only
  base::Signal ended;
};

class AsyncSocketTest : public ::testing::Test {
 protected:
  std::string heard() {
    EXPECT_TRUE(listener_->ended.wait(base::Millis(20'000)));
    std::string result;
    queue_.sync([&] { result = listener_->heard; });
    return result;
  }

  const Queue queue_{QStringLiteral("login")};
  const std::shared_ptr<Listener> listener_ = std::make_shared<Listener>();
  AsyncSocket socket_{listener_, queue_};
};

TEST_F(AsyncSocketTest, ReadsExactLengthsAskedForBeforeItStands) {
  const base::LoopbackServer server([](base::Connection& peer) {
    const auto frame = peer.read(5);
    peer.write("he");
    peer.write("adbo" + frame.value_or("?"));
  });
  EXPECT_TRUE(socket_.connectToHost(QStringLiteral("127.0.0.1"), server.port(), 10));
  EXPECT_FALSE(socket_.connectToHost(QStringLiteral("127.0.0.1"), server.port(), 10));
  socket_.readDataToLength(4, 10, 1);
  socket_.readDataToLength(7, 10, 2);
  socket_.readDataToLength(1, 10, 3);
  socket_.writeData("frame", 10, 9);
  EXPECT_EQ(heard(), "connected, wrote 9, 1=head, 2=boframe, end 0");
  EXPECT_FALSE(socket_.isConnected());
}

TEST_F(AsyncSocketTest, FailuresHaveThePhonesNumbers) {
  uint16_t closedPort = 0;
  {
    closedPort = base::LoopbackServer([](base::Connection&) {}).port();
  }
  socket_.connectToHost(QStringLiteral("127.0.0.1"), closedPort, 10);
  EXPECT_EQ(heard(), "end 61");

  const base::LoopbackServer silent([](base::Connection& peer) { peer.readSome(); });
  const auto second = std::make_shared<Listener>();
  AsyncSocket socket(second, queue_);
  socket.connectToHost(QStringLiteral("127.0.0.1"), silent.port(), 10);
  socket.readDataToLength(1, 0.05, 1);
  EXPECT_TRUE(second->ended.wait(base::Millis(20'000)));
  queue_.sync([&] { EXPECT_EQ(second->heard, "connected, end 60"); });
}

TEST_F(AsyncSocketTest, ClosesInGoodOrderAndServesAgain) {
  const base::LoopbackServer server([](base::Connection& peer) { peer.readSome(); });
  socket_.connectToHost(QStringLiteral("localhost"), server.port(), 10);
  EXPECT_TRUE(base::wait([&] { return socket_.isConnected(); }, base::Millis(20'000)));
  socket_.disconnect();
  EXPECT_EQ(heard(), "connected, end 0");
  EXPECT_TRUE(socket_.connectToHost(QStringLiteral("127.0.0.1"), server.port(), 10));
}

}  // namespace
}  // namespace platform
