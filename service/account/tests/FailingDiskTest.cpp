#include <gtest/gtest.h>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <cerrno>
#include <functional>
#include <utility>

#include "base/testing/QuietLog.h"
#include "base/testing/TempFolder.h"
#include "sdk/cloud/protocol/directory.pb.h"
#include "sdk/cloud/protocol/transfer.pb.h"
#include "service/account/CloudCaller.h"
#include "service/account/Refusal.h"

namespace {

bool isFailing = false;
bool isFull = false;
int readError = 0;
/// What a power cut leaves: each file as it was at its last sync.
std::filesystem::path survivors;
/// Runs before a sync has succeeded.
std::function<void()> whileSyncing;

}  // namespace

/// In place of the system's, for the database too.
extern "C" [[gnu::visibility("default")]] int fdatasync(int descriptor) {
  if (isFailing) {
    errno = EIO;
    return -1;
  }
  if (const auto look = std::exchange(whileSyncing, nullptr)) look();
  const std::string link = "/proc/self/fd/" + std::to_string(descriptor);
  if (!survivors.empty() && std::filesystem::is_regular_file(link)) {
    const auto file = std::filesystem::read_symlink(link);
    std::filesystem::copy_file(file, survivors / file.filename(),
                               std::filesystem::copy_options::overwrite_existing);
  }
  return static_cast<int>(::syscall(SYS_fdatasync, descriptor));
}
extern "C" [[gnu::visibility("default")]] ssize_t pwrite64(int descriptor, const void* bytes,
                                                           size_t size, off64_t offset) {
  struct stat facts {};
  if (isFull && ::fstat(descriptor, &facts) == 0 &&
      offset + static_cast<off64_t>(size) > facts.st_size) {
    errno = ENOSPC;
    return -1;
  }
  return ::syscall(SYS_pwrite64, descriptor, bytes, size, offset);
}
extern "C" [[gnu::visibility("default")]] ssize_t pread64(int descriptor, void* bytes, size_t size,
                                                          off64_t offset) {
  if (readError != 0) {
    errno = readError;
    return -1;
  }
  return ::syscall(SYS_pread64, descriptor, bytes, size, offset);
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

TEST(FailingDisk, NobodySeesAChangeBeforeItIsOnTheDiskOrOneThatFailed) {
  const base::testing::QuietLog quiet;
  const base::testing::TempFolder folder;
  Cloud cloud(folder.path(), {}, base::Durable::machine);
  CloudCaller ada(cloud, 1);
  CloudCaller phone(cloud, 1);
  const std::string root = ada.root();
  const auto folders = [&] {
    zelvar::DiskDirFileInfoListMsgReq list;
    list.set_dirkey(root);
    list.set_load_type(1);
    return phone.ask<zelvar::DiskDirFileInfoListMsgRsp>(2222, list).dirs_size();
  };
  int seen = -1;
  whileSyncing = [&] { seen = folders(); };
  ada.makeFolder(root, "first");
  EXPECT_EQ(seen, 0);
  EXPECT_EQ(folders(), 1);

  isFailing = true;
  ada.makeFolder(root, "second");
  isFailing = false;
  EXPECT_NE(ada.code(), 0);
  EXPECT_EQ(folders(), 1);
  ada.makeFolder(root, "third");
  EXPECT_EQ(ada.code(), 0);
  EXPECT_EQ(folders(), 2);
}

TEST(FailingDisk, OneThatCouldNotBeReadForAMomentIsReadAgain) {
  const base::testing::QuietLog quiet;
  const base::testing::TempFolder folder;
  Cloud cloud(folder.path(), {}, base::Durable::machine);
  CloudCaller ada(cloud, 1);
  CloudCaller phone(cloud, 1);
  const std::string root = ada.root();
  const auto readInVain = [&] {
    readError = EIO;
    phone.root();
    readError = 0;
    EXPECT_NE(phone.code(), 0);
  };
  ada.makeFolder(root, "first");
  readInVain();
  whileSyncing = readInVain;
  ada.makeFolder(root, "second");
  EXPECT_EQ(ada.code(), 0);
  EXPECT_EQ(phone.root(), root);
}

TEST(FailingDisk, AFullOneTakesChangesThatFitIntoTheReserveAndIsElseToldAsSuch) {
  const base::testing::QuietLog quiet;
  const std::pair<base::Durable, int> cases[] = {
      {base::Durable::machine, 0},
      {base::Durable::process, static_cast<int>(Code::noSpace)},  // has no reserve
  };
  for (const auto& [durable, code] : cases) {
    const base::testing::TempFolder folder;
    Cloud cloud(folder.path(), {}, durable);
    CloudCaller ada(cloud, 1);
    const std::string root = ada.root();
    isFull = true;
    ada.makeFolder(root, "new");
    isFull = false;
    EXPECT_EQ(ada.code(), code);
    ada.makeFolder(root, "another");
    EXPECT_EQ(ada.code(), 0);
  }
}

TEST(FailingDisk, OneCanSignInOnAFullOneToDeleteAlsoWithANewPassword) {
  const base::testing::QuietLog quiet;
  const std::function<void(Cloud&)> steps[] = {
      [](Cloud& cloud) { EXPECT_TRUE(cloud.useUpTicket("ticket", "phone")); },
      [](Cloud& cloud) { cloud.endLogins(1); },
  };
  for (const auto& step : steps) {
    const base::testing::TempFolder folder;
    Cloud cloud(folder.path(), {}, base::Durable::machine);
    isFull = true;
    EXPECT_NO_THROW(step(cloud));
    isFull = false;
  }
}

TEST(FailingDisk, AnUploadThatIsDoneSurvivesAPowerCutWithItsContent) {
  const base::testing::TempFolder folder;
  const base::testing::TempFolder disk;
  survivors = disk.path();
  Cloud cloud(folder.path(), {}, base::Durable::machine);
  CloudCaller ada(cloud, 1);
  zelvar::DiskFileUploadMsgReq request;
  request.set_parent_dirkey(ada.root());
  request.set_file_name("note.txt");
  request.set_sha(base::sha1("note"));
  request.set_file_size(4);
  const std::string key = ada.ask<zelvar::DiskFileUploadMsgRsp>(2301, request).check_key();
  EXPECT_TRUE(cloud.finishUpload(key, "note"));
  survivors.clear();
  // Its name has gone before the later files have grown, and file systems keep that order.
  std::filesystem::remove(disk / "accounts.db-journal");

  Cloud after(disk.path());
  EXPECT_EQ(after.smallContent(base::sha1("note")), "note");
  EXPECT_TRUE(CloudCaller(after, 1).ask<zelvar::DiskFileUploadMsgRsp>(2301, request).file_exist());
}

}  // namespace
}  // namespace service
