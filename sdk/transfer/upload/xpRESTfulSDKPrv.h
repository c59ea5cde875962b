#pragma once

#include <map>
#include <mutex>

#include "sdk/transfer/upload/xpRESTfulSDK.h"

class xpUploadTask;

/// What the application has registered, the settings that change while it runs, and the table of
/// the tasks that have not ended. Any thread.
class xpRESTfulSDKPrv {
 public:
  static const std::shared_ptr<xpRESTfulSDKPrv>& shared();

  void init(xpRESTfulSDK::Client client, std::shared_ptr<xpRESTfulDelegate> delegate);
  void setHosts(std::string uploadHost, std::string reportHost);

  std::string createXpUploadTask(const xpUploadOrder& order);
  void startTask(const std::string& taskID);
  void stopTask(const std::string& taskID);
  /// The task calls this when it has ended.
  void deleteXpUploadTask(const std::string& taskID);

  void setIPConfig(const std::string& optimumIP, const std::string& backupIP);
  void setNetType(uploadNetType type);

  std::shared_ptr<xpRESTfulDelegate> delegate() const;
  xpRESTfulSDK::Client client() const;
  uploadNetType getNetType() const;
  std::string uploadHost() const;
  std::string reportHost() const;
  /// In memory, else what an earlier run has left; empty when there is none.
  std::string getOptimumIP();

 private:
  std::shared_ptr<xpUploadTask> find(const std::string& taskID) const;
  static std::string configFile(const std::string& localPath) {
    return localPath + "/uploadSDK.conf";
  }

  mutable std::mutex tasksMutex_;
  std::map<std::string, std::shared_ptr<xpUploadTask>> tasks_;

  mutable std::mutex settingsMutex_;
  xpRESTfulSDK::Client client_;
  std::shared_ptr<xpRESTfulDelegate> delegate_;
  std::string uploadHost_;
  std::string reportHost_;
  std::string optimumIP_;
  bool hasReadConfig_ = false;
  std::string backupIP_;
  uploadNetType netType_ = uploadNetType::none;
};
