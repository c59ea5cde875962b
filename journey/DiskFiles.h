#pragma once

#include "sdk/transfer/facade/RESTfulSDK.h"

namespace journey {

/// Gives the upload engine files by their path. Any thread.
class DiskFiles final : public RESTfulSDKDelegate {
 public:
  bool openFile(const QString& path, int64_t) override;
  bool closeFile(const QString&, int64_t) override { return true; }
  uint64_t getFileLength(const QString& path, int64_t) override;
  QByteArray getData(const QString& path, int64_t, uint64_t offset, uint64_t size) override;
  int64_t getAPN() override { return 4; }
  void traceLog(int, const char*, const char*, int, const QString&) override {}
};

}  // namespace journey
