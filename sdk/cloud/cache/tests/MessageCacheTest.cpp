#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "base/Process.h"
#include "sdk/cloud/cache/xpCloudFileDBService.h"
#include "sdk/cloud/cache/xpCloudShareDBService.h"
#include "sdk/cloud/net/testing/ScriptedPhone.h"
#include "sdk/cloud/protocol/album.pb.h"
#include "sdk/cloud/protocol/albumfeed.pb.h"
#include "sdk/cloud/protocol/albumfile.pb.h"
#include "sdk/cloud/protocol/feed.pb.h"
#include "sdk/cloud/protocol/note.pb.h"
#include "sdk/cloud/protocol/picgroup.pb.h"

namespace cloud::testing {
namespace {

using ::testing::ElementsAre;
using namespace zelvar;

/// Feeds, notes, picture groups and albums: what was written is there after a restart.
class MessageCache : public ::testing::Test, public ScriptedPhone {
 protected:
  static xpCloudFileDBService& personal() { return *base::shared<xpCloudFileDBService>(); }
  static xpCloudShareDBService& albums() { return *base::shared<xpCloudShareDBService>(); }

  template <class Item>
  static std::shared_ptr<const Item> parsed(const std::function<void(Item&)>& fill) {
    auto item = std::make_shared<Item>();
    fill(*item);
    return item;
  }
};

TEST_F(MessageCache, KeepsRecentActivityWithItsItems) {
  const auto page = [](std::vector<std::string> ids) {
    return parsed<PageGetRecentFeedListMsgRsp>([&](auto& page) {
      for (const std::string& id : ids) {
        RecentFeedItem& entry = *page.add_feeds();
        entry.set_feed_id(id);
        entry.mutable_preview()->add_files()->set_file_id(id + ".jpg");
        entry.mutable_preview()->add_dirs()->set_dirkey("dir");
      }
    });
  };
  run([&] {
    personal().updateFeedList(currentLogin(), page({"old"}), {"", "v1"});
    personal().updateFeedList(currentLogin(), page({"b", "a"}), {.to = "v2"});
    personal().updateFeedList(currentLogin(), page({"overtaken"}), {"v1", "v9"});
    personal().updateFeedList(currentLogin(), page({"c"}), {"v2", "v3"});
    personal().deleteFeedDetail(currentLogin(), "a", {"a.jpg", "dir"}, {});
    personal().deleteFeedList(currentLogin(), {"c"});
    personal().updateFeedDetail(
        currentLogin(), "a", parsed<PageGetRecentFeedDetailMsgRsp>([](auto& page) {
          page.mutable_detail()->add_notes()->mutable_basic_info()->set_note_id("note");
          page.set_finish_flag(true);
        }),
        {.to = "d1"});
  });
  restart();
  std::vector<std::string> seen;
  run([&] {
    personal().fetchFeedList(currentLogin(), 0, [&](const FeedList& entries, bool more, int) {
      for (const auto& entry : *entries) {
        seen.push_back(entry->feed_id() + " " + std::to_string(entry->preview().files_size()) +
                       std::to_string(entry->preview().dirs_size()));
      }
      EXPECT_FALSE(more);
    });
    personal().fetchFeedVersion(currentLogin(), "0",
                                [&](const std::string& version, bool finished, int) {
                                  seen.push_back(version + (finished ? " end" : ""));
                                });
    personal().fetchFeedVersion(currentLogin(), "a",
                                [&](const std::string& version, bool finished, int) {
                                  seen.push_back(version + (finished ? " end" : ""));
                                });
    personal().fetchFeedDetail(currentLogin(), "a", [&](const auto& detail, int) {
      seen.push_back(detail->notes(0).basic_info().note_id());
    });
  });
  EXPECT_THAT(seen, ElementsAre("b 11", "a 01", "v3", "d1 end", "note"));
}

TEST_F(MessageCache, KeepsNotesAndGroupsOfPictures) {
  const auto note = [](const std::string& id, const std::string& title) {
    return parsed<NoteItem>([&](NoteItem& note) {
      note.mutable_basic_info()->set_note_id(id);
      note.mutable_basic_info()->set_title(title);
      note.mutable_html_text()->set_html_content("<p>");
    });
  };
  const auto picture = [](const std::string& id, int64_t time) {
    return parsed<FileItem>([&](FileItem& file) {
      file.set_file_id(id);
      file.set_file_name(id + ".jpg");
      file.set_modify_time(time);
    });
  };
  run([&] {
    personal().updateNoteList(currentLogin(),
                              {makeList<NoteItem>({note("1", "shopping"), note("2", "old")})},
                              14030, {.to = "n1"});
    personal().updateNoteList(
        currentLogin(),
        {makeList<NoteItem>({note("1", "trip")}), makeList<NoteItem>({note("2", "")})}, 14030,
        {"n1", "n2"});
    const CategoryPage page{.version = "v",
                            .added = makeList<FileItem>({picture("a", 1), picture("b", 2)}),
                            .removed = makeList<FileItem>()};
    personal().updateCloudFileList(currentLogin(), 2, page, "", false);
    DiskPicGroupIDMoveMsgRsp moved;
    for (const char* id : {"a", "b", "refused"}) moved.add_files()->set_file_id(id);
    moved.mutable_files(2)->set_ret_code(1020);
    personal().movePicToGroup(currentLogin(), 7, moved);
  });
  restart();
  std::vector<std::string> seen;
  run([&] {
    personal().fetchNoteList(currentLogin(), [&](const NoteList& notes, int) {
      for (const auto& each : *notes) seen.push_back(each->basic_info().title());
    });
    personal().searchNote(currentLogin(), "ri", 5, [&](const NoteList& notes, int) {
      seen.push_back(notes->at(0)->html_text().html_content());
    });
    personal().fetchCloudFileVersion(
        currentLogin(), 14030, [&](const ListState& state, int) { seen.push_back(state.version); });
    personal().fetchGroupImage(currentLogin(), 7, [&](const FileList& files, int) {
      for (const auto& file : *files) seen.push_back(file->file_id());
    });
  });
  EXPECT_THAT(seen, ElementsAre("trip", "<p>", "n2", "b", "a"));
}

TEST_F(MessageCache, KeepsAlbumsWithTheirFoldersFeedAndMessages) {
  const auto album = [](const std::string& key, int64_t time) {
    return parsed<ShareDirDir>([&](ShareDirDir& album) {
      album.mutable_dir()->set_dirkey(key);
      album.mutable_dir()->set_create_time(time);
    });
  };
  const auto feed = [](const std::string& id, uint64_t time) {
    return parsed<ShareDirFeed>([&](ShareDirFeed& feed) {
      feed.set_feed_id(id);
      feed.set_create_time(time);
    });
  };
  const auto message = parsed<ShareDirMessage>([](auto& message) { message.set_message_id("m"); });
  const auto file = parsed<FileItem>([](FileItem& file) {
    file.set_file_id("photo");
    file.set_parent_dirkey("album");
  });
  const auto folder = parsed<DirItem>([](DirItem& dir) { dir.set_dirkey("folder"); });
  const auto response = parsed<ShareDirFileMsgRsp>([&](auto& each) {
    *each.mutable_file() = *file;
    each.set_comment_context("c");
  });
  run([&] {
    albums().updateDirList(currentLogin(), makeList<ShareDirDir>({album("gone", 9)}), "a1");
    albums().updateDirList(currentLogin(),
                           makeList<ShareDirDir>({album("album", 1), album("newer", 2)}), "a2");
    albums().updateDirFileList(currentLogin(), {"album"}, {makeList<FileItem>({file})},
                               {makeList<DirItem>({folder})}, {.to = "f1"});
    // Both were moved here; their old folder hears of it later.
    albums().updateDirFileList(currentLogin(), {"old"}, {.removed = makeList<FileItem>({file})},
                               {.removed = makeList<DirItem>({folder})}, {"", "o1"});
    albums().updateFile(currentLogin(), response);
    albums().updateFeedList(currentLogin(),
                            makeList<ShareDirFeed>({feed("old", 1), feed("new", 2)}), {.to = "s1"});
    albums().updateMessageList(currentLogin(), makeList<ShareDirMessage>({message}), {.to = "m1"});
  });
  restart();
  std::vector<std::string> seen;
  const auto version = [&](const std::string& text, int) { seen.push_back(text); };
  run([&] {
    albums().fetchDirList(currentLogin(), [&](const auto& list, int) {
      for (const auto& each : *list) seen.push_back(each->dir().dirkey());
    });
    albums().fetchDirListVersion(currentLogin(), version);
    albums().fetchDirFileList(currentLogin(), {"album"},
                              [&](const FileList& files, const DirList& dirs, int) {
                                seen.push_back(files->at(0)->file_id() + dirs->at(0)->dirkey());
                              });
    albums().fetchDirFileVersion(currentLogin(), {"album"}, version);
    albums().fetchFile(currentLogin(), {"photo"},
                       [&](const FilePtr& file, const auto& response, int) {
                         seen.push_back(file->file_id() + response->comment_context());
                       });
    albums().fetchFeedList(currentLogin(), [&](const auto& list, int) {
      for (const auto& each : *list) seen.push_back(each->feed_id());
    });
    albums().fetchFeed(currentLogin(), "new", [&](const auto& feed, const auto& response, int) {
      EXPECT_TRUE(feed && !response);
    });
    albums().fetchMessageList(
        currentLogin(), [&](const auto& list, int) { seen.push_back(list->at(0)->message_id()); });
    albums().fetchMessageVersion(currentLogin(), version);
  });
  EXPECT_THAT(seen, ElementsAre("newer", "album", "a2", "photofolder", "f1", "photoc", "new", "old",
                                "m", "m1"));
}

}  // namespace
}  // namespace cloud::testing
