#include <set>

#include "base/Database.h"
#include "base/testing/QuietLog.h"
#include "sdk/cloud/protocol/note.pb.h"
#include "service/account/Refusal.h"
#include "service/account/tests/CloudTest.h"

namespace service {
namespace {

class NotesTest : public CloudTest {
 protected:
  using Titles = std::multiset<std::string>;

  /// Of a copy that stays beside the text that has taken its place.
  static std::string beside(const std::string& title) { return title + "（另一设备的版本）"; }

  static Titles titlesOf(CloudCaller& user) {
    zelvar::NoteInfoListGetMsgReq request;
    request.set_page_size(10);
    const auto list = user.ask<zelvar::NoteInfoListGetMsgRsp>(14030, request);
    Titles found;
    for (const auto& note : list.notes()) {
      if (!note.basic_info().deleted()) found.insert(note.basic_info().title());
    }
    return found;
  }

  /// What a second device learns, page after page: titles, and "-" for what is gone.
  Names news() {
    zelvar::NoteInfoListGetMsgReq request;
    request.set_page_size(1);
    Names titles;
    for (bool goesOn = true; goesOn;) {
      request.set_local_version(version);
      const auto page = ada->ask<zelvar::NoteInfoListGetMsgRsp>(14030, request);
      for (const auto& note : page.notes()) {
        titles.push_back(note.basic_info().deleted() ? "-" : note.basic_info().title());
      }
      if (ada->code() != 0) titles.push_back("refused");
      goesOn = ada->code() == 0 && !page.finish_flag();
      version = page.server_version();
    }
    return titles;
  }

  std::string version;  // that of the second device
};

TEST_F(NotesTest, NotesChangeOnEveryDevice) {
  steps([this] {
    zelvar::NoteAddMsgReq add;
    add.set_title("one");
    add.mutable_html_text()->set_html_content("<p>text</p>");
    const std::string one = ada->ask<zelvar::NoteAddMsgRsp>(14001, add).note_id();
    add.set_title("two");
    const std::string two = ada->ask<zelvar::NoteAddMsgRsp>(14001, add).note_id();
    EXPECT_EQ(news(), (Names{"one", "two"}));

    zelvar::NoteModifyMsgReq modify;
    modify.set_note_id(one);
    modify.set_title("changed");
    ada->ask<zelvar::NoteModifyMsgRsp>(14003, modify);
    zelvar::NoteDeleteMsgReq remove;
    remove.add_note_ids(two);
    ada->ask<zelvar::NoteDeleteMsgRsp>(14002, remove);
    EXPECT_EQ(news(), (Names{"changed", "-"}));
    EXPECT_EQ(news(), Names());
    start();
    EXPECT_EQ(news(), Names());

    // A device that has not heard of the change: neither text may go.
    modify.set_title("late");
    modify.set_modify_time(1);
    ada->ask<zelvar::NoteModifyMsgRsp>(14003, modify);
    EXPECT_EQ(news(), (Names{beside("changed"), "late"}));
    modify.set_modify_time(ada->ask<zelvar::NoteModifyMsgRsp>(14003, modify).version());
    EXPECT_EQ(news(), Names{"late"}) << "repeated, as its answer was lost";
    modify.set_title("later");
    ada->ask<zelvar::NoteModifyMsgRsp>(14003, modify);
    EXPECT_EQ(news(), Names{"later"});

    zelvar::NoteStarMsgReq star;
    star.set_note_id(one);
    star.set_star(1);
    ada->ask<zelvar::NoteStarMsgRsp>(14009, star);
    const auto starred =
        ada->ask<zelvar::NoteStarListGetMsgRsp>(14040, zelvar::NoteStarListGetMsgReq());
    ASSERT_EQ(starred.notes_size(), 1);
    EXPECT_EQ(starred.notes(0).html_text().html_content(), "<p>text</p>") << "it was not changed";
    zelvar::NoteDetailMsgReq detail;
    detail.set_note_id(two);
    ada->ask<zelvar::NoteDetailMsgRsp>(14005, detail);
    EXPECT_EQ(ada->code(), 213004);
  });
}

/// As with a copy that was made while the cloud ran, or a disk that has lost the latest commits.
TEST_F(NotesTest, DevicesHearThatTheCloudHasLostWhatTheyKnow) {
  const auto copyAll = [](const std::filesystem::path& from, const std::filesystem::path& to) {
    std::filesystem::remove_all(to);
    std::filesystem::copy(from, to, std::filesystem::copy_options::recursive);
  };
  const auto add = [](CloudCaller& user) {
    user.ask<zelvar::NoteAddMsgRsp>(14001, zelvar::NoteAddMsgReq());
  };
  for (const bool isLost : {false, true}) {
    steps([&] {
      zelvar::NoteInfoListGetMsgReq request;
      request.set_page_size(100);
      const auto list = [&] { return ada->ask<zelvar::NoteInfoListGetMsgRsp>(14030, request); };
      add(*ada);
      for (int i = 0; i < 9; ++i) add(*bob);
      const base::testing::TempFolder copy;
      copyAll(folder.path(), copy.path());
      if (isLost) add(*ada);
      request.set_local_version(list().server_version());
      cloud.reset();
      copyAll(copy.path(), folder.path());
      start();
      list();
      EXPECT_EQ(ada->code(), isLost ? static_cast<int>(Code::versionLost) : 0);
    });
  }
}

TEST_F(NotesTest, DevicesGoOnThroughChangesThatCountAsForgotten) {
  const auto losePhoto = [this] {
    const base::testing::QuietLog quiet;
    cloud->setStore({.has = [](const auto&, int64_t) { return false; }});
    ada->addFile(ada->root(), "a.jpg", "photo");
    cloud->noteMissing({.sha = base::sha1("photo")});
    cloud->setStore({});
  };
  // The change of the last note, and the number of a run. A start has skipped the changes of notes.
  const auto comeFromEarlierVersion = [this] {
    cloud.reset();
    base::Database database(Cloud::databasePath(folder.path()));
    database.execute("UPDATE skipped SET last = last - 3 WHERE last > 0 AND user = 1");
    version = database.handle().execAndGet("SELECT max(change) FROM note").getString() +
              ":4611686018427387904";
    start();
  };
  steps([&] {
    zelvar::NoteAddMsgReq add;
    for (const char* const title : {"one", "two", "three"}) {
      add.set_title(title);
      ada->ask<zelvar::NoteAddMsgRsp>(14001, add);
    }
    start();
    for (const base::Block& forget :
         {base::Block(losePhoto), base::Block(comeFromEarlierVersion)}) {
      version.clear();
      forget();
      if (!version.empty()) {
        EXPECT_EQ(news(), Names());
        version.clear();
      }
      EXPECT_EQ(news(), (Names{"one", "two", "three"}));
      EXPECT_EQ(news(), Names());
    }
  });
}

/// Texts are known by their change times. All are of one note, as devices knew it before an older
/// copy of the cloud was put back.
TEST_F(NotesTest, DevicesThatBringBackALostNoteLeaveItsLastTextOnly) {
  steps([this] {
    const auto bringBack = [&](uint64_t time) {
      zelvar::NoteReturnMsgReq request;
      request.set_local_version("5:1");
      request.mutable_note()->mutable_basic_info()->set_note_id("plan");
      request.mutable_note()->mutable_basic_info()->set_title(std::to_string(time));
      request.mutable_note()->mutable_basic_info()->set_modify_time(time);
      ada->ask<zelvar::NoteReturnMsgRsp>(14031, request);
      EXPECT_EQ(ada->code(), 0);
      return titlesOf(*ada);
    };
    EXPECT_EQ(bringBack(10), Titles{"10"});
    EXPECT_EQ(bringBack(30), Titles{"30"}) << "of a device that knew more";
    EXPECT_EQ(bringBack(20), Titles{"30"}) << "of one that knew less";

    zelvar::NoteModifyMsgReq modify;
    modify.set_note_id("plan");
    modify.set_title("new");
    modify.set_modify_time(30);
    modify.set_modify_time(ada->ask<zelvar::NoteModifyMsgRsp>(14003, modify).version());
    EXPECT_EQ(bringBack(25), Titles{"new"});
    EXPECT_EQ(bringBack(40), (Titles{"new", beside("40")}))
        << "whoever wrote the new text had not read it";

    zelvar::NoteDeleteMsgReq remove;
    remove.add_note_ids("plan");
    remove.add_modify_times(modify.modify_time());
    ada->ask<zelvar::NoteDeleteMsgRsp>(14002, remove);
    for (const uint64_t time : {10, 35, 40}) EXPECT_EQ(bringBack(time), Titles{beside("40")});
  });
}

/// A phone has named the note and the edit, so it may repeat a save whose response was lost.
TEST_F(NotesTest, ASaveReplacesWhatItsEditorHasSavedAndNothingElse) {
  steps([this] {
    const std::string note = "0A000000-0000-4000-8000-000000000001";
    const auto named = [](int number) {
      return "0E000000-0000-4000-8000-00000000000" + std::to_string(number);
    };
    const std::string mine = named(1);
    const std::string other = named(2);
    const auto changes = [this] {
      zelvar::NoteInfoListGetMsgReq request;
      request.set_page_size(10);
      return ada->ask<zelvar::NoteInfoListGetMsgRsp>(14030, request).server_version();
    };
    using Edits = std::vector<std::pair<std::string, uint64_t>>;
    const auto save = [&](CloudCaller& user, const std::string& id, const std::string& edit,
                          uint64_t time, const char* title, const Edits& earlier = {}) {
      zelvar::NoteAddMsgReq request;
      request.set_note_id(id);
      request.set_title(title);
      request.mutable_edit()->set_edit_id(edit);
      request.mutable_edit()->set_save_time(time);
      for (const auto& [id, savedAt] : earlier) {
        request.mutable_edit()->add_earlier()->set_edit_id(id);
        request.mutable_edit()->mutable_earlier()->rbegin()->set_save_time(savedAt);
      }
      return user.ask<zelvar::NoteAddMsgRsp>(14001, request);
    };
    const struct {
      std::string edit;
      uint64_t time;
      const char* text;
      const char* shown;
      /// Beside the note, with all that was kept before.
      const char* kept = nullptr;
      Edits earlier = {};
    } saves[] = {
        {mine, 10, "one", "one"},
        {mine, 10, "one", "one"},
        {mine, 20, "two", "two"},
        {mine, 10, "one", "two"},  // overtaken on its way
        // Copies of one phone, which had "two" unsent, and an editor that was open all the while.
        {named(3), 30, "three", "three", nullptr, {{mine, 20}}},
        {named(4), 40, "four", "four", "three", {{mine, 20}}},
        {mine, 50, "five", "five", "four"},
        {named(5), 60, "six", "six", "five", {{mine, 20}}},
        {named(6), 80, "seven", "seven", nullptr, {{mine, 20}, {named(5), 70}}},
        {named(5), 65, "six and more", "seven"},  // overtaken by one that was begun with it
        {other, 30, "eight", "eight", "seven"},
        {"", 0, "nine", "nine", "eight"},
        {std::string(5000, 'A'), 0, "ten", "ten", "nine"},
        {std::string(5000, 'A'), 0, "eleven", "eleven", "ten"},
    };
    Titles kept;
    for (const auto& each : saves) {
      save(*ada, note, each.edit, each.time, each.text, each.earlier);
      if (each.kept) kept.insert(beside(each.kept));
      Titles expected = kept;
      expected.insert(each.shown);
      EXPECT_EQ(titlesOf(*ada), expected) << each.text;
    }
    save(*ada, note, mine, 90, "last");
    const std::string version = changes();
    save(*ada, note, mine, 90, "last");
    EXPECT_EQ(changes(), version) << "nothing has changed";

    EXPECT_EQ(save(*bob, note, mine, 50, "of another user").note_id(), note);
    EXPECT_EQ(titlesOf(*bob), Titles{"of another user"});
    EXPECT_EQ(changes(), version);
    for (const std::string& id : {std::string("../<b>"), std::string(5000, 'A')}) {
      EXPECT_EQ(save(*bob, id, other, 60, "of another form").note_id().size(), note.size());
    }

    zelvar::NoteDeleteMsgReq remove;
    remove.add_note_ids(note);
    for (const std::string& edit : {std::string(), other}) {
      remove.add_modify_times(0);
      remove.add_edits()->set_edit_id(edit);
      bob->ask<zelvar::NoteDeleteMsgRsp>(14002, remove);
      const zelvar::NoteAddMsgRsp repeated = save(*bob, note, mine, 50, "of another user");
      EXPECT_EQ(repeated.title(), "of another user") << "its editor may still be open";
      EXPECT_EQ(repeated.modify_time(), 0u);
      EXPECT_EQ(titlesOf(*bob), (Titles{"of another form", "of another form"})) << "it was deleted";
      remove.clear_modify_times();
      remove.clear_edits();
    }
    save(*bob, note, mine, 70, "written on");
    EXPECT_EQ(titlesOf(*bob), (Titles{"of another form", "of another form", "written on"}));
  });
}

TEST_F(NotesTest, APictureGoesSomeWeeksAfterTheLastNoteThatShowedIt) {
  std::set<std::string> stored;
  std::string id;
  const auto isServed = [&] { return cloud->download("/note_pic/" + id + "/0", "").has_value(); };
  const auto noteWith = [&](const std::string& picture) {
    zelvar::NoteAddMsgReq add;
    add.mutable_html_text()->set_html_content("<img src=\"http://x:1/note_pic/" + picture +
                                              "/0\">");
    return add;
  };
  const auto remove = [](CloudCaller& caller, const std::string& note) {
    zelvar::NoteDeleteMsgReq request;
    request.add_note_ids(note);
    caller.ask<zelvar::NoteDeleteMsgRsp>(14002, request);
  };
  std::string copied;
  std::string own;
  steps([&] {
    cloud->setStore({.remove = [&](const std::string& sha) { stored.erase(sha); }});
    zelvar::NotePreUploadMsgReq announce;
    announce.add_pics()->set_pic_md5(base::md5("pixels"));
    id = ada->ask<zelvar::NotePreUploadMsgRsp>(14007, announce).pics(0).pic_id();
    EXPECT_TRUE(cloud->addNotePicture(id, "pixels",
                                      [&] { return stored.insert(base::sha1("pixels")).second; }));
    EXPECT_TRUE(isServed()) << "its note is still to come";
    const std::string same =
        bob->ask<zelvar::NotePreUploadMsgRsp>(14007, announce).pics(0).pic_id();
    EXPECT_TRUE(cloud->addNotePicture(same, "pixels", [] { return true; }));
    own = bob->ask<zelvar::NoteAddMsgRsp>(14001, noteWith(same)).note_id();
    const std::string note = ada->ask<zelvar::NoteAddMsgRsp>(14001, noteWith(id)).note_id();
    copied = bob->ask<zelvar::NoteAddMsgRsp>(14001, noteWith(id)).note_id();
    remove(*ada, note);
    EXPECT_TRUE(isServed()) << "a friend has saved the note";

    zelvar::NoteModifyMsgReq modify;
    modify.set_note_id(copied);
    modify.mutable_html_text()->set_html_content("without");
    bob->ask<zelvar::NoteModifyMsgRsp>(14003, modify);
    EXPECT_FALSE(isServed());
  });
  machine.runFor(20 * 24h);
  steps([&] {
    const std::string late = ada->ask<zelvar::NoteAddMsgRsp>(14001, noteWith(id)).note_id();
    EXPECT_TRUE(isServed()) << "another device has not heard of the change";
    remove(*ada, late);
  });
  machine.runFor(31 * 24h);
  steps([&] {
    remove(*bob, copied);
    EXPECT_EQ(stored.size(), 1u) << "another note shows the same picture";
    remove(*bob, own);
  });
  machine.runFor(31 * 24h);
  steps([&] {
    remove(*bob, own);
    EXPECT_EQ(stored.size(), 0u);
    cloud->setStore({});
  });
}

TEST_F(NotesTest, APictureThatNeverComesIsForgotten) {
  std::string id;
  const auto changeSomeNote = [this] {
    ada->ask<zelvar::NoteAddMsgRsp>(14001, zelvar::NoteAddMsgReq());
  };
  steps([&] {
    zelvar::NotePreUploadMsgReq announce;
    announce.add_pics();
    announce.add_pics();
    const auto reply = ada->ask<zelvar::NotePreUploadMsgRsp>(14007, announce);
    id = reply.pics(0).pic_id();
    EXPECT_NE(id, reply.pics(1).pic_id()) << "without digests, each is another one";
    while (announce.pics_size() < 1000) announce.add_pics();
    ada->ask<zelvar::NotePreUploadMsgRsp>(14007, announce);
    EXPECT_EQ(ada->code(), static_cast<int>(Code::badRequest));
  });
  machine.runFor(20 * 24h);
  steps([&] {
    changeSomeNote();
    EXPECT_TRUE(cloud->senderOfNotePicture(id).has_value());
  });
  machine.runFor(11 * 24h);
  steps([&] {
    changeSomeNote();
    EXPECT_FALSE(cloud->senderOfNotePicture(id).has_value());
  });
}

TEST_F(NotesTest, APictureThatTheDiskHasLostIsSentAgain) {
  steps([this] {
    const base::testing::QuietLog quiet;
    bool isStored = false;
    cloud->setStore({.has = [&](const std::string&, int64_t) { return isStored; }});
    zelvar::NotePreUploadMsgReq announce;
    announce.add_pics()->set_pic_md5(base::md5("pixels"));
    const auto expected = [&] {
      return ada->ask<zelvar::NotePreUploadMsgRsp>(14007, announce).pics(0);
    };
    for (const char* when : {"new", "lost"}) {
      SCOPED_TRACE(when);
      EXPECT_EQ(expected().fast_flag(), 0);
      EXPECT_TRUE(
          cloud->addNotePicture(expected().pic_id(), "pixels", [&] { return isStored = true; }));
      EXPECT_EQ(expected().fast_flag(), 1);
      isStored = false;
    }
    cloud->setStore({});
  });
}

TEST_F(NotesTest, ANoteOfCountlessFilesIsRefused) {
  const base::testing::QuietLog quiet;
  steps([this] {
    zelvar::NoteAddMsgReq add;
    while (add.html_text().files_size() < 600'000) add.mutable_html_text()->add_files();
    ada->ask<zelvar::NoteAddMsgRsp>(14001, add);
    EXPECT_EQ(ada->code(), static_cast<int>(Code::badRequest));
  });
}

TEST_F(NotesTest, ListsOfLongNotesFitIntoPackets) {
  steps([this] {
    constexpr size_t kLargestPacket = 1 << 20;
    constexpr int kNotes = 6;
    zelvar::NoteAddMsgReq add;
    add.mutable_html_text()->set_html_content(std::string(300'000, 'x'));
    for (int i = 0; i < kNotes; ++i) {
      zelvar::NoteStarMsgReq star;
      star.set_note_id(ada->ask<zelvar::NoteAddMsgRsp>(14001, add).note_id());
      star.set_star(1);
      ada->ask<zelvar::NoteStarMsgRsp>(14009, star);
    }
    zelvar::NoteInfoListGetMsgReq request;
    request.set_page_size(50);
    int listed = 0;
    for (bool finished = false; !finished;) {
      const auto page = ada->ask<zelvar::NoteInfoListGetMsgRsp>(14030, request);
      EXPECT_LT(page.ByteSizeLong(), kLargestPacket);
      ASSERT_GT(page.notes_size(), 0);
      listed += page.notes_size();
      finished = page.finish_flag();
      request.set_local_version(page.server_version());
    }
    EXPECT_EQ(listed, kNotes);
    const auto starred =
        ada->ask<zelvar::NoteStarListGetMsgRsp>(14040, zelvar::NoteStarListGetMsgReq());
    EXPECT_LT(starred.ByteSizeLong(), kLargestPacket);
    EXPECT_EQ(starred.notes_size(), kNotes);
  });
}

}  // namespace
}  // namespace service
