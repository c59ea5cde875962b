#include <gtest/gtest.h>

#include <algorithm>
#include <deque>
#include <regex>

#include "base/testing/Seeds.h"
#include "base/testing/TempFolder.h"
#include "sdk/cloud/core/tests/SharingPhone.h"

namespace cloud::testing {
namespace {

using namespace std::chrono_literals;
using namespace zelvar;

using Rows = std::vector<std::string>;

/// A message's id and a digest of all of it, so that every field counts. Not the
/// port in its addresses: the phone knows the cloud's present one.
std::string rowOf(const google::protobuf::MessageLite& message) {
  static const std::regex port(":[0-9]+/");
  const std::string bytes = std::regex_replace(message.SerializeAsString(), port, ":/");
  return base::toHex(bytes.substr(0, 8)) + "/" + base::toHex(base::sha1(bytes).substr(0, 4));
}

template <class Items>
void append(Rows& rows, const Items& items) {
  for (const auto& item : items) {
    if constexpr (requires { item.get(); }) {
      rows.push_back(rowOf(*item));
    } else {
      rows.push_back(rowOf(item));
    }
  }
}

Rows sorted(Rows rows) {
  std::ranges::sort(rows);
  return rows;
}

/// Syncs each list of a phone as a screen would, and compares it with the service's own.
class Comparison {
 public:
  Comparison(base::Simulation& machine, SharingWorld& world, SharingPhone& phone)
      : machine_(machine), world_(world), phone_(phone) {}

  void compareAll() {
    compareNotes();
    compareFeed();
    compareAlbums();
    compareTimeline<ShareDirFeedListMsgReq>(245240, &ShareDirFeedListMsgRsp::feeds,
                                            &xpZelvarSDK::fetchShareAlbumFeedList);
    compareTimeline<ShareDirMessageListMsgReq>(245250, &ShareDirMessageListMsgRsp::messages,
                                               &xpZelvarSDK::fetchShareAlbumMessageList);
  }

 private:
  template <class Item, class Response>
  using Entries = const google::protobuf::RepeatedPtrField<Item>& (Response::*)() const;

  static xpZelvarSDK& sdk() { return SharingPhone::sdk(); }

  void onPhone(const base::Block& block) {
    phone_.call(block);
    machine_.run();
  }

  /// Pages through a list of the service, until a page is empty.
  template <class Request, class Item, class Response>
  std::vector<Item> onService(uint32_t command, Entries<Item, Response> entries,
                              Request request = {}) {
    if constexpr (requires { request.load_type(); }) request.set_load_type(1);
    std::vector<Item> all;
    phone_.call([&] {
      for (service::AlbumCaller caller = world_.as(phone_.user());;) {
        const auto page = caller.ask<Response>(command, request);
        if ((page.*entries)().empty()) return;
        all.insert(all.end(), (page.*entries)().begin(), (page.*entries)().end());
        request.set_local_version(page.server_version());
      }
    });
    return all;
  }

  template <class Items>
  static Rows rowsOf(const Items& items) {
    Rows rows;
    append(rows, items);
    return rows;
  }

  void compareNotes() {
    NoteInfoListGetMsgReq request;
    request.set_page_size(500);
    auto expected = onService(14030, &NoteInfoListGetMsgRsp::notes, request);
    std::erase_if(expected, [](const NoteItem& note) { return note.basic_info().deleted(); });
    Rows listed;
    Rows cached;
    onPhone([&] {
      sdk().fetchNoteList([&](const NoteList& notes, bool finished, auto, int code) {
        ASSERT_EQ(code, 0);
        if (!finished) return;
        append(listed, *notes);
        sdk().searchNoteFromDB("-", 9999, [&](const auto& found, int) { append(cached, *found); });
      });
    });
    EXPECT_EQ(sorted(listed), sorted(rowsOf(expected))) << "notes";
    EXPECT_EQ(sorted(cached), sorted(rowsOf(expected))) << "cached notes";
  }

  void compareFeed() {
    Rows held;
    for (bool refresh = true, hasMore = true; std::exchange(hasMore, false); refresh = false) {
      const auto take = [&](const FeedList& page, bool unchanged, bool more, bool, auto, int code) {
        EXPECT_EQ(code, 0);
        if (refresh && !unchanged) held.clear();
        if (page) append(held, *page);
        hasMore = more;
      };
      onPhone([&] { sdk().fetchFeedList(refresh, static_cast<uint32_t>(held.size()), take); });
    }
    EXPECT_EQ(held, rowsOf(onService<PageGetRecentFeedListMsgReq>(
                        27001, &PageGetRecentFeedListMsgRsp::feeds)))
        << "feed";
  }

  void compareAlbums() {
    ShareDirDirListMsgRsp expected;
    Rows listed;
    onPhone([&] {
      expected = world_.as(phone_.user()).albums();
      sdk().fetchShareAlbumList([&](const auto& albums, bool finished, int) {
        if (finished && albums) append(listed, *albums);
      });
    });
    EXPECT_EQ(listed, rowsOf(expected.dirs())) << "albums";
    for (const ShareDirDir& album : expected.dirs()) compareFolder(album.dir().dirkey());
  }

  void compareFolder(const std::string& dirkey) {
    ShareDirFileListMsgRsp folder;
    Rows listed;
    onPhone([&] {
      folder = world_.as(phone_.user()).listAlbum(dirkey);
      sdk().fetchShareAlbumFileList(
          {dirkey}, {}, [&](const FileList& files, const DirList& dirs, bool finished, int code) {
            ASSERT_EQ(code, 0);
            if (!finished) return;
            append(listed, *files);
            append(listed, *dirs);
          });
    });
    Rows expected = rowsOf(folder.files());
    append(expected, folder.dirs());
    EXPECT_EQ(sorted(listed), sorted(expected)) << "folder";
    for (const DirItem& dir : folder.dirs()) compareFolder(dir.dirkey());
  }

  template <class Request, class Item, class Response, class Fetch>
  void compareTimeline(uint32_t command, Entries<Item, Response> entries, Fetch fetch) {
    Rows held;
    auto type = xpZelvarDataLoadType::newest;
    for (bool hasMore = true; std::exchange(hasMore, false); type = xpZelvarDataLoadType::older) {
      const auto take = [&](const ListOf<Item>& page, bool more, bool finished, int code) {
        ASSERT_EQ(code, 0);
        if (!finished) return;
        // An entry that was loaded alone is cached ahead of its page.
        for (const auto& entry : *page) std::erase(held, rowOf(*entry));
        append(held, *page);
        hasMore = more;
      };
      onPhone([&] { (sdk().*fetch)(type, take); });
    }
    EXPECT_EQ(held, rowsOf(onService<Request>(command, entries))) << "list " << command;
  }

  base::Simulation& machine_;
  SharingWorld& world_;
  SharingPhone& phone_;
};

/// Two users on three phones, which are killed and handed from one to the other at any moment.
class Story {
 public:
  explicit Story(uint64_t seed) : machine_(seed) {
    machine_.call(service_, [this] {
      world_ = std::make_unique<SharingWorld>(folder_ / "cloud");
      for (int i = 0; i < 25; ++i) world_->work();
    });
    for (const char* const name : {"first", "second", "third"}) {
      phones_.emplace_back(machine_, *world_, folder_ / name).restart(anyUser());
    }
  }

  void run(int steps) {
    for (int i = 0; i < steps; ++i) {
      step();
      machine_.runFor(base::Millis(machine_.random().below(200)));
    }
  }

  /// With a network that works: first what each phone has in memory, then the other user's cache.
  void settle() {
    for (SharingPhone& phone : phones_) phone.mendNetwork();
    machine_.run();
    machine_.call(service_, [this] { world_->moveCloud(); });  // the lists hold its addresses
    for (SharingPhone& phone : phones_) {
      Comparison(machine_, *world_, phone).compareAll();
      phone.switchUser(3 - phone.user());
      Comparison(machine_, *world_, phone).compareAll();
    }
  }

 private:
  uint64_t anyUser() { return 1 + machine_.random().below(2); }

  void step() {
    SharingPhone& phone = phones_[machine_.random().below(phones_.size())];
    const uint64_t choice = machine_.random().below(100);
    if (choice < 25) return machine_.call(service_, [this] { world_->work(); });
    if (choice < 29) return phone.restart(anyUser());
    if (choice < 34) return phone.switchUser(anyUser());
    phone.call([&] {
      for (uint64_t uses = 1 + base::random().below(6); uses > 0; --uses) phone.use();
    });
  }

  const base::testing::TempFolder folder_;
  base::Simulation machine_;
  const base::Simulation::Program service_ = machine_.start("service");
  std::unique_ptr<SharingWorld> world_;
  std::deque<SharingPhone> phones_;
};

TEST(SharingSimulation, PhonesEndInTheServicesStateAndShowNothingOfOthers) {
  base::testing::forSeeds(10, [](uint64_t seed) {
    Story story(seed);
    story.run(100);
    story.settle();
  });
}

}  // namespace
}  // namespace cloud::testing
