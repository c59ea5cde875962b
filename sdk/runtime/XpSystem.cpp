#include "sdk/runtime/XpSystem.h"

#include <sys/syscall.h>
#include <unistd.h>

#include <atomic>
#include <cstdlib>

#include "base/Process.h"
#include "base/Wait.h"

namespace {

/// The state of the generator; each program has one, so that a seeded run repeats.
struct Chance {
  std::atomic<uint32_t> state{static_cast<uint32_t>(base::random().next())};
};

timeval toTimeval(int64_t microseconds) {
  return {.tv_sec = microseconds / 1'000'000, .tv_usec = microseconds % 1'000'000};
}

int digitOf(char c) {
  if (c >= '0' && c <= '9') return c - '0';
  if (c >= 'a' && c <= 'f') return c - 'a' + 10;
  if (c >= 'A' && c <= 'F') return c - 'A' + 10;
  return 16;
}

}  // namespace

int64_t xp_gettickcount() {
  return base::clock().monotonicMs();
}

int64_t xp_time() {
  return base::clock().wallSeconds();
}

std::tm xp_localtime(int64_t seconds) {
  const std::time_t time = seconds;
  std::tm local{};
  ::localtime_r(&time, &local);
  return local;
}

timeval xp_gettimeofday() {
  return toTimeval(xp_gettickcount() * 1000);
}

timeval xp_gettimeofday4unix() {
  return toTimeval(base::clock().wallMs() * 1000);
}

void xp_msleep(uint32_t milliseconds) {
  base::pause(base::Millis(milliseconds));
}

int xp_rand() {
  std::atomic<uint32_t>& state = base::shared<Chance>()->state;
  uint32_t old = state.load(std::memory_order_relaxed);
  uint32_t next = 0;
  do {
    next = old * 214013 + 2531011;
  } while (!state.compare_exchange_weak(old, next, std::memory_order_relaxed));
  return static_cast<int>(next >> 16 & 0x7FFF);
}

bool xp_str2uint32(std::string_view text, uint32_t& number) {
  number = 0;
  if (text.empty()) return false;
  const auto skipBlanks = [&] {
    text.remove_prefix(std::min(text.find_first_not_of(' '), text.size()));
  };
  skipBlanks();
  if (text.starts_with('+')) text.remove_prefix(1);
  int radix = 10;
  if (text.starts_with("0x") || text.starts_with("0X")) {
    text.remove_prefix(2);
    radix = 16;
  }
  bool fits = true;
  while (!text.empty() && digitOf(text.front()) < radix) {
    const uint64_t next = uint64_t{number} * radix + digitOf(text.front());
    fits = fits && next <= UINT32_MAX;
    number = static_cast<uint32_t>(next);
    text.remove_prefix(1);
  }
  skipBlanks();
  return fits && text.empty();
}

int64_t xp_strtoll(const std::string& text, int base) {
  return std::strtoll(text.c_str(), nullptr, base);
}

std::string xp_uint642str(uint64_t number) {
  return std::to_string(number);
}

uint64_t xpthread_selfid() {
  return static_cast<uint64_t>(syscall(SYS_gettid));
}

std::string xpthread_getname() {
  const auto executor = base::Executor::current();
  return executor ? executor->name() : std::string();
}
