#include <gmock/gmock.h>

#include <QDir>
#include <QFile>
#include <QRegularExpression>
#include <random>
#include <set>

#include "app/common/NotificationNames.h"
#include "app/common/files/ZVFileManager.h"
#include "app/common/text/ZelvarErrorMessage.h"
#include "app/services/account/CloudSettingManager.h"
#include "app/services/tasks/TaskStartup.h"
#include "app/services/tasks/notes/NoteLength.h"
#include "app/services/tasks/notes/NoteText.h"
#include "app/services/tasks/tests/FullDisk.h"
#include "app/services/tasks/tests/TaskPhone.h"
#include "base/testing/ResourceLimit.h"
#include "base/testing/TempFolder.h"
#include "platform/foundation/files/Files.h"
#include "platform/foundation/files/Folders.h"
#include "platform/ui/view/Drawing.h"
#include "sdk/cloud/facade/ZelvarSDK.h"
#include "sdk/cloud/protocol/note.pb.h"
#include "service/account/CloudCaller.h"

namespace {

using service::AccessFault;

class Notes : public TaskTest {
 protected:
  Notes() {
    world.home.web().add("/pic_uploader.fcg", [this](const base::HttpRequest& request) {
      cookies << QString::fromStdString(request.header("Cookie"));
      return refuses ? base::HttpResponse{.status = 503}
                     : world.home.content().takeNotePicture(request);
    });
    settle();
  }

  void save(const QString& text, const QStringList& pictures = {}) {
    QString html = text;
    for (const QString& path : pictures) html += "<img src=\"" + path + "\">";
    phone.run([&] { wrapper->saveNoteWithTitle({}, html, pictures); });
  }
  /// Saves, and takes over the service's note as the editor does.
  void add(const QString& text, const QStringList& pictures = {}) {
    save(text, pictures);
    settle();
    ASSERT_TRUE(phone.get([&] { return notes().updateNoteWrapper(*wrapper); }));
  }
  /// What the editor keeps of a text that nobody has saved yet.
  void type(const QString& text, const QString& picture = {}) {
    const QString html = picture.isNull() ? text : text + "<img src=\"" + picture + "\">";
    phone.run([&] { wrapper->keepDraftWithTitle({}, html, {picture}); });
    unfinished<ZVNoteTaskManager>();  // waits for the queue
  }
  void remove(const ZelvarNotePtr& note) {
    const auto [results, error] = phone.await<ZelvarNoteRetList, platform::Error>(
        [&](auto done) { notes().deleteNotes({note}, done); });
    EXPECT_FALSE(error);
  }
  QString cloudText() {
    const ZelvarNoteList all = cloudNotes();
    return all.size() == 1 ? all[0]->htmlText()->noteHtmlContent() : "not one note";
  }

  std::shared_ptr<ZelvarNoteWrapper> wrapper = std::make_shared<ZelvarNoteWrapper>(nullptr);
  QStringList cookies;
  bool refuses = false;
};

TEST_F(Notes, ArriveWithTheAddressesOfTheirPictures) {
  add("first", {notePicture(1)});
  ZelvarNotePtr told;
  phone.run([&] {
    base::shared<platform::Observer>()->observe(kNoteUploadSuccessNotification, [&](auto& note) {
      if (told) return;
      told = note.object.template as<ZelvarNote>();
      EXPECT_TRUE(QFile::exists(told->htmlText()->notePics().at(2)->localPath()));
    });
  });
  const QStringList pictures{notePicture(1), notePicture(2), notePicture(3)};
  save("second", pictures);
  settle();
  EXPECT_EQ(cookies.size(), 3);  // the first picture was known
  EXPECT_TRUE(
      cookies[0].contains(QRegularExpression("^vt=1002; vi=[0-9a-f]+; uin=700100; appid=1001$")));
  EXPECT_EQ(told, wrapper->note());
  EXPECT_EQ(cloudText().count("/note_pic/"), 3);
  EXPECT_EQ(wrapper->content(), cloudText());
  EXPECT_EQ(cloudNotes()[0]->thumbUrl(), told->htmlText()->notePics()[0]->picUrl());
  for (const QString& path : pictures) EXPECT_FALSE(QFile::exists(path));

  // A page that still names the files, which are gone.
  save("third", pictures);
  settle();
  EXPECT_TRUE(cloudText().startsWith("third"));
  EXPECT_EQ(cloudText().count("/note_pic/"), 3);
}

TEST_F(Notes, ShowThePictureThatWasPastedFromAnotherNote) {
  add("from here", {notePicture(1)});
  const QString address = wrapper->note()->thumbUrl();
  const auto digest = [&] { return wrapper->note()->htmlText()->notePics().at(0)->picMd5(); };
  const QByteArray before = digest();
  ASSERT_FALSE(before.isEmpty());
  save("still here", {address});
  settle();
  EXPECT_EQ(digest(), before);
  wrapper = std::make_shared<ZelvarNoteWrapper>(nullptr);
  add("to here");
  save("to here", {address});
  settle();
  for (const ZelvarNotePtr& note : cloudNotes()) EXPECT_EQ(note->thumbUrl(), address);
}

TEST_F(Notes, ASaveThatCanGoNeitherToDiskNorToTheCloudIsToldAndKept) {
  const auto saveOnFullDisk = [&](const QString& text) {
    const base::testing::ResourceLimit full(RLIMIT_FSIZE, 0);
    save(text);
    phone.driver().waitFor("手机空间不足，笔记尚未保存，请联网或清理空间");
  };
  setNetwork(Network::none);
  world.machine.runFor(1s);
  saveOnFullDisk("precious");
  setNetwork(Network::wifi);
  settle();
  EXPECT_EQ(cloudText(), "precious");

  world.home.kill();
  saveOnFullDisk("vital");
  world.home.start();
  settle();
  EXPECT_EQ(cloudText(), "vital");
}

TEST_F(Notes, NobodyIsWarnedOfANoteThatHasArrived) {
  QStringList told;
  phone.run([&] {
    base::shared<platform::Observer>()->observe(
        kUserErrorNotification, [&](auto& note) { told << note.value(kUserTextKey).toString(); });
  });
  world.refuse("14001", 77);
  save("refused");  // waits on the disk for another try
  world.machine.runFor(5s);
  EXPECT_EQ(told, QStringList("操作失败!"));

  const FullDisk full;
  wrapper = std::make_shared<ZelvarNoteWrapper>(nullptr);
  save("arrives");
  world.machine.runFor(10s);
  EXPECT_EQ(cloudText(), "arrives");
  phone.signOut();
  EXPECT_EQ(told, QStringList("操作失败!"));
}

TEST_F(Notes, TheLastTextArrivesWhateverBecameOfTheOneBefore) {
  add("one");
  save("two");
  save("three");  // while the other is on its way
  settle();
  EXPECT_EQ(cloudText(), "three");

  world.refuse("14003", 77);
  save("refused");
  phone.driver().waitFor("操作失败!");
  save("four");
  settle();
  EXPECT_EQ(cloudText(), "four");

  world.home.kill();
  save("five");
  save("six");
  world.machine.runFor(2min);
  world.home.start();
  phone.restart();
  settle();
  EXPECT_EQ(cloudText(), "six");
  EXPECT_TRUE(unfinished<ZVNoteTaskManager>().empty());
}

TEST_F(Notes, AreListedHoweverLongTheyAre) {
  constexpr int kNotes = 4;
  world.inCloud([](service::CloudCaller& cloud) {
    zelvar::NoteAddMsgReq add;
    add.mutable_html_text()->set_html_content(std::string(400'000, 'x'));
    for (int i = 0; i < kNotes; ++i) cloud.ask<zelvar::NoteAddMsgRsp>(14001, add);
  });
  EXPECT_EQ(cloudNotes().size(), kNotes) << "together they are more than a packet may hold";
}

TEST_F(Notes, AreSentWithPastedPicturesTooLargeForTheirText) {
  QImage noise(500, 500, QImage::Format_RGB32);
  std::generate_n(reinterpret_cast<uint32_t*>(noise.bits()), 500 * 500, std::minstd_rand(1));
  const QString pasted = QString(R"(<img alt="" src="data:image/png;base64,%1">)")
                             .arg(QString(ui::pngFile(ui::Image(noise)).toBase64()));
  ASSERT_GT(pasted.size(), 512 << 10);
  add("first" + pasted);
  EXPECT_THAT(cloudText().toStdString(),
              ::testing::MatchesRegex("first<img alt=\"\" src=\"http[^\"]*/note_pic/[^\"]*\">"));
  save("second" + pasted);  // by an editor that still has it in its page
  settle();
  EXPECT_EQ(cloudText().count("/note_pic/"), 1);
  EXPECT_EQ(cookies.size(), 1);
  EXPECT_EQ(cloudNotes().size(), 1);
}

TEST_F(Notes, ATextThatIsTooLongIsToldAndBecomesSeveralNotesWhenItsEditorIsGone) {
  QString lines;
  for (int i = 0; i < 15'000; ++i) lines += QString("<p>第%1行 &lt;很长&gt;的笔记</p>").arg(i, 20);
  const QString text = "<blockquote>" + lines + "</blockquote>";
  add("first");
  phone.run([&] { EXPECT_FALSE(wrapper->saveNoteWithTitle({}, text, {})); });
  phone.driver().waitFor("笔记内容过长，尚未上传，请分成几篇笔记");
  EXPECT_EQ(cloudText(), "first");

  type(text, notePicture(1));
  phone.restart();
  phone.driver().waitFor("笔记内容过长，已分成几篇笔记");
  world.machine.runFor(1min);
  ZelvarNoteList notes = cloudNotes();
  std::ranges::sort(notes, {}, &ZelvarNote::name);
  ASSERT_EQ(notes.size(), 3);
  EXPECT_EQ(notes[2]->name(), notes[0]->name() + " (3)");
  QString joined;
  for (const ZelvarNotePtr& note : notes) {
    const QString part = note->htmlText()->noteHtmlContent();
    EXPECT_TRUE(part.startsWith("<blockquote><p>") && part.contains("</p></blockquote>"));
    joined += QString(part).remove(QRegularExpression("</?blockquote>"));
  }
  EXPECT_TRUE(joined.startsWith(lines + "<img src=\"http"));
  EXPECT_EQ(joined.count("/note_pic/"), 1);
}

TEST_F(Notes, APartOfALongDraftIsListedWithAPictureThatTheCloudHasAlready) {
  add("first", {notePicture(1)});
  const QString address = wrapper->note()->thumbUrl();
  type(QString("<p>some line</p>").repeated(50'000), address);
  phone.restart();
  phone.driver().waitFor("笔记内容过长，已分成几篇笔记");
  world.machine.runFor(1min);
  EXPECT_EQ(std::ranges::count(cloudNotes(), address, &ZelvarNote::thumbUrl), 1);
}

TEST_F(Notes, ALongDraftIsDividedOnceAlsoWhenAKillComesInBetween) {
  QString text;
  for (int i = 0; i < 16'500; ++i) text += QString("<p>%1 of a long text</p>").arg(i, 10);
  type(text);
  setNetwork(Network::none);
  phone.kill();
  {
    // Room for the second part alone: the kill comes before the first is written.
    const base::testing::ResourceLimit full(RLIMIT_FSIZE, 300 << 10);
    phone.start();
    phone.run([] { notes().unsentNewNotes(); });
    phone.kill();
  }
  phone.start();
  setNetwork(Network::wifi);
  world.machine.runFor(2min);
  ZelvarNoteList all = cloudNotes();
  std::ranges::sort(all, {}, &ZelvarNote::name);
  QString joined;
  for (const ZelvarNotePtr& note : all) joined += note->htmlText()->noteHtmlContent();
  EXPECT_EQ(all.size(), 2);
  EXPECT_TRUE(joined == text);
}

TEST(NoteLength, APartHasItsWholeTextWhateverStandsBeforeIt) {
  const QString text = QString("<p>some line</p>").repeated(50'000);
  const QString tag = QString(R"(<span style="color: red">)");
  const QString video = R"(<video controls=""><source src="http://h/v.mp4"></video>)";
  for (const QString& before : {
           video, tag.repeated(25'000), R"(<a href="http://h/)" + QString(460'000, 'x') + "\">",
           "<a title=" + QString(400'000, 'x') + ">",
           QString(QChar(0xD83D)),  // half a character
       }) {
    ZelvarNote note;
    note.setHtmlText(std::make_shared<ZelvarHtml>());
    note.htmlText()->setNoteHtmlContent(before + text);
    const ZelvarNoteList parts = notelength::partsOf(note);
    EXPECT_LE(parts.size(), 5);
    QString joined;
    for (const ZelvarNotePtr& part : parts) {
      EXPECT_FALSE(notelength::isTooLong(*part));
      const QString html = part->htmlText()->noteHtmlContent();
      EXPECT_TRUE(part == parts[0] || !html.contains("<video")) << "would cover the text";
      joined += flattenHTML(html);
    }
    EXPECT_TRUE(joined.endsWith(flattenHTML(text))) << before.left(30).toStdString();
  }
}

TEST_F(Notes, ARemarkThatNoRequestCarriesIsToldOnceAndHoldsNothingUp) {
  zelvar::NoteAddMsgReq article;
  article.set_note_type(zelvar::NOTE_TYPE_ARTICLE);
  article.mutable_article()->set_raw_url("http://example.org/story");
  world.inCloud([&](auto& cloud) { cloud.template ask<zelvar::NoteAddMsgRsp>(14001, article); });
  const auto remarks = std::make_shared<ZelvarNoteWrapper>(cloudNotes().at(0));
  phone.run([&] { remarks->saveArticleWithMark(QString(600'000, 'x'), "title"); });
  phone.driver().waitFor("笔记内容过长，尚未上传，请分成几篇笔记");
  save("another note");
  settle();
  EXPECT_EQ(cloudNotes().size(), 2);

  const auto requests = [&] { return world.home.faults().count("zv_collect"); };
  const size_t before = requests();
  world.machine.runFor(30min);
  EXPECT_EQ(requests(), before);
  const auto unsent = phone.get([&] { return notes().unsentNote(remarks->note()->fid()); });
  EXPECT_EQ(unsent->noteArtcileComment()->noteHtmlContent().size(), 600'000);
}

TEST_F(Notes, OutliveAResetUntilTheCloudHasThem) {
  world.setOnline(false);
  save("written offline", {notePicture(1)});
  EXPECT_EQ(unfinished<ZVNoteTaskManager>().size(), 1u);
  const auto reset = [&] {
    phone.await<>([](auto done) { CloudSettingManager::sharedManager()->resetApp(done); });
    phone.restart();
    return phone.get([] {
      const QString store = "/taskdb/" + QString::number(app::testing::World::kUser) + "/note.db";
      return platform::files::exists(platform::libraryFolder() + store + "/CURRENT");
    });
  };
  EXPECT_TRUE(reset());
  world.setOnline(true);
  phone.signIn(app::testing::World::kUser);
  settle();
  EXPECT_THAT(cloudText().toStdString(),
              ::testing::MatchesRegex("written offline<img src=\"http.*/note_pic/.*"));
  EXPECT_FALSE(reset());
}

TEST_F(Notes, GoOutOnceTheServiceIsBack) {
  add("first");
  for (const auto& [text, picture] : {std::pair("second", 0), std::pair("third", 1)}) {
    world.home.kill();
    save(text, picture ? QStringList{notePicture(picture)} : QStringList());
    world.machine.runFor(5min);
    world.home.start();
    world.machine.runFor(3min);
    EXPECT_TRUE(cloudText().startsWith(text)) << text;
  }
}

TEST_F(Notes, GoOutAtOnceWhenTheUserTouchesThePhoneAndTheServiceIsBack) {
  add("first");
  world.home.kill();
  save("second");
  world.machine.runFor(5min);
  world.home.start();
  phone.driver().drag({200, 300}, {200, 200});
  world.machine.runFor(3s);
  EXPECT_EQ(cloudText(), "second");
}

TEST_F(Notes, WaitForRoomInTheCloudAndTheUserIsTold) {
  auto& faults = world.home.faults();
  for (const auto& [command, picture] : {std::pair("14001", 0), std::pair("14007", 1)}) {
    const size_t before = faults.count(command);
    world.refuse(command, ZelvarErrorCode::cloudIsFull, 3);
    wrapper = std::make_shared<ZelvarNoteWrapper>(nullptr);
    save(command, picture ? QStringList{notePicture(picture)} : QStringList());
    phone.driver().waitFor("您的Zelvar网盘空间不足");
    world.machine.runFor(90s);
    EXPECT_EQ(faults.count(command), before + 2);
    world.machine.runFor(2min);
    EXPECT_TRUE(unfinished<ZVNoteTaskManager>().empty()) << command;
  }
  EXPECT_EQ(cloudNotes().size(), 2);
}

TEST_F(Notes, ANewOneIsAddedOnceHoweverOftenItIsSaved) {
  world.refuse("14001", 77);
  save("refused");
  phone.driver().waitFor("操作失败!");
  world.home.faults().add({AccessFault::Kind::late, 3000, 1, "14001"});
  save("one", {notePicture(1)});
  runUntil([&] { return world.home.faults().count("14001") == 2; });
  save("two", {notePicture(2)});  // while the add is on its way
  world.machine.runFor(30s);
  EXPECT_TRUE(cloudText().startsWith("two<img src=\"http"));
  save("three");  // after it, by an editor that has not heard of it
  settle();
  EXPECT_EQ(cloudText(), "three");
}

/// Where nothing has arrived, the equal notes from before must not be taken for it.
TEST_F(Notes, ANewOneWhoseResponseWasLostIsNotAddedAgain) {
  auto& faults = world.home.faults();
  const struct {
    const char* name;
    AccessFault::Kind fault;
    std::function<void()> then;
    const char* text;
  } cases[] = {
      {"killed", AccessFault::Kind::never, [&] { phone.restart(); }, "same"},
      {"signed out", AccessFault::Kind::never,
       [&] {
         phone.signOut();
         phone.signIn(phone.user());
       },
       "same"},
      {"changed and killed", AccessFault::Kind::never,
       [&] {
         save("changed");
         unfinished<ZVNoteTaskManager>();
         phone.restart();
       },
       "changed"},
      {"timed out", AccessFault::Kind::never, [] {}, "same"},
      {"connection ended after it", AccessFault::Kind::closeAfter, [] {}, "same"},
      {"connection ended before it", AccessFault::Kind::close, [] {}, "same"},
      {"refused", AccessFault::Kind::businessCode,
       [&] {
         world.machine.runFor(10s);
         save("other");
       },
       "other"},
  };
  QStringList expected;
  for (const auto& each : cases) {
    wrapper = std::make_shared<ZelvarNoteWrapper>(nullptr);
    const size_t before = faults.count("14001");
    faults.add({each.fault, 77, 1, "14001"});
    save("same");
    runUntil([&] { return faults.count("14001") > before; });
    each.then();
    world.machine.runFor(3min);
    QStringList texts;
    for (const ZelvarNotePtr& note : cloudNotes()) texts << note->htmlText()->noteHtmlContent();
    expected << each.text;
    EXPECT_THAT(texts, testing::UnorderedElementsAreArray(expected)) << each.name;
    EXPECT_TRUE(unfinished<ZVNoteTaskManager>().empty()) << each.name;
  }
}

/// The list shows it as it was when it was read.
TEST_F(Notes, ANewOneThatTheUserHasDeletedStaysDeleted) {
  auto& faults = world.home.faults();
  size_t sent = 0;
  const auto isOnItsWay = [&](AccessFault::Kind fault) {
    faults.add({fault, 3000, 1, "14001"});
    runUntil([&] { return faults.count("14001") > sent; });
  };
  const struct {
    const char* name;
    std::function<void()> before;
    std::function<void()> after = [] {};
  } cases[] = {
      {"has arrived", [&] { world.machine.runFor(10s); }},
      {"is on its way", [&] { isOnItsWay(AccessFault::Kind::late); }},
      {"is on its way when the network goes", [&] { isOnItsWay(AccessFault::Kind::late); },
       [&] {
         setNetwork(Network::none);
         world.machine.runFor(5s);
         setNetwork(Network::wifi);
       }},
      {"is on its way when the app is killed", [&] { isOnItsWay(AccessFault::Kind::never); },
       [&] { phone.restart(); }},
      {"is sent again after a kill",
       [&] {
         isOnItsWay(AccessFault::Kind::never);
         phone.restart();
         faults.add({AccessFault::Kind::late, 3000, 1, "14001"});
         world.machine.runFor(4s);
       }},
      {"waits for the network", [&] { setNetwork(Network::none); },
       [&] { setNetwork(Network::wifi); }},
  };
  for (const auto& each : cases) {
    sent = faults.count("14001");
    wrapper = std::make_shared<ZelvarNoteWrapper>(nullptr);
    save(each.name, {notePicture(1)});
    const ZelvarNoteList listed = phone.get([] { return notes().unsentNewNotes(); });
    ASSERT_EQ(listed.size(), 1) << each.name;
    each.before();
    remove(listed[0]);
    EXPECT_TRUE(phone.get([] { return notes().unsentNewNotes(); }).isEmpty()) << each.name;
    each.after();
    world.machine.runFor(2min);
    EXPECT_TRUE(cloudNotes().isEmpty()) << each.name;
    EXPECT_TRUE(unfinished<ZVNoteTaskManager>().empty()) << each.name;
  }
}

TEST_F(Notes, ADeletedOneThatItsEditorSavesAgainIsThere) {
  auto& faults = world.home.faults();
  faults.add({AccessFault::Kind::late, 3000, 1, "14001"});
  save("first");
  runUntil([&] { return faults.count("14001") == 1; });
  remove(wrapper->note());
  save("second");
  world.machine.runFor(2min);
  EXPECT_EQ(cloudText(), "second");
}

/// Recent shows what the service has.
TEST_F(Notes, ANewOneThatIsDeletedInTheCloudBeforeItsSaveIsAnsweredStaysDeleted) {
  auto& faults = world.home.faults();
  const struct {
    const char* name;
    std::function<void()> after;
    const char* text;
  } cases[] = {
      {"unchanged", [] {}, "not one note"},
      {"tried again", [&] { world.machine.runFor(2min); }, "not one note"},
      {"written on", [&] { save("written on, and more"); }, "written on, and more"},
  };
  for (const auto& each : cases) {
    const size_t sent = faults.count("14001");
    faults.add({AccessFault::Kind::never, 0, 1, "14001"});
    wrapper = std::make_shared<ZelvarNoteWrapper>(nullptr);
    save(each.name);
    runUntil([&] { return faults.count("14001") > sent; });
    const ZelvarNoteList inCloud = cloudNotes();
    ASSERT_EQ(inCloud.size(), 1) << each.name;
    each.after();
    remove(inCloud[0]);
    world.machine.runFor(3min);
    EXPECT_EQ(cloudText(), each.text) << each.name;
    EXPECT_TRUE(unfinished<ZVNoteTaskManager>().empty()) << each.name;
  }
}

/// Earlier versions of the app named notes by the time.
TEST_F(Notes, OneThatWasStoredUnderAnIdOfAnotherFormArrives) {
  const auto note = std::make_shared<ZelvarNote>();
  note->setFid("1766966400.123456789");
  note->setNoteType(ZelvarNote::richText);
  note->setHtmlText(std::make_shared<ZelvarHtml>());
  note->htmlText()->setNoteHtmlContent("stored");
  const auto task = std::make_shared<ZVTaskInfo>();
  task->setFile(note);
  setNetwork(Network::none);
  phone.run([&] { notes().startTask(task); });
  phone.restart();
  setNetwork(Network::wifi);
  world.machine.runFor(1min);
  EXPECT_EQ(cloudText(), "stored");
  EXPECT_TRUE(unfinished<ZVNoteTaskManager>().empty());
}

TEST_F(Notes, ANewOneIsNotAddedAgainByAPhoneWhoseClockWasAhead) {
  auto& faults = world.home.faults();
  faults.add({AccessFault::Kind::never, 0, 1, "14001"});
  // Phone and service share the machine's clock: it is ahead only while the phone reads it.
  const auto moveClock = [&](int64_t ms) {
    world.machine.setWallMs(world.machine.clock().wallMs() + ms);
  };
  moveClock(3'600'000);
  save("once");
  moveClock(-3'600'000);
  runUntil([&] { return faults.count("14001") == 1; });
  phone.restart();
  world.machine.runFor(30s);
  EXPECT_EQ(cloudText(), "once");
}

TEST_F(Notes, ANewOneIsNotAddedAgainWhenTheServicesClockWasSetBack) {
  world.machine.setWallMs(world.machine.clock().wallMs() - 10'000);
  world.home.faults().add({AccessFault::Kind::never, 0, 1, "14001"});
  save("once");
  runUntil([&] { return world.home.faults().count("14001") == 1; });
  phone.restart();
  world.machine.runFor(30s);
  EXPECT_EQ(cloudText(), "once");
}

TEST_F(Notes, ASaveOfOneThatWasDeletedElsewhereArrivesAsOneNewNote) {
  add("first", {notePicture(1)});
  for (const char* const text : {"second", "third"}) {
    zelvar::NoteDeleteMsgReq request;
    request.add_note_ids(cloudNotes().at(0)->fid().toStdString());
    world.inCloud(
        [&](auto& cloud) { cloud.template ask<zelvar::NoteDeleteMsgRsp>(14002, request); });
    save("draft");
    settle();
    save(text, {notePicture(2)});  // by an editor that still has the first id
    settle();
    EXPECT_TRUE(cloudText().startsWith(text + QString("<img src=\"http"))) << text;
    EXPECT_TRUE(unfinished<ZVNoteTaskManager>().empty()) << text;
  }
}

TEST_F(Notes, WhatAnotherDeviceHasWrittenMeanwhileStaysBesideTheOwnText) {
  add("first");
  setNetwork(Network::none);
  save("mine");
  zelvar::NoteModifyMsgReq theirs;
  theirs.set_note_id(wrapper->note()->fid().toStdString());
  theirs.mutable_html_text()->set_html_content("theirs");
  world.inCloud([&](auto& cloud) { cloud.template ask<zelvar::NoteModifyMsgRsp>(14003, theirs); });
  setNetwork(Network::wifi);
  settle();
  save("mine again");
  settle();
  QStringList texts;
  for (const ZelvarNotePtr& note : cloudNotes()) texts << note->htmlText()->noteHtmlContent();
  EXPECT_THAT(texts, testing::UnorderedElementsAre("mine again", "theirs"));
}

TEST_F(Notes, WhatAnOlderCopyOfTheCloudLacksComesBackOnceFromThePhones) {
  app::testing::Phone& other = world.addPhone({.services = tasks::services});
  const auto textsOn = [&](app::testing::Phone& on) {
    const auto listed = std::make_shared<ZelvarNoteList>();
    on.run([&] {
      base::shared<ZelvarSDK>()->fetchNoteList([listed](auto notes, auto...) { *listed = notes; });
    });
    world.machine.runFor(10s);
    std::set<std::string> texts;
    for (const ZelvarNotePtr& note : *listed) {
      const std::string text = note->htmlText()->noteHtmlContent().toStdString();
      EXPECT_TRUE(texts.insert(text).second) << text << " is there twice";
    }
    return texts;
  };
  const auto write = [&](const char* text) {
    wrapper = std::make_shared<ZelvarNoteWrapper>(nullptr);
    add(text);
  };
  const auto change = [&](const QString& from, const char* to) {
    for (const ZelvarNotePtr& note : cloudNotes()) {
      if (note->htmlText()->noteHtmlContent() != from) continue;
      wrapper = std::make_shared<ZelvarNoteWrapper>(note);
      save(to);
      settle();
    }
  };
  for (const char* const text : {"plan", "diary", "list"}) write(text);
  const std::string list = wrapper->note()->fid().toStdString();
  const base::testing::TempFolder copies;
  world.home.copyCloud(world.home.folder(), copies / "older");
  settle();
  change("plan", "later plan");
  change("list", "later list");
  write("late");
  phone.run([&] { wrapper->startNote({}); });
  const std::set<std::string> all{"later plan", "diary", "later list", "late"};
  ASSERT_EQ(textsOn(phone), all);
  ASSERT_EQ(textsOn(other), all);

  world.home.copyCloud(copies / "older", world.home.folder());
  zelvar::NoteModifyMsgReq theirs;
  theirs.set_note_id(list);
  theirs.mutable_html_text()->set_html_content("list of a third phone");
  world.inCloud([&](auto& cloud) { cloud.template ask<zelvar::NoteModifyMsgRsp>(14003, theirs); });
  phone.restart();
  change("later plan", "last plan");
  change("diary", "last diary");
  for (app::testing::Phone* const each : {&other, &phone}) {
    EXPECT_EQ(textsOn(*each), (std::set<std::string>{"last plan", "last diary", "later list",
                                                     "list of a third phone", "late"}));
  }
  for (const ZelvarNotePtr& note : cloudNotes()) {
    EXPECT_EQ(note->isStared(), note->name() == "late") << note->name().toStdString();
  }
}

/// The phone does not know what has become of "second" when it sends "third".
TEST_F(Notes, AChangeWhoseResponseWasLostIsNotTakenForThatOfAnotherDevice) {
  add("first");
  world.home.faults().add({AccessFault::Kind::never, 0, 2, "14003"});
  save("second");
  runUntil([&] { return world.home.faults().count("14003") == 1; });
  save("third");
  unfinished<ZVNoteTaskManager>();
  phone.restart();
  world.machine.runFor(3min);
  EXPECT_EQ(cloudText(), "third");

  wrapper = std::make_shared<ZelvarNoteWrapper>(cloudNotes().at(0));
  world.home.faults().add({AccessFault::Kind::never, 0, 2, "14003"});
  save("fourth");
  world.machine.runFor(5min);
  save("fifth");
  settle();
  EXPECT_EQ(cloudText(), "fifth");
}

TEST_F(Notes, ASaveThatOutlivesAKillKnowsTheOneBefore) {
  add("first");
  save("second");
  settle();
  setNetwork(Network::none);
  save("third");
  unfinished<ZVNoteTaskManager>();
  phone.restart();
  setNetwork(Network::wifi);
  world.machine.runFor(1min);
  EXPECT_EQ(cloudText(), "third");
}

/// The list that the phone keeps is from before the save.
TEST_F(Notes, WhatWasSavedRightBeforeTheNetworkWentIsWhatTheNextStartShows) {
  auto& faults = world.home.faults();
  const auto listed = [&] {
    const auto found = std::make_shared<ZelvarNoteList>();
    phone.run([&] {
      base::shared<ZelvarSDK>()->fetchNoteList([found](auto notes, bool, auto error) {
        if (!error) *found = notes;
      });
    });
    world.machine.runFor(1s);
    return *found;
  };
  QString text;
  for (const char* const part : {"first", " second", " third"}) {
    const size_t before = faults.count("14030");
    faults.add({AccessFault::Kind::never, 0, 9, "14030"});
    save(text += part);
    runUntil([&] { return faults.count("14030") > before; });
    setNetwork(Network::none);
    phone.restart();
    const ZelvarNoteList notes = listed();
    ASSERT_EQ(notes.size(), 1) << part;
    EXPECT_EQ(notes[0]->name(), getTitle(text).title);
    wrapper = std::make_shared<ZelvarNoteWrapper>(notes[0]);
    phone.await<bool>([&](auto done) { wrapper->fetchNoteContentIfNeeded(done); });
    EXPECT_EQ(wrapper->content(), text);
    faults.clear();
    setNetwork(Network::wifi);
    world.machine.runFor(30s);
  }
  EXPECT_EQ(cloudText(), text);
}

/// As after a move to another computer, when the old one is still in use.
TEST_F(Notes, CopiesOfAPhoneKeepEachOthersTextOfANoteThatWaited) {
  add("first");
  const ZelvarNotePtr listed = cloudNotes().at(0);
  app::testing::Phone& copy = world.addPhone({.services = tasks::services});
  setNetwork(Network::none);
  save("second");
  unfinished<ZVNoteTaskManager>();
  phone.kill();
  copy.kill();
  std::filesystem::remove_all(copy.folder());
  std::filesystem::copy(phone.folder(), copy.folder(), std::filesystem::copy_options::recursive);
  for (const auto& [each, more] : {std::pair(&phone, " here"), {&copy, " there"}}) {
    each->start();
    const auto editor = std::make_shared<ZelvarNoteWrapper>(copyOf(*listed));
    each->await<bool>([&](auto done) { editor->fetchNoteContentIfNeeded(done); });
    each->run([&] { editor->saveNoteWithTitle({}, editor->content() + more, {}); });
  }
  setNetwork(Network::wifi);
  world.machine.runFor(3min);
  QStringList texts;
  for (const ZelvarNotePtr& note : cloudNotes()) texts << note->htmlText()->noteHtmlContent();
  EXPECT_THAT(texts, testing::UnorderedElementsAre("second here", "second there"));
}

TEST_F(Notes, ATextThatIsSavedWhileItsNoteIsBeingDeletedStays) {
  add("first");
  auto& faults = world.home.faults();
  faults.add({AccessFault::Kind::late, 3000, 1, "14002"});
  faults.add({AccessFault::Kind::never, 0, 1, "14003"});
  const ZelvarNotePtr listed = cloudNotes().at(0);
  phone.run([&] { notes().deleteNotes({listed}, [](const auto&, const auto&) {}); });
  runUntil([&] { return faults.count("14002") == 1; });
  save("second");
  world.machine.runFor(5min);
  EXPECT_EQ(cloudText(), "second");
}

TEST_F(Notes, AListFromBeforeTheLastSaveDeletesAlsoWhatOutlivedAKill) {
  add("first");
  const ZelvarNotePtr listed = cloudNotes().at(0);
  setNetwork(Network::none);
  save("second");
  unfinished<ZVNoteTaskManager>();
  phone.restart();
  setNetwork(Network::wifi);
  settle();
  ASSERT_EQ(cloudText(), "second");
  remove(listed);
  EXPECT_TRUE(cloudNotes().isEmpty());
}

TEST_F(Notes, ADeletedOneStaysDeletedWhileItsLastChangeIsSentAgain) {
  add("first");
  auto& faults = world.home.faults();
  faults.add({AccessFault::Kind::never, 0, 1, "14003"});
  save("second");
  runUntil([&] { return faults.count("14003") == 1; });
  phone.restart();
  faults.add({AccessFault::Kind::late, 3000, 1, "14003"});
  runUntil([&] { return faults.count("14003") > 1; });
  remove(wrapper->note());
  world.machine.runFor(1min);
  phone.restart();
  world.machine.runFor(1min);
  EXPECT_TRUE(cloudNotes().isEmpty());
}

TEST_F(Notes, AnEditorThatWasOpenedAfterASaveMaySaveMoreThanOnce) {
  add("first");
  for (const char* const text : {"second", "third", "fourth"}) {
    wrapper = std::make_shared<ZelvarNoteWrapper>(cloudNotes().at(0));
    for (const char* const part : {" and", " more"}) {
      save(text + QString(part));
      settle();
      ASSERT_EQ(cloudText(), text + QString(part));
    }
  }
}

TEST_F(Notes, WhatWasTypedAfterASaveIsTheNextVersionOfTheSameNote) {
  const QString picture = notePicture(1);
  save("new", {picture});
  type("new and more", picture);  // while the save is on its way
  settle();
  phone.restart();
  world.machine.runFor(30s);
  EXPECT_TRUE(cloudText().startsWith("new and more<img src=\"http")) << cloudText().toStdString();

  wrapper = std::make_shared<ZelvarNoteWrapper>(cloudNotes().at(0));
  for (const char* const text : {"second", "third"}) {
    save(text);
    type("draft");
    settle();
  }
  phone.restart();
  world.machine.runFor(30s);
  EXPECT_EQ(cloudText(), "draft");
}

TEST_F(Notes, TheDraftsOfTwoEditorsAreGoneOnceTheyAreSaved) {
  for (const char* const text : {"one", "two"}) {
    wrapper = std::make_shared<ZelvarNoteWrapper>(nullptr);
    add(text);
    type(text + QString(" draft"));
  }
  phone.signOut();
  phone.signIn(phone.user());
  world.machine.runFor(30s);
  QStringList texts;
  for (const ZelvarNotePtr& note : cloudNotes()) {
    texts << note->htmlText()->noteHtmlContent();
    remove(note);
  }
  EXPECT_THAT(texts, testing::UnorderedElementsAre("one draft", "two draft"));
  phone.restart();
  world.machine.runFor(30s);
  EXPECT_TRUE(cloudNotes().isEmpty());
}

TEST_F(Notes, AnEditGoesOnFromTheDraftOfAnEditorThatIsGone) {
  add("first");
  type("first and much more");
  wrapper = std::make_shared<ZelvarNoteWrapper>(cloudNotes().at(0));
  phone.await<bool>([&](auto done) { wrapper->fetchNoteContentIfNeeded(done); });
  EXPECT_EQ(wrapper->content(), "first and much more");
}

TEST_F(Notes, ADraftIsGoneWithItsSaveAlsoWhenTheDiskWasFull) {
  add("first");
  setNetwork(Network::none);
  type("dra");
  {
    const base::testing::ResourceLimit full(RLIMIT_FSIZE, 0);
    save("draft");
    phone.driver().waitFor("手机空间不足，笔记尚未保存，请联网或清理空间");
  }
  setNetwork(Network::wifi);
  settle();
  phone.restart();
  world.machine.runFor(30s);
  EXPECT_EQ(cloudText(), "draft");
}

/// Neither does the next user get it.
TEST_F(Notes, ASaveThatTheDiskRefusesOutlivesALogout) {
  using app::testing::World;
  const QString store =
      phone.get(platform::libraryFolder) + "/taskdb/" + QString::number(World::kUser) + "/note.db";
  phone.kill();
  ASSERT_TRUE(QDir(store).removeRecursively());
  QFile blocker(store);  // refuses this store alone, not the service's
  ASSERT_TRUE(blocker.open(QIODevice::WriteOnly));
  phone.start();
  phone.show([] { return std::make_shared<ui::ViewController>(); });
  const auto saveAndLeave = [&](const QString& text) {
    setNetwork(Network::none);
    world.machine.runFor(1s);
    wrapper = std::make_shared<ZelvarNoteWrapper>(nullptr);
    save(text);
    phone.driver().waitFor("手机空间不足，笔记尚未保存，请联网或清理空间");
    phone.signOut();
    phone.driver().waitFor("手机空间不足，笔记尚未保存，清理空间前请勿关闭应用");
    setNetwork(Network::wifi);
  };
  saveAndLeave("first");
  phone.signIn(World::kOtherUser);
  world.machine.runFor(30s);
  EXPECT_TRUE(unfinished<ZVNoteTaskManager>().empty() && cloudNotes().isEmpty());
  phone.signOut();
  phone.signIn(World::kUser);
  world.machine.runFor(30s);
  EXPECT_EQ(cloudText(), "first") << "the cloud has room";

  saveAndLeave("second");
  ASSERT_TRUE(blocker.remove());
  world.machine.runFor(5s);
  phone.restart();
  phone.signIn(World::kUser);
  world.machine.runFor(30s);
  EXPECT_EQ(cloudNotes().size(), 2);
}

TEST_F(Notes, ADraftThatAFullDiskRefusesGoesOnFromTheSaveBefore) {
  auto& faults = world.home.faults();
  faults.add({AccessFault::Kind::never, 0, 1, "14001"});
  save("first");
  runUntil([&] { return faults.count("14001") > 0; });
  setNetwork(Network::none);
  {
    const base::testing::ResourceLimit full(RLIMIT_FSIZE, 0);
    type("first and more");
    phone.signOut();
  }
  setNetwork(Network::wifi);
  phone.signIn(app::testing::World::kUser);
  phone.run([] { notes().unsentNewNotes(); });  // as the list of notes asks at once
  world.machine.runFor(3min);
  EXPECT_EQ(cloudText(), "first and more");
}

TEST_F(Notes, AnEditGoesOnFromTheLastSaveAlsoWhenTheDiskIsFullAtTheStart) {
  add("first");
  const ZelvarNotePtr listed = cloudNotes().at(0);
  setNetwork(Network::none);
  save("first and more");
  unfinished<ZVNoteTaskManager>();
  {
    const base::testing::ResourceLimit full(RLIMIT_FSIZE, 0);
    phone.restart();
    wrapper = std::make_shared<ZelvarNoteWrapper>(listed);
    phone.await<bool>([&](auto done) { wrapper->fetchNoteContentIfNeeded(done); });
    EXPECT_EQ(wrapper->content(), "first and more");
    save(wrapper->content() + " and the end");
  }
  setNetwork(Network::wifi);
  settle();
  EXPECT_EQ(cloudText(), "first and more and the end");
}

TEST_F(Notes, OneThatHasArrivedIsNotSentAgainWhenTheDiskWasFull) {
  setNetwork(Network::none);
  save("first");
  unfinished<ZVNoteTaskManager>();
  {
    const FullDisk full;
    setNetwork(Network::wifi);
    settle();
    save("second");
    settle();
    phone.restart();
  }
  settle();
  EXPECT_EQ(cloudText(), "second");
}

TEST_F(Notes, OneThatWasSentWhenTheDiskWasFullIsNotAddedAgainAfterAKill) {
  auto& faults = world.home.faults();
  setNetwork(Network::none);
  save("once", {notePicture(1)});
  unfinished<ZVNoteTaskManager>();
  {
    const FullDisk full;
    faults.add({AccessFault::Kind::never, 0, 1, "14001"});
    setNetwork(Network::wifi);
    runUntil([&] { return faults.count("14001") == 1; });
    phone.restart();
  }
  world.machine.runFor(30s);
  EXPECT_TRUE(cloudText().startsWith("once<img")) << cloudText().toStdString();
}

TEST_F(Notes, OneThatTheDiskRefusedIsStoredAlsoAfterAnotherSignIn) {
  refuses = true;
  {
    FullDisk disk;
    save("precious", {notePicture(1)});
    phone.signOut();
    phone.signIn(phone.user());
    world.machine.runFor(5s);
    disk.makeRoom(1 << 30);
    world.machine.runFor(10s);
    disk.makeRoom(0);
    phone.restart();
  }
  refuses = false;
  world.machine.runFor(30s);
  EXPECT_TRUE(cloudText().startsWith("precious"));
}

TEST_F(Notes, OneThatTheDiskRefusedIsStoredAsSoonAsItFits) {
  setNetwork(Network::none);
  FullDisk disk;
  phone.restart();
  wrapper = std::make_shared<ZelvarNoteWrapper>(nullptr);
  save("precious");
  unfinished<ZVNoteTaskManager>();
  disk.makeRoom(1 << 20);
  world.machine.runFor(10s);
  phone.restart();
  setNetwork(Network::wifi);
  world.machine.runFor(30s);
  EXPECT_EQ(cloudText(), "precious");
}

TEST_F(Notes, ADeletionThatTheDiskRefusesIsKeptWhileSomebodyReadsTheStore) {
  setNetwork(Network::none);
  save("gone");
  const ZelvarNotePtr note = phone.get([] { return notes().unsentNewNotes(); }).at(0);
  {
    const FullDisk full;
    std::shared_ptr<platform::KeyValueStore> reader;
    phone.run([&] { reader = platform::KeyValueStore::open(ZVFileManager::noteTaskDBName()); });
    remove(note);
    phone.run([&] { reader.reset(); });
  }
  world.machine.runFor(10s);
  phone.restart();
  setNetwork(Network::wifi);
  world.machine.runFor(30s);
  EXPECT_TRUE(cloudNotes().isEmpty());
}

TEST_F(Notes, ADeletionWaitsForASilentServiceOnceHoweverManySavesAreUnanswered) {
  add("first");
  const ZelvarNotePtr note = cloudNotes().at(0);
  world.home.faults().add({AccessFault::Kind::never, 0, 1000, "140"});
  for (int i = 0; i < 5; ++i) {
    wrapper = std::make_shared<ZelvarNoteWrapper>(nullptr);
    save(QString("unanswered %1").arg(i));
  }
  world.machine.runFor(10min);
  const auto hasEnded = std::make_shared<bool>(false);
  phone.run([&] {
    notes().deleteNotes({note}, [hasEnded](const auto&, const auto&) { *hasEnded = true; });
  });
  EXPECT_TRUE(world.machine.runUntil([&] { return *hasEnded; }, 90s));
}

TEST_F(Notes, NeverPublishOrDeleteOtherFiles) {
  const QString own = notePicture(1);
  const QString secret = localFile("secret.jpg", read(own));
  const QString roundabout =
      own.section('/', 0, -2) + '/' + QFileInfo(own).dir().relativeFilePath(secret);
  const QString temporary = phone.get(platform::temporaryFolder) + "export.jpg";
  ASSERT_TRUE(QFile::copy(secret, temporary) && QFile::exists(roundabout));
  add("new", {secret, roundabout, temporary});
  save("changed", {secret, roundabout, temporary});
  settle();
  EXPECT_TRUE(cloudText().startsWith("changed"));
  EXPECT_TRUE(cookies.isEmpty());
  EXPECT_TRUE(QFile::exists(secret) && QFile::exists(temporary));
}

TEST_F(Notes, KeepTheirPicturesWhenThePostFailsAndTheFolderMoves) {
  const QString picture = notePicture(1);
  const QString lost = notePicture(2);
  const QString before = localFile("1.jpg", read(picture));
  refuses = true;
  save("text", {picture, lost});
  settle();
  phone.run([&] {  // as it was stored when the app lay elsewhere
    const ZelvarHtmlPtr html = wrapper->note()->htmlText();
    html->notePics()[0]->setLocalPath(before);
    html->setNoteHtmlContent(html->noteHtmlContent().replace(picture, before));
    const auto task = std::make_shared<ZVTaskInfo>();
    task->setFile(wrapper->note());
    notes().startTask(task);
  });
  settle();
  EXPECT_TRUE(cloudNotes().isEmpty());

  refuses = false;
  QFile::remove(before);
  QFile::remove(lost);
  phone.restart();
  world.machine.runFor(30s);
  EXPECT_EQ(cloudText().count("/note_pic/"), 1);
  EXPECT_EQ(cloudText().count("<img"), 1);
}

TEST_F(Notes, ArriveWithoutAPictureThatAPowerFailureHasEmptied) {
  const QString picture = notePicture(1);
  ASSERT_TRUE(QFile::resize(picture, 0));
  save("text", {picture, notePicture(2)});
  settle();
  EXPECT_TRUE(cloudText().startsWith("text<img src=\"http")) << cloudText().toStdString();
  EXPECT_EQ(cloudText().count("<img"), 1);
}

TEST_F(Notes, AreKeptRightAfterTheLoginAndRunOnCellular) {
  phone.restart();
  setNetwork(Network::cellular);
  save("early");
  EXPECT_EQ(unfinished<ZVNoteTaskManager>().size(), 1);
  world.machine.runFor(30s);
  EXPECT_EQ(cloudText(), "early");
}

TEST_F(Notes, GoOutAfterAStartAtWhichTheTicketWasNotToBeHad) {
  setNetwork(Network::none);
  save("text", {notePicture(1)});
  settle();
  phone.restart();
  world.machine.runFor(5min);
  setNetwork(Network::wifi);
  world.machine.runFor(30s);
  EXPECT_EQ(cloudText().count("/note_pic/"), 1);
}

TEST_F(Notes, TheWrapperRefusesAnEmptyNoteAndFetchesAndStars) {
  save("");
  phone.driver().waitFor("笔记内容不能为空");
  add("<div>Plan for today</div>");
  for (const auto network : {Network::none, Network::wifi}) {
    setNetwork(network);
    wrapper->note()->setHtmlText(nullptr);  // as in the recent activity
    EXPECT_EQ(phone.await<bool>([&](auto done) { wrapper->fetchNoteContentIfNeeded(done); }),
              std::tuple(true));
    EXPECT_EQ(wrapper->noteTitle(), "Plan for today");
    EXPECT_EQ(wrapper->content(), "<div>Plan for today</div>");
  }
  phone.run([&] { wrapper->startNote({}); });
  phone.driver().waitFor("收藏成功");
  EXPECT_TRUE(cloudNotes().at(0)->isStared());
}

}  // namespace
