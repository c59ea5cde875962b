#include "service/content/Content.h"

#include "base/Digest.h"
#include "base/Wait.h"
#include "service/content/ContentFaults.h"
#include "service/content/ContentStore.h"
#include "service/content/DownloadEnd.h"
#include "service/content/Signer.h"
#include "service/content/UploadEnd.h"

namespace service {
namespace {

constexpr size_t kMostReports = 10'000;
/// Answers up to this size keep their connection open for the next request.
constexpr int64_t kSmall = 1 << 20;

}  // namespace

Content::Content(std::filesystem::path folder, std::string ip, uint16_t port)
    : store_(std::make_unique<ContentStore>(folder)),
      signer_(std::make_unique<Signer>(folder / "secret")),
      faults_(std::make_unique<ContentFaults>()),
      uploads_(std::make_unique<UploadEnd>(*store_, *signer_)),
      downloads_(std::make_unique<DownloadEnd>(*store_, *signer_)),
      ip_(std::move(ip)),
      port_(port) {}

Content::~Content() = default;

void Content::setAddress(std::string ip, uint16_t port) {
  std::lock_guard lock(mutex_);
  ip_ = std::move(ip);
  port_ = port;
}

std::string Content::ip() const {
  std::lock_guard lock(mutex_);
  return ip_;
}

uint16_t Content::port() const {
  std::lock_guard lock(mutex_);
  return port_;
}

std::string Content::address() const {
  return ip() + ":" + std::to_string(port());
}

std::optional<int64_t> Content::size(std::string_view sha1) const {
  return store_->size(sha1);
}

std::optional<std::string> Content::read(std::string_view sha1) const {
  return base::readFile(store_->path(sha1));
}

std::string Content::add(std::string_view bytes) {
  std::string sha1 = base::sha1(bytes);
  store_->add(sha1, bytes);
  return sha1;
}

void Content::remove(std::string_view sha1) {
  store_->remove(sha1);
}

std::string Content::allowUpload(const UploadPermit& permit) const {
  return uploads_->checkKey(permit);
}

void Content::onUploaded(Uploaded uploaded) {
  uploads_->onUploaded(std::move(uploaded));
}

DownloadLink Content::downloadLink(uint64_t user, std::string_view sha1,
                                   std::string_view fileName) const {
  return downloads_->link(address(), user, sha1, fileName);
}

std::string Content::thumbnailUrl(std::string_view sha1, bool film) const {
  return downloads_->thumbnailUrl(address(), sha1, film);
}

std::vector<std::string> Content::reports() const {
  std::lock_guard lock(mutex_);
  return reports_;
}

std::optional<base::HttpResponse> Content::answer(const base::HttpRequest& request,
                                                  base::Connection& connection) {
  using Kind = ContentFault::Kind;
  const auto fault = faults_->take(request);
  if (fault && fault->kind == Kind::late) base::pause(base::Millis(fault->value));
  if (fault && fault->kind == Kind::dropBefore) return std::nullopt;
  if (fault && fault->kind == Kind::status) {
    return base::HttpResponse{static_cast<int>(fault->value), {}, "<html>Sorry.</html>"};
  }
  if (request.method == "POST" && request.path() == "/fileup/zelvar") {
    base::HttpResponse reply = uploads_->answer(request, fault);
    if (fault && fault->kind == Kind::dropAfter) return std::nullopt;
    return reply;
  }
  if (request.method == "POST" && request.path() == "/zelvar") {
    std::lock_guard lock(mutex_);
    if (reports_.size() < kMostReports) reports_.push_back(request.body);
    return base::HttpResponse{};
  }
  if (request.method != "GET") return base::HttpResponse{405, {}, ""};
  ServedFile served = downloads_->answer(request, fault);
  if (!served.file) return std::move(served.head);
  if (!fault && served.length <= kSmall) {
    served.head.body.resize(static_cast<size_t>(served.length));
    served.file->readAt(served.from, served.head.body.data(), served.head.body.size());
    return std::move(served.head);
  }
  send(served, fault, connection);
  return std::nullopt;
}

}  // namespace service
