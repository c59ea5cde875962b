#include "service/access/AlbumNews.h"

#include "sdk/tagged/UniAttribute.h"
#include "service/access/AccessServer.h"

namespace service {

void pushAlbumNews(Cloud& cloud, AccessServer& server) {
  qelgask::UniAttribute message;
  message.put("push_type", std::string("1"));     // a message
  message.put("message_type", std::string("2"));  // about shared albums
  cloud.setAlbumNews(
      [&server, data = message.encode()](uint64_t member) { server.push(member, "", data); });
}

}  // namespace service
