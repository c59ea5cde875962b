#pragma once

#include <map>
#include <memory>
#include <string>
#include <vector>

#include "base/testing/TempFolder.h"
#include "sdk/link/core/QelContext.h"
#include "sdk/link/core/QelHeartbeats.h"
#include "sdk/link/core/QelLogin.h"
#include "sdk/link/core/QelSessions.h"
#include "sdk/link/request/QelRequestFactory.h"
#include "sdk/link/request/testing/TestAccessServer.h"
#include "sdk/link/request/testing/TestPhone.h"
#include "sdk/link/request/testing/TestReports.h"
#include "sdk/link/request/testing/TransferRecorder.h"

/// A login that holds what it is given, and can be told to renew its key after a while.
class TestLogin final : public QelLogin {
 public:
  explicit TestLogin(QelContext& context) : context_(context) {}

  void reset(bool) override {}
  int logout() override { return 0; }
  std::string getLoginInfoByType(QelLoginInfoType type) override { return info[type]; }
  void setLoginInfoByType(QelLoginInfoType type, const std::string& value) override {
    info[type] = value;
  }
  std::string getUin() override { return "10001"; }
  std::string getUid() override { return "uid1"; }
  int64_t getWid() override { return 10001; }
  bool isTransferRequestNeedAuth() override { return needsKey; }
  bool isTransferRequestNeedEncrypt() override { return needsKey; }
  bool isAuthReady() override { return true; }
  bool isEncryptKeyReady() override { return !needsKey || !info[QelLoginInfoType::B2].empty(); }
  void renewEncryptKey() override;
  bool getZmfTokenInfo(NEWZMF_PROTOCAL::ZmfTokenInfo& token) override;
  bool renewAccessToken() override;
  void needReLogin(const std::string& message) override { relogins.push_back(message); }
  const QelCommandNames& commandNames() const override { return names; }

  void becomeReady();

  QelCommandNames names;
  QelLoginInfo info;
  bool needsKey = false;
  /// What the next renewal brings; the server knows it already.
  QelLoginInfo renewed;
  int tokenType = 0;
  int renewals = 0;
  int tokenRenewals = 0;
  std::vector<std::string> relogins;

 private:
  QelContext& context_;
};

/// One connection to one server, with everything that can happen to it. It comes back by itself, or
/// when the test says so.
class TestSessions final : public QelSessions, public std::enable_shared_from_this<TestSessions> {
 public:
  /// What becomes of the next frame.
  enum class Fate { written, writeFails, breaksBeforeWrite, breaksAfterWrite };

  TestSessions(QelContext& context, TestAccessServer& access)
      : context_(context), server_(access) {}

  void start() override;
  void reInitSession() override;
  void endPause() override {}
  void clearSession(bool) override { disconnect(); }
  void clearOtherSession() override {}
  void renewCurSession(QelSessionType) override { ++renewals; }
  void resetTimeoutCounter() override {}
  QelSessionManagerState state() const override { return state_; }
  QelProtocol ipPrinciple() const override { return QelProtocol::Tcp; }
  std::string clientIp() const override { return "127.0.0.1"; }
  std::shared_ptr<QelWatchedSession> watchedSession() override { return watched; }
  std::shared_ptr<QelWatchedSession> watchedSession(int64_t) override { return watched; }
  bool send(const std::shared_ptr<QelRequestPacker>& packer, int64_t seqNo, QelReqPriority,
            bool useSessionHash) override;
  void cancelPacket(int64_t seqNo) override { cancelled.push_back(seqNo); }
  void notifyOverload(bool isOverloaded) override { overloaded = isOverloaded; }
  void postNetReachableNotification(bool reachable) override { reachability.push_back(reachable); }

  void connect();
  void disconnect();
  /// Hands a packet to the client as if it had just arrived.
  void receive(const std::string& packet);

  std::function<Fate()> fate = [] { return Fate::written; };
  /// Changes bytes on the way to the client.
  std::function<void(std::string&)> damage = [](std::string&) {};
  /// None: only connect() does.
  std::optional<base::Millis> reconnectsAfter;
  base::Millis betweenPieces{5};
  std::shared_ptr<QelWatchedSession> watched;
  std::vector<int64_t> cancelled;
  std::vector<bool> reachability;
  bool overloaded = false;
  int renewals = 0;

 private:
  void later(base::Millis delay, std::function<void()> step);
  void deliver(const TestAccessServer::Delivery& response, int64_t seqNo, size_t index = 0);

  QelContext& context_;
  TestAccessServer& server_;
  QelSessionManagerState state_ = QelSessionManagerState::NoAvail;
  uint32_t rememberedHash_ = 0;
  int connection_ = 0;
};

class TestHeartbeats final : public QelHeartbeats {
 public:
  void start(QelHeartBeatScene scene) override { started.push_back(scene); }
  void stop() override { ++stops; }
  void fireHeartbeat(QelHeartBeatScene) override {}
  void setRunMode(QELCLOUD_PROTOCAL::QEL_RUNMODE) override {}
  void handleHeartbeatResponse(const NEWZMF_PROTOCAL::ZmfDownstream&, bool) override { ++answers; }

  std::vector<QelHeartBeatScene> started;
  int stops = 0;
  int answers = 0;
};

/// The request layer with all around it that it asks for. Make and destroy it inside a program of a
/// simulation, or on a plain thread.
class TestLink {
 public:
  TestLink();
  ~TestLink();

  /// Ready to be sent, with a number.
  QelRequestData describe(QelRequestKind kind, std::shared_ptr<QelRequestCallback> callback = {});
  int64_t send(const QelRequestData& data);
  std::shared_ptr<TransferRecorder> transfer(
      const std::string& command, const std::string& data,
      const std::function<void(QelRequestData&)>& change = {});

  base::testing::TempFolder folder;
  TestAccessServer server;
  QelContext context;
  std::shared_ptr<TestPhone> phone;
  std::shared_ptr<TestLogin> login;
  std::shared_ptr<TestSessions> sessions;
  std::shared_ptr<TestHeartbeats> heartbeats;
  std::shared_ptr<TestReports> reports;
};
