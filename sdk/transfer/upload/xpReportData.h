#pragma once

#include <cstdint>
#include <string>

/// The statistics record of one upload task, sent once when it finishes. Lives on the task's lane.
class xpReportData {
 public:
  struct File {
    int64_t uin = 0;
    std::string name;
    int64_t size = 0;
    std::string sha;
    bool newVlt = false;
  };

  explicit xpReportData(File file);

  void setChannels(int64_t uploadedLength, size_t channelCount);
  /// `errMsg` is the trace of the request that ended the task, `serverIp` its address. Sends it on
  /// a lane of its own; how that ends changes nothing.
  void reportData(int32_t errCode, const std::string& errMsg, const std::string& serverIp) const;

 private:
  std::string toJson(int32_t errCode, const std::string& errMsg, const std::string& serverIp) const;

  const File file_;
  const int64_t startMs_;
  int64_t uploadedLength_ = 0;
  size_t channelCount_ = 0;
};
