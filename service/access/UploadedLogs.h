#pragma once

#include <cstdint>
#include <filesystem>
#include <mutex>
#include <string>
#include <string_view>

namespace service {

/// The folder in which uploaded logs are put together. Senders need no ticket, so each user has
/// files of their own, bytes that have arrived are never changed, and sizes are capped. Any thread.
class UploadedLogs {
 public:
  explicit UploadedLogs(std::filesystem::path folder) : folder_(std::move(folder)) {}

  /// Pieces may come in any order, and twice. User 0 is anybody who is not signed in.
  [[nodiscard]] bool write(uint64_t user, const std::string& batch, int64_t offset,
                           std::string_view bytes);

 private:
  /// For so many bytes: the oldest logs go.
  void makeRoom(int64_t size) const;

  const std::filesystem::path folder_;
  std::mutex mutex_;
};

}  // namespace service
