// Somebody writes notes in the editor, opens one in a second editor over the first, and leaves,
// deletes and loses them at any moment, while another device writes in the same notes. Once it is
// calm, the cloud has every word that was typed more than a moment before its page or the app went,
// and none that was deleted or given up.

#include <gtest/gtest.h>

#include "app/features/notes/testing/EditorPageModel.h"
#include "app/features/notes/tests/NotePhone.h"
#include "app/routes/Note.h"
#include "app/routes/Routes.h"
#include "base/Process.h"
#include "base/RandomSource.h"
#include "base/testing/Seeds.h"
#include "platform/desk/testing/WebRecorder.h"
#include "platform/net/HttpClient.h"
#include "platform/ui/pages/NavigationController.h"
#include "platform/ui/pages/TopPage.h"
#include "sdk/cloud/facade/ZelvarSDK.h"
#include "sdk/cloud/model/ZelvarNote.h"
#include "sdk/cloud/protocol/note.pb.h"
#include "service/account/CloudCaller.h"

namespace {

using desk::testing::WebRecorder;

constexpr int kEvents = 40;
constexpr int64_t kMomentMs = 1'500;
constexpr QPointF kDeleteButton(345, 645);

/// Each is a line.
QString lineOf(const std::string& word) {
  return "<div>" + QString::fromStdString(word) + " </div>";
}
QStringList wordsIn(const QString& html) {
  return QString(html).remove("<div>").remove("</div>").split(' ', Qt::SkipEmptyParts);
}

class Writer {
 public:
  explicit Writer(uint64_t seed) : world_(seed) { showList(); }

  void live() {
    const std::tuple<int, const char*, void (Writer::*)()> events[] = {
        {6, "write", &Writer::write},        {3, "save", &Writer::save},
        {2, "cancel", &Writer::cancel},      {2, "link", &Writer::followLink},
        {2, "lose", &Writer::losePage},      {1, "delete", &Writer::remove},
        {1, "kill", &Writer::kill},          {2, "network", &Writer::changeNetwork},
        {1, "rename", &Writer::changeTitle}, {2, "wait", &Writer::pause},
        {2, "above", &Writer::openAbove},    {4, "theirs", &Writer::writeElsewhere}};
    for (int count = 0; count < kEvents; ++count) {
      size_t lot = draw(28);
      for (const auto& [weight, name, event] : events) {
        if (lot < static_cast<size_t>(weight)) {
          trail += std::string(" ") + name;
          (this->*event)();
          break;
        }
        lot -= weight;
      }
      driver_.wait(static_cast<double>(draw(draw(4) == 0 ? 4000 : 800)) / 1000);
      followPage();
    }
  }

  void check() {
    world_.setOnline(true);
    kill();
    driver_.wait(180);
    std::string texts;
    for (const zelvar::NoteItem& note : notesInCloud()) {
      texts += note.html_text().html_content() + " | ";
    }
    for (const auto& [word, fate] : words_) {
      const bool isThere = texts.find(word + ' ') != std::string::npos;
      EXPECT_TRUE(isThere || fate != Fate::kept) << word << " is lost";
      EXPECT_TRUE(!isThere || fate != Fate::gone) << word << " came back";
    }
  }

  std::string trail;

 private:
  enum class Fate { typed, kept, gone, either };
  struct Typed {
    std::string word;
    int64_t atMs;
  };
  struct Editor {
    ZelvarNotePtr note;  // null for a new one
    WebRecorder* web = nullptr;
    std::shared_ptr<app::testing::EditorPageModel> page =
        std::make_shared<app::testing::EditorPageModel>();
    qsizetype pagesLoaded = 0;
    std::vector<Typed> typed = {};

    QStringList words() const { return wordsIn(page->html); }
  };

  size_t draw(size_t limit) { return world_.machine.random().below(limit); }
  int64_t now() { return world_.machine.clock().wallMs(); }

  // --- The screens ---

  void showList() {
    list_ = &phone_.show<ui::ViewController>();
    phone_.run([&] {
      list_->setTitle("列表");
      WebRecorder::install(newest_);
    });
    editors_.clear();
  }

  Editor& top() { return editors_.back(); }
  bool isOpen() const { return !editors_.empty(); }
  /// Some may have closed.
  void countEditors() {
    const size_t open = phone_.get([&] {
      const size_t pushed = list_->navigationController()->pages().size() - 1;
      return pushed + (ui::presentedOver(*list_) ? 1 : 0);
    });
    if (open >= editors_.size()) return;
    editors_.resize(open);
    if (!isOpen()) return;
    // The draft that the other editor may have dropped is written again.
    for (Typed& each : top().typed) each.atMs = now();
  }

  /// The engine loads what it has been asked for.
  void followPage() {
    if (!isOpen() || !top().web) return;
    const qsizetype asked = top().web->calls.filter("html <!DOCTYPE").size();
    if (asked == std::exchange(top().pagesLoaded, asked)) return;
    *top().page = {};
    top().web->isGone = false;
    say("callback-new-field:id=zvrichTextField");
    say("callback-dom-loaded:");
    driver_.wait(0.5);
  }
  void say(const QString& url) {
    phone_.run([&] { top().web->events.said("editor", url); });
  }

  bool tap(const ui::Target& target) {
    if (!driver_.sees(target) || !driver_.isEnabled(target)) return false;
    driver_.tap(target);
    driver_.wait(0.6);
    return true;
  }

  void openNote() {
    if (isOpen()) return;
    ZelvarNotePtr note;
    if (draw(3) != 0) {
      const auto [listed] = phone_.await<ZelvarNoteList>([](auto done) {
        base::shared<ZelvarSDK>()->fetchNoteList([done](const auto& notes, const auto&...) {
          done(ZVNoteTaskManager::sharedInstance()->withUnsentNewNotes(notes));
        });
      });
      if (!listed.isEmpty()) note = listed[draw(listed.size())];
    }
    open(note);
  }

  void open(const ZelvarNotePtr& note) {
    newest_ = nullptr;
    phone_.run([&] { routes::open(*list_, route::Note{note ? copyOf(*note) : nullptr}); });
    driver_.wait(0.5);
    editors_.push_back({.note = note, .web = newest_});
    top().web->answer = [page = top().page](const QString& script) {
      return page->evaluate(script);
    };
    followPage();
    driver_.wait(2);
  }

  // --- What the user does ---

  /// In the body, once it can be edited.
  void write() {
    openNote();
    if (!driver_.sees("保存") && !tap("编辑") && !driver_.sees("取消")) return;
    if (top().web->isGone || top().pagesLoaded == 0) return;
    const std::string word = "w" + std::to_string(++made_);
    top().page->html += lineOf(word);
    top().typed.push_back({word, now()});
    words_[word] = Fate::typed;
    trail += ':' + word;
    say("callback-input:id=zvrichTextField");
  }

  /// As a link to the search does.
  void openAbove() {
    if (editors_.size() == 1 && top().note) open(top().note);
  }

  void changeTitle() {
    if (!isOpen() || !tap("标题")) return;
    driver_.type("t");
  }

  void save() {
    if (isOpen() && tap("保存")) settleTyped(top(), Fate::kept);
  }

  void cancel() {
    if (!isOpen()) return;
    if (tap("取消")) {
      const bool saves = draw(2) == 0;
      const bool isAsked = driver_.sees("是");
      if (isAsked && draw(2) == 0) {
        writeElsewhere();
        pause();
      }
      if (isAsked) tap(saves ? "是" : "否");
      settleTyped(top(), isAsked && saves ? Fate::kept : Fate::either);
    } else {
      tap(ui::picture("navbar_ic_back"));
    }
    driver_.wait(1);
    countEditors();
  }

  void followLink() {
    if (!isOpen()) return;
    phone_.run([&] {
      if (auto* const above = ui::presentedOver(*list_)) above->presenting()->dismiss(false);
      list_->navigationController()->popToRoot(false);
    });
    for (Editor& editor : editors_) settleTyped(editor, Fate::kept);
    editors_.clear();
    driver_.wait(1);
  }

  void losePage() {
    if (!isOpen() || top().web->isGone || top().pagesLoaded == 0) return;
    forgetLatest(top());
    top().web->isGone = true;
    phone_.run([&] {
      top().web->events.failed({platform::kHttpErrorDomain, platform::httpConnectionLost, {}, {}});
    });
  }

  /// Text that only the editor below has stays, as a note of its own with all that it had.
  void remove() {
    if (!isOpen() || !driver_.sees(ui::picture("bottombar_ic_dele"))) return;
    driver_.tap(kDeleteButton);
    driver_.wait(0.5);
    if (!tap("删除笔记")) return;
    driver_.wait(3);
    const Editor deleted = top();
    const size_t before = editors_.size();
    countEditors();
    if (editors_.size() == before) return;
    Editor gone = deleted;
    settleTyped(gone, Fate::gone);
    for (const QString& word : deleted.words()) settle(word, Fate::gone);
    if (!isOpen()) return;
    for (const QString& word : top().words()) {
      const auto isTyped = [&](const Typed& each) { return each.word == word.toStdString(); };
      if (std::ranges::none_of(top().typed, isTyped)) settle(word, Fate::either);
    }
  }

  void kill() {
    for (Editor& editor : editors_) {
      forgetLatest(editor);
      settleTyped(editor, Fate::kept);
    }
    phone_.restart();
    showList();
    driver_.wait(1);
  }

  /// On a device that has just read the note.
  void writeElsewhere() {
    const std::vector<zelvar::NoteItem> notes = notesInCloud();
    if (notes.empty()) return;
    const zelvar::NoteItem& note = notes[draw(notes.size())];
    const std::string word = "t" + std::to_string(++made_);
    zelvar::NoteModifyMsgReq request;
    request.set_note_id(note.basic_info().note_id());
    request.set_title(note.basic_info().title());
    request.set_modify_time(note.basic_info().modify_time());
    const std::string text = note.html_text().html_content() + lineOf(word).toStdString();
    request.mutable_html_text()->set_html_content(text);
    world_.inCloud(
        [&](service::CloudCaller& cloud) { cloud.ask<zelvar::NoteModifyMsgRsp>(14003, request); });
    words_[word] = Fate::kept;
    trail += ':' + word;
    for (const QString& each : wordsIn(QString::fromStdString(text))) shared_ << each;
  }

  void changeNetwork() { world_.setOnline(!world_.isOnline()); }
  void pause() { driver_.wait(static_cast<double>(draw(90))); }

  // --- What has to become of the words ---

  void settle(const QString& word, Fate fate) {
    const auto found = words_.find(word.toStdString());
    // A copy may have it that stays beside the deleted note.
    const bool mayStay = fate == Fate::gone && shared_.contains(word);
    if (found != words_.end()) found->second = mayStay ? Fate::either : fate;
  }
  void settleTyped(Editor& editor, Fate fate) {
    for (const Typed& each : editor.typed) {
      if (words_[each.word] == Fate::typed) words_[each.word] = fate;
    }
    editor.typed.clear();
  }
  void forgetLatest(const Editor& editor) {
    for (const Typed& each : editor.typed) {
      if (now() - each.atMs < kMomentMs) words_[each.word] = Fate::either;
    }
  }

  std::vector<zelvar::NoteItem> notesInCloud() {
    std::vector<zelvar::NoteItem> notes;
    zelvar::NoteInfoListGetMsgReq request;
    request.set_page_size(100);
    world_.inCloud([&](service::CloudCaller& cloud) {
      const auto reply = cloud.ask<zelvar::NoteInfoListGetMsgRsp>(14030, request);
      std::ranges::copy_if(reply.notes(), std::back_inserter(notes),
                           [](const auto& note) { return !note.basic_info().deleted(); });
    });
    return notes;
  }

  app::testing::World world_;
  app::testing::Phone& phone_ = world_.addPhone(notePhone());
  const ui::Driver& driver_ = phone_.driver();
  ui::ViewController* list_ = nullptr;
  WebRecorder* newest_ = nullptr;
  /// The one on the screen is the last.
  std::vector<Editor> editors_;
  int made_ = 0;
  std::map<std::string, Fate> words_;
  /// Words of notes that the other device has written in.
  QSet<QString> shared_;
};

/// In parts, which can run side by side.
class EditorSimulation : public ::testing::TestWithParam<int> {};
constexpr int kParts = 4;

TEST_P(EditorSimulation, NoWordIsLostAndNoneComesBack) {
  base::testing::forSeeds(12, {GetParam(), kParts}, [](uint64_t seed) {
    Writer writer(seed);
    EXPECT_NO_THROW({
      writer.live();
      writer.check();
    });
    if (HasFailure()) ADD_FAILURE() << writer.trail;
  });
}

INSTANTIATE_TEST_SUITE_P(Seeds, EditorSimulation, ::testing::Range(0, kParts));

}  // namespace
