#include <gmock/gmock.h>

#include "base/Process.h"
#include "sdk/cloud/cache/LostVersions.h"
#include "sdk/cloud/feed/xpCloudNoteBiz.h"
#include "sdk/cloud/net/testing/ScriptedPhone.h"
#include "sdk/cloud/protocol/note.pb.h"

namespace cloud::testing {
namespace {

using namespace zelvar;
using ::testing::ElementsAre;
using ::testing::SizeIs;
using ::testing::UnorderedElementsAre;
using Lines = std::vector<std::string>;

/// The service keeps a log of changes; a version is a place in it.
class Notes : public ::testing::Test, public ScriptedPhone {
 protected:
  Notes() {
    context->on<NoteInfoListGetMsgReq, NoteInfoListGetMsgRsp>(
        14030, [this](const auto& request, auto& page) {
          size_t next = std::stoul("0" + request.local_version());
          for (; next < changes.size() && page.notes_size() < request.page_size(); ++next) {
            if (lastChange[changes[next].basic_info().note_id()] == next)
              *page.add_notes() = changes[next];
          }
          page.set_server_version(std::to_string(next));
          page.set_finish_flag(next == changes.size());
          return code;
        });
  }

  static xpCloudNoteBiz& notes() { return *base::shared<xpCloudNoteBiz>(); }

  /// An empty title deletes the note.
  void change(const std::string& id, const std::string& title) {
    ++context->revision;
    lastChange[id] = changes.size();
    ItemBasicInfo& info = *changes.emplace_back().mutable_basic_info();
    info.set_note_id(id);
    info.set_title(title);
    info.set_deleted(title.empty());
  }
  void add(int count) {
    for (int i = 0; i < count; ++i) change(std::to_string(i), "note " + std::to_string(i));
  }

  static Lines titles(const NoteList& list) {
    Lines lines;
    for (const auto& note : *list) {
      lines.push_back(note->basic_info().title() + (note->basic_info().star() ? "*" : ""));
    }
    return lines;
  }

  /// Leaves what the call delivers in `early` and `synced`.
  void fetch() {
    early = synced = nullptr;
    run([this] {
      notes().fetchNoteList([this](const NoteList& list, bool finished, xpZelvarDataFrom, int) {
        (finished ? synced : early) = list;
      });
    });
  }

  std::vector<NoteItem> changes;
  std::map<std::string, size_t> lastChange;
  int code = 0;
  NoteList early;
  NoteList synced;
};

TEST_F(Notes, AreSyncedInPagesAndShownWithoutANetwork) {
  add(120);
  fetch();
  EXPECT_THAT(*early, SizeIs(0));
  EXPECT_THAT(*synced, SizeIs(120));
  EXPECT_THAT(context->sent, SizeIs(3));

  change("5", "changed");
  change("6", "");
  fetch();
  EXPECT_THAT(*early, SizeIs(120)) << "a list that was handed out has changed";
  EXPECT_THAT(*synced, SizeIs(119));
  EXPECT_EQ(titles(synced).front(), "changed");

  restart();
  code = 1013;
  fetch();
  EXPECT_THAT(*early, SizeIs(119));
  EXPECT_EQ(synced, nullptr);
}

TEST_F(Notes, AFailedWriteLosesNothing) {
  fetch();
  tamperWithCache(
      "CREATE TRIGGER full BEFORE INSERT ON table_note WHEN new.id = '3' "
      "BEGIN SELECT raise(ABORT, 'disk full'); END");
  add(120);
  fetch();
  tamperWithCache("DROP TRIGGER full");
  restart();
  fetch();
  EXPECT_THAT(*synced, SizeIs(120));
}

TEST_F(Notes, AfterAFailedReadAllAreFetchedAnew) {
  add(3);
  fetch();
  restart();
  run([] { notes().searchNoteFromDB("", 0, [](const auto&, int) {}); });  // opens the cache
  tamperWithCache("DROP TABLE table_note");
  fetch();
  EXPECT_EQ(early, nullptr);
  EXPECT_THAT(*synced, SizeIs(3));
}

TEST_F(Notes, AnOvertakenResponseDoesNotBringBackAnOldNote) {
  change("a", "first");
  fetch();
  context->holding = true;
  change("a", "second");
  fetch();
  change("a", "third");
  fetch();
  context->holding = false;
  release(1);
  release(0);
  EXPECT_THAT(titles(synced), ElementsAre("third"));
  restart();
  fetch();
  EXPECT_THAT(titles(early), ElementsAre("third"));
}

TEST_F(Notes, AServiceThatMakesNoProgressIsNotAskedForEver) {
  add(2);
  fetch();
  context->on<NoteInfoListGetMsgReq, NoteInfoListGetMsgRsp>(14030, [](auto&, auto&) { return 0; });
  fetch();
  EXPECT_THAT(*early, SizeIs(2));
  EXPECT_EQ(synced, nullptr);
  EXPECT_THAT(context->sent, SizeIs(1 + 3));
}

TEST_F(Notes, AreKeptUntilAServiceThatHasLostThemHasThemAgain) {
  add(2);
  fetch();
  context->on<NoteInfoListGetMsgReq, NoteInfoListGetMsgRsp>(14030,
                                                            [&](const auto& request, auto& page) {
                                                              if (!request.local_version().empty())
                                                                return kVersionLost;
                                                              page.set_finish_flag(true);
                                                              for (const NoteItem& note : changes)
                                                                *page.add_notes() = note;
                                                              page.set_server_version("new");
                                                              return 0;
                                                            });
  changes.pop_back();
  context->on<NoteReturnMsgReq, NoteReturnMsgRsp>(14031, [&](const auto& request, auto&) {
    if (code == 0) changes.push_back(request.note());
    return code;
  });
  for (const int failure : {1053, 0}) {
    code = failure;
    restart();
    fetch();
    EXPECT_THAT(titles(early), UnorderedElementsAre("note 0", "note 1"));
    EXPECT_EQ(synced != nullptr, failure == 0);
  }
  EXPECT_THAT(titles(synced), UnorderedElementsAre("note 0", "note 1"));
}

TEST_F(Notes, AreBroughtBackAlsoWhenAnotherListHasLearnedOfTheLoss) {
  add(2);
  fetch();
  changes.pop_back();
  context->on<NoteReturnMsgReq, NoteReturnMsgRsp>(14031, [&](const auto& request, auto&) {
    changes.push_back(request.note());
    return 0;
  });
  run([] {
    const auto lost = base::shared<LostVersions>();
    lost->markAll(lost->number());
  });
  fetch();
  EXPECT_THAT(titles(synced), UnorderedElementsAre("note 0", "note 1"));
}

TEST_F(Notes, AStarShowsInTheNextListAndNotInOldOnes) {
  add(2);
  fetch();
  const NoteList before = synced;
  run([] { notes().starNote("1", true, [](int) {}); });
  code = 1013;
  for (const bool isAfterRestart : {false, true}) {
    if (isAfterRestart) restart();
    fetch();
    EXPECT_THAT(titles(early), UnorderedElementsAre("note 0", "note 1*"));
  }
  EXPECT_THAT(titles(before), ElementsAre("note 0", "note 1"));
}

TEST_F(Notes, WhatWasSavedShowsWithoutAnotherSync) {
  change("a", "first");
  changes.back().mutable_basic_info()->set_star(1);
  changes.back().mutable_article()->set_raw_url("http://h/story");
  fetch();
  context->on<NoteModifyMsgReq, NoteModifyMsgRsp>(14003, [](auto&, auto& response) {
    response.set_version(7);
    return 0;
  });
  context->on<NoteAddMsgReq, NoteAddMsgRsp>(14001, [](auto&, auto& response) {
    response.set_note_id("b");
    response.set_modify_time(8);
    return 0;
  });
  code = 1013;
  for (const bool isNew : {false, true}) {
    restart();
    run([isNew] {
      const auto write = [](auto request) {
        request->set_title("second");
        request->mutable_html_text()->set_html_content("text");
        return request;
      };
      if (isNew)
        return notes().addNote(write(std::make_unique<NoteAddMsgReq>()), [](auto&, int) {});
      auto request = write(std::make_unique<NoteModifyMsgReq>());
      request->set_note_id("a");
      notes().modifyNote(std::move(request), [](auto&, int) {});
    });
    for (const bool isAfterRestart : {false, true}) {
      if (isAfterRestart) restart();
      fetch();
      const Lines expected = isNew ? Lines{"second", "second*"} : Lines{"second*"};
      EXPECT_THAT(titles(early), ::testing::UnorderedElementsAreArray(expected));
    }
  }
  for (const auto& note : *early) {
    const bool isNew = note->basic_info().note_id() == "b";
    EXPECT_EQ(note->basic_info().modify_time(), isNew ? 8 : 7);
    EXPECT_EQ(note->article().raw_url(), isNew ? "" : "http://h/story");
    EXPECT_EQ(note->html_text().html_content(), "text");
  }

  code = 0;
  change("a", "third");
  change("b", "");
  fetch();
  EXPECT_THAT(titles(synced), ElementsAre("third"));
}

TEST_F(Notes, ASaveThatIsAnsweredLateDoesNotHideWhatTheServiceHasToldSince) {
  change("a", "first");
  fetch();
  context->on<NoteModifyMsgReq, NoteModifyMsgRsp>(14003, [](auto&, auto& response) {
    response.set_version(7);
    return 0;
  });
  context->holding = true;
  run([] {
    auto request = std::make_unique<NoteModifyMsgReq>();
    request->set_note_id("a");
    notes().modifyNote(std::move(request), [](auto&, int) {});
  });
  change("a", "");
  fetch();
  context->holding = false;
  release(1);
  release(0);
  fetch();
  EXPECT_THAT(*synced, SizeIs(0));
}

TEST_F(Notes, WhatWasSavedShowsAlsoWhenAListWithoutItCameMeanwhile) {
  context->on<NoteAddMsgReq, NoteAddMsgRsp>(14001, [](auto&, auto& response) {
    response.set_note_id("a");
    response.set_modify_time(1);
    return 0;
  });
  context->on<NoteModifyMsgReq, NoteModifyMsgRsp>(14003, [](auto&, auto& response) {
    response.set_version(3);
    return 0;
  });
  const auto saveDuringSync = [this](base::Block save) {
    context->holding = true;
    run(std::move(save));
    fetch();
    context->holding = false;
    release(1);
    release(0);
    restart();
    code = 1013;
    fetch();
    code = 0;
    return titles(early);
  };
  fetch();
  const Lines added = saveDuringSync([] {
    auto request = std::make_unique<NoteAddMsgReq>();
    request->set_title("first");
    notes().addNote(std::move(request), [](auto&, int) {});
  });
  EXPECT_THAT(added, ElementsAre("first"));

  change("a", "first");
  changes.back().mutable_basic_info()->set_modify_time(1);
  const Lines changed = saveDuringSync([] {
    auto request = std::make_unique<NoteModifyMsgReq>();
    request->set_note_id("a");
    request->set_modify_time(2);  // of an earlier save whose answer was lost
    request->set_title("second");
    notes().modifyNote(std::move(request), [](auto&, int) {});
  });
  EXPECT_THAT(changed, ElementsAre("second"));
}

/// The service was put back from an older copy: this phone may have the last copy of "later".
TEST_F(Notes, AnEditOfAnOlderTextDoesNotTakeThePlaceOfALaterOne) {
  change("a", "later");
  changes.back().mutable_basic_info()->set_modify_time(2);
  fetch();
  context->on<NoteModifyMsgReq, NoteModifyMsgRsp>(14003, [](auto&, auto& response) {
    response.set_version(3);
    return 0;
  });
  run([] {
    auto request = std::make_unique<NoteModifyMsgReq>();
    request->set_note_id("a");
    request->set_modify_time(1);
    request->set_title("older, edited");
    notes().modifyNote(std::move(request), [](auto&, int) {});
  });
  fetch();
  EXPECT_THAT(titles(early), ElementsAre("later"));
}

TEST_F(Notes, WhatWasDeletedIsGoneWithoutAnotherSync) {
  for (const char* id : {"a", "b", "c"}) change(id, id);
  fetch();
  context->on<NoteDeleteMsgReq, NoteDeleteMsgRsp>(14002, [](const auto& request, auto& response) {
    for (const std::string& id : request.note_ids()) {
      auto& result = *response.add_results();
      result.set_note_id(id);
      result.set_ret_code(id == "b" ? 77 : 0);
    }
    return 0;
  });
  code = 1013;
  run([] {
    auto request = std::make_unique<NoteDeleteMsgReq>();
    for (const char* id : {"a", "b"}) request->add_note_ids(id);
    notes().deleteNote(std::move(request), [](auto&, int) {});
  });
  for (const bool isAfterRestart : {false, true}) {
    if (isAfterRestart) restart();
    fetch();
    EXPECT_THAT(titles(early), UnorderedElementsAre("b", "c"));
  }
}

TEST_F(Notes, SearchKnowsNoWildcards) {
  for (const char* title : {"50% off", "500 g", "a_b", "x^2"}) change(title, title);
  fetch();
  const auto search = [&](const char* keyword) {
    Lines found;
    run([&] {
      notes().searchNoteFromDB(keyword, 9, [&](const auto& list, int) { found = titles(list); });
    });
    return found;
  };
  EXPECT_THAT(search("50"), UnorderedElementsAre("50% off", "500 g"));
  EXPECT_THAT(search("50%"), ElementsAre("50% off"));
  EXPECT_THAT(search("_"), ElementsAre("a_b"));
  EXPECT_THAT(search("^"), ElementsAre("x^2"));
}

}  // namespace
}  // namespace cloud::testing
