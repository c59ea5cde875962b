// A user writes, edits and deletes notes while everything goes wrong that can. Once it is calm, the
// cloud has each note once, with the text written last, and none that was deleted. With a second
// device at the same notes, it has every word that nobody has given up.

#include <array>
#include <list>

#include "app/services/tasks/tests/FullDisk.h"
#include "app/services/tasks/tests/TaskPhone.h"
#include "base/RandomSource.h"
#include "base/testing/Seeds.h"
#include "base/testing/TempFolder.h"
#include "sdk/cloud/facade/ZelvarSDK.h"
#include "sdk/cloud/protocol/note.pb.h"
#include "service/account/CloudCaller.h"

namespace {

constexpr int kNoteEvents = 40;

class TroubledPhone : public TaskPhone {
 protected:
  explicit TroubledPhone(uint64_t seed) : TaskPhone(seed) { settle(); }

  size_t draw(size_t limit) { return world.machine.random().below(limit); }
  void pass() {
    const uint64_t until = world.machine.steps() + draw(80);
    world.machine.runUntil([&] { return world.machine.steps() >= until; }, 1s);
    if (draw(2) == 0) world.machine.runFor(base::Millis(draw(draw(3) == 0 ? 4000 : 200)));
  }

  template <class User>
  void live(std::initializer_list<std::pair<int, void (User::*)()>> events) {
    std::vector<void (User::*)()> lots;
    for (const auto& [weight, event] : events) lots.insert(lots.end(), weight, event);
    for (int i = 0; i < kNoteEvents; ++i) {
      (static_cast<User*>(this)->*lots[draw(lots.size())])();
      pass();
    }
  }

  void changeNetwork() { setNetwork(static_cast<Network>(std::min<size_t>(draw(4), 2))); }

  void changeDisk() {
    if (fullDisk_) return fullDisk_.reset();
    fullDisk_.emplace();
  }

  /// The user is told not to close the app before there is room.
  void makeRoom() {
    if (!fullDisk_) return;
    fullDisk_.reset();
    world.machine.runFor(5s);
  }

  void spoilAnswer() {
    using enum service::AccessFault::Kind;
    const std::array kinds{never, businessCode, close, closeAfter, twice, late};
    const size_t kind = draw(kinds.size());
    world.home.faults().add(
        {kinds[kind], kinds[kind] == late ? 3000 : 77, 1, draw(2) == 0 ? "zelvar." : "140"});
  }

  void restartService() {
    world.home.kill();
    pass();
    world.home.start();
  }

  void calmDown() {
    fullDisk_.reset();
    world.home.faults().clear();
    setNetwork(Network::wifi);
    for (int i = 0; i < 2; ++i) {
      world.machine.runFor(3min);
      phone.restart();
    }
    world.machine.runFor(3min);
    EXPECT_TRUE(unfinished<ZVNoteTaskManager>().empty());
  }

 private:
  std::optional<FullDisk> fullDisk_;
};

class Notebook : public TroubledPhone {
 public:
  explicit Notebook(uint64_t seed) : TroubledPhone(seed) {}

  void live() {
    TroubledPhone::live<Notebook>({{3, &Notebook::write},
                                   {4, &Notebook::edit},
                                   {3, &Notebook::goOn},
                                   {3, &Notebook::type},
                                   {2, &Notebook::leave},
                                   {3, &Notebook::remove},
                                   {3, &Notebook::refresh},
                                   {3, &Notebook::hearOfSaves},
                                   {3, &Notebook::changeNetwork},
                                   {2, &Notebook::restart},
                                   {2, &Notebook::signInAgain},
                                   {3, &Notebook::spoilAnswer},
                                   {1, &Notebook::restartService},
                                   {3, &Notebook::changeDisk}});
  }

  void check() {
    for (Note& note : notes_) shut(note, false);
    calmDown();
    QMap<QString, QStringList> found;
    for (const ZelvarNotePtr& note : cloudNotes()) {
      found[note->name()] << note->htmlText()->noteHtmlContent();
    }
    for (const Note& note : notes_) {
      const QStringList texts = found.take(note.name);
      if (note.isGone) {
        EXPECT_EQ(texts.join('|').toStdString(), "") << note.name.toStdString();
      } else if (!note.mayBeGone || !texts.isEmpty()) {
        EXPECT_EQ(texts.join('|').toStdString(), note.text.toStdString())
            << note.name.toStdString();
      }
    }
    EXPECT_TRUE(found.isEmpty());
  }

 private:
  struct Note {
    QString name;
    QString text;
    /// Typed and not saved.
    QString draft;
    bool isGone = false;
    /// A deletion has failed, perhaps only its answer.
    bool mayBeGone = false;
    std::shared_ptr<ZelvarNoteWrapper> editor;
  };

  QString nextText() { return QString("text %1").arg(++made_); }

  Note* any(bool isOpen) {
    std::vector<Note*> fit;
    for (Note& note : notes_) {
      if (!note.isGone && !note.mayBeGone && (note.editor != nullptr) == isOpen)
        fit.push_back(&note);
    }
    return fit.empty() ? nullptr : fit[draw(fit.size())];
  }

  void save(Note& note) {
    note.text = nextText();
    note.draft = {};
    phone.run([&] { note.editor->saveNoteWithTitle(note.name, note.text, {}); });
    unfinished<ZVNoteTaskManager>();
  }

  void write() {
    Note& note = notes_.emplace_back();
    note.name = QString("note %1").arg(notes_.size());
    note.editor = std::make_shared<ZelvarNoteWrapper>(nullptr);
    save(note);
  }

  /// As the list was read the last time.
  ZelvarNotePtr listed(const Note& note) {
    const auto at = std::ranges::find(list_, note.name, &ZelvarNote::name);
    return at == list_.end() ? nullptr : *at;
  }

  void refresh() {
    const auto notes = std::make_shared<ZelvarNoteList>();
    phone.run([&] {
      base::shared<ZelvarSDK>()->fetchNoteList([notes](auto list, auto...) { *notes = list; });
    });
    world.machine.runFor(base::Millis(draw(1000)));
    list_ = phone.get([&] { return TaskPhone::notes().withUnsentNewNotes(*notes); });
    for (const Note& note : notes_) {
      const auto times = std::ranges::count(list_, note.name, &ZelvarNote::name);
      EXPECT_LE(times, 1) << "listed " << note.name.toStdString();
    }
  }

  void edit() {
    Note* const note = any(false);
    if (!note) return;
    if (draw(2) == 0) refresh();
    const ZelvarNotePtr record = listed(*note);
    if (!record) return;
    const auto editor = std::make_shared<ZelvarNoteWrapper>(record);
    const auto [isThere] =
        phone.await<bool>([&](auto done) { editor->fetchNoteContentIfNeeded(done); });
    if (!isThere) return;
    EXPECT_EQ(editor->content().toStdString(), note->text.toStdString())
        << "opened " << note->name.toStdString();
    note->editor = editor;
    if (draw(2) == 0) save(*note);
  }

  void goOn() {
    if (Note* const note = any(true)) save(*note);
  }

  void type() {
    Note* const note = any(true);
    if (!note) return;
    note->draft = nextText();
    phone.run([&] { note->editor->keepDraftWithTitle(note->name, note->draft, {}); });
    unfinished<ZVNoteTaskManager>();
  }

  void leave() {
    Note* const note = any(true);
    if (!note) return;
    const bool isDropped = draw(2) == 0;
    phone.run([&] {
      if (isDropped) return note->editor->dropDraft();
      TaskPhone::notes().saveDraft(note->editor->draftId());
    });
    unfinished<ZVNoteTaskManager>();
    shut(*note, isDropped);
  }

  static void shut(Note& note, bool isDropped) {
    note.editor = nullptr;
    if (!isDropped && !note.draft.isNull()) note.text = note.draft;
    note.draft = {};
  }

  void remove() {
    Note* const note = any(draw(2) == 0);
    if (!note) return;
    const ZelvarNotePtr record = note->editor ? note->editor->note() : listed(*note);
    if (!record) return;
    const auto [results, error] = phone.await<ZelvarNoteRetList, platform::Error>(
        [&](auto done) { TaskPhone::notes().deleteNotes({record}, done); });
    bool hasFailed = static_cast<bool>(error);
    for (const ZelvarNoteRetPtr& result : results) hasFailed |= result->retCode() != 0;
    (hasFailed ? note->mayBeGone : note->isGone) = true;
    shut(*note, !hasFailed);
  }

  void hearOfSaves() {
    Note* const note = any(true);
    if (note) phone.run([&] { TaskPhone::notes().updateNoteWrapper(*note->editor); });
  }

  void restart() {
    makeRoom();
    phone.restart();
    for (Note& note : notes_) shut(note, false);
    list_.clear();
  }

  void signInAgain() {
    phone.signOut();
    for (Note& note : notes_) shut(note, false);
    list_.clear();
    world.home.faults().clear();
    setNetwork(Network::wifi);
    pass();
    if (draw(3) == 0) {
      phone.signIn(app::testing::World::kOtherUser);
      pass();
      EXPECT_TRUE(unfinished<ZVNoteTaskManager>().empty());
      phone.signOut();
      if (draw(2) == 0) changeDisk();
    }
    phone.signIn(app::testing::World::kUser);
  }

  std::list<Note> notes_;
  ZelvarNoteList list_;
  int made_ = 0;
};

/// Each text grows by one word with each save, so that a missing word is a lost one.
class SharedNotebook : public TroubledPhone {
 public:
  explicit SharedNotebook(uint64_t seed) : TroubledPhone(seed) {}

  void live() {
    using Self = SharedNotebook;
    TroubledPhone::live<Self>({{2, &Self::write},
                               {4, &Self::open},
                               {4, &Self::goOn},
                               {2, &Self::type},
                               {4, &Self::follow},
                               {2, &Self::leave},
                               {5, &Self::remove},
                               {3, &Self::refresh},
                               {2, &Self::hearOfSaves},
                               {2, &Self::changeNetwork},
                               {2, &Self::restart},
                               {3, &Self::spoilAnswer},
                               {1, &Self::restartService},
                               {1, &Self::changeDisk},
                               {1, &Self::copyCloud},
                               {1, &Self::readElsewhere},
                               {6, &Self::changeElsewhere},
                               {2, &Self::removeElsewhere}});
  }

  void check() {
    editors_.clear();
    sync();
    readElsewhere();
    QStringList words;
    for (const Theirs& note : theirs_) words << wordsOf(note.text);
    for (const QString& word : std::as_const(saved_)) {
      EXPECT_TRUE(words.contains(word) || givenUp_.contains(word)) << word.toStdString();
    }
  }

 private:
  struct Editor {
    std::shared_ptr<ZelvarNoteWrapper> note;
    QString text;
    /// Its last word is typed and not saved.
    bool isDraft = false;
  };
  /// As the other device has read it.
  struct Theirs {
    std::string id;
    uint64_t time = 0;
    QString text;
  };

  static QStringList wordsOf(const QString& text) { return text.split(' ', Qt::SkipEmptyParts); }
  QString newWord(const char* from) { return QString("%1%2").arg(from).arg(++made_); }

  Editor* any() {
    return editors_.empty() ? nullptr : &*std::next(editors_.begin(), draw(editors_.size()));
  }
  void drop(const Editor* editor) {
    editors_.remove_if([=](const Editor& each) { return &each == editor; });
  }

  void save(Editor& editor) {
    if (!std::exchange(editor.isDraft, false)) editor.text += ' ' + newWord("mine");
    phone.run([&] { editor.note->saveNoteWithTitle("title", editor.text, {}); });
    unfinished<ZVNoteTaskManager>();
    remember(editor);
  }

  void remember(const Editor& editor) {
    saved_ << wordsOf(editor.text).last();
    ours_.emplace_back(editor.note->note(), editor.text);
  }

  void write() { save(editors_.emplace_back(std::make_shared<ZelvarNoteWrapper>(nullptr))); }

  void refresh() {
    const auto listed = std::make_shared<ZelvarNoteList>();
    phone.run([&] {
      base::shared<ZelvarSDK>()->fetchNoteList([listed](auto list, auto...) { *listed = list; });
    });
    world.machine.runFor(base::Millis(draw(1000)));
    list_ = phone.get([&] { return notes().withUnsentNewNotes(*listed); });
  }

  void open() {
    if (draw(2) == 0) refresh();
    if (list_.isEmpty()) return;
    const ZelvarNotePtr record = list_[draw(list_.size())];
    const auto shows = [&](const Editor& each) { return each.note->isOfThisNote(record); };
    if (phone.get([&] { return std::ranges::any_of(editors_, shows); })) return;
    const auto editor = std::make_shared<ZelvarNoteWrapper>(copyOf(*record));
    const auto [isThere] =
        phone.await<bool>([&](auto done) { editor->fetchNoteContentIfNeeded(done); });
    if (isThere) editors_.emplace_back(editor, editor->content());
  }

  void goOn() {
    if (Editor* const editor = any()) save(*editor);
  }

  void type() {
    Editor* const editor = any();
    if (!editor) return;
    if (!std::exchange(editor->isDraft, true)) editor->text += ' ' + newWord("typed");
    phone.run([&] { editor->note->keepDraftWithTitle("title", editor->text, {}); });
    unfinished<ZVNoteTaskManager>();
  }

  /// Takes in what the other device has saved, in front of what was typed here.
  void follow() {
    Editor* const editor = any();
    if (!editor) return;
    const QString known = phone.get([&] { return editor->note->content(); });
    const auto [later] =
        phone.await<ZelvarNotePtr>([&](auto done) { editor->note->fetchLaterNote(done); });
    if (!later || !editor->text.startsWith(known)) return;
    editor->text = later->htmlText()->noteHtmlContent() + editor->text.mid(known.size());
    phone.run([&] {
      editor->note->setNote(later);
      if (editor->isDraft) editor->note->keepDraftWithTitle("title", editor->text, {});
    });
  }

  void leave() {
    Editor* const editor = any();
    if (!editor) return;
    const bool isDropped = draw(2) == 0;
    if (editor->isDraft && !isDropped) remember(*editor);
    phone.run([&] {
      isDropped ? editor->note->dropDraft() : notes().saveDraft(editor->note->draftId());
    });
    unfinished<ZVNoteTaskManager>();
    drop(editor);
  }

  /// From the list, or in the editor.
  void remove() {
    Editor* const editor = draw(2) == 0 ? any() : nullptr;
    if (!editor && list_.isEmpty()) return;
    const ZelvarNotePtr record = editor ? editor->note->note() : list_[draw(list_.size())];
    if (!record) return;
    QStringList seen = wordsOf(editor ? editor->text : record->htmlText()->noteHtmlContent());
    phone.run([&] {
      const ZelvarNoteWrapper note(record);
      for (const auto& [own, text] : ours_) {
        if (note.isOfThisNote(own)) seen << wordsOf(text);
      }
      const ZelvarNotePtr unsent = notes().unsentNote(record->fid());
      if (unsent) seen << wordsOf(unsent->htmlText()->noteHtmlContent());
    });
    const auto [results, error] = phone.await<ZelvarNoteRetList, platform::Error>(
        [&](auto done) { notes().deleteNotes({record}, done); });
    const bool isRefused = !error && !results.isEmpty() && results[0]->retCode() != 0;
    if (!isRefused) givenUp_ << seen;
    // Editors of the note close, or read it anew.
    phone.run([&] {
      for (const Editor& each : editors_) {
        if (each.note->isOfThisNote(record)) each.note->dropDraft();
      }
      editors_.remove_if([&](const Editor& each) { return each.note->isOfThisNote(record); });
    });
  }

  void hearOfSaves() {
    Editor* const editor = any();
    if (editor) phone.run([&] { notes().updateNoteWrapper(*editor->note); });
  }

  void restart() {
    makeRoom();
    for (const Editor& each : editors_) {
      if (each.isDraft) remember(each);
    }
    phone.restart();
    editors_.clear();
    list_.clear();
  }

  void sync() {
    calmDown();
    refresh();
    world.machine.runFor(5s);
  }

  /// Back from an older copy, when there is one, once the phone has seen what that lacks.
  void copyCloud() {
    const std::filesystem::path copy = copies_ / "cloud";
    if (!std::filesystem::exists(copy)) return world.home.copyCloud(world.home.folder(), copy);
    restart();
    sync();
    world.home.copyCloud(copy, world.home.folder());
  }

  void readElsewhere() {
    theirs_.clear();
    zelvar::NoteInfoListGetMsgReq request;
    request.set_page_size(500);
    world.inCloud([&](service::CloudCaller& cloud) {
      const auto response = cloud.ask<zelvar::NoteInfoListGetMsgRsp>(14030, request);
      for (const zelvar::NoteItem& note : response.notes()) {
        const zelvar::ItemBasicInfo& info = note.basic_info();
        if (info.deleted()) continue;
        theirs_.emplace_back(info.note_id(), info.modify_time(),
                             QString::fromStdString(note.html_text().html_content()));
      }
    });
  }

  void changeElsewhere() {
    if (draw(2) == 0) readElsewhere();
    if (theirs_.empty()) return;
    Theirs& note = theirs_[draw(theirs_.size())];
    const QString word = newWord("theirs");
    zelvar::NoteModifyMsgReq request;
    request.set_note_id(note.id);
    request.set_title("title");
    request.set_modify_time(note.time);
    request.mutable_html_text()->set_html_content((note.text + ' ' + word).toStdString());
    world.inCloud([&](service::CloudCaller& cloud) {
      const auto response = cloud.ask<zelvar::NoteModifyMsgRsp>(14003, request);
      if (cloud.code() != 0) return;  // deleted
      note.time = response.version();
      note.text += ' ' + word;
      saved_ << word;
    });
  }

  void removeElsewhere() {
    if (theirs_.empty()) return;
    const Theirs& note = theirs_[draw(theirs_.size())];
    zelvar::NoteDeleteMsgReq request;
    request.add_note_ids(note.id);
    request.add_modify_times(note.time);
    world.inCloud([&](service::CloudCaller& cloud) {
      const auto response = cloud.ask<zelvar::NoteDeleteMsgRsp>(14002, request);
      if (response.results(0).ret_code() == 0) givenUp_ << wordsOf(note.text);
    });
  }

  const base::testing::TempFolder copies_;
  std::list<Editor> editors_;
  ZelvarNoteList list_;
  std::vector<Theirs> theirs_;
  QStringList saved_;
  QStringList givenUp_;
  /// What the phone has saved, with its record of the note.
  std::vector<std::pair<ZelvarNotePtr, QString>> ours_;
  int made_ = 0;
};

TEST(NoteSimulation, EachNoteIsInTheCloudOnceAsItWasWrittenLast) {
  base::testing::forSeeds(10, [](uint64_t seed) {
    Notebook notebook(seed);
    notebook.live();
    notebook.check();
  });
}

TEST(NoteSimulation, NoWordOfTwoDevicesIsLostUnlessSomebodyHasGivenItUp) {
  base::testing::forSeeds(10, [](uint64_t seed) {
    SharedNotebook notebook(seed);
    notebook.live();
    notebook.check();
  });
}

}  // namespace
