#pragma once

#include <map>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "sdk/transfer/upload/xpDefFile.h"
#include "sdk/transfer/upload/xpProgressInfo.h"
#include "sdk/transfer/upload/xpRESTfulSDK.h"
#include "sdk/transfer/upload/xpReportData.h"
#include "sdk/transfer/upload/xpUploadSlice.h"

/// How a request has ended; code 0 means that the whole file is at the server.
struct RequestEnd {
  int32_t code = 0;
  std::string trace;
  std::string url;
};

/// What the server grants when a file is announced.
struct UploadChannels {
  int64_t uploadedDataLen = 0;
  std::string ukeyid;
  std::map<int64_t, int64_t> channels;  // by their first offsets: two would send the same block
  int32_t speedLimit = 0;
};

/// The upload of one file: announces it, sends each block that the server names, tries a failed
/// request twice more, and ends with exactly one event for its owner. All of its state lives on the
/// engine's task lane; the calls here only post to it, from any thread. Held by the core's table
/// alone.
class xpUploadTask : public std::enable_shared_from_this<xpUploadTask> {
 public:
  /// Opens the file and cuts it into blocks.
  xpUploadTask(const xpUploadOrder& order, std::string taskID, uint32_t sequence);

  void startUpload();
  void cancelUpload();

  using Weak = std::weak_ptr<xpUploadTask>;
  /// The file is announced and has its channels.
  static void notifyTaskSliceEnqueue(const Weak& task, UploadChannels granted);
  /// The block that the server wants next on this channel.
  static void notifyTaskSliceEnqueue(const Weak& task, int64_t channelID, int64_t offset,
                                     std::string ex);
  /// The server has the block.
  static void notifyTaskProgress(const Weak& task, int64_t offset);
  static void notifyTaskProgress(const Weak& task, int64_t offset, int64_t sliceProgress,
                                 int64_t sliceSize);
  /// The server has the block and wants no other on its channel.
  static void notifyChannelDone(const Weak& task, int64_t offset);
  static void notifyTaskFinish(const Weak& task, int64_t sliceKey, RequestEnd end);

  xpDefFile& file() { return file_; }

 private:
  enum class Status { created, started, ended };
  using Slice = std::shared_ptr<xpUploadSliceBase>;

  template <class Work>
  static void post(const Weak& task, Work work);

  Slice createControlSlice(int retryCount);
  Slice createDataSlice(int64_t channelID, int64_t offset, std::string ex, int retryCount);
  void openChannels();
  void requestEnded(int64_t sliceKey, const RequestEnd& end);
  /// With the end of the task, should this channel have been its last chance.
  void channelDone(int64_t offset, const RequestEnd& end);
  void uploadFinish(const RequestEnd& end);
  void cancel();
  /// Running requests end now.
  void closeConnections();

  const xpUploadOrder order_;
  const std::string taskID_;
  const uint32_t sequence_;
  xpDefFile file_;
  const int64_t fileSize_;
  const std::shared_ptr<const std::string> blocks_;

  Status status_ = Status::created;
  /// For the requests, which then send and tell nothing.
  const std::shared_ptr<std::atomic<bool>> isOver_ = std::make_shared<std::atomic<bool>>(false);
  std::string ukeyid_;
  std::map<int64_t, Slice> slices_;      // the live requests, by their keys
  std::map<int64_t, int64_t> channels_;  // granted, and not open yet
  /// Beyond the first, after all channels had ended. A server that forgets an upload between its
  /// blocks begins the count anew; one that has all blocks and does not make a file of them must
  /// not, or they would be sent for ever.
  int announcements_ = 0;
  bool hasAdvanced_ = false;  // a block has got through since the server forgot the upload
  xpProgressInfo progress_;
  xpReportData report_;
};
