#include "sdk/link/log/QelLogger.h"

#include <algorithm>
#include <cstdio>
#include <ctime>

#include "base/Format.h"
#include "base/Process.h"
#include "base/Text.h"
#include "sdk/link/wire/QelLog.h"
#include "sdk/runtime/XpLog.h"
#include "sdk/runtime/XpSystem.h"

namespace {

constexpr size_t kLongestLine = 10'239;
constexpr size_t kMostWaitingLines = 200;
constexpr auto kWriteInterval = base::Millis(10'000);
constexpr QelLogLevel kVerbose = 4;
constexpr const char* kRuntimeModule = "runtime";

std::string threadName() {
  const base::ExecutorPtr executor = base::Executor::current();
  return executor ? executor->name() : std::string();
}

/// "run" of "void QelSession::run(int)".
std::string nameOfFunction(std::string_view signature) {
  const auto opensArguments = [&](size_t at) {
    // Some compilers write "void (anonymous namespace)::send(int)".
    return at > 0 && signature[at - 1] != ' ' && signature[at - 1] != ':';
  };
  size_t end = signature.find('(');
  while (end != signature.npos && !opensArguments(end)) end = signature.find('(', end + 1);
  signature = signature.substr(0, end);
  return std::string(signature.substr(signature.find_last_of(" :*&") + 1));
}

std::string join(std::initializer_list<std::string_view> pieces) {
  std::string all;
  for (const std::string_view piece : pieces) all += piece;
  return all;
}

/// The runtime has levels of its own, and its debugging lines never get here.
void takeRuntimeLine(XPLogLevel level, std::string_view tag, int line, std::string_view text,
                     size_t messageStart) {
  if (level >= XPLogLevel::debug) return;
  const int ours = level <= XPLogLevel::error ? 0 : static_cast<int>(level) - 1;
  const std::string message(base::trim(text.substr(messageStart)));
  base::log(static_cast<base::LogLevel>(ours), kRuntimeModule,
            base::format("[%s][%d][Q:%s]:[%s]", std::string(tag).c_str(), line,
                         threadName().c_str(), message.c_str()));
}

}  // namespace

const std::shared_ptr<QelLogger>& QelLogger::getInstance() {
  return base::shared<QelLogger>();
}

std::string QelLogger::timeStamp() {
  // Many lines fall into one second, and the local time takes longer than the rest of a line.
  thread_local int64_t second = -1;
  thread_local std::string start;
  const int64_t now = base::clock().wallMs();
  if (std::exchange(second, now / 1000) != now / 1000) {
    const std::tm parts = xp_localtime(second);
    start = base::format("[%.4d-%.2d-%.2d %.2d:%.2d:%.2d.", parts.tm_year + 1900, parts.tm_mon + 1,
                         parts.tm_mday, parts.tm_hour, parts.tm_min, parts.tm_sec);
  }
  const std::string milliseconds = std::to_string(1000 + now % 1000);
  return start + milliseconds.substr(1) + ']';
}

QelLogger::QelLogger() : task_(base::makeExecutor("log")) {
  syslog_hook(takeRuntimeLine);
}

QelLogger::~QelLogger() {
  // The task may be the one that lets us go; the last lines are written right here.
  if (files_ && !batch_.empty()) files_->write(batch_);
}

void QelLogger::takeAllLines() {
  const std::weak_ptr<QelLogger> self = weak_from_this();
  base::setLogHook([self](const base::LogLine& line) {
    if (const auto logger = self.lock()) logger->takeLine(line);
  });
  setLogLevel(level_);
}

void QelLogger::takeLine(const base::LogLine& line) {
  const bool isVerbose = line.module == QelLogLine::kVerboseModule;
  const QelLogLevel level = isVerbose ? kVerbose : static_cast<QelLogLevel>(line.level);
  if (level > level_) return;
  const std::string_view path = line.place.file_name();
  const std::string_view file = path.substr(path.rfind('/') + 1);
  const std::string number = std::to_string(line.place.line());
  if (line.module == kRuntimeModule) {
    log(level, join({line.text, "\n"}));
  } else if (isVerbose || line.module == QelLogLine::kModule) {
    log(level, join({"[Q:", threadName(), "][", file.substr(0, file.rfind('.')), ":", number, "][",
                     nameOfFunction(line.place.function_name()), "]:", line.text, "\n"}));
  } else {
    log(level, join({"[", file, ":", number, "][M:", line.module, "]", line.text, "\n"}));
  }
}

void QelLogger::log(QelLogLevel level, std::string_view text) {
  if (level > level_) return;
  std::string line = timeStamp();
  line += text;
  if (line.size() > kLongestLine) {
    line.resize(kLongestLine - 1);
    line += '\n';
  }
  if (prints_) std::fwrite(line.data(), 1, line.size(), stdout);

  std::shared_ptr<const Callback> callback;
  bool isFull = false;
  {
    std::lock_guard lock(mutex_);
    callback = callback_;
    batch_ += line;
    isFull = ++batchLines_ > kMostWaitingLines;
    if (isFull) batchLines_ = 0;  // the next ones wait for the next time
    if (!isFull && !std::exchange(isScheduled_, true)) scheduleWrite();
  }
  if (callback) (*callback)(line, level);
  if (isFull) {
    task_->post([self = weak_from_this()] {
      if (const auto logger = self.lock()) logger->writeBatch(false);
    });
  }
}

void QelLogger::scheduleWrite() {
  task_->postAfter(kWriteInterval, [self = weak_from_this()] {
    const auto logger = self.lock();
    if (!logger) return;
    {
      std::lock_guard lock(logger->mutex_);
      logger->isScheduled_ = false;
    }
    logger->writeBatch(true);
  });
}

std::string QelLogger::takeBatch() {
  std::lock_guard lock(mutex_);
  batchLines_ = 0;
  return std::exchange(batch_, {});
}

void QelLogger::writeBatch(bool checksSize) {
  const std::string lines = takeBatch();
  const auto all = files();
  if (!all || lines.empty()) return;
  all->write(lines);
  if (checksSize) all->trimToday(mostBytesOfDay_);
  // A window that is never left never returns to the foreground.
  const std::string today = qel::LogFiles::date();
  if (std::exchange(cleanedOn_, today) != today) all->removeOld(static_cast<int>(daysKept_));
}

void QelLogger::setLogPath(const std::string& path) {
  base::runAndWait(task_, [&] {
    std::lock_guard lock(mutex_);
    if (files_ && files_->root() == path) return;
    files_ = path.empty() ? nullptr : std::make_shared<qel::LogFiles>(path);
  });
  if (!path.empty()) takeAllLines();
}

void QelLogger::setLogLevel(QelLogLevel level) {
  level_ = level;
  base::setLogLevel(static_cast<base::LogLevel>(std::clamp<QelLogLevel>(level, 0, 3)));
}

void QelLogger::setMaxDayNum(uint32_t days) {
  daysKept_ = days == 0 ? 7 : days;
}

void QelLogger::setMaxDayFileSize(uint32_t bytes) {
  mostBytesOfDay_ = bytes == 0 ? 10'485'760 : bytes;
}

void QelLogger::setLogCallback(Callback callback) {
  auto next = callback ? std::make_shared<const Callback>(std::move(callback)) : nullptr;
  std::lock_guard lock(mutex_);
  callback_.swap(next);
}

void QelLogger::flush() {
  base::runAndWait(task_, [this] { writeBatch(false); });
}

void QelLogger::willEnterForeground() {
  task_->post([self = weak_from_this()] {
    const auto logger = self.lock();
    const auto files = logger ? logger->files() : nullptr;
    if (files) files->removeOld(static_cast<int>(logger->daysKept_));
  });
}

void QelLogger::clearCurLog() {
  base::runAndWait(task_, [this] {
    takeBatch();
    if (const auto all = files()) all->clear();
  });
}

std::shared_ptr<qel::LogFiles> QelLogger::files() const {
  std::lock_guard lock(mutex_);
  return files_;
}

std::string QelLogger::showLogFile(const std::string& date) {
  const auto all = files();
  return all ? all->mergeDay(date.empty() ? qel::LogFiles::date() : date).string() : std::string();
}

std::vector<std::string> QelLogger::showAllLogFileName() {
  std::vector<std::string> merged;
  for (int day = 0; day < static_cast<int>(daysKept_); ++day) {
    std::string path = showLogFile(qel::LogFiles::date(day));
    if (!path.empty()) merged.push_back(std::move(path));
  }
  return merged;
}

void QelLogger::logData(int64_t begin, int64_t end,
                        std::function<void(std::optional<qel::LogFiles::Merged>)> callback) {
  task_->post([self = weak_from_this(), begin, end, callback = std::move(callback)] {
    const auto logger = self.lock();
    if (!logger) return callback(std::nullopt);
    logger->writeBatch(false);
    const auto files = logger->files();
    callback(files ? files->mergeTime(begin, end) : std::nullopt);
  });
}

std::string QelLogger::getLogDirname() const {
  const auto all = files();
  return all ? all->root().string() : std::string();
}

int64_t QelLogger::todaysLogSize() const {
  const auto all = files();
  const int64_t written = all ? all->sizeOfToday() : 0;
  std::lock_guard lock(mutex_);
  return written + static_cast<int64_t>(batch_.size());
}
