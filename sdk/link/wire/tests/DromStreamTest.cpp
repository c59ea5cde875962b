#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "base/FieldList.h"
#include "base/Text.h"
#include "sdk/link/wire/Gask.h"
#include "sdk/tagged/UniPacket.h"

using namespace qelkel;

namespace {

template <class T>
std::string written(const T& value, int tag) {
  DromOutputStream stream;
  stream.write(value, tag);
  return base::toHex(stream.bytes());
}

template <class T>
T readBack(std::string_view hex, int tag) {
  const std::string bytes = base::fromHex(hex).value();
  T value{};
  DromInputStream(bytes).read(value, tag, true);
  return value;
}

std::string failure(const std::function<void()>& step) {
  try {
    step();
  } catch (const std::runtime_error& error) {
    return error.what();
  }
  return "none";
}

struct Inner {
  int32_t number = 0;
  static constexpr auto fields() { return base::fieldList(optional(1, &Inner::number)); }
};

/// What a newer peer makes of Inner.
struct NewerInner {
  int32_t number = 0;
  std::map<std::string, std::vector<Inner>> more;
  std::string text;
  Bytes bytes;
  static constexpr auto fields() {
    return base::fieldList(optional(1, &NewerInner::number), optional(2, &NewerInner::more),
                           optional(3, &NewerInner::text), optional(4, &NewerInner::bytes));
  }
};

template <class T>
struct Outer {
  T inner;
  int8_t after = 0;
  static constexpr auto fields() {
    return base::fieldList(required(0, &Outer::inner), optional(20, &Outer::after));
  }
};

}  // namespace

TEST(DromStream, WritesEachIntegerInItsShortestFormAndReadsItBack) {
  const struct {
    int64_t value;
    int tag;
    const char* hex;
  } cases[] = {
      {0, 3, "3c"},
      {-1, 0, "00ff"},
      {128, 1, "110080"},
      {-128, 1, "1080"},
      {70'000, 0, "0200011170"},
      {-2'147'483'648, 0, "0280000000"},
      {2'147'483'648, 0, "030000000080000000"},
      {1, 14, "e001"},
      {1, 20, "f01401"},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(written(c.value, c.tag), c.hex) << c.value;
    EXPECT_EQ(readBack<int64_t>(c.hex, c.tag), c.value);
  }
}

TEST(DromStream, KeepsTheSignAndMagnitudeOfEveryWidth) {
  EXPECT_EQ(readBack<uint8_t>(written(uint8_t{200}, 0), 0), 200);
  EXPECT_EQ(readBack<uint16_t>(written(uint16_t{40'000}, 0), 0), 40'000);
  EXPECT_EQ(readBack<uint32_t>(written(uint32_t{0x90000000}, 0), 0), 0x90000000);
  EXPECT_EQ(readBack<int32_t>("00ff", 0), -1);
  EXPECT_EQ(readBack<double>("05bff8000000000000", 0), -1.5);
  EXPECT_EQ(written(-1.5, 0), "05bff8000000000000");
}

TEST(DromStream, WritesTextAndBytesDifferently) {
  EXPECT_EQ(written(std::string("ab"), 1), "16026162");
  EXPECT_EQ(written(Bytes("ab"), 1), "1d0000026162");
  EXPECT_EQ(written(Bytes(), 8), "8d000c");
  EXPECT_EQ(written(std::string(255, 'x'), 0).substr(0, 6), "06ff78");
  EXPECT_EQ(written(std::string(256, 'x'), 0).substr(0, 12), "070000010078");
  // Some peers send bytes as a list of numbers.
  EXPECT_EQ(readBack<Bytes>("190002006100ff", 1), "a\xff");
}

TEST(DromStream, ReadsAStructThatANewerPeerHasExtended) {
  Outer<NewerInner> newer{{5, {{"a", {{1}, {2}}}}, "text", "bytes"}, 9};
  std::string bytes;
  ASSERT_EQ(PackGask(newer, bytes), Gask::Ok);

  Outer<Inner> known;
  ASSERT_EQ(UnpackGask(bytes, known), Gask::Ok);
  EXPECT_EQ(known.inner.number, 5);
  EXPECT_EQ(known.after, 9);
}

TEST(DromStream, NamesEveryFaultInTheFormatsOwnWords) {
  EXPECT_EQ(failure([] { readBack<int8_t>("110080", 1); }),
            "read 'Char' type mismatch, tag: 1, get type: 1.");
  EXPECT_EQ(failure([] { readBack<std::string>("00ff", 0); }),
            "read 'string' type mismatch, tag: 0, get type: 0.");
  EXPECT_EQ(failure([] { readBack<int8_t>("110080", 0); }), "require field not exist, tag: 0.");
  EXPECT_EQ(failure([] { readBack<std::string>("", 2); }), "require field not exist, tag: 2");
  EXPECT_EQ(failure([] { readBack<std::string>("06ff78", 0); }),
            "buffer overflow when peekBuf, over 3.");
  EXPECT_EQ(failure([] { readBack<std::string>("077fffffff", 0); }),
            "invalid string size, tag: 0, size: 2147483647");
  EXPECT_EQ(failure([] { readBack<std::vector<int>>("0900ff", 0); }),
            "invalid size, tag: 0, type: 9, size: -1");
  EXPECT_EQ(failure([] { readBack<std::map<int, int>>("0800ff", 0); }),
            "invalid map, tag: 0, size: -1");
  EXPECT_EQ(failure([] { readBack<Bytes>("0d01", 0); }), "type mismatch, tag: 0, type: 13, 1");
}

TEST(DromStream, TurnsFaultsIntoCodes) {
  Outer<Inner> value;
  const auto code = [&](std::string_view hex) {
    return UnpackGask(base::fromHex(hex).value(), value);
  };
  EXPECT_EQ(code("00ff"), Gask::Mismatch);
  EXPECT_EQ(code("f01401"), Gask::Missing);
  EXPECT_EQ(code("0a1001"), Gask::Other);  // the struct does not end

  std::string bytes = "as before";
  EXPECT_EQ(PackGask(Outer<Inner>{{300}, 1}, bytes, 7), Gask::NoRoom);
  EXPECT_EQ(bytes, "as before");
  EXPECT_EQ(PackGask(Outer<Inner>{{300}, 1}, bytes, 8), Gask::Ok);
  EXPECT_EQ(base::toHex(bytes), "0a11012c0bf01401");
}

TEST(DromStream, EndlesslyNestedFieldsAreADamagedMessageNotAnEmptyStack) {
  Inner value;
  // Unknown fields that lie a million deep, in front of the field that is wanted.
  for (const char head : {'\x0a', '\x09', '\x08'}) {
    EXPECT_EQ(UnpackGask(std::string(1'000'000, head), value), Gask::Ok);
    EXPECT_EQ(value.number, 0);
  }
}

TEST(UniAttribute, KeepsValuesByNameAndType) {
  qelgask::UniAttribute attributes;
  attributes.put("n", int32_t{300});
  attributes.put("t", std::string("b"));
  const std::string hex =
      "08000206016e1800010605696e7433321d00000301012c0601741800010606737472696e671d000003060162"
      "";
  EXPECT_EQ(base::toHex(attributes.encode()), hex);

  qelgask::UniAttribute received;
  received.decode(base::fromHex(hex).value());
  int32_t number = 0;
  std::string text;
  received.get("n", number);
  received.get("t", text);
  EXPECT_EQ(number, 300);
  EXPECT_EQ(text, "b");
  EXPECT_EQ(failure([&] { received.get("x", text); }), "UniAttribute not found key:x,type:string");
  EXPECT_EQ(failure([&] { received.get("n", text); }),
            "UniAttribute type match fail,key:n,type:string,may be:int32");
}

TEST(UniPacket, TravelsBehindItsOwnLength) {
  const std::string hex =
      "0000004810022c3c400956037372766602666e7d00002c08000206016e1800010605696e7433321d00000301012c"
      "0601741800010606737472696e671d0000030601628c980ca80c";
  qelgask::UniPacket packet;
  packet.head.iRequestId = 9;
  packet.head.sServantName = "srv";
  packet.head.sFuncName = "fn";
  packet.attributes.put("n", int32_t{300});
  packet.attributes.put("t", std::string("b"));
  EXPECT_EQ(base::toHex(packet.encode()), hex);

  qelgask::UniPacket received;
  received.decode(base::fromHex(hex).value());
  EXPECT_EQ(received.head.sFuncName, "fn");
  std::string text;
  received.attributes.get("t", text);
  EXPECT_EQ(text, "b");
  EXPECT_EQ(failure([&] { received.decode(packet.encode() + "x"); }), "GaskSerializableException");
}
