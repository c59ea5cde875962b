#include <gtest/gtest.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <cerrno>

#include "base/testing/QuietLog.h"
#include "base/testing/TempFolder.h"
#include "sdk/cloud/protocol/transfer.pb.h"
#include "service/account/CloudCaller.h"

namespace {
bool isFailing = false;
}

/// In place of the system's, for the database too.
extern "C" [[gnu::visibility("default")]] int fdatasync(int descriptor) {
  if (!isFailing) return static_cast<int>(::syscall(SYS_fdatasync, descriptor));
  errno = EIO;
  return -1;
}

namespace service {
namespace {

TEST(FailingDisk, AnUploadIsNotDoneUntilItIsOnTheDisk) {
  const base::testing::QuietLog quiet;
  const base::testing::TempFolder folder;
  Cloud cloud(folder.path(), {}, base::Durable::machine);
  CloudCaller ada(cloud, 1);
  zelvar::DiskFileUploadMsgReq request;
  request.set_parent_dirkey(ada.root());
  request.set_file_name("photo.jpg");
  request.set_sha(base::sha1("photo"));
  request.set_file_size(5);
  const std::string key = ada.ask<zelvar::DiskFileUploadMsgRsp>(2301, request).check_key();
  isFailing = true;
  EXPECT_FALSE(cloud.finishUpload(key));
  EXPECT_FALSE(cloud.finishUpload(key));
  isFailing = false;
  EXPECT_TRUE(cloud.finishUpload(key));
}

}  // namespace
}  // namespace service
