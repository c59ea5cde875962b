#include "service/home/HomeCloud.h"

#include <gtest/gtest.h>
#include <netinet/in.h>
#include <sys/file.h>
#include <zip.h>

#include <barrier>
#include <future>

#include "base/Files.h"
#include "base/Log.h"
#include "base/Text.h"
#include "base/Wait.h"
#include "base/net/SocketFolder.h"
#include "base/net/StreamTransport.h"
#include "base/testing/ResourceLimit.h"
#include "base/testing/TempFolder.h"
#include "platform/foundation/Deployment.h"
#include "platform/net/HttpClient.h"
#include "samples/Documents.h"
#include "samples/Photo.h"
#include "samples/Video.h"
#include "sdk/cloud/protocol/archive.pb.h"
#include "sdk/cloud/protocol/library.pb.h"
#include "sdk/cloud/protocol/note.pb.h"
#include "sdk/cloud/protocol/recycle.pb.h"
#include "sdk/login/wire/LoginFrame.h"
#include "sdk/login/wire/PasswordBlock.h"
#include "sdk/runtime/XpSocket.h"
#include "sdk/transfer/upload/xpMultiCurlWrapper.h"
#include "service/account/AlbumCaller.h"
#include "service/home/Archive.h"
#include "service/home/SampleContent.h"
#include "service/home/SampleSharing.h"

namespace service {
namespace {

using namespace std::chrono_literals;

/// As phones do.
std::unique_ptr<base::Connection> connectTo(const HomeCloud& home) {
  base::SocketFolder::use(home.deployment().text("home.sockets"));
  return base::Connection::open("127.0.0.1", home.port());
}

/// As any program of this machine can.
std::unique_ptr<base::Connection> connectToPort(const HomeCloud& home) {
  base::SocketFolder::use({});
  return base::Connection::open("127.0.0.1", home.port());
}

/// Head and body of the answer to one request.
std::string ask(const HomeCloud& home, const std::string& request, const std::string& body = {}) {
  const auto line = connectTo(home);
  line->write(request + "Connection: close\r\nContent-Length: " + std::to_string(body.size()) +
              "\r\n\r\n" + body);
  std::string answer;
  for (std::string more = line->readSome(); !more.empty(); more = line->readSome()) answer += more;
  return answer;
}

TEST(HomeCloud, ASecondStartKeepsKeysPortAndUsers) {
  const base::testing::TempFolder folder;
  base::Deployment first;
  std::string code;
  {
    HomeCloud home(folder.path());
    addSampleContent(home, Samples::none);
    first = *base::Deployment::load(HomeCloud::deploymentPath(folder.path()));
  }
  HomeCloud home(folder.path());
  const base::Deployment& second = home.deployment();
  for (const char* const name :
       {"access.key", "access.ports", "home.user", "login.ecdhKey", "login.notice.key"}) {
    EXPECT_FALSE(first.text(name).empty()) << name;
    EXPECT_EQ(first.text(name), second.text(name)) << name;
  }
  EXPECT_TRUE(home.cloud().hasUser(static_cast<uint64_t>(second.number("home.user"))));

  // Somebody else has the port: the cloud moves and says so.
  HomeCloud other(folder / "other");
  base::Deployment taken = other.deployment();
  taken.setNumber("upload.port", home.port());
  EXPECT_TRUE(taken.save(HomeCloud::deploymentPath(folder / "third")));
  HomeCloud third(folder / "third");
  EXPECT_NE(third.port(), home.port());
  EXPECT_EQ(third.deployment().number("access.ports"), third.port());
}

TEST(HomeCloud, TwoThatStartTogetherDoNotMeetAtThePortThatBothRemember) {
  const base::testing::TempFolder folder;
  const auto last = std::to_string(HomeCloud(folder / "first").port());
  HomeCloud(folder / "second").remember("upload.port", last);
  std::barrier together(2);
  const auto start = [&](const char* name) {
    return std::async(std::launch::async, [&, name] {
      together.arrive_and_wait();
      return std::make_unique<HomeCloud>(folder / name);
    });
  };
  auto first = start("first");
  auto second = start("second");
  EXPECT_NE(first.get()->port(), second.get()->port());
}

TEST(HomeCloud, TheDrawnPasswordLogsInOverTcpAndOverHttp) {
  const base::testing::TempFolder folder;
  HomeCloud home(folder.path());
  addSampleContent(home, Samples::none);
  const std::string password = base::readFile(samplePasswordPath(home)).value();
  addSampleContent(home, Samples::none);
  EXPECT_EQ(base::readFile(samplePasswordPath(home)), password);

  const QByteArray key(16, 'k');
  const PasswordBlock block{.passwordMd5 = AuthexMd5HashBuffer(bytesOf(password)), .A1_Key = key};
  LoginRequestBody step{.wSubCmd = 9};
  step.tlvs.addBytes(0x106, block.seal(PasswordBlock::keyFor(block.passwordMd5, 700'100)));
  const RequestFrame frame{.head = {.wCommand = kLoginCommand, .dwUin = 700'100},
                           .randomKey = key,
                           .body = Fields::write(step)};
  const std::string bytes = frame.seal({}).toStdString();
  const auto replyCode = [&](const std::string& rest) {
    LoginReplyBody reply;
    const auto body = ReplyFrame::openRest(bytesOf(rest), {key}, 10'240);
    return body && Fields::read(*body, reply) ? reply.cReplyCode : -1;
  };

  const auto line = connectTo(home);
  const auto overTcp = [&] {
    line->write(bytes);
    const auto size = ReplyFrame::restLength(bytesOf(line->read(16).value()));
    return replyCode(line->read(static_cast<size_t>(size.value())).value());
  };
  EXPECT_EQ(overTcp(), 0);
  const std::string posted = ask(home, "POST /cgi-bin/authex_proxy_login HTTP/1.1\r\n", bytes);
  EXPECT_EQ(replyCode(posted.substr(posted.find("\r\n\r\n") + 4 + 16)), 0);
}

/// Each way in which a phone sends something to an address: whether it got through.
bool getsThrough(const std::string& way, uint16_t port) {
  const std::string url = "http://127.0.0.1:" + std::to_string(port) + "/portal.txt";
  xpMultiCurlWrapper uploads;
  const base::Signal ended;
  const auto reached = std::make_shared<std::atomic<bool>>(false);
  const auto end = [=](bool hasReached) {
    *reached = hasReached;
    ended.raise();
  };
  if (way == "request") {
    platform::HttpClient().fetch(
        {.url = QString::fromStdString(url)},
        [=](const auto& response, const platform::Error& error) {
          EXPECT_EQ(error.code, error ? platform::httpRefused : 0);
          end(response.status == 200);
        },
        platform::Queue::global());
  } else if (way == "upload") {
    uploads.MultiFormPostEx(
        {.url = url,
         .dropped = std::make_shared<std::atomic<bool>>(false),
         .progress = [](int64_t, int64_t) {},
         .completion = [=](int32_t code, const auto&,
                           const auto& response) { end(code == 0 && response == "zelva"); }});
  } else if (way == "report of an upload") {
    return uploads.postReport(url, "{}") == 200;
  } else if (way == "plain connection") {
    return base::Connection::open("127.0.0.1", port) != nullptr;
  } else if (way == "stream") {
    const auto stream = base::StreamTransport::current()->open(
        "127.0.0.1", port, {.connected = [=] { end(true); }, .ended = [=](int) { end(false); }});
    EXPECT_TRUE(ended.wait(base::Millis(20'000)));
  } else {
    const int64_t descriptor = xpsocket_create6(XPTransport::tcp, false, kPhoneIPv4);
    end(xpsocket_connect(descriptor, "127.0.0.1", port) == 0);
    xpsocket_close(descriptor);
  }
  EXPECT_TRUE(ended.wait(base::Millis(20'000))) << way;
  return *reached;
}

TEST(HomeCloud, WhoeverTakesItsPortHearsNothingFromPhones) {
  const base::testing::TempFolder folder;
  std::optional<HomeCloud> home(std::in_place, folder.path());
  const uint16_t port = home->port();
  platform::setDeployment(home->deployment());
  const auto ways = {"request", "upload",        "report of an upload",
                     "stream",  "packet socket", "plain connection"};
  for (const auto* const way : ways) EXPECT_TRUE(getsThrough(way, port)) << way;

  home.reset();
  std::atomic<int> visitors = 0;
  std::optional<base::LoopbackServer> other(
      std::in_place,
      [&](base::Connection& visitor) {
        ++visitors;
        visitor.readSome();
        visitor.write("HTTP/1.1 200 OK\r\nContent-Length: 5\r\n\r\nzelva");
      },
      base::HeldPort(port));
  for (const auto* const way : ways) EXPECT_FALSE(getsThrough(way, port)) << way;
  EXPECT_EQ(visitors, 0);

  other.reset();
  home.emplace(folder.path());
  for (const auto* const way : ways) EXPECT_TRUE(getsThrough(way, port)) << way;
  platform::setDeployment({});
}

TEST(HomeCloud, PhonesComeThroughTheUsersOwnFolderWhereItsDiskKnowsNoSockets) {
  const base::testing::TempFolder folder;
  const std::filesystem::path runtime = folder / "runtime";
  std::filesystem::create_directory(runtime);
  std::filesystem::permissions(runtime, std::filesystem::perms::owner_all);
  qputenv("XDG_RUNTIME_DIR", runtime.c_str());
  ASSERT_TRUE(base::replaceFile(folder / "cloud/sockets", ""));  // none can be made in it
  const HomeCloud home(folder / "cloud");
  platform::setDeployment(home.deployment());
  EXPECT_TRUE(getsThrough("request", home.port()));
  platform::setDeployment({});
}

TEST(HomeCloud, DeletesNothingBehindTheLinksOfACopiedFolder) {
  const base::testing::TempFolder folder;
  const std::filesystem::path photo = folder / "photos/old.jpg";
  ASSERT_TRUE(base::replaceFile(photo, "photo"));
  std::filesystem::last_write_time(photo, std::filesystem::file_time_type::clock::now() - 9000h);
  std::filesystem::create_directories(folder / "cloud/content");
  for (const char* const link : {"cloud/sockets", "cloud/content/arriving"}) {
    std::filesystem::create_directory_symlink(folder / "photos", folder / link);
  }
  const HomeCloud home(folder / "cloud");
  EXPECT_TRUE(ask(home, "GET /portal.txt HTTP/1.1\r\n").ends_with("zelva"));
  EXPECT_EQ(base::readFile(photo), "photo");
}

TEST(HomeCloud, ItsPortGivesPagesForBrowsersAndNothingElse) {
  const base::testing::TempFolder folder;
  const HomeCloud home(folder.path());
  const std::string end = "\r\n\r\n";
  std::string headers;
  for (int i = 0; i < 101; ++i) headers += "\r\na:";
  const std::pair<std::string, const char*> cases[] = {
      {"GET /d HTTP/1.1" + end, "200"},
      {"HEAD /d HTTP/1.1" + end, "200"},
      {"GET /share/none HTTP/1.1" + end, "404"},
      {"GET /share-links/ HTTP/1.1" + end, "404"},
      {"GET /password/reset-account HTTP/1.1" + end, "404"},
      {"POST /control/authorise?user=700100 HTTP/1.1" + end, "404"},
      {"GET /d HTTP/1.1" + headers + end, ""},
      {"GET /d HTTP/1.1\r\nContent-Length: 1" + end, ""},
      {"GET /" + std::string(200'000, 'd') + " HTTP/1.1" + end, ""},
      {"PRI * HTTP/2.0" + end + "SM" + end, "404"},   // HTTP/2
      {std::string("qel\0\0\0\0\x10", 8) + end, ""},  // the long connection
      {"\x02\x00\x20" + end, ""},                     // a login
  };
  for (const auto& [request, status] : cases) {
    const auto stranger = connectToPort(home);
    stranger->setReadTimeout(20'000);
    stranger->write(request);
    const std::string answer = stranger->readUntil(end).value_or("");
    EXPECT_EQ(answer.empty() ? "" : answer.substr(9, 3), status) << request.substr(0, 80);
  }
}

/// It could send text messages, for one.
TEST(HomeCloud, APictureInANoteReachesOnlyWhatIsForBrowsers) {
  const base::testing::TempFolder folder;
  const HomeCloud home(folder.path());
  const std::string sms =
      "GET /connect/smsauthorize?redirect_uri=gx0001://oauth&m=700100 HTTP/1.1\r\nSec-Fetch-Dest: ";
  EXPECT_TRUE(ask(home, sms + "document\r\n").starts_with("HTTP/1.1 200"));
  EXPECT_TRUE(ask(home, sms + "image\r\n").starts_with("HTTP/1.1 404"));
  EXPECT_TRUE(ask(home, sms + "video\r\n").starts_with("HTTP/1.1 404"));
}

std::string makeZip(const std::filesystem::path& place,
                    const std::map<std::string, std::string>& files) {
  const zipFile zip = zipOpen64(place.c_str(), APPEND_STATUS_CREATE);
  for (const auto& [name, text] : files) {
    zipOpenNewFileInZip64(zip, name.c_str(), nullptr, nullptr, 0, nullptr, 0, nullptr, Z_DEFLATED,
                          6, 0);
    zipWriteInFileInZip(zip, text.data(), static_cast<unsigned>(text.size()));
    zipCloseFileInZip(zip);
  }
  zipClose(zip, nullptr);
  return base::readFile(place).value_or("");
}

TEST(HomeCloud, UnpacksArchivesIntoItsStore) {
  const base::testing::TempFolder folder;
  HomeCloud home(folder.path());
  Content& content = home.content();
  const Unpacked good =
      unpackArchive(content, content.add(makeZip(folder / "a.zip", {{"day/a.txt", "hello"}})));
  EXPECT_EQ(good.code, 0);
  ASSERT_EQ(good.files.size(), 2u);
  EXPECT_EQ(good.files[0].path, "day/");
  EXPECT_EQ(good.files[1].path, "day/a.txt");
  EXPECT_EQ(content.read(good.files[1].sha), "hello");
  EXPECT_EQ(unpackArchive(content, content.add("no archive")).code, 10407);
  EXPECT_EQ(unpackArchive(content, content.add(makeZip(folder / "b.zip", {{"../a", "out"}}))).code,
            10407);
  std::string damaged = makeZip(folder / "c.zip", {{"cryptic.txt", "hello"}});
  damaged[damaged.find("PK\x01\x02") - 4] ^= 1;
  EXPECT_EQ(unpackArchive(content, content.add(damaged)).code, 10407) << "it needs no password";
}

/// Lists show the newest first, and files of one time by name.
TEST(HomeCloud, TheFilesOfAnArchiveHaveOneTime) {
  const base::testing::TempFolder folder;
  HomeCloud home(folder.path());
  CloudCaller caller(home.cloud(), 1);
  std::map<std::string, std::string> files;
  for (int i = 0; i < 500; ++i) files.emplace(std::to_string(i), "text");
  const std::string archive = makeZip(folder / "a.zip", files);
  home.content().add(archive);
  zelvar::DiskFileDecompressMsgReq request;
  request.set_file_id(caller.addFile(caller.root(), "a.zip", archive));
  request.set_dst_dirkey(caller.makeFolder(caller.root(), "unpacked"));
  caller.ask<zelvar::DiskFileDecompressMsgRsp>(2626, request);
  zelvar::DiskFileDecompressQueryMsgReq question;
  question.set_file_id(request.file_id());
  const auto isDone = [&] {
    return caller.ask<zelvar::DiskFileDecompressQueryMsgRsp>(2224, question).state() == 2;
  };
  ASSERT_TRUE(base::wait(isDone, base::Millis(30'000)));

  zelvar::DiskDirFileInfoListMsgReq listing;
  listing.set_dirkey(request.dst_dirkey());
  listing.set_load_type(1);
  std::set<int64_t> times;
  const auto unpacked = caller.ask<zelvar::DiskDirFileInfoListMsgRsp>(2222, listing);
  for (const auto& file : unpacked.files()) times.insert(file.modify_time());
  EXPECT_EQ(unpacked.files_size(), 500);
  EXPECT_EQ(times.size(), 1u);
}

/// With one file, "day/plan.txt".
constexpr const char* kRar =
    "UmFyIRoHAM+QcwAADQAAAAAAAABsUXQAgCwABQAAAAUAAAADhqYQNgAAIVoUMAwApIEAAGRheS9wbGFuLnR4dGhlbGxv"
    "xD17AEAHAA==";

TEST(HomeCloud, UnpacksWhatOtherProgramsPack) {
  const base::testing::TempFolder folder;
  HomeCloud home(folder.path());
  const std::pair<const char*, const char*> archives[] = {
      {"day/plan.txt", kRar},
      {"day/计划.txt",  // 7z
       "N3q8ryccAAP9VJwIDwAAAAAAAABsAAAAAAAAANqcnxAANBlJ7o5oIf///"
       "7ngAAABBAYAAQkPAAcLAQABIwMBAQVdAACA"
       "AAwFAAgKAYamEDYAAAUBERcAZABhAHkALwChixJSLgB0AHgAdAAAABQKAQCiYO+9iZbdARIKAQCiYO+"
       "9iZbdARMKAQCi"
       "YO+9iZbdARUGAQAggKSBAAA="},
  };
  for (const auto& [path, bytes] : archives) {
    const Unpacked result =
        unpackArchive(home.content(), home.content().add(*base::fromBase64(bytes)));
    ASSERT_EQ(result.files.size(), 2u) << path;
    EXPECT_EQ(result.files[1].path, path);
    EXPECT_EQ(home.content().read(result.files[1].sha), "hello");
  }
  const std::string secondFileLocked = *base::fromBase64(
      "UEsDBAoAAAAAAPtAnF0gMDo2BgAAAAYAAAAFABwAYS50eHRVVAkAA9oYMmveGDJrdXgLAAEEAAAAAAQAAAAAaGVsbG8K"
      "UEsDBAoACQAAAA9BnF0gMDo2EgAAAAYAAAAFABwAYi50eHRVVAkAA/0YMmv9GDJrdXgLAAEEAAAAAAQAAAAAZlimlVS/"
      "NlTk2oEzut/ByTA3UEsHCCAwOjYSAAAABgAAAFBLAQIeAwoAAAAAAPtAnF0gMDo2BgAAAAYAAAAFABgAAAAAAAEAAACk"
      "gQAAAABhLnR4dFVUBQAD2hgya3V4CwABBAAAAAAEAAAAAFBLAQIeAwoACQAAAA9BnF0gMDo2EgAAAAYAAAAFABgAAAAA"
      "AAEAAACkgUUAAABiLnR4dFVUBQAD/Rgya3V4CwABBAAAAAAEAAAAAFBLBQYAAAAAAgACAJYAAACmAAAAAAA=");
  EXPECT_EQ(unpackArchive(home.content(), home.content().add(secondFileLocked)).code, 10408);
}

/// Whoever brings a content, and whatever they say of it.
TEST(HomeCloud, FilesShowWhatTheirContentsTell) {
  const base::testing::TempFolder folder;
  HomeCloud home(folder.path());
  CloudCaller caller(home.cloud(), 1);
  const auto add = [&](const std::string& name, const std::string& content,
                       const zelvar::FileExtInfo& said = {}) {
    home.content().add(content);
    zelvar::DiskFileBatchQueryMsgReq request;
    request.add_files()->set_file_id(caller.addFile(caller.root(), name, content, said));
    return caller.ask<zelvar::DiskFileBatchQueryMsgRsp>(2206, request).files(0);
  };
  const QDateTime taken({2021, 5, 6}, {7, 8, 9}, Qt::OffsetFromUTC, 8 * 3600);
  const samples::Photo photo{7, {64, 48}, taken, samples::Place{30.25, 120.125}};
  const zelvar::FileItem lake = add("lake.jpg", photo.jpeg());
  EXPECT_EQ(lake.ext_info().taken_time(), taken.toMSecsSinceEpoch());
  EXPECT_EQ(lake.ext_info().latitude(), 30.25);
  EXPECT_EQ(lake.ext_info().width(), 64u);

  zelvar::FileDetailPictureMsgReq details;
  details.add_files()->set_file_id(lake.file_id());
  const zelvar::PictureDetailItem shot =
      caller.ask<zelvar::FileDetailPictureMsgRsp>(245810, details).details(0);
  const std::vector<std::string> texts{shot.take_device(),   shot.fnumber(),
                                       shot.exposure_time(), shot.focus_length(),
                                       shot.picture_iso(),   shot.dimension()};
  EXPECT_EQ(texts,
            (std::vector<std::string>{"Zelvar One", "f/1.8", "1/120s", "4.2mm", "100", "64*48"}));

  const zelvar::FileItem song = add("a.wav", samples::song(1, 2, {"阿岚", "四季"}));
  EXPECT_EQ(song.ext_info().music_info().singer_name(), "阿岚");
  EXPECT_EQ(song.ext_info().music_info().album_name(), "四季");
  EXPECT_EQ(song.ext_info().duration(), 2000);

  zelvar::FileExtInfo said;
  said.set_taken_time(5);
  said.set_duration(0);
  const zelvar::FileItem film = add("a.mp4", samples::video(1), said);
  EXPECT_EQ(film.ext_info().taken_time(), 5);
  EXPECT_EQ(film.ext_info().duration(), 1000);
}

TEST(HomeCloud, TellsWhatItHasStoredOfAnArchiveWhenTheDiskRefusesTheRest) {
  const base::testing::TempFolder folder;
  HomeCloud home(folder.path());
  Content& content = home.content();
  std::map<std::string, std::string> files;
  for (int i = 0; i < 20; ++i) files.emplace(std::to_string(i), "text " + std::to_string(i));
  const std::string archive = content.add(makeZip(folder / "a.zip", files));
  // Where the folder of one of them would be.
  ASSERT_TRUE(base::replaceFile(content.path(base::sha1("text 7")).parent_path(), ""));
  const Unpacked result = unpackArchive(content, archive);
  EXPECT_EQ(result.code, 1053);
  std::set<std::string> told;
  for (const UnpackedFile& file : result.files) told.insert(file.sha);
  for (const auto& [name, text] : files) {
    EXPECT_EQ(told.contains(base::sha1(text)), content.size(base::sha1(text)).has_value()) << name;
  }
}

TEST(HomeCloud, PicturesComeWithThumbnails) {
  const base::testing::TempFolder folder;
  HomeCloud home(folder.path());
  addSampleContent(home, Samples::all);
  addSampleContent(home, Samples::all);
  addSampleSharing(home.cloud(), 700100, 700200);
  const auto albums = AlbumCaller(home.cloud(), 700200).albums();
  ASSERT_EQ(albums.dirs_size(), 1);
  EXPECT_EQ(albums.dirs(0).user_count(), 2u);
  for (const auto& member : albums.dirs(0).users()) EXPECT_EQ(member.upload_file_count(), 6u);
  CloudCaller caller(home.cloud(), 700100);
  zelvar::LibInfoListGetMsgReq request;
  request.set_file_type(24);
  request.set_load_type(1);
  const auto pictures = caller.ask<zelvar::LibInfoListGetMsgRsp>(26113, request);
  EXPECT_EQ(pictures.files_size(), 301);
  for (const auto& file : pictures.files()) {
    if (file.file_type() != 2) continue;
    const std::string url = file.ext_info().thumb_url() + "&size=128*128";
    const std::string answer =
        ask(home, "GET " + url.substr(url.find('/', 8)) + " HTTP/1.1\r\nHost: x\r\n");
    EXPECT_TRUE(answer.starts_with("HTTP/1.1 200"));
    EXPECT_NE(answer.find("\r\n\r\n\xff\xd8"), std::string::npos) << "no JPEG";
    break;
  }
}

TEST(HomeCloud, TakesAndServesThePicturesOfNotes) {
  const base::testing::TempFolder folder;
  HomeCloud home(folder.path());
  CloudCaller caller(home.cloud(), 1);
  zelvar::NotePreUploadMsgReq request;
  request.add_pics()->set_pic_md5(base::md5("pixels"));
  const auto announce = [&] {
    return caller.ask<zelvar::NotePreUploadMsgRsp>(14007, request).pics(0);
  };
  const auto post = [&](const std::string& id, const std::string& bytes) {
    return ask(home, "POST /pic_uploader.fcg?pid=" + id + " HTTP/1.1\r\nHost: x\r\n", bytes)
        .substr(9, 3);
  };
  const zelvar::PicMsg picture = announce();
  const std::string get = "GET " + picture.pic_url().substr(picture.pic_url().find('/', 8)) +
                          " HTTP/1.1\r\nHost: x\r\n";

  EXPECT_EQ(post("guessed", "pixels"), "403");
  EXPECT_EQ(post(picture.pic_id(), "others"), "403");
  EXPECT_EQ(announce().fast_flag(), 0);
  EXPECT_EQ(post(picture.pic_id(), "pixels"), "200");
  EXPECT_EQ(announce().fast_flag(), 1);
  EXPECT_TRUE(ask(home, get).ends_with("\r\n\r\npixels"));
}

TEST(HomeCloud, WhoeverCrowdsItsPortTakesNothingFromPhones) {
  const base::testing::TempFolder folder;
  const HomeCloud home(folder.path());
  std::vector<std::unique_ptr<base::Connection>> strangers;
  for (int i = 0; i < 400; ++i) strangers.push_back(connectToPort(home));
  const auto descriptors = std::filesystem::directory_iterator("/proc/self/fd");
  EXPECT_LT(std::distance(begin(descriptors), end(descriptors)), 400 + 200);
  EXPECT_TRUE(ask(home, "GET /portal.txt HTTP/1.1\r\n").ends_with("zelva"));
}

/// What the preview's page gets of a file; `part` is one of its addresses.
std::string previewOf(HomeCloud& home, CloudCaller& caller, const std::string& fileId,
                      const std::string& part) {
  zelvar::DiskFileDocDownloadAbsMsgReq request;
  request.set_file_id(fileId);
  const auto file = caller.ask<zelvar::DiskFileDocDownloadAbsMsgRsp>(2414, request);
  return ask(home, "GET /vlt_doc_previewer/" + part + " HTTP/1.1\r\nX-Preview-Key: " +
                       base::toHex(file.key()) + "\r\nX-Preview-Cookie: " + file.cookie() + "\r\n");
}

TEST(HomeCloud, APreviewCallsNoFileDamagedBecauseTheDiskIsFull) {
  const base::testing::TempFolder folder;
  HomeCloud home(folder.path());
  CloudCaller caller(home.cloud(), 1);
  zelvar::DiskFileUploadMsgReq upload;
  upload.set_parent_dirkey(caller.root());
  upload.set_file_name("plan.txt");
  upload.set_sha(base::sha1("hello"));
  upload.set_file_size(5);
  const auto ticket = caller.ask<zelvar::DiskFileUploadMsgRsp>(2301, upload);
  ASSERT_TRUE(home.cloud().finishUpload(ticket.check_key(), "hello"));
  const auto preview = [&] { return previewOf(home, caller, ticket.file_id(), "pages?type=txt"); };
  {
    const base::testing::ResourceLimit full(RLIMIT_FSIZE, 0);
    EXPECT_TRUE(preview().ends_with("网盘空间不足，无法预览"));
  }
  EXPECT_NE(preview().find("hello"), std::string::npos);
}

TEST(HomeCloud, ListsAnArchiveInTheOrderOfTheFilesTab) {
  const base::testing::TempFolder folder;
  HomeCloud home(folder.path());
  CloudCaller caller(home.cloud(), 1);
  const std::string archive =
      makeZip(folder / "a.zip",
              {{"page 10", "x"}, {"page 2", "x"}, {"丁", "x"}, {"阿", "x"}, {"z/a", "x"}});
  home.content().add(archive);
  const std::string list =
      previewOf(home, caller, caller.addFile(caller.root(), "a.zip", archive), "files?type=zip");
  size_t place = 0;
  for (const char* const name : {"z", "阿", "丁", "page 2", "page 10"}) {
    place = list.find('"' + std::string(name) + '"', place);
    EXPECT_NE(place, std::string::npos) << name << " in " << list;
  }
}

TEST(HomeCloud, WhatWasMadeForAPreviewGoesWithTheFile) {
  const base::testing::TempFolder folder;
  HomeCloud home(folder.path());
  CloudCaller caller(home.cloud(), 1);
  const std::string trip = caller.makeFolder(caller.root(), "trip");
  const std::string archive = *base::fromBase64(kRar);
  home.content().add(archive);
  const std::string list =
      previewOf(home, caller, caller.addFile(trip, "trip.rar", archive), "files?type=rar");
  EXPECT_NE(list.find("day"), std::string::npos) << list;
  EXPECT_FALSE(std::filesystem::is_empty(home.content().previewFolder()));

  zelvar::DiskDirFileBatchDeleteExMsgReq remove;
  remove.add_dirs()->set_dirkey(trip);
  remove.mutable_dirs(0)->set_parent_dirkey(caller.root());
  caller.ask<zelvar::DiskDirFileBatchDeleteExMsgRsp>(2509, remove);
  zelvar::DiskRecycleDirFileClearMsgReq clear;
  clear.add_dirs()->set_dirkey(trip);
  caller.ask<zelvar::DiskRecycleDirFileClearMsgRsp>(2710, clear);
  EXPECT_TRUE(std::filesystem::is_empty(home.content().previewFolder()));
}

TEST(HomeCloud, NotesNameTheirPicturesAtTheNewPortWhenTheOldOneIsTaken) {
  const base::testing::TempFolder folder;
  std::optional<HomeCloud> home(std::in_place, folder.path());
  const auto noteAt = [](uint16_t port) {
    const std::string url = "http://127.0.0.1:" + std::to_string(port) + "/note_pic/0a1b/0";
    zelvar::NoteAddMsgReq note;
    note.set_thumb_url(url);
    note.mutable_html_text()->add_pic_urls(url);
    note.mutable_html_text()->set_html_content("<img src=\"" + url + "\">http://127.0.0.1:1/" +
                                               "<img src=\"http://other:1/note_pic/0a1b/0\">" +
                                               "<img src=\"" + url + "\">");
    return note;
  };
  zelvar::NoteDetailMsgReq detail;
  detail.set_note_id(CloudCaller(home->cloud(), 1)
                         .ask<zelvar::NoteAddMsgRsp>(14001, noteAt(home->port()))
                         .note_id());

  const base::LoopbackServer stranger([](base::Connection&) {});
  home->remember("upload.port", std::to_string(stranger.port()));
  home.emplace(folder.path());
  CloudCaller caller(home->cloud(), 1);
  const zelvar::NoteAddMsgReq expected = noteAt(home->port());
  for (const zelvar::NoteItem& note :
       {caller.ask<zelvar::NoteDetailMsgRsp>(14005, detail).note(),
        caller.ask<zelvar::NoteInfoListGetMsgRsp>(14030, zelvar::NoteInfoListGetMsgReq())
            .notes(0)}) {
    EXPECT_EQ(note.html_text().SerializeAsString(), expected.html_text().SerializeAsString());
    EXPECT_EQ(note.basic_info().thumb_url(), expected.thumb_url());
  }
}

TEST(HomeCloud, RefusesAFolderInUseAndMakesMissingKeys) {
  const base::testing::TempFolder folder;
  const auto deployment = HomeCloud::deploymentPath(folder.path());
  {
    const HomeCloud first(folder.path());
    EXPECT_THROW(HomeCloud{folder.path()}, std::runtime_error);
    std::filesystem::remove(folder / "lock");
    EXPECT_THROW(HomeCloud{folder.path()}, std::runtime_error);
    EXPECT_EQ(base::Deployment::load(deployment)->number("upload.port"), first.port());
  }
  {
    const auto earlier = base::File::open(folder / "lock", base::FileMode::readWrite);
    ASSERT_EQ(::flock(earlier->descriptor(), LOCK_EX), 0);
    EXPECT_THROW(HomeCloud{folder.path()}, std::runtime_error) << "a cloud of an earlier version";
  }
  std::filesystem::resize_file(deployment, 0);
  EXPECT_EQ(HomeCloud(folder.path()).deployment().bytes("access.key").size(), 16u);
}

TEST(HomeCloud, HasANewIdWhenPhonesHaveToSignInAgain) {
  const base::testing::TempFolder folder;
  const auto id = [&] { return HomeCloud(folder.path()).deployment().text("home.id"); };
  const std::string known = id();
  std::filesystem::remove(HomeCloud::deploymentPath(folder.path()));
  EXPECT_EQ(id(), known);
  std::filesystem::remove(CloudServers::secretPath(folder.path()));
  EXPECT_NE(id(), known);
}

TEST(HomeCloud, NeverBeginsAnewWhereAnEarlierOneHasLostAPart) {
  const base::testing::TempFolder folder;
  HomeCloud{folder.path()};
  for (const char* const part : {"accounts.db", "login/accounts.sqlite", "content/whole"}) {
    std::filesystem::rename(folder / part, folder / "away");
    EXPECT_THROW(HomeCloud{folder.path()}, std::runtime_error) << part;
    EXPECT_FALSE(std::filesystem::exists(folder / part)) << part;
    std::filesystem::rename(folder / "away", folder / part);
    HomeCloud{folder.path()};
  }
}

TEST(HomeCloud, ACopyOpensAfterAKillAlsoWithADatabaseThatWasPutBack) {
  const base::testing::TempFolder folder;
  const auto copy = [&](const char* from, const char* to) {
    std::filesystem::remove_all(folder / to);
    // The standard library refuses the sockets that a killed cloud leaves behind.
    const std::string command = "cp -r " + (folder / from).string() + ' ' + (folder / to).string();
    ASSERT_EQ(std::system(command.c_str()), 0);
  };
  const auto addFolders = [](HomeCloud& home, const std::string& name) {
    CloudCaller caller(home.cloud(), 1);
    const std::string place = caller.makeFolder(caller.root(), name);
    for (int number = 0; number < 300; ++number) caller.makeFolder(place, std::to_string(number));
  };
  /// How many folders lie in each folder of the root.
  const auto countFolders = [](HomeCloud& home) {
    CloudCaller caller(home.cloud(), 1);
    zelvar::DiskDirFileInfoListMsgReq request;
    request.set_load_type(1);
    const auto list = [&](const std::string& key) {
      request.set_dirkey(key);
      return caller.ask<zelvar::DiskDirFileInfoListMsgRsp>(2222, request);
    };
    std::map<std::string, int> counts;
    const auto root = list(caller.root());
    for (const auto& each : root.dirs()) counts[each.dir_name()] = list(each.dirkey()).dirs_size();
    return counts;
  };
  using Counts = std::map<std::string, int>;
  {
    HomeCloud home(folder / "cloud");
    addFolders(home, "first");
  }
  copy("cloud", "backup");
  {
    HomeCloud home(folder / "cloud");
    addFolders(home, "second");
    copy("cloud", "killed");  // nothing was closed
  }
  copy("killed", "copy");
  {
    HomeCloud home(folder / "copy");
    EXPECT_EQ(countFolders(home), (Counts{{"first", 300}, {"second", 300}}));
  }
  std::filesystem::remove(folder / "killed/accounts.db");
  EXPECT_THROW(HomeCloud{folder / "killed"}, std::runtime_error);
  copy("backup/accounts.db", "killed/accounts.db");
  HomeCloud home(folder / "killed");
  EXPECT_EQ(countFolders(home), (Counts{{"first", 300}}));
}

TEST(HomeCloud, GoesOnAcceptingAfterTheDescriptorsRanOut) {
#ifdef __SANITIZE_ADDRESS__
  GTEST_SKIP() << "this sanitizer needs descriptors itself to look at an object";
#endif
  const base::testing::TempFolder folder;
  HomeCloud home(folder.path());
  const base::Signal complained;
  base::setLogHook([complained](const base::LogLine&) { complained.raise(); });
  const int descriptor = ::socket(AF_INET, SOCK_STREAM, 0);
  const base::Connection closer(descriptor);
  {
    const base::testing::ResourceLimit none(RLIMIT_NOFILE, 0);
    const sockaddr_in to{AF_INET, htons(home.port()), {htonl(INADDR_LOOPBACK)}, {}};
    ASSERT_EQ(::connect(descriptor, reinterpret_cast<const sockaddr*>(&to), sizeof to), 0);
    EXPECT_TRUE(complained.wait(base::Millis(20'000)));
  }
  base::setLogHook({});
  EXPECT_TRUE(ask(home, "GET /portal.txt HTTP/1.1\r\nHost: x\r\n").ends_with("zelva"));
}

}  // namespace
}  // namespace service
