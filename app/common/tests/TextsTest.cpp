#include <gtest/gtest.h>

#include "app/common/files/Coding.h"
#include "app/common/text/CloudStorageNum.h"
#include "app/common/text/Links.h"
#include "app/common/text/Strings.h"
#include "base/testing/TempFolder.h"
#include "platform/foundation/files/Files.h"

namespace {

TEST(Strings, CutByWidthAndNeverInsideACharacter) {
  const struct {
    QString text;
    int64_t maximum;
    QString expected;
  } cases[] = {{"abc", 6, "abc"},
               {"三个字", 5, "三个"},
               {"字", 1, "字"},
               {"ab字", 3, "ab"},
               {"ab字", 4, "ab字"},
               {"a😀b", 3, "a"},
               {"😀b", 1, "😀"},
               {"abc", -1, "abc"},
               {"a👩‍👧b", 8, "a"},
               {"a👩‍👧b", 11, "a👩‍👧"}};
  for (const auto& [text, maximum, expected] : cases) {
    EXPECT_EQ(subStringByCharLen(text, maximum), expected) << text.toStdString() << maximum;
  }
  EXPECT_TRUE(subStringByCharLen("abc", 0).isNull());
  EXPECT_EQ(shortenedByCharLen("on Friday", 9), "on Friday");
  EXPECT_EQ(shortenedByCharLen("on Friday", 8), "on Fri…");
  EXPECT_EQ(getCharLength("a字"), 3);
  EXPECT_EQ(trim(" \t　a b \n "), "a b \n");
  EXPECT_EQ(trim("  "), "");
}

TEST(Strings, FindEmoji) {
  for (const char* text : {"a😀", "❤", "1⃣", "©"}) EXPECT_TRUE(isContainsEmoji(text)) << text;
  for (const char* text : {"", "中文 abc 123", "é"}) EXPECT_FALSE(isContainsEmoji(text)) << text;
}

TEST(Coding, WritesHexAndDigestsAsOthersDo) {
  EXPECT_EQ(hexStringToBinary("0A ff"), QByteArray("\x0a\xff"));
  EXPECT_EQ(hexStringToBinary("abc"), QByteArray("\xab"));
  EXPECT_FALSE(hexStringToBinary("x").isNull());
  EXPECT_EQ(co_hexString(QByteArray("\0\xab", 2)), "00ab");
  EXPECT_TRUE(co_hexString("").isNull());
  EXPECT_EQ(MD5(""), "d41d8cd98f00b204e9800998ecf8427e");
  EXPECT_EQ(md5Data("abc").toHex(), "900150983cd24fb0d6963f7d28e17f72");
  EXPECT_EQ(sha1Hash(QString("abc")), "a9993e364706816aba3e25717850c26c9cd0d89d");
  EXPECT_EQ(phpHash("ab"), 97u * 33 + 98);
  EXPECT_EQ(phpHash("é"), uint32_t(-61) * 33 + uint32_t(-87));
}

TEST(Coding, PacksAndUnpacks) {
  const QByteArray bytes = QByteArray("some text ").repeated(1000);
  const QByteArray packed = compressGZip(bytes);
  EXPECT_LT(packed.size(), bytes.size() / 10);
  EXPECT_EQ(decompressGZip(packed), bytes);
  EXPECT_TRUE(decompressGZip(packed.chopped(1)).isNull());
  EXPECT_TRUE(compressGZip("").isNull());

  const QByteArray counted = qCompress(QByteArray("12345"));  // Qt writes the length in front, too
  EXPECT_EQ(decompressGZip(counted), "12345");
  EXPECT_EQ(decompressGZip(QByteArray("\0\0\0\7", 4) + counted.mid(4)), QByteArray("12345\0\0", 7));
  EXPECT_TRUE(decompressGZip(QByteArray("\0\0\0\4", 4) + counted.mid(4)).isNull());
  EXPECT_TRUE(decompressGZip(QByteArray("\x3f\xff\xff\xff") + counted.mid(4)).isNull())
      << "no such stream can hold a gigabyte";

  const base::testing::TempFolder folder;
  const QString path = QString::fromStdString((folder / "a.gz").string());
  EXPECT_TRUE(writeToGZipFile(bytes, path));
  EXPECT_EQ(initWithGZipFile(path), bytes);
  platform::files::replace(path, "plain");
  EXPECT_EQ(initWithGZipFile(path), "plain");
  EXPECT_TRUE(initWithGZipFile(path + "missing").isNull());
}

TEST(Links, KeepNamesAndQueriesThroughEscapes) {
  using Map = QMap<QString, QString>;
  EXPECT_EQ(stingToDictionaryWithInnerGlue("A=1&b=2&c&d=x=y&A=3", "=", "&"),
            (Map{{"A", "3"}, {"b", "2"}}));
  EXPECT_EQ(stingToDictionaryWithInnerGlueUTF8Decode("Name=a+b%20c&k=%zz+1&e=", "=", "&", true),
            (Map{{"name", "a b c"}, {"k", "%zz+1"}, {"e", ""}}));
  EXPECT_EQ(stingToDictionaryWithInnerGlueUTF8Decode("n=a+b", "=", "&", false),
            (Map{{"n", "a+b"}}));
  EXPECT_EQ(urlEncode("a&b=c+d /?#中"), "a&b=c+d%20/?%23%E4%B8%AD");
  EXPECT_EQ(URLWithUTF8String("http://a/b c?d=%20%&中").text(),
            "http://a/b%20c?d=%20%25&%E4%B8%AD");
  EXPECT_EQ(encodingFileHandlePath("file:///a%20b"), "/a b");
  EXPECT_TRUE(htmlStringFromText("a<b\r\n\nc\n")
                  .endsWith("<font size='10px'>a&lt;b<br/>\n<br/>\nc<br/>\n</font></body></html>"));

  const platform::Url asset("assets-library://asset/asset.JPG?id=8F6C-01&ext=JPG");
  EXPECT_EQ(assetIdString(asset), "8F6C-01");
  EXPECT_EQ(assetExtension(asset), "JPG");
  EXPECT_TRUE(assetExtension(platform::Url("file:///a?id=1&ext=JPG")).isNull());
}

TEST(CloudStorageNum, ShowsThreeDigitsAndAUnit) {
  const std::pair<double, const char*> automatic[] = {
      {1023, "1023B"},       {1152, "1.12KB"},       {1024, "1.00KB"},
      {1536, "1.50KB"},      {15'360, "15.0KB"},     {153'600, "150KB"},
      {1'048'575, "1024KB"}, {5 * 0x1p40, "5.00TB"}, {5000 * 0x1p40, "5000TB"}};
  for (const auto& [number, text] : automatic) {
    EXPECT_EQ(CloudStorageNum::kmgStringForNumber(number), text);
  }
  EXPECT_EQ(CloudStorageNum(1536, 0).kmgStringForNumber(1, true), "1.5KB");
  EXPECT_EQ(CloudStorageNum(1280, 0).kmgStringForNumber(1, true), "1.2KB") << "halves go to even";
  EXPECT_EQ(CloudStorageNum(500, 0).kmgStringForNumber(2, true), "500.00B");
  EXPECT_EQ(CloudStorageNum(1'610'612'736, 0).kmgStringForNumber(0, false), "2G");
  EXPECT_EQ(CloudStorageNum(2048, 30).kmgStringForNumber(0, false), "2048G");
  EXPECT_EQ(CloudStorageNum(3, 10).calMultiple({2, 10}), 1.5);
  EXPECT_EQ(CloudStorageNum(3, 10).calMultiple({}), 0);
}

}  // namespace
