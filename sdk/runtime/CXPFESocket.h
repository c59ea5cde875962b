#pragma once

#include <cstdint>
#include <memory>

#include "base/Clock.h"
#include "sdk/runtime/XpSocket.h"
#include "sdk/runtime/xpfe.h"

class CXPFESocketSink {
 public:
  virtual ~CXPFESocketSink() = default;
  virtual void OnRecv() = 0;
  virtual void OnSend() = 0;
  /// The descriptor is closed by now.
  virtual void OnClose() = 0;
  virtual void OnTimeout() {}
};

/// One descriptor and its events. Belongs to the I/O task whose call made it; everything happens
/// there. The sink may destroy the socket in any of its calls.
class CXPFESocket {
 public:
  explicit CXPFESocket(CXPFESocketSink* sink);
  ~CXPFESocket();
  CXPFESocket(const CXPFESocket&) = delete;
  CXPFESocket& operator=(const CXPFESocket&) = delete;

  void Attach(int64_t descriptor);
  /// Gives the descriptor away, still open.
  int64_t Detach();
  bool Close();
  int64_t Descriptor() const { return descriptor_; }
  /// Why the socket was closed, in the phone's numbers; 0 for an orderly end.
  int LastError() const { return lastError_; }

  /// Reading stays wanted until removed, writing is told once.
  bool SelectEvent(int events, bool remove);
  /// One event, or OnTimeout when none comes in time.
  bool SelectEventOnce(int events, base::Millis timeout);

 private:
  xpfe::Callback Watcher();
  void Fired(int events);
  void Read();
  void CloseAndTell(int error);

  CXPFESocketSink* const sink_;
  const std::shared_ptr<xpfe> pump_;
  /// Lets an event that is on its way find out that the socket has gone.
  const std::shared_ptr<CXPFESocket*> self_;
  int64_t descriptor_ = -1;
  int lastError_ = 0;
};
