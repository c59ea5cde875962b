#include <gtest/gtest.h>

#include <set>

#include "base/Bytes.h"
#include "base/Executor.h"
#include "base/Files.h"
#include "base/Log.h"
#include "base/RandomSource.h"
#include "base/Wait.h"
#include "base/testing/TempFolder.h"
#include "platform/ciphers/EcKeyPair.h"
#include "sdk/cloud/protocol/Envelope.h"
#include "sdk/cloud/protocol/account.pb.h"
#include "sdk/cloud/protocol/directory.pb.h"
#include "sdk/link/wire/Gask.h"
#include "sdk/link/wire/QelPacketUtil.h"
#include "sdk/link/wire/ZmfCompress.h"
#include "sdk/runtime/CXPCombineTCPSocket.h"
#include "sdk/runtime/Tea.h"
#include "service/access/PhoneProtocols.h"

namespace service {
namespace {

using namespace NEWZMF_PROTOCAL;
using namespace NEWZMF_SERVICE;
using namespace std::chrono_literals;

constexpr uint64_t kUser = 700123;
const std::string kFixedKey = "0123456789abcdef";

/// A service with one user on a free port, and a client that speaks packets to it by hand.
class AccessServerTest : public ::testing::Test {
 protected:
  AccessServerTest() {
    // What these tests send gives a warning each time.
    base::setLogLevel(base::LogLevel::error);
    cloud.addUser(kUser, "Ada");
  }

  ZmfUpstream request(const std::string& command, std::string data = {}) {
    ZmfUpstream body;
    body.Seq = ++seqNo;
    body.ServiceCmd = command;
    body.BusiBuff = std::move(data);
    return body;
  }

  std::string pack(const ZmfUpstream& body, uint8_t encryptType, uint32_t flags = 0) {
    QelPacketHead head;
    head.encryptType = encryptType;
    head.flags = flags;
    head.seqNo = static_cast<uint32_t>(body.Seq);
    head.ticket = login.B2;
    return QelPacketUtil::qel_pack(
        head, encryptType == QelEncryptTypeB2 ? std::string(login.GTKEY_B2) : kFixedKey, body);
  }

  std::string receive() {
    const auto start = line->read(8);
    if (!start) return {};
    const auto size = base::ByteReader::numberAt<uint32_t>(start->data() + 4, base::ByteOrder::big);
    return *start + line->read(size - 8).value_or("");
  }

  std::unique_ptr<ZmfDownstream> open(const std::string& packet) {
    return QelPacketUtil::qel_unpack(packet, {login.GTKEY_B2, "", kFixedKey}, wrapper);
  }

  /// None when the connection ended instead.
  std::unique_ptr<ZmfDownstream> ask(const ZmfUpstream& body, uint8_t encryptType,
                                     uint32_t flags = 0) {
    line->write(pack(body, encryptType, flags));
    auto answer = open(receive());
    EXPECT_TRUE(!answer || answer->ServiceCmd == body.ServiceCmd);
    return answer;
  }

  /// To a ticket that belongs to nobody.
  void begin() {
    const auto keys = platform::EcKeyPair::generate(platform::Curve::p256);
    QelCmdLoginNoUinReq first;
    first.pubKey = keys->publicDer();
    auto answer = ask(request("qel.loginnouin", packed(first)), QelEncryptTypeNone);
    ASSERT_TRUE(answer);
    qelgask::UniAttribute extra;
    extra.decode(answer->Extra);
    QelCmdLoginNoUinRsp serverKey;
    extra.get("qel.loginnouin", serverKey);
    const auto secret = keys->agreeWithDer(serverKey.public_serverkey);
    ASSERT_TRUE(secret);
    const auto plain = ulvo_symmetry_decrypt2(answer->BusiBuff, secret->substr(0, 16));
    ASSERT_TRUE(plain);
    ASSERT_EQ(UnpackGask(*plain, login), Gask::Ok);
  }

  /// From nothing to a ticket that belongs to the user, as a phone does it.
  void signIn() {
    begin();
    QelCmdGetUidByBusiIdReq second;
    second.busiId = access.authorise(kUser);
    const auto answer = ask(request("qel.getuid", packed(second)), QelEncryptTypeB2);
    ASSERT_TRUE(answer);
    ASSERT_EQ(answer->QelCode, 0);
    ASSERT_EQ(UnpackGask(answer->BusiBuff, account), Gask::Ok);
    EXPECT_EQ(account.uid, std::to_string(kUser));
    login = account.b2Rsp;
  }

  ZmfUpstream accountRequest() {
    ZmfUpstream body =
        request("zelvar.disk_get.2201",
                *zelvar::packRequest(nullptr, 2201, zelvar::DiskUserInfoGetMsgReq()));
    body.Puv = "client";
    body.DeviceInfo = "phone";
    body.Token.Type = 193;
    body.Token.Token = account.accesstoken;
    return body;
  }

  std::set<std::string> keptLogs() const {
    std::set<std::string> logs;
    for (const auto& each : std::filesystem::directory_iterator(folder / "logs")) {
      logs.insert(base::readFile(each.path(), 8 << 20).value_or(""));
    }
    return logs;
  }

  template <class Body>
  static std::string packed(const Body& body) {
    std::string bytes;
    PackGask(body, bytes);
    return bytes;
  }

  base::testing::TempFolder folder;
  Cloud cloud{folder.path()};
  AccessServer access{cloud, {kFixedKey, "secret"}};
  /// "/from?7" brings what the user 7 has announced.
  PhoneProtocols protocols{access,
                           [](auto&, auto&) { return base::HttpResponse{404}; },
                           {},
                           [](const base::HttpRequest& head) {
                             return base::toNumber<uint64_t>(head.target.substr(6));
                           }};
  const base::LoopbackServer port{[this](base::Connection& peer) { protocols.serve(peer); }};
  std::unique_ptr<base::Connection> line = base::Connection::open("127.0.0.1", port.port());
  int32_t seqNo = 0;
  QelPacketWrapper wrapper;
  QelCmdLoginRsp login;
  QelCmdGetUidByBusiIdRsp account;
};

TEST_F(AccessServerTest, ASessionTicketOfTheLoginServerBuysAB2ThatNeedsTheUsersOwnToken) {
  const Tickets tickets("secret");
  const base::Millis day = std::chrono::hours(24);
  const auto buyWith = [&](const std::string& ticket, uint8_t encryptType) {
    const std::string key = encryptType == QelEncryptTypeST ? tickets.key(ticket) : kFixedKey;
    line->write(QelPacketUtil::qel_pack({.encryptType = encryptType, .ticket = ticket}, key,
                                        request("qel.login")));
    return QelPacketUtil::qel_unpack(receive(), {"", key, kFixedKey}, wrapper);
  };
  const TicketLogin own = tickets.begin(kUser);
  const std::string session = tickets.issue(TicketKind::session, own, day);
  EXPECT_EQ(buyWith(session, QelEncryptTypeFixedKey)->QelCode, 1903);
  EXPECT_EQ(buyWith(tickets.issue(TicketKind::web, own, day), QelEncryptTypeST)->QelCode, 1903);
  EXPECT_EQ(buyWith(tickets.issue(TicketKind::session, own, -day), QelEncryptTypeST)->QelCode,
            1903);
  ASSERT_EQ(UnpackGask(buyWith(session, QelEncryptTypeST)->BusiBuff, login), Gask::Ok);

  for (const uint64_t owner : {kUser, kUser + 1}) {
    ZmfUpstream business = accountRequest();
    business.Token.Type = 64;
    business.Token.Token = tickets.issue(TicketKind::ticketGranting, tickets.begin(owner), day);
    EXPECT_EQ(ask(business, QelEncryptTypeB2)->QelCode, owner == kUser ? 0 : 1903);
  }
  EXPECT_EQ(ask(request("qel.logoff"), QelEncryptTypeB2)->QelCode, 0);
  EXPECT_EQ(buyWith(session, QelEncryptTypeST)->QelCode, 1903) << "it belongs to that login";
}

TEST_F(AccessServerTest, ARequestThatIsSentAgainIsDoneOnce) {
  signIn();
  ZmfUpstream body = accountRequest();
  zelvar::DiskUserInfoGetMsgRsp info;
  ASSERT_TRUE(zelvar::unpackResponse(ask(body, QelEncryptTypeB2)->BusiBuff, 2201, info));
  zelvar::DiskDirCreateMsgReq folder;
  folder.set_parent_dirkey(info.main_dirkey());
  folder.set_dir_name("trip");
  body.ServiceCmd = "zelvar.disk_dir.2614";
  // Each start of a phone numbers its requests from one again.
  const std::string name = base::random().uuid();
  for (const std::string& each : {name, name, base::random().uuid()}) {
    zelvar::ExtReqHead head;
    head.set_request_name(each);
    body.BusiBuff = *zelvar::packRequest(&head, 2614, folder);
    const auto answer = ask(body, QelEncryptTypeB2);
    ASSERT_TRUE(answer);
    EXPECT_EQ(answer->BizCode == 0, each == name) << "there is such a folder by then";
  }
}

TEST_F(AccessServerTest, SignsInAndCarriesBusinessOverBothTransports) {
  signIn();
  const auto answer = ask(accountRequest(), QelEncryptTypeB2);
  ASSERT_TRUE(answer);
  zelvar::DiskUserInfoGetMsgRsp info;
  ASSERT_TRUE(zelvar::unpackResponse(answer->BusiBuff, 2201, info));
  EXPECT_EQ(info.nickname(), "Ada");

  const std::string packet = pack(accountRequest(), QelEncryptTypeB2);
  const auto post = base::Connection::open("127.0.0.1", port.port());
  post->write("POST / HTTP/1.1\r\nHost: x\r\nContent-Length: " + std::to_string(packet.size()) +
              "\r\n\r\n" + packet);
  const auto head = post->readUntil("\r\n\r\n");
  ASSERT_TRUE(head);
  EXPECT_TRUE(head->starts_with("HTTP/1.1 200"));
  const auto posted = open(post->readSome());
  ASSERT_TRUE(posted);
  EXPECT_EQ(posted->QelCode, 0);
  EXPECT_FALSE(posted->BusiBuff.empty());
}

TEST_F(AccessServerTest, PacksWhatClientsWouldNotAcceptOtherwise) {
  signIn();
  const std::string text(3 << 20, 'x');
  line->write(pack(request("qeltest/echo", text), QelEncryptTypeB2));
  const std::string packet = receive();
  EXPECT_LT(packet.size(), CXPCombineTCPSocket::kMaxPacket);
  const auto answer = open(packet);
  ASSERT_TRUE(answer);
  qelgask::UniAttribute extra;
  extra.decode(answer->Extra);
  ZmfBusiControl control;
  extra.get(KEY_EXTRA_BUSICOMPCONTROL, control);
  std::string plain;
  ASSERT_EQ(QELXP::CZmfCompress::UnZip(answer->BusiBuff, plain,
                                       static_cast<uint64_t>(control.LenBeforeComp)),
            0);
  EXPECT_TRUE(plain == text);
}

TEST_F(AccessServerTest, RefusesWhoeverCannotProveWhoTheyAre) {
  signIn();
  const QelCmdGetUidByBusiIdRsp good = account;

  ZmfUpstream other = accountRequest();
  other.Token.Token = "00";
  EXPECT_EQ(ask(other, QelEncryptTypeB2)->QelCode, 1903);
  // Under the key that everybody knows.
  EXPECT_EQ(ask(accountRequest(), QelEncryptTypeFixedKey)->QelCode, 1903);
  // An openid alone is no proof.
  QelCmdGetUidByBusiIdReq claim;
  claim.idType = 1;
  claim.busiId = good.openid;
  EXPECT_EQ(ask(request("qel.getuid", packed(claim)), QelEncryptTypeB2)->QelCode, 1903);
  // A ticket that was never issued opens nothing: the connection ends.
  login.B2.back() = login.B2.back() == '0' ? '1' : '0';
  EXPECT_FALSE(ask(accountRequest(), QelEncryptTypeB2));
}

TEST_F(AccessServerTest, RemembersWhoTalksUntilTheConnectionEnds) {
  signIn();
  ZmfUpstream whole = accountRequest();
  whole.SessionHash = 99;
  ASSERT_EQ(ask(whole, QelEncryptTypeB2)->QelCode, 0);
  EXPECT_TRUE(wrapper.flags & QelPacketFlag::SessionHash);

  ZmfUpstream brief = accountRequest();
  brief.SessionHash = 99;
  brief.Puv.clear();
  brief.DeviceInfo.clear();
  brief.Token.Token.clear();
  EXPECT_EQ(ask(brief, QelEncryptTypeB2)->QelCode, 0);
  line = base::Connection::open("127.0.0.1", port.port());
  EXPECT_EQ(ask(brief, QelEncryptTypeB2)->QelCode, 1053);
}

TEST_F(AccessServerTest, HeartbeatsBringSettingsOnceAndPushesUntilTheyAreTaken) {
  signIn();
  access.setConfig("QELSettting", "PingInterval", "77");
  access.push(kUser, "news", "one");

  ZmfUpstream beat = request("qel.heartbeat", packed(QelCmdHeartBeatReq()));
  qelgask::UniAttribute wish;
  wish.put(KEY_EXTRA_CONF_REQ, mobile_get_config_req());
  beat.Extra = wish.encode();
  // The push may come by itself as well, now that the server knows where the user is.
  std::string packet;
  line->write(pack(beat, QelEncryptTypeB2));
  do {
    packet = receive();
  } while (QelPacketUtil::getSeqNo(packet) == 0);
  const auto answer = open(packet);
  ASSERT_TRUE(answer);
  NEWPUSHAPI::Push batch;
  ASSERT_EQ(UnpackGask(answer->BusiBuff, batch), Gask::Ok);
  ASSERT_EQ(batch.msgs.size(), 1u);
  EXPECT_EQ(batch.msgs[0].data, "one");

  qelgask::UniAttribute extra;
  extra.decode(answer->Extra);
  int32_t size = 0;
  qelkel::Bytes bytes;
  extra.get(KEY_EXTRA_CONF_RSP_LEN, size);
  extra.get(KEY_EXTRA_CONF_RSP, bytes);
  std::string plain;
  ASSERT_EQ(QELXP::CZmfCompress::UnZip(bytes, plain, static_cast<uint64_t>(size)), 0);
  mobile_get_config_rsp config;
  ASSERT_EQ(UnpackGask(plain, config), Gask::Ok);
  EXPECT_TRUE(config.config.contains("QELSettting"));

  NEWPUSHAPI::PushRsp taken;
  taken.echo = batch.echo;
  line->write(pack(request("qel.pushrsp", packed(taken)), QelEncryptTypeNone));
  mobile_get_config_req known;
  known.cookie = config.cookie;
  wish = {};
  wish.put(KEY_EXTRA_CONF_REQ, known);
  beat.Extra = wish.encode();
  const auto next = ask(beat, QelEncryptTypeB2);
  ASSERT_TRUE(next);
  EXPECT_TRUE(next->BusiBuff.empty());
  EXPECT_TRUE(next->Extra.empty());

  // Anybody may have seen the ticket and has the fixed key: with these two alone nobody listens.
  EXPECT_TRUE(ask(request("qel.speed4test"), QelEncryptTypeFixedKey));
  access.push(kUser, "news", "two");
  const auto pushed = open(receive());
  ASSERT_TRUE(pushed);
  EXPECT_TRUE(wrapper.flags & QelPacketFlag::Push);
  EXPECT_EQ(wrapper.encryptType, QelEncryptTypeB2);
  ASSERT_EQ(UnpackGask(pushed->BusiBuff, batch), Gask::Ok);
  ASSERT_EQ(batch.msgs.size(), 1u);
  EXPECT_EQ(batch.msgs[0].data, "two");
}

TEST_F(AccessServerTest, APushWaitsForEachOfTheUsersPhones) {
  signIn();
  const QelCmdLoginRsp earlier = login;
  signIn();
  const auto waitingFor = [&](const std::string& phone) {
    line = base::Connection::open("127.0.0.1", port.port());
    ZmfUpstream beat = request("qel.heartbeat", packed(QelCmdHeartBeatReq()));
    beat.DeviceInfo = phone + "&network=" + std::to_string(beat.Seq);
    NEWPUSHAPI::Push batch;
    const auto answer = ask(beat, QelEncryptTypeB2);
    if (answer && !answer->BusiBuff.empty()) UnpackGask(answer->BusiBuff, batch);
    return batch;
  };
  for (const char* const phone : {"first", "second"}) EXPECT_TRUE(waitingFor(phone).msgs.empty());
  // The end of its earlier login comes late, on the connection of the present one.
  const QelCmdLoginRsp present = std::exchange(login, earlier);
  EXPECT_EQ(ask(request("qel.logoff"), QelEncryptTypeB2)->QelCode, 0);
  login = present;
  line = base::Connection::open("127.0.0.1", port.port());
  access.push(kUser, "news", "same");
  access.push(kUser, "news", "same");
  for (const char* const phone : {"first", "second"}) {
    const NEWPUSHAPI::Push batch = waitingFor(phone);
    EXPECT_EQ(batch.msgs.size(), 1u) << phone;
    NEWPUSHAPI::PushRsp taken;
    taken.echo = batch.echo;
    line->write(pack(request("qel.pushrsp", packed(taken)), QelEncryptTypeNone));
    EXPECT_TRUE(ask(request("qel.speed4test"), QelEncryptTypeB2));  // behind the acknowledgement
    EXPECT_TRUE(waitingFor(phone).msgs.empty()) << phone;
  }
}

TEST_F(AccessServerTest, APhoneThatReadsNothingHoldsNobodyUpWhoHasNewsForIt) {
  signIn();
  ASSERT_TRUE(ask(accountRequest(), QelEncryptTypeB2));
  // More than the system keeps for a connection: the answer waits for the phone.
  line->write(pack(request("qeltest/echo", base::random().bytes(15 << 20)), QelEncryptTypeB2));
  ASSERT_FALSE(line->peek(1).empty());
  const base::Signal pushed;
  base::globalExecutor()->post([&] {
    access.push(kUser, "news", "one");
    access.push(kUser, "news", "two");
    pushed.raise();
  });
  EXPECT_TRUE(pushed.wait(std::chrono::seconds(10)));
  receive();
  NEWPUSHAPI::Push batch;
  // The first news may be under way by themselves.
  for (int packets = 0; packets < 2 && batch.msgs.size() < 2; ++packets) {
    const auto news = open(receive());
    ASSERT_TRUE(news);
    EXPECT_EQ(news->ServiceCmd, "qel.push");
    ASSERT_EQ(UnpackGask(news->BusiBuff, batch), Gask::Ok);
  }
  EXPECT_EQ(batch.msgs.size(), 2u);
  pushed.wait();
}

TEST_F(AccessServerTest, UnfinishedPostsTakeNothingFromOtherUsers) {
  const auto post = [&](const std::string& path, size_t size, const std::string& start) {
    auto peer = base::Connection::open("127.0.0.1", port.port());
    peer->write("POST " + path + " HTTP/1.1\r\nExpect: 100-continue\r\nContent-Length: " +
                std::to_string(size) + "\r\n\r\n" + start);
    return peer;
  };
  const auto isAwaited = [](base::Connection& peer) { return !peer.peek(1).empty(); };
  constexpr size_t kMb = 1 << 20;
  EXPECT_TRUE(isAwaited(*post("/report", 15 * kMb, "text")));
  EXPECT_FALSE(isAwaited(*post("/report", 17 * kMb, "text")));
  EXPECT_TRUE(isAwaited(*post("/from?7", 63 * kMb, "text")));
  EXPECT_FALSE(isAwaited(*post("/from?7", 65 * kMb, "text")));

  // What was only announced takes nothing from others.
  std::vector<std::unique_ptr<base::Connection>> unfinished;
  for (int count = 0; count < 9; ++count) {
    unfinished.push_back(post("/from?7", 16 * kMb, "text"));
    EXPECT_TRUE(isAwaited(*unfinished.back()));
  }
  const auto isAnswered = [&](const std::string& path, size_t size) {
    const auto peer = post(path, size, std::string(size, 'x'));
    peer->readUntil("\r\n\r\n");
    return peer->readUntil("\r\n\r\n").has_value();
  };
  EXPECT_TRUE(isAnswered("/from?7", 2 * kMb));
  // What has arrived does, but only from the same user.
  for (const auto& peer : unfinished) peer->write(std::string(15 * kMb, 'x'));
  EXPECT_FALSE(isAnswered("/from?7", 2 * kMb));
  EXPECT_TRUE(isAnswered("/from?7", kMb)) << "enough for a block of an upload";
  EXPECT_TRUE(isAnswered("/from?8", 30 * kMb));
  EXPECT_TRUE(isAnswered("/report", 2 * kMb));
  signIn();
  ASSERT_TRUE(ask(accountRequest(), QelEncryptTypeB2));
  const std::string large = base::random().bytes(2 * kMb);
  EXPECT_TRUE(ask(request("qeltest/echo", large), QelEncryptTypeB2));
  unfinished.clear();
  while (!isAnswered("/from?7", 2 * kMb)) {  // the server has yet to hear that they have gone
  }
}

TEST_F(AccessServerTest, SmallPacketsBecomeLargeForAFewAtATime) {
  const std::string packet = pack(request("qeltest/echo", std::string(15 << 20, 'x')),
                                  QelEncryptTypeFixedKey, QELXP::kMayCompress | QELXP::kMethodZlib);
  ASSERT_LT(packet.size(), 100'000u);
  base::ArrivingBytes room(20 << 20);
  const auto isOpened = [&](base::ArrivingBytes::Message& own) {
    return !access.answer(std::make_shared<AccessClient>(), packet, &own).bytes.empty();
  };
  base::ArrivingBytes::Message first(room);
  base::ArrivingBytes::Message second(room);
  EXPECT_TRUE(isOpened(first));
  EXPECT_FALSE(isOpened(second)) << "the first is still being answered";
}

TEST_F(AccessServerTest, PutsUploadedLogsTogether) {
  access.keepLogs(folder / "logs");
  constexpr size_t kPieceSize = 3 << 20;
  std::set<std::string> logs;
  for (const char* const phone : {"one", "two"}) {
    const std::string& log = *logs.insert(base::random().bytes(7'000'000)).first;
    // The pieces may come in any order, and twice.
    for (const size_t piece : {1, 0, 2, 1}) {
      NEWZMF_LOG::QelCmdReportLog body;
      body.batchId = 5;
      body.totalSize = static_cast<int32_t>(log.size());
      NEWZMF_LOG::LogInfo& part = body.logInfos.emplace_back();
      part.offset = static_cast<int32_t>(piece * kPieceSize);
      part.data = log.substr(piece * kPieceSize, kPieceSize);
      std::string bytes;
      ASSERT_EQ(PackGask(body, bytes, kPieceSize + 4096), Gask::Ok);
      ZmfUpstream report = request("qel.reportlog", bytes);
      report.DeviceInfo = phone;
      EXPECT_EQ(ask(report, QelEncryptTypeFixedKey)->QelCode, 0);
    }
  }
  EXPECT_TRUE(keptLogs() == logs);
}

TEST_F(AccessServerTest, DamagedPacketsEndTheConnectionAndNothingElse) {
  signIn();
  const std::string good = pack(accountRequest(), QelEncryptTypeB2);
  for (int round = 0; round < 300; ++round) {
    std::string bad = good;
    for (int hit = 0; hit < 3; ++hit) {
      // The total length stays, or the server would wait for the rest.
      bad[8 + base::random().below(bad.size() - 8)] = static_cast<char>(base::random().next());
    }
    access.answer(std::make_shared<AccessClient>(), bad);
  }
  EXPECT_EQ(ask(accountRequest(), QelEncryptTypeB2)->QelCode, 0);
}

TEST_F(AccessServerTest, NobodyChangesAnUploadedLogOrMakesAHugeOne) {
  access.keepLogs(folder / "logs");
  const auto send = [&](int32_t offset, const std::string& text, uint8_t encryptType) {
    NEWZMF_LOG::QelCmdReportLog body;
    body.batchId = 5;
    body.totalSize = INT32_MAX;
    body.logInfos.emplace_back().offset = offset;
    body.logInfos[0].data = text;
    return ask(request("qel.reportlog", packed(body)), encryptType)->QelCode;
  };
  signIn();
  EXPECT_EQ(send(0, "Ada's", QelEncryptTypeB2), 0);
  EXPECT_EQ(send(0, "first", QelEncryptTypeFixedKey), 0);
  EXPECT_NE(send(0, "other", QelEncryptTypeFixedKey), 0);
  EXPECT_NE(send(2'000'000'000, "far", QelEncryptTypeFixedKey), 0);
  EXPECT_EQ(keptLogs(), (std::set<std::string>{"Ada's", "first"}));
}

TEST_F(AccessServerTest, AFolderFullOfOldLogsTakesNewOnes) {
  const std::filesystem::path logs = folder / "logs";
  access.keepLogs(logs);
  std::filesystem::create_directory(logs);
  for (int age = 0; age < 17; ++age) {
    const std::filesystem::path log = logs / (std::to_string(age) + ".log");
    ASSERT_TRUE(base::replaceFile(log, ""));
    std::filesystem::resize_file(log, 63 << 20);
    std::filesystem::last_write_time(
        log, std::filesystem::last_write_time(log) - std::chrono::days(age));
  }
  NEWZMF_LOG::QelCmdReportLog body;
  body.batchId = 100;
  body.totalSize = 3;
  body.logInfos.emplace_back().data = "new";
  EXPECT_EQ(ask(request("qel.reportlog", packed(body)), QelEncryptTypeFixedKey)->QelCode, 0);
  EXPECT_TRUE(keptLogs().contains("new"));
  EXPECT_TRUE(std::filesystem::exists(logs / "0.log"));
  EXPECT_FALSE(std::filesystem::exists(logs / "16.log"));
}

TEST_F(AccessServerTest, ALogoffEndsAllTokensOfItsLoginAndNoOthers) {
  signIn();
  const QelCmdGetUidByBusiIdRsp onOtherPhone = account;
  signIn();
  EXPECT_EQ(ask(request("qel.logoff"), QelEncryptTypeB2)->QelCode, 0);
  EXPECT_FALSE(access.renewAccessToken(account.refreshtoken));
  EXPECT_FALSE(access.holderOf(account.accesstoken, account.openid));
  EXPECT_TRUE(access.renewAccessToken(onOtherPhone.refreshtoken));
  EXPECT_TRUE(access.holderOf(onOtherPhone.accesstoken, account.openid));

  const auto newTicketFor = [&](const std::string& token) {
    begin();
    QelCmdGetUidByBusiIdReq claim;
    claim.idType = 1;
    claim.busiId = account.openid;
    ZmfUpstream body = request("qel.getuid", packed(claim));
    body.Token.Token = token;
    return ask(body, QelEncryptTypeB2)->QelCode;
  };
  EXPECT_EQ(newTicketFor(account.refreshtoken), 1903);
  EXPECT_EQ(newTicketFor(account.accesstoken), 1903);
  EXPECT_EQ(newTicketFor(onOtherPhone.refreshtoken), 0);
}

TEST_F(AccessServerTest, ALogoffUnderAnExpiredTicketSilencesAllConnectionsOfTheLogin) {
  signIn();
  int news = 0;
  const auto otherConnection = std::make_shared<AccessClient>();
  otherConnection->push = [&](const std::string&) { ++news; };
  access.answer(otherConnection, pack(accountRequest(), QelEncryptTypeB2));
  access.push(kUser, "news", "one");
  EXPECT_EQ(news, 1);

  const Tickets tickets("secret");
  login.B2 = tickets.issue(TicketKind::b2, *tickets.open(TicketKind::b2, login.B2), -1s);
  login.GTKEY_B2 = tickets.key(login.B2);
  EXPECT_EQ(ask(accountRequest(), QelEncryptTypeB2)->QelCode, 1065);
  EXPECT_EQ(ask(request("qel.logoff"), QelEncryptTypeB2)->QelCode, 0);
  EXPECT_FALSE(access.renewAccessToken(account.refreshtoken));
  access.push(kUser, "news", "two");
  EXPECT_EQ(news, 1);
}

TEST_F(AccessServerTest, ANewPasswordSilencesTheConnectionsOfEarlierLogins) {
  signIn();
  int news = 0;
  const auto connection = std::make_shared<AccessClient>();
  connection->push = [&](const std::string&) { ++news; };
  access.answer(connection, pack(accountRequest(), QelEncryptTypeB2));
  access.push(kUser, "news", "one");
  cloud.endLogins(kUser);
  access.push(kUser, "news", "two");
  EXPECT_EQ(news, 1);
}

TEST_F(AccessServerTest, ACodeSignsInOnceAndALogoffEndsTheTicket) {
  QelCmdGetUidByBusiIdReq uid;
  uid.busiId = access.authorise(kUser);
  const auto redeem = [&] {
    return ask(request("qel.getuid", packed(uid)), QelEncryptTypeB2)->QelCode;
  };
  signIn();
  EXPECT_EQ(redeem(), 0);
  EXPECT_EQ(redeem(), 0) << "the sender may have lost the response";
  signIn();
  EXPECT_EQ(redeem(), 1903);

  EXPECT_EQ(ask(request("qel.logoff"), QelEncryptTypeFixedKey)->QelCode, 0);
  EXPECT_EQ(ask(accountRequest(), QelEncryptTypeB2)->QelCode, 0) << "that proved nothing";
  EXPECT_EQ(ask(request("qel.logoff"), QelEncryptTypeB2)->QelCode, 0);
  EXPECT_EQ(ask(accountRequest(), QelEncryptTypeB2)->QelCode, 1903);
}

}  // namespace
}  // namespace service
