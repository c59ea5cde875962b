#include <gtest/gtest.h>

#include <algorithm>
#include <map>
#include <optional>
#include <set>

#include "base/Database.h"
#include "base/Digest.h"
#include "base/Process.h"
#include "base/RandomSource.h"
#include "base/Simulation.h"
#include "base/Text.h"
#include "base/testing/Seeds.h"
#include "base/testing/TempFolder.h"
#include "sdk/cloud/files/testing/CloudPhone.h"
#include "sdk/cloud/files/xpCloudDirBiz.h"
#include "sdk/cloud/files/xpCloudFileBiz.h"
#include "sdk/cloud/protocol/Envelope.h"
#include "sdk/cloud/protocol/account.pb.h"
#include "sdk/cloud/protocol/directory.pb.h"
#include "sdk/cloud/protocol/library.pb.h"
#include "sdk/cloud/protocol/recycle.pb.h"
#include "sdk/cloud/protocol/transfer.pb.h"

namespace cloud::testing {
namespace {

using namespace zelvar;
using namespace std::chrono_literals;

constexpr uint64_t kLossPercent = 5;
constexpr int kCategories[] = {1, 2, 3, 4, 5, 24};

/// Each directory by its key, with lines that tell its entries.
using Lines = std::multiset<std::string>;
using Tree = std::map<Dirkey, Lines>;

std::string lineOf(const DirItem& dir) {
  return "dir " + base::toHex(dir.dirkey()) + " " + dir.dir_name();
}
std::string lineOf(const FileItem& file) {
  const bool isPicture = file.file_name().ends_with(".jpg");
  return "file " + file.file_id() + " " + file.file_name() + " " +
         std::to_string(file.file_size()) + (file.star_flag() != 0 ? " * " : " ") +
         (isPicture ? file.ext_info().thumb_url() : "");
}

/// With the place and the picture group, which a folder does not tell.
std::string wholeLineOf(const FileItem& file) {
  return lineOf(file) + " place " + file.ext_info().event_id() + " group " +
         std::to_string(file.ext_info().pic_group_id());
}

Lines flat(const Tree& tree) {
  Lines all;
  for (const auto& [dirkey, lines] : tree) {
    for (const std::string& line : lines) all.insert(base::toHex(dirkey.bytes) + " has " + line);
  }
  return all;
}

/// Names what one side lacks, instead of printing both.
void expectSame(const Lines& ours, const Lines& services, const std::string& what) {
  const auto without = [](const Lines& all, const Lines& some) {
    std::string text;
    std::vector<std::string> rest;
    std::ranges::set_difference(all, some, std::back_inserter(rest));
    for (const std::string& line : rest) text += "\n  " + line;
    return text;
  };
  EXPECT_EQ(without(services, ours), "") << what << ": missing on the phone";
  EXPECT_EQ(without(ours, services), "") << what << ": only on the phone";
}

/// What a user's other device sees and does: it asks the cloud directly.
class OtherDevice {
 public:
  OtherDevice(service::Cloud& cloud, uint64_t user) : cloud_(cloud), user_(user) {
    cloud.addUser(user, "user");
    root_ = {ask<DiskUserInfoGetMsgRsp>(2201, DiskUserInfoGetMsgReq()).root_dirkey()};
  }

  const Dirkey& root() const { return root_; }

  DiskDirFileInfoListMsgRsp list(const Dirkey& dirkey) {
    DiskDirFileInfoListMsgReq request;
    request.set_dirkey(dirkey.bytes);
    request.set_load_type(1);
    request.set_page_size(1000);
    return ask<DiskDirFileInfoListMsgRsp>(2222, request);
  }

  Tree tree() {
    Tree tree;
    collect(root_, tree);
    return tree;
  }

  FileList category(int number) {
    LibInfoListGetMsgReq request;
    request.set_file_type(number);
    request.set_load_type(1);
    request.set_page_size(1000);
    const auto response =
        std::make_shared<const LibInfoListGetMsgRsp>(ask<LibInfoListGetMsgRsp>(26113, request));
    return listIn(response, response->files());
  }

  void addFile(const Dirkey& parent, const std::string& name) {
    const std::string sha = base::sha1(name);
    DiskFileUploadMsgReq request;
    request.set_parent_dirkey(parent.bytes);
    request.set_file_name(name);
    request.set_sha(sha);
    request.set_file_size(name.size());
    request.mutable_ext_info()->set_event_id(std::to_string(base::random().below(9)));
    cloud_.finishUpload(ask<DiskFileUploadMsgRsp>(2301, request).check_key());
  }

  void deleteAFile() {
    const DiskDirFileInfoListMsgRsp entries = list(root_);
    if (entries.files().empty()) return;
    DiskDirFileBatchDeleteExMsgReq request;
    *request.add_files()->mutable_file_id() = entries.files(0).file_id();
    request.mutable_files(0)->set_parent_dirkey(root_.bytes);
    ask<DiskDirFileBatchDeleteExMsgRsp>(2509, request);
  }

  /// Something that a person does, anywhere in the tree.
  void work(int number) {
    const Tree all = tree();
    const auto anyDir = [&] {
      return std::next(all.begin(), static_cast<long>(base::random().below(all.size())))->first;
    };
    const Dirkey place = anyDir();
    const DiskDirFileInfoListMsgRsp entries = list(place);
    static const char* const endings[] = {".jpg", ".mp4", ".doc", ".mp3", ""};
    const std::string name =
        std::to_string(user_) + "-" + std::to_string(number) + endings[base::random().below(5)];
    const bool hasFile = !entries.files().empty();
    const bool hasDir = !entries.dirs().empty();
    switch (base::random().below(14)) {
      case 0:
      case 1:
      case 10:
        return addFile(place, name);
      case 11:
        if (hasDir && place != root_) moveOutAndDelete(place, keyOf(entries.dirs(0)));
        return;
      case 8:
        return restoreSomething();
      case 9: {
        if (!hasFile) return;
        DiskFileStarSetMsgReq request;
        request.add_files()->set_file_id(entries.files(0).file_id());
        request.set_star(base::random().below(2) == 0);
        ask<DiskFileStarSetMsgRsp>(2625, request);
        return;
      }
      case 2: {
        DiskDirCreateMsgReq request;
        request.set_parent_dirkey(place.bytes);
        request.set_dir_name(name);
        ask<DiskDirCreateMsgRsp>(2614, request);
        return;
      }
      case 3: {
        if (!hasFile) return;
        DiskFileRenameMsgReq request;
        request.set_parent_dirkey(place.bytes);
        request.set_file_id(entries.files(0).file_id());
        request.set_new_file_name(name);
        ask<DiskFileRenameMsgRsp>(2605, request);
        return;
      }
      case 4:
      case 5:
      case 12:
      case 13: {
        DiskDirFileBatchMoveMsgReq request;
        request.set_src_dirkey(place.bytes);
        request.set_dst_dirkey(anyDir().bytes);
        if (hasFile) request.add_files()->set_file_id(entries.files(0).file_id());
        if (hasDir) request.add_dirs()->set_dirkey(entries.dirs(0).dirkey());
        ask<DiskDirFileBatchMoveMsgRsp>(2618, request);
        return;
      }
      default: {
        DiskDirFileBatchDeleteExMsgReq request;
        if (hasFile) {
          request.add_files()->set_file_id(entries.files(0).file_id());
          request.mutable_files(0)->set_parent_dirkey(place.bytes);
        } else if (hasDir && all.size() > 4) {
          request.add_dirs()->set_dirkey(entries.dirs(0).dirkey());
          request.mutable_dirs(0)->set_parent_dirkey(place.bytes);
        }
        ask<DiskDirFileBatchDeleteExMsgRsp>(2509, request);
      }
    }
  }

 private:
  template <class Response, class Request>
  Response ask(uint32_t number, const Request& request) {
    const service::Answer reply = cloud_.answer(user_, "zelvar.other." + std::to_string(number),
                                                *packRequest(nullptr, number, request));
    Response response;
    unpackResponse(reply.body, number, response);
    return response;
  }

  void moveOutAndDelete(const Dirkey& parent, const Dirkey& child) {
    DiskDirFileBatchMoveMsgReq move;
    move.set_src_dirkey(parent.bytes);
    move.set_dst_dirkey(root_.bytes);
    move.add_dirs()->set_dirkey(child.bytes);
    ask<DiskDirFileBatchMoveMsgRsp>(2618, move);
    DiskDirFileBatchDeleteExMsgReq remove;
    remove.add_dirs()->set_dirkey(parent.bytes);
    ask<DiskDirFileBatchDeleteExMsgRsp>(2509, remove);
  }

  void restoreSomething() {
    DiskRecycleListMsgReq list;
    list.set_count(100);
    const auto bin = ask<DiskRecycleListMsgRsp>(2702, list);
    DiskRecycleDirFileBatchRestoreMsgReq request;
    const auto any = [](const auto& entries) {
      return entries.Get(static_cast<int>(base::random().below(entries.size())));
    };
    if (!bin.dirs().empty()) request.add_dirs()->set_dirkey(any(bin.dirs()).dirkey());
    if (!bin.files().empty()) request.add_files()->set_file_id(any(bin.files()).file_id());
    ask<DiskRecycleDirFileBatchRestoreMsgRsp>(2708, request);
  }

  void collect(const Dirkey& dirkey, Tree& tree) {
    auto& lines = tree[dirkey];
    const DiskDirFileInfoListMsgRsp entries = list(dirkey);
    for (const auto& file : entries.files()) lines.insert(lineOf(file));
    for (const auto& dir : entries.dirs()) {
      lines.insert(lineOf(dir));
      collect(keyOf(dir), tree);
    }
  }

  service::Cloud& cloud_;
  const uint64_t user_;
  Dirkey root_;
};

/// A phone that is used, switched off and handed to another person at any moment, while other
/// devices work in the same accounts.
class Story {
 public:
  explicit Story(uint64_t seed) : machine_(seed) {
    machine_.call(service_, [this] {
      cloud_.emplace(folder_ / "cloud");
      for (const uint64_t user : {1, 2}) devices_.emplace(user, OtherDevice(*cloud_, user));
      for (int i = 0; i < 20; ++i) {
        OtherDevice& device = other(1 + i % 2);
        device.addFile(device.root(),
                       std::to_string(1 + i % 2) + "-" + std::to_string(number_++) + ".jpg");
      }
      for (int i = 0; i < 60; ++i) other(1 + base::random().below(2)).work(number_++);
    });
    startPhone(1);
  }

  void run(int steps) {
    for (int i = 0; i < steps; ++i) {
      step();
      machine_.runFor(base::Millis(machine_.random().below(300)));
    }
  }

  /// With a network and a disk that work, the phone must come to agree with the service. It keeps
  /// what it holds in memory.
  void catchUp() {
    const uint64_t user = phone_->uin;
    const Tree expected = whenAllIsQuiet();
    expectSame(flat(listedTree(user)), flat(expected), "listed");
    walk(user);  // after the listing, as it drops what memory holds
    loadCategories();
    expectSame(flat(cachedTree(user)), flat(expected), "cached");
    for (const int category : kCategories) {
      const auto files = onService<FileList>([&] { return other(user).category(category); });
      Lines lines;
      for (const auto& file : *files) lines.insert(wholeLineOf(*file));
      expectSame(cachedCategory(category), lines, "category " + std::to_string(category));
      EXPECT_EQ(kept_->lists[category].ids, idsOf(files)) << "kept of category " << category;
    }
    phone_->lossPercent = kLossPercent;
  }

  /// Both users come back once more.
  void settle() {
    catchUp();
    for (const uint64_t user : {1, 2}) {
      switchUser(user);
      catchUp();
    }
  }

  /// Opens the lists that come page by page, and scrolls them to their end.
  void scrollThroughLists() {
    loadOneList();
    for (const int category : {1, 3, 5}) {
      KeptLists::List list;
      bool more = true;
      for (bool refresh = true; more; refresh = false) {
        await([&](auto done) {
          base::shared<xpCloudFileBiz>()->fetchFileList(
              category, refresh, {.count = static_cast<uint32_t>(list.ids.size())},
              [&, done](const FileList& added, const FileList& removed, bool hasMore, bool finished,
                        xpZelvarDataFrom, int code) {
                EXPECT_EQ(code, 0);
                list.merge(added, removed);
                more = hasMore && code == 0;
                if (finished) done();
              },
              [&](const auto& ids) { list.keepOnly(ids); });
        });
      }
      const auto files = onService<FileList>([&] { return other(phone_->uin).category(category); });
      EXPECT_EQ(list.ids, idsOf(files)) << "scrolled through category " << category;
    }
    phone_->lossPercent = kLossPercent;
  }

  /// A phone that has nothing yet opens a folder and some categories while another device deletes
  /// files.
  void loadWhileOthersDelete() {
    machine_.kill(program_);
    std::filesystem::remove_all(folder_ / "cache");
    startPhone(1);
    phone_->lossPercent = 0;
    machine_.call(program_, [&] {
      base::shared<xpCloudDirBiz>()->fetchDirFileList(other(1).root(), [](auto&&...) {});
      for (const int category : {1, 3, 5}) loadCategory(category);
    });
    for (int i = 0; i < 12; ++i) {
      machine_.runFor(base::Millis(machine_.random().below(400)));
      machine_.call(service_, [&] { other(1).deleteAFile(); });
    }
  }

  /// Whatever nobody opens, the walk alone brings up to date.
  void searchAfterAWalk() {
    loadOneList();
    const Tree expected = whenAllIsQuiet();
    walk(phone_->uin);
    expectSame(flat(cachedTree(phone_->uin)), flat(expected), "cached by the walk");
    Lines files;
    for (const auto& [dirkey, lines] : expected) {
      std::ranges::copy_if(lines, std::inserter(files, files.end()),
                           [](const std::string& line) { return line.starts_with("file"); });
    }
    expectSame(foundFiles(), files, "found");
    phone_->lossPercent = kLossPercent;
  }

 private:
  OtherDevice& other(uint64_t user) { return devices_.at(user); }

  void startPhone(uint64_t user) {
    program_ = machine_.start("phone");
    kept_ = std::make_shared<KeptLists>();
    machine_.call(program_, [&] {
      phone_ = std::make_shared<CloudPhone>(*cloud_, folder_ / "cache");
      phone_->uin = user;
      phone_->lossPercent = kLossPercent;
      phone_->pageSize = 3;
      registerContext(phone_);
    });
  }

  void switchUser(uint64_t user) {
    machine_.call(program_, [&] {
      phone_->uin = 0;
      endLogin();
      base::shared<xpCloudDirBiz>()->reset();
      phone_->uin = user;
    });
    kept_ = std::make_shared<KeptLists>();
  }

  /// As the app does: goes on with the files that it holds, and asks for a category once at a time.
  void loadCategory(int category, const std::function<void(int code)>& ended = {}) {
    KeptLists::List& list = kept_->lists[category];
    if (ended) list.waiting.push_back(ended);
    if (std::exchange(list.isLoading, true)) return;
    const auto deliver = [=, this, user = phone_->uin, all = kept_](
                             const FileList& added, const FileList& removed, bool, bool finished,
                             xpZelvarDataFrom, int code) {
      see(user, nullptr, added);
      KeptLists::List& list = all->lists[category];
      if (code == 0) list.merge(added, removed);
      if (!finished) return;
      list.isLoading = false;
      for (const auto& each : std::exchange(list.waiting, {})) each(code);
    };
    const auto keep = [=, all = kept_](const auto& ids) { all->lists[category].keepOnly(ids); };
    base::shared<xpCloudFileBiz>()->fetchFileListRecursively(category, 0, deliver, keep);
  }

  /// From now on the caches cannot store a page with a file whose id begins with one of the digits.
  void failWrites(const std::string& digits) {
    std::error_code missing;
    for (const auto& file : std::filesystem::directory_iterator(folder_ / "cache", missing)) {
      if (file.path().extension() != ".db") continue;
      base::Database(file.path())
          .execute(
              "DROP TRIGGER IF EXISTS failing; CREATE TRIGGER failing BEFORE INSERT ON table_file "
              "WHEN instr('" +
              digits +
              "', lower(substr(NEW.id, 1, 1))) BEGIN SELECT RAISE(ABORT, 'the disk is full'); END");
    }
  }

  void loadPicturesOnAFailingDisk() {
    failWrites(base::toHex(machine_.random().bytes(1)));
    for (const int category : {2, 24}) {
      machine_.call(program_, [&] {
        base::shared<xpCloudFileBiz>()->fetchFileListRecursively(category, 0, [](auto&&...) {});
      });
    }
    machine_.runFor(5s);
  }

  /// The operator copies the data of the service, or puts the last copy back.
  void copyCloud(bool back) {
    const std::filesystem::path from = folder_ / (back ? "backup" : "cloud");
    const std::filesystem::path to = folder_ / (back ? "cloud" : "backup");
    if (!exists(from)) return;
    if (back) {
      for (const uint64_t user : {1, 2}) {
        switchUser(user);
        loadOneList();
      }
      phone_->lossPercent = kLossPercent;
    }
    machine_.call(service_, [&] {
      cloud_.reset();
      std::filesystem::remove_all(to);
      std::filesystem::copy(from, to, std::filesystem::copy_options::recursive);
      cloud_.emplace(folder_ / "cloud");
    });
  }

  /// Pictures have other addresses from then on.
  void setNewPassword(uint64_t user) {
    machine_.call(service_, [&] { cloud_->endLogins(user); });
  }

  /// The service can tell of its loss only by a list that was loaded since the copy was made; that
  /// list tells the others, once it is loaded again.
  void loadOneList() {
    whenAllIsQuiet();
    await([&](auto done) {
      base::shared<xpCloudDirBiz>()->fetchDirFileList(
          other(phone_->uin).root(), [=](const auto&, const auto&, bool finished, auto, int) {
            if (finished) done();
          });
    });
  }

  void step() {
    const uint64_t choice = machine_.random().below(100);
    if (choice < 45) {
      const uint64_t user = 1 + machine_.random().below(2);
      return machine_.call(service_, [&] { other(user).work(number_++); });
    }
    if (choice < 49) {
      machine_.kill(program_);
      return startPhone(1 + machine_.random().below(2));
    }
    if (choice < 53) return switchUser(1 + machine_.random().below(2));
    if (choice < 59)
      return failWrites(machine_.random().below(3) == 0 ? ""
                                                        : base::toHex(machine_.random().bytes(3)));
    if (choice < 63) return loadPicturesOnAFailingDisk();
    if (choice < 64) return void(std::filesystem::remove_all(folder_ / "cache"));
    if (choice < 68) return copyCloud(choice < 66);
    if (choice < 72) return setNewPassword(1 + machine_.random().below(2));
    machine_.call(program_, [this] {
      for (uint64_t i = 0; i <= base::random().below(4); ++i) use();
    });
  }

  void see(uint64_t user, const DirList& dirs, const FileList& files) {
    const bool showsSomething = (dirs && !dirs->empty()) || (files && !files->empty());
    EXPECT_TRUE(!showsSomething || phone_->uin == user) << "shown to the next user";
    const std::string own = std::to_string(user) + "-";
    if (dirs) {
      for (const auto& dir : *dirs) EXPECT_EQ(dir->dir_name().substr(0, 2), own);
    }
    if (files) {
      for (const auto& file : *files) EXPECT_EQ(file->file_name().substr(0, 2), own);
    }
    if (dirs && !dirs->empty()) dirs_[user] = dirs;
    if (files && !files->empty()) files_[user] = files;
  }

  /// What a person does on the phone, with what it has shown before.
  void use() {
    const uint64_t user = phone_->uin;
    const auto tree = base::shared<xpCloudDirBiz>();
    const Dirkey root = other(user).root();
    const DirPtr dir = any(dirs_[user]);
    const FilePtr file = any(files_[user]);
    const Dirkey place = dir && base::random().below(3) > 0 ? keyOf(*dir) : root;
    const auto done = [](int) {};
    const auto noFiles = makeList<FileItem>();
    switch (base::random().below(14)) {
      case 0:
        return tree->fetchDirFileListRecursively(
            root, [=, this](const Dirkey&, const DirList& dirs, const FileList& files, bool,
                            xpZelvarDataFrom, int) { see(user, dirs, files); });
      case 1:
      case 2:
        for (const int category : kCategories) {
          if (base::random().below(3) == 0) loadCategory(category);
        }
        return;
      case 3:
        if (file) tree->deleteDirFile(makeList<DirItem>(), makeList<FileItem>({file}), done);
        return;
      case 4:
        if (file) {
          tree->moveDirFile(makeList<DirItem>(), makeList<FileItem>({file}), parentOf(*file), place,
                            done);
        }
        return;
      case 5: {
        if (!file) return;
        auto renamed = std::make_shared<FileItem>();
        renamed->set_file_name(std::to_string(user) + "-" + std::to_string(number_++) + ".jpg");
        return tree->modifyFile(file, renamed, done);
      }
      case 6:
        return tree->createDir(place, std::to_string(user) + "-" + std::to_string(number_++),
                               [](const DirPtr&, int) {});
      case 7:
        if (file) tree->starFile(makeList<FileItem>({file}), base::random().below(2) == 0, done);
        return;
      case 8:
        if (dir) tree->deleteDirFile(makeList<DirItem>({dir}), noFiles, done);
        return;
      case 9:
        if (dir) tree->moveDirFile(makeList<DirItem>({dir}), noFiles, parentOf(*dir), root, done);
        return;
      case 10: {
        if (!dir) return;
        auto renamed = std::make_shared<DirItem>();
        renamed->set_dir_name(std::to_string(user) + "-" + std::to_string(number_++));
        return tree->modifyDir(dir, renamed, done);
      }
      default:
        return tree->fetchDirFileList(
            place, [=, this](const DirList& dirs, const FileList& files, bool, xpZelvarDataFrom,
                             int) { see(user, dirs, files); });
    }
  }

  template <class Item>
  static std::shared_ptr<const Item> any(const ListOf<Item>& list) {
    return list ? (*list)[base::random().below(list->size())] : nullptr;
  }

  // The end.

  template <class Result>
  Result onService(const std::function<Result()>& ask) {
    Result result;
    machine_.call(service_, [&] { result = ask(); });
    return result;
  }

  /// From now on network and disk work. What the service has.
  Tree whenAllIsQuiet() {
    failWrites("");
    phone_->lossPercent = 0;
    machine_.runFor(2min);  // whatever is still on its way
    return onService<Tree>([&] { return other(phone_->uin).tree(); });
  }

  /// Starts something on the phone and runs until it has said that it is done.
  void await(const std::function<void(std::function<void()> done)>& start) {
    const auto ended = std::make_shared<bool>(false);
    machine_.call(program_, [&] { start([ended] { *ended = true; }); });
    ASSERT_TRUE(machine_.runUntil([&] { return *ended; }, 60min));
  }

  void walk(uint64_t user) {
    await([&](auto done) {
      base::shared<xpCloudDirBiz>()->fetchDirFileListRecursively(
          other(user).root(), [=](const Dirkey&, const DirList&, const FileList&, bool finished,
                                  xpZelvarDataFrom, int code) {
            EXPECT_EQ(code, 0);
            if (finished) done();
          });
    });
  }

  /// All lists that the phone keeps, side by side: each answers for the files that it has brought.
  /// What only one of them finds gone leaves the others with their next load.
  void loadCategories() {
    for (int load = 0; load < 2; ++load) {
      await([&](auto done) {
        const auto open = std::make_shared<size_t>(std::size(kCategories));
        for (const int category : kCategories) {
          loadCategory(category, [=](int code) {
            EXPECT_EQ(code, 0);
            if (--*open == 0) done();
          });
        }
      });
    }
  }

  using Lister = std::function<void(const Dirkey&, std::function<void(DirList, FileList)>)>;

  Tree treeBy(uint64_t user, const Lister& list) {
    Tree tree;
    std::vector<Dirkey> open = {other(user).root()};
    while (!open.empty()) {
      const Dirkey dirkey = open.back();
      open.pop_back();
      await([&](auto done) {
        list(dirkey, [&, done](const DirList& dirs, const FileList& files) {
          auto& lines = tree[dirkey];
          for (const auto& file : *files) lines.insert(lineOf(*file));
          for (const auto& dir : *dirs) {
            lines.insert(lineOf(*dir));
            open.push_back(keyOf(*dir));
          }
          done();
        });
      });
    }
    return tree;
  }

  Tree listedTree(uint64_t user) {
    return treeBy(user, [](const Dirkey& dirkey, const auto& found) {
      base::shared<xpCloudDirBiz>()->fetchDirFileList(
          dirkey, [=](const DirList& dirs, const FileList& files, bool finished, xpZelvarDataFrom,
                      int code) {
            EXPECT_EQ(code, 0);
            if (finished && code == 0) found(dirs, files);
          });
    });
  }

  Tree cachedTree(uint64_t user) {
    return treeBy(user, [](const Dirkey& dirkey, const auto& found) {
      base::shared<xpCloudFileDBService>()->fetchCloudDirFileList(
          currentLogin(), dirkey,
          [=](const Entries& entries, int) { found(entries.dirs, entries.files); });
    });
  }

  Lines cachedCategory(int category) {
    Lines lines;
    await([&](auto done) {
      base::shared<xpCloudFileDBService>()->fetchCloudFileListRecursively(
          currentLogin(), category, 0,
          [&, done](const FileList& files, const FileList&, bool, bool finished, xpZelvarDataFrom,
                    int) {
            for (const auto& file : *files) lines.insert(wholeLineOf(*file));
            if (finished) done();
          });
    });
    return lines;
  }

  Lines foundFiles() {
    Lines lines;
    await([&](auto done) {
      const auto use = [&, done](const FileList& files, int) {
        for (const auto& file : *files) lines.insert(lineOf(*file));
        done();
      };
      base::shared<xpCloudFileBiz>()->searchFileFromDB("-", 1000, use);
    });
    return lines;
  }

  static std::set<std::string> idsOf(const FileList& files) {
    std::set<std::string> ids;
    for (const auto& file : files ? *files : std::vector<FilePtr>()) ids.insert(file->file_id());
    return ids;
  }

  /// What the app holds of each category, for one login.
  struct KeptLists {
    struct List {
      std::set<std::string> ids;
      bool isLoading = false;
      std::vector<std::function<void(int)>> waiting;

      void merge(const FileList& added, const FileList& removed) {
        for (const std::string& id : idsOf(removed)) ids.erase(id);
        ids.merge(idsOf(added));
      }
      void keepOnly(const std::vector<std::string>& left) {
        const std::set<std::string> all(left.begin(), left.end());
        std::erase_if(ids, [&](const std::string& id) { return !all.contains(id); });
      }
    };
    std::map<int, List> lists;
  };

  const base::testing::TempFolder folder_;
  base::Simulation machine_;
  const base::Simulation::Program service_ = machine_.start("service");
  std::optional<service::Cloud> cloud_;
  std::map<uint64_t, OtherDevice> devices_;
  base::Simulation::Program program_;
  std::shared_ptr<CloudPhone> phone_;
  std::map<uint64_t, DirList> dirs_;
  std::map<uint64_t, FileList> files_;
  std::shared_ptr<KeptLists> kept_;
  int number_ = 0;
};

TEST(SyncSimulation, EndsInTheServicesStateWhateverHappensOnTheWay) {
  base::testing::forSeeds(20, [](uint64_t seed) {
    Story story(seed);
    for (int part = 0; part < 4; ++part) {
      story.run(15);
      if (seed % 2 == 1) story.catchUp();
    }
    story.settle();
    story.run(15);
    story.scrollThroughLists();
    story.run(15);
    story.searchAfterAWalk();
  });
}

TEST(SyncSimulation, AFirstLoadShowsNothingThatIsDeletedMeanwhile) {
  base::testing::forSeeds(40, [](uint64_t seed) {
    Story story(seed);
    story.loadWhileOthersDelete();
    story.scrollThroughLists();
  });
}

}  // namespace
}  // namespace cloud::testing
