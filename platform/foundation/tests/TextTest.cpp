#include "platform/foundation/text/Text.h"

#include <gtest/gtest.h>

#include "platform/foundation/text/FileSize.h"
#include "platform/foundation/text/Url.h"

namespace platform {
namespace {

TEST(Text, ReadsOnlyTrueUtf8) {
  EXPECT_EQ(textFromUtf8("a\u4e2d\U0001F600"), QString::fromUtf8("a\u4e2d\U0001F600"));
  EXPECT_FALSE(textFromUtf8("").isNull());
  for (const QByteArray& bad : {QByteArray(), QByteArray("\xff"), QByteArray("a\xe4\xb8"),
                                QByteArray("\xed\xa0\x80"), QByteArray("\xc0\xaf")}) {
    EXPECT_TRUE(textFromUtf8(bad).isNull()) << bad.toHex().toStdString();
  }
}

TEST(Text, SizesAreShort) {
  const std::pair<int64_t, const char*> kSizes[] = {
      {0, "0B"}, {1023, "1023B"}, {1536, "1.5KB"}, {10 << 20, "10MB"}, {2048LL << 30, "2TB"}};
  for (const auto& [bytes, text] : kSizes) EXPECT_EQ(fileSizeText(bytes), text);
}

TEST(Text, CutsBetweenCharacters) {
  const QString text = QString::fromUtf8("a\U0001F600b");
  EXPECT_EQ(cut(text, 2), "a");
  EXPECT_EQ(cut(text, 3), text.left(3));
  EXPECT_EQ(cut(text, 9), text);
  EXPECT_EQ(cut(text, 0), "");
  const QString joined = QString::fromUtf8("e\u0301x1\uFE0F\u20E3");
  EXPECT_EQ(composedCharacters(joined).size(), 3);
}

TEST(Text, TakesTheNumberThatATextBeginsWith) {
  const std::pair<const char*, int64_t> cases[] = {{"12 files", 12},
                                                   {"  -7", -7},
                                                   {"+3.9", 3},
                                                   {"x1", 0},
                                                   {"", 0},
                                                   {"99999999999999999999", INT64_MAX},
                                                   {"9223372036854775807", INT64_MAX},
                                                   {"-9223372036854775808", INT64_MIN},
                                                   {"-9223372036854775809", INT64_MIN}};
  for (const auto& [text, number] : cases) EXPECT_EQ(integerValue(text), number) << text;
  EXPECT_EQ(doubleValue(" -1.5e2x"), -150);
  EXPECT_EQ(doubleValue("none"), 0);
  EXPECT_TRUE(matches("photo.jpg", "\\.jp"));
  EXPECT_FALSE(matches("photo.jpg", "(")) << "a broken pattern";
}

TEST(Text, PathPartsFollowThePhonesRules) {
  EXPECT_EQ(lastPathComponent("/a/b/"), "b");
  EXPECT_EQ(lastPathComponent("/"), "/");
  EXPECT_EQ(pathExtension("/a.b/c"), "");
  EXPECT_EQ(pathExtension("a.tar.gz"), "gz");
  EXPECT_EQ(pathExtension(".hidden"), "");
  EXPECT_EQ(withoutPathExtension("/x/a.tar.gz"), "/x/a.tar");
}

TEST(Url, KeepsTheTextAndCutsItsParts) {
  const Url url("MarvaneApp_1://Ann:p%40ss@Host-:81/a%20b/c.TXT;x=1?q=%20&b#f");
  EXPECT_EQ(url.scheme(), "MarvaneApp_1");
  EXPECT_EQ(url.user(), "Ann");
  EXPECT_EQ(url.password(), "p@ss");
  EXPECT_EQ(url.host(), "Host-");
  EXPECT_EQ(url.port(), 81);
  EXPECT_EQ(url.path(), "/a b/c.TXT");
  EXPECT_EQ(url.parameters(), "x=1");
  EXPECT_EQ(url.query(), "q=%20&b");
  EXPECT_EQ(url.fragment(), "f");

  const Url plain("tel:10086;ext");
  EXPECT_EQ(plain.scheme(), "tel");
  EXPECT_EQ(plain.rest(), "10086;ext");
  EXPECT_TRUE(plain.host().isNull());
  EXPECT_TRUE(plain.query().isNull());
  EXPECT_EQ(Url("zelvar://search?").query(), "");
  EXPECT_EQ(Url("zelvar://search").host(), "search");
  EXPECT_EQ(Url("http://[::1]:8080/").port(), 8080);
  EXPECT_EQ(Url("/relative/path").path(), "/relative/path");

  EXPECT_FALSE(Url("http://a b").isValid());
  EXPECT_FALSE(Url("").isValid());
}

TEST(Url, LeadsToFilesAndBack) {
  const QString path = QString::fromUtf8("/a b/100%/\u4e2d#?;.jpg");
  const Url url = Url::fromFile(path);
  EXPECT_TRUE(url.isFile());
  EXPECT_EQ(url.path(), path);
  EXPECT_TRUE(percentDecoded("%zz").isNull());
  EXPECT_TRUE(percentDecoded("%ff").isNull());
}

}  // namespace
}  // namespace platform
