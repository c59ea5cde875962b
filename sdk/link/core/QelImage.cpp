#include "sdk/link/core/QelImage.h"

#include "base/Bytes.h"

QelImage::QelImage(std::string_view bytes) {
  if (bytes.size() < 24 || !bytes.starts_with("\x89PNG\r\n\x1a\n")) return;
  isPng_ = true;
  base::ByteReader reader(bytes.substr(16));
  width_ = reader.read<uint32_t>();
  height_ = reader.read<uint32_t>();
}
