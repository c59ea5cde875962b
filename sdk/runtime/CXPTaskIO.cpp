#include "sdk/runtime/CXPTaskIO.h"

#include "sdk/runtime/net/Network.h"
#include "sdk/runtime/xpfe.h"

CXPTaskIO::CXPTaskIO(std::string name)
    : CXPTaskBase(std::move(name)), pump_(std::make_shared<xpfe>()) {}

std::shared_ptr<xpfe> CXPTaskIO::GetCurrentPump() {
  const auto task = std::dynamic_pointer_cast<CXPTaskIO>(GetCurrentTask());
  return task ? task->pump_ : nullptr;
}

base::ExecutorPtr CXPTaskIO::MakeExecutor() {
  return runtime::Network::current().makeExecutor(GetName(), pump_);
}
