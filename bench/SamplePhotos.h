#pragma once

#include <string>

#include "base/Digest.h"
#include "base/Text.h"
#include "sdk/cloud/protocol/item.pb.h"

/// Numbered photos and videos as the service lists them, for the benchmarks of the cloud SDK.

constexpr int kInFolder = 10'000;

inline std::string folderKey(int number) {
  return base::md5("folder " + std::to_string(number));
}

inline zelvar::FileItem photo(int number) {
  const std::string text = std::to_string(number);
  const std::string digest = base::sha1(text);
  zelvar::FileItem file;
  file.set_file_id("8F6C2C1A-90AB-4D5E-8F00-" + std::string(12 - text.size(), '0') + text);
  file.set_file_name("IMG_" + text + (number % 10 ? ".jpg" : ".mp4"));
  file.set_file_size(3'000'000 + number);
  file.set_sha(digest);
  file.set_md5(base::md5(text));
  file.set_create_time(1'700'000'000'000 - number * 60'000);
  file.set_modify_time(file.create_time() + number % 100 * 60'000);
  file.set_parent_dirkey(folderKey(number / kInFolder));
  file.set_parent_dir_name("Camera");
  file.set_file_type(number % 10 ? 2 : 4);
  file.set_star_flag(0);
  zelvar::FileExtInfo& details = *file.mutable_ext_info();
  details.set_taken_time(1'700'000'000'000 + number);
  details.set_longitude(12.5);
  details.set_latitude(41.9);
  details.set_thumb_url("http://127.0.0.1/thumb/" + base::toHex(digest));
  return file;
}
