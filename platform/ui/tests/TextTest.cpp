#include <gtest/gtest.h>

#include "base/Format.h"
#include "platform/ui/pages/Alert.h"
#include "platform/ui/pages/NavigationController.h"
#include "platform/ui/pages/SearchController.h"
#include "platform/ui/testing/Phone.h"
#include "platform/ui/text/TextPager.h"
#include "platform/ui/text/TextView.h"
#include "platform/ui/touch/TouchRouter.h"
#include "platform/ui/view/Fonts.h"
#include "platform/ui/view/Label.h"

namespace ui {
namespace {

using testing::Phone;

struct FieldDelegate final : Object, TextFieldDelegate {
  std::string log;
  int limit = 1000;

  /// As the client's name fields do it: count UTF-16 units, but never while something is composed.
  bool shouldChange(TextField& field, TextRange range, const QString& text) override {
    log += base::format("?%d,%d=", range.start, range.length) + text.toStdString() + " ";
    if (field.editor().isComposing()) return true;
    return field.text().size() - range.length + text.size() <= limit;
  }
  void didBeginEditing(TextField&) override { log += "begin "; }
  void didEndEditing(TextField&) override { log += "end "; }
  void returnPressed(TextField&) override { log += "return "; }
};

struct Typing : ::testing::Test {
  std::shared_ptr<FieldDelegate> delegate = std::make_shared<FieldDelegate>();
  Phone phone;
  std::shared_ptr<TextField> field;
  std::string& log = delegate->log;

  void SetUp() override {
    phone.run([this] {
      field = phone.window().add(std::make_shared<TextField>());
      field->setFrame(QRectF(20, 100, 300, 40));
      field->setPlaceholder("名称");
      field->setDelegate(delegate.get());
      field->on(ControlEvent::editingChanged, [this](Control&) { log += "changed "; });
    });
    phone.driver.tap("名称");
    EXPECT_EQ(log, "begin ");
    log.clear();
  }
  void TearDown() override {
    phone.run([this] {
      field->removeFromParent();
      field.reset();
    });
  }
  QString text() {
    QString text;
    phone.run([&] { text = field->text(); });
    return text;
  }
};

TEST_F(Typing, EachEditIsAskedForAndTold) {
  phone.driver.type("ab");
  phone.driver.paste("你好");
  phone.driver.erase();
  EXPECT_EQ(log, "?0,0=a changed ?1,0=b changed ?2,0=你好 changed ?3,1= changed ");
  EXPECT_EQ(text(), "ab你");
  log.clear();
  phone.run([this] { field->setText("由代码"); });
  EXPECT_EQ(log, "") << "a handler may write back";
  phone.driver.pressReturn();
  phone.run([this] { phone.window().endEditing(); });
  EXPECT_EQ(log, "return end ");
}

TEST_F(Typing, ATextThatIsTooLongEndsInDotsOnceNobodyTypes) {
  const QString whole = QString("Holidays ").repeated(20);
  const auto pictureOf = [this](const QString& text) {
    phone.run([&] { field->setText(text); });
    phone.driver.wait(1);
    QImage picture;
    phone.run([&] { picture = phone.host().picture(); });
    return picture;
  };
  phone.run([this] { phone.window().endEditing(); });
  const QString cut = QFontMetricsF(field->editor().font()).elidedText(whole, Qt::ElideRight, 300);
  EXPECT_EQ(pictureOf(whole), pictureOf(cut));
}

TEST_F(Typing, ComposesWithAnInputMethod) {
  delegate->limit = 3;
  phone.driver.type("我");
  log.clear();
  phone.driver.compose("n");
  phone.driver.compose("ni'hao");
  EXPECT_EQ(text(), "我ni'hao") << "longer than allowed, as long as it is not committed";
  phone.run([this] { EXPECT_TRUE(field->editor().isComposing()); });
  phone.driver.commit("你好");
  EXPECT_EQ(log, "?1,0=n changed ?1,1=ni'hao changed ?1,6=你好 changed ");
  EXPECT_EQ(text(), "我你好");
  phone.run([this] { EXPECT_FALSE(field->editor().isComposing()); });
}

TEST_F(Typing, ALimitCountsUtf16UnitsAndLettersStayWhole) {
  delegate->limit = 3;
  phone.driver.paste("a😀");
  phone.driver.paste("b");
  EXPECT_EQ(text(), "a😀");
  phone.driver.erase();
  EXPECT_EQ(text(), "a") << "both halves of the letter go";
}

TEST_F(Typing, TheSelectionIsReplaced) {
  phone.driver.type("hello world");
  phone.run([this] { field->editor().press(TextEditor::Key::left, true, true); });
  phone.driver.paste("there");
  EXPECT_EQ(text(), "hello there");
  phone.run([this] {
    field->editor().press(TextEditor::Key::selectAll, false);
    field->copy();
    EXPECT_EQ(phone.host().clipboardText(), "hello there");
    field->setSecure(true);
    phone.host().setClipboardText("");
    field->copy();
    EXPECT_EQ(phone.host().clipboardText(), "") << "a password is not for the clipboard";
    field->setSecure(false);
    field->editor().press(TextEditor::Key::left, false, true);
  });
  phone.driver.paste("all ");
  EXPECT_EQ(text(), "hello all there") << "a word back from where the selection ends";
}

TEST_F(Typing, AWordThatWasReplacedIsSelectedAgainWhenItComesBack) {
  phone.driver.type("here now");
  phone.run([this] { field->editor().select({5, 3}); });
  phone.driver.type("lies");
  phone.run([this] { field->undo(); });
  phone.driver.type("is");
  EXPECT_EQ(text(), "here is");
  phone.driver.erase(2);
  phone.run([this] { field->undo(); });
  phone.driver.type("!");
  EXPECT_EQ(text(), "here is!") << "letters that were taken back one by one";

  phone.run([this] { field->editor().select({5, 3}); });
  phone.driver.erase(3);
  phone.run([this] { field->undo(); });
  phone.driver.type("I am");
  EXPECT_EQ(text(), "here I am") << "letters that were deleted after a selection";

  phone.run([this] {
    field->editor().press(TextEditor::Key::selectAll, false);
    field->type("short");
    field->on(ControlEvent::editingChanged,
              [](Control& of) { static_cast<TextField&>(of).setText("set by the page"); });
    field->undo();
    EXPECT_EQ(field->text(), "set by the page");
    EXPECT_EQ(field->editor().selectedText(), "");
  });
}

TEST_F(Typing, ALongTextShowsItsBeginningOnceTheFieldIsLeft) {
  phone.run([this] { field->setBackgroundColor(Qt::white); });
  phone.driver.type("MMM" + QString(100, '.'));
  const auto showsBeginning = [&] {
    bool isDark = false;
    phone.driver.settle();
    phone.run([&] {
      const double scale = Screen::main().scale();
      const QImage screen = Screen::main().picture();
      for (int x = 22; x < 50; ++x) {  // the dots lie lower
        isDark |= screen.pixelColor(QPoint(x, 119) * scale).lightness() < 128;
      }
    });
    return isDark;
  };
  EXPECT_FALSE(showsBeginning());
  phone.run([this] { phone.window().endEditing(); });
  EXPECT_TRUE(showsBeginning());
}

TEST_F(Typing, LinesArePastedAsOne) {
  phone.driver.paste("\n第一行\r\n\r\n第二行\n");
  EXPECT_EQ(text(), "第一行 第二行");
}

TEST_F(Typing, EachEditIsUndoneAndRedone) {
  phone.driver.type("abc");
  phone.driver.paste("def");
  phone.driver.type("gh ij");
  phone.driver.erase(7);
  phone.driver.compose("n");
  phone.driver.compose("ni'hao");
  phone.driver.commit("你好");
  phone.driver.compose("a");
  phone.driver.compose("");
  phone.run([this] {
    field->editor().press(TextEditor::Key::selectAll, false);
    field->cut();
  });
  const auto after = [this](void (TextInput::*step)()) {
    phone.run([&] { ((*field).*step)(); });
    return text();
  };
  const std::vector<QString> states = {"",     "abc",      "abcdef", "abcdefgh ", "abcdefgh ij",
                                       "abcd", "abcd你好", ""};
  for (size_t i = states.size() - 1; i-- > 0;) EXPECT_EQ(after(&TextInput::undo), states[i]);
  EXPECT_EQ(after(&TextInput::undo), "");
  for (size_t i = 1; i < states.size(); ++i) EXPECT_EQ(after(&TextInput::redo), states[i]);

  after(&TextInput::undo);
  delegate->limit = 6;
  EXPECT_EQ(after(&TextInput::undo), "abcd");
  delegate->limit = 5;
  EXPECT_EQ(after(&TextInput::redo), "abcd") << "an edit like any other";
  phone.driver.type("e");
  EXPECT_EQ(after(&TextInput::redo), "abcde") << "what was undone is gone";
  phone.run([this] { field->setSecure(true); });
  phone.driver.erase(2);
  EXPECT_EQ(after(&TextInput::undo), "abc") << "nothing keeps a password";
}

TEST(TextView, ReturnIsALineBreakAndTheCaretStaysInView) {
  Phone phone;
  std::shared_ptr<TextView> view;
  phone.run([&] {
    view = std::make_shared<TextView>();
    view->setFrame(QRectF(0, 0, 200, 60));
    view->setText(QString("行\n").repeated(4));
    EXPECT_FALSE(view->becomeFocus()) << "not on screen yet";
    const auto page = phone.window().add(std::make_shared<ScrollView>(phone.window().bounds()));
    page->setAlwaysBounceVertical(true);
    page->add(view);
  });
  phone.driver.settle();
  phone.run([&] { EXPECT_GT(view->offset().y(), 0) << "it was written before"; });
  for (int i = 0; i < 4; ++i) {
    phone.driver.type("行");
    phone.driver.pressReturn();
  }
  phone.run([&] {
    EXPECT_TRUE(view->isFocused()) << "the wish was remembered";
    EXPECT_EQ(view->text().count('\n'), 8);
    EXPECT_GT(view->offset().y(), 80);
    view->setOffset({0, 0});
  });
  phone.driver.drag({8, 20}, {20, 40}, 0.1);
  phone.run([&] {
    EXPECT_EQ(view->editor().selectedText(), "行\n行") << "a drag selects while it is typed into";
    EXPECT_EQ(view->offset().y(), 0);
  });
  phone.driver.drag({8, 20}, {8, 90}, 0.1, true);
  EXPECT_TRUE(phone.driver.waitUntil([&] {
    return view->editor().selection().end() == view->text().size();
  })) << "the text scrolls on while the finger rests below it";
  phone.driver.drop();
  phone.run([&] {
    using Key = TextEditor::Key;
    const auto lineAfter = [&](Key key, bool isFar) {
      view->editor().press(key, false, isFar);
      return view->text().first(view->editor().selection().start).count('\n');
    };
    EXPECT_EQ(lineAfter(Key::end, true), 8);
    EXPECT_EQ(lineAfter(Key::pageUp, false), 6);
    EXPECT_EQ(lineAfter(Key::home, true), 0);
    EXPECT_EQ(lineAfter(Key::pageDown, false), 2);
    view->setText(QString(view->text()));
    view->type("!");
    EXPECT_EQ(view->text().section('\n', 2, 2), "!行") << "its page appeared again";
    view->setText("Words that fill more than a line");
    view->editor().select({0, 0});
    view->editor().press(Key::end, false);
    const int end = view->editor().selection().start;
    EXPECT_EQ(view->text().mid(end, 1), " ");
    view->editor().press(Key::end, false);
    EXPECT_EQ(view->editor().selection().start, end) << "it has not left the line";
    view->removeFromParent();
    view.reset();
  });
}

TEST(TextView, AClickSelectsNothingThoughNoHandKeepsStill) {
  Phone phone;
  phone.run([] {
    const auto view = Screen::main().keyWindow()->add(std::make_shared<TextView>());
    view->setFrame(QRectF(0, 0, 200, 90));
    view->setText("one\ntwo\nthree\nfour\nfive\nsix");
    view->becomeFocus();
    TouchRouter& touches = Screen::main().touches();
    for (double x = 15; x < 40; ++x) {
      for (const double y : {20, 88}) {  // the view moves to show the whole of a line at its end
        view->setOffset({0, 0});
        touches.down(0, {x, y});
        touches.up(0, {x + 1, y});
        EXPECT_EQ(view->editor().selectedText(), "") << x << ' ' << y;
      }
    }
    view->removeFromParent();
  });
}

TEST(TextEditor, ACaretWhereALineWrapsKnowsItsLine) {
  Phone phone;
  phone.run([] {
    TextEditor editor;
    editor.setFont(systemFont(20));  // lines of 26
    editor.setMultiline(true);
    editor.setWidth(100);
    const auto caret = [&] {
      const QRectF rect = editor.caretRect();
      return QPoint(qRound(rect.right() / 20), static_cast<int>(rect.top() / 26));
    };
    editor.setText("一二三四五六七八九十甲乙");
    for (const double x : {95., 300.}) {
      editor.tap({x, 40}, 1);
      EXPECT_EQ(caret(), QPoint(5, 1)) << x;
    }
    editor.press(TextEditor::Key::up, false);
    EXPECT_EQ(caret(), QPoint(5, 0));
    editor.press(TextEditor::Key::end, false);
    EXPECT_EQ(caret(), QPoint(5, 0));
    editor.type("字");
    EXPECT_EQ(editor.text(), "一二三四五字六七八九十甲乙");
    EXPECT_EQ(caret(), QPoint(1, 1));
    editor.press(TextEditor::Key::home, false);
    EXPECT_EQ(caret(), QPoint(0, 1));
    editor.setText("一二三\n\n四五六");
    for (int times = 0; times < 2; ++times) editor.press(TextEditor::Key::up, false);
    EXPECT_EQ(caret(), QPoint(3, 0)) << "it keeps its column past a shorter line";
  });
}

TEST(TextEditor, TwoTapsSelectAWordThreeALineAndNoneTheLineBreak) {
  Phone phone;
  phone.run([] {
    TextEditor editor;
    editor.setFont(systemFont(20));
    editor.setMultiline(true);
    editor.setWidth(300);
    editor.setText("go on\n\nthere");
    const double end = QFontMetricsF(editor.font()).horizontalAdvance("go");
    editor.tap({end - 1, 10}, 2);
    EXPECT_EQ(editor.selectedText(), "go");
    editor.dragTo({end + 12, 10});  // in "on"
    EXPECT_EQ(editor.selectedText(), "go on");
    editor.tap({end + 12, 10}, 2);
    editor.dragTo({5, 10});
    EXPECT_EQ(editor.selectedText(), "go on") << "backwards, too";
    for (const QPointF point : {QPointF(200, 10), QPointF(5, 40), QPointF(5, 100)}) {
      editor.tap(point, 2);
      editor.dragTo(point + QPointF(3, 0));
      EXPECT_EQ(editor.selectedText(), "");
    }
    EXPECT_EQ(editor.selection().start, editor.text().size()) << "the last tap was below the text";
    const std::pair<QPointF, const char*> kLines[] = {
        {{5, 10}, "go on"}, {{5, 40}, ""}, {{5, 70}, "there"}};
    for (const auto& [point, line] : kLines) {
      editor.tap(point, 3);
      EXPECT_EQ(editor.selectedText(), line);
      editor.dragTo(point + QPointF(3, 0));
      EXPECT_EQ(editor.selectedText(), line);
    }
    editor.dragTo({5, 10});
    EXPECT_EQ(editor.selectedText(), editor.text());
    editor.tap({5, 70}, 2);
    editor.type("here");
    editor.dragTo({25, 70});  // the button is still held
    editor.type("!");
    EXPECT_EQ(editor.text(), "go on\n\nhere!");
    editor.setMultiline(false);
    editor.setSecure(true);
    editor.setText("pass word");
    editor.tap({5, 10}, 2);
    editor.type("x");
    EXPECT_EQ(editor.text(), "x") << "nobody sees the words of a password";
  });
}

TEST(TextPager, FillsPagesAndAlwaysGetsOn) {
  const QFont font = systemFont(20);  // lines of 26
  const QString text = QString("一二三四五六七八九十").repeated(3) + "\n完";
  EXPECT_EQ(fittingLength(text, 0, {100, 60}, font), 10) << "two lines of five";
  EXPECT_EQ(fittingLength(text, 25, {100, 60}, font), 7)
      << "up to the end of the paragraph, and on";
  EXPECT_EQ(fittingLength(text, 0, {100, 5}, font), 1) << "no room at all";
  EXPECT_EQ(fittingLength(text, static_cast<int>(text.size()), {100, 60}, font), 0);
}

struct Updater final : Object, SearchUpdater {
  std::string log;
  void updateSearchResults(SearchController& search) override {
    log += "'" + search.searchBar().text().toStdString() + "' ";
  }
};

TEST(Search, HearsEveryTextAndGivesTheBarBack) {
  Phone phone;
  std::shared_ptr<NavigationController> stack;
  std::shared_ptr<SearchController> search;
  const auto updater = std::make_shared<Updater>();
  phone.show([&] {
    return stack = std::make_shared<NavigationController>(std::make_shared<ViewController>());
  });
  phone.run([&] {
    search = std::make_shared<SearchController>(std::make_shared<ViewController>());
    search->setUpdater(updater.get());
    stack->topPage()->present(search, true);
  });
  phone.driver.settle();
  phone.driver.type("照");
  phone.run([&] {
    search->searchBar().setText("照片");
    EXPECT_TRUE(stack->isBarHidden());
    stack->push(std::make_shared<ViewController>(), true);
  });
  phone.driver.settle();
  phone.run([&] {
    EXPECT_FALSE(stack->isBarHidden()) << "a later push covers it";
    stack->pop(true);
  });
  phone.driver.settle();
  phone.run([&] {
    EXPECT_TRUE(search->isVisible()) << "and a pop shows it again";
    search->setActive(false);
  });
  phone.driver.settle();
  phone.run([&] {
    EXPECT_FALSE(stack->isBarHidden());
    EXPECT_EQ(stack->topPage()->presented(), nullptr);
    search.reset();
    stack.reset();
  });
  EXPECT_EQ(updater->log, "'' '照' '照片' ");
}

/// A link opens a page over a search that is just being left.
TEST(Search, DoesNotBeginAgainWhenAPageOverItGoes) {
  struct Delegate final : Object, SearchControllerDelegate {
    int presented = 0;
    void didPresentSearch(SearchController&) override { ++presented; }
  };
  Phone phone;
  std::shared_ptr<ViewController> home;
  std::shared_ptr<SearchController> search;
  const auto delegate = std::make_shared<Delegate>();
  phone.show([&] { return home = std::make_shared<ViewController>(); });
  phone.run([&] {
    search = std::make_shared<SearchController>(std::make_shared<ViewController>());
    search->setDelegate(delegate.get());
    home->present(search, true);
  });
  phone.driver.wait(0.1);
  phone.run([&] {
    search->setActive(false);
    search->present(std::make_shared<ViewController>(), true);
  });
  phone.driver.settle();
  phone.run([&] { search->dismiss(true); });
  phone.driver.settle();
  EXPECT_EQ(delegate->presented, 0);
  phone.run([&] { search.reset(), home.reset(); });
}

TEST(TextInput, TakesWhatIsTypedWhileItsPageStillComesIn) {
  Phone phone;
  std::shared_ptr<ViewController> home;
  std::shared_ptr<SearchController> search;
  std::shared_ptr<TextField> name;
  phone.show([&] { return home = std::make_shared<ViewController>(); });
  phone.run([&] {
    search = std::make_shared<SearchController>(std::make_shared<ViewController>());
    home->present(search, true);
  });
  phone.driver.wait(0.02);
  phone.driver.type("照片");
  phone.driver.settle();
  phone.run([&] {
    EXPECT_EQ(search->searchBar().text(), "照片");
    const auto question = Alert::make("新建文件夹");
    name = question->addTextField("名称");
    question->show(search.get());
  });
  phone.driver.wait(0.02);
  phone.driver.type("旅行");
  phone.driver.settle();
  phone.run([&] {
    EXPECT_EQ(name->text(), "旅行");
    EXPECT_EQ(search->searchBar().text(), "照片");
    name.reset(), search.reset(), home.reset();
  });
}

TEST(TextBlock, NoNameHidesHowItEnds) {
  const auto picture = [](const QString& name) {
    TextBlock block;
    block.setRuns({{name, systemFont(17), Qt::black}});
    QImage picture(300, 30, QImage::Format_RGB32);
    picture.fill(Qt::white);
    QPainter painter(&picture);
    block.paint(painter, picture.rect());
    return picture;
  };
  EXPECT_EQ(picture("cat.jpg\n.exe"), picture("cat.jpg .exe"));
  EXPECT_EQ(picture("cat \u202Egpj.exe"), picture("cat gpj.exe"));
  for (const char* const name :
       {"cat \u202Bjpg\u200F.exe", "cat \u2067jpg\u061C.exe", "\u200Fcat jpg\u200F.exe"}) {
    EXPECT_EQ(picture(name), picture("cat jpg.exe")) << name;
  }
}

TEST(TextBlock, EmojisAreColoured) {
  QImage image(40, 40, QImage::Format_ARGB32_Premultiplied);
  image.fill(Qt::white);
  QPainter painter(&image);
  TextBlock block;
  block.setRuns({{"😀", systemFont(30), Qt::black}});
  block.paint(painter, image.rect());
  EXPECT_GT(image.pixelColor(20, 20).saturation(), 100);
}

TEST(BalancedText, HasLinesOfAboutOneLengthAndCutsNoWord) {
  Phone phone;
  phone.run([] {
    const QStringList words{"当前", "使用", "移动", "网络", "继续", "上传", "消耗", "流量", "确定"};
    const QString text = "当前使用的是移动网络，继续上传会消耗流量，确定要继续上传吗？";
    const QRectF room(0, 0, 238, 100);
    TextBlock block;
    block.setLines(0);
    block.setRuns({{text, systemFont(13), Qt::black}});
    const QSizeF plain = block.size(room.width());
    block.setBalanced(true);
    const QSizeF balanced = block.size(room.width());
    EXPECT_EQ(balanced.height(), plain.height()) << "no more lines than before";

    std::vector<int> starts;
    const double top = (room.height() - balanced.height()) / 2;
    const double line = lineHeight(systemFont(13));
    for (double y = top + line / 2; y < top + balanced.height(); y += line) {
      starts.push_back(block.indexAt({1, y}, room));
    }
    ASSERT_EQ(starts.size(), 2u);
    EXPECT_NEAR(starts[1], text.size() / 2.0, 3);
    for (const QString& word : words) {
      for (qsizetype at = text.indexOf(word); at >= 0; at = text.indexOf(word, at + 1)) {
        EXPECT_NE(starts[1], at + 1) << word.toStdString();
      }
    }
  });
}

TEST(BalancedText, FitsIntoItsOwnSize) {
  Phone phone;
  phone.run([] {
    TextBlock block;
    block.setLines(0);
    block.setBalanced(true);
    block.setRuns({{"没有接收文件夹“Ordner A”，请选择其中的文件", boldFont(16), Qt::black}});
    const QSizeF size = block.size(260);
    EXPECT_EQ(block.size(size.width()).height(), size.height());

    block.setRuns({{"好", boldFont(16), Qt::black}});
    EXPECT_GE(block.size(260).width(), 16);
  });
}

}  // namespace
}  // namespace ui
