#pragma once

#include <atomic>
#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <string>
#include <utility>
#include <vector>

/// One HTTP POST of a form for an upload task.
struct UploadRequest {
  std::string taskID;
  std::string url;  // with its query
  std::vector<std::pair<std::string, std::string>> headers;
  /// Name and contents, in their order. The bytes are shared, never copied.
  std::vector<std::pair<std::string, std::shared_ptr<const std::string>>> parts;
  /// How many connections there may be now.
  uint32_t maxConnCount = 3;
  /// Looked at once more before anything is sent. A dropped request tells nothing.
  std::shared_ptr<const std::atomic<bool>> dropped;

  /// Bytes of the body, at most every 100 ms.
  std::function<void(int64_t sent, int64_t total)> progress;
  /// Exactly once: a result code, the trace of the exchange, and the body of the response whatever
  /// its HTTP status.
  std::function<void(int32_t code, const std::string& trace, const std::string& response)>
      completion;
};

/// How the upload engine's requests travel: over libcurl, or to a service in the same process.
/// Never calls back inline.
class UploadTransport {
 public:
  virtual ~UploadTransport() = default;

  virtual void MultiFormPostEx(UploadRequest request) = 0;
  /// Ends the task's requests that still run, with code 0 and what has arrived of their responses.
  virtual void Stop(const std::string& taskID) = 0;
  /// Something was posted to the lane of the tasks, where the transport may wait for the network.
  virtual void interrupt() {}
  /// Sends a report and waits for its HTTP status; 0 when no response came.
  virtual int postReport(const std::string& url, const std::string& json) = 0;

  /// The one of this process: libcurl's, unless a simulation has set another before.
  static std::shared_ptr<UploadTransport> shared();
  static void setShared(std::shared_ptr<UploadTransport> transport);
};
