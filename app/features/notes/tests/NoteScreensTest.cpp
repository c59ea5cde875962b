#include <QDir>
#include <QRegularExpression>

#include "app/common/NotificationNames.h"
#include "app/common/ZVNotification.h"
#include "app/common/files/ZVFileUtils.h"
#include "app/features/notes/ZVNoteEditViewController.h"
#include "app/features/notes/testing/EditorPageModel.h"
#include "app/features/notes/tests/NotePhone.h"
#include "app/routes/Note.h"
#include "app/routes/Routes.h"
#include "app/shared/views/bars/ZVNavigationItem.h"
#include "app/testing/AppTest.h"
#include "base/Process.h"
#include "base/Wait.h"
#include "platform/desk/testing/WebRecorder.h"
#include "platform/events/Application.h"
#include "platform/foundation/files/Folders.h"
#include "platform/photos/ImagePicker.h"
#include "platform/photos/testing/CameraRoll.h"
#include "platform/ui/pages/Keys.h"
#include "platform/ui/pages/NavigationController.h"
#include "platform/ui/pages/TopPage.h"
#include "sdk/cloud/model/ZelvarNote.h"
#include "sdk/cloud/protocol/note.pb.h"
#include "service/account/CloudCaller.h"

namespace {

using Fault = service::AccessFault::Kind;
using desk::testing::WebRecorder;

constexpr QPointF kShare(30, 645), kStar(187, 645), kTrash(345, 645);

class NoteScreens : public app::testing::AppTest {
 protected:
  NoteScreens() : AppTest(notePhone()) { showList(); }

  void showList() {
    list = &phone.show<ui::ViewController>();
    phone.run([&] {
      list->setTitle("列表");
      WebRecorder::install(web);
    });
  }

  /// As a list has it: without its body.
  ZelvarNotePtr addNote(const std::string& html, const std::string& articleUrl = {}) {
    zelvar::NoteAddMsgReq request;
    request.set_title(title);
    request.set_note_type(articleUrl.empty() ? zelvar::NOTE_TYPE_2 : zelvar::NOTE_TYPE_ARTICLE);
    if (articleUrl.empty()) request.mutable_html_text()->set_html_content(html);
    if (!articleUrl.empty()) request.mutable_article()->set_raw_url(articleUrl);
    const auto note = std::make_shared<ZelvarNote>();
    world.inCloud([&](service::CloudCaller& cloud) {
      note->setFid(cloud.ask<zelvar::NoteAddMsgRsp>(14001, request).note_id().c_str());
    });
    note->setName(title.c_str());
    note->setNoteType(request.note_type());
    return note;
  }

  /// On another device.
  void writeElsewhere(const ZelvarNotePtr& note, const char* html, const char* newTitle = nullptr) {
    zelvar::NoteModifyMsgReq theirs;
    theirs.set_note_id(note->fid().toStdString());
    theirs.set_title(newTitle ? newTitle : title);
    theirs.mutable_html_text()->set_html_content(html);
    world.inCloud(
        [&](service::CloudCaller& cloud) { cloud.ask<zelvar::NoteModifyMsgRsp>(14003, theirs); });
  }

  /// Over whatever is shown.
  void open(const ZelvarNotePtr& note) {
    phone.run([&] {
      auto* const above = ui::presentedOver(*list->navigationController()->topPage());
      routes::open(above ? ui::innermostPage(*above) : *list,
                   route::Note{note ? copyOf(*note) : nullptr});
    });
    startPage();
  }
  void startPage() {
    driver.settle();
    page = {};
    web->isGone = false;
    web->answer = [this](const QString& script) { return page.evaluate(script); };
    say("callback-new-field:id=zvrichTextField");
    say("callback-dom-loaded:");
    driver.wait(1);
  }
  /// As a link does, over the editor that shows the note already.
  void openAbove(const ZelvarNotePtr& note) {
    below = web;
    belowPage = page;
    below->answer = [this](const QString& script) { return belowPage.evaluate(script); };
    open(note);
  }
  /// The lower editor has " mine" behind the note's "one", and has not saved it.
  void openAboveAnEdit() {
    const ZelvarNotePtr note = addNote("one");
    open(note);
    tap("编辑");
    type(" mine");
    driver.wait(2);
    openAbove(note);
  }
  /// The upper editor has closed.
  void returnBelow() {
    driver.wait(2);
    web = below;
    page = belowPage;
    web->answer = [this](const QString& script) { return page.evaluate(script); };
  }
  /// With all that it holds.
  void losePage() {
    web->isGone = true;
    phone.run([&] {
      web->events.failed({platform::kHttpErrorDomain, platform::httpConnectionLost, {}, {}});
    });
  }
  qsizetype pageLoads() { return web->calls.filter("html <!DOCTYPE").size(); }
  void closeByLink() {
    phone.run([&] {
      if (auto* const above = ui::presentedOver(*list)) above->presenting()->dismiss(false);
      list->navigationController()->popToRoot(false);
    });
  }
  /// Closes the window. Nothing can come with the next start.
  void end() {
    const auto& app = platform::Application::shared;
    phone.run([&] { app()->terminate(); });
    while (phone.get([&] { return app()->isEndDelayed(); })) driver.wait(0.01);
    phone.kill();
  }
  void say(const QString& url) {
    phone.run([&] { web->events.said("editor", url); });
  }
  void type(const QString& html) {
    page.html += html;
    say("callback-input:id=zvrichTextField");
    driver.wait(0.5);
  }
  void tap(const auto& target) {
    driver.tap(target);
    driver.wait(0.6);
  }
  void addPhotoToLibrary() {
    phone.run([] {
      platform::photos::testing::writePhoto(platform::photosFolder() + "/1.jpg", 1);
      const auto& library = platform::photos::PhotoLibrary::shared();
      library->setAuthorization(platform::photos::Authorization::authorized);
      library->rescan();
    });
    driver.wait(2);
  }
  void openAlbum() {
    tap(ui::picture("note_image_normal"));
    tap(ui::picture("note_image_choose"));
  }
  void addPicture() {
    openAlbum();
    tap(QPointF(40, 110));
    tap("完成");
  }

  /// Of the notes that are not deleted, after the queue has had its time.
  std::vector<zelvar::NoteItem> cloudNotes() {
    driver.wait(10);
    std::vector<zelvar::NoteItem> notes;
    zelvar::NoteInfoListGetMsgReq request;
    request.set_page_size(100);
    world.inCloud([&](service::CloudCaller& cloud) {
      const auto reply = cloud.ask<zelvar::NoteInfoListGetMsgRsp>(14030, request);
      std::ranges::copy_if(reply.notes(), std::back_inserter(notes),
                           [](const auto& note) { return !note.basic_info().deleted(); });
    });
    return notes;
  }
  void deleteAll() {
    zelvar::NoteDeleteMsgReq request;
    for (const zelvar::NoteItem& note : cloudNotes()) {
      request.add_note_ids(note.basic_info().note_id());
    }
    world.inCloud(
        [&](service::CloudCaller& cloud) { cloud.ask<zelvar::NoteDeleteMsgRsp>(14002, request); });
  }
  /// "title: body" of each, with every stored picture as <picture>.
  std::string inCloud() {
    QStringList texts;
    for (const zelvar::NoteItem& note : cloudNotes()) {
      texts << (note.basic_info().title() + ": " + note.html_text().html_content()).c_str();
    }
    const QRegularExpression picture("<img src=\"http[^\"]*/note_pic/[^\"]*\">");
    return texts.join(" | ").replace(picture, "<picture>").toStdString();
  }
  QStringList pictureFiles() {
    const QString path = phone.get([] { return ZVFileUtils::noteImageCachePathWithName("x"); });
    return QFileInfo(path).dir().entryList(QDir::Files);
  }
  void fail(const char* command, Fault kind = Fault::businessCode, int64_t value = 77) {
    world.home.faults().add({kind, value, 1, command});
  }

  /// Of the notes that are added.
  std::string title = "title";
  ui::ViewController* list = nullptr;
  WebRecorder* web = nullptr;
  app::testing::EditorPageModel page;
  WebRecorder* below = nullptr;
  app::testing::EditorPageModel belowPage;
};

TEST_F(NoteScreens, ANewNoteKeepsItsPicturesThroughLaterSaves) {
  addPhotoToLibrary();
  open(nullptr);
  EXPECT_FALSE(driver.sees("保存"));
  phone.screenshot("note-new");
  driver.tap(ui::picture("note_font_normal"));
  phone.screenshot("note-menu");
  driver.tap(ui::picture("note_font_normal"));
  type("Plan today");
  EXPECT_TRUE(driver.sees("Plan today"));
  addPicture();
  tap("保存");
  EXPECT_EQ(inCloud(), "Plan today: Plan today<picture>");
  EXPECT_TRUE(driver.sees(ui::picture("navbar_ic_back")));

  for (const char* more : {" two", " three"}) {
    tap("编辑");
    type(more);
    addPicture();
    tap("保存");
    driver.wait(10);
  }
  EXPECT_EQ(inCloud(), "Plan today: Plan today<picture> two<picture> three<picture>");
  EXPECT_TRUE(pictureFiles().isEmpty());
  tap("编辑");
  tap("取消");  // the swapped sources are no change
  EXPECT_TRUE(driver.sees("列表"));
}

TEST_F(NoteScreens, TheSixthPictureIsRefused) {
  addPhotoToLibrary();
  open(nullptr);
  type(QString("<img src=\"http://h/1\">").repeated(4));
  addPicture();
  openAlbum();
  EXPECT_TRUE(driver.sees("暂时只支持在每篇笔记中插入5张照片"));
  EXPECT_EQ(pictureFiles().size(), 1);
  driver.wait(3);
  tap("取消");
  tap("否");
  EXPECT_EQ(inCloud(), "");
  EXPECT_TRUE(pictureFiles().isEmpty());
}

TEST_F(NoteScreens, WhatIsTypedWhileANewNoteIsOnItsWayStaysAndMakesNoSecondNote) {
  open(nullptr);
  type("one");
  fail("14001", Fault::late, 5000);
  tap("保存");
  tap("编辑");
  type(" two");
  EXPECT_EQ(inCloud(), "one: one");
  EXPECT_EQ(page.html, "one two");
  tap("取消");
  phone.screenshot("note-question");
  tap("是");
  EXPECT_EQ(inCloud(), "one two: one two");
}

TEST_F(NoteScreens, AFailedSaveCanBeTriedAgain) {
  open(nullptr);
  type("text");
  fail("14001");
  tap("保存");
  driver.waitFor("操作失败!");
  EXPECT_EQ(inCloud(), "");
  tap("编辑");
  tap("保存");
  EXPECT_EQ(inCloud(), "text: text");
}

TEST_F(NoteScreens, AFailedCorrectionOfANoteThatHasJustArrivedCanBeTriedAgain) {
  open(nullptr);
  type("one");
  fail("14001", Fault::late, 3000);
  fail("14001");
  tap("保存");
  tap("编辑");
  type(" two");
  tap("保存");
  driver.waitFor("操作失败!");
  EXPECT_EQ(inCloud(), "one: one");
  tap("编辑");
  tap("保存");
  EXPECT_EQ(inCloud(), "one: one two");
}

/// The phone has tried again by itself.
TEST_F(NoteScreens, ANoteThatArrivedAtTheSecondAttemptFollowsOtherDevices) {
  open(nullptr);
  type("one");
  fail("14001", Fault::never);
  tap("保存");
  driver.wait(200);
  const auto note = std::make_shared<ZelvarNote>();
  note->setFid(cloudNotes().at(0).basic_info().note_id().c_str());
  writeElsewhere(note, "theirs");
  driver.wait(30);
  EXPECT_EQ(page.html, "theirs");
}

TEST_F(NoteScreens, ATextSurvivesTheProcessOfItsPage) {
  open(nullptr);
  type("Plan today");
  driver.wait(2);
  losePage();
  startPage();
  EXPECT_EQ(page.html, "Plan today");
  type(" two");
  driver.wait(3600);
  losePage();
  startPage();
  EXPECT_EQ(pageLoads(), 3);
  EXPECT_EQ(page.html, "Plan today two");
  losePage();
  driver.wait(10);
  EXPECT_EQ(pageLoads(), 3) << "a text that ends each page would keep the phone busy";
  driver.wait(20);
  EXPECT_EQ(pageLoads(), 4);
  startPage();
  type(" three");
  tap("保存");
  EXPECT_EQ(inCloud(), "Plan today two three: Plan today two three");
}

TEST_F(NoteScreens, WithoutAPageItsLastAnswerIsSaved) {
  const ZelvarNotePtr note = addNote("body");
  const struct {
    const char* typed;
    std::vector<const char*> buttons;
    const char* saved;
  } kCases[] = {{"", {"取消"}, "body"},
                {" two", {"取消", "是"}, "body two"},
                {" three", {"保存"}, "body two three"}};
  for (const auto& [typed, buttons, saved] : kCases) {
    open(note);
    tap("编辑");
    if (*typed) type(typed);
    driver.wait(2);
    losePage();
    for (const char* button : buttons) tap(button);
    if (!driver.sees("列表")) tap(ui::picture("navbar_ic_back"));
    EXPECT_TRUE(driver.sees("列表"));
    EXPECT_EQ(inCloud(), std::string("title: ") + saved);
  }
}

/// It may hold text that nobody has read yet.
TEST_F(NoteScreens, AnEditIsNotGivenUpUnaskedWhileItsPageHangs) {
  open(addNote("body"));
  tap("编辑");
  web->isGone = true;
  type(" two");
  tap("取消");
  driver.wait(16);
  EXPECT_TRUE(driver.sees("是否保存该笔记"));
  tap("是");
  EXPECT_TRUE(driver.sees("无法读取笔记内容，尚未保存"));
  web->isGone = false;
  tap("保存");
  EXPECT_EQ(inCloud(), "title: body two");
}

TEST_F(NoteScreens, ANoteAppearsThoughItsPageWasLostWhileItsBodyEntered) {
  const ZelvarNotePtr note = addNote("body");
  phone.run([&] { routes::open(*list, route::Note{copyOf(*note)}); });
  driver.wait(2);
  web->isGone = true;
  say("callback-new-field:id=zvrichTextField");
  say("callback-dom-loaded:");
  losePage();
  startPage();
  driver.wait(20);  // the lost page's answer counts as failed by then
  EXPECT_EQ(page.html, "body");
  EXPECT_TRUE(driver.isEnabled("编辑"));
  EXPECT_FALSE(driver.sees("获取笔记内容失败"));
}

/// A link may open the note that is on the screen once more. Typed text is lost in neither editor,
/// and none is there twice.
TEST_F(NoteScreens, TwoEditorsOfANoteOverwriteNothingOfEachOther) {
  struct Case {
    const char* before;     // typed in the lower editor, for the upper one to begin with
    const char* meanwhile;  // a key that was still on its way to the lower one
    const char* shown;
    const char* inCloud;
  };
  for (const Case& each :
       {Case{"", "", "one two", "title: one two three"},
        {" mine", "", "one mine two", "title: one mine two three"},
        {" mine", " late", "one mine late", "title: one mine two | title: one mine late three"}}) {
    const ZelvarNotePtr note = addNote("one");
    open(note);
    if (*each.before) {
      tap("编辑");
      type(each.before);
      driver.wait(2);
    }
    openAbove(note);
    belowPage.html += each.meanwhile;
    tap("编辑");
    type(" two");
    tap("保存");
    tap(ui::picture("navbar_ic_back"));
    returnBelow();
    EXPECT_EQ(page.html, each.shown);
    if (!*each.meanwhile) tap("编辑");
    type(" three");
    tap("保存");
    EXPECT_EQ(inCloud(), each.inCloud);
    tap(ui::picture("navbar_ic_back"));
    deleteAll();
  }
}

/// The user may follow a link instead.
TEST_F(NoteScreens, ASecondEditorDoesNotWaitForAPictureThatIsBeingChosen) {
  addPhotoToLibrary();
  const ZelvarNotePtr note = addNote("one");
  open(note);
  tap("编辑");
  type(" mine");
  openAlbum();
  openAbove(note);
  EXPECT_EQ(page.html, "one mine");
}

/// The text that the screen showed goes with its note. Only this editor has what was typed besides.
TEST_F(NoteScreens, ANoteThatIsDeletedInAnotherEditorLeavesOnlyTextThatNobodyGaveUp) {
  for (const auto& [meanwhile, left] : {std::pair("", ""), {" late", "title: one mine late"}}) {
    openAboveAnEdit();
    belowPage.html += meanwhile;
    tap(kTrash);
    tap("删除笔记");
    driver.wait(2);
    EXPECT_EQ(driver.sees("列表"), !*meanwhile) << "no editor is left of a note that is gone";
    if (*meanwhile) returnBelow();
    closeByLink();
    EXPECT_EQ(inCloud(), left);
  }
}

TEST_F(NoteScreens, WhatIsUndoneInAnotherEditorTakesNoTextFromTheOneBelow) {
  openAboveAnEdit();
  tap("编辑");
  const QString before = page.html;
  type(" slip");
  driver.wait(2);
  page.html = before;
  type("");
  driver.wait(3);
  closeByLink();
  EXPECT_EQ(inCloud(), "title: one mine");
}

TEST_F(NoteScreens, AnEditorShowsWhatALinkHasSavedByClosingTheOneAboveIt) {
  const ZelvarNotePtr note = addNote("one");
  open(note);
  openAbove(note);
  tap("编辑");
  type(" two");
  driver.wait(2);
  phone.run([&] { list->navigationController()->pop(false); });
  returnBelow();
  EXPECT_EQ(page.html, "one two");
}

TEST_F(NoteScreens, AnEditorShowsASaveFromAboveAlsoWhenTheirNoteHasJustArrived) {
  world.setOnline(false);
  open(nullptr);
  type("one");
  tap("保存");
  const auto unsent =
      phone.get([] { return ZVNoteTaskManager::sharedInstance()->unsentNewNotes(); });
  ASSERT_EQ(unsent.size(), 1);
  showList();
  open(unsent[0]);
  openAbove(unsent[0]);
  world.setOnline(true);
  EXPECT_EQ(inCloud(), "one: one");
  tap("编辑");
  type(" two");
  tap("保存");
  tap(ui::picture("navbar_ic_back"));
  returnBelow();
  EXPECT_EQ(page.html, "one two");
}

TEST_F(NoteScreens, AnEditThatIsGivenUpKeepsThePictureThatTheEditorAboveHasSaved) {
  addPhotoToLibrary();
  const ZelvarNotePtr note = addNote("one");
  open(note);
  world.setOnline(false);
  tap("编辑");
  addPicture();
  driver.wait(2);
  openAbove(note);
  belowPage.html += " late";  // else the lower editor would go on with the saved text
  tap("编辑");
  type(" two");
  tap("保存");
  tap(ui::picture("navbar_ic_back"));
  returnBelow();
  tap("取消");
  tap("否");
  world.setOnline(true);
  EXPECT_EQ(inCloud(), "title: one<picture> two");
}

TEST_F(NoteScreens, ASaveWaitsForThePicturesThatWerePastedRightBefore) {
  open(nullptr);
  type("text");
  page.placeholders = {"1", "2", "3", "4"};
  tap("保存");
  EXPECT_TRUE(driver.sees("保存"));
  for (const Qt::GlobalColor colour : {Qt::red, Qt::green, Qt::blue}) {
    web->clipboard = ui::pngFile(ui::Image::ofColor(colour, {8, 8}));
    say("callback-image-pasted:id=" + page.placeholders[0] + "~count=1");
    driver.wait(0.5);
  }
  web->clipboard = "no picture";
  say("callback-image-pasted:id=4~count=4");
  EXPECT_EQ(inCloud(), "text: text<picture><picture><picture>");
}

TEST_F(NoteScreens, APictureThatWasPastedRightBeforeTheEndIsKept) {
  open(nullptr);
  type("text");
  page.placeholders = {"1"};
  web->clipboard = ui::pngFile(ui::Image::ofColor(Qt::red, {8, 8}));
  const bool isEndDelayed = phone.get([&] {
    web->events.said("editor", "callback-image-pasted:id=1~count=1");
    return platform::Application::shared()->isEndDelayed();
  });
  EXPECT_TRUE(isEndDelayed);
  phone.run([] { platform::Application::shared()->terminate(); });
  driver.wait(0.1);
  phone.restart();
  showList();
  EXPECT_EQ(inCloud(), "text: text<picture>");
}

TEST_F(NoteScreens, WhatIsTypedRightBeforeAPictureIsChosenOutlivesAKill) {
  addPhotoToLibrary();
  open(addNote("text"));
  tap("编辑");
  tap(ui::picture("note_image_normal"));
  page.html += " and more";
  say("callback-input:id=zvrichTextField");
  tap(ui::picture("note_image_choose"));
  driver.wait(2);
  phone.restart();
  EXPECT_EQ(inCloud(), "title: text and more");
}

TEST_F(NoteScreens, APictureIsWhiteWhereItIsClear) {
  addPhotoToLibrary();
  phone.run([] {
    QImage clear(8, 8, QImage::Format_ARGB32);
    clear.fill(Qt::transparent);
    ASSERT_TRUE(clear.save(platform::photosFolder() + "/2.png"));
    ASSERT_TRUE(QFile::remove(platform::photosFolder() + "/1.jpg"));
    platform::photos::PhotoLibrary::shared()->rescan();
  });
  driver.wait(2);
  open(nullptr);
  addPicture();
  ASSERT_EQ(pictureFiles().size(), 1);
  const QString path = phone.get([] { return ZVFileUtils::noteImageCachePathWithName("x"); });
  const QImage stored(QFileInfo(path).dir().filePath(pictureFiles()[0]), "JPEG");
  EXPECT_GT(qGray(stored.pixel(4, 4)), 250);
  closeByLink();
  driver.wait(1);
}

TEST_F(NoteScreens, KeysTypedBeforeThePageHasLoadedReachItsBody) {
  phone.run([&] { routes::open(*list, route::Note{}); });
  driver.wait(0.1);  // it still slides in
  phone.run([] {
    QKeyEvent key(QEvent::KeyPress, Qt::Key_A, Qt::NoModifier, "a");
    ASSERT_TRUE(ui::KeyTarget::current());
    ui::KeyTarget::current()->keyEvent(key);
    QInputMethodEvent proposal;
    proposal.setCommitString("你好");
    EXPECT_TRUE(ui::KeyTarget::current()->inputMethodQuery(Qt::ImEnabled).toBool());
    ui::KeyTarget::current()->inputMethodEvent(proposal);
  });
  EXPECT_FALSE(web->calls.contains("key a"));
  driver.settle();
  tap("取消");
  ASSERT_TRUE(driver.sees("是否保存该笔记"));
  tap("是");
  EXPECT_TRUE(driver.sees("无法读取笔记内容，尚未保存"));
  startPage();
  const qsizetype focus = web->calls.indexOf(QRegularExpression(".*focus\\(\\);"));
  EXPECT_GE(focus, 0);
  EXPECT_GT(web->calls.indexOf("key a"), focus);
  EXPECT_GT(web->calls.indexOf("commit 你好"), web->calls.indexOf("key a"));
}

TEST_F(NoteScreens, NothingIsSavedOverABodyThatIsNotInThePage) {
  const ZelvarNotePtr note = addNote("body");
  fail("14005");
  open(note);
  EXPECT_TRUE(driver.sees("获取笔记内容失败"));
  EXPECT_FALSE(driver.isEnabled("编辑"));
  driver.wait(3);
  tap("title");
  driver.tap(QPointF(100, 300));
  EXPECT_FALSE(driver.sees("保存"));

  phone.run(
      [&] { list->navigationController()->push(std::make_shared<ui::ViewController>(), false); });
  phone.run([&] { list->navigationController()->pop(false); });
  driver.wait(1);
  EXPECT_EQ(page.html, "body");
  phone.screenshot("note-reading");

  tap("title");
  driver.type("很长的标题很长的标题很长的标题很长的标题");
  phone.run([] { ui::TextInput::current()->editor().select({0, 0}); });
  driver.type("My ");  // there is room for one more letter
  page.answers = false;
  tap("保存");
  EXPECT_TRUE(driver.sees("无法读取笔记内容，尚未保存"));
  EXPECT_EQ(inCloud(), "title: body");
  page.answers = true;
  tap("保存");
  EXPECT_EQ(inCloud(), "Mtitle很长的标题很长的标题很长: body");
}

TEST_F(NoteScreens, ANoteThatStillArrivesDoesNotLookEmpty) {
  const auto showsSpinner = [&] {  // in a window of its own
    return phone.get([] { return ui::Screen::main().windows().size() > 1; });
  };
  const ZelvarNotePtr note = addNote("body");
  fail("14005", Fault::late, 5'000);
  open(note);
  driver.wait(2);
  EXPECT_EQ(page.html, "");
  EXPECT_TRUE(showsSpinner());
  driver.wait(6);
  EXPECT_EQ(page.html, "body");
  EXPECT_FALSE(showsSpinner());
}

TEST_F(NoteScreens, ANoteThatWasOpenedWithoutNetworkArrivesOnceThereIsOne) {
  const ZelvarNotePtr note = addNote("body");
  world.setOnline(false);
  open(note);
  driver.waitFor("获取笔记内容失败", 60);
  world.setOnline(true);
  driver.wait(5);
  EXPECT_EQ(page.html, "body");
  EXPECT_TRUE(driver.isEnabled("编辑"));

  world.setOnline(false);
  driver.wait(5);
  web->calls.clear();
  world.setOnline(true);
  driver.wait(5);
  EXPECT_TRUE(web->calls.contains("script ZVEditor.refreshImages()")) << "so do its pictures";
}

TEST_F(NoteScreens, EditsWithoutNetworkBuildOnOneAnotherAndOutliveAKill) {
  addPhotoToLibrary();
  const ZelvarNotePtr note = addNote("one");
  open(note);
  world.setOnline(false);
  tap("编辑");
  type(" two");
  addPicture();
  tap("保存");
  phone.restart();
  showList();
  open(note);
  tap("编辑");
  type(" three");
  tap("保存");
  phone.kill();
  EXPECT_EQ(inCloud(), "title: one");
  world.setOnline(true);
  phone.start();
  EXPECT_EQ(inCloud(), "title: one two<picture> three");
}

TEST_F(NoteScreens, ANewNoteThatWaitsForTheNetworkCanBeOpenedAndGoesOn) {
  world.setOnline(false);
  open(nullptr);
  type("one");
  tap("保存");
  phone.restart();
  showList();
  const auto unsent =
      phone.get([] { return ZVNoteTaskManager::sharedInstance()->unsentNewNotes(); });
  ASSERT_EQ(unsent.size(), 1);
  open(unsent[0]);
  EXPECT_EQ(page.html, "one");
  tap("编辑");
  type(" two");
  tap("保存");
  world.setOnline(true);
  EXPECT_EQ(inCloud(), "one: one two");
  driver.tap(kStar);
  EXPECT_EQ(cloudNotes().at(0).basic_info().star(), 1);
  tap("编辑");
  type(" three");
  tap("保存");
  EXPECT_EQ(inCloud(), "one: one two three");
}

TEST_F(NoteScreens, ANewNoteThatWaitsForTheNetworkCanBeCorrectedAtOnce) {
  for (const bool isKilled : {true, false}) {
    world.setOnline(false);
    open(nullptr);
    type("one");
    for (const char* more : {" two", " three"}) {
      tap("保存");
      tap("编辑");
      type(more);
    }
    driver.wait(2);
    if (isKilled) phone.restart();
    world.setOnline(true);
    driver.wait(10);
    if (!isKilled) tap("保存");
    EXPECT_EQ(inCloud(), "one two three: one two three");
    deleteAll();
    showList();
  }
}

/// A list that loads slowly still shows it as unsent.
TEST_F(NoteScreens, ANewNoteThatHasArrivedMeanwhileCanBeOpenedFromAnOldList) {
  world.setOnline(false);
  open(nullptr);
  type("one");
  tap("保存");
  const auto unsent =
      phone.get([] { return ZVNoteTaskManager::sharedInstance()->unsentNewNotes(); });
  ASSERT_EQ(unsent.size(), 1);
  showList();
  world.setOnline(true);
  EXPECT_EQ(inCloud(), "one: one");
  open(unsent[0]);
  EXPECT_EQ(page.html, "one");
  tap("编辑");
  type(" two");
  tap("保存");
  EXPECT_EQ(inCloud(), "one: one two");
}

/// The window may be closed at any moment.
TEST_F(NoteScreens, WhatIsBeingTypedOutlivesAKill) {
  const ZelvarNotePtr old = addNote("old");
  for (const ZelvarNotePtr& note : {ZelvarNotePtr(), old}) {
    open(note);
    if (note) tap("编辑");
    type(" text");
    driver.wait(2);
    phone.restart();
    showList();
  }
  EXPECT_EQ(inCloud(), "text:  text | title: old text");

  open(old);
  tap("编辑");
  type(" given up");
  driver.wait(2);
  tap("取消");
  tap("否");
  phone.restart();
  EXPECT_EQ(inCloud(), "text:  text | title: old text");

  showList();
  open(nullptr);
  tap("标题");
  driver.type("only a title");
  driver.wait(2);
  phone.restart();
  EXPECT_EQ(inCloud(), "text:  text | title: old text | only a title: ");
}

TEST_F(NoteScreens, ADeletionThatWasUndoneRightBeforeTheSaveDoesNotComeBack) {
  open(addNote("a whole story"));
  tap("编辑");
  const QString story = std::exchange(page.html, "a");
  type(" slip");
  driver.wait(2);
  page.html = story;
  say("callback-input:id=zvrichTextField");
  tap("保存");
  driver.wait(2);
  closeByLink();
  EXPECT_EQ(inCloud(), "title: a whole story");
}

TEST_F(NoteScreens, ARemarkThatIsBeingTypedOutlivesAKillUnlessItWasGivenUp) {
  const ZelvarNotePtr note = addNote({}, "http://example.org/story");
  for (const bool isGivenUp : {true, false}) {
    open(note);
    tap("备注");
    driver.type("remark");
    driver.wait(2);
    if (isGivenUp) tap("取消");
    if (isGivenUp) tap("否");
    phone.restart();
    EXPECT_EQ(cloudNotes().at(0).article().comment().html_content(), isGivenUp ? "" : "remark");
    showList();
  }
}

TEST_F(NoteScreens, TheLastWordBeforeTheEndIsSaved) {
  open(nullptr);
  type("last");
  driver.wait(2);
  page.html += " word";  // the page has not told of it yet
  end();
  EXPECT_EQ(inCloud(), "last word: last word");

  phone.restart();
  showList();
  open(addNote({}, "http://example.org/story"));
  tap("备注");
  driver.type("remark");
  end();
  EXPECT_EQ(cloudNotes().back().article().comment().html_content(), "remark");
}

TEST_F(NoteScreens, TheEndSavesBesideWhatOthersHaveWrittenButNoEmptiedNote) {
  const ZelvarNotePtr note = addNote("one");
  for (const bool isEmptied : {false, true}) {
    open(note);
    tap("编辑");
    page.html = isEmptied ? QString() : page.html + "<div>mine</div>";
    writeElsewhere(note, "one, two");
    fail("14030", Fault::late, 500);
    end();
    EXPECT_EQ(inCloud(), isEmptied ? "title: one, two" : "title: one, two<div>mine</div>");
    phone.restart();
    showList();
  }
}

/// With the key, others give up a word that they compose.
TEST_F(NoteScreens, WhoeverPressesEscapeOnceMoreWritesOn) {
  const auto escapeTwice = [&](const char* question) {
    phone.run([] { ui::goBack(); });
    driver.wait(1);
    EXPECT_TRUE(driver.sees(question));
    phone.run([] { ui::goBack(); });
  };
  open(nullptr);
  type("text");
  escapeTwice("是否保存该笔记");
  EXPECT_TRUE(phone.get([] { return ui::KeyTarget::current() != nullptr; }));
  tap("text");
  driver.type(" one");
  escapeTwice("是否保存该笔记");
  driver.type(" two");
  tap("保存");
  EXPECT_EQ(inCloud(), "text one two: text");

  closeByLink();
  open(addNote({}, "http://example.org/story"));
  tap("备注");
  driver.type("remark");
  escapeTwice("是否保存该备注");
  driver.type(" too");
  tap("完成");
  EXPECT_EQ(cloudNotes().back().article().comment().html_content(), "remark too");
}

/// The page answers late whether there is anything to save.
TEST_F(NoteScreens, TwoQuickEscapesAskOnce) {
  open(nullptr);
  type("text");
  phone.run([] {
    ui::goBack();
    ui::goBack();
  });
  driver.wait(1);
  tap("否");
  EXPECT_TRUE(driver.sees("列表"));
  EXPECT_FALSE(driver.sees("是否保存该笔记"));
}

TEST_F(NoteScreens, TheBodyHasTheKeyboardAgainAfterTheScreenLock) {
  open(nullptr);
  type("text");
  phone.run([] {
    ui::Screen::main().endEditing();
    EXPECT_FALSE(ui::KeyTarget::current());
    ZVNotification::postNotificationName(kZVOverlayWindowWillHidden, nullptr);
  });
  driver.settle();
  EXPECT_TRUE(phone.get([] { return ui::KeyTarget::current() != nullptr; }));
}

TEST_F(NoteScreens, ADragFromTheEdgeDoesNotLeaveAnEditAndALinkThatDoesSavesIt) {
  const ZelvarNotePtr old = addNote("old");
  for (const double seconds : {0, 2}) {
    for (const ZelvarNotePtr& note : {ZelvarNotePtr(), old}) {
      open(note);
      if (note) tap("编辑");
      type(" text");
      driver.wait(seconds);
      driver.drag({2, 300}, {300, 300});
      driver.settle();
      EXPECT_TRUE(driver.sees("取消"));
      closeByLink();
    }
  }
  EXPECT_EQ(inCloud(), "text:  text | text:  text | title: old text text");
}

TEST_F(NoteScreens, ACachedBodyServesOnlyWhileTheCurrentOneIsNotToBeHad) {
  const ZelvarNotePtr note = addNote("changed elsewhere");
  note->setHtmlText(std::make_shared<ZelvarHtml>());
  note->htmlText()->setNoteHtmlContent("cached");
  open(note);
  EXPECT_EQ(page.html, "changed elsewhere");
  tap(ui::picture("navbar_ic_back"));

  for (const char* command : {"14005", "14030"}) {
    world.home.faults().add({Fault::late, 8000, 9, command});
  }
  open(note);
  driver.wait(3);
  tap("编辑");
  type(" and typed");
  driver.wait(20);
  EXPECT_EQ(page.html, "cached and typed");
}

TEST_F(NoteScreens, WithoutNetworkAnEditStartsFromTheLastSaveNotFromTheListsOlderBody) {
  const ZelvarNotePtr listed = addNote("one");
  listed->setHtmlText(std::make_shared<ZelvarHtml>());
  listed->htmlText()->setNoteHtmlContent("one");
  open(listed);
  tap("编辑");
  type(" two");
  tap("保存");
  EXPECT_EQ(inCloud(), "title: one two");

  world.setOnline(false);
  phone.restart();
  showList();
  open(listed);
  tap("编辑");
  type(" three");
  tap("保存");
  world.setOnline(true);
  EXPECT_EQ(inCloud(), "title: one two three");
}

/// To show it anew would lead whoever reads it back to its top.
TEST_F(NoteScreens, AnOpenNoteIsNotLoadedAgainWhenItsOwnTextArrives) {
  const ZelvarNotePtr listed = addNote("one");
  open(listed);
  world.setOnline(false);
  tap("编辑");
  type(" two");
  tap("保存");
  tap(ui::picture("navbar_ic_back"));
  open(listed);
  ASSERT_EQ(page.html, "one two");
  const auto loads = [&] { return web->calls.filter("setHTML").size(); };
  const auto before = loads();
  world.setOnline(true);
  driver.wait(90);
  EXPECT_EQ(inCloud(), "title: one two");
  EXPECT_EQ(loads(), before);
}

TEST_F(NoteScreens, TheEditorGoesOnWithTheNewNoteWhenItsOwnWasDeletedElsewhere) {
  const ZelvarNotePtr listed = addNote("one");
  listed->setHtmlText(std::make_shared<ZelvarHtml>());
  listed->htmlText()->setNoteHtmlContent("one");
  open(listed);
  zelvar::NoteDeleteMsgReq request;
  request.add_note_ids(listed->fid().toStdString());
  world.inCloud(
      [&](service::CloudCaller& cloud) { cloud.ask<zelvar::NoteDeleteMsgRsp>(14002, request); });
  tap("编辑");
  type(" two");
  tap("保存");
  ASSERT_EQ(inCloud(), "title: one two");
  driver.tap(kStar);
  EXPECT_EQ(cloudNotes().at(0).basic_info().star(), 1);

  tap(ui::picture("navbar_ic_back"));
  open(listed);  // a save of its old body would replace the new note's
  EXPECT_EQ(page.html, "one two");
}

TEST_F(NoteScreens, ThePlaceholderGoesWhenNoPictureComes) {
  addPhotoToLibrary();
  open(nullptr);
  type("text");
  openAlbum();
  tap("取消");
  EXPECT_TRUE(web->calls.filter("ZVEDitor_placeholderID").isEmpty());

  const QString path = phone.get([] { return ZVFileUtils::noteImageCachePathWithName("x"); });
  QFile blocker(QFileInfo(path).path());
  ASSERT_TRUE(QDir().rmdir(blocker.fileName()) && blocker.open(QIODevice::WriteOnly));
  addPicture();
  driver.waitFor("添加照片失败");
  EXPECT_TRUE(web->calls.filter("ZVEDitor_placeholderID").last().contains("removeImageByID"));
  tap("保存");
  EXPECT_EQ(inCloud(), "text: text");
}

TEST_F(NoteScreens, ALinksPresetIsCleanedAndCanBeSavedAtOnce) {
  const QString secret = phone.get([] { return ZVFileUtils::noteImageCachePathWithName("other"); });
  platform::photos::testing::writePhoto(secret, 1);
  phone.run([&] {
    const QString preset = "text<script>hit()</script><img src=\"" + secret + "\">";
    list->navigationController()->push(
        ZVNoteEditViewController::viewControllerWithUserInfos({{"preset", preset}}), false);
  });
  startPage();
  tap("保存");
  EXPECT_EQ(inCloud(), "text: text");
  EXPECT_TRUE(QFile::exists(secret));
}

TEST_F(NoteScreens, ATypedTitleIsNeitherReplacedNorDroppedUnasked) {
  open(nullptr);
  tap("标题");
  driver.type("mine");
  tap("取消");
  tap("是");
  open(nullptr);
  page.html = "body";
  say("callback-input:id=zvrichTextField");
  driver.tap("标题");  // before the suggestion has come
  driver.type("also mine");
  driver.wait(1);
  tap("保存");
  EXPECT_EQ(inCloud(), "mine:  | also mine: body");
}

TEST_F(NoteScreens, ATitleThatWasCutGivesWayToWhatIsTyped) {
  open(nullptr);
  type("plums, sugar and flour for the cake on Sunday");
  tap("plums, sugar and flour for t…");
  driver.type("Plum cake");
  driver.wait(1);
  tap("保存");
  EXPECT_EQ(inCloud(), "Plum cake: plums, sugar and flour for the cake on Sunday");
}

TEST_F(NoteScreens, ALongTitleFromElsewhereOutlivesAnEditOfTheRest) {
  title = "a title that is longer than its field";
  open(addNote("one"));
  tap("编辑");
  type(" two");
  tap("保存");
  EXPECT_EQ(inCloud(), title + ": one two");
  tap(ui::picture("navbar_ic_back"));

  open(addNote({}, "http://example.org/story"));
  tap("备注");
  driver.type("remark");
  tap("完成");
  tap(ui::picture("navbar_ic_back"));
  for (const zelvar::NoteItem& note : cloudNotes()) EXPECT_EQ(note.basic_info().title(), title);
}

TEST_F(NoteScreens, StarsAndDeletes) {
  const ZelvarNotePtr note = addNote("body");
  open(note);
  driver.tap(kStar);
  EXPECT_EQ(cloudNotes().at(0).basic_info().star(), 1);

  zelvar::NoteDeleteMsgRsp refusal;
  refusal.add_results()->set_note_id(note->fid().toStdString());
  refusal.mutable_results(0)->set_ret_code(5);
  world.home.faults().add(
      {.kind = Fault::replaced, .command = "14002", .body = zelvar::packResponse(14002, refusal)});
  driver.tap(kTrash);
  driver.settle();
  EXPECT_TRUE(driver.sees("笔记删除后无法找回"));
  tap("删除笔记");
  EXPECT_TRUE(driver.sees("笔记删除失败!"));
  driver.wait(3);
  driver.tap(kTrash);
  driver.settle();
  tap("删除笔记");
  EXPECT_EQ(inCloud(), "");
  EXPECT_FALSE(driver.sees("编辑"));
}

TEST_F(NoteScreens, ADeletionSparesWhatAnotherDeviceHasWrittenUntilItWasSeen) {
  const ZelvarNotePtr note = addNote("body");
  open(note);
  losePage();
  writeElsewhere(note, "body and more");
  driver.wait(70);
  for (int i = 0; i < 2; ++i) {
    driver.tap(kTrash);
    driver.settle();
    tap("删除笔记");
    EXPECT_TRUE(driver.sees("笔记已在其他设备上修改，请查看后再删除"));
    EXPECT_EQ(inCloud(), "title: body and more");
  }
  startPage();
  EXPECT_EQ(page.html, "body and more");
  driver.tap(kTrash);
  driver.settle();
  tap("删除笔记");
  EXPECT_EQ(inCloud(), "");
}

TEST_F(NoteScreens, ADeletionThatIsRefusedTakesNoTextFromTheEditorBelow) {
  const ZelvarNotePtr note = addNote("body");
  open(note);
  tap("编辑");
  type(" mine");
  openAbove(note);
  writeElsewhere(note, "theirs");
  driver.tap(kTrash);
  driver.settle();
  tap("删除笔记");
  EXPECT_TRUE(driver.sees("笔记已在其他设备上修改，请查看后再删除"));
  tap(ui::picture("navbar_ic_back"));
  returnBelow();
  tap("保存");
  EXPECT_EQ(inCloud(), "title（另一设备的版本）: theirs | title: body mine");
}

TEST_F(NoteScreens, ANoteThatIsOpenFollowsOtherDevicesUntilAnEditAndAtItsSave) {
  const ZelvarNotePtr note = addNote("one");
  open(note);
  for (const char* const end : {"", "<div>mine</div>"}) {
    writeElsewhere(note, "two");
    driver.wait(12);
    EXPECT_EQ(page.html, "two");
    tap("编辑");
    writeElsewhere(note, "two, three");
    driver.wait(12);
    tap(QPointF(100, 300));
    type(end);
    driver.wait(12);
    EXPECT_EQ(page.html, QString("two") + end);
    writeElsewhere(note, "two, three, four");
    tap("保存");
    EXPECT_EQ(inCloud(), std::string("title: two, three, four") + end);
    EXPECT_EQ(page.html, QString("two, three, four") + end);
  }
}

TEST_F(NoteScreens, WhatOthersWriteComesInOnceAtASave) {
  const ZelvarNotePtr note = addNote("one");
  open(note);
  tap("编辑");
  type("<div>mine</div>");
  writeElsewhere(note, "one<div>theirs</div>");
  web->answer = [this](const QString& script) {
    if (script.contains("followHTML")) base::pause(std::chrono::milliseconds(300));
    return page.evaluate(script);
  };
  tap("保存");
  EXPECT_EQ(inCloud(), "title: one<div>theirs</div><div>mine</div>");
}

/// The text of others would move the line in which they write, so it comes with the next save.
TEST_F(NoteScreens, WhoeverWritesOnWhileASaveWaitsLosesNoLetter) {
  for (const bool hasNews : {false, true}) {
    deleteAll();
    const ZelvarNotePtr note = addNote("one");
    open(note);
    tap("编辑");
    type("<div>mine</div>");
    if (hasNews) writeElsewhere(note, "one, two");
    fail("14030", Fault::late, 2000);
    tap("保存");
    tap(QPointF(100, 300));
    type(" and");
    driver.wait(5);
    EXPECT_EQ(inCloud(), hasNews ? "title: one, two" : "title: one<div>mine</div> and");
    EXPECT_EQ(page.html, "one<div>mine</div> and");
    EXPECT_TRUE(driver.sees("保存")) << "the next letter would go nowhere";
    type(" more");
    tap("保存");
    EXPECT_FALSE(driver.sees("保存"));
    const std::string theirs = hasNews ? ", two" : "";
    EXPECT_EQ(inCloud(), "title: one" + theirs + "<div>mine</div> and more");
    closeByLink();
  }
}

TEST_F(NoteScreens, WhatOthersWriteBesideTheQuestionWhetherToSaveStays) {
  const ZelvarNotePtr note = addNote("one");
  open(note);
  tap("编辑");
  type("<div>mine</div>");
  tap("取消");
  writeElsewhere(note, "one, two");
  driver.wait(70);
  tap("是");
  EXPECT_EQ(inCloud(), "title: one, two<div>mine</div>");
}

TEST_F(NoteScreens, OfTwoNewTitlesNoneIsLost) {
  const ZelvarNotePtr note = addNote("one");
  open(note);
  tap("title");
  driver.type(" of mine");
  writeElsewhere(note, "one", "theirs");
  driver.wait(70);
  tap("保存");
  EXPECT_EQ(inCloud(), "theirs（另一设备的版本）: one | title of mine: one");
}

TEST_F(NoteScreens, WhereTwoDevicesChangeTheSameWordsBothTextsStay) {
  const ZelvarNotePtr note = addNote("one");
  open(note);
  tap("编辑");
  page.html = "mine";
  type("");
  writeElsewhere(note, "theirs");
  tap("保存");
  EXPECT_EQ(inCloud(), "title（另一设备的版本）: theirs | title: mine");

  tap("编辑");
  type(" too");
  writeElsewhere(note, "others");
  world.setOnline(false);
  tap("保存");
  driver.wait(70);
  world.setOnline(true);
  driver.wait(70);
  EXPECT_EQ(page.html, "mine too") << "it was still to be sent";
  EXPECT_EQ(inCloud(),
            "title（另一设备的版本）: theirs | title（另一设备的版本）: others | title: mine too");
}

TEST_F(NoteScreens, ALateAnswerDoesNotBringBackWhatAnotherDeviceHadWrittenBefore) {
  const ZelvarNotePtr note = addNote("one");
  open(note);
  writeElsewhere(note, "two");
  fail("14030", Fault::late, 5000);
  tap("编辑");
  tap("保存");
  writeElsewhere(note, "three");
  EXPECT_TRUE(driver.waitUntil([&] { return page.html == "three"; }, 12));
  driver.wait(6);
  EXPECT_EQ(page.html, "three");
}

TEST_F(NoteScreens, AnEditBeginsAlsoWhenThePageTakesLongForWhatAnotherDeviceHasWritten) {
  const ZelvarNotePtr note = addNote("one");
  open(note);
  writeElsewhere(note, "two");
  web->answer = [this](const QString& script) {
    base::pause(std::chrono::milliseconds(300));
    return page.evaluate(script);
  };
  const auto isEntering = [&] { return !web->calls.filter("followHTML").isEmpty(); };
  EXPECT_TRUE(driver.waitUntil(isEntering, 12));
  driver.tap("编辑");
  type("<div>mine</div>");
  tap("保存");
  EXPECT_EQ(inCloud(), "title: two<div>mine</div>");
}

TEST_F(NoteScreens, ANoteThatNobodyLooksAtAsksForNoNews) {
  const auto requests = [&] { return world.home.faults().count("14030"); };
  open(addNote("one"));
  const size_t atFirst = requests();
  driver.wait(130);
  const size_t before = requests();
  EXPECT_GT(before, atFirst);
  phone.run([] { platform::Application::shared()->enterBackground(); });
  driver.wait(130);
  EXPECT_EQ(requests(), before);
  phone.run([] { platform::Application::shared()->enterForeground(); });
  driver.wait(1);
  EXPECT_GT(requests(), before);
}

TEST_F(NoteScreens, ADeletedNoteDoesNotComeBackWithWhatWasTypedLast) {
  for (const bool isSlow : {false, true}) {
    open(addNote("body"));
    tap("title");
    driver.type("x");
    if (isSlow) fail("14002", Fault::late, 3000);
    driver.tap(kTrash);
    driver.waitFor("删除笔记");
    driver.settle();
    driver.tap("删除笔记");
    if (isSlow) say("callback-input:id=zvrichTextField");
    driver.waitFor("列表");
    EXPECT_EQ(inCloud(), "");
  }
}

TEST_F(NoteScreens, ANoteIsSharedRightAfterItsFirstSave) {
  open(nullptr);
  type("text");
  tap("保存");
  driver.wait(3);
  tap(kShare);
  phone.screenshot("note-share");
  tap("复制链接");
  driver.waitFor("外链地址已复制");
}

TEST_F(NoteScreens, AnArticleThatDoesNotLoadIsGivenUpAfterAMinute) {
  const char* const kReload = "请检查网络后重新加载";
  const auto reload = [&] {
    driver.tap(driver.frameOf(kReload).center() + QPointF(50, 0));
    driver.settle();
  };
  open(addNote({}, "http://example.org/story"));
  phone.run([&] { web->events.started(); });
  driver.wait(58);
  EXPECT_FALSE(driver.sees("加载失败"));
  driver.wait(3);
  EXPECT_TRUE(driver.sees("加载失败"));
  EXPECT_TRUE(web->calls.contains("stop"));
  phone.screenshot("article-failed");

  web->calls.clear();
  reload();
  EXPECT_TRUE(web->calls.contains("load http://example.org/story"));
  EXPECT_FALSE(driver.sees(kReload));
  phone.run([&] { web->events.failed({platform::kHttpErrorDomain, platform::httpOffline}); });
  EXPECT_TRUE(driver.sees(kReload)) << "not the web engine's page";
  reload();
  phone.run([&] { web->events.failed({platform::kHttpErrorDomain, 404}); });
  EXPECT_FALSE(driver.sees(kReload)) << "the server's own page";
  tap(ui::picture("navbar_ic_back"));
  EXPECT_TRUE(driver.sees("列表"));
}

TEST_F(NoteScreens, ARemarkIsGivenUpOnlyByWhoSaysSo) {
  const struct {
    const char* typed;
    const char* answer;  // to the question behind the escape key; null for a link instead
    const char* remark;
  } kCases[] = {
      {"one", nullptr, "one"},
      {" two", "否", "one"},
      {" three", "是", "one three"},
  };
  const ZelvarNotePtr note = addNote({}, "http://example.org/story");
  for (const auto& [typed, answer, remark] : kCases) {
    open(note);
    tap("备注");
    driver.type(typed);
    if (answer) phone.run([] { ui::goBack(); });
    if (answer) tap(answer);
    closeByLink();
    EXPECT_EQ(cloudNotes().at(0).article().comment().html_content(), remark);
  }
}

TEST_F(NoteScreens, ARemarkPageThatChangesNothingLeavesWhatAnotherOneHasSaved) {
  const ZelvarNotePtr note = addNote({}, "http://example.org/story");
  open(note);
  std::string remark;
  for (const char* const end : {"完成", "取消"}) {
    tap("备注");
    open(note);
    tap("备注");
    driver.type("more");
    remark += "more";
    tap("完成");
    tap(ui::picture("navbar_ic_back"));
    tap(end);
    phone.restart();
    EXPECT_EQ(cloudNotes().at(0).article().comment().html_content(), remark) << end;
    showList();
    open(note);
  }
}

TEST_F(NoteScreens, TheEndLeavesTheRemarkThatAPageAboveHasSaved) {
  const ZelvarNotePtr note = addNote({}, "http://example.org/story");
  open(note);
  tap("备注");
  driver.type("one");
  open(note);
  tap("备注");
  driver.type(" two");
  tap("完成");
  end();
  EXPECT_EQ(cloudNotes().at(0).article().comment().html_content(), "one two");
}

TEST_F(NoteScreens, ARemarkGoesOnFromWhatAnotherPageHasMadeOfIt) {
  const ZelvarNotePtr note = addNote({}, "http://example.org/story");
  open(note);
  tap("备注");
  driver.type("one");
  open(note);
  tap("备注");
  driver.type(" two");
  tap("完成");
  tap(ui::picture("navbar_ic_back"));
  driver.type(" three");
  tap("完成");
  EXPECT_TRUE(driver.sees("one two three"));
  EXPECT_EQ(cloudNotes().at(0).article().comment().html_content(), "one two three");
}

TEST_F(NoteScreens, AnArticleKeepsItsRemarkAndItsPlace) {
  const ZelvarNotePtr note = addNote({}, "http://example.org/story");
  open(note);
  EXPECT_TRUE(web->calls.contains("load http://example.org/story"));
  EXPECT_TRUE(driver.sees(note->name())) << "as the title, before the page has one";
  EXPECT_FALSE(driver.sees("备注："));
  tap("备注");
  phone.screenshot("remark-empty");
  driver.type(" 值得再读\n");
  tap("完成");
  EXPECT_EQ(cloudNotes().at(0).article().comment().html_content(), "值得再读");
  tap(ui::picture("navbar_ic_back"));

  open(note);
  EXPECT_TRUE(driver.sees("值得再读"));
  WebRecorder& article = *web;
  article.answer = [](const QString&) { return "故事"; };
  phone.run([&] {
    article.events.finished();
    EXPECT_FALSE(article.events.mayStart("file:///etc/passwd", desk::WebNavigation::other));
    EXPECT_FALSE(article.events.mayStart("http://example.org/b", desk::WebNavigation::linkClicked));
    article.events.failed({"WebKitErrorDomain", 102});
  });
  driver.settle();
  EXPECT_TRUE(web->calls.contains("load http://example.org/b"));
  phone.run([&] { list->navigationController()->pop(false); });
  driver.waitFor("故事");
  phone.screenshot("article");

  tap(ui::picture("navbar_ic_back"));
  fail("14005");
  open(addNote({}, "http://example.org/new"));  // not on this phone yet
  EXPECT_FALSE(driver.isEnabled("备注"));
  driver.wait(3);
  tap(ui::picture("navbar_ic_back"));
  open(addNote({}, "file:///etc/passwd"));
  EXPECT_TRUE(driver.sees("加载失败"));
  EXPECT_TRUE(web->calls.filter("load").isEmpty());
  EXPECT_EQ(world.home.faults().count("14003"), 1);
}

}  // namespace
