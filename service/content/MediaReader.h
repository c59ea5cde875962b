#pragma once

#include <algorithm>
#include <memory>
#include <mutex>
#include <optional>
#include <semaphore>
#include <string>
#include <string_view>
#include <thread>
#include <vector>

#include "platform/sandbox/ReaderProcess.h"
#include "service/account/Cloud.h"
#include "service/account/FileKind.h"
#include "service/content/OpenContent.h"
#include "service/mediareader/MediaRequest.h"

namespace service {

/// Reads pictures, films and songs in processes of their own: a file can be made to crash or to
/// take over what reads it. Nobody waits long for others: what takes longer than a moment begins
/// anew among its like. Any thread; blocks.
class MediaReader {
 public:
  /// Empty when the file says nothing or is damaged; nullopt when nobody could read it just now.
  std::optional<ContentFacts> facts(std::string_view sha1, OpenContent content, FileKind kind,
                                    Patience patience);
  /// A JPEG that fits into a square of the side; empty when there is none, nullopt when nobody
  /// could read it just now.
  std::optional<std::string> thumbnail(std::string_view sha1, OpenContent content, int side);

 private:
  using Process = std::unique_ptr<platform::ReaderProcess>;
  struct Answer {
    std::string first;
    std::string second;
  };

  /// Empty when the file has ended its reader; nullopt when nobody could read it.
  std::optional<Answer> ask(std::string_view sha1, OpenContent content, const MediaRequest& request,
                            Patience patience);
  /// nullopt when the process has ended or takes too long. Else it waits for the next file.
  std::optional<Answer> ask(Process process, const MediaRequest& request, const base::File& file,
                            base::Millis limit);
  Process idleOrNew();

  /// So many may have it locked at once.
  class Places {
   public:
    explicit Places(int count) : free_(count) {}
    bool try_lock_for(base::Millis time) { return free_.try_acquire_for(time); }
    void unlock() { free_.release(); }

   private:
    std::counting_semaphore<> free_;
  };

  /// A list asks for dozens of pictures at once, and each reader holds one whole. More of them than
  /// the machine has cores would only take longer.
  Places quick_{std::clamp(static_cast<int>(std::thread::hardware_concurrency()), 2, 6)};
  Places slow_{2};
  std::mutex mutex_;
  std::vector<Process> idle_;
};

}  // namespace service
