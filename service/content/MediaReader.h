#pragma once

#include <algorithm>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <string_view>
#include <thread>
#include <vector>

#include "platform/sandbox/Places.h"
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

  /// A list asks for dozens of pictures at once, and each reader holds one whole. More of them than
  /// the machine has cores would only take longer.
  platform::Places quick_{std::clamp<size_t>(std::thread::hardware_concurrency(), 2, 6)};
  platform::Places slow_{2};
  std::mutex mutex_;
  std::vector<Process> idle_;
};

}  // namespace service
