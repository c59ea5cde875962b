#include <gtest/gtest.h>

#include "app/services/tasks/notes/SentNotes.h"
#include "sdk/cloud/model/ZelvarNote.h"

namespace {

ZelvarNotePtr record(const QString& id, uint64_t time) {
  const auto note = std::make_shared<ZelvarNote>();
  note->setFid(id);
  note->setMtime(time);
  note->setCtime(time);
  return note;
}

class SentNotesTest : public ::testing::Test {
 protected:
  /// A record as its holder has it, brought up to date: "id time".
  std::string followed(const QString& id, uint64_t time) const {
    const ZelvarNotePtr note = record(id, time);
    sent.followId(*note);
    sent.followTime(*note);
    return (note->fid() + ' ' + QString::number(note->mtime())).toStdString();
  }

  SentNotes sent;
};

TEST_F(SentNotesTest, ARecordOfAnyAgeBecomesTheNoteAsOurSavesHaveLeftIt) {
  sent.noteAdded("local", record("a", 10));
  sent.noteChanged("a", 10, 20);
  sent.noteChanged("a", 20, 30);
  EXPECT_EQ(followed("local", 0), "a 30");
  EXPECT_EQ(followed("a", 10), "a 30");
  EXPECT_EQ(followed("a", 20), "a 30");
  EXPECT_EQ(followed("a", 15), "a 15") << "another device's";
  EXPECT_EQ(followed("other", 10), "other 10");

  sent.noteChanged("a", 40, 50);  // another device has changed it in between
  EXPECT_EQ(followed("a", 40), "a 50");
  EXPECT_EQ(followed("a", 30), "a 30");
}

TEST_F(SentNotesTest, ANoteThatWasDeletedAndAddedAnewIsFoundByEachOfItsIds) {
  sent.noteAdded("local", record("a", 10));
  sent.noteAdded("a", record("b", 20));
  EXPECT_EQ(followed("local", 0), "b 20");
  EXPECT_EQ(followed("a", 10), "b 20");
  sent.noteAdded("b", record("a", 30));  // no service should give an id twice
  EXPECT_EQ(sent.currentId("local"), "b");
}

TEST_F(SentNotesTest, EachEditorGetsTheRecordOfItsOwnNoteOnce) {
  sent.noteAdded("one", record("a", 10));
  sent.noteAdded("two", record("b", 20));
  EXPECT_EQ(sent.takeRecord("one")->fid(), "a");
  EXPECT_FALSE(sent.takeRecord("one"));
  EXPECT_EQ(sent.takeRecord("two")->fid(), "b");
  EXPECT_EQ(sent.lastAddMs(), 20);
}

}  // namespace
