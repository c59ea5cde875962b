#pragma once

#include <gtest/gtest.h>

#include "base/Simulation.h"
#include "base/testing/TempFolder.h"
#include "sdk/cloud/protocol/directory.pb.h"
#include "sdk/cloud/protocol/item.pb.h"
#include "sdk/cloud/protocol/library.pb.h"
#include "sdk/cloud/protocol/recycle.pb.h"
#include "sdk/cloud/protocol/transfer.pb.h"
#include "service/account/Cloud.h"
#include "service/account/CloudCaller.h"
#include "service/account/FileKind.h"

namespace service {

using namespace std::chrono_literals;

/// A cloud with two users in a machine whose clock the tests move.
class CloudTest : public ::testing::Test {
 protected:
  void SetUp() override {
    program = machine.start("cloud");
    machine.call(program, [this] { start(); });
  }
  void TearDown() override {
    machine.call(program, [this] { cloud.reset(); });
  }

  void start() {
    cloud.reset();
    cloud = std::make_unique<Cloud>(folder.path());
    ada.emplace(*cloud, 1);
    bob.emplace(*cloud, 2);
  }

  /// Runs the test's steps as code of the program.
  void steps(const base::Block& work) { machine.call(program, work); }

  static std::vector<std::string> namesIn(CloudCaller& caller, const std::string& folder) {
    zelvar::DiskDirFileInfoListMsgReq request;
    request.set_dirkey(folder);
    request.set_load_type(1);
    const auto reply = caller.ask<zelvar::DiskDirFileInfoListMsgRsp>(2222, request);
    std::vector<std::string> names;
    for (const auto& dir : reply.dirs()) names.push_back(dir.dir_name() + "/");
    for (const auto& file : reply.files()) names.push_back(file.file_name());
    std::ranges::sort(names);
    return names;
  }

  static int throwAway(CloudCaller& caller, const std::string& parent, const std::string& folderKey,
                       const std::string& fileId = "") {
    zelvar::DiskDirFileBatchDeleteExMsgReq request;
    if (!folderKey.empty()) {
      request.add_dirs()->set_dirkey(folderKey);
      request.mutable_dirs(0)->set_parent_dirkey(parent);
    }
    if (!fileId.empty()) {
      request.add_files()->set_file_id(fileId);
      request.mutable_files(0)->set_parent_dirkey(parent);
    }
    caller.ask<zelvar::DiskDirFileBatchDeleteExMsgRsp>(2509, request);
    return caller.code();
  }

  static zelvar::DiskFileUploadMsgReq upload(const std::string& parent, const std::string& name,
                                             const std::string& content) {
    zelvar::DiskFileUploadMsgReq request;
    request.set_parent_dirkey(parent);
    request.set_file_name(name);
    request.set_sha(base::sha1(content));
    request.set_file_size(content.size());
    return request;
  }

  zelvar::DiskRecycleListMsgRsp bin() {
    zelvar::DiskRecycleListMsgReq request;
    request.set_count(10);
    return ada->ask<zelvar::DiskRecycleListMsgRsp>(2702, request);
  }

  static ContentFacts factsOfWidth(unsigned width) {
    zelvar::FileExtInfo media;
    media.set_width(width);
    return {media.SerializeAsString(), {}};
  }

  std::vector<unsigned> pictureWidths() {
    zelvar::LibInfoListGetMsgReq request;
    request.set_file_type(static_cast<int>(FileKind::picture));
    request.set_load_type(1);
    std::vector<unsigned> widths;
    const auto pictures = ada->ask<zelvar::LibInfoListGetMsgRsp>(26113, request);
    for (const auto& each : pictures.files()) widths.push_back(each.ext_info().width());
    return widths;
  }

  /// With a look into the bin now and then.
  void liveForWeeks(int weeks) {
    for (; weeks > 0; --weeks) {
      machine.runFor(7 * 24h);
      steps([this] { bin(); });
    }
  }

  using Names = std::vector<std::string>;

  base::testing::TempFolder folder;
  base::Simulation machine{1};
  base::Simulation::Program program;
  std::unique_ptr<Cloud> cloud;
  std::optional<CloudCaller> ada;
  std::optional<CloudCaller> bob;
};

}  // namespace service
