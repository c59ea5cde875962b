#pragma once

#include <cstdint>
#include <filesystem>
#include <functional>
#include <string>

namespace service {

/// Watches what this program writes, and knows what a power cut would leave of it: what has been
/// synced, and at random parts of the rest, names in folders included. One at a time.
class LossyDisk {
 public:
  explicit LossyDisk(uint32_t seed);
  ~LossyDisk();
  LossyDisk(const LossyDisk&) = delete;
  LossyDisk& operator=(const LossyDisk&) = delete;

  /// The next syncs of files fail, or only of those with this name. As with the real system, what
  /// they should have written is lost and yet counts as written: another sync succeeds and does not
  /// bring it to the disk.
  void failSyncs(int count, const std::string& name = {});
  /// Ends objects as a kill would: whatever they do to their files as they close is dropped.
  static void kill(const std::function<void()>& close);
  /// Copies what is left of the folder. The copy lies on the disk.
  void cutPower(const std::filesystem::path& folder, const std::filesystem::path& to);
};

}  // namespace service
