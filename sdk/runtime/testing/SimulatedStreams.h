#pragma once

#include <memory>

#include "base/net/StreamTransport.h"
#include "sdk/runtime/testing/SimulatedProgram.h"

namespace runtime {

/// Carries a program's base::Stream connections over the simulated network.
class SimulatedStreams final : public base::StreamTransport {
 public:
  explicit SimulatedStreams(std::weak_ptr<SimulatedProgram> program)
      : program_(std::move(program)) {}

  std::unique_ptr<base::Stream> open(std::string host, uint16_t port,
                                     base::StreamEvents events) override;

 private:
  const std::weak_ptr<SimulatedProgram> program_;
  base::ExecutorPtr executor_;
};

}  // namespace runtime
