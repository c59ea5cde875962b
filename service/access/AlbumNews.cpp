#include "service/access/AlbumNews.h"

#include <utility>

#include "sdk/tagged/UniAttribute.h"
#include "service/access/AccessServer.h"
#include "service/account/Cloud.h"

namespace service {
namespace {

constexpr base::Millis kPause{3000};

std::string newsOfSharedAlbums() {
  qelgask::UniAttribute message;
  message.put("push_type", std::string("1"));     // a message
  message.put("message_type", std::string("2"));  // about shared albums
  return message.encode();
}

}  // namespace

AlbumNews::AlbumNews(Cloud& cloud, AccessServer& server)
    : cloud_(cloud), server_(server), message_(newsOfSharedAlbums()) {
  cloud.setAlbumNews([this](uint64_t member) { hear(member); });
}

AlbumNews::~AlbumNews() {
  cloud_.setAlbumNews({});
  executor_->stop();
}

void AlbumNews::hear(uint64_t member) {
  {
    const std::lock_guard lock(mutex_);
    const auto [told, isFirst] = told_.try_emplace(member, false);
    told->second = !isFirst;
    if (!isFirst) return;
  }
  tell(member);
}

void AlbumNews::tell(uint64_t member) {
  server_.push(member, "", message_);
  executor_->postAfter(kPause, [this, member] {
    {
      const std::lock_guard lock(mutex_);
      const auto told = told_.find(member);
      if (!std::exchange(told->second, false)) {
        told_.erase(told);
        return;
      }
    }
    tell(member);
  });
}

}  // namespace service
