#include <gtest/gtest.h>

#include "app/services/tasks/notes/NoteText.h"

namespace {

TEST(NoteText, TitleIsTheFirstLineThatHasText) {
  const struct {
    QString html, title, summary;
  } cases[] = {
      {"<div></div><div>Dinner with Anna</div><div>Friday</div>", "Dinner with Anna", "Friday"},
      {"one&nbsp; two<br>three", "one\u00a0 two", "three"},
      {"word", "word", "word"},
      {"<table><tr><td>Train</td><td>Gate</td></tr></table>", "Train", "Gate"},
      {"<pre>for (;;) {\nrun</pre>", "for (;;) { run", "for (;;) { run"},
      {"<pre>one</pre>two", "one", "two"},
      {"<blockquote>one</blockquote>two", "one", "two"},
      {"<img src=\"a\">", "图片笔记", "图片笔记"},
      {"<input type=\"checkbox\">", "", ""},
      {"&nbsp;<br /><p>字</p>", "字", "字"},
      {QString(40, QChar(0x5b57)) + "</p>", QString(14, QChar(0x5b57)) + u'…',
       QString(26, QChar(0x5b57))},
      {"t<p>" + QString(60, QChar(0x5b57)), "t", QString(60, QChar(0x5b57))},
      {"t<p>" + QString(150, 'x'), "t", QString(100, 'x')},
  };
  for (const auto& [html, title, summary] : cases) {
    const NoteText text = getTitle(html);
    EXPECT_EQ(text.title, title) << html.toStdString();
    EXPECT_EQ(text.summary, summary) << html.toStdString();
  }
  EXPECT_EQ(flattenHTML("a &amp; <b>b</b>"), "a & b");
  EXPECT_EQ(flattenHTML("a &amp; <b>b</b>", 3), "a &");
  EXPECT_EQ(flattenHTML("&lt;b&gt; &#20013;&#x4E2d; &eacute;&apos;&rho; &unknown; 1 < 2"),
            "<b> 中中 é'ρ &unknown; 1 < 2");
}

}  // namespace
