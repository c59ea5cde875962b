#include "service/content/Content.h"

#include <stdexcept>

#include "base/Digest.h"
#include "base/Wait.h"
#include "service/content/ContentStore.h"
#include "service/content/DownloadEndpoint.h"
#include "service/content/MediaReader.h"
#include "service/content/UploadEndpoint.h"

namespace service {
namespace {

constexpr std::string_view kUploadPath = "/fileup/zelvar";

}  // namespace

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
    throw std::runtime_error("cannot write " + store_->path(sha1).string() +
                             (isFull ? ": the disk is nearly full" : ""));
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
  return head.path() == kUploadPath ? uploads_->senderOf(head) : std::nullopt;
}

std::optional<base::HttpResponse> Content::answer(const base::HttpRequest& request,
                                                  base::Connection& connection) {
  using Kind = ContentFault::Kind;
  const auto fault = faults_.take([&](const ContentFault& each) {
    return request.target.find(each.target) != std::string::npos;
  });
  if (fault && fault->kind == Kind::late) base::pause(base::Millis(fault->value));
  if (fault && fault->kind == Kind::dropBefore) return std::nullopt;
  if (fault && fault->kind == Kind::status) {
    return base::HttpResponse{static_cast<int>(fault->value), {}, "<html>Sorry.</html>"};
  }
  if (request.method == "POST" && request.path() == kUploadPath) {
    base::HttpResponse reply = uploads_->answer(request, fault);
    if (fault && fault->kind == Kind::dropAfter) return std::nullopt;
    return reply;
  }
  if (request.method != "GET" && request.method != "HEAD") return base::HttpResponse{405, {}, ""};
  ServedFile served = downloads_->answer(request, fault);
  if (served.content && fault) {
    send(served, fault, connection);
    return std::nullopt;
  }
  if (served.content) std::move(*served.content).appendTo(served.head, served.from, served.length);
  return std::move(served.head);
}

}  // namespace service
