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

/// By what somebody reaches a file. Its addresses open only as long as the share link holds it; or
/// until the user has a new password, and as long as the album holds it and they are a member.
struct Grant {
  uint64_t album = 0;  // 0 for the user's own files
  uint64_t member = 0;
  std::string shareKey = {};
  /// What the user's tickets are sealed with, too. It stands in no address.
  std::string loginSeal = {};
};

/// Makes the addresses that the cloud gives out, and reads them when somebody comes with one. They
/// are signed, so nothing has to be remembered and they outlive a restart. Any thread.
class Links {
 public:
  Links(ContentAddress address, std::string secret);

  /// The address of a content, which opens for a day with the cookie. One of a share link opens as
  /// long as that: its page may stay open for days.
  Link content(std::string_view sha, int64_t size, std::string_view name, const Grant& grant) const;
  /// The same for somebody without cookies: the address alone opens it.
  std::string open(std::string_view sha, int64_t size, std::string_view name,
                   const Grant& grant) const;
  /// The client puts the size behind it: "&size=128*128", or "/128" for a video.
  std::string thumbnail(std::string_view sha, bool film, const Grant& grant) const;

  /// The page of a share link; its key opens it.
  std::string share(std::string_view key) const;
  /// The picture by which others know the user.
  std::string avatar(uint64_t user) const;
  /// Whose picture it is; nullopt for a path that is none of ours.
  std::optional<uint64_t> avatarOwner(std::string_view path) const;
  static constexpr std::string_view kAvatars = "/avatar/";
  /// The address of a note's picture, which its id opens. The client may put a longer side in place
  /// of the last component.
  std::string notePicture(std::string_view id) const;
  static constexpr std::string_view kNotePictures = "/note_pic/";
  /// How the paths of contents and of their pictures begin.
  static constexpr std::string_view kContents[] = {"/content/", "/picture/", "/film/",
                                                   kNotePictures};

  /// Gives the grant with the seal of today; nullopt when it no longer opens the content.
  using RenewFor = std::function<std::optional<Grant>(const Grant&, const std::string& sha)>;
  std::optional<Download> read(const std::string& target, const std::string& cookie,
                               const RenewFor& renewFor) const;

  const ContentAddress& address() const { return address_; }
  /// "http://127.0.0.1:4711"
  std::string server() const;

 private:
  std::string sign(std::string_view text) const;
  /// "ALBUM.MEMBER.SIGNATURE" or "KEY.share.SIGNATURE".
  std::string seal(const std::string& text, const Grant& grant) const;
  using Renew = std::function<std::optional<Grant>(const Grant&)>;
  bool isSealOf(std::string_view given, const std::string& text, const Renew& renew) const;
  std::string ticket(std::string_view path, const Grant& grant) const;
  bool opens(std::string_view ticket, std::string_view path, const Renew& renew) const;

  const ContentAddress address_;
  const std::string secret_;
};

}  // namespace service
