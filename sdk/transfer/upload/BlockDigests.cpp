#include "sdk/transfer/upload/BlockDigests.h"

#include <algorithm>

#include "sdk/transfer/upload/UploadLog.h"

namespace {

std::string stateAtBlockEnd(const base::Sha1& sha1) {
  std::string state = sha1.chainingValue();
  for (auto word = state.begin(); word != state.end(); word += 4) std::reverse(word, word + 4);
  return state;
}

std::vector<std::string> digestsOf(xpRESTfulFile& file) {
  const int64_t size = file.getFileLength();
  std::vector<std::string> digests;
  base::Sha1 sha1;
  std::string block(kUploadBlockSize, '\0');
  for (int64_t offset = 0; offset < size; offset += kUploadBlockSize) {
    const auto wanted = static_cast<uint64_t>(std::min(kUploadBlockSize, size - offset));
    uint64_t length = wanted;
    // A file that gives less than it promised has changed; digests over shifted blocks would be
    // taken for the content's.
    if (!file.readFile(block.data(), length, offset) || length != wanted) {
      uploadInfo("readFile sliceSize == " + std::to_string(length) + "!");
      return {};
    }
    sha1.add({block.data(), length});
    const bool last = offset + kUploadBlockSize >= size;
    digests.push_back(last ? sha1.finish() : stateAtBlockEnd(sha1));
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
