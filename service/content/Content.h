#pragma once

#include <cstdint>
#include <filesystem>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "base/net/HttpServer.h"
#include "service/account/Cloud.h"

namespace service {

class ContentStore;
class DownloadEndpoint;
class MediaReader;
class UploadEndpoint;

/// Who may bring and fetch what: the requests that the accounts answer (see Cloud).
struct ContentRights {
  std::function<std::optional<Upload>(const std::string& checkKey)> upload;
  std::function<bool(uint64_t user, const std::string& sha, int64_t size)> expectsUpload;
  /// Asked before the client hears of its success; keeps a small content, which has no file. False
  /// refuses the file.
  std::function<bool(const std::string& checkKey, std::string_view smallContent)> finishUpload;
  std::function<std::optional<Download>(const std::string& target, const std::string& cookie)>
      download;
  /// Calls `store` when the picture of a note is expected; true when both agree.
  std::function<bool(const std::string& id, std::string_view bytes,
                     const std::function<bool()>& store)>
      addNotePicture;
  std::function<std::optional<std::string>(const std::string& sha)> smallContent;
  /// The content of a download is not there, or not whole.
  std::function<void(const Download& download)> missing = {};

  static ContentRights of(Cloud& cloud) {
    return {[&](const auto& key) { return cloud.upload(key); },
            std::bind_front(&Cloud::expectsUpload, &cloud),
            std::bind_front(&Cloud::finishUpload, &cloud),
            [&](const auto& target, const auto& cookie) { return cloud.download(target, cookie); },
            std::bind_front(&Cloud::addNotePicture, &cloud),
            std::bind_front(&Cloud::smallContent, &cloud),
            std::bind_front(&Cloud::noteMissing, &cloud)};
  }
};

/// The contents of all files, each kept once under its SHA-1 in a folder, and the HTTP endpoint
/// that takes and gives them. What a client was told to be complete survives a kill at any moment,
/// and so does every block on the way. Any thread.
class Content {
 public:
  Content(const std::filesystem::path& folder, ContentRights rights);
  ~Content();

  /// nullopt when the content is not there whole.
  std::optional<int64_t> size(std::string_view sha1) const;
  std::optional<std::string> read(std::string_view sha1) const;
  /// For readers that need a file.
  std::filesystem::path path(std::string_view sha1) const;
  /// For documents and lists that others make of contents, "DIGEST.pdf" and "DIGEST.zip": they go
  /// with their content.
  std::filesystem::path previewFolder() const;
  /// What the content of a file with this name tells about itself; nullopt when nobody could ask
  /// it. A small one may come along that is not stored yet.
  std::optional<ContentFacts> facts(std::string_view sha1, std::string_view name,
                                    std::string_view smallContent = {},
                                    Patience patience = Patience::full) const;
  /// Stores what did not come over HTTP and returns its SHA-1. Throws when the disk refuses.
  std::string add(std::string_view bytes);
  /// For Cloud::setStore().
  Cloud::Store store();
  /// Ends what reads whole contents for the cloud, which may take minutes, and begins no more.
  void stopReading();

  /// Takes what is posted to kUploads, and gives what is asked for at the addresses of contents.
  base::HttpResponse answer(const base::HttpRequest& request);
  static constexpr const char* kUploads = "/fileup/zelvar";
  /// Who announces a file that the cloud has agreed to take.
  std::optional<uint64_t> senderOf(const base::HttpRequest& head) const;
  /// The post of a picture that a note has announced.
  base::HttpResponse takeNotePicture(const base::HttpRequest& request);

 private:
  const ContentRights rights_;
  const std::unique_ptr<ContentStore> store_;
  const std::unique_ptr<MediaReader> media_;
  const std::unique_ptr<UploadEndpoint> uploads_;
  const std::unique_ptr<DownloadEndpoint> downloads_;
};

}  // namespace service
