#pragma once

#include <string>
#include <vector>

#include "base/Digest.h"
#include "sdk/transfer/upload/xpRESTfulDelegate.h"

/// Files travel in blocks of this size.
constexpr int64_t kUploadBlockSize = base::kDigestPiece;

/// For each block of the file the SHA-1 state at its end, each word with its least significant byte
/// first; for the last block the SHA-1 of the whole file. Empty when the file cannot be read to its
/// end. Reads the file once, in constant memory, and returns when it is done.
std::vector<std::string> blockDigests(xpRESTfulDelegate& delegate, const std::string& descriptor);
