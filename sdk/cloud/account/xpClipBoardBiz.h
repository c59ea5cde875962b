#pragma once

#include <cstdint>
#include <functional>
#include <memory>

namespace zelvar {
class ClipBoardDownloadMsgRsp;
class ClipBoardMsgInfo;
}  // namespace zelvar

/// The clipboard that a user's devices share. Holds no state; any thread.
class xpClipBoardBiz {
 public:
  /// The messages that are newer than the version.
  void fetchClipBoard(
      int64_t version,
      std::function<void(std::shared_ptr<const zelvar::ClipBoardDownloadMsgRsp> response, int code)>
          block);
  /// The message always names this device as its sender.
  void addClipBoard(std::unique_ptr<zelvar::ClipBoardMsgInfo> message,
                    std::function<void(int64_t number, int code)> block,
                    const std::string& requestName = {});
};
