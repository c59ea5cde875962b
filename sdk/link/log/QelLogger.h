#pragma once

#include <atomic>
#include <cstdint>
#include <functional>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <vector>

#include "base/Executor.h"
#include "base/Log.h"
#include "sdk/link/log/LogFiles.h"

/// 0 errors, 1 warnings, 2 information, 3 details, 4 what only the link's own developers read.
using QelLogLevel = int32_t;

/// The one log of the whole application. Lines are collected in memory and written to hourly files
/// by a task of its own, so that whoever logs never waits for the disk. Any thread.
class QelLogger : public std::enable_shared_from_this<QelLogger> {
 public:
  /// Hears each line on the thread that logs it. Must not log.
  using Callback = std::function<void(const std::string& line, QelLogLevel level)>;

  static const std::shared_ptr<QelLogger>& getInstance();
  /// "[2024-05-01 09:15:02.347]", the local time of now.
  static std::string timeStamp();
  QelLogger();
  ~QelLogger();

  /// From now on the lines of every layer of this program come here.
  void takeAllLines();
  /// One line, with the time put before it.
  void log(QelLogLevel level, std::string_view text);

  /// Also takes all lines. Those before the first path are dropped when they would be written.
  void setLogPath(const std::string& path);
  void setLogLevel(QelLogLevel level);
  QelLogLevel getLogLevel() const { return level_; }
  /// 0 is 7 days.
  void setMaxDayNum(uint32_t days);
  /// 0 is 10 MiB.
  void setMaxDayFileSize(uint32_t bytes);
  void setLogCallback(Callback callback);
  /// Also to standard output.
  void setPrinting(bool prints) { prints_ = prints; }

  /// Returns when all lines so far are in their file.
  void flush();
  /// Removes what is too old.
  void willEnterForeground();
  void clearCurLog();

  /// One file with all of a day, today when empty; empty when there is none. Blocks: not on main.
  std::string showLogFile(const std::string& date = {});
  std::vector<std::string> showAllLogFileName();
  /// The log of a time in one file; nullopt when there is no log. Called back on the log's own
  /// task; the file belongs to the caller.
  void logData(int64_t begin, int64_t end,
               std::function<void(std::optional<qel::LogFiles::Merged>)> callback);

  std::string getLogDirname() const;
  /// In bytes, with the lines that are not written yet.
  int64_t todaysLogSize() const;

 private:
  void takeLine(const base::LogLine& line);
  void scheduleWrite();
  void writeBatch(bool checksSize);
  std::string takeBatch();
  std::shared_ptr<qel::LogFiles> files() const;

  const base::ExecutorPtr task_;
  /// The day on which old ones were last removed. On the task.
  std::string cleanedOn_;
  std::atomic<QelLogLevel> level_{3};
  std::atomic<uint32_t> daysKept_{7};
  std::atomic<uint32_t> mostBytesOfDay_{10'485'760};
  std::atomic<bool> prints_{false};

  mutable std::mutex mutex_;
  std::string batch_;
  size_t batchLines_ = 0;
  bool isScheduled_ = false;
  std::shared_ptr<const Callback> callback_;
  /// Replaced whole; written to on the task only.
  std::shared_ptr<qel::LogFiles> files_;
};
