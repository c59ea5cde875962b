#include "sdk/transfer/upload/BlockDigests.h"

#include <algorithm>

#include "sdk/transfer/upload/UploadLog.h"

namespace {

/// Stays in the processor's cache. Reading a block at once takes longer than its digest, since the
/// system has to find the memory for it.
constexpr int64_t kPiece = 64 << 10;
static_assert(kUploadBlockSize % kPiece == 0);

std::string stateAtBlockEnd(const base::Sha1& sha1) {
  std::string state = sha1.chainingValue();
  for (auto word = state.begin(); word != state.end(); word += 4) std::reverse(word, word + 4);
  return state;
}

std::vector<std::string> digestsOf(xpRESTfulFile& file) {
  const int64_t size = file.getFileLength();
  std::vector<std::string> digests;
  std::string piece(static_cast<size_t>(std::clamp<int64_t>(size, 0, kPiece)), '\0');
  base::Sha1 sha1;
  for (int64_t offset = 0; offset < size;) {
    const auto wanted = static_cast<uint64_t>(std::min(size - offset, kPiece));
    uint64_t delivered = wanted;
    if (!file.readFile(piece.data(), delivered, offset) || delivered != wanted) {
      // The file has changed; digests over shifted blocks would be taken for the content's.
      uploadInfo("readFile sliceSize == 0!");
      return {};
    }
    sha1.add({piece.data(), wanted});
    offset += static_cast<int64_t>(wanted);
    if (offset == size) {
      digests.push_back(sha1.finish());
    } else if (offset % kUploadBlockSize == 0) {
      digests.push_back(stateAtBlockEnd(sha1));
    }
  }
  return digests;
}

}  // namespace

std::vector<std::string> blockDigests(xpRESTfulDelegate& delegate, const std::string& descriptor) {
  const auto file = delegate.createFile(descriptor);
  if (!file || !file->openFile()) {
    uploadError("call openFile failed!! fileID=" + descriptor);
    return {};
  }
  std::vector<std::string> digests = digestsOf(*file);
  file->closeFile();
  return digests;
}
