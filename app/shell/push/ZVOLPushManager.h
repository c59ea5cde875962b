#pragma once

#include <memory>

#include "sdk/link/facade/QelDelegates.h"

/// Receives the pushes of the long connection, and a second later runs what shell::features() has
/// for their message type. On the main thread.
class ZVOLPushManager final : public QelPushDelegate {
 public:
  static const std::shared_ptr<ZVOLPushManager>& sharedInstance();

  /// Damaged and unknown pushes are ignored.
  void didPushArrived(const QByteArray& data) override;
};
