#include <set>

#include "base/testing/QuietLog.h"
#include "sdk/cloud/protocol/archive.pb.h"
#include "service/account/Archives.h"
#include "service/account/tests/CloudTest.h"

namespace service {
namespace {

using ArchivesTest = CloudTest;

TEST_F(ArchivesTest, ArchivesAreUnpackedAlsoWhenTheCloudEndsBetween) {
  const Cloud::Unpack unpack = [](const std::string& sha) -> Unpacked {
    if (sha != base::sha1("archive")) return {10408, {}};
    return {0, {{"day/", "", 0}, {"day/a.jpg", base::sha1("a"), 1}, {"b.txt", base::sha1("b"), 1}}};
  };
  std::string root;
  std::string to;
  zelvar::DiskFileDecompressMsgReq request;
  const auto state = [&] {
    zelvar::DiskFileDecompressQueryMsgReq question;
    question.set_file_id(request.file_id());
    return ada->ask<zelvar::DiskFileDecompressQueryMsgRsp>(2224, question).state();
  };
  steps([&] {
    root = ada->root();
    to = ada->makeFolder(root, "unpacked");
    request.set_file_id(ada->addFile(root, "archive.zip", "archive"));
    request.set_dst_dirkey(to);
    ada->ask<zelvar::DiskFileDecompressMsgRsp>(2626, request);
    EXPECT_EQ(ada->code(), 1013) << "nobody can unpack yet";
    cloud->setUnpack(unpack);
    ada->ask<zelvar::DiskFileDecompressMsgRsp>(2626, request);
    EXPECT_EQ(state(), 1u);
    start();
    EXPECT_EQ(namesIn(*ada, to), Names());
    cloud->setUnpack([](const std::string&) { return Unpacked{Archives::kInterrupted, {}}; });
  });
  machine.runFor(1s);
  steps([&] {
    EXPECT_EQ(state(), 1u);
    start();
    cloud->setUnpack(unpack);
  });
  machine.runFor(1s);
  steps([&] {
    EXPECT_EQ(state(), 2u);
    EXPECT_EQ(namesIn(*ada, to), (Names{"b.txt", "day/"}));
    request.set_file_id(ada->addFile(root, "locked.zip", "locked"));
    ada->ask<zelvar::DiskFileDecompressMsgRsp>(2626, request);
  });
  machine.runFor(1s);
  steps([&] {
    state();
    EXPECT_EQ(ada->code(), 10408);
  });
}

TEST_F(ArchivesTest, AnArchiveThatDoesNotFitIsNotUnpacked) {
  zelvar::DiskFileDecompressMsgReq request;
  steps([&] {
    cloud->setUnpack([](const std::string& sha) {
      return Unpacked{0, {{"a", sha, 1LL << 40}, {"b", sha, 1LL << 40}}};
    });
    request.set_file_id(ada->addFile(ada->root(), "archive.zip", "archive"));
    request.set_dst_dirkey(ada->root());
    ada->ask<zelvar::DiskFileDecompressMsgRsp>(2626, request);
  });
  machine.runFor(1s);
  steps([&] {
    zelvar::DiskFileDecompressQueryMsgReq question;
    question.set_file_id(request.file_id());
    ada->ask<zelvar::DiskFileDecompressQueryMsgRsp>(2224, question);
    EXPECT_EQ(ada->code(), 1053);
    EXPECT_EQ(namesIn(*ada, request.dst_dirkey()).size(), 1u);
  });
}

TEST_F(ArchivesTest, AnArchiveBringsALostPictureBack) {
  const base::testing::QuietLog quiet;
  bool isLost = true;
  steps([&] {
    cloud->setStore({.has = [&](const std::string& sha, int64_t) {
      return !isLost || sha != base::sha1("photo");
    }});
    cloud->setUnpack([&](const std::string&) -> Unpacked {
      isLost = false;
      return {0, {{"a.jpg", base::sha1("photo"), 5}}};
    });
    const std::string root = ada->root();
    ada->addFile(root, "a.jpg", "photo");
    ada->ask<zelvar::DiskFileUploadMsgRsp>(2301, upload(root, "a.jpg", "photo"));
    EXPECT_EQ(pictureWidths().size(), 0u);
    zelvar::DiskFileDecompressMsgReq request;
    request.set_file_id(ada->addFile(root, "archive.zip", "archive"));
    request.set_dst_dirkey(ada->makeFolder(root, "unpacked"));
    ada->ask<zelvar::DiskFileDecompressMsgRsp>(2626, request);
  });
  machine.runFor(1s);
  steps([&] {
    EXPECT_EQ(pictureWidths().size(), 2u);
    cloud->setStore({});
  });
}

TEST_F(ArchivesTest, AnUnpackingThatFailsEndsWithACodeAndLeavesNoContent) {
  std::set<std::string> contents{base::sha1("archive")};
  const auto store = [&] {
    contents.insert(base::sha1("a"));
    return UnpackedFile{"a", base::sha1("a"), 1};
  };
  const std::pair<Cloud::Unpack, int> cases[] = {
      {[](const std::string&) -> Unpacked { throw std::runtime_error("damaged"); }, 1013},
      {[&](const std::string&) {
         return Unpacked{0, {store(), {"\xff", base::sha1("b"), 1}}};
       },
       1088},
      {[&](const std::string&) {
         return Unpacked{1013, {store()}};
       },
       1013}};
  for (const auto& [unpack, code] : cases) {
    zelvar::DiskFileDecompressQueryMsgReq query;
    steps([&] {
      cloud->setStore({[](const std::string&, int64_t) { return true; },
                       [&](const std::string& sha) { contents.erase(sha); }});
      cloud->setUnpack(unpack);
      zelvar::DiskFileDecompressMsgReq request;
      request.set_file_id(ada->addFile(ada->root(), "a.zip", "archive"));
      request.set_dst_dirkey(ada->root());
      ada->ask<zelvar::DiskFileDecompressMsgRsp>(2626, request);
      query.set_file_id(request.file_id());
    });
    machine.runFor(1s);
    steps([&] {
      ada->ask<zelvar::DiskFileDecompressQueryMsgRsp>(2224, query);
      EXPECT_EQ(ada->code(), code);
      EXPECT_EQ(contents, std::set{base::sha1("archive")});
    });
  }
  steps([&] { cloud->setStore({}); });
}

}  // namespace
}  // namespace service
