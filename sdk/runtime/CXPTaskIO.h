#pragma once

#include "sdk/runtime/CXPTaskBase.h"

class xpfe;

/// A task whose thread also serves sockets: those made in its calls belong to it, and their events
/// arrive on it.
class CXPTaskIO final : public CXPTaskBase {
 public:
  explicit CXPTaskIO(std::string name);

  /// The pump of the I/O task whose call is running; null elsewhere.
  static std::shared_ptr<xpfe> GetCurrentPump();

 protected:
  base::ExecutorPtr MakeExecutor() override;

 private:
  std::shared_ptr<xpfe> pump_;
};
