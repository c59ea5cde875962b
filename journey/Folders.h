#pragma once

#include <filesystem>
#include <functional>
#include <string>

#include "journey/Phone.h"

namespace journey {

/// Hears after each file how far it is.
using Progress = std::function<void(const std::string& file, int64_t bytes, bool isNew)>;

/// Sends a local folder with all that is in it. What the cloud has already is not sent again, so
/// that a second call finishes what a first one began. Gives the folder's key in the cloud.
QByteArray sendFolder(Phone& phone, const std::filesystem::path& folder, const QByteArray& into,
                      const Progress& progress);

/// Fetches a folder of the cloud with all that is in it, but for files that are there already.
void fetchFolder(Phone& phone, const QByteArray& folder, const std::filesystem::path& to,
                 const Progress& progress);

/// All files below a folder by their path, each with the SHA-1 of its content: two folders with the
/// same files give the same text.
std::string contentsOf(const std::filesystem::path& folder);

}  // namespace journey
