#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "sdk/transfer/upload/xpRESTfulDelegate.h"

/// The network as the application sees it.
enum class uploadNetType : int32_t {
  none = 0,
  wifi = 1,
  cellular2G = 2,
  cellular3G = 3,
  cellular4G = 4
};

/// A file to upload and what the cloud said to it beforehand.
struct xpUploadOrder {
  int64_t uin = 0;
  std::string descriptor;  // names the file to the delegate
  std::string checkKey;
  std::vector<std::string> sha;  // as calcSHA() gives them, in hexadecimal digits
  std::string serverName;
  std::string serverIP;
  int32_t serverPort = 0;
  bool newVlt = false;
};

/// The upload engine: sends files in blocks over HTTP, on up to three channels. Any thread.
class xpRESTfulSDK {
 public:
  struct Client {
    std::string localPath;
    std::string osType;
    std::string osVersion;
    std::string appVersion;
    std::string puv;
  };

  /// Once at start, before anything else.
  static void init(Client client, std::shared_ptr<xpRESTfulDelegate> delegate);
  /// Where files and reports go, as "host:port".
  static void setHosts(std::string uploadHost, std::string reportHost);

  /// The SHA-1 state at the end of each block of the file, and for the last one the SHA-1 of the
  /// whole; 20 bytes each. Empty when the file cannot be read or holds nothing. Runs here and now.
  static std::vector<std::string> calcSHA(const std::string& descriptor);

  /// The task's id. It does not start by itself.
  static std::string createXpUploadTask(const xpUploadOrder& order);
  static void startTask(const std::string& taskID);
  static void stopTask(const std::string& taskID);

  /// The addresses that serve uploads best, a JSON text of the server's configuration. Outlives the
  /// process.
  static void setIPConfig(const std::string& optimumIP, const std::string& backupIP);
  static void setNetType(uploadNetType type);
};
