#pragma once

#include <optional>
#include <string>

#include "base/net/HttpServer.h"
#include "service/content/Content.h"
#include "service/content/ContentFaults.h"
#include "service/content/ContentStore.h"
#include "service/content/Signer.h"

namespace service {

/// What to send: a head, and behind it a part of a file or the body that the head brings.
struct ServedFile {
  base::HttpResponse head;
  std::optional<base::File> file;
  int64_t from = 0;
  int64_t length = 0;
};

/// Gives whole files and parts of them to those who show the right cookie, and thumbnails of stored
/// pictures. Any thread.
class DownloadEnd {
 public:
  DownloadEnd(ContentStore& store, const Signer& signer) : store_(store), signer_(signer) {}

  DownloadLink link(const std::string& address, uint64_t user, std::string_view sha1,
                    std::string_view fileName) const;
  std::string thumbnailUrl(const std::string& address, std::string_view sha1, bool film) const;

  ServedFile answer(const base::HttpRequest& request, const std::optional<ContentFault>& fault);

 private:
  ServedFile file(const base::HttpRequest& request, const std::optional<ContentFault>& fault);
  ServedFile thumbnail(const std::string& sealed, int size);

  ContentStore& store_;
  const Signer& signer_;
};

/// Sends head and file; the connection has to end then.
void send(const ServedFile& served, const std::optional<ContentFault>& fault,
          base::Connection& connection);

}  // namespace service
