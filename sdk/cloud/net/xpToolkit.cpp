#include "sdk/cloud/net/xpToolkit.h"

#include <unordered_map>

#include "base/Text.h"

namespace {

struct Category {
  int number;
  const char* extensions;
};

constexpr Category kCategories[] = {
    {1, "doc xls txt pdf docx ppt xlsx pptx wps et dps numbers pages key vsd msg rp keynotes"},
    {2, "jpg jpeg bmp gif png tif tiff webp"},
    {3, "mp3 wav m4a wave midi wma ogg ape aac aiff mid xmf rtttl flac amr"},
    {4, "3gp asf avi f4a flv mkv mov mp4 mpeg mpg rm rmvb webm wmv vob m4v"},
};

std::unordered_map<std::string_view, int> numbersByExtension() {
  std::unordered_map<std::string_view, int> numbers;
  for (const Category& category : kCategories) {
    for (const std::string_view extension : base::split(category.extensions, ' ')) {
      numbers.emplace(extension, category.number);
    }
  }
  return numbers;
}

}  // namespace

std::string xpToolkit::hex(std::string_view bytes) {
  return base::toUpperHex(bytes);
}

int xpToolkit::file_type(std::string_view name) {
  static const std::unordered_map<std::string_view, int> numbers = numbersByExtension();
  constexpr int kOther = 5;
  const size_t dot = name.rfind('.');
  if (dot == std::string_view::npos) return kOther;
  const auto found = numbers.find(base::toLower(name.substr(dot + 1)));
  return found == numbers.end() ? kOther : found->second;
}
