#pragma once

#include <cstdint>
#include <filesystem>
#include <functional>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/net/HttpServer.h"

namespace service {

class ContentFaults;
class ContentStore;
class DownloadEnd;
class Signer;
class UploadEnd;

/// A file that a user may bring; the account writes it before the client uploads.
struct UploadPermit {
  uint64_t user = 0;
  std::string fileId;
  std::string sha1;  // 20 bytes
  int64_t size = 0;
};

/// Where a client fetches a file, and the cookie that opens it.
struct DownloadLink {
  std::string url;
  std::string cookieName;
  std::string cookieValue;
};

/// The contents of all files, each kept once under its SHA-1 in a folder, and the HTTP end that
/// takes and gives them. Permits and links are signed, not stored, so they outlive restarts. What
/// was reported as complete survives a kill at any moment. Any thread.
class Content {
 public:
  /// The clients reach the HTTP end under this address; setAddress() when the port is known later.
  explicit Content(std::filesystem::path folder, std::string ip = "127.0.0.1", uint16_t port = 0);
  ~Content();

  void setAddress(std::string ip, uint16_t port);
  std::string ip() const;
  uint16_t port() const;

  /// None when the content is not there whole.
  std::optional<int64_t> size(std::string_view sha1) const;
  std::optional<std::string> read(std::string_view sha1) const;
  /// Keeps what the service makes itself; gives its SHA-1.
  std::string add(std::string_view bytes);
  void remove(std::string_view sha1);

  /// The check key that the client must show when it uploads.
  std::string allowUpload(const UploadPermit& permit) const;
  /// Called when the content of a permit lies whole in the store, before the client hears of it, on
  /// a thread of the server. May be called again for the same file id. False refuses the file.
  using Uploaded = std::function<bool(const UploadPermit&)>;
  void onUploaded(Uploaded uploaded);

  DownloadLink downloadLink(uint64_t user, std::string_view sha1, std::string_view fileName) const;
  /// What a file record carries as its thumbnail address; the client appends the size.
  std::string thumbnailUrl(std::string_view sha1, bool film) const;

  /// The statistics records that clients have sent, as JSON texts.
  std::vector<std::string> reports() const;
  /// Misbehaves on purpose, for tests.
  ContentFaults& faults() { return *faults_; }

  /// Answers everything that the HTTP end serves; give it to a base::HttpServer.
  std::optional<base::HttpResponse> answer(const base::HttpRequest& request,
                                           base::Connection& connection);

 private:
  std::string address() const;

  const std::unique_ptr<ContentStore> store_;
  const std::unique_ptr<Signer> signer_;
  const std::unique_ptr<ContentFaults> faults_;
  const std::unique_ptr<UploadEnd> uploads_;
  const std::unique_ptr<DownloadEnd> downloads_;
  mutable std::mutex mutex_;
  std::string ip_;
  uint16_t port_ = 0;
  std::vector<std::string> reports_;
};

}  // namespace service
