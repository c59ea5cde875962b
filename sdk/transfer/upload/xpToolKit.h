#pragma once

#include <cstdint>
#include <mutex>
#include <string>
#include <string_view>

/// Numbers that count up over the life of the process; the first one is 1. Any thread.
class xpCounter {
 public:
  int32_t take() {
    std::lock_guard lock(mutex_);
    return ++last_;
  }

 private:
  std::mutex mutex_;
  int32_t last_ = 0;
};

/// Result codes of uploads. Transport failures are kTransferError plus the library's code, other
/// codes are the server's.
enum UploadError {
  kUploadNotFinished = 10004,
  kUploadReadFailed = 10006,
  kUploadNoChannel = 10007,
  kUploadBadChannel = 10008,
  kUploadBadChannelId = 10009,
  kTransferError = 20000,
};

/// Small helpers that all of the upload engine uses. Any thread.
class xpToolKit {
 public:
  xpCounter taskIDSeq;
  xpCounter sequence;
  xpCounter sliceSeq;

  /// The one of this process, with its counters.
  static xpToolKit& shared();

  /// Free text for a record of one line: separators become underscores.
  static std::string stripSpace(std::string text);
  /// What the user is told about a code; empty for 0.
  static std::string getErrInfo(int32_t code);
  static std::string threadID();
  /// Hides the values of keys that open an upload, wherever a JSON text names them.
  static std::string maskKeys(std::string text);
};
