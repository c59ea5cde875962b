#pragma once

#include <source_location>
#include <string>

enum class UploadLogLevel { error = 1, info = 2 };

/// Writes a line to the application's log, through the delegate of the upload engine. Never give it
/// check keys, upload keys or whole replies without masking them. Any thread.
void uploadLog(UploadLogLevel level, std::string text,
               std::source_location place = std::source_location::current());

inline void uploadError(std::string text,
                        std::source_location place = std::source_location::current()) {
  uploadLog(UploadLogLevel::error, std::move(text), place);
}
inline void uploadInfo(std::string text,
                       std::source_location place = std::source_location::current()) {
  uploadLog(UploadLogLevel::info, std::move(text), place);
}
