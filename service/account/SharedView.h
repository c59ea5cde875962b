#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace service {

/// A link's address is this path with its key; "/" and a place behind it lead inside.
inline constexpr std::string_view kSharePath = "/share/";

/// What the holder of a share link sees at one place of it: a list, or one note.
struct SharedView {
  struct Item {
    enum class Kind { folder, file, note };
    Kind kind = Kind::file;
    std::string name;
    int64_t size = 0;
    /// The address of a file's content, else of the item's own view.
    std::string url;
    /// The id under which the client can stream a video; else empty.
    std::string videoId = {};
    /// Of a photo or a video: the address of a picture as wide as a page.
    std::string pictureUrl = {};
    /// Of that picture, in any unit; 0 when they are not known.
    uint32_t width = 0;
    uint32_t height = 0;
  };
  struct Note {
    /// As its author's client wrote it: untrusted.
    std::string html;
    /// The address of a clipped article; untrusted too.
    std::string sourceUrl;
  };

  std::string ownerName;
  std::string ownerPictureUrl;
  /// The name of the folder or note; empty for the link's own list.
  std::string name;
  std::vector<Item> items;
  /// Where the list goes on, of a folder that holds more than a page can show.
  std::optional<int> next;
  std::optional<Note> note;
};

/// One of a user's own links.
struct SharedLink {
  std::string key;
  std::string url;
  /// The names of what the link still shows.
  std::vector<std::string> names;
};

}  // namespace service
