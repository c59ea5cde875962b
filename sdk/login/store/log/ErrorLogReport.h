#pragma once

#include <QByteArray>
#include <QString>
#include <atomic>
#include <memory>
#include <mutex>

#include "platform/foundation/queues/Queue.h"
#include "sdk/login/store/log/AuthexLog.h"
#include "sdk/login/store/log/AuthexLogProtocol_v2.h"

class DayLogFile;

/// The login SDK's logger. Hands each line to the host at once and writes batches of them to the
/// day's file on a worker. Any thread.
class ErrorLogReport : public std::enable_shared_from_this<ErrorLogReport> {
 public:
  static const std::shared_ptr<ErrorLogReport>& singleton();
  ErrorLogReport();

  /// 0 is silent, 1 admits errors, 4 everything; 3 at first.
  void setLogLevel(int level) { level_ = level; }
  int logLevel() const { return level_; }
  /// For good, on devices that are too slow for it.
  void switchOff() { isOn_ = false; }
  bool admits(AuthexLogLevel level) const { return isOn_ && static_cast<int>(level) <= level_; }

  /// Held weakly.
  void setLogDelegate(const std::weak_ptr<AuthexLogProtocol_v2>& delegate);
  std::shared_ptr<AuthexLogProtocol_v2> logDelegate() const;
  /// Stands in every line. The last one that is a number also names the uploads.
  void setUserAccount(const QString& account);
  void setAppid(uint32_t appid) { appid_ = appid; }

  void writeLog(AuthexLogLevel level, const std::source_location& place, const QString& msg);
  /// Returns when all lines so far are in the file. Hold no lock.
  void syncLog();

  /// Posts the file of a day, "20240131". -544 when there is none, else 0.
  int uploadLogWithDay(const QString& day);
  int uploadLog();
  /// The day, in the phone's time zone, of so many seconds since 1970.
  static QString dayText(int64_t seconds);

 private:
  /// Called with the lock held, which keeps the batches in order.
  void flush();

  std::atomic<int> level_ = static_cast<int>(AuthexLogLevel::info);
  std::atomic<bool> isOn_ = true;
  std::atomic<uint32_t> uin_ = 0;
  std::atomic<uint32_t> appid_ = 0;
  const platform::Queue worker_;
  const std::shared_ptr<DayLogFile> file_;  // on the worker

  mutable std::mutex mutex_;
  std::weak_ptr<AuthexLogProtocol_v2> delegate_;
  QString userAccount_;
  QByteArray batch_;
  int linesInBatch_ = 0;
  base::Delayed timer_;
};
