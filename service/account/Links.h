#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "service/account/Cloud.h"

namespace service {

/// Where a client fetches a content, and the cookie that opens it.
struct Link {
  std::string url;
  std::string cookieName;
  std::string cookieValue;
};

/// Makes the addresses that the cloud gives out, and reads them when somebody comes with one. They
/// are signed, so nothing has to be remembered and they outlive a restart. Any thread.
class Links {
 public:
  Links(ContentAddress address, std::string secret);

  /// Opens for a day, with the cookie.
  Link content(std::string_view sha, int64_t size, std::string_view name) const;
  /// The same for somebody without cookies: the address alone opens it.
  std::string open(std::string_view sha, int64_t size, std::string_view name) const;
  /// Never changes for a picture, so that clients can keep what they fetched. The client puts the
  /// size behind it: "&size=128*128", or "/128" for a video.
  std::string thumbnail(std::string_view sha, bool film) const;

  /// The page of a share link; its key opens it.
  std::string share(std::string_view key) const;
  /// The id opens it. The client may put a longer side in place of the last component.
  std::string notePicture(std::string_view id) const;
  static constexpr std::string_view kNotePictures = "/note_pic/";

  std::optional<Download> read(const std::string& target, const std::string& cookie) const;

  const ContentAddress& address() const { return address_; }

 private:
  std::string sign(std::string_view text) const;
  std::string ticket(std::string_view path) const;
  bool opens(std::string_view ticket, std::string_view path) const;
  std::string server() const;

  const ContentAddress address_;
  const std::string secret_;
};

}  // namespace service
