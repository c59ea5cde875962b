#include <gtest/gtest.h>

#include <QRegularExpression>
#include <QTextCursor>
#include <random>

#include "app/features/notes/editor/CleanHtml.h"
#include "app/features/notes/richtext/RichText.h"
#include "app/features/notes/tests/HostileNotes.h"
#include "base/testing/Seeds.h"

namespace {

TEST(CleanHtml, TakesOutWhatRunsNavigatesOrNamesAFile) {
  for (const auto& [html, cleaned] : kHostileNotes) {
    EXPECT_EQ(cleanHtml(html).toStdString(), cleaned) << html;
  }
}

TEST(CleanHtml, KeepsOrdinaryNotesByteForByte) {
  for (const char* html : {
           "",
           "  牛奶 &amp; bread&nbsp;😀 1 > 0 \"q\"\n",
           "<div><b>a</b><br /><br><font color='#f00' size=3>b</font></div>",
           "<ul><li><input type=\"checkbox\" checked=\"checked\">a</li></ul><ol start=2></ol>",
           "<a href=\"https://example.org/?a=1&amp;b=2\">a</a><img src=\"http://h/p/0\" alt=\"\"/>",
           "<span style=\"color: rgb(1, 2, 3); background-color: #eee;\">a</span>",
           "<i style=\"color: #fff; background-image: linear-gradient(#024, #046)\">a</i>",
           "<article><header>a</header><section>b</section><section>c</section></article>",
           "<video controls=\"\"><source src=\"http://h/v.mp4\" type=\"video/mp4\"></video>",
           "<p style=\"display: flex; gap: 9px\">Anna<time>3 May</time></p>",
           "<label style=\"display: block\">a</label><ruby>笔<rt>bi</rt></ruby>",
           "<ol reversed><li value=\"3\">a</li></ol><meter value=\"0.5\"></meter>",
           "<table><tbody><tr><td colspan=2>a</td></tr></tbody></table>",
           "<img src=\"/pictures/1.jpg\"><img src=\"data:image/svg+xml,%3Csvg/%3E\">",
       }) {
    EXPECT_EQ(cleanHtml(html, {"/pictures/1.jpg"}).toStdString(), html);
  }
}

TEST(CleanHtml, SurvivesDeepAndTangledInput) {
  EXPECT_TRUE(cleanHtml(QString("<span>").repeated(100'000) + "end").contains("end"));

  const QStringList names = QString(
                                "a b table tr td caption colgroup col tbody select option svg math "
                                "template form p li button html body head frameset title textarea "
                                "script nobr object desc mi isindex image plaintext rt ruby x")
                                .split(' ');
  const QStringList others{"t", " ", "<![CDATA[a]]>", "<!--", "-->", "</>", "<", "&", QChar(0)};
  std::mt19937 random(1);
  for (int round = 0; round < base::testing::seeds(3000); ++round) {
    QString html;
    for (int piece = 0; piece < 14; ++piece) {
      const QString& name = names[random() % names.size()];
      const QString choices[] = {'<' + name + '>', '<' + name + " onclick=hit()>",
                                 "</" + name + '>', others[random() % others.size()]};
      html += choices[random() % std::size(choices)];
    }
    static const QRegularExpression handler("<[a-z][^<>]*onclick");
    ASSERT_FALSE(cleanHtml(html).contains(handler)) << html.toStdString();
  }
}

/// Real pages have links around blocks, close their formats in any order, and make up elements.
TEST(CleanHtml, ReadsTangledFormatsAsBrowsersDo) {
  const std::pair<const char*, const char*> cases[] = {
      {"<p><a href=\"http://h\"><div>a</div></a></p>",
       "<p><a href=\"http://h\"></a></p><div><a href=\"http://h\">a</a></div><p></p>"},
      {"<b><p>a</b>b</p>c", "<b></b><p><b>a</b>b</p>c"},
      {"<p style=\"display: flex\">Anna<relative-time onclick=hit()>3 May</relative-time></p>",
       "<p style=\"display: flex\">Anna<span>3 May</span></p>"},
      {"<x-title>a</x-title><svg>b</svg>", "<span>a</span>b"},
  };
  for (const auto& [html, cleaned] : cases) EXPECT_EQ(cleanHtml(html).toStdString(), cleaned);
}

/// Browsers open what a paragraph has left open again in each one that follows.
TEST(CleanHtml, DoesNotRepeatFormatsThatAreNeverClosed) {
  QString html = "<p>";
  for (int size = 0; size < 1000; ++size) html += QString("<font size=%1>").arg(size);
  html += "</p>" + QString("<p>a</p>").repeated(1000);
  EXPECT_LT(cleanHtml(html).size(), 2 * html.size());
}

TEST(RichText, BecomesParagraphsOfEscapedRuns) {
  QFont font("Serif");
  font.setPixelSize(14);
  QTextCharFormat run;
  run.setFont(richtext::fontWithTraits(font, {.bold = true, .italic = true}));
  run.setFontUnderline(true);
  run.setForeground(QColor::fromRgbF(0.5, 0, 1));
  QTextBlockFormat indented;
  indented.setLeftMargin(10);
  indented.setTextIndent(10);
  indented.setAlignment(Qt::AlignHCenter);

  QTextDocument text;
  EXPECT_EQ(richtext::htmlString(text), "");
  QTextCursor cursor(&text);
  cursor.insertText("a<b\n", run);
  cursor.setBlockFormat(indented);
  cursor.insertText("\n");
  EXPECT_EQ(richtext::htmlString(text).toStdString(),
            R"(<p align="left" style=" "><u><i><b><font face="Serif"  style=" font-size:14px; )"
            R"(color:rgb(127,0,255); " >a&lt;b</font></b></i></u></p>)"
            R"(<p align="center" style="text-indent:10px; margin-left:10px;  "></p>)");
}

}  // namespace
