#include "service/content/Content.h"

#include <gmock/gmock.h>
#include <signal.h>

#include <QBuffer>
#include <QImage>
#include <QImageWriter>
#include <fstream>
#include <future>
#include <thread>

#include "base/Digest.h"
#include "base/RandomSource.h"
#include "base/RealWorld.h"
#include "base/RunContext.h"
#include "base/testing/QuietLog.h"
#include "base/testing/ResourceLimit.h"
#include "base/testing/TempFolder.h"
#include "platform/sandbox/Sandbox.h"
#include "sdk/cloud/protocol/library.pb.h"
#include "sdk/cloud/protocol/recycle.pb.h"
#include "service/account/CloudCaller.h"
#include "service/common/testing/SmallDisk.h"
#include "service/content/Content.h"
#include "service/content/testing/LossyDisk.h"
#include "service/content/tests/UploadByHand.h"

namespace service {
namespace {

using namespace std::chrono_literals;
using byhand::post;
using byhand::send;

constexpr int64_t kSize = 1'500'000;  // three blocks
constexpr size_t kBlock = 524'288;

/// Speaks the protocols by hand.
class ContentTest : public ::testing::Test {
 protected:
  ContentRights rights() {
    return {
        .upload = [this](const std::string& key) -> std::optional<Upload> {
          if (key != "key") return std::nullopt;
          return Upload{7, base::sha1(film_), kSize, finished_ > 0};
        },
        .finishUpload = [this](const std::string&, std::string_view) { return ++finished_ > 0; },
        .download = [this](const std::string&,
                           const std::string&) { return std::optional(download_); }};
  }

  std::string announce(Content& content, const std::string& key = "key") const {
    return byhand::announce(content, film_, key);
  }

  void pauseFor(int days) const {
    for (const auto& each : std::filesystem::directory_iterator(folder_ / "arriving")) {
      std::filesystem::last_write_time(each, each.last_write_time() - std::chrono::days(days));
    }
  }

  std::string block(size_t number) const { return film_.substr(number * kBlock, kBlock); }

  static base::HttpResponse get(Content& content, const std::string& range,
                                const std::string& ifRange = {}) {
    base::HttpRequest request{"GET", "/film", {}, {}};
    if (!range.empty()) request.headers.emplace("Range", range);
    if (!ifRange.empty()) request.headers.emplace("If-Range", ifRange);
    return content.answer(request);
  }

  const std::string film_ = base::random().bytes(kSize);
  const base::testing::TempFolder folder_;
  int finished_ = 0;
  Download download_;
};

std::string pngFile(QSize size, Qt::GlobalColor color) {
  QByteArray png;
  QBuffer buffer(&png);
  buffer.open(QIODevice::WriteOnly);
  QImage picture(size, QImage::Format_ARGB32);
  picture.fill(color);
  picture.save(&buffer, "PNG");
  return png.toStdString();
}

void expectIn(const std::string& answer, const std::string& part) {
  EXPECT_NE(answer.find(part), std::string::npos) << answer;
}

TEST_F(ContentTest, TakesBlocksOnlyAsAnnouncedAndGoesOnAfterAKill) {
  {
    Content content(folder_.path(), rights());
    expectIn(announce(content, "stolen"), "\"retcode\": 20056");
    const std::string answer = announce(content);
    expectIn(answer, "{\"id\": 3, \"offset\": 1048576}");
    std::string damaged = block(1);
    damaged[1000] ^= 1;
    expectIn(send(content, answer, 2, 1, damaged), "\"retcode\": 10003");
    expectIn(send(content, answer, 2, 1, block(0)), "\"retcode\": 10003");
    expectIn(send(content, answer, 9, 0, block(0)), "\"retcode\": 190013");
    expectIn(send(content, answer, 2, 1, block(1)), "\"uploadstate\": 3");
    send(content, answer, 3, 2, block(2));
  }
  for (const auto& each : std::filesystem::directory_iterator(folder_ / "arriving")) {
    if (each.path().extension() == ".blocks") continue;
    std::filesystem::resize_file(each, 2 * kBlock);  // as a power cut leaves it
    std::filesystem::resize_file(each, kSize);
  }
  Content content(folder_.path(), rights());
  const std::string answer = announce(content);
  expectIn(answer, "\"uploadeddatalen\": 524288");
  expectIn(send(content, answer, 1, 0, block(0)), "\"uploadstate\": 3");
  EXPECT_EQ(finished_, 0);
  expectIn(send(content, answer, 2, 2, block(2)), "\"uploadstate\": 2");
  EXPECT_EQ(finished_, 1);
  EXPECT_TRUE(content.read(base::sha1(film_)) == film_);
  expectIn(announce(content), "\"uploadstate\": 2");
}

TEST_F(ContentTest, AnUploadThatNobodyGoesOnWithDoesNotFillTheDiskForEver) {
  Content content(folder_.path(), rights());
  send(content, announce(content), 1, 0, block(0));
  pauseFor(20);
  expectIn(announce(content), "\"uploadeddatalen\": 524288");
  pauseFor(20);
  expectIn(announce(content), "\"uploadeddatalen\": 0");

  send(content, announce(content), 1, 0, block(0));
  pauseFor(2);
  const SmallDisk nearlyFull(1 << 30);
  const Content next(folder_.path(), rights());
  EXPECT_TRUE(std::filesystem::is_empty(folder_ / "arriving")) << "others need its room";
}

TEST_F(ContentTest, TellsHowMuchOfTheDiskMustStayFree) {
  Content content(folder_.path(), rights());
  const SmallDisk nearlyFull(1 << 30);
  EXPECT_THAT([&] { content.add("text"); },
              ::testing::ThrowsMessage<std::runtime_error>(::testing::HasSubstr("1 GB")));
}

/// As when the computer has slept for a weekend: its phones go on where they were.
TEST_F(ContentTest, AnUploadThatHasGivenWayToOthersBeginsAnew) {
  Content content(folder_.path(), rights());
  const std::string answer = announce(content);
  send(content, answer, 1, 0, block(0));
  pauseFor(2);
  const SmallDisk nearlyFull(3 << 29);
  const std::string other = announce(content);
  expectIn(send(content, answer, 2, 1, block(1)), "\"retcode\": 1013");
  for (const size_t each : {0, 1, 2}) send(content, other, 1, each, block(each));
  EXPECT_EQ(finished_, 1);
}

TEST_F(ContentTest, GivesTheRangesThatExist) {
  Content content(folder_.path(), rights());
  download_ = {.sha = content.add("0123456789"), .size = 10};
  const struct {
    const char* range;
    int status;
    int64_t from;
    int64_t length;
  } cases[] = {
      {"", 200, 0, 10},
      {"bytes=0-", 206, 0, 10},
      {"bytes=4-6", 206, 4, 3},
      {"bytes=4-99", 206, 4, 6},
      {"bytes=-3", 206, 7, 3},
      {"bytes=10-", 416, 0, 0},
      {"bytes=6-4", 416, 0, 0},
      {"bytes=soon", 416, 0, 0},
      {"bytes=--9223372036854775808", 416, 0, 0},
  };
  for (const auto& [range, status, from, length] : cases) {
    const base::HttpResponse response = get(content, range);
    const base::FilePart part = response.part.value_or(base::FilePart());
    EXPECT_EQ(response.status, status) << range;
    EXPECT_EQ(part.from, from) << range;
    EXPECT_EQ(part.size, length) << range;
  }
  EXPECT_EQ(get(content, "bytes=10-").headers.find("Content-Range")->second, "bytes */10");

  const std::string tag = get(content, "").headers.find("ETag")->second;
  EXPECT_EQ(get(content, "bytes=4-", tag).status, 206);
  download_.sha = content.add("9876543210");
  EXPECT_EQ(get(content, "bytes=4-", tag).status, 200) << "it would be put behind the old one";
}

TEST_F(ContentTest, ADamagedDiskGivesNoFileInsteadOfAWrongOne) {
  Content content(folder_.path(), rights());
  download_ = {.sha = content.add("0123456789"), .size = 10};
  const std::filesystem::path path = content.path(download_.sha);
  std::filesystem::resize_file(path, 7);
  EXPECT_EQ(get(content, "").status, 404);

  // Opens and has a size, but every read of it fails.
  std::filesystem::remove(path);
  std::filesystem::create_directory(path);
  download_.size = base::File::open(path, base::FileMode::read)->size();
  const base::HttpServer server(
      [&](const base::HttpRequest& request, auto&) { return content.answer(request); });
  const auto client = base::Connection::open("127.0.0.1", server.port());
  ASSERT_TRUE(client && client->write("GET /film HTTP/1.1\r\n\r\n"));
  EXPECT_TRUE(client->readUntil("\r\n\r\n"));
  EXPECT_EQ(client->readSome(), "") << "less than was announced";
}

TEST_F(ContentTest, APictureOfTheDatabaseIsReadWithoutACopyOnTheDisk) {
  const std::string picture = pngFile({90, 90}, Qt::red);
  ContentRights small = rights();
  small.smallContent = [&](const std::string&) { return picture; };
  Content content(folder_.path(), small);
  download_ = {.sha = base::sha1(picture), .thumbnailSize = 90};
  EXPECT_EQ(get(content, "").status, 200);
  EXPECT_FALSE(content.facts(download_.sha, "red.png")->media.empty());
  EXPECT_FALSE(std::filesystem::exists(folder_ / "copies"));
}

TEST_F(ContentTest, ThumbnailsFitTheirSquareAndLongOnesCanBeRead) {
  Content content(folder_.path(), rights());
  download_ = {.sha = content.add(pngFile({960, 640}, Qt::red)), .thumbnailSize = 192};
  const QImage small = QImage::fromData(QByteArray::fromStdString(get(content, "").body));
  EXPECT_EQ(small.size(), QSize(192, 128));
  EXPECT_GT(small.pixelColor(5, 5).red(), 240);
  download_.sha = content.add(pngFile({320, 2880}, Qt::red));
  const QImage screenshot = QImage::fromData(QByteArray::fromStdString(get(content, "").body));
  EXPECT_EQ(screenshot.size(), QSize(64, 576)) << "as many pixels";
  download_.sha = content.add(pngFile({90, 90}, Qt::transparent));
  const QImage clear = QImage::fromData(QByteArray::fromStdString(get(content, "").body));
  EXPECT_GT(clear.pixelColor(5, 5).green(), 240) << "a drawing on nothing is seen on white";
}

/// A share link shows the addresses of its pictures to anybody.
TEST_F(ContentTest, AskingForAllSizesOfAThumbnailFillsNoDisk) {
  Content content(folder_.path(), rights());
  download_.sha = content.add(pngFile({300, 300}, Qt::red));
  for (int side = 1; side <= 128; ++side) {
    download_.thumbnailSize = side;
    const QImage picture = QImage::fromData(QByteArray::fromStdString(get(content, "").body));
    ASSERT_GE(picture.width(), side);
  }
  const auto kept = folder_ / "thumbnails" / base::toHex(download_.sha);
  EXPECT_EQ(std::distance(std::filesystem::directory_iterator(kept), {}), 2);
}

TEST_F(ContentTest, WhatHasNoThumbnailIsReadOnceInEachRun) {
  std::optional<Content> content(std::in_place, folder_.path(), rights());
  download_ = {.sha = content->add("no picture"), .thumbnailSize = 90};
  EXPECT_EQ(get(*content, "").status, 404);
  ASSERT_TRUE(base::replaceFile(content->path(download_.sha), pngFile({90, 90}, Qt::red)));
  download_.thumbnailSize = 30;
  EXPECT_EQ(get(*content, "").status, 404);
  content.emplace(folder_.path(), rights());
  EXPECT_EQ(get(*content, "").status, 200) << "a better program may make one";
}

/// SIGKILL and SIGSTOP do what a file does that makes its reader crash or hang.
void signalReaders(int signal) {
  int reached = 0;
  for (const auto& thread : std::filesystem::directory_iterator("/proc/self/task")) {
    std::ifstream children(thread.path() / "children");
    for (pid_t child = 0; children >> child; ++reached) kill(-child, signal);
  }
  EXPECT_GT(reached, 0);
}

TEST_F(ContentTest, OutlivesWhatReadsItsPictures) {
  Content content(folder_.path(), rights());
  for (const Qt::GlobalColor color : {Qt::red, Qt::blue}) {
    download_ = {.sha = content.add(pngFile({90, 30}, color)), .thumbnailSize = 30};
    EXPECT_EQ(get(content, "").status, 200);
    signalReaders(SIGKILL);
  }
}

TEST_F(ContentTest, TheEndDoesNotWaitForAFileThatHangsItsReader) {
  base::RealWorld world;
  base::Process program(world);
  const base::RunContext context(&program, nullptr);
  Content content(folder_.path(), rights());
  const std::string picture = content.add(pngFile({90, 30}, Qt::red));
  EXPECT_TRUE(content.facts(picture, "a.png"));
  signalReaders(SIGSTOP);
  auto facts = std::async(std::launch::async, [&] {
    const base::RunContext context(&program, nullptr);
    return content.facts(picture, "a.png");
  });
  EXPECT_EQ(facts.wait_for(300ms), std::future_status::timeout);
  platform::endSandboxJobs();
  EXPECT_EQ(facts.wait_for(10s), std::future_status::ready);
  EXPECT_FALSE(facts.get()) << "it is to be read at the next start";
}

/// A JPEG whose reader has to pass over all pixels some thousand times.
std::string slowPicture() {
  QByteArray jpeg;
  QBuffer buffer(&jpeg);
  buffer.open(QIODevice::WriteOnly);
  QImageWriter writer(&buffer, "JPEG");
  writer.setProgressiveScanWrite(true);
  QImage picture(4000, 4000, QImage::Format_Grayscale8);
  picture.fill(Qt::white);
  writer.write(picture);
  const std::string file = jpeg.toStdString();
  const size_t end = file.rfind("\xff\xd9");
  const size_t lastPass = file.rfind("\xff\xda");
  std::string slow = file.substr(0, end);
  for (int i = 0; i < 5000; ++i) slow += file.substr(lastPass, end - lastPass);
  return slow + "\xff\xd9";
}

TEST_F(ContentTest, PicturesThatTakeLongHoldUpNobodyElse) {
  base::RealWorld world;
  base::Process program(world);
  const base::RunContext context(&program, nullptr);
  ContentRights rights = this->rights();
  rights.download = [](const std::string& target, const std::string&) {
    return Download{.sha = *base::fromHex(target.substr(1)), .thumbnailSize = 90};
  };
  Content content(folder_.path(), rights);
  const auto statusOf = [&](const std::string& sha) {
    const base::RunContext context(&program, nullptr);
    const base::HttpRequest request{"GET", "/" + base::toHex(sha), {}, {}};
    return content.answer(request).status;
  };
  const Upload photo{.sha = content.add(pngFile({90, 30}, Qt::red)), .name = "a.png"};
  const std::string picture = slowPicture();
  std::vector<std::future<int>> slow;
  for (int i = 0; i < 8; ++i) {
    const std::string sha = content.add(picture + std::to_string(i));
    slow.push_back(std::async(std::launch::async, statusOf, sha));
  }
  EXPECT_EQ(slow.front().wait_for(1s), std::future_status::timeout);
  EXPECT_FALSE(content.store().read(photo, {}, Patience::little)) << "an upload hardly waits";
  EXPECT_EQ(statusOf(photo.sha), 200);
  for (const auto& each : slow) {
    EXPECT_EQ(each.wait_for(0s), std::future_status::timeout) << "they are still read";
  }
  platform::endSandboxJobs();
}

TEST_F(ContentTest, ThoseWhoWaitForSlowPicturesKeepNobodyOutOfTheServer) {
  base::RealWorld world;
  base::Process program(world);
  const base::RunContext context(&program, nullptr);
  const std::string small = "a list or a song";
  ContentRights rights = this->rights();
  rights.download = [&](const std::string& target, const std::string&) {
    const std::string sha = *base::fromHex(target.substr(1));
    const bool isSmall = sha == base::sha1(small);
    return Download{.sha = sha, .size = std::ssize(small), .thumbnailSize = isSmall ? 0 : 90};
  };
  Content content(folder_.path(), rights);
  constexpr size_t kPlaces = 16;
  const base::LoopbackServer server(
      [&](base::Connection& client) {
        const base::RunContext context(&program, nullptr);
        const auto answer = [&](const auto& request, auto&) { return content.answer(request); };
        base::HttpServer::serve(answer, client);
      },
      base::HeldPort(), kPlaces);
  std::vector<std::unique_ptr<base::Connection>> clients;
  const auto ask = [&](const std::string& sha) -> base::Connection& {
    clients.push_back(base::Connection::open("127.0.0.1", server.port()));
    clients.back()->write("GET /" + base::toHex(sha) + " HTTP/1.1\r\n\r\n");
    return *clients.back();
  };
  const std::string picture = slowPicture();
  for (size_t i = 0; i < kPlaces; ++i) ask(content.add(picture + std::to_string(i)));
  base::Connection& other = ask(content.add(small));
  other.setReadTimeout(10'000);
  EXPECT_TRUE(other.readSome().starts_with("HTTP/1.1 200"));
  platform::endSandboxJobs();
}

TEST_F(ContentTest, APictureThatIsErasedWhileItIsReadLeavesNoThumbnail) {
  const std::string picture = pngFile({90, 30}, Qt::red);
  download_ = {.sha = base::sha1(picture), .thumbnailSize = 30};
  Content* content = nullptr;
  int reads = 0;
  ContentRights rights = this->rights();
  rights.smallContent = [&](const std::string& sha) {
    if (++reads == 2) content->store().remove(sha);
    return reads <= 2 ? std::optional(picture) : std::nullopt;
  };
  Content owner(folder_.path(), rights);
  content = &owner;
  EXPECT_EQ(get(owner, "").status, 200);
  EXPECT_TRUE(std::filesystem::is_empty(folder_ / "thumbnails"));
}

TEST_F(ContentTest, AnAnnouncementBesideTheLastBlockLeavesTheContentWhole) {
  // What the announcement saw in that race: a complete journal, and no data beside it.
  Content content(folder_.path(), rights());
  const std::string first = announce(content);
  send(content, first, 1, 0, block(0));
  std::filesystem::path journal;
  for (const auto& entry : std::filesystem::directory_iterator(folder_ / "arriving")) {
    if (entry.path().extension() == ".blocks") journal = entry.path();
  }
  const std::string parallel = announce(content);
  for (const int number : {1, 2}) send(content, first, number + 1, number, block(number));
  ASSERT_TRUE(base::replaceFile(journal, "\1\1\1"));
  ASSERT_TRUE(base::replaceFile(journal.replace_extension(), ""));
  finished_ = 0;

  expectIn(announce(content), "\"uploadeddatalen\": 0");
  send(content, parallel, 1, 1, block(1));
  expectIn(send(content, parallel, 2, 2, block(2)), "\"uploadstate\": 2");
  EXPECT_TRUE(content.read(base::sha1(film_)) == film_);
}

TEST_F(ContentTest, ContentOfAnotherUserOrOfTheWrongSizeHasToBeSent) {
  Content content(folder_.path(), rights());
  const std::string sha1 = content.add(film_);
  const std::string answer = announce(content);
  expectIn(send(content, answer, 1, 0, block(0)), "\"uploadstate\": 3");
  EXPECT_EQ(finished_, 0);

  finished_ = 1;
  std::filesystem::resize_file(ContentStore(folder_.path()).path(sha1), 0);
  const std::string again = announce(content);
  send(content, again, 1, 1, block(1));
  expectIn(send(content, again, 2, 2, block(2)), "\"uploadstate\": 2");
  EXPECT_TRUE(content.read(sha1) == film_);
}

TEST_F(ContentTest, ABlockThatTheDiskRefusedIsAskedForAgain) {
  Content content(folder_.path(), rights());
  const std::string answer = announce(content);
  {
    const base::testing::ResourceLimit fullDisk(RLIMIT_FSIZE, kBlock);
    expectIn(send(content, answer, 2, 1, block(1)), "\"retcode\": 1053");
    EXPECT_THROW(content.add(film_), std::runtime_error);
  }
  send(content, answer, 1, 0, block(0));
  expectIn(send(content, answer, 3, 2, block(2)), "\"uploadstate\": 3");
  {
    LossyDisk disk(1);
    disk.failSyncs(1);
    expectIn(send(content, answer, 2, 1, block(1)), "\"retcode\": 1053");
  }
  EXPECT_EQ(finished_, 0);
  expectIn(send(content, answer, 2, 1, block(1)), "\"uploadstate\": 2");
  EXPECT_TRUE(content.read(base::sha1(film_)) == film_);
}

TEST_F(ContentTest, ThumbnailsShowNoOtherFileAndDecodeNoGiant) {
  const std::string outside = (folder_ / "outside.png").string();
  QImage picture(64, 64, QImage::Format_RGB32);
  picture.fill(Qt::red);
  ASSERT_TRUE(picture.save(outside.c_str()));
  QImage giant(16000, 16000, QImage::Format_Mono);
  giant.fill(0);
  ASSERT_TRUE(giant.save((folder_ / "giant.png").c_str()));
  const std::string svg =
      "<svg xmlns='http://www.w3.org/2000/svg' width='64' height='64' "
      "xmlns:xlink='http://www.w3.org/1999/xlink'>";
  Content content(folder_ / "content", rights());
  const std::string hostile[] = {
      svg + "<image width='64' height='64' xlink:href='" + outside + "'/></svg>",
      svg + "<text y='20'>text</text></svg>",
      "#EXTM3U\n#EXT-X-TARGETDURATION:1\n#EXTINF:1,\n" + outside + "\n#EXT-X-ENDLIST\n",
      *base::readFile(folder_ / "giant.png")};
  for (const std::string& bytes : hostile) {
    download_ = {.sha = content.add(bytes), .thumbnailSize = 32};
    EXPECT_EQ(get(content, "").status, 404) << bytes.substr(0, 150);
  }
}

TEST_F(ContentTest, ASmallFileThatCameWithItsAnnouncementIsReadErasedAndPreviewed) {
  Cloud cloud(folder_.path());
  Content content(folder_ / "content", ContentRights::of(cloud));
  cloud.setStore(content.store());
  CloudCaller caller(cloud, 7);
  const std::string folder = caller.makeFolder(caller.root(), "folder");
  const std::string bytes = "small";
  zelvar::DiskFileUploadMsgReq request;
  request.set_parent_dirkey(folder);
  request.set_file_name("file");
  request.set_sha(base::sha1(bytes));
  request.set_file_size(bytes.size());
  const auto check = [&] { return caller.ask<zelvar::DiskFileUploadMsgRsp>(2301, request); };
  const std::string key = check().check_key();
  {
    const base::testing::QuietLog quiet;
    const base::testing::ResourceLimit fullDisk(RLIMIT_FSIZE, 1);
    expectIn(byhand::announce(content, bytes, key, bytes), "\"retcode\": 1053");
  }
  expectIn(byhand::announce(content, bytes, key, bytes), "\"uploadstate\": 2");
  EXPECT_TRUE(check().file_exist());
  EXPECT_EQ(content.read(base::sha1(bytes)), bytes);
  EXPECT_EQ(base::readFile(content.path(base::sha1(bytes))), bytes);

  zelvar::DiskDirFileBatchDeleteExMsgReq remove;
  remove.add_dirs()->set_dirkey(folder);
  remove.mutable_dirs(0)->set_parent_dirkey(caller.root());
  caller.ask<zelvar::DiskDirFileBatchDeleteExMsgRsp>(2509, remove);
  EXPECT_EQ(content.read(base::sha1(bytes)), bytes) << "it can still be restored";
  zelvar::DiskRecycleDirFileClearMsgReq clear;
  clear.add_dirs()->set_dirkey(folder);
  caller.ask<zelvar::DiskRecycleDirFileClearMsgRsp>(2710, clear);
  EXPECT_FALSE(content.size(base::sha1(bytes)));
  expectIn(byhand::announce(content, bytes, key, bytes), "\"uploadstate\": 2");
  EXPECT_FALSE(content.size(base::sha1(bytes))) << "a late repetition has brought it back";
}

TEST_F(ContentTest, TellsWhoseFileIsAnnouncedByTheHeadOfTheRequest) {
  Cloud cloud(folder_.path());
  const Content content(folder_ / "content", ContentRights::of(cloud));
  CloudCaller caller(cloud, 7);
  zelvar::DiskFileUploadMsgReq file;
  file.set_parent_dirkey(caller.root());
  file.set_file_name("film.mp4");
  file.set_sha(base::sha1(film_));
  file.set_file_size(film_.size());
  caller.ask<zelvar::DiskFileUploadMsgRsp>(2301, file);

  const auto senderOf = [&](const std::string& bytes) {
    return content.senderOf(
        {.target = "/fileup/zelvar?method=createfile&uin=7&filesize=1500000&filesha=" +
                   base::toHex(base::sha1(bytes))});
  };
  EXPECT_EQ(senderOf(film_), 7u);
  EXPECT_FALSE(senderOf("other"));
}

TEST_F(ContentTest, WhatTheDiskHasLostOrDamagedIsNotConfirmedAndComesAgain) {
  const base::testing::QuietLog quiet;
  Cloud cloud(folder_.path());
  Content content(folder_ / "content", ContentRights::of(cloud));
  cloud.setStore(content.store());
  CloudCaller caller(cloud, 7);
  const std::string photo(200'000, 'p');  // larger than the contents of the database
  zelvar::DiskFileUploadMsgReq request;
  request.set_parent_dirkey(caller.root());
  request.set_file_name("photo.jpg");
  request.set_sha(base::sha1(photo));
  request.set_file_size(photo.size());
  const auto check = [&] { return caller.ask<zelvar::DiskFileUploadMsgRsp>(2301, request); };
  const auto bring = [&] {
    expectIn(byhand::announce(content, photo, check().check_key(), photo), "\"uploadstate\": 2");
  };
  zelvar::DiskFileBatchQueryMsgReq question;
  const auto isConfirmed = [&] {
    return caller.ask<zelvar::DiskFileBatchQueryMsgRsp>(2206, question).files_size() == 1;
  };
  zelvar::LibInfoListGetMsgReq list;
  list.set_file_type(24);
  const auto countListed = [&](bool anew) {
    list.set_load_type(anew ? 1 : 0);
    const auto page = caller.ask<zelvar::LibInfoListGetMsgRsp>(26113, list);
    list.set_local_version(page.server_version());
    return page.files_size();
  };
  bring();
  question.add_files()->set_file_id(check().file_id());
  EXPECT_EQ(countListed(true), 1);
  const std::filesystem::path file = content.path(base::sha1(photo));
  const std::pair<const char*, std::function<void()>> harms[] = {
      {"missing", [&] { std::filesystem::remove(file); }},
      {"emptied", [&] { std::filesystem::resize_file(file, 0); }},
      {"damaged", [&] { std::fstream(file) << "other"; }}};
  for (const auto& [what, harm] : harms) {
    SCOPED_TRACE(what);
    EXPECT_TRUE(isConfirmed());
    harm();
    EXPECT_FALSE(isConfirmed());
    EXPECT_EQ(countListed(false), 0);
    EXPECT_EQ(list.local_version(), "") << "phones load the list anew";
    EXPECT_EQ(countListed(true), 0);
    bring();
    EXPECT_TRUE(content.read(base::sha1(photo)) == photo);
    EXPECT_EQ(countListed(false), 1);
  }

  zelvar::DiskFileBatchDownloadMsgReq fetch;
  fetch.add_files()->set_file_id(check().file_id());
  const auto address = caller.ask<zelvar::DiskFileBatchDownloadMsgRsp>(2402, fetch).files(0);
  base::HttpRequest get{"GET", "", {}, {}};
  get.target = address.download_url().substr(address.download_url().find("/content/"));
  get.headers.emplace("Cookie", address.cookie_name() + "=" + address.cookie_value());
  EXPECT_EQ(content.answer(get).status, 200);
  std::filesystem::remove(file);
  EXPECT_EQ(content.answer(get).status, 404);
  EXPECT_EQ(countListed(true), 0) << "phones that have it bring it again";
}

/// Eight clients of one user send the same files at once, block by block.
class SameFilesAtOnce : public ContentTest {
 protected:
  static void sendAll(Cloud& cloud, Content& content, int files) {
    CloudCaller caller(cloud, 7);
    zelvar::DiskFileUploadMsgReq request;
    request.set_parent_dirkey(caller.root());
    for (int i = 0; i < files; ++i) {
      const std::string bytes = std::to_string(i);
      const std::string sha = base::toHex(base::sha1(bytes));
      const std::string size = std::to_string(bytes.size());
      request.set_file_name(bytes);
      request.set_sha(base::sha1(bytes));
      request.set_file_size(bytes.size());
      const auto check = caller.ask<zelvar::DiskFileUploadMsgRsp>(2301, request);
      if (check.file_exist()) continue;
      std::string answer = post(
          content, "method=createfile&uin=7&filesha=" + sha + "&filesize=" + size, "jsoncreate",
          R"({"blocks": [{"offset": 0, "sha": ")" + sha + R"(", "size": )" + size +
              R"(}], "uploadkey": ")" + base::toHex(check.check_key()) + "\"}",
          "");
      if (answer.find("ukeyid") != std::string::npos) answer = send(content, answer, 1, 0, bytes);
      expectIn(answer, "\"uploadstate\": 2");
    }
  }

  static void runRound(int files) {
    const base::testing::TempFolder folder;
    Cloud cloud(folder.path());
    Content content(folder / "content", ContentRights::of(cloud));
    cloud.setStore(content.store());
    {
      std::vector<std::jthread> clients;
      for (int i = 0; i < 8; ++i) clients.emplace_back([&] { sendAll(cloud, content, files); });
    }
    for (int i = 0; i < files; ++i)
      ASSERT_EQ(content.read(base::sha1(std::to_string(i))), std::to_string(i));
  }
};

TEST_F(SameFilesAtOnce, StayWhole) {
  runRound(200);
}

// Takes minutes: run it with --gtest_also_run_disabled_tests.
TEST_F(SameFilesAtOnce, DISABLED_StayWholeOverManyRounds) {
  for (int round = 0; round < 20 && !HasFailure(); ++round) runRound(2000);
}

}  // namespace
}  // namespace service
