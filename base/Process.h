#pragma once

#include <memory>
#include <mutex>
#include <optional>
#include <typeindex>
#include <unordered_map>
#include <vector>

#include "base/Clock.h"
#include "base/Executor.h"
#include "base/RandomSource.h"

namespace base {

/// The machine that programs run on: the real one, or a simulated one with its own time.
class World {
 public:
  virtual ~World() = default;

  virtual const Clock& clock() const = 0;
  virtual RandomSource& random() = 0;
  virtual ExecutorPtr makeSerial(std::string name) = 0;
  virtual ExecutorPtr makeConcurrent(std::string name) = 0;
  virtual bool wait(const std::function<bool()>& condition, std::optional<Millis> limit) = 0;
  virtual void wakeWaiters() = 0;
};

/// One running program: its main and global executors and its shared objects. A real run has
/// exactly one, which is never taken down. A simulation runs several and can kill each at any
/// moment.
class Process {
 public:
  explicit Process(World& world);
  ~Process();
  Process(const Process&) = delete;
  Process& operator=(const Process&) = delete;

  World& world() const { return world_; }
  ExecutorPtr main();
  ExecutorPtr global();
  /// Called once at start, before anybody asks for the main executor.
  void setMain(ExecutorPtr executor);

  template <class T>
  const std::shared_ptr<T>& shared();

  /// Takes down all shared objects, the youngest first.
  void dropShared();

  /// The program whose code is running on this thread.
  static Process& current();

 private:
  struct Slot {
    std::once_flag once;
    std::shared_ptr<void> object;
    std::shared_ptr<void> typed;  // holds the shared_ptr<T> that callers get a reference to
  };

  Slot& slot(std::type_index type);
  void remember(std::type_index type);

  World& world_;
  std::mutex mutex_;
  ExecutorPtr main_;
  ExecutorPtr global_;
  std::unordered_map<std::type_index, std::unique_ptr<Slot>> slots_;
  std::vector<std::type_index> order_;
};

/// The process-wide instance of T, made on first use.
template <class T>
const std::shared_ptr<T>& shared() {
  return Process::current().shared<T>();
}

template <class T>
const std::shared_ptr<T>& Process::shared() {
  Slot& place = slot(typeid(T));
  std::call_once(place.once, [&] {
    auto object = std::make_shared<std::shared_ptr<T>>(std::make_shared<T>());
    place.typed = object;
    remember(typeid(T));
  });
  return *static_cast<std::shared_ptr<T>*>(place.typed.get());
}

}  // namespace base
