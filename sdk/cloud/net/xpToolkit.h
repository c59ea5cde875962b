#pragma once

#include <string>
#include <string_view>

/// Small text rules that all of the cloud SDK shares. Any thread.
struct xpToolkit {
  /// Two upper-case digits for each byte.
  static std::string hex(std::string_view bytes);
  /// 1 document, 2 picture, 3 audio, 4 video, 5 anything else: by the name's extension.
  static int file_type(std::string_view name);
};
