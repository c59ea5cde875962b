#pragma once

#include <string>

#include "service/account/Account.h"
#include "service/account/Items.h"

namespace service {

/// What the commands for transfers share, be it of a user's own files or of an album's.

/// What the folder's account or album may still take. The contents may lie on the disk already.
inline int64_t roomIn(Account& account, const Entry& folder) {
  return kTotalSpace - account.tree.usedSpace(folder.user);
}
inline void checkSpace(Account& account, const Entry& folder, int64_t size) {
  if (size > roomIn(account, folder)) throw Refusal{Code::noSpace};
}

/// The check before an upload: either the file is there now, or its content gets a ticket.
template <class Request, class Reply>
void expectFile(Account& account, const Entry& folder, const Request& request, Reply& reply,
                std::string md5, std::string media) {
  constexpr uint32_t kChannels = 3;
  const Entry file{.name = request.file_name(),
                   .size = static_cast<int64_t>(request.file_size()),
                   .sha = request.sha(),
                   .md5 = std::move(md5),
                   .media = std::move(media)};
  if (file.sha.size() != 20 || file.size < 0) throw Refusal{Code::badRequest};
  checkName(file.name);
  checkSpace(account, folder, file.size);

  const Uploads::Expected expected = account.uploads.expect(account.user, folder, file);
  reply.set_file_id(expected.fileId);
  reply.set_file_exist(expected.checkKey.empty());
  reply.set_file_type(static_cast<uint32_t>(fileKind(file.name)));
  if (expected.checkKey.empty()) {
    account.promised.push_back(file);
    return;
  }
  const ContentAddress& address = account.links.address();
  reply.set_check_key(expected.checkKey);
  reply.set_server_name(address.host);
  reply.set_server_ip(address.host);
  reply.set_server_port(address.uploadPort);
  reply.set_channel_count(kChannels);
}

template <class Item>
void fillAddresses(const View& account, const Entry& file, Item& item) {
  const Link link = account.links.content(file.sha, file.size, file.name, grantFor(account, file));
  item.set_download_url(link.url);
  item.set_cookie_name(link.cookieName);
  item.set_cookie_value(link.cookieValue);
  // Players ask without cookies.
  if (file.kind == FileKind::film) {
    item.set_video_url(account.links.open(file.sha, file.size, file.name, grantFor(account, file)));
  }
}

template <class Reply>
void fillPreviewServer(const View& account, const Entry& file, Reply& reply) {
  const Link link = account.links.content(file.sha, file.size, file.name, grantFor(account, file));
  reply.set_ip(account.links.address().host);
  reply.set_dns(account.links.address().host);
  reply.set_port(account.links.address().downloadPort);
  reply.set_sha(file.sha);
  reply.set_key(link.url.substr(link.url.find("/content/")));
  reply.set_cookie(link.cookieName + "=" + link.cookieValue);
}

}  // namespace service
