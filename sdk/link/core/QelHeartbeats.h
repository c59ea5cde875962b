#pragma once

#include <cstdint>

#include "sdk/link/core/QelRunMode.h"

namespace NEWZMF_PROTOCAL {
struct ZmfDownstream;
}

/// Why a heartbeat is sent; the server learns it.
enum class QelHeartBeatScene : int32_t {
  FirstLaunch = 1,
  Available = 2,
  /// The periodic one in the foreground; also asks for the configuration.
  Periodic = 3,
  EnterForeground = 5,
  Background = 6,
  AvailableAgain = 7,
  Repeat = 8,
};

/// The heartbeat, as the rest of the link sees it; the heartbeat manager implements it.
class QelHeartbeats {
 public:
  virtual ~QelHeartbeats() = default;

  virtual void start(QelHeartBeatScene scene) = 0;
  virtual void stop() = 0;
  virtual void fireHeartbeat(QelHeartBeatScene scene) = 0;
  virtual void setRunMode(QELCLOUD_PROTOCAL::QEL_RUNMODE mode) = 0;
  /// The heartbeat request hands its response over. Never null.
  virtual void handleHeartbeatResponse(const NEWZMF_PROTOCAL::ZmfDownstream& response,
                                       bool fromCurrentSession) = 0;
};
