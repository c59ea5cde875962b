#include <gtest/gtest.h>

#include <map>
#include <set>

#include "base/RandomSource.h"
#include "base/Simulation.h"
#include "base/testing/Seeds.h"
#include "base/testing/TempFolder.h"
#include "sdk/cloud/protocol/library.pb.h"
#include "sdk/cloud/protocol/recycle.pb.h"
#include "service/account/CloudCaller.h"

namespace service {
namespace {

/// What a client knows of one list: names by key, and the version that goes with them.
struct KnownList {
  std::map<std::string, std::string> names;
  std::string version;
};

/// A client that keeps lists as the phone does: first the changes since its version, then the rest
/// of the first load, page by page. It may be cut off after any page.
class Mirror {
 public:
  explicit Mirror(CloudCaller caller) : caller_(caller) {}

  /// False when the folder is gone.
  bool syncFolder(const std::string& key, KnownList& list, bool mayBeCutOff) {
    return sync(list, mayBeCutOff, [&](bool first, bool& finished) {
      zelvar::DiskDirFileInfoListMsgReq request;
      request.set_dirkey(key);
      request.set_load_type(first ? 1 : 0);
      request.set_local_version(list.version);
      request.set_page_size(3);
      const auto reply = caller_.ask<zelvar::DiskDirFileInfoListMsgRsp>(2222, request);
      for (const auto& dir : reply.dirs()) {
        apply(list, dir.dirkey(), dir.dir_name(), dir.change_status() == 1);
      }
      for (const auto& file : reply.files()) {
        apply(list, file.file_id(), file.file_name(), file.change_status() == 1);
      }
      finished = reply.finish_flag();
      if (caller_.code() == 0) list.version = reply.server_version();
    });
  }

  void syncCategory(int category, KnownList& list, bool mayBeCutOff) {
    sync(list, mayBeCutOff, [&](bool first, bool& finished) {
      zelvar::LibInfoListGetMsgReq request;
      request.set_file_type(category);
      request.set_load_type(first ? 1 : 0);
      request.set_local_version(list.version);
      request.set_page_size(4);
      const auto reply = caller_.ask<zelvar::LibInfoListGetMsgRsp>(26113, request);
      for (const auto& file : reply.files()) {
        apply(list, file.file_id(), file.file_name(), file.change_status() == 1);
      }
      finished = reply.finish_flag() != 0;
      list.version = reply.server_version();
    });
  }

 private:
  template <class Page>
  bool sync(KnownList& list, bool mayBeCutOff, Page page) {
    bool first = list.version.empty();
    for (int pages = 0; pages < 1000; ++pages) {
      bool finished = false;
      page(first, finished);
      if (caller_.code() != 0) return false;
      if (finished && first) return true;
      if (finished) first = true;
      if (mayBeCutOff && base::random().below(4) == 0) return true;
    }
    ADD_FAILURE() << "the sync does not end";
    return false;
  }

  static void apply(KnownList& list, const std::string& key, const std::string& name, bool gone) {
    if (gone) {
      list.names.erase(key);
    } else {
      list.names[key] = name;
    }
  }

  CloudCaller caller_;
};

/// Another device that does something at random, much of it in vain.
class Vandal {
 public:
  Vandal(CloudCaller caller, std::string root) : caller_(caller), folders_{std::move(root)} {}

  void act() {
    const std::string name = std::to_string(base::random().below(30));
    switch (base::random().below(9)) {
      case 0:
        if (const auto key = caller_.makeFolder(folder(), "d" + name); caller_.code() == 0) {
          folders_.push_back(key);
        }
        return;
      case 1:
      case 2:
      case 3: {
        const char* const kind = base::random().below(2) ? ".jpg" : ".mp4";
        const std::string into = folder();
        const auto id = caller_.addFile(into, name + kind, base::random().bytes(8));
        if (caller_.code() == 0) files_.push_back(id);
        return;
      }
      case 4: {
        zelvar::DiskFileRenameMsgReq request;
        request.set_file_id(file());
        request.set_new_file_name(name + (base::random().below(3) ? ".jpg" : ".txt"));
        caller_.ask<zelvar::DiskFileRenameMsgRsp>(2605, request);
        return;
      }
      case 5:
        return moveOne();
      case 6:
        return throwAwayOne();
      case 7: {
        zelvar::DiskRecycleDirFileBatchRestoreMsgReq request;
        request.add_dirs()->set_dirkey(folder());
        request.add_files()->set_file_id(file());
        caller_.ask<zelvar::DiskRecycleDirFileBatchRestoreMsgRsp>(2708, request);
        return;
      }
      default: {
        zelvar::DiskRecycleDirFileClearMsgReq request;
        request.add_files()->set_file_id(file());
        caller_.ask<zelvar::DiskRecycleDirFileClearMsgRsp>(2710, request);
      }
    }
  }

 private:
  std::string folder() { return folders_[base::random().below(folders_.size())]; }
  std::string file() {
    return files_.empty() ? "none" : files_[base::random().below(files_.size())];
  }

  /// The entry's own folder, as a client knows it from its lists.
  std::string parentOf(const std::string& id) {
    zelvar::DiskFileBatchQueryMsgReq request;
    request.add_files()->set_file_id(id);
    const auto reply = caller_.ask<zelvar::DiskFileBatchQueryMsgRsp>(2206, request);
    return reply.files().empty() ? "" : reply.files(0).parent_dirkey();
  }

  void moveOne() {
    zelvar::DiskDirFileBatchMoveMsgReq request;
    const std::string id = file();
    request.set_src_dirkey(parentOf(id));
    request.set_dst_dirkey(folder());
    request.add_files()->set_file_id(id);
    caller_.ask<zelvar::DiskDirFileBatchMoveMsgRsp>(2618, request);
  }

  void throwAwayOne() {
    zelvar::DiskDirFileBatchDeleteExMsgReq request;
    if (base::random().below(3) == 0) {
      // Only folders of the root are found this way; that is enough to lose whole trees.
      request.add_dirs()->set_dirkey(folder());
      request.mutable_dirs(0)->set_parent_dirkey(folders_.front());
    } else {
      const std::string id = file();
      request.add_files()->set_file_id(id);
      request.mutable_files(0)->set_parent_dirkey(parentOf(id));
    }
    caller_.ask<zelvar::DiskDirFileBatchDeleteExMsgRsp>(2509, request);
  }

  CloudCaller caller_;
  std::vector<std::string> folders_;
  std::vector<std::string> files_;
};

void playHistory(Cloud& cloud, uint64_t user) {
  CloudCaller caller(cloud, user);
  const std::string root = caller.root();
  Vandal vandal(caller, root);
  Mirror mirror(caller);
  std::map<std::string, KnownList> folders{{root, {}}};
  std::map<int, KnownList> categories{{1, {}}, {2, {}}, {24, {}}};

  const auto walk = [&](bool mayBeCutOff) {
    std::vector<std::string> open{root};
    std::set<std::string> seen;
    while (!open.empty()) {
      const std::string key = open.back();
      open.pop_back();
      if (!seen.insert(key).second || !mirror.syncFolder(key, folders[key], mayBeCutOff)) continue;
      for (const auto& [child, name] : folders[key].names) {
        if (name.starts_with('d')) open.push_back(child);
      }
    }
    return seen;
  };

  for (int round = 0; round < 12; ++round) {
    for (uint64_t act = base::random().below(12); act > 0; --act) vandal.act();
    walk(true);
    for (auto& [category, list] : categories) mirror.syncCategory(category, list, true);
  }
  const std::set<std::string> reached = walk(false);
  for (auto& [category, list] : categories) mirror.syncCategory(category, list, false);

  // The truth is what a client learns that starts from nothing.
  for (const std::string& key : reached) {
    KnownList fresh;
    mirror.syncFolder(key, fresh, false);
    EXPECT_EQ(folders[key].names, fresh.names);
  }
  for (const auto& [category, list] : categories) {
    KnownList fresh;
    mirror.syncCategory(category, fresh, false);
    EXPECT_EQ(list.names, fresh.names) << category;
  }
}

TEST(History, ClientsEndInTheStateOfTheCloudHoweverTheirSyncsAreCutOff) {
  const base::testing::TempFolder folder;
  base::testing::forSeeds(60, [&](uint64_t seed) {
    base::Simulation machine(seed);
    const auto program = machine.start("cloud");
    machine.call(program, [&] {
      Cloud cloud(folder.path());
      playHistory(cloud, seed + 1);
    });
  });
}

}  // namespace
}  // namespace service
