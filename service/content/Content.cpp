#include "service/content/Content.h"

#include <stdexcept>

#include "base/Digest.h"
#include "service/common/DiskRoom.h"
#include "service/content/ContentStore.h"
#include "service/content/DownloadEndpoint.h"
#include "service/content/MediaReader.h"
#include "service/content/UploadEndpoint.h"

namespace service {

Content::Content(const std::filesystem::path& folder, ContentRights rights)
    : rights_(std::move(rights)),
      store_(std::make_unique<ContentStore>(folder, rights_.smallContent)),
      media_(std::make_unique<MediaReader>()),
      uploads_(std::make_unique<UploadEndpoint>(*store_, rights_)),
      downloads_(std::make_unique<DownloadEndpoint>(*store_, *media_, rights_)) {
  // Clients cannot bring an empty file, but they may have one, and fetch it.
  add("");
}

Content::~Content() = default;

std::optional<int64_t> Content::size(std::string_view sha1) const {
  return store_->size(sha1);
}

std::optional<std::string> Content::read(std::string_view sha1) const {
  const auto content = store_->open(sha1);
  if (!content) return std::nullopt;
  std::string bytes(static_cast<size_t>(std::max<int64_t>(0, content->size())), '\0');
  if (content->readAt(0, bytes.data(), bytes.size()) != bytes.size()) return std::nullopt;
  return bytes;
}

std::filesystem::path Content::path(std::string_view sha1) const {
  return store_->withFile(sha1);
}

std::filesystem::path Content::previewFolder() const {
  return store_->previewFolder();
}

std::string Content::add(std::string_view bytes) {
  std::string sha1 = base::sha1(bytes);
  if (!store_->add(sha1, bytes)) {
    const bool isFull = std::ssize(bytes) > store_->room();
    const std::string reason = std::to_string(kKeptFree >> 30) + " GB of the disk must stay free";
    throw std::runtime_error("cannot write " + store_->path(sha1).string() +
                             (isFull ? ": " + reason : ""));
  }
  return sha1;
}

std::optional<ContentFacts> Content::facts(std::string_view sha1, std::string_view name,
                                           std::string_view smallContent, Patience patience) const {
  const FileKind kind = fileKind(name);
  const bool isMedia =
      kind == FileKind::picture || kind == FileKind::film || kind == FileKind::audio;
  if (!isMedia) return ContentFacts();
  auto content = smallContent.empty() ? store_->open(sha1)
                                      : std::optional(OpenContent(std::string(smallContent)));
  return content ? media_->facts(sha1, std::move(*content), kind, patience) : std::nullopt;
}

Cloud::Store Content::store() {
  return {
      .has = [this](const std::string& sha1, int64_t size) { return store_->hasFile(sha1, size); },
      .remove = [this](const std::string& sha1) { store_->remove(sha1); },
      .isWhole = std::bind_front(&ContentStore::hasWholeFile, store_.get()),
      .takesLong = std::bind_front(&ContentStore::takesLongToRead, store_.get()),
      .room = std::bind_front(&ContentStore::room, store_.get()),
      .read =
          [this](const Upload& upload, std::string_view smallContent, Patience patience) {
            return facts(upload.sha, upload.name, smallContent, patience);
          }};
}

void Content::stopReading() {
  store_->stopReading();
}

base::HttpResponse Content::takeNotePicture(const base::HttpRequest& request) {
  const auto store = [&] { return store_->add(base::sha1(request.body), request.body); };
  if (!rights_.addNotePicture(request.query("pid"), request.body, store)) return {403, {}, ""};
  return {200, {{"Content-Type", "application/json"}}, R"({"retcode": 0})"};
}

std::optional<uint64_t> Content::senderOf(const base::HttpRequest& head) const {
  return uploads_->senderOf(head);
}

base::HttpResponse Content::answer(const base::HttpRequest& request) {
  return request.method == "POST" ? uploads_->answer(request) : downloads_->answer(request);
}

}  // namespace service
