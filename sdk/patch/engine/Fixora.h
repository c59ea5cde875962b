#pragma once

#include <QVariant>
#include <atomic>
#include <memory>
#include <mutex>

/// Hears what the patch engine reports, on the thread that reports. What it does not override goes
/// to the log.
class FixoraDelegate {
 public:
  virtual ~FixoraDelegate() = default;

  virtual void deDaduvLog(const QString& line);
  /// The types are those of patch::ExceptionType.
  virtual void FixoraException(const QString& message, int64_t exceptionType);
  virtual void deDaduvError(const QString& error);
  /// A script is about to run in place of the method.
  virtual void tzOverideFunAreRuning(const QVariant& /*receiver*/, const QString& /*selector*/) {}
};

/// The app's one way to the hot-patch engine. It runs whatever text it is given: the caller answers
/// for where that comes from. Started on the main thread; otherwise any thread.
class Fixora {
 public:
  static constexpr float sdkVersion = 1;

  static const std::shared_ptr<Fixora>& shareInstance();
  Fixora();

  /// Held weakly.
  void setDelegate(std::weak_ptr<FixoraDelegate> delegate);
  void startJTEngine();
  bool haveStated() const { return haveStated_; }

  /// At once, or later on the global queue. Before the start the script is dropped and reported.
  void addDEDaduvWithJScript(const QString& script, bool nowAdd);
  /// Makes every replaced method behave as before, unless `isOCReset`.
  void resetAllPatch(bool isOCReset, bool now);

 private:
  /// Never null.
  std::shared_ptr<FixoraDelegate> delegate() const;
  bool checkShouldStart() const;

  std::atomic<bool> haveStated_ = false;
  mutable std::mutex mutex_;
  std::weak_ptr<FixoraDelegate> delegate_;
};
