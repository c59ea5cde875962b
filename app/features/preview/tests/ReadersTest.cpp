#include <iconv.h>

#include <QStringEncoder>

#include "app/features/preview/tests/PreviewTest.h"
#include "app/features/preview/text/ZVTextObj.h"
#include "platform/foundation/files/Files.h"
#include "platform/foundation/files/Folders.h"
#include "platform/ui/pages/Alert.h"
#include "platform/ui/pages/Keys.h"

namespace {

namespace files = platform::files;

std::string inEncoding(const char* encoding, const QString& text) {
  std::string utf8 = text.toStdString();
  std::string result(utf8.size() * 2, 0);
  char* in = utf8.data();
  char* out = result.data();
  size_t inLeft = utf8.size();
  size_t outLeft = result.size();
  const iconv_t converter = iconv_open(encoding, "UTF-8");
  iconv(converter, &in, &inLeft, &out, &outLeft);
  iconv_close(converter);
  return result.substr(0, result.size() - outLeft);
}

/// No two lines are alike; each has characters of one, two and four bytes.
QString numberedLines(int count, const QString& lineEnd = "\n") {
  QString text;
  for (int line = 1; line <= count; ++line) {
    text += QString("第%1行 山高月小，水落石出𠮷。The quick brown fox jumps over the lazy dog.")
                .arg(line);
    text += lineEnd;
  }
  return text;
}

class TextReader : public PreviewTest {
 protected:
  void openLocal(const char* name, const std::string& content) {
    world.addFile(name, content);
    download(name);
    open(name);
  }
  void turn(int pages) {
    for (int turned = 0; turned < std::abs(pages); ++turned) {
      pages > 0 ? driver.drag({180, 560}, {180, 120}) : driver.drag({180, 120}, {180, 560});
      driver.settle();
    }
  }
  QString page() { return driver.texts().filter("山高月小").join('|'); }

  QString bookPath() { return platform::documentsFolder() + "/book.txt"; }
  void writeBook(const std::string& content) {
    phone.run([&] { files::replace(bookPath(), QByteArray::fromStdString(content)); });
  }
  /// All pages of the book, one after the other.
  QString readBook() {
    std::shared_ptr<ZVTextObj> book;
    phone.run([&] {
      book =
          std::make_shared<ZVTextObj>(bookPath(), ZVTextViewerConfig{.textRect = {0, 0, 355, 545}});
      book->load([] {});
    });
    EXPECT_TRUE(driver.waitUntil([&] { return book->isLoaded(); }));
    return phone.get([&] {
      QString text;
      for (int page = 0; page < book->pageCount(); ++page) text += book->stringOfPage(page);
      book = nullptr;
      return text;
    });
  }
};

TEST_F(TextReader, TurnsPagesAndReopensAtTheLastOneRead) {
  openLocal("book.TXT", inEncoding("GB18030", numberedLines(200, "\r\n")));
  const QString first = page();
  EXPECT_TRUE(first.startsWith("第1行 山高月小")) << first.toStdString();
  phone.screenshot("text-first");
  turn(-1);
  EXPECT_EQ(page(), first);
  turn(1);
  EXPECT_TRUE(numberedLines(200).startsWith(first + page()));
  turn(2);
  const QString fourth = page();
  close();

  phone.restart();
  open("book.TXT");
  EXPECT_EQ(page(), fourth);
  turn(-3);
  EXPECT_EQ(page(), first);
}

TEST_F(TextReader, HomeAndEndTurnToTheFirstPageAndTheLast) {
  QString text;
  for (int line = 1; line <= 100; ++line) text += QString("山高月小 %1\n").arg(line);
  openLocal("book.txt", text.toStdString());
  const QString first = page();
  const auto press = [&](ui::ScrollKey key) {
    EXPECT_TRUE(phone.get([&] { return ui::scroll(key); }));
    driver.settle();
  };
  press(ui::ScrollKey::end);
  const QString last = page();
  EXPECT_TRUE(last != first && text.endsWith(last)) << last.toStdString();
  turn(-1);
  EXPECT_TRUE(text.endsWith(page() + last));
  press(ui::ScrollKey::home);
  EXPECT_EQ(page(), first);
}

TEST_F(TextReader, LosesNothingAtTheBordersOfChapters) {
  const QString lines = numberedLines(15'000);
  const QString oneLine = 'x' + QString(360'000, u'山');  // the border falls into a character
  const auto inUtf16 = [](const QString& text, QStringConverter::Encoding encoding) {
    QStringEncoder encoder(encoding, QStringConverter::Flag::WriteBom);
    return QByteArray(encoder(text)).toStdString();
  };
  const QString before = numberedLines(50);
  const QString damaged = before + QChar::ReplacementCharacter + lines;
  const QString traditional =
      QString("第一章 話說天下大勢，分久必合，合久必分。\n").repeated(25'500);
  const QString japanese =
      QString("吾輩は猫である。名前はまだ無い。どこで生れたかとんと見当がつかぬ。\n")
          .repeated(8'000);
  const std::pair<std::string, QString> books[] = {
      {before.toStdString() + '\xFF' + lines.toStdString(), damaged},
      {inEncoding("GB18030", before) + '\xFF' + inEncoding("GB18030", lines), damaged},
      {inEncoding("GB18030", QString(lines).replace("\n", "\r\n")), lines},
      {inEncoding("BIG5", traditional), traditional},
      {"\uF8FFMac", "\uF8FFMac"},  // Big5 has these bytes, too
      {inEncoding("SHIFT_JIS", japanese), japanese},
      {inEncoding("GB18030", traditional), traditional},
      {oneLine.toStdString(), oneLine},
      {std::string(ZVTextChapter::kMostBytes, '\xFF') + "rest", "rest"},
      {"\xEF\xBB\xBF被截断\xE7\x9A", "被截断"},
      {inUtf16(lines, QStringConverter::Utf16LE), lines},
      {inUtf16("𠮷\r\n" + oneLine, QStringConverter::Utf16BE), "𠮷\n" + oneLine},
  };
  for (const auto& [content, text] : books) {
    writeBook(content);  // under one name: each version has borders of its own
    EXPECT_TRUE(readBook() == text) << text.left(10).toStdString();
    EXPECT_TRUE(readBook() == text) << "from the cache";
  }
}

TEST_F(TextReader, IgnoresADamagedCache) {
  const QString text = numberedLines(100);
  writeBook(text.toStdString());
  readBook();
  phone.run([&] {
    const QString folder = platform::temporaryFolder() + "TextViewer/";
    const QString cache = folder + files::list(folder).value(0);
    files::replace(cache, files::read(cache).value().chopped(5));
  });
  EXPECT_TRUE(readBook() == text);
}

TEST_F(TextReader, SaysSoWhenThereIsNoText) {
  openLocal("photo.py", contentOf(MEDIA_FILES "/orientation1.jpg"));
  EXPECT_TRUE(driver.sees("无法预览此文件"));
  openLocal("empty.txt", "");
  EXPECT_TRUE(driver.sees("空文本") && driver.sees("没有内容"));
  phone.screenshot("text-empty");
}

class PDFPages : public PreviewTest {
 protected:
  void add(const char* name, const std::string& content) {
    world.addFile(name, content);
    download(name);
  }
  void turn() {
    driver.wait(2);  // until the last page number has faded
    driver.drag({340, 330}, {30, 330});
  }
  /// Odd pages have a red square in the middle, even ones a blue one.
  QColor square() { return colorAt({187, 333}); }
};

TEST_F(PDFPages, TurnZoomAndReopenWhereTheyWere) {
  add("long.pdf", contentOf(PREVIEW_FILES "/long.pdf"));
  open("long.pdf");
  EXPECT_EQ(square(), Qt::red);
  for (int page = 2; page <= 8; ++page) {
    turn();
    driver.waitFor(QString("%1/500").arg(page));
    driver.wait(0.6);
    EXPECT_EQ(square(), page % 2 ? Qt::red : Qt::blue) << page;
  }
  phone.screenshot("pdf-page");
  const QPointF beside(60, 333);
  EXPECT_EQ(colorAt(beside), Qt::white);
  driver.tap({187, 333}, 2);
  driver.wait(2);
  EXPECT_EQ(colorAt(beside), Qt::blue);
  phone.screenshot("pdf-zoomed");
  close();

  open("long.pdf");
  EXPECT_TRUE(driver.sees("已完成定位"));
  driver.wait(3);
  EXPECT_EQ(square(), Qt::blue);
  turn();
  EXPECT_TRUE(driver.waitForText("9/500"));

  EXPECT_TRUE(phone.get([] { return ui::scroll(ui::ScrollKey::end); }));
  EXPECT_TRUE(driver.waitForText("500/500"));
  EXPECT_TRUE(phone.get([] { return ui::scroll(ui::ScrollKey::home); }));
  EXPECT_TRUE(driver.waitForText("1/500"));
}

TEST_F(PDFPages, AskForThePasswordUntilItIsRightOrTheUserLeaves) {
  add("locked.pdf", contentOf(PREVIEW_FILES "/locked.pdf"));
  open("locked.pdf");
  for (const char* password : {"wrong", "密码"}) {
    driver.waitFor("该PDF文档已被加密");
    driver.settle();
    EXPECT_EQ(driver.sees("密码错误，请重新输入"), QString(password) != "wrong");
    driver.commit(password);
    phone.screenshot("pdf-password");
    driver.tap("确定");
    driver.wait(2);
  }
  EXPECT_EQ(square(), Qt::red);

  open("locked.pdf");
  phone.run([&] {  // as a link does
    ui::Alert::open().back()->close(false);
    container->navigationController()->push(std::make_shared<ui::ViewController>(), true);
  });
  driver.wait(1);
  EXPECT_FALSE(driver.sees("该PDF文档已被加密"));
  phone.run([&] { container->navigationController()->pop(true); });
  driver.waitFor("该PDF文档已被加密");
  driver.settle();
  driver.tap("取消");
  driver.wait(2);
  EXPECT_FALSE(isOpen());
}

TEST_F(PDFPages, SayWhichOfThemCannotBeDrawn) {
  add("gap.pdf",
      "%PDF-1.4\n1 0 obj\n<</Type/Catalog/Pages 2 0 R>>\nendobj\n"
      "2 0 obj\n<</Type/Pages/Count 3/Kids[3 0 R 9 0 R 3 0 R]>>\nendobj\n"
      "3 0 obj\n<</Type/Page/Parent 2 0 R/MediaBox[0 0 375 667]/Contents 4 0 R>>\nendobj\n"
      "4 0 obj\n<</Length 27>>stream\n1 0 0 rg 0 0 375 667 re f  \nendstream\nendobj\n"
      "trailer<</Root 1 0 R>>\n%%EOF\n");
  open("gap.pdf");
  EXPECT_EQ(square(), Qt::red);
  EXPECT_FALSE(driver.sees("无法预览此页"));
  turn();
  EXPECT_TRUE(driver.waitForText("无法预览此页"));
  phone.screenshot("pdf-gap");
  turn();
  driver.waitFor("3/3");
  driver.wait(0.6);
  EXPECT_EQ(square(), Qt::red);
}

TEST_F(PDFPages, SaySoWhenTheFileIsDamaged) {
  const std::pair<const char*, std::string> damaged[] = {
      {"cut.pdf", contentOf(PREVIEW_FILES "/long.pdf").substr(0, 40'000)},
      {"empty.pdf", ""},
      {"picture.pdf", contentOf(MEDIA_FILES "/upright.png")},
  };
  for (const auto& [name, content] : damaged) {
    add(name, content);
    open(name);
    EXPECT_TRUE(driver.sees("无法预览此文件")) << name;
  }
}

}  // namespace
