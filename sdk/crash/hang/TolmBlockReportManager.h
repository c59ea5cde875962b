#pragma once

#include <memory>

/// Writes the stacks of a hang into a file and sends such files within the day's limits. On
/// tolm::queue().
class TolmBlockReportManager {
 public:
  static const std::shared_ptr<TolmBlockReportManager>& sharedManager();

  void dump();
  void upload();

 private:
  bool isUploading_ = false;
};
