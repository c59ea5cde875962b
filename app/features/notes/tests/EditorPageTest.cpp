// The editor's page in the real web engine.

#include <gtest/gtest.h>

#include <QApplication>
#include <QClipboard>
#include <QGuiApplication>
#include <QMimeData>
#include <QRegularExpression>
#include <QWebEngineView>
#include <csignal>
#include <random>

#include "app/features/notes/editor/ZVEditorViewController.h"
#include "app/features/notes/tests/HostileNotes.h"
#include "base/net/HttpServer.h"
#include "base/testing/Seeds.h"
#include "base/testing/TempFolder.h"
#include "platform/foundation/Deployment.h"
#include "platform/foundation/files/Files.h"
#include "platform/photos/testing/CameraRoll.h"
#include "platform/ui/driver/Driver.h"
#include "platform/ui/driver/ImageHost.h"
#include "platform/ui/view/Drawing.h"
#include "platform/ui/view/Window.h"

namespace {

constexpr double kPatience = 60;

struct Screen final : ZVEditorViewController {
  using ZVEditorViewController::didFinishLoadingEditor;
  using ZVEditorViewController::imageDidUpload;
  using ZVEditorViewController::startEditing;
  using ZVEditorViewController::stopEditing;
  void addImage(const QString& placeholder, Picture picture) override {
    const QString path = folder + QString("/%1.jpg").arg(++pictures);
    const QByteArray jpeg = picture();
    const bool isStored = !jpeg.isEmpty() && platform::files::replace(path, jpeg);
    endAddingImage(placeholder, isStored ? path : QString());
  }

  /// Where pictures are stored, with their numbers as names.
  QString folder;
  int pictures = 0;
};

class EditorPageTest : public testing::Test {
 protected:
  EditorPageTest() {
    screen->folder = QString::fromStdString(folder.path());
    window->setRootController(screen);
    window->makeKeyAndVisible();
  }
  ~EditorPageTest() override { window->setHidden(true); }
  void SetUp() override {
    ASSERT_TRUE(driver.waitUntil([&] { return screen->didFinishLoadingEditor(); }, kPatience));
    // The engine passes over clicks into a page that it has not painted yet.
    ASSERT_TRUE(driver.waitUntil([&] { return showsPlaceholder(); }, kPatience));
  }
  bool showsPlaceholder() {
    const QPointF corner = editor().webView().convert({16, 12}, nullptr) * 2;
    const QImage place = host.picture().copy(QRect(corner.toPoint(), QSize(120, 50)));
    QImage blank = place;
    blank.fill(Qt::white);
    return place != blank;
  }

  QString photo() {
    const QString path = QString::fromStdString(folder.path() / "photo.jpg");
    platform::photos::testing::writePhoto(path, 1);
    return path;
  }
  ZVEditorView& editor() { return screen->editorView(); }
  QVariant evaluate(const QString& script) {
    const auto answer = std::make_shared<std::optional<QVariant>>();
    editor().webView().evaluate(script, [answer](const QVariant& value) { *answer = value; });
    driver.waitUntil([&] { return answer->has_value(); }, kPatience);
    return answer->value();
  }
  bool becomesTrue(const QString& condition) {
    return driver.waitUntil([&] { return evaluate(condition).toBool(); }, kPatience);
  }
  EditorBody body() {
    const auto answer = std::make_shared<std::optional<std::optional<EditorBody>>>();
    editor().readBody([answer](const auto& body) { *answer = body; });
    driver.waitUntil([&] { return answer->has_value(); }, kPatience);
    return answer->value().value();
  }
  std::string html() { return body().html.toStdString(); }
  std::string lines() {
    QString text = body().html;
    text.replace("<input type=\"checkbox\">", "[]").replace("</div><div>", ",");
    return text.remove("<div>").remove("</div>").remove("<br>").toStdString();
  }

  /// Keys and scripts reach the page by different roads, so each waits for the other.
  void type(const QString& text) {
    const QString former = body().html;
    commit(text);
    const auto isThere = [&] {
      const QString now = body().html;
      // A picture's path may have the same letter.
      return now != former && QString(now).remove(QRegularExpression("<[^>]*>")).contains(text);
    };
    ASSERT_TRUE(driver.waitUntil(isThere, kPatience));
  }
  void press(Qt::Key code, Qt::KeyboardModifiers held = Qt::ControlModifier,
             const QString& text = {}) {
    evaluate("0");
    hit(code, held, text);
  }
  static void hit(Qt::Key code, Qt::KeyboardModifiers held = Qt::NoModifier,
                  const QString& text = {}) {
    for (const auto type : {QEvent::KeyPress, QEvent::KeyRelease}) {
      QKeyEvent key(type, code, held, text);
      ui::KeyTarget::current()->keyEvent(key);
    }
  }
  /// As an input method does while one spells a word.
  static void compose(const QString& proposal) {
    const int end = static_cast<int>(proposal.size());
    QInputMethodEvent composing(proposal, {{QInputMethodEvent::Cursor, end, 1, {}}});
    ui::KeyTarget::current()->inputMethodEvent(composing);
  }
  static void commit(const QString& text) {
    QInputMethodEvent commit;
    commit.setCommitString(text);
    ui::KeyTarget::current()->inputMethodEvent(commit);
  }
  void follow(const QString& theirs, const std::optional<QString>& known = {}) {
    editor().followContents(known.value_or(body().html), theirs, [](const auto&...) {});
  }
  /// As a click on the check box of that line does.
  void tick(int line) {
    const QString box = QString("document.querySelectorAll('.task')[%1]").arg(line);
    evaluate("{ const {x, y} = " + box + ".getBoundingClientRect(); " + box +
             ".dispatchEvent(new MouseEvent('click', {bubbles: true, clientX: x + 9, "
             "clientY: y + 9})) }");
  }
  /// Selects what stands between two bars, or puts the caret in the place of one. The bars go.
  void selectBars() {
    evaluate(
        "{ const {load, selectBetween, state} = require('text');"
        "const {doc, tr} = state(); const bars = [];"
        "doc.descendants(({text = ''}, pos) => void [...text].forEach((letter, i) => "
        "letter === '|' && bars.unshift(pos + i))); bars.forEach(at => tr.delete(at, at + 1));"
        "load(tr.doc); const [last, first] = bars;"
        "first === undefined ? selectBetween(last) : selectBetween(first, last - 1) }");
  }
  void choose(const char* menu, const char* item) {
    const QPointF button = driver.frameOf(ui::picture(menu)).center();
    driver.tap(button);
    driver.waitFor(ui::picture(item), kPatience);
    driver.tap(ui::picture(item));
    driver.tap(button);
  }

  const base::testing::TempFolder folder;
  const ui::ImageHost host;
  const ui::Driver driver;
  const std::shared_ptr<ui::Window> window = std::make_shared<ui::Window>();
  const std::shared_ptr<Screen> screen = std::make_shared<Screen>();
};

/// As another program puts it there, or the file manager.
std::unique_ptr<QMimeData> clipboard(const char* html, const char* text, const QImage& image = {},
                                     const QList<QUrl>& files = {}) {
  auto data = std::make_unique<QMimeData>();
  if (*html) data->setHtml(html);
  if (*text) data->setText(text);
  if (!files.isEmpty()) data->setUrls(files);
  if (!image.isNull()) data->setData("image/png", ui::pngFile(ui::Image(image)));
  if (!image.isNull()) data->setImageData(image);
  return data;
}

TEST_F(EditorPageTest, GivesBackWhatWasWrittenAndTheSameAfterLoadingIt) {
  const QString picture = QString::fromStdString(folder.path() / "it's a \"photo\".jpg");
  platform::photos::testing::writePhoto(picture, 1);
  EXPECT_FALSE(body().hasContent);
  screen->startEditing();
  EXPECT_TRUE(becomesTrue("document.hasFocus()")) << "else it shows no caret";
  type("你好");
  choose("note_font_normal", "note_font_strong");
  type("bold");
  choose("note_group_normal", "note_group_like_dot");
  choose("note_checkbox_normal", "note_checkbox_unselected");
  const std::string text = "<ul><li><input type=\"checkbox\">你好<b>bold</b>";
  EXPECT_TRUE(html().find(text) != std::string::npos) << html();

  editor().insertImagePlaceholder();
  EXPECT_FALSE(body().html.contains("<img")) << html();
  EXPECT_TRUE(body().imageUrls.isEmpty());
  editor().replaceImagePlaceholderWithLocalImage(picture);
  const EditorBody written = body();
  EXPECT_EQ(written.imageUrls, QStringList{picture});

  editor().setContents(written.html, {picture});
  EXPECT_EQ(html(), written.html.toStdString());
  EXPECT_TRUE(becomesTrue("document.images[0].naturalWidth === 320"));

  const QString address = "http://127.0.0.1:1/p/0";
  editor().replaceLocalImageWithRemoteImage(address, ZVEditorView::uniqueIdOf(picture));
  EXPECT_EQ(body().imageUrls, QStringList{address});
  EXPECT_FALSE(body().html.contains("photo"));
}

TEST_F(EditorPageTest, WhatIsTypedBeforeThePageIsThereStandsInIt) {
  base::Deployment settings;
  settings.setText("web.origin", "http://127.0.0.1:9");  // whose pages the engine treats as others
  platform::setDeployment(settings);
  for (int i = 0; i < 10; ++i) {
    const auto note = std::make_shared<Screen>();
    note->startEditing();
    window->setRootController(note);
    ASSERT_TRUE(driver.waitUntil([] { return ui::KeyTarget::current(); }, kPatience));
    QKeyEvent key(QEvent::KeyPress, Qt::Key_A, Qt::NoModifier, "a");
    ui::KeyTarget::current()->keyEvent(key);
    ASSERT_TRUE(driver.waitUntil([&] { return note->didFinishLoadingEditor(); }, kPatience));
    const auto html = std::make_shared<QString>();
    const auto isWritten = [&] {
      note->editorView().readBody([html](const auto& body) { *html = body ? body->html : ""; });
      return html->contains('a');
    };
    ASSERT_TRUE(driver.waitUntil(isWritten, 10)) << "in note " << i;
  }
  platform::setDeployment({});
}

TEST_F(EditorPageTest, APictureThatDidNotLoadGetsAnotherTry) {
  const std::filesystem::path photo = folder / "1.jpg";
  const base::HttpServer server([&](const base::HttpRequest&, base::Connection&) {
    const auto bytes = base::readFile(photo);
    return base::HttpResponse{bytes ? 200 : 503, {}, bytes.value_or("")};
  });
  editor().setContents("<img src=\"" + QString::fromStdString(server.url("/1.jpg")) + "\">");
  EXPECT_TRUE(becomesTrue("document.images[0].complete"));
  platform::photos::testing::writePhoto(photo.c_str(), 1);
  editor().refreshImages();
  EXPECT_TRUE(becomesTrue("document.images[0].naturalWidth === 320"));
}

TEST_F(EditorPageTest, WhatOthersHaveWrittenAboveMovesNothingOnTheScreen) {
  const QString text = QString("<div>one</div>").repeated(50) + "<div>two</div>" +
                       QString("<div>three</div>").repeated(50);
  editor().setContents(text);
  const QString line =
      "[...document.querySelectorAll('div')].find(each => each.innerText === 'two')";
  const QString place = "Math.round(" + line + ".getBoundingClientRect().top)";
  evaluate(line + ".scrollIntoView()");
  const QVariant before = evaluate(place);
  ASSERT_TRUE(before.isValid());
  follow("<div>zero</div>" + text);
  EXPECT_TRUE(becomesTrue("document.body.textContent.includes('zero')"));
  EXPECT_EQ(evaluate(place), before);
}

TEST_F(EditorPageTest, APictureOfThisPhoneStaysWhenOthersWriteBesideIt) {
  const QString picture = photo();
  editor().setContents("<img src=\"" + picture + "\">", {picture});
  editor().replaceLocalImageWithRemoteImage("http://127.0.0.1:1/p",
                                            ZVEditorView::uniqueIdOf(picture));
  ASSERT_TRUE(becomesTrue("document.images[0].naturalWidth === 320"));
  follow("new<img src=\"http://127.0.0.1:1/p\">");
  EXPECT_EQ(html(), "<div>new<img src=\"http://127.0.0.1:1/p\"></div>");
  EXPECT_EQ(evaluate("document.images[0].naturalWidth").toInt(), 320);
}

TEST_F(EditorPageTest, WhatOthersHaveWrittenReplacesNothingThatWasWrittenHere) {
  screen->startEditing();
  editor().setContents("one");
  const EditorBody before = body();
  type("two");
  const std::string written = html();
  follow("onethree", before.html);
  EXPECT_EQ(html(), written);
  editor().insertImagePlaceholder();
  follow("theirs");
  EXPECT_TRUE(body().isAddingPictures);
}

TEST_F(EditorPageTest, WhatOthersHaveWrittenComesInRightBehindAComposedWord) {
  const QString text = "<div><a href=\"http://h/\">A</a></div>";
  editor().setContents(QString(text).replace("</a>", "</a>|"));
  screen->startEditing();
  selectBars();
  evaluate("0");
  compose("zao");
  driver.wait(0.05);
  commit("早");
  follow("<div>new</div>" + text, text);
  driver.wait(0.1);
  EXPECT_EQ(html(), "<div>new</div>" + QString(text).replace("</a>", "</a>早").toStdString());
}

TEST_F(EditorPageTest, TwoPeopleWriteInOneList) {
  const QString box = "<input type=\"checkbox\">";
  const QString ticked = "<input type=\"checkbox\" checked=\"checked\">";
  const auto list = [&](QStringList items) {
    for (QString& item : items)
      item = "<div>" + (item.startsWith('+') ? ticked + item.mid(1) : box + item) + "</div>";
    return items.join("");
  };
  const struct {
    QStringList known, ours, theirs, both;  // "+" for a tick
  } kCases[] = {
      {{"milk", "tea", "rice"},
       {"+milk", "tea", "rice"},
       {"milk", "tea", "+rice"},
       {"+milk", "tea", "+rice"}},
      {{"milk", "tea"},
       {"milk", "+tea", "rice"},
       {"oats", "milk", "tea", "salt"},
       {"oats", "milk", "+tea", "rice", "salt"}},
      {{"milk", "tea", ""},
       {"milk", "tea", "rice"},
       {"milk", "tea", "salt"},
       {"milk", "tea", "rice", "salt"}},
      {{"milk", "tea"}, {"milk, 2 l", "tea"}, {"+milk", "tea"}, {"+milk, 2 l", "tea"}},
      {{"milk", "tea", "rice"}, {"milk", "rice"}, {"milk", "tea", "+rice"}, {"milk", "+rice"}},
      {{"milk", "tea"}, {"milk", "green tea"}, {"milk"}, {"milk", "green tea"}},
      {{"milk", "tea", "rice"},
       {"tea", "rice", "milk"},
       {"+milk, 2 l", "tea", "rice"},
       {"tea", "rice", "+milk, 2 l"}},
      {{"milk", "tea"}, {"tea", "milk"}, {"+tea", "milk"}, {"+tea", "milk"}},
      {{"milk", "milk", "rice", "tea", "milk"},
       {"milk", "rice", "milk", "+tea", "milk"},
       {"milk", "milk", "rice", "milk", "tea"},
       {"milk", "rice", "milk", "milk", "+tea"}},
      {{"milk 1 l", "tea", "rice", "milk 2 l"},
       {"milk 2 l", "tea", "rice", "milk 1 l"},
       {"+milk 1 l", "tea", "rice", "milk 2 l"},
       {"milk 2 l", "tea", "rice", "+milk 1 l"}},
      {{"milk", "tea"},
       {"milk", "green tea"},
       {"milk", "black tea"},
       {"milk", "green tea"}},  // neither
      {{"milk", "tea"}, {"milk", "tea", "rice"}, {"milk", "tea", "rice"}, {"milk", "tea", "rice"}},
      {{"ask Anna and Bob", "tea"},
       {"ask Anne and Bob", "+tea"},
       {"+ask Anna and Bobby", "tea"},
       {"+ask Anne and Bobby", "+tea"}},
      {{"a cat"}, {"a cart"}, {"a coat"}, {"a cart"}},                           // neither
      {{"tea at 10:30"}, {"tea at 11:30"}, {"tea at 10:45"}, {"tea at 11:30"}},  // neither
      {{"bread and milk"},
       {"+bread and milk"},
       {"milk", "bread and milk 2 l"},
       {"milk", "+bread and milk 2 l"}},
      {{"cheese and milk for lunch"},
       {"bread and milk for lunch at noon"},
       {"cheese and milk and jam for lunch"},
       {"bread and milk and jam for lunch at noon"}},
      {{"milk", "", "tea", "", "rice"},
       {"milk", "salt", "tea", "", "rice"},
       {"milk", "", "+tea", "", "rice"},
       {"milk", "salt", "+tea", "", "rice"}},
      {{"milk and tea", "rice"},
       {"milk and tea", "salt", "rice"},
       {"milk and", " tea", "rice"},
       {"milk and", "tea", "salt", "rice"}},
  };
  screen->startEditing();
  for (const auto& [known, ours, theirs, both] : kCases) {
    editor().setContents(list(ours));
    follow(list(theirs), list(known));
    EXPECT_EQ(html(), list(both).toStdString());
  }
}

TEST_F(EditorPageTest, AnItemThatTwoPeopleMakeSomethingElseOfIsWhatOneSays) {
  screen->startEditing();
  for (const QString ours : {"<ol><li>A</li><li>B</li></ol><div>C</div>",
                             "<ul><li>A<ul><li>B</li></ul></li></ul><div>C</div>"}) {
    editor().setContents(ours);
    follow("<ul><li>A</li></ul><div>B</div><div>C</div>",
           "<ul><li>A</li><li>B</li></ul><div>C</div>");
    EXPECT_EQ(html(), ours.toStdString());
  }

  editor().setContents("<div>A</div>");
  follow("<ul><li>A<br>B</li></ul>", "<ul><li>A</li></ul>");
  EXPECT_EQ(html(), "<div>A</div><div>B</div>");

  editor().setContents("<ul><li>A</li><li>B</li></ul>");
  editor().execEditCommand(ZVEditCommand::orderedList);
  const QString theirs = "<ul><li>A</li></ul><div>B</div>";
  follow(theirs);
  EXPECT_EQ(html(), theirs.toStdString()) << "it has been numbered before";
}

TEST_F(EditorPageTest, TwoPeopleWriteInOneTable) {
  const auto table = [](const char* cells) {
    return "<table><tbody><tr><td>" +
           QString(cells).replace(" | ", "</td><td>").replace(" / ", "</td></tr><tr><td>") +
           "</td></tr></tbody></table>";
  };
  const struct {
    const char *known, *ours, *theirs, *both;
  } kCases[] = {
      {"milk | tea / rice | salt", "oats | tea / rice | jam", "milk | tea / figs | salt",
       "oats | tea / figs | jam"},
      {"a | b", "a | b", "a | <pre>b</pre>", "a | <pre>b</pre>"},
  };
  screen->startEditing();
  for (const auto& [known, ours, theirs, both] : kCases) {
    editor().setContents(table(ours));
    follow(table(theirs), table(known));
    EXPECT_EQ(html(), table(both).toStdString());
  }
}

TEST_F(EditorPageTest, AnUndoTakesOutNoLettersOfOthers) {
  screen->startEditing();
  type("mine");
  press(Qt::Key_Return, Qt::NoModifier, "\r");
  type("too");
  follow("theirs<div>too</div>");
  for (int i = 0; i < 5; ++i) press(Qt::Key_Z);
  type("more");
  EXPECT_TRUE(body().html.contains("theirs")) << html();
}

TEST_F(EditorPageTest, WhoWritesOnBelowWhatOthersHaveWrittenFindsTheCaretInItsLine) {
  editor().setContents("<div>milk</div><div>tea</div>");
  screen->startEditing();
  press(Qt::Key_Up, Qt::NoModifier);
  type("s");
  follow("<div>oats</div>" + body().html + "<div>salt</div>");
  type("!");
  EXPECT_EQ(lines(), "oats,mils!k,tea,salt");
  follow(body().html.replace("mils!k", "mils!k, 2 l"));
  type("?");
  EXPECT_EQ(lines(), "oats,mils!?k, 2 l,tea,salt");
}

TEST_F(EditorPageTest, ThreeClicksSelectALineWithoutItsEnd) {
  screen->startEditing();
  for (const QString rest : {"</div><div>three</div>", "</div><hr><div>three</div>"}) {
    editor().setContents("<div>one two" + rest);
    driver.wait(0.6);  // else they count with those before
    driver.tap(editor().webView().convert({30, 20}, nullptr), 3);
    EXPECT_TRUE(becomesTrue("getSelection().toString() === 'one two'"));
    type("x");
    EXPECT_EQ(html(), "<div>x" + rest.toStdString());
    driver.wait(0.6);
    driver.tap(editor().webView().convert({200, 20}, nullptr), 2);  // right of the text
    driver.wait(0.2);
    type("y");
    EXPECT_EQ(html(), "<div>xy" + rest.toStdString());
  }
}

TEST_F(EditorPageTest, AWordThatIsDeletedLeavesTheSpacesAroundIt) {
  screen->startEditing();
  for (const double place : {48, 60}) {  // the second one is in the right half of the "d"
    editor().setContents("<div>an old man</div>");
    evaluate("0");
    driver.wait(0.6);  // else the clicks count with those before
    driver.tap(editor().webView().convert({place, 20}, nullptr), 2);
    ASSERT_TRUE(becomesTrue("getSelection().toString() === 'old'")) << place;
    press(Qt::Key_Backspace, Qt::NoModifier);
    type("young");
    EXPECT_EQ(html(), "<div>an young man</div>");
  }
}

TEST_F(EditorPageTest, TwoClicksSelectTheWordBelowThem) {
  const QString picture = photo();
  const struct {
    QString text;
    const char* letter;
    const char* word;
  } kCases[] = {
      {"<div>我们今天吃饭</div>", "们", "我们"},
      {"<div>我们今天吃饭</div>", "今", "今天"},
      {"<div>我们今天吃饭</div><div>B</div>", "饭", "吃饭"},
      {"<div>sun下午ok,机场</div>", "n", "sun"},
      {"<div>sun下午ok,机场 B</div>", "场", "机场"},
      {"<div>我<b>们</b><a href=\"http://127.0.0.1:1/\">今</a>天</div>", "们", "我们"},
      {"<div>I don't, you 𠀀B</div>", "t", "don't"},
      {"<div>早上😀下午</div>", "上", "早上"},
      {"<div>早上<img src=\"" + picture + "\">下午</div>", "上", "早上"},
      {"<div>，" + QString("早上").repeated(10) + "我们</div>", "我", "我们"},  // below
  };
  screen->startEditing();
  for (const auto& [text, letter, word] : kCases) {
    editor().setContents(text, {picture});
    for (const double share : {0.1, 0.4, 0.6, 0.9}) {
      const QVariantList place =
          evaluate(QString("{ const texts = document.createTreeWalker(zvrichTextField, 4);"
                           "while (!texts.nextNode().data.includes('%1'));"
                           "const range = document.createRange(); const node = texts.currentNode;"
                           "range.setStart(node, node.data.indexOf('%1'));"
                           "range.setEnd(node, range.startOffset + 1);"
                           "const {x, y, width, height} = range.getBoundingClientRect();"
                           "[x + width * %2, y + height / 2] }")
                       .arg(letter)
                       .arg(share))
              .toList();
      driver.wait(0.6);  // else the clicks count with those before
      driver.tap(editor().webView().convert({place[0].toDouble(), place[1].toDouble()}, nullptr),
                 2);
      driver.wait(0.3);
      const QString selected = evaluate("getSelection().toString()").toString();
      EXPECT_EQ(selected.toStdString(), word) << letter << " at " << share;
    }
  }
}

TEST_F(EditorPageTest, TheLastItemStaysOneWhereItIsMoved) {
  const QString ticked = "<input type=\"checkbox\" checked=\"checked\">";
  for (const auto& [text, moved] :
       {std::pair("<div>A</div><div>" + ticked + "B</div>",
                  "<div>" + ticked + "B</div><div>A</div>"),
        {"<ul><li>A</li><li>B</li></ul>", "<ul><li>B</li><li>A</li></ul>"},
        {"<div>A</div><ul><li>B</li></ul>", "<ul><li>B</li></ul><div>A</div>"}}) {
    editor().setContents(text);
    screen->startEditing();
    driver.wait(0.6);  // else the clicks count with those before
    driver.tap(editor().webView().convert({50, 50}, nullptr), 3);
    ASSERT_TRUE(becomesTrue("getSelection().toString() === 'B'"));
    press(Qt::Key_X);
    ASSERT_TRUE(becomesTrue("zvrichTextField.innerText.trim() === 'A'"));
    evaluate(
        "getSelection().removeAllRanges(); find('A', true, true, true); "
        "getSelection().collapseToStart()");
    press(Qt::Key_V);
    EXPECT_TRUE(driver.waitUntil([&] { return body().html == moved; }, 10)) << html();
  }
}

TEST_F(EditorPageTest, TwoClicksBelowTheTextLeadToItsEnd) {
  editor().setContents("<div>one</div><div>two</div>");
  screen->startEditing();
  evaluate("0");
  driver.tap(editor().webView().convert({200, 300}, nullptr), 2);
  driver.wait(0.2);
  type("three");
  EXPECT_EQ(html(), "<div>one</div><div>twothree</div>");
}

TEST_F(EditorPageTest, AClickBetweenTwoParagraphsLeadsToTheEndOfTheFirst) {
  editor().setContents("<p>one</p><p>two</p>");
  screen->startEditing();
  driver.wait(0.6);  // the page does not show it yet
  driver.tap(editor().webView().convert({200, 39.5}, nullptr));
  type("|");
  EXPECT_EQ(html(), "<p>one|</p><p>two</p>");
}

TEST_F(EditorPageTest, BackspaceTakesOutThePictureThatWasClicked) {
  const QString picture = photo();
  editor().setContents("<img src=\"" + picture + "\"><div>A</div>", {picture});
  screen->startEditing();
  ASSERT_TRUE(becomesTrue("document.images[0]?.naturalWidth === 320"));
  evaluate("document.execCommand('selectAll'); getSelection().collapseToEnd()");
  driver.tap(editor().webView().convert({100, 100}, nullptr));
  press(Qt::Key_Backspace, Qt::NoModifier);
  EXPECT_TRUE(becomesTrue("document.images.length === 0"));
  EXPECT_EQ(html(), "<div><br></div><div>A</div>");
}

TEST_F(EditorPageTest, TheMenuOfAPictureThatIsSelectedCutsTheSelection) {
  const QString picture = photo();
  editor().setContents("<div>A</div><img src=\"" + picture + "\"><div>B</div>", {picture});
  screen->startEditing();
  ASSERT_TRUE(becomesTrue("document.images[0]?.naturalWidth === 320"));
  press(Qt::Key_A);
  ASSERT_TRUE(becomesTrue("!getSelection().isCollapsed"));
  editor().webView().page()->openMenu({100, 150});
  press(Qt::Key_X);
  EXPECT_TRUE(becomesTrue("document.images.length === 0"));
}

TEST_F(EditorPageTest, ThreeClicksSelectALineWithoutThePicturesBesideIt) {
  const QString picture = photo();
  const QString image = "<img src=\"" + picture + "\">";
  editor().setContents("<div>one two" + image + "three" + image + "</div>", {picture});
  screen->startEditing();
  // The page shows the caret again when each picture has got its size.
  ASSERT_TRUE(becomesTrue("document.images[1]?.naturalWidth === 320 && scrollY > 0"));
  driver.wait(0.6);
  evaluate("getSelection().collapse(document.images[0].parentNode, 0); scrollTo(0, 0)");
  const auto above = [&](int picture) {
    const QString top = QString("document.images[%1].getBoundingClientRect().top").arg(picture);
    return editor().webView().convert({30, evaluate(top).toDouble() - 16}, nullptr);
  };
  for (const auto& [picture, line] : {std::pair(0, "one two"), {1, "three"}}) {
    driver.wait(0.6);
    driver.tap(above(picture), 3);
    EXPECT_TRUE(becomesTrue(QString("getSelection().toString() === '%1'").arg(line)));
    EXPECT_TRUE(becomesTrue("!getSelection().getRangeAt(0).cloneContents().querySelector('img')"));
  }
  driver.wait(0.6);
  const QPointF first = above(0), second = above(1);
  driver.tap(first);
  driver.drag(first, second);
  EXPECT_TRUE(becomesTrue("/^one two\\s*three$/.test(getSelection().toString())")) << "by words";
}

TEST_F(EditorPageTest, WhatIsWrittenBelowAPictureIsALineOfItsOwn) {
  const QString picture = photo();
  editor().setContents("<div><img src=\"" + picture + "\"></div><div>A</div>", {picture});
  screen->startEditing();
  ASSERT_TRUE(becomesTrue("document.images[0]?.naturalWidth === 320"));
  const auto clickPicture = [&] {
    driver.tap(editor().webView().convert({100, 100}, nullptr));
    // Nobody is so quick that a button overtakes the click.
    EXPECT_TRUE(becomesTrue("getSelection().anchorNode?.contains(document.images[0])"));
  };
  clickPicture();
  type("B");
  type("C");
  EXPECT_TRUE(html().ends_with("\"></div><div>BC</div><div>A</div>")) << html();

  clickPicture();
  QInputMethodEvent composing("ni", {});
  ui::KeyTarget::current()->inputMethodEvent(composing);
  type("你");
  type("好");
  EXPECT_TRUE(html().ends_with("\"></div><div>你好</div><div>BC</div><div>A</div>")) << html();

  clickPicture();
  editor().execEditCommand(ZVEditCommand::unorderedList);
  type("D");
  EXPECT_TRUE(body().html.contains("\"></div><ul><li>D</li></ul><div>你好")) << html();

  clickPicture();
  editor().insertCheckbox(false);
  type("E");
  EXPECT_TRUE(body().html.contains("\"></div><div><input type=\"checkbox\">E")) << html();
}

TEST_F(EditorPageTest, ReturnBelowAPictureMakesOneLine) {
  const QString picture = photo();
  editor().setContents("<img src=\"" + picture + "\">", {picture});
  screen->startEditing();
  ASSERT_TRUE(becomesTrue("document.images[0]?.naturalWidth === 320"));
  press(Qt::Key_End);
  press(Qt::Key_Return, Qt::NoModifier, "\r");
  type("A");
  EXPECT_TRUE(html().ends_with("\"></div><div>A</div>")) << html();
}

TEST_F(EditorPageTest, APictureThatNeverComesLeavesTheSelectedText) {
  editor().setContents("keep me");
  screen->startEditing();
  evaluate("document.execCommand('selectAll')");
  editor().insertImagePlaceholder();
  editor().removeImagePlaceholder();
  EXPECT_EQ(html(), "<div>keep me</div><div><br></div>");
  press(Qt::Key_Z);
  EXPECT_TRUE(driver.waitUntil([&] { return html() == "<div>keep me</div>"; }, 10)) << html();
  EXPECT_TRUE(becomesTrue("document.images.length === 0"));
}

TEST_F(EditorPageTest, APictureStandsBetweenTheLines) {
  const QString picture = photo();
  screen->startEditing();
  const struct {
    const char* text;
    int caret;
    const char* expected;
  } cases[] = {
      {"<div>one two</div><div>three</div>", 7,
       "<div>one two</div><div>*</div><div>X</div><div>three</div>"},
      {"<div>one two</div>", 4, "<div>one&nbsp;</div><div>*</div><div>Xtwo</div>"},
      {"<div>one two</div>", 0, "<div>*</div><div>Xone two</div>"},
      {"<ol><li>one</li><li>two</li></ol>", 3, "<ol><li>one<br>*</li><li>X</li><li>two</li></ol>"},
  };
  for (const auto& [text, caret, expected] : cases) {
    editor().setContents(text);
    evaluate(QString("getSelection().collapse(document.createTreeWalker("
                     "document.getElementById('zvrichTextField'), 4).nextNode(), %1)")
                 .arg(caret));
    editor().insertImagePlaceholder();
    type("X");
    editor().replaceImagePlaceholderWithLocalImage(picture);
    EXPECT_EQ(body().html.replace("<img src=\"" + picture + "\">", "*").toStdString(), expected);
  }
}

/// The app gives each the same id until it has made a file of it.
TEST_F(EditorPageTest, PhotosOfTheCameraRollStayThemselves) {
  screen->startEditing();
  const auto addPhoto = [&](int number) {
    const QString path = screen->folder + "/roll";
    platform::photos::testing::writePhoto(path, number);
    editor().insertImagePlaceholder();
    screen->addImage(ZVEditorView::kPlaceholderId,
                     [path] { return platform::files::read(path).value_or(QByteArray()); });
  };
  const QString photo = "<img src=\"" + screen->folder + "/%1.jpg\">";
  type("one");
  addPhoto(1);
  type("two");
  addPhoto(2);
  const QString both = "<div>one</div><div>" + photo.arg(1) + "</div><div>two</div><div>" +
                       photo.arg(2) + "</div><div><br></div>";
  EXPECT_EQ(body().html, both);

  const QString address = "http://127.0.0.1:1/p/0";
  screen->imageDidUpload(screen->folder + "/1.jpg", address);
  editor().setContents(body().html, {screen->folder + "/2.jpg"});
  addPhoto(3);
  EXPECT_EQ(body().imageUrls,
            QStringList({address, screen->folder + "/2.jpg", screen->folder + "/3.jpg"}));
}

TEST_F(EditorPageTest, ATickWhileReadingIsAnEdit) {
  editor().setContents("<input type=\"checkbox\">milk");
  tick(0);
  EXPECT_TRUE(driver.waitUntil([&] { return screen->isEditing(); }, kPatience));
  EXPECT_EQ(html(), "<div><input type=\"checkbox\" checked=\"checked\">milk</div>");
}

/// The second tap at a place has to meet the same item.
TEST_F(EditorPageTest, ATickMovesNeitherThePageNorTheCaret) {
  editor().setContents("<div style=\"background: #0f0\">" +
                       QString("<div><input type=\"checkbox\">milk</div>").repeated(60) + "</div>");
  // Nobody taps before there is something to see.
  ASSERT_TRUE(driver.waitUntil(
      [&] { return host.picture().pixelColor(600, 600) == QColor(Qt::green); }, kPatience));
  ui::ScrollView& scroll = editor().webView().scrollView();
  ASSERT_TRUE(driver.waitUntil([&] { return scroll.largestOffset().y() > 600; }, kPatience));
  const auto tick = [&](int item) {
    scroll.setOffset({0, 600});
    const QString box = QString("document.querySelectorAll('.task')[%1]").arg(item);
    ASSERT_TRUE(becomesTrue("scrollY === 600"));
    const QVariantList place =
        evaluate("[...'xy'].map(side => " + box + ".getBoundingClientRect()[side])").toList();
    // Long enough for a busy machine's page to hear of it before it hears that editing begins.
    driver.press(editor().webView().convert(
                     QPointF(place.at(0).toDouble() + 9, place.at(1).toDouble() + 9), nullptr),
                 0.4);
    EXPECT_TRUE(becomesTrue(box + ".hasAttribute('data-checked')"));
    driver.wait(0.3);
    EXPECT_EQ(scroll.offset().y(), 600);
  };
  const auto comesIntoLine = [&](const QString& text, int item) {
    return becomesTrue(QString("document.querySelectorAll('.task')[%1].textContent.includes('%2')")
                           .arg(item)
                           .arg(text));
  };
  tick(30);
  ASSERT_TRUE(screen->isEditing());
  type("here");
  EXPECT_TRUE(comesIntoLine("here", 30));
  evaluate(
      "{ const {firstChild: text} = document.querySelector('.task');"
      "getSelection().setBaseAndExtent(text, 0, text, 2) }");
  tick(32);
  type("there");
  EXPECT_TRUE(comesIntoLine("mitherelk", 0)) << "what was selected is not replaced";
}

TEST_F(EditorPageTest, AnUndoTakesATickBackBeforeTheWordsThatCameBeforeIt) {
  const std::string box = "<input type=\"checkbox\">";
  editor().setContents(QString::fromStdString("<div>" + box + "oat</div>"));
  screen->startEditing();
  press(Qt::Key_S, Qt::NoModifier, "s");
  const QVariantList place =
      evaluate(
          "[...'xy'].map(side => document.querySelector('.task').getBoundingClientRect()[side])")
          .toList();
  driver.tap(editor().webView().convert(
      QPointF(place.at(0).toDouble() + 9, place.at(1).toDouble() + 9), nullptr));
  ASSERT_TRUE(becomesTrue("document.querySelector('.task').hasAttribute('data-checked')"));
  const std::string ticked = html();
  const std::string before = "<div>" + box + "oats</div>";
  const std::string opened = "<div>" + box + "oat</div>";
  const std::pair<Qt::Key, std::string> kSteps[] = {
      {Qt::Key_Z, before}, {Qt::Key_Z, opened}, {Qt::Key_Y, before}, {Qt::Key_Y, ticked}};
  for (const auto& [key, text] : kSteps) {
    press(key);
    EXPECT_TRUE(driver.waitUntil([&] { return html() == text; }, kPatience)) << html();
  }
  type("x");
  press(Qt::Key_Backspace, Qt::NoModifier);
  ASSERT_TRUE(driver.waitUntil([&] { return html() == ticked; }, kPatience)) << html();
  press(Qt::Key_Z);
  EXPECT_TRUE(driver.waitUntil([&] { return html() != ticked; }, kPatience));
  EXPECT_TRUE(body().html.contains("checked")) << "what was deleted since comes back first";
}

/// Else a double click would select a word further down, and a drag all that is below.
TEST_F(EditorPageTest, OnlyWritingMovesTheLowestLineUp) {
  editor().setContents(QString("<div>two words</div>").repeated(60));
  screen->startEditing();
  ui::ScrollView& scroll = editor().webView().scrollView();
  ASSERT_TRUE(driver.waitUntil([&] { return scroll.largestOffset().y() > 600; }, kPatience));
  scroll.setOffset({0, 600});
  ASSERT_TRUE(becomesTrue("scrollY === 600"));
  const QPointF lowest = editor().webView().convert({30, editor().webView().height() - 4}, nullptr);
  const QString isSelected = "getSelection().toString().trim() === 'two'";
  for (int i = 0; i < 5 && !evaluate(isSelected).toBool();
       ++i) {  // a busy machine parts the clicks
    driver.wait(0.6);
    driver.tap(lowest, 2);
  }
  EXPECT_TRUE(becomesTrue(isSelected));
  driver.wait(0.6);
  driver.drag(lowest + QPointF(50, 0), lowest - QPointF(14, 0), 0.8);
  EXPECT_TRUE(becomesTrue("/^two wo?r?$/.test(getSelection().toString())"));
  EXPECT_EQ(scroll.offset().y(), 600);
  type("three");
  EXPECT_TRUE(becomesTrue("scrollY > 620"));
  EXPECT_EQ(body().html.count("two words"), 59);
}

/// The next letter replaces what is selected.
TEST_F(EditorPageTest, ADragInALineThatIsHalfHiddenSelectsThere) {
  editor().setContents(QString("<div>two words</div>").repeated(59) + "<div>half a line</div>" +
                       QString("<div>two words</div>").repeated(59));
  screen->startEditing();
  ui::ScrollView& scroll = editor().webView().scrollView();
  const double height = editor().webView().height();
  ASSERT_TRUE(driver.waitUntil([&] { return scroll.largestOffset().y() > 2000; }, kPatience));
  const QVariantList line =
      evaluate(
          "{ const {top, bottom} = document.querySelector('div div:nth-child(60)')"
          ".getBoundingClientRect(); [top + scrollY, bottom + scrollY] }")
          .toList();
  const std::pair<double, double> places[] = {{line.at(0).toDouble() + 8 - height, height - 4},
                                              {line.at(1).toDouble() - 8, 4}};
  for (const auto& [offset, y] : places) {
    scroll.setOffset({0, offset});
    ASSERT_TRUE(becomesTrue(QString("Math.abs(scrollY - %1) < 1").arg(offset)));
    const QPointF at = editor().webView().convert({20, y}, nullptr);
    driver.drag(at, at + QPointF(55, 0), 0.8);
    EXPECT_TRUE(becomesTrue("/^(half a|alf a)/.test(getSelection().toString())"))
        << evaluate("getSelection().toString()").toString().toStdString();
    driver.wait(0.6);
  }
}

TEST_F(EditorPageTest, ADragThatScrollsSelectsNothing) {
  editor().setContents(QString("<div>two words</div>").repeated(60));
  ui::ScrollView& scroll = editor().webView().scrollView();
  ASSERT_TRUE(driver.waitUntil([&] { return scroll.largestOffset().y() > 600; }, kPatience));
  const QPointF word = editor().webView().convert({40, 400}, nullptr);
  driver.drag(word, word - QPointF(30, 200), 0.8);
  ASSERT_TRUE(becomesTrue("scrollY > 100"));
  EXPECT_EQ(evaluate("getSelection().toString()").toString(), "");
}

TEST_F(EditorPageTest, AnEditorThatWasLeftBeginsWithACaret) {
  editor().setContents("A whole story.");
  screen->startEditing();
  press(Qt::Key_A);
  ASSERT_TRUE(becomesTrue("!getSelection().isCollapsed"));
  screen->stopEditing();
  screen->startEditing();
  type(" The end.");
  EXPECT_EQ(html(), "<div>A whole story. The end.</div>");
}

TEST_F(EditorPageTest, WhatWasTypedStaysWhenOneLeavesAPageThatIsLate) {
  screen->startEditing();
  evaluate("0");
  editor().webView().evaluate("for (const end = Date.now() + 500; Date.now() < end;);", {});
  hit(Qt::Key_A, Qt::NoModifier, "a");
  editor().resignFirstResponder();
  EXPECT_TRUE(becomesTrue("zvrichTextField.textContent === 'a'"));
}

TEST_F(EditorPageTest, WhatIsTypedWhileAScreenAboveSlidesAwayStays) {
  screen->startEditing();
  type("A");
  const auto above = std::make_shared<ui::ViewController>();
  screen->present(above, true);
  driver.wait(1);
  above->dismiss(true);
  ASSERT_TRUE(ui::KeyTarget::current());
  hit(Qt::Key_B, Qt::NoModifier, "b");
  driver.wait(1);
  type("C");
  EXPECT_EQ(html(), "<div>AbC</div>");
}

TEST_F(EditorPageTest, AnUndoTakesNothingBackThatWasWrittenBeforeTheEditorWasLeft) {
  const auto becomes = [&](const std::string& text) {
    return driver.waitUntil([&] { return html() == text; }, kPatience);
  };
  screen->startEditing();
  press(Qt::Key_A, Qt::NoModifier, "a");
  ASSERT_TRUE(becomes("<div>a</div>"));
  screen->stopEditing();
  screen->startEditing();
  press(Qt::Key_B, Qt::NoModifier, "b");
  ASSERT_TRUE(becomes("<div>ab</div>"));
  press(Qt::Key_Z);
  EXPECT_TRUE(becomes("<div>a</div>")) << html();
}

TEST_F(EditorPageTest, WhatWasSelectedWhileReadingIsNotReplaced) {
  editor().setContents("A whole story.");
  editor().webView().becomeFocus();
  press(Qt::Key_A);
  ASSERT_TRUE(becomesTrue("!getSelection().isCollapsed"));
  screen->startEditing();
  type(" The end.");
  EXPECT_EQ(html(), "<div>A whole story. The end.</div>");
}

TEST_F(EditorPageTest, ATapBehindALineThatWrapsBeginsEditingThere) {
  editor().setContents(QString("字").repeated(60));
  ASSERT_TRUE(becomesTrue("zvrichTextField.textContent.length === 60"));
  driver.wait(0.6);  // the page does not show it yet
  driver.press(editor().webView().convert({editor().bounds().width() - 5, 20}, nullptr), 0.4);
  ASSERT_TRUE(becomesTrue("getSelection().anchorOffset > 0"));
  press(Qt::Key_Home, Qt::NoModifier);
  type("|");
  EXPECT_TRUE(html().starts_with("<div>|")) << html();
}

TEST_F(EditorPageTest, ATapOnALinkBeginsEditingThere) {
  editor().setContents(R"(<div><a href="http://h/">linked</a></div><div>end</div>)");
  ASSERT_TRUE(becomesTrue("zvrichTextField.textContent.length === 9"));
  driver.wait(0.6);  // the page does not show it yet
  driver.press(editor().webView().convert({40, 24}, nullptr), 0.4);
  ASSERT_TRUE(driver.waitUntil([&] { return screen->isEditing(); }, kPatience));
  type("|");
  EXPECT_TRUE(html().ends_with("<div>end</div>")) << html();
}

void sendToPages(int signal) {
  for (QWidget* widget : QApplication::allWidgets()) {
    const auto* engine = qobject_cast<QWebEngineView*>(widget);
    const qint64 process = engine ? engine->page()->renderProcessPid() : 0;
    if (process > 1) kill(static_cast<pid_t>(process), signal);
  }
}

/// As on a busy machine.
TEST_F(EditorPageTest, AClickCountsAlsoWhenThePageHearsLateOfAllThatIsDone) {
  const struct {
    bool isRead;
    const char* written;
  } kCases[] = {
      {true, "<div>one</div><div>two</div><div>txhree</div>"},
      {false, "<ol><li>one</li><li>two</li></ol><div>txhree</div>"},
  };
  for (const auto& [isRead, written] : kCases) {
    screen->stopEditing();
    editor().setContents("<div>|one</div><div>two|</div><div>three</div>");
    if (!isRead) screen->startEditing();
    selectBars();
    const QVariantList place =
        evaluate("{ const {left, top} = require('text').view.coordsAtPos(12); [left, top + 8] }")
            .toList();
    driver.wait(0.6);  // the page does not show it yet
    sendToPages(SIGSTOP);
    if (!isRead) editor().execEditCommand(ZVEditCommand::orderedList);
    driver.tap(editor().webView().convert(QPointF(place.at(0).toDouble(), place.at(1).toDouble()),
                                          nullptr));
    QKeyEvent letter(QEvent::KeyPress, Qt::Key_X, Qt::NoModifier, "x");
    ui::KeyTarget::current()->keyEvent(letter);
    driver.wait(0.5);
    sendToPages(SIGCONT);
    EXPECT_TRUE(driver.waitUntil([&] { return html() == written; }, 10)) << html();
  }
}

TEST_F(EditorPageTest, WhatIsPastedOverTheWholeNoteTakesItsPlace) {
  for (const bool isEmptied : {false, true}) {
    editor().setContents("<div>one</div>");
    screen->startEditing();
    press(Qt::Key_A);
    if (isEmptied) press(Qt::Key_Backspace, Qt::NoModifier);
    QGuiApplication::clipboard()->setMimeData(clipboard("<p>A</p><p>B</p>", "A\nB").release());
    press(Qt::Key_V);
    EXPECT_TRUE(driver.waitUntil([&] { return html() == "<p>A</p><p>B</p>"; }, 10)) << html();
  }
}

TEST_F(EditorPageTest, TheLinesOfCodeBecomeItems) {
  editor().setContents("<pre>one\ntwo</pre><div>three</div>");
  screen->startEditing();
  evaluate("getSelection().collapse(document.querySelector('pre').firstChild, 5)");
  editor().insertCheckbox(false);
  type("|");
  EXPECT_EQ(lines(), "one,[]t|wo,three");
}

/// After each tap, the app gives the page the keyboard.
TEST_F(EditorPageTest, ATapCountsThoughThePageGetsTheKeyboardAtOnce) {
  editor().setContents("<div>one</div><div>two</div>");
  screen->startEditing();
  ASSERT_TRUE(becomesTrue("document.hasFocus()"));
  evaluate(
      "getSelection().collapse(zvrichTextField.firstChild.firstChild, 1);"
      "ZVEditor.getField('zvrichTextField').focus()");
  type("|");
  EXPECT_EQ(html(), "<div>o|ne</div><div>two</div>");
}

TEST_F(EditorPageTest, WhoeverComesBackFromTheTitleReplacesNothing) {
  editor().setContents("A whole story.");
  screen->startEditing();
  press(Qt::Key_A);
  ASSERT_TRUE(becomesTrue("!getSelection().isCollapsed"));
  editor().resignFirstResponder();
  editor().becomeFirstResponder();
  type(" The end.");
  EXPECT_EQ(html(), "<div>A whole story. The end.</div>");
}

TEST_F(EditorPageTest, ReturnGoesOnWithTheListOfCheckBoxes) {
  const std::string box = "<input type=\"checkbox\">";
  const std::string ticked = "<input type=\"checkbox\" checked=\"checked\">";
  const std::string picture = "<img src=\"http://127.0.0.1:1/a\">";
  const struct {
    std::string line;
    std::string expected;
  } kCases[] = {
      {ticked + "milk", "<div>" + ticked + "milk</div><div>" + box + "|</div>"},
      {"<div>" + box + "milk</div>", "<div>" + box + "milk</div><div>" + box + "|</div>"},
      {"<div>" + box + "milk<br></div>", "<div>" + box + "milk</div><div>" + box + "|</div>"},
      {"<div>" + box + "milk</div><div>" + box + "</div>",
       "<div>" + box + "milk</div><div>|</div>"},
      {"<ul><li>" + box + "milk</li><li>" + box + "</li></ul>",
       "<ul><li>" + box + "milk</li></ul><div>|</div>"},
      {"<ul><li>" + box + "milk<ul><li>" + box + "</li></ul></li></ul>",
       "<ul><li>" + box + "milk</li><li>" + box + "|</li></ul>"},
      {"<div>" + box + picture + "</div>",
       "<div>" + box + picture + "</div><div>" + box + "|</div>"},
      {"<ul><li><p>milk</p><p>eggs</p></li></ul>", "<ul><li>milk<br>eggs</li><li>|</li></ul>"},
      {"<div>" + box + "milk</div><div>eggs</div>",
       "<div>" + box + "milk</div><div>eggs</div><div>|</div>"},
      {R"(<div><span style="color:red">milk</span><br></div>)",
       R"(<div><span style="color: red;">milk</span></div><div>|</div>)"},
  };
  for (const auto& [line, expected] : kCases) {
    screen->stopEditing();
    editor().setContents(QString::fromStdString(line));
    evaluate("getSelection().removeAllRanges()");
    screen->startEditing();
    press(Qt::Key_Return, Qt::NoModifier, "\r");
    type("|");
    EXPECT_EQ(html(), expected) << line;
  }
  editor().setContents("<ul><li><p>milk</p><p>eggs</p></li></ul>");
  evaluate("getSelection().collapse(document.querySelector('[data-list]').firstChild, 2)");
  press(Qt::Key_X, Qt::NoModifier, "x");
  press(Qt::Key_Return, Qt::NoModifier, "\r");
  type("|");
  EXPECT_EQ(html(), "<ul><li>mix</li><li>|lk<br>eggs</li></ul>");

  editor().setContents(QString::fromStdString("<div>" + box + "milk</div>"));
  evaluate(
      "getSelection().setBaseAndExtent(document.querySelector('.task').firstChild, 1,"
      "document.querySelector('.task').firstChild, 3)");
  press(Qt::Key_Return, Qt::NoModifier, "\r");
  type("|");
  EXPECT_EQ(html(), "<div>" + box + "m</div><div>" + box + "|k</div>") << "instead of \"il\"";

  for (const auto& [text, expected] :
       {std::pair("<div>" + ticked + "milk</div>",
                  "<div>" + box + "</div><div>" + ticked + "|milk</div>"),
        {"<ul><li>" + box + "milk<div>" + ticked + "eggs</div></li></ul>",
         "<ul><li>" + box + "milk</li><li>" + box + "</li><li>" + ticked + "|eggs</li></ul>"}}) {
    editor().setContents(QString::fromStdString(text));
    evaluate("getSelection().collapse([...document.querySelectorAll('.task')].at(-1), 0)");
    press(Qt::Key_Return, Qt::NoModifier, "\r");
    type("|");
    EXPECT_EQ(html(), expected) << "it stays done";
  }

  editor().setContents("<div><input type=\"checkbox\"></div>");
  evaluate("getSelection().collapse(document.querySelector('.task'), 0)");
  QGuiApplication::clipboard()->setText("milk\neggs");
  press(Qt::Key_V);
  EXPECT_TRUE(driver.waitUntil([&] { return lines() == "[]milk,[]eggs"; }, kPatience)) << lines();
}

TEST_F(EditorPageTest, ACheckBoxIsNoLetterOfItsLine) {
  const QString list =
      "<div>A</div><div><input type=\"checkbox\">B</div><div><input type=\"checkbox\">C</div>";
  const struct {
    const char* caret;  // beside the letter of the second line
    Qt::Key key;
    Qt::KeyboardModifiers held;
    const char* expected;
  } kCases[] = {
      {"1", Qt::Key_Home, Qt::NoModifier, "A,[]|B,[]C"},
      {"1", Qt::Key_Home, Qt::ShiftModifier, "A,[]|,[]C"},
      {"0", Qt::Key_Down, Qt::ShiftModifier, "A,[]|C"},
      {"0", Qt::Key_Left, Qt::NoModifier, "A|,[]B,[]C"},
      {"1", Qt::Key_Delete, Qt::NoModifier, "A,[]B|C"},
  };
  const auto load = [&](const QString& caret) {
    editor().setContents(list);
    screen->startEditing();
    evaluate("getSelection().collapse(document.querySelectorAll('#zvrichTextField div')[1], " +
             caret + ")");
  };
  for (const auto& [caret, key, held, expected] : kCases) {
    load(caret);
    press(key, held);
    press(Qt::Key_Bar, Qt::NoModifier, "|");
    ASSERT_TRUE(driver.waitUntil([&] { return body().html.contains("|"); }, kPatience));
    EXPECT_EQ(lines(), expected);
  }
  load("0");
  const QVariantList box =
      evaluate(
          "[...'xy'].map(side => document.querySelector('.task').getBoundingClientRect()[side])")
          .toList();
  const QPointF corner =
      editor().webView().convert(QPointF(box.at(0).toDouble(), box.at(1).toDouble()), nullptr);
  driver.drag(corner + QPointF(-8, 9), corner + QPointF(100, 9));
  type("|");
  EXPECT_EQ(lines(), "A,[]|,[]C");

  load("0");
  press(Qt::Key_End, Qt::ControlModifier | Qt::ShiftModifier);
  press(Qt::Key_C);
  const auto copied = [] { return QGuiApplication::clipboard()->text(); };
  EXPECT_TRUE(driver.waitUntil([&] { return copied() == "☐ B\n☐ C"; }, kPatience)) << "as a text";
}

TEST_F(EditorPageTest, LinesThatAreDeletedTakeTheirOwnCheckBoxes) {
  const std::string ticked = "<input type=\"checkbox\" checked=\"checked\">";
  const std::string rest = "<div><input type=\"checkbox\">B</div><div>" + ticked + "C</div>";
  const auto left = [&] { return body().html.remove("<br>").toStdString(); };
  for (const std::string& first : {"<div>" + ticked + "A</div>", std::string("<div>A</div>")}) {
    for (const Qt::Key key : {Qt::Key_Delete, Qt::Key_Backspace, Qt::Key_X}) {
      editor().setContents(QString::fromStdString(first + rest));
      screen->startEditing();
      evaluate("getSelection().collapse(document.querySelector('#zvrichTextField div'), 0)");
      press(Qt::Key_Home, Qt::NoModifier);
      press(Qt::Key_Down, Qt::ShiftModifier);
      press(key, key == Qt::Key_X ? Qt::ControlModifier : Qt::NoModifier);
      EXPECT_TRUE(driver.waitUntil([&] { return left() == rest; }, kPatience)) << left();
      if (key != Qt::Key_X) continue;
      press(Qt::Key_V);
      EXPECT_TRUE(driver.waitUntil([&] { return left() == first + rest; }, kPatience)) << left();
    }
  }
  for (const std::string& empty : {std::string("<div><br></div>"), "<div>" + ticked + "</div>"}) {
    editor().setContents(QString::fromStdString(empty + rest));
    evaluate("getSelection().selectAllChildren(document.querySelector('#zvrichTextField div'))");
    evaluate("getSelection().collapseToEnd()");
    press(Qt::Key_Delete, Qt::NoModifier);
    EXPECT_TRUE(driver.waitUntil([&] { return left() == rest; }, kPatience)) << left();
  }
  for (const auto& [text, moved] :
       {std::pair("<div><br></div>" + rest, "<div></div>" + rest),
        {"A<br>" + ticked + "B", "<div>A</div><div>" + ticked + "B</div>"}}) {
    editor().setContents(QString::fromStdString(text));
    evaluate("getSelection().collapse(zvrichTextField, 0)");
    press(Qt::Key_Down, Qt::ShiftModifier);
    press(Qt::Key_X);
    EXPECT_TRUE(driver.waitUntil([&] { return left().size() < moved.size() - 4; }, kPatience));
    press(Qt::Key_V);
    EXPECT_TRUE(driver.waitUntil([&] { return left() == moved; }, kPatience)) << left();
  }
}

/// It would stand between the words.
TEST_F(EditorPageTest, ALineThatIsDrawnUpToWordsLeavesItsCheckBox) {
  const QString text = "<div>A</div><div><input type=\"checkbox\" checked=\"checked\">B</div>";
  const auto compose = [&] {
    for (const char* const proposal : {"n", "ni"}) {
      QInputMethodEvent composing(proposal, {});
      ui::KeyTarget::current()->inputMethodEvent(composing);
    }
    type("|");
  };
  const std::function<void()> kWays[] = {
      [&] { press(Qt::Key_Bar, Qt::NoModifier, "|"); },
      [&] {
        press(Qt::Key_Backspace, Qt::NoModifier);
        press(Qt::Key_Bar, Qt::NoModifier, "|");
      },
      compose,
  };
  const auto load = [&] {
    editor().setContents(text);
    screen->startEditing();
    evaluate("getSelection().collapse(document.querySelector('#zvrichTextField div'), 1)");
    press(Qt::Key_Right, Qt::ShiftModifier);
  };
  for (const auto& write : kWays) {
    load();
    write();
    EXPECT_TRUE(driver.waitUntil([&] { return html() == "<div>A|B</div>"; }, 10)) << html();
  }
  load();
  press(Qt::Key_X);
  EXPECT_TRUE(driver.waitUntil([&] { return html() == "<div>AB</div>"; }, 10)) << html();
  press(Qt::Key_V);
  EXPECT_TRUE(driver.waitUntil([&] { return body().html == text; }, 10)) << html();

  load();
  press(Qt::Key_Left, Qt::NoModifier);
  press(Qt::Key_Delete, Qt::NoModifier);
  EXPECT_TRUE(driver.waitUntil([&] { return html() == "<div>AB</div>"; }, 10)) << html();
  press(Qt::Key_Z);
  press(Qt::Key_Bar, Qt::NoModifier, "|");
  const QString undone = QString(text).replace("A", "A|");
  EXPECT_TRUE(driver.waitUntil([&] { return body().html == undone; }, 10)) << html();

  editor().setContents("<div>A</div><div><b><input type=\"checkbox\">B</b></div>");
  evaluate("getSelection().collapse(document.querySelector('#zvrichTextField div'), 1)");
  press(Qt::Key_Delete, Qt::NoModifier);
  EXPECT_TRUE(driver.waitUntil([&] { return html() == "<div>A<b>B</b></div>"; }, 10)) << html();
}

TEST_F(EditorPageTest, ALineIsPastedAboveAnItemOrInPlaceOfItsText) {
  const QString ticked = "<input type=\"checkbox\" checked=\"checked\">";
  const QByteArray line = "<div>B</div><br class=\"Apple-interchange-newline\">";
  for (const QByteArray& copied : {QByteArray(), line}) {
    for (const bool isSelected : {false, true}) {
      editor().setContents("<div>" + ticked + "A</div>");
      screen->startEditing();
      evaluate("getSelection().selectAllChildren(document.querySelector('.task'))");
      press(Qt::Key_End, Qt::NoModifier);
      press(Qt::Key_Home, isSelected ? Qt::ShiftModifier : Qt::NoModifier);
      QGuiApplication::clipboard()->setMimeData(clipboard(copied, "B\n").release());
      press(Qt::Key_V);
      const QString box = copied.isEmpty() ? "<input type=\"checkbox\">" : "";
      const QString expected = isSelected ? "<div>" + ticked + "B</div>"
                                          : "<div>" + box + "B</div><div>" + ticked + "A</div>";
      EXPECT_TRUE(driver.waitUntil([&] { return body().html == expected; }, kPatience)) << html();
    }
  }
}

TEST_F(EditorPageTest, WhatIsPastedIntoALineFollowsIt) {
  const QString box = "<input type=\"checkbox\">";
  const QString ticked = "<input type=\"checkbox\" checked=\"checked\">";
  const QString list = "<ul>\n<li>B</li>\n<li><p>C</p></li>\n</ul>";
  const QString lineEnd = "<br class=\"Apple-interchange-newline\">";
  const QString drawing = "<img src=\"data:image/svg+xml,A\">";
  const struct {
    QString text;
    QString pasted;
    QString expected;
  } kCases[] = {
      {"<div>A|Z</div>", "<h1>B</h1>", "<div>AB|Z</div>"},
      {"<ul><li>A|Z</li></ul>", "<pre>B\nC</pre>", "<ul><li>AB<br>C|Z</li></ul>"},
      {"<div>A|</div>", "<span style=\"white-space: pre-wrap\">B\nC</span>",
       "<div>AB</div><div>C|</div>"},
      {"<div>" + box + "|</div>", "<span style=\"white-space: pre-wrap\">B\nC</span>",
       "<div>" + box + "B</div><div>" + box + "C|</div>"},
      {"<div>A|</div>", "B ", "<div>AB |</div>"},
      {"<div>A|Z</div>", "B&nbsp;", "<div>AB |Z</div>"},
      {"<div>A|Z</div>", "<ol>\n<li>\nB</li></ol>" + lineEnd, "<div>AB|Z</div>"},
      {"<div>A|</div>", "<div>" + box + "B</div>" + lineEnd, "<div>AB|</div>"},
      {"<div>A|</div><div>Z</div>", "<div>" + lineEnd + "B</div>" + lineEnd,
       "<div>A</div><div>B</div><div>|</div><div>Z</div>"},
      {"<div>A|Z</div>", "<style>h2 { color: red }</style>\n<h2>B</h2>\n", "<div>AB|Z</div>"},
      {"<div>A</div><div>|<br></div>", "<h1>B</h1>", "<div>A</div><h1>B|</h1>"},
      {"<div>" + box + "|</div>", list, "<div>" + box + "B</div><div>" + box + "C|</div>"},
      {"<div>" + box + "A|</div>", "<h1>B</h1><p>C<br>D</p>",
       "<div>" + box + "AB</div><div>" + box + "C</div><div>" + box + "D|</div>"},
      {"<div>" + box + "A|</div>", "<blockquote><p>B</p><p>C</p></blockquote><p>D</p>",
       "<div>" + box + "AB</div><div>" + box + "C</div><div>" + box + "D|</div>"},
      {"<div>A|</div>", "<div style=\"left: -9999px\">C</div>",
       "<div>AB|</div>"},  // its plain text
      {"<div>A</div><div>|<br></div>",
       "<div style=\"display: grid\"><b>B</b><span style=\"box-sizing: border-box\">C</span></div>",
       "<div>A</div><div><b>B</b></div><div>C|</div>"},
      {"<div>A|Z</div>",
       "<div style=\"display: flex\"><b>B</b><span style=\"box-sizing: border-box\">C</span></div>",
       "<div>A<b>B</b> C|Z</div>"},
      {"<div>" + box + "|</div>", "<li style=\"color:red\">B</li><li style=\"color:red\">C</li>",
       "<div style=\"color: red;\">" + box + "B</div><div style=\"color: red;\">" + box +
           "C|</div>"},
      {"<div>A</div><div>" + box + "|</div>", "<div>" + ticked + "B<br></div>" + lineEnd,
       "<div>A</div><div>" + ticked + "B|</div>"},
      {"<div>A</div><div>" + box + "|</div>", "<div>" + ticked + "B</div><div>" + box + "C</div>",
       "<div>A</div><div>" + ticked + "B</div><div>" + box + "C|</div>"},
      {"<p>A</p><b>" + box + "|</b><div>Z</div>", "<p>B</p><p>C</p>",
       "<p>A</p><div>" + box + "B</div><div>" + box + "C|</div><div>Z</div>"},
      {"<div>" + ticked + "|Z</div>", "<p>B</p><p>C</p>",
       "<div>" + box + "B</div><div>" + box + "C</div><div>" + ticked + "|Z</div>"},
      {"<div>" + box + "A|</div>", "<div>B</div><div>C</div>",
       "<div>" + box + "AB</div><div>" + box + "C|</div>"},
      {"<div>A</div><div>|<br></div>",
       "<ul style=\"white-space: pre-wrap\">\n<li>B</li>\n<li>C</li></ul>",
       "<div>A</div><ul><li>B</li><li>C|</li></ul>"},
      {"<ul><li>A</li><li>|<br></li></ul>", "<ul><li>B</li></ul>" + lineEnd,
       "<ul><li>A</li><li>B|</li></ul>"},
      {"<div>" + box + "<i>|Z</i></div>", "<div>" + box + "B</div>",
       "<div>" + box + "B|<i>Z</i></div>"},
      {"<div><b>" + box + "|</b></div><div>Z</div>", "<p>B</p>",
       "<div>" + box + "B|</div><div>Z</div>"},
      {"<ul><li><p>A|Z</p><p>Y</p></li></ul>", "<p>B</p><p>C</p>",
       "<ul><li>AB</li><li>C|Z<br>Y</li></ul>"},
      {"<ul><li style=\"display:inline\">A|Z</li></ul>", "<p>B</p><p>C</p>",
       "<ul><li>AB</li><li>C|Z</li></ul>"},
      {"<ul><li>|<br></li><li>Z</li></ul>", "<li>B</li>", "<ul><li>B|</li><li>Z</li></ul>"},
      {"<div>A|Z</div>", "<a href=\"http://h/\"><h2>B</h2></a>",
       "<div>A<a href=\"http://h/\">B</a>|Z</div>"},
      {"<div>A|Z</div>", "<div>B <div style=\"display: inline\">C</div> D</div>",
       "<div>AB C D|Z</div>"},
      {"<div>A|Z</div>", "<div>" + drawing + "<p>B</p></div>",
       "<div>A" + drawing + "</div><div>B|Z</div>"},
      {"<div>" + box + "A|</div><div>Z</div>",
       "<title>T</title><!--a--><p>B<i style=\"display:none\">C</i></p><!--b-->",
       "<div>" + box + "AB|</div><div>Z</div>"},
      {"<div>A|Z</div>",
       "B<i style=\"margin: 4px\"></i>C<i style=\"margin: 0px\"></i>D<svg viewBox=\"0 0 8 "
       "8\"></svg>",
       "<div>AB CD<img "
       "src=\"data:image/svg+xml,%3Csvg%20xmlns%3D%22http%3A%2F%2Fwww.w3.org%2F2000%2F"
       "svg%22%20viewBox%3D%220%200%208%208%22%20width%3D%228%22%2F%3E\" width=\"8\" "
       "height=\"8\">|Z</div>"},
      {"<div>A|Z</div>", "<i>B<b style=\"margin: 4px\"> </b>C</i>", "<div>A<i>B C|</i>Z</div>"},
      {"<table><tbody><tr><td>A|Z</td></tr></tbody></table>", "<span style=\"color:red\">B</span>C",
       "<table><tbody><tr><td>A<span style=\"color: red;\">B</span>C|Z</td></tr></tbody></table>"},
  };
  for (const auto& [text, pasted, expected] : kCases) {
    editor().setContents(text);
    screen->startEditing();
    selectBars();
    QGuiApplication::clipboard()->setMimeData(clipboard(pasted.toUtf8(), "B").release());
    press(Qt::Key_V);
    ASSERT_TRUE(becomesTrue("zvrichTextField.textContent.includes('B')"));
    type("|");
    EXPECT_EQ(html(), expected.toStdString()) << pasted.toStdString();
  }
}

TEST_F(EditorPageTest, LinesThatArePastedOverAPictureStayLines) {
  const QString picture = photo();
  editor().setContents("<div>A <img src=\"" + picture + "\"> Z</div>", {picture});
  screen->startEditing();
  evaluate(
      "{ const range = document.createRange(); range.selectNode(document.images[0]);"
      "getSelection().removeAllRanges(); getSelection().addRange(range) }");
  QGuiApplication::clipboard()->setMimeData(
      clipboard("<div><b>B</b></div><div>C</div>", "B\nC").release());
  press(Qt::Key_V);
  const char* const expected = "<div>A <b>B</b></div><div>C Z</div>";
  EXPECT_TRUE(driver.waitUntil([&] { return html() == expected; }, 10)) << html();
}

/// They lie in one bold element that is not bold, with bare line ends between them.
TEST_F(EditorPageTest, TheLinesOfASharedDocumentAreLinesOfTheNote) {
  editor().setContents("");
  screen->startEditing();
  QGuiApplication::clipboard()->setMimeData(
      clipboard("<b style=\"font-weight:normal\"><p>A</p><br><ul><li>B</li></ul><br><p>C</p></b>",
                "A")
          .release());
  press(Qt::Key_V);
  const char* const lines = "<p>A</p><div><br></div><ul><li>B</li></ul><div><br></div><p>C</p>";
  EXPECT_TRUE(driver.waitUntil([&] { return html() == lines; }, 10)) << html();
}

TEST_F(EditorPageTest, WhatFollowsAPastedWordStandsBehindIt) {
  editor().setContents("<div><b>one two</b></div>");
  screen->startEditing();
  evaluate("getSelection().collapse(document.querySelector('b').firstChild, 4)");
  type("A");
  QGuiApplication::clipboard()->setText("B  C\r\nD");
  press(Qt::Key_V);
  ASSERT_TRUE(becomesTrue("zvrichTextField.textContent.includes('D')"));
  type("E");
  const std::string pasted = "<div><b>one AB&nbsp; C</b></div><div><b>D";
  EXPECT_EQ(html(), pasted + "Etwo</b></div>");
  press(Qt::Key_Z);
  EXPECT_TRUE(driver.waitUntil([&] { return html() == pasted + "two</b></div>"; }, 10)) << html();
  press(Qt::Key_Z);
  EXPECT_TRUE(driver.waitUntil([&] { return html() == "<div><b>one Atwo</b></div>"; }, 10))
      << html();
}

TEST_F(EditorPageTest, AProgramThatHangsWithTheClipboardIsAskedOnce) {
  struct Hanging final : QMimeData {
    explicit Hanging(int& questions) : questions(questions) {}
    QStringList formats() const override { return ++questions, QStringList(); }
    int& questions;
  };
  int questions = 0;
  QGuiApplication::clipboard()->setMimeData(std::make_unique<Hanging>(questions).release());
  screen->startEditing();
  type("A");
  press(Qt::Key_V);
  type("B");
  EXPECT_TRUE(driver.waitUntil([&] { return html() == "<div>AB</div>"; }, 10)) << html();
  EXPECT_EQ(questions, 1);
  QGuiApplication::clipboard()->clear();
}

TEST_F(EditorPageTest, EachSelectedLineGetsOneCheckBox) {
  editor().setContents("one<div><input type=\"checkbox\">two</div><div>three</div><div>four</div>");
  screen->startEditing();
  evaluate(
      "{ const lines = document.querySelector('#zvrichTextField').childNodes;"
      "getSelection().setBaseAndExtent(lines[0].firstChild, 2, lines[3], 0) }");
  editor().insertCheckbox(true);
  const std::string ticked = "<input type=\"checkbox\" checked=\"checked\">";
  EXPECT_EQ(html(), "<div>" + ticked + "one</div><div>" + ticked + "two</div><div>" + ticked +
                        "three</div><div>four</div>");
  editor().insertCheckbox(true);
  EXPECT_EQ(html(), "<div>one</div><div>two</div><div>three</div><div>four</div>");

  const QString box = "<input type=\"checkbox\">";
  const QString done = QString::fromStdString(ticked);
  const struct {
    QString text;
    QString once;
    QString twice;
  } kCases[] = {
      {"<div>" + done + "A</div><div>B</div>", "<div>" + done + "A</div><div>" + box + "B</div>",
       "<div>" + box + "A</div><div>" + box + "B</div>"},
      {"<div><div>A</div><div>B</div></div>", "<div>" + box + "A</div><div>" + box + "B</div>",
       "<div>A</div><div>B</div>"},
      {"<div><b><i>A</i><br>B</b></div>",
       "<div>" + box + "<b><i>A</i></b></div><div>" + box + "<b>B</b></div>",
       "<div><b><i>A</i></b></div><div><b>B</b></div>"},
      {"<div>A</div><table><tbody><tr><td>B</td></tr></tbody></table><div>C</div>",
       "<div>" + box + "A</div><table><tbody><tr><td><div>" + box +
           "B</div></td></tr></tbody></table><div>" + box + "C</div>",
       "<div>A</div><table><tbody><tr><td>B</td></tr></tbody></table><div>C</div>"},
  };
  for (const auto& [text, once, twice] : kCases) {
    editor().setContents(text);
    for (const QString& expected : {once, twice}) {
      evaluate("document.execCommand('selectAll')");
      editor().insertCheckbox(false);
      EXPECT_EQ(html(), expected.toStdString());
    }
  }

  editor().setContents(
      "<video src=\"http://h/v\" controls></video>one");  // the engine leads nowhere from there
  press(Qt::Key_A);
  editor().insertCheckbox(true);
  EXPECT_EQ(html(), "<div>" + ticked + "<video src=\"http://h/v\" controls=\"\"></video>one</div>");
}

TEST_F(EditorPageTest, ACheckBoxStandsInThePlaceOfItsItemsDot) {
  editor().setContents(
      "<ul><li>A</li><li><input type=\"checkbox\">B</li><li><b><input type=\"checkbox\">C</b></li>"
      "<li>D<input type=\"checkbox\">E</li></ul>");
  EXPECT_TRUE(becomesTrue(
      "{ const place = letter => { find(letter, true); return getSelection().getRangeAt(0)"
      ".getBoundingClientRect() };"
      "place('A').left === place('B').left && place('A').left === place('C').left &&"
      "document.querySelector('input').getBoundingClientRect().left >= place('D').right }"));

  editor().setContents(
      "<ul><li><input type=\"checkbox\">A</li><li><input type=\"checkbox\"></li><li>B</li></ul>");
  screen->startEditing();
  evaluate("getSelection().collapse(document.querySelectorAll('.task')[1], 0)");
  press(Qt::Key_Backspace, Qt::NoModifier);
  type("|");
  EXPECT_EQ(html(), "<ul><li><input type=\"checkbox\">A|</li><li>B</li></ul>") << "no dot appears";
}

TEST_F(EditorPageTest, ALineStaysWhenItsTextGoes) {
  for (const bool isCut : {false, true}) {
    editor().setContents("A<div><br></div><div>B</div>");
    screen->startEditing();
    evaluate(
        "{ const text = document.querySelector('#zvrichTextField').firstChild.firstChild;"
        "getSelection().setBaseAndExtent(text, 1, text, " +
        QString(isCut ? "0" : "1") + ") }");
    isCut ? press(Qt::Key_X) : press(Qt::Key_Backspace, Qt::NoModifier);
    type("|");
    EXPECT_EQ(html(), "<div>|</div><div><br></div><div>B</div>");
  }
  editor().setContents("A<hr>one two<div>B</div>");
  evaluate("getSelection().removeAllRanges(); find('two')");
  press(Qt::Key_Backspace, Qt::NoModifier);
  type("|");
  EXPECT_EQ(html(), "<div>A</div><hr><div>one |</div><div>B</div>");
}

TEST_F(EditorPageTest, TheFirstLineIsOneLikeTheOthers) {
  screen->startEditing();
  type("A");
  press(Qt::Key_Return, Qt::NoModifier, "\r");
  press(Qt::Key_Return, Qt::NoModifier, "\r");
  type("B");
  const QString rest = "<div><br></div><div>B</div>";
  EXPECT_TRUE(driver.waitUntil([&] { return body().html == "<div>A</div>" + rest; }, kPatience));
  evaluate("getSelection().collapse(document.querySelector('div div'), 0)");
  editor().execEditCommand(ZVEditCommand::unorderedList);
  EXPECT_EQ(body().html, "<ul><li>A</li></ul>" + rest) << "the blank line stays";
}

TEST_F(EditorPageTest, ANoteKeepsItsLinesWhenItIsLoaded) {
  const auto lines = [&] {
    return evaluate(
               "{ const text = document.createRange(); text.selectNodeContents(zvrichTextField);"
               "Math.round(text.getBoundingClientRect().height / 25.6) }")
        .toInt();
  };
  for (const char* const text : {"A<br><br>B", "&nbsp;<b>A</b>", "&nbsp;<br>A", "A<br><b></b><br>B",
                                 "<section>A</section><br><div>B</div>", "<i><div>A</div></i><br>B",
                                 R"(<div>A <div style="display: inline">B</div> C<p>D</p></div>)",
                                 R"(<div>A <div style="display:inline-block">B</div> C</div>)"}) {
    evaluate(QString("zvrichTextField.innerHTML = '%1'").arg(text));
    const int expected = lines();
    editor().setContents(text);
    EXPECT_EQ(lines(), expected) << text;
  }
}

TEST_F(EditorPageTest, ANoteKeepsWhatAPageTellsByItsLayout) {
  const QString ticked = "<input type=\"checkbox\" checked=\"checked\">";
  const QString table =
      "<table style=\"border-collapse: collapse;\"><tbody><tr>"
      "<td style=\"border: 1px solid red; padding: 8px;\" width=\"90\">A</td>"
      "<td style=\"text-align: right;\">1</td></tr></tbody></table>";
  const std::pair<QString, QString> kCases[] = {
      {table, table},
      {"<table><col width=\"90\"><tr><td>A</td></tr></table>",
       "<table><tbody><tr><td width=\"90\">A</td></tr></tbody></table>"},
      {"<div style=\"display: flex\"><div>" + ticked + "</div><div><p>A</p><p>B</p></div></div>",
       "<div>" + ticked + "A</div><p>B</p>"},
      {"<ul><li>" + ticked + "<p>A</p></li></ul>", "<ul><li>" + ticked + "A</li></ul>"},
      {"<ol start=\"3\"><li>A</li><li>B<pre>C</pre></li><li>D</li></ol>",
       "<ol><li value=\"3\">A</li><li>B</li></ol><pre>C</pre><ol><li value=\"5\">D</li></ol>"},
      {"<div style=\"font-size: 17px\"><h1>A</h1>B</div>",
       "<h1>A</h1><div style=\"font-size: 17px;\">B</div>"},
      {"<blockquote><p>A</p><p>B</p></blockquote><p>C</p>",
       "<blockquote>A</blockquote><blockquote>B</blockquote><p>C</p>"},
      {"<p><q>A</q> <ins>B</ins></p>", "<p><q>A</q> <ins>B</ins></p>"},
      {"<pre>\n\nA\n</pre>", "<pre>\n\nA\n</pre>"},
      {"<video><source src=\"http://h/v\"></video>",
       "<div><video src=\"http://h/v\" controls=\"\"></video></div>"},
      {"<audio src=\"http://h/a\">No sound</audio>",
       "<div><video src=\"http://h/a\" controls=\"\"></video></div>"},
      // Said for each line, it would make the note too long to be saved.
      {"<div style=\"color: red; font-size: 17px\"><p>A</p><h2>B</h2><ul><li>C</li></ul></div>",
       "<div style=\"color: red; font-size: 17px;\"><p>A</p><h2>B</h2><ul><li>C</li></ul></div>"},
      {"<ol type=\"a\"><li>A</li></ol><center>B</center><div dir=\"rtl\">C</div>",
       "<ol><li style=\"list-style-type: lower-alpha;\">A</li></ol>"
       "<div style=\"text-align: center;\">B</div><div style=\"direction: rtl;\">C</div>"},
      {"<div><a href=\"http://h/\" style=\"text-decoration: none\">A</a><img src=\"http://h/\" "
       "style=\"width: 9px\"></div>",
       "<div><a href=\"http://h/\" style=\"text-decoration-line: none;\">A</a><img "
       "src=\"http://h/\" style=\"width: 9px;\"></div>"},
  };
  for (const auto& [page, stored] : kCases) {
    editor().setContents(page);
    EXPECT_EQ(html(), stored.toStdString());
    editor().setContents(stored);
    EXPECT_EQ(html(), stored.toStdString()) << "opened again";
  }
}

TEST_F(EditorPageTest, ATableGoesWithTheTextOfItsCells) {
  editor().setContents(
      "<div>A</div><table><tbody><tr><td>B</td><td>C</td></tr><tr><td>D</td><td>E</td></tr>"
      "</tbody></table><div>F</div>");
  screen->startEditing();
  evaluate(
      "{ const cells = document.querySelectorAll('td');"
      "getSelection().setBaseAndExtent(cells[0].firstChild, 0, cells[3].firstChild, 1) }");
  press(Qt::Key_X);
  EXPECT_TRUE(driver.waitUntil([&] { return html() == "<div>A</div><div><br></div><div>F</div>"; },
                               kPatience))
      << html();
  const QString table =
      "<table><tbody><tr><td>B</td><td>C</td></tr><tr><td>%1</td><td>%2</td></tr>"
      "</tbody></table><div>F</div>";
  editor().setContents(table.arg("one", "two"));
  evaluate(
      "{ const cells = document.querySelectorAll('td');"
      "getSelection().setBaseAndExtent(cells[2].firstChild.firstChild, 1,"
      "cells[3].firstChild.firstChild, 1) }");
  press(Qt::Key_Backspace, Qt::NoModifier);
  const std::string left = table.arg("o", "wo").toStdString();
  EXPECT_TRUE(driver.waitUntil([&] { return html() == left; }, 10)) << "the cells stay: " << html();
}

TEST_F(EditorPageTest, ATableThatHadNoWidthElsewhereIsSeen) {
  editor().setContents("<table style=\"width: 0px\"><tbody><tr><td>A</td></tr></tbody></table>");
  EXPECT_TRUE(becomesTrue("document.querySelector('table').offsetWidth > 0"));
}

TEST_F(EditorPageTest, WhatAPageCutsOffOrFadesInIsSeen) {
  const char* const kStyles[] = {
      "max-height: 20px; overflow: hidden",
      "display: -webkit-box; -webkit-box-orient: vertical; -webkit-line-clamp: 1; overflow: hidden",
      "min-width: 2000px; text-align: right",
      "opacity: 0",
      "font-size: 0px",
      "max-height: 20px !important; overflow: hidden !important",
  };
  const auto seesTheEnd = [&] {
    return becomesTrue(
        "{ const end = document.querySelector('b');"
        "const {x, y, width, height} = end.getBoundingClientRect();"
        "width > 0 && getComputedStyle(end.parentNode).opacity === '1' &&"
        "document.elementFromPoint(x + width / 2, y + height / 2) === end }");
  };
  for (const char* const style : kStyles) {
    editor().setContents(QString("<div style=\"%1\"><i>%2</i> <b>end</b></div>")
                             .arg(style, QString("word ").repeated(40)));
    EXPECT_TRUE(seesTheEnd()) << style;
  }
  editor().setContents(
      "<div><b>end</b></div><a href=\"http://h/\" style=\"display: block; padding: 30px\">A</a>");
  EXPECT_TRUE(seesTheEnd()) << "above a link that was a button";
  editor().setContents(
      "<div style=\"display: flex\"><div><input type=\"checkbox\"></div><div>Marta</div><div>" +
      QString("word ").repeated(40) + "</div></div>");
  EXPECT_TRUE(becomesTrue("/^ ?Marta word word/.test(zvrichTextField.innerText)"));
}

TEST_F(EditorPageTest, LinesWithAnchorsAndIconsBecomeAListAndLinesAgain) {
  QByteArray page;
  for (const QByteArray text : {"one", "two", "three", "four"}) {
    page +=
        "<p><a name=\"x\"></a>" + text +
        "<a href=\"#x\"><i></i></a><wbr></p><div style=\"display: inline-block\"><h1></h1></div>";
  }
  QGuiApplication::clipboard()->setMimeData(clipboard(page, "one").release());
  for (const bool isPasted : {true, false}) {
    editor().setContents(isPasted ? "" : page);
    screen->startEditing();
    if (isPasted) press(Qt::Key_V);
    ASSERT_TRUE(becomesTrue("document.querySelectorAll('p').length === 4"));
    for (const int items : {4, 0}) {
      evaluate("document.execCommand('selectAll')");
      editor().execEditCommand(ZVEditCommand::orderedList);
      EXPECT_EQ(evaluate("document.querySelectorAll('[data-list]').length").toInt(), items);
    }
    EXPECT_TRUE(
        becomesTrue("/^one\\s+two\\s+three\\s+four\\s*$/.test("
                    "document.getElementById('zvrichTextField').innerText)"));
  }
  editor().setContents(
      "<p>one</p><pre style=\"padding: 16px\"><code>two\nthree</code></pre><p>four</p>");
  for (int i = 0; i < 2; ++i) {
    evaluate("document.execCommand('selectAll')");
    editor().execEditCommand(ZVEditCommand::unorderedList);
  }
  EXPECT_TRUE(becomesTrue("/^one\\s+two\\s+three\\s+four\\s*$/.test(zvrichTextField.innerText)"));
  const QString items =
      "<ul><li><p>one<i></i></p><p>two</p></li><li><p>three<i></i></p><p>four</p></li></ul>";
  editor().setContents(items);
  evaluate(
      "{ const [one, three] = document.querySelectorAll('[data-list]');"
      "getSelection().setBaseAndExtent(one.lastChild, 1, three.lastChild, 1) }");
  press(Qt::Key_Delete, Qt::NoModifier);
  ASSERT_TRUE(becomesTrue("zvrichTextField.textContent === 'onetour'"));
  editor().execEditCommand(ZVEditCommand::unorderedList);
  for (int i = 0; i < 2; ++i) editor().undo();
  EXPECT_EQ(html(), "<ul><li>one<br>two</li><li>three<br>four</li></ul>");
}

TEST_F(EditorPageTest, TheBoxButtonSeesNoIconBeforeABox) {
  editor().setContents("<div><a name=\"x\"></a>milk</div>");
  screen->startEditing();
  for (int boxes : {1, 0}) {
    editor().insertCheckbox(false);
    EXPECT_EQ(body().html.count("<input"), boxes) << html();
  }
}

TEST_F(EditorPageTest, TheListButtonDoublesNoBoldWords) {
  editor().setContents("<div>m<b>ilk<br>oats<br>ri</b>ce</div>");
  screen->startEditing();
  evaluate(
      "{ const {firstChild, lastChild} = document.querySelector('b');"
      "getSelection().setBaseAndExtent(firstChild, 0, lastChild, 2) }");
  editor().execEditCommand(ZVEditCommand::unorderedList);
  EXPECT_TRUE(becomesTrue("zvrichTextField.textContent === 'milkoatsrice'"));
}

TEST_F(EditorPageTest, AnUndoTakesBackAllThatWasOneActOfTheUser) {
  const std::string three = "<div>one</div><div>two</div><div>three</div>";
  QGuiApplication::clipboard()->setMimeData(clipboard("<i>A</i>", "A").release());
  const std::function<void()> kActs[] = {
      [&] { editor().insertCheckbox(false); },
      [&] {
        editor().insertImagePlaceholder();
        editor().replaceImagePlaceholderWithLocalImage(photo());
      },
      [&] { press(Qt::Key_V); },
  };
  screen->startEditing();
  for (const auto& act : kActs) {
    editor().setContents(QString::fromStdString(three));
    evaluate("document.execCommand('selectAll')");
    act();
    ASSERT_TRUE(driver.waitUntil([&] { return html() != three; }, kPatience));
    const std::string done = html();
    press(Qt::Key_Z);
    EXPECT_TRUE(driver.waitUntil([&] { return html() == three; }, kPatience)) << html();
    editor().redo();
    EXPECT_EQ(html(), done);
  }
  editor().setContents(QString::fromStdString(three));
  evaluate("document.execCommand('selectAll')");
  editor().insertCheckbox(false);
  tick(1);
  const std::string ticked = html();
  evaluate("document.execCommand('selectAll')");
  editor().insertCheckbox(false);
  EXPECT_NE(html(), ticked);
  editor().undo();
  EXPECT_EQ(html(), ticked) << "with the boxes that were there before";
  editor().undo();  // the tick
  editor().undo();
  EXPECT_EQ(html(), three);
}

TEST_F(EditorPageTest, AnUndoTakesBackNoActOfBefore) {
  const struct {
    const char* text;
    std::function<void()> act;
    int undos;
    const char* expected;
  } kCases[] = {
      {"<div>A</div>",
       [&] {
         editor().insertCheckbox(false);
         editor().insertCheckbox(true);
       },
       2, "<div>Ab</div>"},
      {"<div><input type=\"checkbox\">A</div>",
       [&] { press(Qt::Key_Return, Qt::NoModifier, "\r"); }, 1,
       "<div><input type=\"checkbox\">Ab</div>"},
      {"<div>A</div>",
       [&] {
         evaluate("document.execCommand('selectAll')");
         press(Qt::Key_Backspace, Qt::NoModifier);
         driver.wait(0.2);  // as between two keys
         type("c");
       },
       2, "<div>Ab</div>"},
  };
  screen->startEditing();
  for (const auto& [text, act, undos, expected] : kCases) {
    editor().setContents(text);
    press(Qt::Key_End);
    press(Qt::Key_B, Qt::NoModifier, "b");
    ASSERT_TRUE(driver.waitUntil([&] { return html() == expected; }, kPatience)) << html();
    act();
    ASSERT_TRUE(driver.waitUntil([&] { return html() != expected; }, kPatience));
    for (int i = 0; i < undos; ++i) editor().undo();
    EXPECT_EQ(html(), expected);
  }
}

TEST_F(EditorPageTest, HomeAndEndStayInTheLine) {
  const QString wrapping = "<div>" + QString("word ").repeated(40) + "</div>";
  const struct {
    QString text;
    const char* caret;
    Qt::Key key;
    Qt::KeyboardModifiers held;
    const char* expected;
  } kCases[] = {
      {"<div>A</div><div><br></div>", "lastChild", Qt::Key_Home, Qt::ShiftModifier,
       "<div>A</div><div>|</div>"},
      {"<pre>A\n\nB</pre>", "firstChild.firstChild, 2", Qt::Key_Home, {}, "<pre>A\n|\nB</pre>"},
      {"<pre>A\n\nB</pre>", "firstChild.firstChild, 2", Qt::Key_End, {}, "<pre>A\n|\nB</pre>"},
      {wrapping, "firstChild.firstChild, 2", Qt::Key_End, {}, "word word| word"},
      {"<div>" + QString("字").repeated(20) + " <b>" + QString("b").repeated(15) + "</b></div>",
       "firstChild.firstChild, 2",
       Qt::Key_End,
       {},
       "字| <b>"},
  };
  for (const auto& [text, caret, key, held, expected] : kCases) {
    editor().setContents(text);
    screen->startEditing();
    evaluate(QString("getSelection().collapse(document.querySelector('#zvrichTextField').%1)")
                 .arg(caret));
    press(key, held);
    type("|");
    EXPECT_TRUE(html().find(expected) != std::string::npos) << html();
  }
}

TEST_F(EditorPageTest, TabLosesNothing) {
  const std::pair<const char*, const char*> kCases[] = {
      {"one<br>two", "<li>a<ul><li>one<br>two|</li></ul></li>"},
      {"<p>one</p>two", "<li>one<br>two|</li>"},
      {"<div><img src=\"http://127.0.0.1:1/a\"></div>two", "><br>two|</li>"},
  };
  for (const auto& [item, expected] : kCases) {
    editor().setContents(QString("<ul>\n<li>a</li>\n<li>%1</li>\n</ul>").arg(item));
    screen->startEditing();
    evaluate(
        "getSelection().selectAllChildren(document.querySelectorAll('[data-list]')[1]);"
        "getSelection().collapseToEnd()");
    press(Qt::Key_Tab, Qt::NoModifier, "\t");
    type("|");
    EXPECT_TRUE(html().find(expected) != std::string::npos) << html();
  }
  editor().setContents("<div>one</div><div>two</div>");
  evaluate("document.execCommand('selectAll')");
  press(Qt::Key_Tab, Qt::NoModifier, "\t");
  press(Qt::Key_Right, Qt::NoModifier);
  type("|");
  const std::string lines = "<div>one</div><div>two|</div>";
  EXPECT_TRUE(driver.waitUntil([&] { return html() == lines; }, kPatience)) << html();
}

TEST_F(EditorPageTest, TheToolbarMarksTheStylesAtTheCaret) {
  editor().setContents("<ol><li><b>a</b><a href=\"http://h/~a?b=c\">A b</a></li></ol>");
  screen->startEditing();
  ASSERT_TRUE(becomesTrue("document.hasFocus()"));
  const auto isMarked = [&](const char* picture) {
    ui::View* const touched =
        ui::Screen::main().viewAt(driver.frameOf(ui::picture(picture)).center());
    const auto* const item = dynamic_cast<ZVEditorItem*>(touched);
    return item && item->isSelected();
  };
  ASSERT_TRUE(driver.waitUntil([&] { return editor().isSelectionALink(); }, kPatience));
  EXPECT_EQ(editor().selected().linkURL, "http://h/~a?b=c");
  EXPECT_EQ(editor().selected().linkTitle, "A b");

  const auto isInBold = [&] {  // the page passes over a selection that comes while it gets the keys
    evaluate("getSelection().selectAllChildren(document.querySelector('b'))");
    return !editor().isSelectionALink();
  };
  ASSERT_TRUE(driver.waitUntil(isInBold, kPatience));
  driver.tap(ui::picture("note_font_normal"));
  EXPECT_TRUE(driver.waitUntil([&] { return isMarked("note_font_strong"); }, kPatience));
  EXPECT_FALSE(isMarked("note_font_italic"));
  driver.tap(ui::picture("note_group_normal"));
  EXPECT_TRUE(driver.waitUntil([&] { return isMarked("note_group_like_num"); }, kPatience));
  EXPECT_FALSE(driver.sees(ui::picture("note_font_strong")));
}

/// Also one that begins in the middle of a letter.
TEST_F(EditorPageTest, ADragSelectsAndBringsTheToolbarBack) {
  editor().setContents("慢慢读，比较快。");
  screen->startEditing();
  ASSERT_TRUE(becomesTrue("document.hasFocus()"));
  editor().resignFirstResponder();
  ASSERT_FALSE(driver.sees(ui::picture("note_font_normal")));
  const QVariantList letter = evaluate(
                                  "{ const range = document.createRange();"
                                  "range.setStart(document.querySelector('#zvrichTextField div')"
                                  ".firstChild, 2); range.setEnd(range.startContainer, 3);"
                                  "const {x, y, width, height} = range.getBoundingClientRect();"
                                  "[x + width / 2, y + height / 2] }")
                                  .toList();
  const QPointF middle = editor().webView().convert(
      QPointF(letter.at(0).toDouble(), letter.at(1).toDouble()), nullptr);
  for (double x = -0.6; x < 0.7; x += 0.1) {
    driver.drag(middle + QPointF(x, 0), middle + QPointF(60, 0));
    ASSERT_TRUE(becomesTrue("!getSelection().isCollapsed")) << x;
    evaluate("getSelection().collapseToEnd()");
  }
  driver.wait(0.6);
  driver.drag(middle - QPointF(1, 0), middle + QPointF(1, 0));  // a click that trembles
  driver.wait(0.2);
  EXPECT_TRUE(evaluate("getSelection().isCollapsed").toBool());
  EXPECT_TRUE(driver.sees(ui::picture("note_font_normal")));
}

TEST_F(EditorPageTest, AMenuOfTheToolbarGoesWhenThePersonWritesOn) {
  screen->startEditing();
  driver.tap(ui::picture("note_checkbox_normal"));
  driver.tap(ui::picture("note_checkbox_unselected"));
  EXPECT_TRUE(driver.sees(ui::picture("note_checkbox_unselected")));
  type("milk");
  EXPECT_TRUE(driver.waitUntil(
      [&] { return !driver.sees(ui::picture("note_checkbox_unselected")); }, kPatience));
}

TEST_F(EditorPageTest, CommandsChangeTheSelectedText) {
  using View = ZVEditorView;
  using enum ZVEditCommand;
  const auto command = [](ZVEditCommand code) {
    return [code](View& view) { view.execEditCommand(code); };
  };
  const struct {
    std::function<void(View&)> run;
    const char* expected;
  } kCases[] = {
      {command(justifyFull), R"(<div style="text-align: justify;">word</div>)"},
      {command(blockquote), "<blockquote>word</blockquote>"},
      {command(superscript), "<div><sup>word</sup></div>"},
      {command(orderedList), "<ol><li>word</li></ol>"},
      {command(indent), "<blockquote>word</blockquote>"},
      {command(h6), "<h6>word</h6>"},
      {[](View& view) { view.setSelectedColor(Qt::red, 1); },
       R"(<div><font color="#ff0000">word</font></div>)"},
      {[](View& view) { view.setSelectedColor(Qt::red, 2); },
       R"(<div><span style="background-color: rgb(255, 0, 0);">word</span></div>)"},
      {[](View& view) { view.insertLink("h/a", "A \"b\""); },
       R"(<div><a href="http://h/a">A "b"</a></div>)"},
      {[](View& view) {
         view.quickLink();
         view.updateLink("h/b", "B");
       },
       R"(<div><a href="http://h/b">B</a></div>)"},
      {[](View& view) {
         view.quickLink();
         view.removeLink();
       },
       "<div>word</div>"},
      {[](View& view) {
         view.insertVideo("http://h/v", "http://h/p", "V");
         view.removeVideo("http://h/v");
         view.insertVideo("http://h/w", "http://h/p", "W");
       },
       R"(<div>word</div><div><video src="http://h/w" poster="http://h/p" title="W" controls=""></video></div><div><br></div>)"},
      {[](View& view) {
         view.execEditCommand(bold);
         view.execEditCommand(italic);
         view.undo();
         view.undo();
         view.redo();
       },
       "<div><b>word</b></div>"},
  };
  screen->startEditing();
  for (const auto& [run, expected] : kCases) {
    editor().setContents("word");
    evaluate("document.execCommand('selectAll')");
    run(editor());
    EXPECT_EQ(html(), expected);
  }
}

TEST_F(EditorPageTest, TheCaretStaysWhereItsLineBecomesAnItem) {
  editor().setContents("<div>one</div><div>two</div>");
  screen->startEditing();
  evaluate("getSelection().collapse(document.querySelector('div div').firstChild, 3)");
  editor().execEditCommand(ZVEditCommand::unorderedList);
  type("|");
  EXPECT_EQ(html(), "<ul><li>one|</li></ul><div>two</div>");
  editor().setContents("<ul><li>one</li></ul><div>two</div>");
  evaluate("getSelection().collapse(document.querySelector('[data-list]').firstChild, 3)");
  editor().execEditCommand(ZVEditCommand::unorderedList);
  type("|");
  EXPECT_EQ(html(), "<div>one|</div><div>two</div>") << "and a line again";
}

TEST_F(EditorPageTest, TheLineThatOneIsInIsShown) {
  editor().setContents("A");
  screen->startEditing();
  const QByteArray list = "<ul>" + QByteArray("<li>item</li>").repeated(80) + "</ul>";
  QGuiApplication::clipboard()->setMimeData(clipboard(list, "item").release());
  press(Qt::Key_V);
  EXPECT_TRUE(becomesTrue("scrollY > 1000"));
  driver.wait(0.3);
  EXPECT_GT(editor().webView().scrollView().offset().y(), 1000);

  const QString picture = photo();
  editor().setContents(QString("line<br>").repeated(200) + "end");
  evaluate("document.execCommand('selectAll'); getSelection().collapseToEnd()");
  for (int i = 0; i < 2; ++i) {
    editor().insertImagePlaceholder();
    editor().replaceImagePlaceholderWithLocalImage(picture, ZVEditorView::kPlaceholderId);
    driver.wait(0.5);
    const QString lowest = "[...document.images].at(-1).getBoundingClientRect().bottom";
    EXPECT_TRUE(becomesTrue(lowest + " < innerHeight"));
  }
}

/// In the text itself it would make each read of that slow, and a source that only this page knows
/// would not outlive it.
TEST_F(EditorPageTest, PastedPicturesBecomeFilesAsPickedOnesDo) {
  const QImage red = ui::Image::ofColor(Qt::red, {8, 8}).pixels();
  QList<QUrl> files;
  for (const char* name : {"a.jpg", "notes.txt", "b.jpg"}) {
    files << QUrl::fromLocalFile(screen->folder + '/' + name);
    platform::photos::testing::writePhoto(files.back().toLocalFile(), 1);
  }
  const QString inText =
      "<b>A</b><img src=\"data:image/png;base64," + ui::pngFile(ui::Image(red)).toBase64() + "\">";
  const QByteArray inAddress = ui::pngFile(ui::Image(red)).toBase64().toPercentEncoding();
  const QString fromOffice = "<p>A<img src=\"" + files[0].toString() + "\"></p>";
  struct {
    const char* source;
    std::unique_ptr<QMimeData> data;
    const char* expected;
  } cases[] = {
      {"a screenshot", clipboard("", "", red), "red</div><div><1></div><div><br>"},
      {"a browser's picture", clipboard("<meta><img src=\"http://127.0.0.1:1/a\">", "", red),
       "red</div><div><1></div><div><br>"},
      {"another browser's, which also names its address",
       clipboard("<img src=\"http://127.0.0.1:1/a\">", "", red, {QUrl("http://127.0.0.1:1/a")}),
       "red</div><div><1></div><div><br>"},
      {"files", clipboard("", "/a.jpg", {}, files),
       "red</div><div><1></div><div><2></div><div><br>"},
      {"cells of a table", clipboard("<i>A</i>", "A", red), "red<i>A</i>"},
      {"columns of a plain text", clipboard("", "A\tB"),
       "redA<span style=\"white-space: pre;\">\t</span>B"},
      {"a web page with a form and another page in it",
       clipboard(
           R"(<i><button>A</button></i><input name="q"><meter>m</meter><textarea>t</textarea>)"
           R"(<select><option>o</select><iframe src="http://127.0.0.1:1/"></iframe>)",
           "A"),
       "red<i>A</i>"},
      {"buttons on lines of their own",
       clipboard(R"(<button style="display: block">A</button><button style="display: block">B)",
                 "A"),
       "redA</div><div>B"},
      {"a smiley", clipboard(R"(<i>A</i><img alt="😂" src="http://127.0.0.1:1/a">)", "A"),
       "red<i>A</i>😂"},
      {"a photo that is called by a sign",
       clipboard(R"(<i>A</i><img alt="😂" src="http://127.0.0.1:1/a" width="400">)", "A"),
       R"(red<i>A</i><img src="http://127.0.0.1:1/a" alt="😂" width="400">)"},
      {"a drawing, which no picture service takes",
       clipboard(R"(<i>A</i><img src="data:image/svg+xml;base64,PHN2Zy8+">)", "A"),
       R"(red<i>A</i><img src="data:image/svg+xml;base64,PHN2Zy8+">)"},
      {"a text with a picture", clipboard(inText.toUtf8(), "A"), "red<b>A</b><1>"},
      {"a picture whose data is written as in an address",
       clipboard("<i>A</i><img src=\"data:image/png;base64," + inAddress + "\">", "A"),
       "red<i>A</i><1>"},
      {"a picture that nobody can read",
       clipboard(R"(<i>A</i><img src="data:image/png;base64,!">)", "A"), "red<i>A</i>"},
      {"a text of an office program", clipboard(fromOffice.toUtf8(), "A"), "redA<1>"},
      {"a text that names a file of the phone's owner",
       clipboard("<p>A<img src=\"file:///etc/hostname\"></p>", "A"), "redA"},
      {"a picture that only the engine knows",
       clipboard(R"(<img src="data:image/gif;base64,R0lG">)", ""),
       R"(red<img src="data:image/gif;base64,R0lG">)"},
  };
  for (auto& [source, data, expected] : cases) {
    screen->pictures = 0;
    editor().setContents("");
    screen->startEditing();
    type("red");
    QGuiApplication::clipboard()->setMimeData(data.release());
    press(Qt::Key_V);
    const auto shown = [&] {
      const EditorBody now = body();
      QString text = now.isAddingPictures ? "" : now.html;
      return text.replace("<img src=\"" + screen->folder + '/', "<").replace(".jpg\">", ">");
    };
    EXPECT_TRUE(driver.waitUntil([&] { return shown() == "<div>" + QString(expected) + "</div>"; },
                                 kPatience))
        << source << ": " << html();
  }
}

TEST_F(EditorPageTest, WhatIsWrittenBelowAPasteIsTheNotesOwnText) {
  const struct {
    const char* pasted;
    int returns;
    const char* lastLine;
    const char* before = "";
  } kCases[] = {
      {"<table><tbody><tr><td>A</td></tr></tbody></table>", 0, "<div>|</div>"},
      {R"(<pre><code>A<i style="color:red">B</i></code></pre>)", 0, "<div>|</div>"},
      {R"(<div style="background:#ffc"><div>A</div></div>)", 1, "<div>|</div>"},
      {R"(<div style="background:#ffc"><a href="http://a/"><div>A</div></a>B</div>)", 1,
       "<div>|</div>"},
      {R"(<div style="display:flex; margin: 0 260px"><div>A</div><div>1</div></div>)", 1,
       "<div>|</div>"},
      {R"(<p style="color:red">A</p><br class="Apple-interchange-newline">)", 0, "<div>|</div>"},
      {R"(<div style="color:red">A</div><div style="color:red">B</div>)", 0,
       R"(<div style="color: red;">B|</div>)"},
      {R"(<h2 style="color:red">A</h2>)", 1, "<div>|</div>"},
      {R"(<font face="serif">A</font>)", 1, "<div>|</div>"},
      {R"(<ul><li style="color:red">A</li></ul>)", 1, R"(<li style="color: red;">|</li></ul>)"},
      {R"(<ul><li><font face="serif">A</font></li></ul>)", 1, "<li>|</li></ul>"},
      {R"(<ul style="color:red"><li>A</li></ul>)", 2, "</ul><div>|</div>"},
      {R"(<span style="color:red">A</span>)", 1, R"(<div><input type="checkbox">|</div>)",
       R"(<input type="checkbox">milk)"},
      {"<b>A</b>", 1, "<div><b>|</b></div>"},
  };
  for (const auto& [pasted, returns, lastLine, before] : kCases) {
    editor().setContents(before);
    screen->startEditing();
    evaluate("document.execCommand('selectAll'); getSelection().collapseToEnd()");
    QGuiApplication::clipboard()->setMimeData(clipboard(pasted, "A").release());
    press(Qt::Key_V);
    EXPECT_TRUE(driver.waitUntil([&] { return body().html.contains('A'); }, kPatience));
    for (int i = 0; i < returns; ++i) press(Qt::Key_Return, Qt::NoModifier, "\r");
    type("|");
    EXPECT_TRUE(html().ends_with(lastLine)) << html();
  }
}

TEST_F(EditorPageTest, PastedLettersKeepTheirColourWhereOneCanReadThem) {
  const struct {
    const char* source;
    const char* html;
    const char* color;
  } kCases[] = {
      {"a dark page", R"(<p style="color: #e6e6e6"><i>A</i></p>)", "rgb(34, 34, 34)"},
      {"a part of its line",
       R"(<span style="color: #fff; background-color: rgb(0, 0, 0); float: none;">B</span>)"
       R"(<b style="color: #fff; background-color: rgb(0, 0, 0);"><i>A</i></b>)",
       "rgb(34, 34, 34)"},
      {"an old dark page", R"(<font color="white"><i>A</i></font>)", "rgb(34, 34, 34)"},
      {"code on a dark page",
       R"(<p style="color: #e6e6e6">A<code style="background: #000"><i>A</i></code></p>)",
       "rgb(34, 34, 34)"},
      {"a terminal", R"(<pre style="background: #000; color: #fff"><i>A</i></pre>)",
       "rgb(34, 34, 34)"},
      {"a card that a dark page shows through",
       R"(<p style="background: rgba(255,255,255,0.1); color: #fff"><i>A</i></p>)",
       "rgb(34, 34, 34)"},
      {"a quotation in a dark chat",
       R"(<p style="background: rgba(0, 0, 0, 0.2); color: #aebac1"><i>A</i></p>)",
       "rgb(34, 34, 34)"},
      {"a heading with a pattern in its letters", R"(<p style="color: transparent"><i>A</i></p>)",
       "rgb(34, 34, 34)"},
      {"a heading over a picture",
       R"(<div style="background-color: white"><p style="color: #fff"><i>A</i></p></div>)",
       "rgb(34, 34, 34)"},
      {"a light page", R"(<p style="color: orange"><i>A</i></p>)", "rgb(255, 165, 0)"},
      {"an office program",
       R"(<style>@page :first { margin: 0 } p i { color: orange }</style><p><i>A</i></p>)",
       "rgb(255, 165, 0)"},
  };
  for (const auto& [source, html, color] : kCases) {
    editor().setContents("");
    screen->startEditing();
    QGuiApplication::clipboard()->setMimeData(clipboard(html, "A").release());
    press(Qt::Key_V);
    EXPECT_TRUE(becomesTrue("document.querySelector('i') !== null"));
    EXPECT_EQ(evaluate("getComputedStyle(document.querySelector('i')).color"), color) << source;
    EXPECT_FALSE(body().html.contains("(0, 0, 0")) << "the ground of " << source;
  }
}

TEST_F(EditorPageTest, UndoAndRedoKnowAllThatWasPasted) {
  const QString lines = QString("a  <b\n").repeated(3000) + "c";
  const QString paragraphs = QString("<div>a&nbsp; &lt;b</div>").repeated(3000) + "<div>c</div>";
  const QString chat = "<span style=\"white-space: pre-wrap\">" + lines.toHtmlEscaped() + "</span>";
  struct {
    std::unique_ptr<QMimeData> data;
    QString expected;
  } cases[] = {
      {clipboard(R"(<p style="color: #eee">A</p><button>B</button><svg/><table><tr><td>C</table>)",
                 "A"),
       "A</p><div>B"},
      {clipboard("", lines.toUtf8()), paragraphs},
      {clipboard(chat.toUtf8(), lines.toUtf8()), "a&nbsp; &lt;b</div><div>c"},
  };
  for (auto& [data, expected] : cases) {
    const QString before = "<div>red</div><div><br></div>";
    editor().setContents(before);
    screen->startEditing();
    evaluate("getSelection().collapse(document.querySelector('#zvrichTextField').lastChild)");
    QGuiApplication::clipboard()->setMimeData(data.release());
    press(Qt::Key_V);
    EXPECT_TRUE(driver.waitUntil([&] { return body().html.contains(expected); }, kPatience))
        << html().substr(0, 500);
    const QString after = body().html;
    press(Qt::Key_Z);
    EXPECT_TRUE(driver.waitUntil([&] { return body().html == before; }, kPatience))
        << html().substr(0, 500);
    press(Qt::Key_Z, Qt::ControlModifier | Qt::ShiftModifier);
    EXPECT_TRUE(driver.waitUntil([&] { return body().html == after; }, kPatience))
        << html().substr(0, 500);
  }
}

/// The engine composes it in the page, and only then are its letters the note's.
TEST_F(EditorPageTest, AComposedWordStandsForItselfWhereverItBegins) {
  const auto nothing = [] {};
  const auto pressReturn = [&] { press(Qt::Key_Return, Qt::NoModifier, "\r"); };
  const struct {
    const char* text;  // with bars around what is selected
    std::function<void()> begin;
    const char* expected;
  } kCases[] = {
      {"<div>A|</div>", pressReturn, "<div>A</div><div>早上X</div>"},
      {"<div><b>A|</b></div>", pressReturn, "<div><b>A</b></div><div><b>早上X</b></div>"},
      {R"(<div><a href="http://h/">A</a>|</div>)", nothing,
       R"(<div><a href="http://h/">A</a>早上X</div>)"},
      {"<div>A|</div>", [&] { press(Qt::Key_B); }, "<div>A<b>早上X</b></div>"},
      {"<div>A |two| B</div>", nothing, "<div>A 早上X B</div>"},
      {"<div>A <b>|two|</b></div>", nothing, "<div>A <b>早上X</b></div>"},
      {"<div>A <b>|two</b> B| C</div>", nothing, "<div>A <b>早上X</b> C</div>"},
      {"<div>A|B</div><div>C</div><div>D|E</div>", nothing, "<div>A早上XE</div>"},
      {"<ul><li>|A</li><li>B|</li></ul><div>C</div>", nothing,
       "<ul><li>早上X</li></ul><div>C</div>"},
      {"<div>A</div><div>B|</div>", [&] { press(Qt::Key_A); }, "<div>早上X</div>"},
      {R"(<div>A |<a href="http://h/">two</a>| B</div>)", nothing, "<div>A 早上X B</div>"},
      {R"(<div><input type="checkbox" checked="checked">A<img src="http://127.0.0.1:1/p">|</div>)",
       nothing,
       R"(<div><input type="checkbox" checked="checked">A<img src="http://127.0.0.1:1/p"></div>)"
       R"(<div><input type="checkbox">早上X</div>)"},
      {R"(<div><img src="http://127.0.0.1:1/p">|</div><div>B</div>)", nothing,
       R"(<div><img src="http://127.0.0.1:1/p"></div><div>早上X</div><div>B</div>)"},
  };
  /// Some input methods take the proposal away before they write the word.
  for (const bool endsEarly : {false, true}) {
    for (const auto& [text, begin, expected] : kCases) {
      editor().setContents(text);
      screen->startEditing();
      selectBars();
      const std::string before = html();
      begin();
      evaluate("0");
      for (const QString proposal : {"z", "z'a", "za'o", "zao'shang", ""}) {
        if (proposal.isEmpty() && !endsEarly) break;
        compose(proposal);
        if (!proposal.isEmpty()) driver.wait(0.05);
      }
      type("早上");
      type("X");
      EXPECT_EQ(html(), expected) << text;
      for (int i = 0; i < 4; ++i) press(Qt::Key_Z);
      EXPECT_TRUE(driver.waitUntil([&] { return html() == before; }, 10)) << html();
    }
  }
  editor().setContents("<div>A|</div><div><b>B</b></div><div>C</div>");
  screen->startEditing();
  selectBars();
  evaluate("0");
  compose("zao");
  commit("早");
  for (int i = 0; i < 2; ++i) hit(Qt::Key_Down);
  driver.wait(0.2);
  EXPECT_EQ(html(), "<div>A早</div><div><b>B</b></div><div>C</div>");
}

TEST_F(EditorPageTest, AKeyRightBehindAComposedWordIsAnActOfItsOwn) {
  QApplication::clipboard()->setText("X");
  screen->startEditing();
  for (const QString text : {R"(<div><a href="http://h/">A</a>|</div>)", "<div><b>A|</b></div>"}) {
    editor().setContents(text);
    selectBars();
    const QString before = body().html;
    evaluate("0");
    compose("zao");
    driver.wait(0.05);
    commit("早");
    hit(Qt::Key_V, Qt::ControlModifier);
    ASSERT_TRUE(driver.waitUntil([&] { return body().html.contains("早X"); }, 10)) << html();
    driver.wait(0.1);
    const QString after = body().html;
    const QString word = QString(after).remove("X");
    for (const QString& state : {word, before}) {
      press(Qt::Key_Z);
      EXPECT_TRUE(driver.waitUntil([&] { return body().html == state; }, 3)) << html();
    }
    for (const QString& state : {word, after}) {
      press(Qt::Key_Y);
      EXPECT_TRUE(driver.waitUntil([&] { return body().html == state; }, 3)) << html();
    }
  }
}

TEST_F(EditorPageTest, AClickThatEndsAComposedWordLeavesTheLookOfTheOthers) {
  screen->startEditing();
  const QString rest = R"( <a href="http://h/">B</a></div><div><b>C</b></div>)";
  for (const double place : {20, 46}) {  // in its line, and in the one below
    editor().setContents("<div>A|" + rest);
    selectBars();
    QInputMethodEvent composing("jin", {{QInputMethodEvent::Cursor, 3, 1, {}}});
    ui::KeyTarget::current()->inputMethodEvent(composing);
    ASSERT_TRUE(driver.waitUntil([&] { return body().html.contains("jin"); }, kPatience));
    QInputMethodEvent commit;  // as an input method that is told to end
    commit.setCommitString("jin");
    ui::KeyTarget::current()->inputMethodEvent(commit);
    driver.tap(editor().webView().convert({200, place}, nullptr));
    driver.wait(0.3);
    type("X");
    EXPECT_TRUE(html().find("<a href=\"http://h/\">B") != std::string::npos) << html();
    EXPECT_TRUE(html().find("<b>C") != std::string::npos) << html();
    EXPECT_EQ(html().find("<b>X"), std::string::npos) << html();
  }
}

/// Letters stayed below a picture; in a line, as many behind the word were selected, and replaced.
TEST_F(EditorPageTest, AnUndoTakesBackAComposedWordAlone) {
  const QString picture = photo();
  const QString image = "<div><img src=\"" + picture + "\"></div>";
  const struct {
    QString text;
    const char* selection;
    QString expected;
  } cases[] = {
      {"<div>one two</div>", "collapse(line.firstChild, 4)", "<div>one Xtwo</div>"},
      {"<div>one two</div>", "setBaseAndExtent(line.firstChild, 4, line.firstChild, 5)",
       "<div>one Xwo</div>"},  // what the word had replaced is selected
      {image, "collapse(line, 1)", image + "<div>X</div>"},
  };
  for (const auto& [text, selection, expected] : cases) {
    editor().setContents(text, {picture});
    screen->startEditing();
    evaluate(QString("line = document.querySelector('#zvrichTextField div');"
                     "getSelection().%1")
                 .arg(selection));
    for (const char* const proposal : {"m", "ma", "mao"}) {
      QInputMethodEvent composing(proposal, {});
      ui::KeyTarget::current()->inputMethodEvent(composing);
      EXPECT_TRUE(driver.waitUntil([&] { return body().html.contains(proposal); }, kPatience));
    }
    type("猫");
    press(Qt::Key_Z);
    EXPECT_TRUE(driver.waitUntil([&] { return !body().html.contains("猫"); }, kPatience));
    type("X");
    EXPECT_EQ(html(), expected.toStdString());
  }
}

/// To be replaced by yet another one.
TEST_F(EditorPageTest, AnUndoSelectsTheWordThatWasTypedOver) {
  editor().setContents("one two");
  screen->startEditing();
  press(Qt::Key_End, Qt::NoModifier);
  press(Qt::Key_Left, Qt::ControlModifier | Qt::ShiftModifier);
  for (const QChar letter : QString("sugar")) press(Qt::Key_unknown, Qt::NoModifier, letter);
  EXPECT_TRUE(driver.waitUntil([&] { return html() == "<div>one sugar</div>"; }, kPatience))
      << html();
  press(Qt::Key_Z);
  EXPECT_TRUE(driver.waitUntil([&] { return html() == "<div>one two</div>"; }, kPatience))
      << html();
  type("X");
  EXPECT_EQ(html(), "<div>one X</div>");
}

TEST_F(EditorPageTest, AnUndoBringsBackAllThatAHeldKeyTook) {
  for (const Qt::Key key : {Qt::Key_Delete, Qt::Key_Backspace}) {
    editor().setContents("<div>one two</div><div>three</div>");
    screen->startEditing();
    evaluate(
        "getSelection().collapse(document.querySelector('#zvrichTextField div').firstChild, 4)");
    for (int i = 0; i < 3; ++i) press(key, Qt::NoModifier);
    EXPECT_TRUE(becomesTrue("zvrichTextField.textContent.length === 9"));
    press(Qt::Key_Z);
    EXPECT_TRUE(becomesTrue("zvrichTextField.textContent === 'one twothree'")) << html();
  }
}

TEST_F(EditorPageTest, AnUndoLeavesNoLetterInANewLine) {
  const auto becomes = [&](const char* expected) {
    return driver.waitUntil([&] { return html() == expected; }, 10);
  };
  editor().setContents("<b>A</b>");
  screen->startEditing();
  press(Qt::Key_End, Qt::NoModifier);
  type("b");
  editor().execEditCommand(ZVEditCommand::bold);
  press(Qt::Key_Return, Qt::NoModifier, "\r");
  const char* const newLine = "<div><b>Ab</b></div><div><br></div>";
  EXPECT_TRUE(becomes(newLine)) << html();
  press(Qt::Key_C, Qt::NoModifier, "c");
  press(Qt::Key_D, Qt::NoModifier, "d");
  EXPECT_TRUE(becomes("<div><b>Ab</b></div><div>cd</div>")) << html();
  press(Qt::Key_Z);
  EXPECT_TRUE(becomes(newLine)) << html();
}

TEST_F(EditorPageTest, WhoeverHasEmptiedANoteBeginsWithPlainText) {
  for (const char* const proposal : {"", "ni"}) {
    editor().setContents("<h1>A</h1><p>B</p>");
    screen->startEditing();
    press(Qt::Key_A);
    press(Qt::Key_Delete, Qt::NoModifier);
    EXPECT_TRUE(driver.waitUntil([&] { return html().empty(); }, kPatience));
    QInputMethodEvent composing(proposal, {});
    ui::KeyTarget::current()->inputMethodEvent(composing);
    type("你");
    EXPECT_EQ(html(), "<div>你</div>") << proposal;
  }
}

TEST_F(EditorPageTest, ATextThatIsLoadedIntoAnEmptiedNoteKeepsItsLetters) {
  editor().setContents("old");
  screen->startEditing();
  press(Qt::Key_A);
  press(Qt::Key_Delete, Qt::NoModifier);
  EXPECT_TRUE(driver.waitUntil([&] { return html().empty(); }, kPatience));
  editor().setContents("new");
  press(Qt::Key_End);
  type("er");
  EXPECT_EQ(html(), "<div>newer</div>");
}

TEST_F(EditorPageTest, ATextThatNoNoteCanHoldIsRefusedBeforeThePageIsBusyWithIt) {
  screen->startEditing();
  type("red");
  QGuiApplication::clipboard()->setText(QString("line\n").repeated(110'000));
  press(Qt::Key_V);
  driver.waitFor("内容过长，无法粘贴，请分成几篇笔记", kPatience);
  EXPECT_EQ(html(), "<div>red</div>");
}

/// The address that shows it here leads nowhere in another note.
TEST_F(EditorPageTest, WhatIsCutArrivesWithItsFormatsAndPictures) {
  const QString picture = screen->folder + "/photo.jpg";
  platform::photos::testing::writePhoto(picture, 1);
  const QString text =
      "<ul><li><input type=\"checkbox\"><b>bold&nbsp;</b></li>"
      "<li><input type=\"checkbox\" checked=\"checked\">milk<img src=\"%1\"></li></ul>";
  editor().setContents(text.arg(picture), {picture});
  screen->startEditing();
  evaluate("document.execCommand('selectAll')");
  press(Qt::Key_X);
  EXPECT_TRUE(becomesTrue("!document.images.length")) << html();
  EXPECT_EQ(QGuiApplication::clipboard()->text(), "☐ bold \n☑ milk") << "with a terminal's space";
  editor().setContents("");
  press(Qt::Key_V);
  const std::string expected = text.arg(screen->folder + "/1.jpg").toStdString();
  EXPECT_TRUE(driver.waitUntil([&] { return html() == expected; }, kPatience)) << html();
  EXPECT_EQ(platform::files::read(picture), platform::files::read(screen->folder + "/1.jpg"));
}

TEST_F(EditorPageTest, LinesThatAreMovedStayLinesWithTheirCheckBoxes) {
  const auto cut = [&](const QString& text, const QString& firstLine) {
    editor().setContents(text);
    screen->startEditing();
    evaluate("{ const line = document.querySelector('" + firstLine +
             "'); getSelection().collapse(line, line.matches('.task') ? 0 : 1) }");
    press(Qt::Key_Down, Qt::ShiftModifier);
    press(Qt::Key_End, Qt::ShiftModifier);
    press(Qt::Key_X);
  };
  for (const auto& [text, firstLine] :
       {std::pair("<div>A</div><div>B</div><div>C</div>", "div div"),
        {"<div>A<br></div><div>B<br></div><div>C</div>", "div div"},
        {"A<div>B</div><div>C</div>", "div div"}}) {
    cut(text, firstLine);
    press(Qt::Key_V);
    EXPECT_TRUE(becomesTrue("zvrichTextField.innerText === 'A\\nB\\nC'")) << text;
    cut(text, firstLine);
    press(Qt::Key_End);
    press(Qt::Key_V);
    EXPECT_TRUE(becomesTrue("zvrichTextField.innerText === 'A\\nC\\nB'")) << text;
  }
  const QString box = "<input type=\"checkbox\">";
  const struct {
    QString last;
    Qt::Key key;
    const char* expected;
  } kItems[] = {{"<br>", Qt::Key_End, "[],[]A,[]B"},
                {"<br>", Qt::Key_Home, "[]A,[]B,"},
                {box + "C", Qt::Key_End, "[],[]CA,[]B"},
                {box + "C", Qt::Key_Down, "[],[]A,[]B,[]C"}};
  for (const auto& [last, key, expected] : kItems) {
    cut("<div>" + box + "A</div><div>" + box + "B</div><div>" + last + "</div>", "div div");
    press(key, key == Qt::Key_Down ? Qt::NoModifier : Qt::ControlModifier);
    press(Qt::Key_V);
    EXPECT_TRUE(driver.waitUntil([&] { return lines() == expected; }, kPatience)) << lines();
  }
  struct {
    const char* text;
    const char* first;
    int count;
    const char* left;
    const char* moved;
  } const kBreaks[] = {
      {"<div>A<br>B</div><div>C</div>", "B", 1, "<div>A</div><div>C</div>",
       "<div>A</div><div>B</div><div>C</div>"},
      {"<div>A</div><div>B<br>C</div>", "A", 2, "<div>C</div>",
       "<div>A</div><div>B</div><div>C</div>"},
  };
  for (const auto& [text, first, count, left, moved] : kBreaks) {
    editor().setContents(text);
    evaluate(
        QString("getSelection().removeAllRanges(); find('%1'); getSelection().collapseToStart()")
            .arg(first));
    for (int i = 0; i < count; ++i) press(Qt::Key_Down, Qt::ShiftModifier);
    press(Qt::Key_X);
    EXPECT_TRUE(driver.waitUntil([&] { return html() == left; }, 10)) << html();
    press(Qt::Key_V);
    EXPECT_TRUE(driver.waitUntil([&] { return html() == moved; }, 10)) << html();
  }
}

TEST_F(EditorPageTest, ALineThatWasClickedMovesAsAWhole) {
  const QString box = "<input type=\"checkbox\">";
  for (const QString& text :
       {QString("<div>A</div><div>B</div>"), QString("<ul><li>A</li><li>B</li></ul>"),
        "<div>" + box + "A</div><div>" + box + "B</div>"}) {
    editor().setContents(text);
    screen->startEditing();
    driver.wait(0.6);
    driver.tap(editor().webView().convert({60, 20}, nullptr), 3);
    EXPECT_TRUE(becomesTrue("getSelection().toString() === 'A'"));
    press(Qt::Key_C);
    press(Qt::Key_Delete, Qt::ShiftModifier);
    EXPECT_TRUE(becomesTrue("zvrichTextField.innerText.trim() === 'B'")) << html();
    press(Qt::Key_V);
    EXPECT_TRUE(driver.waitUntil([&] { return body().html.remove("<br>") == text; }, 10)) << html();
  }
  editor().setContents("<h1>A</h1><div>B</div>");
  driver.wait(0.6);
  driver.tap(editor().webView().convert({60, 30}, nullptr), 3);
  EXPECT_TRUE(becomesTrue("getSelection().toString() === 'A'"));
  press(Qt::Key_C);
  press(Qt::Key_Down, Qt::NoModifier);
  press(Qt::Key_Home, Qt::NoModifier);
  press(Qt::Key_V);
  const char* const copied = "<h1>A</h1><h1>A</h1><div>B</div>";
  EXPECT_TRUE(driver.waitUntil([&] { return html() == copied; }, 10)) << html();

  editor().setContents("<div>A</div><div>B</div>");
  driver.wait(0.6);
  driver.tap(editor().webView().convert({60, 20}, nullptr), 3);
  EXPECT_TRUE(becomesTrue("getSelection().toString() === 'A'"));
  press(Qt::Key_End, Qt::NoModifier);
  press(Qt::Key_Home, Qt::ShiftModifier);
  press(Qt::Key_X);
  type("C");
  EXPECT_EQ(html(), "<div>C</div><div>B</div>") << "words that keys have selected";
}

TEST_F(EditorPageTest, TheLineBelowStaysWhatItIs) {
  const QString table = "<table><tbody><tr><td>B</td><td>C</td></tr></tbody></table>";
  const std::pair<QString, const char*> kCases[] = {
      {"<h1>A</h1><div>B</div>", "<div>+B</div>"},
      {"<ul><li>A</li></ul><div>B</div>", "<div>+B</div>"},
      {"<div>A</div><h1>B</h1>", "<h1>+B</h1>"},
      {"C<div>A</div><div>B</div>", "<div>C</div><div>+B</div>"},
      {"C<div>A</div><h1>B</h1>", "<div>C</div><h1>+B</h1>"},
  };
  const auto load = [&](const QString& text) {
    editor().setContents(text);
    screen->startEditing();
  };
  const char* const line = "<div>X</div><br class=\"Apple-interchange-newline\">";
  for (const auto& [text, below] : kCases) {
    for (const Qt::Key key : {Qt::Key_Backspace, Qt::Key_X, Qt::Key_V}) {
      QString expected = below;
      if (key == Qt::Key_V) expected.insert(text[0] == 'C' ? 12 : 0, "<div>X</div>");
      QGuiApplication::clipboard()->setMimeData(clipboard(line, "X\n").release());
      load(text);
      evaluate("getSelection().removeAllRanges(); find('A')");
      press(Qt::Key_Right, Qt::ShiftModifier);
      press(key, key == Qt::Key_Backspace ? Qt::NoModifier : Qt::ControlModifier);
      press(Qt::Key_Plus, Qt::NoModifier, "+");
      EXPECT_TRUE(driver.waitUntil([&] { return body().html == expected; }, 10)) << html();
    }
  }
  for (const QString& text : QStringList{"<div>A</div>" + table, "<div>A</div><hr><div>B</div>",
                                         table + "<div>D</div>"}) {
    load(text);
    driver.wait(0.6);
    driver.tap(editor().webView().convert({22, 24}, nullptr), 3);
    EXPECT_TRUE(becomesTrue("getSelection().toString().length === 1"));
    press(Qt::Key_X);
    EXPECT_TRUE(becomesTrue("getSelection().isCollapsed"));
    press(Qt::Key_V);
    EXPECT_TRUE(driver.waitUntil([&] { return body().html.remove("<br>") == text; }, 10)) << html();
  }
  load("<div>A</div>" + table);
  evaluate("getSelection().collapse(document.querySelector('#zvrichTextField div'), 1)");
  press(Qt::Key_Delete, Qt::NoModifier);
  EXPECT_EQ(html(), "<div>A</div>" + table.toStdString());
}

TEST_F(EditorPageTest, WhatIsCutAndPastedBackStandsWhereItWas) {
  const QString box = "<input type=\"checkbox\">";
  const QString ticked = "<input type=\"checkbox\" checked=\"checked\">";
  const std::pair<QString, QString> kCases[] = {
      {"<div>one| two</div><div>B|</div>", "<div>one two</div><div>B</div>"},
      {"<div>A|</div><div>|B</div>", "<div>A</div><div>B</div>"},
      {"<ul><li>A|</li></ul><div>B|</div>", "<ul><li>A</li><li>B</li></ul>"},
      {"<div>|A</div><h1>|B</h1>", "<div>A</div><h1>B</h1>"},
      {"<h1>|A</h1><ul><li>|B</li></ul>", "<h1>A</h1><ul><li>B</li></ul>"},
      {"<div>C</div><div>|A</div><ul><li>|B</li></ul>",
       "<div>C</div><div>A</div><ul><li>B</li></ul>"},
      {"<ol><li>A</li><li>|B</li></ol><div>|C</div>", "<ol><li>A</li><li>B</li></ol><div>C</div>"},
      {"<div>" + box + "|A</div><ul><li>" + ticked + "|B</li></ul>",
       "<div>" + box + "A</div><ul><li>" + ticked + "B</li></ul>"},
      {"<pre>A\n|B\nC|\nD</pre>", "<pre>A\nB\nC\nD</pre>"},
  };
  for (const auto& [text, expected] : kCases) {
    editor().setContents(text);
    screen->startEditing();
    selectBars();
    press(Qt::Key_X);
    EXPECT_TRUE(becomesTrue("getSelection().isCollapsed"));
    press(Qt::Key_V);
    EXPECT_TRUE(driver.waitUntil([&] { return body().html.remove("<br>") == expected; }, 10))
        << text.toStdString() << " became " << html();
  }
}

TEST_F(EditorPageTest, ASelectionGoesOnAfterItWasCopied) {
  editor().setContents("<div>one</div><div>two</div>");
  screen->startEditing();
  evaluate(
      "{ const [one, two] = zvrichTextField.childNodes;"
      "getSelection().setBaseAndExtent(two.firstChild, 2, one.firstChild, 1) }");
  press(Qt::Key_C);
  press(Qt::Key_Left, Qt::ShiftModifier);
  EXPECT_TRUE(becomesTrue("getSelection().toString() === 'one\\ntw'"));
  evaluate(
      "{ const [one, two] = zvrichTextField.childNodes;"
      "getSelection().setBaseAndExtent(two.firstChild, 0, one.firstChild, 0) }");
  press(Qt::Key_C);
  press(Qt::Key_Right, Qt::ShiftModifier);
  EXPECT_TRUE(becomesTrue("getSelection().toString() === 'ne\\n'")) << "of a whole line";
}

TEST_F(EditorPageTest, KeysAtTheEndOfALineOfCodeChangeOneLineEnd) {
  const struct {
    const char* code;
    QList<Qt::Key> keys;
    const char* expected;
  } kCases[] = {
      {"A\nB", {Qt::Key_Return}, "<pre>A\n|\nB</pre>"},
      {"A\nB", {Qt::Key_Return, Qt::Key_Backspace}, "<pre>A|\nB</pre>"},
      {"A\nB", {Qt::Key_Delete}, "<pre>A|B</pre>"},
      {"A\n", {Qt::Key_Return}, "<pre>A\n|\n</pre>"},
  };
  for (const auto& [code, keys, expected] : kCases) {
    editor().setContents(QString("<div>C</div><pre>%1</pre>").arg(code));
    screen->startEditing();
    evaluate("getSelection().collapse(document.querySelector('pre').firstChild, 1)");
    for (const Qt::Key key : keys) press(key, Qt::NoModifier, key == Qt::Key_Return ? "\r" : "");
    type("|");
    EXPECT_EQ(html(), std::string("<div>C</div>") + expected);
  }
}

TEST_F(EditorPageTest, CodeThatJoinsALineKeepsItsLineEnds) {
  const struct {
    const char* text;
    Qt::Key key;
    const char* letter;
    const char* expected;
  } kCases[] = {
      {"<div>A</div><pre>|B\nC</pre>", Qt::Key_Backspace, "", "<div>A!B</div><div>C</div>"},
      {"<div>A|</div><pre>B\nC</pre>", Qt::Key_Delete, "", "<div>A!B</div><div>C</div>"},
      {"<div>A|Z</div><pre>Z|B\nC</pre>", Qt::Key_X, "x", "<div>Ax!B</div><div>C</div>"},
      {"<div>A|Z</div><pre>Z|\nC</pre>", Qt::Key_X, "x", "<div>Ax!</div><div>C</div>"},
  };
  for (const auto& [text, key, letter, expected] : kCases) {
    editor().setContents(text);
    screen->startEditing();
    selectBars();
    press(key, Qt::NoModifier, letter);
    press(Qt::Key_Exclam, Qt::NoModifier, "!");
    EXPECT_TRUE(driver.waitUntil([&] { return html() == expected; }, 10)) << html();
  }
}

TEST_F(EditorPageTest, WhoeverDeletesAllTextDeletesItsLastCheckBox) {
  const QString box = "<div><input type=\"checkbox\"></div>";
  for (const auto& [boxes, expected] : {std::pair(1, 0), {2, 2}}) {
    editor().setContents("<div>A</div>" + box.repeated(boxes));
    screen->startEditing();
    evaluate(
        "{ const [line, next] = zvrichTextField.children;"
        "getSelection().setBaseAndExtent(line, 0, next, 1) }");
    press(Qt::Key_Delete, Qt::NoModifier);
    type("|");
    EXPECT_EQ(body().html.count("checkbox"), expected) << html();
  }
}

/// Once as the app loads them, and once past the cleaning: the page holds by itself, too.
TEST_F(EditorPageTest, HostileNotesRunNothingAndNameNoFile) {
  evaluate("window.hits = 0; window.hit = () => ++window.hits; 0");
  for (const bool isCleaned : {true, false}) {
    for (const auto& [note, cleaned] : kHostileNotes) {
      isCleaned ? editor().setContents(note) : editor().contentField()->setHtml(note);
      ASSERT_TRUE(becomesTrue("[...document.images].every(image => image.complete)")) << note;
      evaluate("document.querySelectorAll('a, button').forEach(each => each.click())");
      EXPECT_EQ(evaluate("window.hits"), QVariant(0)) << note;
      EXPECT_TRUE(body().imageUrls.filter("passwd").isEmpty()) << note;
    }
  }
  // The sign that separates the sources in the page's answer.
  editor().setContents("<img src=\"http://127.0.0.1:1/a||/NotePictures/1.jpg\">");
  EXPECT_EQ(body().imageUrls.size(), 1);

  editor().setContents("still here");
  evaluate("location.href = 'http://127.0.0.1:1/'");
  driver.wait(0.3);
  EXPECT_EQ(html(), "<div>still here</div>");
  EXPECT_EQ(evaluate("window.hits"), QVariant(0));
}

// --- Writing at random ---

class RandomWriting : public EditorPageTest {
 protected:
  size_t draw(size_t limit) { return random_() % limit; }
  /// A busy page takes longer than the app would wait for it.
  QString text() {
    evaluate("0");
    return body().html;
  }

  void moveCaret(bool selects) {
    constexpr Qt::Key kMoves[] = {Qt::Key_Down, Qt::Key_Up,  Qt::Key_Right,
                                  Qt::Key_Left, Qt::Key_End, Qt::Key_Home};
    for (size_t moves = draw(6); moves > 0; --moves) {
      hit(kMoves[draw(6)], selects && draw(4) == 0 ? Qt::ShiftModifier : Qt::NoModifier);
    }
  }
  void composeWord() {
    for (const char* const proposal : {"q", "qq"}) {
      compose(proposal);
      if (draw(2)) driver.wait(0.02);
    }
    const QString word = "早" + QString::number(++words_);
    commit(word);
    driver.waitUntil([&] { return text().contains(word); }, kPatience);
  }
  void addPhoto() {
    editor().insertImagePlaceholder();
    editor().replaceImagePlaceholderWithLocalImage(photos_[draw(2)]);
  }
  void tickOne() {
    if (const int boxes = evaluate("document.querySelectorAll('.task').length").toInt()) {
      tick(static_cast<int>(draw(boxes)));
    }
  }

  /// Those that delete nothing come first.
  const std::vector<std::pair<const char*, std::function<void()>>> acts_ = {
      {"letters",
       [&] {
         for (const QChar each : QString("xyz")) hit(Qt::Key_unknown, {}, each);
       }},
      {"word", [&] { composeWord(); }},
      {"return", [&] { hit(Qt::Key_Return, {}, "\r"); }},
      {"tab", [&] { hit(Qt::Key_Tab, {}, "\t"); }},
      {"backtab", [&] { hit(Qt::Key_Backtab, Qt::ShiftModifier); }},
      {"list", [&] { editor().execEditCommand(ZVEditCommand::unorderedList); }},
      {"numbers", [&] { editor().execEditCommand(ZVEditCommand::orderedList); }},
      {"bold", [&] { editor().execEditCommand(ZVEditCommand::bold); }},
      {"box", [&] { editor().insertCheckbox(draw(2)); }},
      {"tick", [&] { tickOne(); }},
      {"photo", [&] { addPhoto(); }},
      {"backspace", [&] { hit(Qt::Key_Backspace); }},
      {"delete", [&] { hit(Qt::Key_Delete); }},
      {"cut", [&] { hit(Qt::Key_X, Qt::ControlModifier); }},
      {"paste", [&] { hit(Qt::Key_V, Qt::ControlModifier); }},
  };
  static constexpr size_t kGentleActs = 11;

  std::mt19937_64 random_;
  int words_ = 0;
  QStringList photos_;
};

/// All of it can be taken back and brought back, and the note is the same when it is opened again.
/// Who deletes nothing loses no letter.
TEST_F(RandomWriting, CanAllBeTakenBack) {
  constexpr int kActs = 20;
  const QString start =
      "<div>one two</div><div><input type=\"checkbox\">milk</div><div><input type=\"checkbox\" "
      "checked=\"checked\">eggs</div><ul><li>red</li><li>blue</li></ul><h1>Head</h1><div>plain "
      "<b>bold</b> <a href=\"http://h/\">link</a></div><div><br></div><div>last</div>";
  const char* const page =
      "<h2>Pasta</h2><p>For <b>two</b></p><ul><li>p<ul><li>m</li></ul></li></ul><table><tr><td>k"
      "</td><td>l</td></tr></table><p>Enjoy</p>";
  for (const int number : {1, 2}) {
    photos_ << screen->folder + QString("/photo%1.jpg").arg(number);
    platform::photos::testing::writePhoto(photos_.last(), number);
  }
  /// Also in the middle of a word.
  const auto oldLetters = [&] {
    static const QRegularExpression others("<[^>]*>|\\s|&nbsp;|xyz|早\\d+|q|#");
    QString left = text();
    while (left.contains(others)) left.remove(others);
    return left.toStdString();
  };
  screen->startEditing();
  base::testing::forSeeds(3, [&](uint64_t seed) {
    random_.seed(seed);
    const bool isGentle = seed % 2 == 0;
    editor().setContents(start);
    const std::string before = text().toStdString();
    const std::string letters = oldLetters();
    QGuiApplication::clipboard()->setMimeData(clipboard(page, "Pasta").release());
    std::string trail;
    for (int i = 0; i < kActs; ++i) {
      moveCaret(!isGentle);
      const auto& [name, act] = acts_[draw(isGentle ? kGentleActs : acts_.size())];
      trail += std::string(name) + ' ';
      act();
      if (draw(2)) driver.wait(0.03);
    }
    commit("#");  // behind all keys that are still on their way
    ASSERT_TRUE(driver.waitUntil([&] { return text().contains("#"); }, kPatience));
    const std::string done = text().toStdString();
    const QString words = text().remove(QRegularExpression("<[^>]*>"));
    EXPECT_FALSE(words.contains('q')) << trail << "\nleft " << done;
    EXPECT_TRUE(!isGentle || oldLetters() == letters) << trail << "\nlost letters: " << done;
    const auto repeat = [&](Qt::Key key, const std::string& expected) {
      for (int i = 0; i < 4 * kActs; ++i) hit(key, Qt::ControlModifier);
      EXPECT_TRUE(driver.waitUntil([&] { return text().toStdString() == expected; }, kPatience))
          << trail << "\nmade " << done << "\nand " << char(key) << " led to "
          << text().toStdString();
    };
    repeat(Qt::Key_Z, before);
    repeat(Qt::Key_Y, done);
    editor().setContents(QString::fromStdString(done), photos_);
    EXPECT_EQ(text().toStdString(), done) << trail;
  });
}

}  // namespace
