#pragma once

#include <memory>
#include <string>

#include "base/Process.h"

namespace base {

/// A machine in a test: programs run in it block by block, in an order drawn from the seed, under a
/// clock that jumps to the next due time. The same seed gives the same run. Only one block runs at
/// any moment; a block that waits lets the others go on. Drive it from the test's own thread.
///
///   Simulation machine(seed);
///   auto phone = machine.start("phone");
///   machine.post(phone, [] { shared<Uploads>()->begin(); });
///   machine.runUntil([&] { return uploaded; }, 10min);
///   machine.kill(phone);
class Simulation final : public World {
 public:
  using Program = std::shared_ptr<Process>;

  explicit Simulation(uint64_t seed);
  ~Simulation() override;

  /// A new program with its own shared objects and executors.
  Program start(std::string name);
  /// Ends the program where it stands: queued blocks and shared objects are dropped, waiting blocks
  /// unwind. Allowed from the test and from the blocks of other programs; a program that kills
  /// itself does not return from the call.
  void kill(const Program& program);

  /// Posts to the program's main executor.
  void post(const Program& program, Block block);
  /// The same, and runs the machine until the block has ended.
  void call(const Program& program, Block block);

  /// Runs until nothing is left to do now or later. A block that waits for ever is reported by a
  /// std::logic_error that names its executor.
  void run();
  void runFor(Millis time);
  /// False when the limit passed first, or nothing was left to do.
  bool runUntil(const std::function<bool()>& condition, Millis limit);

  /// Moves the wall clock alone, as a person who sets it does.
  void setWallMs(int64_t ms);
  uint64_t steps() const;

  const Clock& clock() const override;
  /// Also for tests that draw their faults.
  RandomSource& random() override;
  ExecutorPtr makeSerial(std::string name) override;
  ExecutorPtr makeConcurrent(std::string name) override;
  bool wait(const std::function<bool()>& condition, std::optional<Millis> limit) override;
  void wakeWaiters() override {}

 private:
  class Machine;
  std::unique_ptr<Machine> machine_;
};

}  // namespace base
