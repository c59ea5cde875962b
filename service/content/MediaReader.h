#pragma once

#include <memory>
#include <mutex>
#include <optional>
#include <semaphore>
#include <string>
#include <string_view>
#include <vector>

#include "platform/sandbox/ReaderProcess.h"
#include "service/account/Cloud.h"
#include "service/account/FileKind.h"
#include "service/content/OpenContent.h"
#include "service/mediareader/MediaRequest.h"

namespace service {

/// Reads pictures, films and songs in processes of their own: a file can be made to crash or to
/// take over what reads it. Any thread; blocks.
class MediaReader {
 public:
  /// Empty when the file says nothing or is damaged; nullopt when nobody could read it just now.
  std::optional<ContentFacts> facts(std::string_view sha1, OpenContent content, FileKind kind);
  /// A JPEG that fits into a square of the side; nullopt when there is none.
  std::optional<std::string> thumbnail(std::string_view sha1, OpenContent content, int side);

 private:
  using Process = std::unique_ptr<platform::ReaderProcess>;
  struct Answer {
    std::string first;
    std::string second;
  };

  /// Empty when the file has ended its reader; nullopt when nobody could read it.
  std::optional<Answer> ask(std::string_view sha1, OpenContent content,
                            const MediaRequest& request);
  /// nullopt when the process has ended or takes too long. Else it waits for the next file.
  std::optional<Answer> ask(Process process, const MediaRequest& request, const base::File& file);
  Process takeIdle();

  /// A list asks for dozens of pictures at once, and each reader holds one whole.
  static constexpr int kMostReaders = 6;
  std::counting_semaphore<> free_{kMostReaders};
  std::mutex mutex_;
  std::vector<Process> idle_;
};

}  // namespace service
