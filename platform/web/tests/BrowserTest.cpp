#include <gtest/gtest.h>

#include <signal.h>

#include <QApplication>
#include <QProcessEnvironment>
#include <QTextCharFormat>
#include <QWebEngineView>

#include "base/net/HttpServer.h"
#include "platform/desk/WebView.h"
#include "platform/foundation/Deployment.h"
#include "platform/ui/driver/Driver.h"
#include "platform/ui/driver/ImageHost.h"
#include "platform/ui/pages/Alert.h"
#include "platform/ui/view/Fonts.h"
#include "platform/ui/view/Window.h"

namespace web {
namespace {

using desk::WebNavigation;
using desk::WebView;

struct Delegate final : ui::Object, desk::WebViewDelegate {
  QStringList asked;
  QStringList clicked;
  QStringList said;
  bool finished = false;
  std::optional<platform::Error> error;

  bool shouldStartLoad(WebView&, const QString& url, WebNavigation kind) override {
    asked.push_back(url);
    if (kind == WebNavigation::linkClicked) clicked.push_back(url);
    return !url.contains("refused");
  }
  void didStartLoad(WebView&) override { finished = false; }
  void didFinishLoad(WebView&) override { finished = true; }
  void didFailLoad(WebView&, const platform::Error& why) override { error = why; }
  void didReceiveMessage(WebView&, const QString& name, const QVariant& value) override {
    said.push_back(name + ":" + value.toString());
  }
};

/// A real page, painted among views, used as a person would.
TEST(Browser, ShowsPagesAndTellsWhatTheyDo) {
  const auto variables = [] {
    return QProcessEnvironment::systemEnvironment().keys().join(' ').toStdString();
  };
  const std::string before = variables();
  const ui::ImageHost host;
  const ui::Driver driver;
  const auto delegate = std::make_shared<Delegate>();
  const auto window = std::make_shared<ui::Window>();
  const auto view = window->add(std::make_shared<WebView>());
  view->setFrame(QRectF(0, 100, 375, 400));
  view->setDelegate(delegate.get());
  view->addHandler("editor");
  window->makeKeyAndVisible();
  driver.settle();
  view->loadHtml(
      R"(<meta charset=utf-8><title>题目</title><body style="margin:0;background:#00ff00">
    <input id=t style="position:absolute;left:0;top:0;width:200px;height:40px">
    <a href="ZelvarTest://Open?Page=Mixed%20Case" style="position:absolute;top:100px;left:0">去</a>
    <div style="height:3000px"></div>
    <script>zelvarHandlers.editor.postMessage('ready')</script>)");
  ASSERT_TRUE(
      driver.waitUntil([&] { return delegate->finished && !delegate->said.isEmpty(); }, 60));
  EXPECT_EQ(delegate->said, QStringList("editor:ready"));
  EXPECT_EQ(view->title(), "题目");
  EXPECT_TRUE(qEnvironmentVariableIsEmpty("QTWEBENGINE_CHROMIUM_FLAGS"))
      << "a program that starts itself anew inherits the address of its old gateway";
  EXPECT_EQ(variables(), before) << "the environment may move while another thread reads it";
  EXPECT_TRUE(driver.waitUntil([&] {
    return host.picture().pixelColor(600, 600) == QColor(0, 255, 0);
  })) << "it is painted like any other view";
  EXPECT_TRUE(driver.waitUntil([&] { return view->scrollView().contentSize().height() >= 3000; }));

  driver.tap(QPointF(50, 120));
  QKeyEvent press(QEvent::KeyPress, Qt::Key_A, Qt::NoModifier, "a");
  ui::KeyTarget::current()->keyEvent(press);
  QInputMethodEvent commit;
  commit.setCommitString("你好");
  ui::KeyTarget::current()->inputMethodEvent(commit);
  QString typed;
  EXPECT_TRUE(driver.waitUntil([&] {
    view->evaluate("document.getElementById('t').value",
                   [&](const QVariant& value) { typed = value.toString(); });
    return typed == "a你好";
  })) << typed.toStdString();

  delegate->asked.clear();
  driver.tap(QPointF(8, 210));
  EXPECT_TRUE(driver.waitUntil([&] { return !delegate->asked.isEmpty(); }));
  EXPECT_EQ(delegate->asked, QStringList("ZelvarTest://Open?Page=Mixed%20Case"));
  EXPECT_EQ(delegate->clicked, delegate->asked);

  view->evaluate("location.href = 'https://refused.invalid/'");
  EXPECT_TRUE(driver.waitUntil([&] { return delegate->asked.size() == 2; }));
  const base::HeldPort closed;
  view->loadUrl(QString("http://127.0.0.1:%1/").arg(closed.port()));
  EXPECT_TRUE(
      driver.waitUntil([&] { return delegate->error && delegate->error->code == -1004; }, 20))
      << (delegate->error ? delegate->error->code : 0);
  window->setHidden(true);
}

/// A page that fills the screen.
class PageTest : public ::testing::Test {
 protected:
  PageTest() {
    view->setFrame(window->bounds());
    view->setDelegate(delegate.get());
    window->makeKeyAndVisible();
  }
  ~PageTest() override { window->setHidden(true); }

  bool waitForColor(QPointF at, const QColor& color) {
    return driver.waitUntil([&] { return host.picture().pixelColor((at * 2).toPoint()) == color; },
                            60);
  }
  std::string ask(const QString& script) {
    std::optional<QVariant> answer;
    view->evaluate(script, [&](const QVariant& value) { answer = value; });
    driver.waitUntil([&] { return answer.has_value(); });
    return answer.value_or(QVariant()).toString().toStdString();
  }

  const ui::ImageHost host;
  const ui::Driver driver;
  const std::shared_ptr<Delegate> delegate = std::make_shared<Delegate>();
  const std::shared_ptr<ui::Window> window = std::make_shared<ui::Window>();
  const std::shared_ptr<WebView> view = window->add(std::make_shared<WebView>());
};

/// It can lead to the whole page, which then stands still.
TEST_F(PageTest, AValueThatNobodyAsksForIsNotCopied) {
  view->loadHtml("<body style='margin:0;background:#0f0'>");
  ASSERT_TRUE(waitForColor({300, 300}, Qt::green));
  view->evaluate("copies = 0; ({get all() { return ++copies }})");
  EXPECT_EQ(ask("'' + copies"), "0");
  ask("({get all() { return ++copies }})");
  EXPECT_EQ(ask("'' + copies"), "1");
}

/// The next letter replaces what is selected.
TEST_F(PageTest, ASecondClickSelectsAWordOnlyWhenItIsQuick) {
  const QPointF word(40, 25);
  for (const auto& [pause, text] : {std::pair(0.6, "hexllo"), {0.1, "x"}}) {
    view->loadHtml(
        "<body contenteditable style='margin:0;background:#0f0;font:40px monospace'>hello");
    ASSERT_TRUE(waitForColor({300, 300}, Qt::green));
    driver.wait(0.6);
    driver.press(word, 0.05);
    driver.wait(pause);
    driver.press(word, 0.05);
    QKeyEvent key(QEvent::KeyPress, Qt::Key_X, Qt::NoModifier, "x");
    ui::KeyTarget::current()->keyEvent(key);
    QString written;
    driver.waitUntil([&] {
      view->evaluate("document.body.innerText",
                     [&](const QVariant& value) { written = value.toString(); });
      return written.contains('x');
    });
    EXPECT_EQ(written.toStdString(), text);
    view->loadHtml("");
    ASSERT_TRUE(waitForColor({300, 300}, Qt::white));
  }
}

/// fcitx ends its formats with one that has no length.
TEST_F(PageTest, OnlyTheComposedWordIsUnderlined) {
  view->loadHtml(R"(<body contenteditable
    style='margin:0;background:#0f0;caret-color:#0f0;font:40px monospace'>ao)");
  ASSERT_TRUE(waitForColor({300, 300}, Qt::green));
  driver.tap({300, 25});
  ask("getSelection().collapse(document.body.firstChild, 1)");
  const QTextCharFormat underlined;
  QInputMethodEvent composing("ni", {{QInputMethodEvent::TextFormat, 0, 2, underlined},
                                     {QInputMethodEvent::TextFormat, 2, 0, underlined}});
  ui::KeyTarget::current()->inputMethodEvent(composing);
  const auto hasLineBelow = [&](int letter) {
    const QImage picture = host.picture();
    return picture.copy(48 * letter, 92, 40, 30) != picture.copy(500, 92, 40, 30);
  };
  EXPECT_TRUE(driver.waitUntil([&] { return hasLineBelow(1); }));
  EXPECT_FALSE(hasLineBelow(3)) << "the letter behind it";
}

/// The engine would pick the selected text up.
TEST_F(PageTest, ADragThatBeginsWithinSelectedTextSelectsAnew) {
  view->setDragsSelect(true);
  view->loadHtml(R"(<body style="margin:0;background:#0f0;font:40px/50px monospace">
    <div contenteditable id=note>abcdefghijklm<img width=20 height=20></div>
    <input id=field value=abcdefghijklm style="font:inherit;border:0;padding:0;width:100%">)");
  ASSERT_TRUE(waitForColor({300, 300}, Qt::green));
  const double letter = std::stod(
      ask("const range = document.createRange(); range.selectNodeContents(note.firstChild);"
          "range.getBoundingClientRect().width / 13"));
  const std::pair<double, const char*> kTexts[] = {{25, "getSelection().selectAllChildren(note)"},
                                                   {75, "field.select()"}};
  for (const auto& [line, selectAll] : kTexts) {
    for (const int from : {1, 4, 7}) {
      ask(selectAll);
      driver.drag({from * letter, line}, {(from + 4) * letter, line});
      const std::string expected = std::string("abcdefghijklm").substr(from, 4);
      ASSERT_TRUE(driver.waitUntil([&] { return ask("getSelection().toString()") == expected; }))
          << selectAll << ' ' << expected << ' ' << ask("getSelection().toString()");
      driver.wait(0.5);
    }
    ask(selectAll);
    driver.tap({3 * letter, line});
    EXPECT_TRUE(driver.waitUntil([&] { return ask("getSelection().type") == "Caret"; }));
    driver.wait(0.5);
  }
  ask(kTexts[0].second);
  driver.tap({13 * letter + 10, 25});
  driver.wait(0.5);
  EXPECT_EQ(ask("getSelection().type"), "Range") << "a picture, such as a check box";
  view->page()->openMenu({3 * letter, 25});
  driver.wait(0.5);
  EXPECT_EQ(ask("getSelection().type"), "Range") << "to be copied";
  view->page()->openMenu({3 * letter, 75});
  EXPECT_TRUE(driver.waitUntil([&] { return ask("getSelection().type") == "Caret"; }))
      << "what is pasted would replace it";
}

TEST_F(PageTest, AClickGoesIntoAWideTextAndADragSelectsNothingThere) {
  view->loadHtml(R"(<body style="margin:0;background:#0f0;font:40px/50px monospace">above
    <div style="overflow-x:auto"><p id=wide style="margin:0;width:1000px">text)");
  ASSERT_TRUE(waitForColor({300, 300}, Qt::green));
  driver.tap({40, 75});
  EXPECT_TRUE(driver.waitUntil([&] { return ask("getSelection().anchorNode?.data") == "text"; }))
      << "whoever writes goes on there";
  QKeyEvent all(QEvent::KeyPress, Qt::Key_A, Qt::ControlModifier);
  ui::KeyTarget::current()->keyEvent(all);
  EXPECT_TRUE(driver.waitUntil([&] { return ask("getSelection().type") == "Range"; }));
  driver.wait(0.6);
  driver.drag({80, 75}, {10, 75});
  EXPECT_TRUE(driver.waitUntil([&] { return ask("wide.parentNode.scrollLeft") == "70"; }));
  EXPECT_EQ(ask("getSelection().toString()"), "");
}

TEST_F(PageTest, AFingerScrollsAPageThatForbidsScriptsAndWhatIsTooWideForIt) {
  const base::HttpServer server([](const base::HttpRequest&, base::Connection&) {
    return base::HttpResponse{
        200,
        {{"Content-Type", "text/html"}, {"Content-Security-Policy", "sandbox"}},
        R"(<!doctype html><body style="margin:0;background:#00f">
        <div style="height:300px;overflow-x:auto"><div style="display:flex;width:1000px;height:300px">
        <p style="margin:0;width:500px;background:#f00"><p style="margin:0;width:500px;background:#0f0">
        </div></div><div style="height:2000px">)"};
  });
  view->loadUrl(QString::fromStdString(server.url("/")));
  ASSERT_TRUE(waitForColor({20, 150}, Qt::red));
  driver.drag({350, 150}, {50, 150});
  EXPECT_TRUE(waitForColor({250, 150}, Qt::green));
  driver.wheel({200, 150}, {-400, 0});
  EXPECT_TRUE(waitForColor({20, 150}, Qt::green));
  driver.drag({200, 500}, {200, 100});
  EXPECT_TRUE(waitForColor({20, 150}, Qt::blue));
}

TEST_F(PageTest, AHandleAtTheEdgeOfAPageCanBeDragged) {
  view->loadHtml(R"(<body style="margin:0;background:#0f0"><div style="height:3000px"></div>
    <div style="position:fixed;bottom:0;width:100%;height:8px"
         onmousemove="document.body.style.background = event.clientX > 180 ? '#00f' : '#f00'">)");
  ASSERT_TRUE(waitForColor({300, 300}, Qt::green));
  const double y = view->height() - 4;
  driver.drag({60, y}, {200, y});
  EXPECT_TRUE(waitForColor({300, 300}, Qt::blue));
}

TEST_F(PageTest, APageMayGoWhileItScrolls) {
  view->loadHtml("<body style='margin:0;background:#0f0'><div style='height:5000px'>");
  ASSERT_TRUE(waitForColor({300, 300}, Qt::green));
  ASSERT_TRUE(driver.waitUntil([&] { return view->scrollView().largestOffset().y() > 4000; }, 60));
  view->scrollView().setOffset({0, 1000});
  view->scrollView().setOffset({0, 2000});
}

/// It tells late where it was put.
TEST_F(PageTest, APageStaysWhereItWasScrolledLast) {
  view->loadHtml(R"(<body style='margin:0;background:#0f0'><div style='height:5000px'><script>
    const work = () => {
      for (const end = performance.now() + 40; performance.now() < end;);
      requestAnimationFrame(work);
    };
    work();</script>)");
  ASSERT_TRUE(waitForColor({300, 300}, Qt::green));
  ASSERT_TRUE(driver.waitUntil([&] { return view->scrollView().largestOffset().y() > 4000; }, 60));
  for (int round = 1; round <= 30; ++round) {
    view->scrollView().setOffset({0, 1000.0 + round});
    driver.wait(0.001 * round);
    view->scrollView().setOffset({0, 100.0 + round});
    driver.wait(0.1);
    ASSERT_EQ(view->scrollView().offset().y(), 100 + round);
  }
}

TEST_F(PageTest, TheViewFollowsAPageThatScrollsItself) {
  view->loadHtml("<body style='margin:0;background:#0f0'><div style='height:5000px'>");
  ASSERT_TRUE(waitForColor({300, 300}, Qt::green));
  for (const int y : {1000, 0, 1000, 0}) {  // as the caret does between the ends of a note
    view->evaluate(QString("scrollTo(0, %1)").arg(y));
    ASSERT_TRUE(driver.waitUntil([&] { return view->scrollView().offset().y() == y; }, 20)) << y;
  }
}

/// Any page can be opened by a link from outside.
TEST(Browser, AScriptCanNeitherClickForTheUserNorAskInABoxOfTheDesk) {
  const ui::Driver driver;
  const auto delegate = std::make_shared<Delegate>();
  const auto view = std::make_shared<WebView>();
  view->setDelegate(delegate.get());
  view->loadHtml(R"(<a href="zelvartest://join"></a><input type=file>)");
  ASSERT_TRUE(driver.waitUntil([&] { return delegate->finished; }, 60));
  delegate->asked.clear();
  QString answers;
  view->evaluate(
      "document.querySelector('input').click(); document.links[0].click();"
      "JSON.stringify([confirm('sure?'), prompt('name?')])",
      [&](const QVariant& value) { answers = value.toString(); });
  ASSERT_TRUE(
      driver.waitUntil([&] { return !answers.isEmpty() && !delegate->asked.isEmpty(); }, 60));
  EXPECT_EQ(answers, "[false,null]");
  EXPECT_EQ(delegate->clicked, QStringList());
}

/// It asks for CLOUD in every way that pages have, and tells in its title how that ended.
constexpr char kStranger[] = R"js(<body style="margin:0">
<a href="CLOUD/link" style="position:absolute;width:300px;height:100px;background:#00ff00"></a>
<img src="CLOUD/picture"><script src="CLOUD/script"></script><iframe src="CLOUD/frame"></iframe>
<iframe sandbox="allow-scripts" srcdoc="<img src='CLOUD/sandbox'>"></iframe>
<iframe name=hidden></iframe><form method=post target=hidden action="CLOUD/form"></form>
<script>
  const post = {method: 'POST', mode: 'no-cors', body: 'x'};
  const worker = new Worker(URL.createObjectURL(new Blob([
      `fetch('CLOUD/worker', {mode: 'no-cors'}).catch(() => postMessage('refused'))`])));
  const socket = new WebSocket('CLOUD/socket'.replace('http', 'ws'));
  const ends = [fetch('CLOUD/fetch', post), fetch('/redirect', post),
                new Promise((_, refused) => { worker.onmessage = refused; }),
                new Promise((_, refused) => { socket.onerror = refused; })];
  navigator.sendBeacon('CLOUD/beacon', 'x');
  document.forms[0].submit();
  onload = async () => {
    document.title = (await Promise.allSettled(ends)).map(end => end.status);
  };
</script>)js";

/// What is not refused here would reach a cloud that trusts this program.
TEST(Browser, APageFromElsewhereReachesTheCloudOnlyByLinksThatAPersonFollows) {
  std::mutex mutex;
  QStringList asked;
  const base::HttpServer cloud([&](const base::HttpRequest& request, base::Connection&) {
    const std::lock_guard lock(mutex);
    asked << QString::fromStdString(request.method + ' ' + request.path());
    return base::HttpResponse{200, {{"Content-Type", "text/html"}}, "<img src=own>"};
  });
  const base::HttpServer elsewhere([&](const base::HttpRequest& request, base::Connection&) {
    if (request.path() == "/redirect") {
      return base::HttpResponse{307, {{"Location", cloud.url("/redirected")}}, ""};
    }
    return base::HttpResponse{
        200,
        {{"Content-Type", "text/html"}},
        QString(kStranger).replace("CLOUD", cloud.url("").c_str()).toStdString()};
  });
  base::Deployment settings;
  settings.setText("web.origin", cloud.url(""));
  platform::setDeployment(settings);
  const ui::ImageHost host;
  const ui::Driver driver;
  const auto window = std::make_shared<ui::Window>();
  const auto view = window->add(std::make_shared<WebView>());
  view->setFrame(QRectF(0, 0, 375, 400));
  window->makeKeyAndVisible();
  view->loadUrl(QString("http://localhost:%1/").arg(elsewhere.port()));
  ASSERT_TRUE(driver.waitUntil([&] { return view->title().startsWith("rejected"); }, 60));
  EXPECT_EQ(view->title(), "rejected,rejected,rejected,rejected");
  const auto heard = [&] {
    const std::lock_guard lock(mutex);
    return asked;
  };
  EXPECT_EQ(heard(), QStringList());

  driver.tap(QPointF(50, 50));
  EXPECT_TRUE(driver.waitUntil([&] { return heard().contains("GET /own"); }, 60));
  EXPECT_EQ(heard().value(0), "GET /link");
  platform::setDeployment({});
  window->setHidden(true);
}

TEST(Browser, APageCannotBuryTheScreenUnderAlerts) {
  const ui::Driver driver;
  const auto window = std::make_shared<ui::Window>();
  window->setRootController(std::make_shared<ui::ViewController>());
  window->makeKeyAndVisible();
  const auto view = window->rootController()->view()->add(std::make_shared<WebView>());
  view->setFrame(window->bounds());
  view->loadHtml("<script>while (true) alert('again')</script>");
  ASSERT_TRUE(driver.waitUntil([] { return !ui::Alert::open().empty(); }, 60));
  driver.wait(2);
  EXPECT_LE(ui::Alert::open().size(), 3u);
  while (!ui::Alert::open().empty()) driver.pressAlert(0);
  driver.wait(1);
  EXPECT_TRUE(ui::Alert::open().empty()) << "the user can leave";
  window->setHidden(true);
}

TEST(Browser, TellsWhenThePagesProcessHasEndedAndShowsTheNextPage) {
  const ui::ImageHost host;
  const ui::Driver driver;
  const auto delegate = std::make_shared<Delegate>();
  const auto window = std::make_shared<ui::Window>();
  const auto view = window->add(std::make_shared<WebView>());
  view->setFrame(window->bounds());
  view->setDelegate(delegate.get());
  window->makeKeyAndVisible();
  const auto shows = [&](const char* color) {
    return driver.waitUntil([&] { return host.picture().pixelColor(300, 300) == QColor(color); },
                            60);
  };
  const auto load = [&](const QByteArray& color) {
    view->loadHtml("<body style='background:" + color +
                   "'><p style='height:2000px'><p style='height:2000px;background:#ff0000'>");
  };
  load("#00ff00");
  ASSERT_TRUE(shows("#00ff00"));
  for (QWidget* widget : QApplication::allWidgets()) {
    const auto* engine = qobject_cast<QWebEngineView*>(widget);
    const qint64 process = engine ? engine->page()->renderProcessPid() : 0;
    if (process > 1) kill(static_cast<pid_t>(process), SIGKILL);
  }
  ASSERT_TRUE(driver.waitUntil([&] { return delegate->error.has_value(); }, 60));
  EXPECT_EQ(delegate->error->code, -1005);
  view->scrollView().setOffset({0, 1000});  // never answered
  load("#0000ff");
  EXPECT_TRUE(shows("#0000ff"));
  const auto isWhole = [&] {
    return delegate->finished && view->scrollView().largestOffset().y() > 3000;
  };
  EXPECT_TRUE(driver.waitUntil(isWhole, 60));
  view->scrollView().setOffset({0, 3000});
  EXPECT_TRUE(shows("#ff0000"));
  window->setHidden(true);
}

/// That font has no accents and apostrophes for other languages.
TEST(Browser, WritesChineseInTheFontOfTheViewsAndOtherLanguagesInTheirOwn) {
  const ui::Driver driver;
  const auto view = std::make_shared<WebView>();
  const auto isInFontOfViews = [&] {
    std::optional<QVariant> answer;
    view->evaluate(QString(R"({
      const context = document.createElement('canvas').getContext('2d');
      const [own, views] = ['sans-serif', '"%1"'].map(family => {
        context.font = '20px ' + family;
        return context.measureText('we’ll').width;
      });
      own === views })")
                       .arg(ui::systemFont(16).family()),
                   [&](const QVariant& value) { answer = value; });
    EXPECT_TRUE(driver.waitUntil([&] { return answer.has_value(); }, 60));
    return answer.value_or(QVariant()).toBool();
  };
  for (const bool isChinese : {true, false, true}) {
    view->loadHtml(isChinese ? "<p>引号" : "<p>Dvořák");
    EXPECT_TRUE(driver.waitUntil([&] { return isInFontOfViews() == isChinese; }, 60));
  }
}

}  // namespace
}  // namespace web
