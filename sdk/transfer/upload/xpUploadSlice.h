#pragma once

#include <atomic>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "sdk/transfer/upload/UploadTransport.h"

class xpUploadTask;

/// What the request that announces a file says.
struct xpControlPackInfo {
  int64_t uin = 0;
  std::string fileSha;
  std::string checkKey;
  std::string serverIP;
  int64_t fileSize = 0;
  std::shared_ptr<const std::string> blocks;  // a JSON array, shared by all attempts
  bool newVlt = false;
};

/// What the request that brings one block says.
struct xpDataPackInfo {
  int64_t uin = 0;
  int64_t fileSize = 0;
  int64_t offset = 0;
  int64_t length = 0;
  int64_t channelID = 0;
  uint32_t sequence = 0;
  std::string ukeyid;
  std::string serverIP;
  std::string ex;  // what the last response on this channel gave along
  bool newVlt = false;
};

/// One request of an upload task, made on the task's lane and posted once, on the upload worker. A
/// retry is a new one.
class xpUploadSliceBase {
 public:
  /// The control request's key in its task; a data request has the offset of its block.
  static constexpr int64_t kControlKey = -1;
  using Flag = decltype(UploadRequest::dropped);

  /// Once the task `isOver`, it sends and tells nothing.
  xpUploadSliceBase(std::weak_ptr<xpUploadTask> task, std::string taskID, Flag isOver,
                    int retryCount);
  virtual ~xpUploadSliceBase() = default;

  virtual void postPacket(UploadTransport& transport) = 0;
  virtual int64_t getChannelID() const { return 0; }

  int retryCount() const { return retryCount_; }

 protected:
  using Parts = decltype(UploadRequest::parts);

  /// The bytes that the request carries. Null when there is nothing to send; the task has been told
  /// then, if it still lives.
  std::shared_ptr<const std::string> getData(int64_t key, int64_t offset, int64_t length) const;
  std::string getUploadUrl() const;
  /// Everything but the callbacks. `query` begins with the method and goes on behind "uin".
  UploadRequest makeRequest(const std::string& method, int64_t uin, const std::string& query,
                            bool newVlt, Parts parts) const;

  const std::weak_ptr<xpUploadTask> task_;
  const std::string taskID_;
  const Flag isOver_;
  const uint32_t reqID_;

 private:
  const int retryCount_;
};

/// "createfile": announces the file and asks for channels. A file below one block travels inside.
class xpUploadSliceControl final : public xpUploadSliceBase {
 public:
  xpUploadSliceControl(std::weak_ptr<xpUploadTask> task, std::string taskID, Flag isOver,
                       int retryCount, xpControlPackInfo info);
  void postPacket(UploadTransport& transport) override;

 private:
  const xpControlPackInfo info_;
};

/// "upload": one block on one channel.
class xpUploadSliceData final : public xpUploadSliceBase {
 public:
  xpUploadSliceData(std::weak_ptr<xpUploadTask> task, std::string taskID, Flag isOver,
                    int retryCount, xpDataPackInfo info);
  void postPacket(UploadTransport& transport) override;
  int64_t getChannelID() const override { return info_.channelID; }

 private:
  const xpDataPackInfo info_;
};

/// An upload server's address as the number that the protocol wants, the first byte the lowest;
/// 4294967295 for a text that is none.
std::string vltToken(const std::string& serverIP);
