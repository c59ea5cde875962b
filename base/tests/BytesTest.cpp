#include <gtest/gtest.h>

#include <sys/wait.h>
#include <unistd.h>
#include <csignal>

#include "base/Bytes.h"
#include "base/Database.h"
#include "base/Digest.h"
#include "base/Files.h"
#include "base/Inflate.h"
#include "base/Process.h"
#include "base/Text.h"
#include "base/net/HttpServer.h"
#include "base/testing/TempFolder.h"

namespace base {
namespace {

TEST(ByteReader, StopsAtTheEndForGood) {
  ByteWriter writer;
  writer.write<uint16_t>(0x1234).write<int64_t>(-2).writeCounted<uint8_t>("abc").write<double>(1.5);
  EXPECT_EQ(toHex(writer.bytes()), "1234fffffffffffffffe036162633ff8000000000000");

  ByteReader reader(writer.bytes());
  EXPECT_EQ(reader.read<uint16_t>(), 0x1234);
  EXPECT_EQ(reader.read<int64_t>(), -2);
  EXPECT_EQ(reader.takeCounted<uint8_t>(), "abc");
  EXPECT_EQ(reader.read<double>(), 1.5);
  EXPECT_TRUE(reader.ok() && reader.atEnd());

  ByteReader damaged(std::string_view("\xFF\xFF\xFF\xFFx", 5));
  EXPECT_EQ(damaged.takeCounted<uint32_t>(), "");
  EXPECT_EQ(damaged.read<uint8_t>(), 0);
  EXPECT_FALSE(damaged.ok());
}

TEST(Text, BringsBytesBackAndRefusesWhatIsBroken) {
  for (const auto& [bytes, text] : std::vector<std::pair<std::string, std::string>>{
           {"", ""}, {"f", "Zg=="}, {"fo", "Zm8="}, {"foo", "Zm9v"}, {"\xFF\xFE\xFD", "//79"}}) {
    EXPECT_EQ(toBase64(bytes), text);
    EXPECT_EQ(fromBase64(text), bytes);
  }
  for (const char* wrong : {"Zg=", "Zg", "Z===", "Zg==Zg=a", "Z*=="})
    EXPECT_FALSE(fromBase64(wrong));
  EXPECT_EQ(fromHex("00fFa0"), std::string("\0\xFF\xA0", 3));
  EXPECT_FALSE(fromHex("0"));
  EXPECT_EQ(percentEncode("a b/ü&", "/"), "a%20b/%C3%BC%26");
  EXPECT_EQ(percentDecode("%41%zz"), std::nullopt);
  EXPECT_FALSE(percentDecode("%4"));
  EXPECT_TRUE(isUtf8("grün 中文 😀"));
  for (const char* wrong : {"\xC0\xAF", "\xED\xA0\x80", "\xE4\xB8", "\x80", "\xF5\x80\x80\x80"}) {
    EXPECT_FALSE(isUtf8(wrong));
  }
}

TEST(Digest, ShowsTheStateInsideAFile) {
  // Worked out with sha1sum and md5sum.
  EXPECT_EQ(toHex(sha1("abc")), "a9993e364706816aba3e25717850c26c9cd0d89d");
  EXPECT_EQ(toHex(md5("abc")), "900150983cd24fb0d6963f7d28e17f72");
  Sha1 digest;
  EXPECT_EQ(toHex(digest.chainingValue()), "67452301efcdab8998badcfe10325476c3d2e1f0");
  digest.add(std::string(64, 'a'));
  const std::string inside = digest.chainingValue();
  EXPECT_EQ(digest.finish(), sha1(std::string(64, 'a')));
  EXPECT_NE(inside, sha1(std::string(64, 'a')));
}

TEST(Digest, OfAFileFailsWhenTheFileCannotBeReadToItsEnd) {
  const testing::TempFolder folder;
  const std::string bytes(kDigestPiece + 17, 'z');
  ASSERT_TRUE(replaceFile(folder / "film", bytes));
  const auto digests = digestFile(folder / "film");
  ASSERT_TRUE(digests);
  EXPECT_EQ(digests->md5, md5(bytes));
  EXPECT_EQ(digests->sha1, sha1(bytes));
  EXPECT_FALSE(digestFile(folder.path())) << "a folder opens, but every read fails";
  EXPECT_FALSE(digestFile(folder / "missing"));
}

TEST(Inflate, RefusesBombsAndDamage) {
  const std::string zeros(10'000'000, '\0');
  for (const Packing packing : {Packing::zlib, Packing::gzip, Packing::raw}) {
    const std::string packed = deflate(zeros, packing);
    EXPECT_EQ(inflate(packed, zeros.size(), packing), zeros);
    EXPECT_FALSE(inflate(packed, zeros.size() - 1, packing));
    EXPECT_FALSE(inflate(packed.substr(0, packed.size() / 2), zeros.size(), packing));
  }
  EXPECT_EQ(inflate(deflate(""), 0), "");
  EXPECT_FALSE(inflate("not packed", 1000));
}

TEST(ReplaceFile, ASurvivorOfKillsReadsTheOldOrTheNewContent) {
  const testing::TempFolder folder;
  const auto path = folder / "deep/er/settings";
  ASSERT_TRUE(replaceFile(path, std::string(100'000, 'a'), Durable::process));
  for (int round = 0; round < 20; ++round) {
    const pid_t child = ::fork();
    if (child == 0) {
      for (char letter = 'b';; letter = letter == 'z' ? 'b' : static_cast<char>(letter + 1)) {
        EXPECT_TRUE(replaceFile(path, std::string(100'000, letter), Durable::process));
      }
    }
    ::usleep(static_cast<useconds_t>(1000 + random().below(9000)));
    ::kill(child, SIGKILL);
    ::waitpid(child, nullptr, 0);
    const auto content = readFile(path);
    ASSERT_TRUE(content);
    ASSERT_EQ(*content, std::string(100'000, content->front()));
  }
  EXPECT_FALSE(replaceFile(folder.path(), "a folder stands here"));
}

TEST(Files, AFileAboveTheCapIsNotRead) {
  const testing::TempFolder folder;
  const auto file = File::open(folder / "file", FileMode::write);
  ASSERT_TRUE(file && file->truncate(64));
  EXPECT_EQ(readFile(folder / "file", 64), std::string(64, '\0'));
  ASSERT_TRUE(file->truncate(int64_t{1} << 40));  // more than memory holds
  EXPECT_FALSE(readFile(folder / "file", 64));
  EXPECT_FALSE(readFile("/dev/zero", 64));
}

TEST(Database, TransactionKeepsAllOrNothing) {
  const testing::TempFolder folder;
  Database database(folder / "cache.db");
  database.execute("CREATE TABLE file (id TEXT PRIMARY KEY)");
  const auto add = [&](const char* id) {
    SQLite::Statement& insert = database.statement("INSERT INTO file VALUES (?)");
    insert.bind(1, id);
    insert.exec();
  };
  EXPECT_THROW(database.transaction([&] {
    add("a");
    database.transaction([&] { add("b"); });
    add("a");
  }),
               SQLite::Exception);
  database.transaction([&] { add("c"); });
  EXPECT_EQ(database.handle().execAndGet("SELECT group_concat(id) FROM file").getString(), "c");
  EXPECT_TRUE(database.isCurrent());
  std::filesystem::remove(folder / "cache.db");
  EXPECT_FALSE(database.isCurrent());

  ASSERT_TRUE(replaceFile(folder / "file", ""));
  EXPECT_THROW(Database(folder / "file/folder/cache.db"), SQLite::Exception);
}

TEST(HttpServer, KeepsConnectionsAndReadsChunks) {
  HttpServer server([](const HttpRequest& request, Connection&) {
    return HttpResponse{201,
                        {{"X-Kind", request.header("x-kind")}},
                        request.method + request.path() + request.query("q") + request.body};
  });
  const auto client = Connection::open("127.0.0.1", server.port());
  ASSERT_TRUE(client);
  client->write(
      "POST /a?q=%31&r HTTP/1.1\r\nX-KIND: k\r\nContent-Length: 2\r\n\r\nhi"
      "PUT /b HTTP/1.1\r\nTransfer-Encoding: chunked\r\n\r\n3\r\nabc\r\n0\r\n\r\n");
  EXPECT_EQ(client->readUntil("\r\n\r\n"),
            "HTTP/1.1 201 Status\r\nX-Kind: k\r\nContent-Length: 9\r\n\r\n");
  EXPECT_EQ(client->read(9), "POST/a1hi");
  EXPECT_TRUE(client->readUntil("\r\n\r\n"));
  EXPECT_EQ(client->read(8), "PUT/babc");

  client->write(
      "PUT /c HTTP/1.1\r\nTransfer-Encoding: chunked\r\n\r\n3\r\nabc\r\n10000000000000000\r\n\r\n");
  EXPECT_FALSE(client->readUntil("\r\n\r\n")) << "its second chunk is larger than any number";
}

TEST(LoopbackServer, HundredsMayConnectAtOnce) {
  HeldPort port;
  port.listen();
  std::vector<std::unique_ptr<Connection>> waiting;
  for (int i = 0; i < 300; ++i) {
    // The system tries for minutes to connect one for which there is no place.
    ASSERT_TRUE(waiting.emplace_back(Connection::open("127.0.0.1", port.port())));
  }
}

TEST(LoopbackServer, AProgramThatOpensConnectionsWithoutEndKeepsNobodyOut) {
  std::atomic<int> peers = 0;
  std::atomic<int> mostPeers = 0;
  const auto repeat = [&](Connection& peer) {
    mostPeers = std::max<int>(mostPeers, ++peers);
    for (std::string bytes = peer.readSome(); !bytes.empty(); bytes = peer.readSome()) {
      peer.write(bytes);
    }
    --peers;
  };
  const LoopbackServer echo(repeat, HeldPort(), 20);
  const auto speaks = [](Connection& client) { return client.write("x") && client.read(1) == "x"; };
  const auto phone = Connection::open("127.0.0.1", echo.port());
  std::vector<std::unique_ptr<Connection>> idle;
  for (int i = 0; i < 40; ++i) {
    idle.push_back(Connection::open("127.0.0.1", echo.port()));
    ASSERT_TRUE(speaks(*phone)) << i;
  }
  EXPECT_TRUE(speaks(*idle.back()));
  EXPECT_FALSE(speaks(*idle.front())) << "it has made room";
  EXPECT_LE(mostPeers, 20);
}

}  // namespace
}  // namespace base
