// A user writes, edits and deletes notes while everything goes wrong that can. Once it is calm, the
// cloud has each note once, with the text written last, and none that was deleted.

#include <array>
#include <list>

#include "app/services/tasks/tests/FullDisk.h"
#include "app/services/tasks/tests/TaskPhone.h"
#include "base/RandomSource.h"
#include "base/testing/Seeds.h"
#include "sdk/cloud/facade/ZelvarSDK.h"

namespace {

constexpr int kNoteEvents = 40;

class Notebook : public TaskPhone {
 public:
  explicit Notebook(uint64_t seed) : TaskPhone(seed) { settle(); }

  void live() {
    const std::pair<int, void (Notebook::*)()> events[] = {
        {3, &Notebook::write},          {4, &Notebook::edit},        {3, &Notebook::goOn},
        {3, &Notebook::type},           {2, &Notebook::leave},       {3, &Notebook::remove},
        {3, &Notebook::refresh},        {3, &Notebook::hearOfSaves}, {3, &Notebook::changeNetwork},
        {2, &Notebook::restart},        {2, &Notebook::signInAgain}, {3, &Notebook::spoilAnswer},
        {1, &Notebook::restartService}, {3, &Notebook::changeDisk}};
    std::vector<void (Notebook::*)()> lots;
    for (const auto& [weight, event] : events) lots.insert(lots.end(), weight, event);
    for (int i = 0; i < kNoteEvents; ++i) {
      (this->*lots[draw(lots.size())])();
      pass();
    }
  }

  void check() {
    fullDisk_.reset();
    world.home.access().faults().clear();
    setNetwork(Network::wifi);
    for (int i = 0; i < 2; ++i) {
      world.machine.runFor(3min);
      restart();
    }
    world.machine.runFor(3min);
    EXPECT_TRUE(unfinished<ZVNoteTaskManager>().empty());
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

  size_t draw(size_t limit) { return world.machine.random().below(limit); }
  void pass() {
    const uint64_t until = world.machine.steps() + draw(80);
    world.machine.runUntil([&] { return world.machine.steps() >= until; }, 1s);
    if (draw(2) == 0) world.machine.runFor(base::Millis(draw(draw(3) == 0 ? 4000 : 200)));
  }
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
        [&](auto done) { TaskPhone::notes().deleteNotes({record->fid()}, done); });
    bool hasFailed = static_cast<bool>(error);
    for (const ZelvarNoteRetPtr& result : results) hasFailed |= result->retCode() != 0;
    (hasFailed ? note->mayBeGone : note->isGone) = true;
    shut(*note, !hasFailed);
  }

  void hearOfSaves() {
    Note* const note = any(true);
    if (note) phone.run([&] { TaskPhone::notes().updateNoteWrapper(*note->editor); });
  }

  void changeNetwork() { setNetwork(static_cast<Network>(std::min<size_t>(draw(4), 2))); }

  void changeDisk() {
    if (fullDisk_) return fullDisk_.reset();
    fullDisk_.emplace();
  }

  void restart() {
    // The user is told not to close the app before there is room.
    if (fullDisk_) {
      fullDisk_.reset();
      world.machine.runFor(5s);
    }
    phone.restart();
    for (Note& note : notes_) shut(note, false);
    list_.clear();
  }

  void signInAgain() {
    phone.signOut();
    for (Note& note : notes_) shut(note, false);
    list_.clear();
    world.home.access().faults().clear();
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

  void spoilAnswer() {
    using enum service::AccessFault::Kind;
    const std::array kinds{never, businessCode, close, closeAfter, twice, late};
    const size_t kind = draw(kinds.size());
    world.home.access().faults().add(
        {kinds[kind], kinds[kind] == late ? 3000 : 77, 1, draw(2) == 0 ? "zelvar." : "140"});
  }

  void restartService() {
    world.home.kill();
    pass();
    world.home.start();
  }

  std::list<Note> notes_;
  ZelvarNoteList list_;
  int made_ = 0;
  std::optional<FullDisk> fullDisk_;
};

TEST(NoteSimulation, EachNoteIsInTheCloudOnceAsItWasWrittenLast) {
  base::testing::forSeeds(10, [](uint64_t seed) {
    Notebook notebook(seed);
    notebook.live();
    notebook.check();
  });
}

}  // namespace
