#pragma once

#include <sys/resource.h>
#include <time.h>

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <fstream>
#include <string>

#include "base/Clock.h"

/// What the benchmarks share: how long something takes, and how that compares with the plain limit.

template <class Work>
double seconds(const Work& work) {
  const int64_t begin = base::clock().monotonicUs();
  work();
  return static_cast<double>(base::clock().monotonicUs() - begin) / 1e6;
}

/// Whether the run only shows that the benchmark still works.
inline bool isShortRun() {
  static const bool isShort = std::getenv("ZELVAR_SHORT") != nullptr;
  return isShort;
}

/// How often a measurement is repeated for its best time.
inline int roundsOr(int usual) {
  return isShortRun() ? 1 : usual;
}

/// How many things a benchmark works with.
inline int amountOr(int usual) {
  return isShortRun() ? std::max(usual / 50, 2) : usual;
}

/// Amount per second, the best of some rounds.
template <class Work>
double best(double amount, const Work& work) {
  double shortest = 1e9;
  for (int round = roundsOr(5); round > 0; --round) shortest = std::min(shortest, seconds(work));
  return amount / shortest;
}

inline double clockMilliseconds(clockid_t clock) {
  timespec time{};
  clock_gettime(clock, &time);
  return static_cast<double>(time.tv_sec) * 1e3 + static_cast<double>(time.tv_nsec) / 1e6;
}

/// The processor time of this thread, which a busy machine does not stretch.
inline double threadMilliseconds() {
  return clockMilliseconds(CLOCK_THREAD_CPUTIME_ID);
}

/// The memory that this program has now.
inline double residentMegabytes() {
  std::ifstream facts("/proc/self/statm");
  long total = 0;
  long resident = 0;
  facts >> total >> resident;
  return static_cast<double>(resident) * 4096 / 1e6;
}

/// The most memory that this program has had.
inline double megabytes() {
  rusage usage{};
  getrusage(RUSAGE_SELF, &usage);
  return static_cast<double>(usage.ru_maxrss) / 1024;
}

inline void run(const std::string& command) {
  if (std::system(command.c_str()) != 0) std::abort();
}

/// A figure beside the plain limit's of the same run, both rates ("MB/s") or both times ("ms").
/// tools/benchmarks knows the line by its end: how fast it is in parts of the limit.
inline void printRatio(const std::string& what, const std::string& unit, double figure,
                       const char* limitName, double limit) {
  const double ratio = unit.ends_with("/s") ? figure / limit : limit / figure;
  std::printf("%-36s %9.2f %s  %s %.2f  ratio %.2f\n", what.c_str(), figure, unit.c_str(),
              limitName, limit, ratio);
}

/// Runs both in turns, so that a busy machine slows both, and prints the best time of each.
template <class Ours, class Limit>
void compare(const char* what, const char* limitName, const Ours& ours, const Limit& limit,
             int rounds = 5) {
  double best = 1e9;
  double plain = 1e9;
  for (int round = roundsOr(rounds); round > 0; --round) {
    plain = std::min(plain, seconds(limit));
    best = std::min(best, seconds(ours));
  }
  printRatio(what, "ms", best * 1e3, limitName, plain * 1e3);
}
