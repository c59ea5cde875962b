#include "service/account/FileKind.h"

#include <string>

#include "base/Text.h"

namespace service {

FileKind fileKind(std::string_view name) {
  struct Row {
    FileKind kind;
    std::string_view extensions;
  };
  static constexpr Row rows[] = {
      {FileKind::document,
       " doc xls txt pdf docx ppt xlsx pptx wps et dps numbers pages key vsd msg rp keynotes "},
      {FileKind::picture, " jpg jpeg bmp gif png tif tiff webp "},
      {FileKind::audio, " mp3 wav m4a wave midi wma ogg ape aac aiff mid xmf rtttl flac amr "},
      {FileKind::film, " 3gp asf avi f4a flv mkv mov mp4 mpeg mpg rm rmvb webm wmv vob m4v "},
  };
  const size_t dot = name.rfind('.');
  if (dot == std::string_view::npos) return FileKind::other;
  const std::string extension = " " + base::toLower(name.substr(dot + 1)) + " ";
  for (const Row& row : rows) {
    if (row.extensions.find(extension) != std::string_view::npos) return row.kind;
  }
  return FileKind::other;
}

}  // namespace service
