#include "sdk/runtime/CXPFESocket.h"

#include "sdk/runtime/CXPTaskIO.h"
#include "sdk/runtime/XpLog.h"

CXPFESocket::CXPFESocket(CXPFESocketSink* sink)
    : sink_(sink), pump_(CXPTaskIO::GetCurrentPump()), self_(std::make_shared<CXPFESocket*>(this)) {
  if (!pump_) xpsyslog(XPLogLevel::error, "fevent", __LINE__, "a socket needs an I/O task!");
}

CXPFESocket::~CXPFESocket() {
  *self_ = nullptr;
  Close();
}

void CXPFESocket::Attach(int64_t descriptor) {
  Close();
  descriptor_ = descriptor;
  lastError_ = 0;
}

int64_t CXPFESocket::Detach() {
  if (pump_) pump_->Unset(descriptor_, XPEvent::kAll);
  return std::exchange(descriptor_, -1);
}

bool CXPFESocket::Close() {
  return xpsocket_close(Detach());
}

bool CXPFESocket::SelectEvent(int events, bool remove) {
  if (!pump_ || !xpsocket_isvalid(descriptor_)) return false;
  if (remove) return pump_->Unset(descriptor_, events) == 0;
  if (pump_->IsAdded(descriptor_)) return pump_->Set(descriptor_, events) == 0;
  return pump_->Add(descriptor_, events, events & ~XPEvent::kWrite, Watcher()) == 0;
}

bool CXPFESocket::SelectEventOnce(int events, base::Millis timeout) {
  if (!pump_ || !xpsocket_isvalid(descriptor_)) return false;
  pump_->Unset(descriptor_, XPEvent::kAll);
  return pump_->AddOnce(descriptor_, events, timeout, Watcher()) == 0;
}

xpfe::Callback CXPFESocket::Watcher() {
  return [self = self_](int events) {
    if (*self) (*self)->Fired(events);
  };
}

void CXPFESocket::Fired(int events) {
  // Each step may close or destroy the socket; then the event has been told.
  const auto self = self_;
  const int64_t descriptor = descriptor_;
  const auto isOpen = [&] { return *self && descriptor_ == descriptor; };

  if (events & XPEvent::kError) return CloseAndTell(xpsocket_takeerror(descriptor_));
  if (events & XPEvent::kRead) Read();
  if (isOpen() && (events & XPEvent::kWrite)) sink_->OnSend();
  if (isOpen() && (events & XPEvent::kTimeout)) sink_->OnTimeout();
}

void CXPFESocket::Read() {
  if (xpsocket_getunreaddatalen(descriptor_) > 0) return sink_->OnRecv();
  // Readable with nothing to read: the end, a failure, or somebody has read it already.
  char byte;
  const XPTransfer look = xpsocket_peek(descriptor_, &byte, 1);
  if (look.bytes == 0 && !look.wouldBlock()) CloseAndTell(look.error);
}

void CXPFESocket::CloseAndTell(int error) {
  Close();
  lastError_ = error;
  sink_->OnClose();
}
