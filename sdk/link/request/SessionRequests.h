#pragma once

#include "sdk/link/core/QelHeartbeats.h"
#include "sdk/link/request/QelRequest.h"

/// The commands that keep the long connection itself alive and measured.

/// The first packet on every session, which sends it itself and reads its response.
class QelHandshakeRequest final : public QelRequest {
 public:
  QelHandshakeRequest(int64_t seqNo, QelContext* context, QelIpType ipType, bool normalSession);

 protected:
  void buildBusiData() override;

 private:
  const QelIpType ipType_;
  const bool normalSession_;
};

/// Also asks for the server's configuration and fetches pushes.
class QelHeartbeatRequest final : public QelRequest {
 public:
  QelHeartbeatRequest(int64_t seqNo, QelContext* context, QelProtocol protocol,
                      QelHeartBeatScene scene);

 protected:
  void buildBusiData() override;
  void onReceiveData(Response* response, const QelDataPtr& data) override;

 private:
  const QelProtocol protocol_;
  const QelHeartBeatScene scene_;
};

/// Keeps a silent connection open and finds out whether it still stands. No body in either
/// direction.
class QelPingRequest final : public QelRequest {
 public:
  QelPingRequest(int64_t seqNo, QelContext* context, base::Millis limit);

  void onTimeout() override;

 protected:
  void onReceiveData(Response*, const QelDataPtr&) override { reportSuccess(); }
};

/// Its frame is sent to servers that are measured. Never queued.
class QelSpeedTestRequest final : public QelRequest {
 public:
  QelSpeedTestRequest(int64_t seqNo, QelContext* context);
};
