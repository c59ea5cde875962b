#pragma once

#include <cstdint>
#include <memory>
#include <string>

/// A local file as the application gives it. Calls for one file never overlap.
class xpRESTfulFile {
 public:
  virtual ~xpRESTfulFile() = default;

  virtual bool openFile() = 0;
  virtual bool closeFile() = 0;
  /// Takes the bytes wanted and gives those delivered; fewer only at the end of the file.
  virtual bool readFile(char* buffer, uint64_t& length, int64_t offset) = 0;
  virtual int64_t getFileLength() = 0;
};

/// What the upload engine asks and tells the application. Files are asked for on whichever thread
/// needs them; the end and the progress of tasks are told on the engine's own thread.
class xpRESTfulDelegate {
 public:
  virtual ~xpRESTfulDelegate() = default;

  /// The file that the descriptor text names; it is opened by itself.
  virtual std::unique_ptr<xpRESTfulFile> createFile(const std::string& descriptor) = 0;

  /// Each task ends with exactly one of these two.
  virtual void uploadFinish(const std::string& taskID, int32_t errCode,
                            const std::string& errMsg) = 0;
  virtual void uploadCancelled(const std::string& taskID) = 0;
  virtual void uploadProgress(const std::string& taskID, int64_t fileSize, int64_t uploaded,
                              int64_t speed, int64_t exSpeed) = 0;

  struct LogLine {
    int level;  // 1 failures, 2 notable events
    const char* file;
    std::string function;
    int line;
    std::string threadID;
    std::string text;
  };
  virtual void traceLogEx(const LogLine& line) = 0;

  /// The carrier kind of the network; 0 when it cannot be told.
  virtual int getAPN() = 0;
};
