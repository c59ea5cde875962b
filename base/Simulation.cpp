#include "base/Simulation.h"

#include <algorithm>
#include <condition_variable>
#include <map>
#include <random>
#include <stdexcept>
#include <thread>
#include <utility>

#include "base/BlockQueue.h"
#include "base/Log.h"
#include "base/RunContext.h"

namespace base {
namespace {

/// Unwinds a waiting block of a killed program. Not a std::exception, so that handlers let it pass.
struct Killed {};

/// More steps than this at one instant mean that somebody posts to himself without end.
constexpr uint64_t kMostStepsAtOnce = 5'000'000;

}  // namespace

/// One thread at a time has the baton and does everything; so nothing here needs a lock but the
/// baton itself. Blocks of all executors run on the stack of whoever has it. A block that waits
/// keeps its stack and passes the baton on.
class Simulation::Machine {
 public:
  class Queue;
  class Time;
  class Chance;

  /// A thread that can have the baton.
  struct Runner {
    std::condition_variable turn;
    bool has = false;
    std::thread thread;
  };

  struct Waiter {
    const std::function<bool()>& condition;
    std::optional<int64_t> deadlineUs;
    Runner* runner;
    Process* process;
    Executor* executor;
    bool held = false;
    bool killed = false;
    /// It waits in a destructor that an exception has called; a second one would end the test.
    bool isUnwinding = std::uncaught_exceptions() > 0;
  };

  explicit Machine(Simulation& world, uint64_t seed);
  ~Machine();

  void drive(std::function<bool()> until, std::optional<int64_t> untilUs);
  bool wait(const std::function<bool()>& condition, std::optional<Millis> limit);
  void kill(const Program& program);

  Simulation& world;
  std::unique_ptr<Time> time;
  std::unique_ptr<Chance> chance;
  std::vector<std::weak_ptr<Queue>> queues;
  std::vector<Program> programs;
  std::map<const Process*, std::string> names;
  int64_t nowUs = 0;
  int64_t wallOffsetMs = 1'700'000'000'000;
  uint64_t steps = 0;

 private:
  struct Choice {
    std::shared_ptr<Queue> queue;
    Waiter* waiter = nullptr;
  };

  void loop(Runner* self);
  void pass(Runner* from, Runner* to);
  void sleep(Runner* runner);
  Runner* spare();
  bool finished();
  bool finishDying(Runner* self);
  std::optional<Choice> choose();
  bool advance();
  void run(const std::shared_ptr<Queue>& queue);
  void resume(Runner* self, Waiter* waiter);
  void reportStuck();

  std::mutex baton_;
  Runner driver_;
  std::vector<std::unique_ptr<Runner>> runners_;
  std::vector<Runner*> idle_;
  std::vector<Waiter*> waiters_;
  std::vector<Program> dying_;
  std::function<bool()> until_;
  std::optional<int64_t> untilUs_;
  bool reached_ = false;
  bool ending_ = false;
  uint64_t stepsNow_ = 0;
  std::exception_ptr failure_;
};

class Simulation::Machine::Time final : public Clock {
 public:
  explicit Time(const Machine& machine) : machine_(machine) {}
  int64_t wallMs() const override { return machine_.wallOffsetMs + machine_.nowUs / 1000; }
  int64_t monotonicUs() const override { return machine_.nowUs; }

 private:
  const Machine& machine_;
};

class Simulation::Machine::Chance final : public RandomSource {
 public:
  explicit Chance(uint64_t seed) : engine_(seed) {}
  bool fill(void* bytes, size_t size) override {
    auto* to = static_cast<char*>(bytes);
    for (size_t done = 0; done < size; done += 8) {
      const uint64_t number = engine_();
      std::copy_n(reinterpret_cast<const char*>(&number), std::min<size_t>(8, size - done),
                  to + done);
    }
    return true;
  }

 private:
  std::mt19937_64 engine_;
};

class Simulation::Machine::Queue final : public Executor {
 public:
  Queue(Machine& machine, std::string name, bool serial, Process* owner)
      : serial(serial), owner(owner), machine_(machine), name_(std::move(name)) {}

  void post(Block block) override {
    if (closed_) return;
    blocks.push(std::move(block));
    if (!self) self = std::static_pointer_cast<Queue>(weak_from_this().lock());
  }
  Delayed postAfter(Millis delay, Block block) override {
    if (closed_) return {};
    const int64_t due = machine_.nowUs + std::chrono::microseconds(delay).count();
    return blocks.pushAt(due, std::move(block));
  }
  bool cancel(const Delayed& delayed) override { return blocks.cancel(delayed) != nullptr; }
  void stop() override {
    const auto last = std::move(self);
    closed_ = true;
    const auto dropped = blocks.clear();
    if (busy > 0 && !isCurrent()) machine_.wait([this] { return busy == 0; }, std::nullopt);
  }
  const std::string& name() const override { return name_; }

  /// Drops everything of a killed program.
  void close() {
    closed_ = true;
    const auto dropped = blocks.clear();
    const auto last = std::move(self);
  }
  bool canRun() const { return blocks.hasReady() && (!serial || busy == 0); }

  BlockQueue blocks;
  std::shared_ptr<Queue> self;  // held while blocks are ready
  const bool serial;
  int busy = 0;
  Process* const owner;

 private:
  Machine& machine_;
  const std::string name_;
  bool closed_ = false;
};

Simulation::Machine::Machine(Simulation& simulation, uint64_t seed)
    : world(simulation),
      time(std::make_unique<Time>(*this)),
      chance(std::make_unique<Chance>(seed)) {}

Simulation::Machine::~Machine() {
  for (const Program& program : std::vector<Program>(programs)) {
    try {
      kill(program);
    } catch (const std::exception&) {
      // Reported to the test when it happened; what is left of the program has unwound.
    }
  }
  {
    std::lock_guard lock(baton_);
    ending_ = true;
    for (const auto& runner : runners_) runner->turn.notify_one();
  }
  for (const auto& runner : runners_) runner->thread.join();
}

void Simulation::Machine::sleep(Runner* runner) {
  std::unique_lock lock(baton_);
  runner->turn.wait(lock, [&] { return runner->has || ending_; });
}

void Simulation::Machine::pass(Runner* from, Runner* to) {
  {
    std::lock_guard lock(baton_);
    from->has = false;
    to->has = true;
    to->turn.notify_one();
  }
  sleep(from);
}

Simulation::Machine::Runner* Simulation::Machine::spare() {
  if (!idle_.empty()) {
    Runner* const runner = idle_.back();
    idle_.pop_back();
    return runner;
  }
  runners_.push_back(std::make_unique<Runner>());
  Runner* const runner = runners_.back().get();
  runner->thread = std::thread([this, runner] {
    sleep(runner);
    loop(runner);
  });
  return runner;
}

void Simulation::Machine::drive(std::function<bool()> until, std::optional<int64_t> untilUs) {
  until_ = std::move(until);
  untilUs_ = untilUs;
  reached_ = false;
  stepsNow_ = 0;
  driver_.has = true;
  pass(&driver_, spare());
  until_ = nullptr;
  if (failure_) std::rethrow_exception(std::exchange(failure_, nullptr));
}

void Simulation::Machine::loop(Runner* self) {
  while (!ending_) {
    if (finishDying(self)) continue;
    if (failure_ || finished()) {
      idle_.push_back(self);
      pass(self, &driver_);
      continue;
    }
    const auto next = choose();
    if (!next) {
      if (!advance()) reached_ = true;
      continue;
    }
    ++steps;
    if (++stepsNow_ > kMostStepsAtOnce) {
      failure_ = std::make_exception_ptr(std::logic_error("simulation: time stands still"));
      continue;
    }
    next->waiter ? resume(self, next->waiter) : run(next->queue);
  }
}

bool Simulation::Machine::finished() {
  return reached_ || (until_ && until_()) || (untilUs_ && nowUs >= *untilUs_ && !choose());
}

std::optional<Simulation::Machine::Choice> Simulation::Machine::choose() {
  std::vector<Choice> choices;
  std::erase_if(queues, [](const auto& queue) { return queue.expired(); });
  for (const auto& weak : queues) {
    const auto queue = weak.lock();
    queue->blocks.promote(nowUs);
    if (queue->canRun()) choices.push_back({queue});
  }
  for (Waiter* waiter : waiters_) {
    const RunContext context(waiter->process, waiter->executor);
    waiter->held = waiter->condition();
    if (waiter->held || (waiter->deadlineUs && *waiter->deadlineUs <= nowUs)) {
      choices.push_back({nullptr, waiter});
    }
  }
  if (choices.empty()) return std::nullopt;
  return choices[choices.size() == 1 ? 0 : chance->below(choices.size())];
}

bool Simulation::Machine::advance() {
  std::optional<int64_t> next;
  const auto consider = [&](std::optional<int64_t> due) {
    if (due && (!next || *due < *next)) next = due;
  };
  for (const auto& weak : queues) {
    if (const auto queue = weak.lock(); queue && (!queue->serial || queue->busy == 0)) {
      consider(queue->blocks.nextDueUs());
    }
  }
  for (const Waiter* waiter : waiters_) consider(waiter->deadlineUs);
  if (!next) {
    if (until_ || !untilUs_) reportStuck();
    if (untilUs_) nowUs = std::max(nowUs, *untilUs_);
    return false;
  }
  if (untilUs_ && *next > *untilUs_) {
    nowUs = *untilUs_;
    return false;
  }
  nowUs = std::max(nowUs, *next);
  stepsNow_ = 0;
  return true;
}

void Simulation::Machine::reportStuck() {
  if (waiters_.empty()) return;
  std::string stuck;
  for (const Waiter* waiter : waiters_) {
    stuck += ' ' + names[waiter->process] + '/' + waiter->executor->name();
  }
  failure_ = std::make_exception_ptr(
      std::logic_error("simulation: these executors wait for something that never comes:" + stuck));
}

void Simulation::Machine::run(const std::shared_ptr<Queue>& queue) {
  const size_t place = queue->serial ? 0 : chance->below(queue->blocks.readyCount());
  Block block = queue->blocks.take(place);
  ++queue->busy;
  try {
    const RunContext context(queue->owner, queue.get());
    block();
    block = nullptr;
  } catch (const Killed&) {
    const RunContext context(queue->owner, queue.get());
    block = nullptr;
  } catch (...) {
    failure_ = std::current_exception();
  }
  --queue->busy;
  if (!queue->blocks.hasReady()) {
    const RunContext context(queue->owner, nullptr);
    const auto last = std::move(queue->self);
  }
}

bool Simulation::Machine::wait(const std::function<bool()>& condition,
                               std::optional<Millis> limit) {
  if (condition()) return true;
  if (!RunContext::executor()) {
    throw std::logic_error("simulation: only blocks can wait; the test drives the machine");
  }
  Waiter waiter{condition, std::nullopt, nullptr, RunContext::process(), RunContext::executor()};
  if (limit) waiter.deadlineUs = nowUs + std::chrono::microseconds(*limit).count();
  const auto self = std::find_if(runners_.begin(), runners_.end(), [](const auto& runner) {
    return runner->thread.get_id() == std::this_thread::get_id();
  });
  waiter.runner = self->get();
  waiters_.push_back(&waiter);
  pass(waiter.runner, spare());
  if (!waiter.killed) return waiter.held;
  if (waiter.isUnwinding) return condition();
  throw Killed{};
}

void Simulation::Machine::resume(Runner* self, Waiter* waiter) {
  std::erase(waiters_, waiter);
  idle_.push_back(self);
  pass(self, waiter->runner);
}

void Simulation::Machine::kill(const Program& program) {
  if (std::find(programs.begin(), programs.end(), program) == programs.end()) return;
  dying_.push_back(program);
  std::erase(programs, program);
  if (RunContext::process() == program.get()) throw Killed{};
  // The test may itself run on the real main executor, so only the process tells it from a block.
  if (!RunContext::process()) drive([this] { return dying_.empty(); }, nowUs);
}

/// Takes one step in ending killed programs; false when there is none.
bool Simulation::Machine::finishDying(Runner* self) {
  if (dying_.empty()) return false;
  const Program program = dying_.front();
  const auto killWaiter = [&](bool isUnwinding) {
    const auto waiter = std::ranges::find_if(waiters_, [&](const Waiter* each) {
      return each->process == program.get() && each->isUnwinding == isUnwinding;
    });
    if (waiter == waiters_.end()) return false;
    (*waiter)->killed = true;
    resume(self, *waiter);
    return true;
  };
  if (killWaiter(false)) return true;
  {
    const RunContext context(program.get(), nullptr);
    for (const auto& weak : std::vector(queues)) {
      if (const auto queue = weak.lock(); queue && queue->owner == program.get()) queue->close();
    }
  }
  // These go on to their end, so what they wait for must have been dropped.
  if (killWaiter(true)) return true;
  const RunContext context(program.get(), nullptr);
  program->dropShared();
  program->setMain(nullptr);
  std::erase(dying_, program);
  return true;
}

Simulation::Simulation(uint64_t seed) : machine_(std::make_unique<Machine>(*this, seed)) {}
Simulation::~Simulation() = default;

Simulation::Program Simulation::start(std::string name) {
  const Program program = std::make_shared<Process>(*this);
  machine_->programs.push_back(program);
  machine_->names[program.get()] = std::move(name);
  return program;
}

void Simulation::kill(const Program& program) {
  machine_->kill(program);
}

void Simulation::post(const Program& program, Block block) {
  program->main()->post(std::move(block));
}

void Simulation::call(const Program& program, Block block) {
  bool ended = false;
  post(program, [&] {
    block();
    ended = true;
  });
  machine_->drive([&] { return ended; }, std::nullopt);
}

void Simulation::run() {
  machine_->drive(nullptr, std::nullopt);
}

void Simulation::runFor(Millis time) {
  machine_->drive(nullptr, machine_->nowUs + std::chrono::microseconds(time).count());
}

bool Simulation::runUntil(const std::function<bool()>& condition, Millis limit) {
  machine_->drive(condition, machine_->nowUs + std::chrono::microseconds(limit).count());
  return condition();
}

void Simulation::setWallMs(int64_t ms) {
  machine_->wallOffsetMs = ms - machine_->nowUs / 1000;
}

uint64_t Simulation::steps() const {
  return machine_->steps;
}
const Clock& Simulation::clock() const {
  return *machine_->time;
}
RandomSource& Simulation::random() {
  return *machine_->chance;
}

ExecutorPtr Simulation::makeSerial(std::string name) {
  auto queue =
      std::make_shared<Machine::Queue>(*machine_, std::move(name), true, RunContext::process());
  machine_->queues.push_back(queue);
  return queue;
}

ExecutorPtr Simulation::makeConcurrent(std::string name) {
  auto queue =
      std::make_shared<Machine::Queue>(*machine_, std::move(name), false, RunContext::process());
  machine_->queues.push_back(queue);
  return queue;
}

bool Simulation::wait(const std::function<bool()>& condition, std::optional<Millis> limit) {
  return machine_->wait(condition, limit);
}

}  // namespace base
