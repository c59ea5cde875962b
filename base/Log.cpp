#include "base/Log.h"

#include <algorithm>
#include <atomic>
#include <cstdio>
#include <memory>
#include <mutex>

#include "base/Format.h"

namespace base {
namespace {

std::atomic<LogLevel> highestLevel{LogLevel::warning};

struct Hook {
  std::mutex mutex;
  std::shared_ptr<const LogHook> function;
};

Hook& hook() {
  static Hook& only = *std::make_unique<Hook>().release();  // threads log until the very end
  return only;
}

std::string_view fileName(const char* path) {
  const std::string_view text(path);
  return text.substr(text.rfind('/') + 1);
}

/// Much of it was sent by others. It must not pass for further lines, nor be of any length.
std::string harmless(std::string_view text) {
  constexpr size_t kLongest = 4000;
  std::string result(text.substr(0, kLongest));
  std::ranges::replace_if(
      result, [](unsigned char each) { return each < ' '; }, ' ');
  return result;
}

void print(const LogLine& line) {
  const std::string text =
      format("[%s:%u][M:%.*s]%s\n", std::string(fileName(line.place.file_name())).c_str(),
             line.place.line(), static_cast<int>(line.module.size()), line.module.data(),
             harmless(line.text).c_str());
  std::fwrite(text.data(), 1, text.size(), stderr);
}

}  // namespace

void setLogHook(LogHook function) {
  auto next = function ? std::make_shared<const LogHook>(std::move(function)) : nullptr;
  std::lock_guard lock(hook().mutex);
  hook().function.swap(next);
}

void setLogLevel(LogLevel level) {
  highestLevel = level;
}
bool logs(LogLevel level) {
  return level <= highestLevel.load(std::memory_order_relaxed);
}

void log(LogLevel level, std::string_view module, std::string_view text,
         std::source_location place) {
  if (!logs(level)) return;
  std::shared_ptr<const LogHook> function;
  {
    std::lock_guard lock(hook().mutex);
    function = hook().function;
  }
  const LogLine line{level, module, text, place};
  function ? (*function)(line) : print(line);
}

}  // namespace base
