#pragma once

#include <QStringList>
#include <atomic>
#include <unordered_map>

#include "sdk/crash/capture/Backtrace.h"
#include "sdk/crash/capture/TolmBinaryImageCollector.h"

/// One frame of a stack.
struct TolmCrashAddrInfo {
  int index = 0;
  uint64_t addr = 0;
  std::string moduleName;
  /// "symbol + distance", or "image base + offset".
  std::string lineStr;
  /// From the image's base, without the lowest four bits.
  uint64_t offset = 0;

  std::string getFullStackLine() const;
};

struct TolmThreadInfo {
  bool isCrashThread = false;
  int threadIndex = 0;
  std::string threadName;
  /// The innermost first.
  std::vector<TolmCrashAddrInfo> threadStacks;

  /// The same for the same place in the same build, wherever the images were loaded.
  std::string getCurrThreadUUID() const;
  std::string getCurrThreadStackLines() const;
  bool runsThrough(const QStringList& images) const;
  std::string description() const;
};

/// Reads the stacks of all threads and names their frames. Made for one capture, on the thread that
/// captures.
class TolmStackCollector {
 public:
  /// Looks up symbols in the program itself too, not only in its libraries.
  static inline std::atomic<bool> needSymbol = false;

  /// The crashed thread is not asked: it has left its stack in `trace`.
  std::vector<TolmThreadInfo> collectThreads(pid_t crashed = 0, const tolm::Backtrace& trace = {});
  /// Addresses outside all images are left out.
  std::vector<TolmCrashAddrInfo> createAddrInfos(const std::vector<uintptr_t>& addresses);
  const TolmBinaryImageCollector& images() const { return images_; }

 private:
  std::string lineOf(uint64_t address, const TolmMachImageInfo& image);

  const TolmBinaryImageCollector images_;
  std::unordered_map<uint64_t, std::string> lines_;
};
