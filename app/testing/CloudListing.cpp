#include "app/testing/CloudListing.h"

#include <set>

#include "service/account/CloudCaller.h"

namespace app::testing {

std::string cloudListing(World& world, const std::string& folder) {
  std::set<std::string> names;
  world.inCloud([&](service::CloudCaller& cloud) {
    zelvar::DiskDirFileInfoListMsgReq request;
    request.set_dirkey(folder.empty() ? cloud.root() : folder);
    request.set_load_type(1);
    const auto reply = cloud.ask<zelvar::DiskDirFileInfoListMsgRsp>(2222, request);
    for (const auto& dir : reply.dirs()) names.insert(dir.dir_name() + "/");
    for (const auto& file : reply.files()) {
      names.insert(file.file_name() + (file.star_flag() ? "*" : ""));
    }
  });
  std::string line;
  for (const std::string& name : names) line += (line.empty() ? "" : " ") + name;
  return line;
}

}  // namespace app::testing
