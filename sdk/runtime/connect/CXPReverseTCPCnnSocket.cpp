#include "sdk/runtime/connect/CXPReverseTCPCnnSocket.h"

#include "sdk/runtime/XpSocket.h"
#include "sdk/runtime/XpSystem.h"

/// Takes the creator's answer on any thread and moves it to the socket's task. An answer that comes
/// too late is closed.
class CXPReverseTCPCnnSocket::Inbox final : public CXPIReverseTcpSocketCreaterSink,
                                            public std::enable_shared_from_this<Inbox> {
 public:
  Inbox(CXPReverseTCPCnnSocket* owner, CScopePtr<CXPTaskIO> task)
      : owner_(owner), task_(std::move(task)) {}

  void OnCreatReverseTcpSocket(bool ok, int64_t descriptor, uint32_t cookie) override {
    CXPTaskBase::Run(task_, shared_from_this(), [=, self = shared_from_this()] {
      if (self->owner_) {
        self->owner_->Delivered(ok, descriptor, cookie);
      } else {
        xpsocket_close(descriptor);
      }
    });
  }
  /// On the task, as everything of the socket.
  void Leave() { owner_ = nullptr; }

 private:
  CXPReverseTCPCnnSocket* owner_;
  const CScopePtr<CXPTaskIO> task_;
};

CXPReverseTCPCnnSocket::CXPReverseTCPCnnSocket(std::shared_ptr<CXPIReverseTcpSocketCreater> creator,
                                               CScopePtr<CXPTaskIO> task)
    : creator_(std::move(creator)), inbox_(std::make_shared<Inbox>(this, std::move(task))) {}

CXPReverseTCPCnnSocket::~CXPReverseTCPCnnSocket() {
  if (creator_) creator_->Cancel(cookie_);
  inbox_->Leave();
  xpsocket_close(descriptor_);
}

bool CXPReverseTCPCnnSocket::Connect(const std::string& host, uint16_t port, base::Millis timeout) {
  if (!creator_) return false;
  cookie_ = static_cast<uint32_t>(xp_rand());
  creator_->Request(host, port, cookie_, inbox_, timeout);
  return true;
}

void CXPReverseTCPCnnSocket::Delivered(bool ok, int64_t descriptor, uint32_t cookie) {
  if (!sink_ || cookie != cookie_) {
    xpsocket_close(descriptor);
    return;
  }
  xpsocket_close(std::exchange(descriptor_, descriptor));
  sink_->OnConnected(ok && xpsocket_isvalid(descriptor), *this, false);
}
