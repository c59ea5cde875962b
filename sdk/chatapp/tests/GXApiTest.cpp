#include <gtest/gtest.h>

#include <random>

#include "base/RandomSource.h"
#include "base/testing/QuietLog.h"
#include "platform/desk/testing/WebRecorder.h"
#include "platform/events/Application.h"
#include "platform/foundation/Deployment.h"
#include "platform/foundation/DeviceFacts.h"
#include "platform/foundation/files/Files.h"
#include "platform/foundation/files/Folders.h"
#include "platform/foundation/records/PropertyList.h"
#include "platform/ui/pages/ViewController.h"
#include "platform/ui/testing/Phone.h"
#include "platform/ui/view/Drawing.h"
#include "platform/ui/view/Window.h"
#include "sdk/chatapp/GXApi.h"
#include "sdk/chatapp/transport/AppCommunicate.h"
#include "sdk/chatapp/transport/GabbloApiUtil.h"
#include "service/simulated/SimulatedHome.h"

namespace {

using platform::Pasteboard;
using platform::Url;

const QString kNotice = "gx0001://platformId=gabblo";
/// Written by Python's plistlib: command 2010, result -3, zh, CN, account "chat".
const QByteArray kShareResult = QByteArray::fromHex(
    "62706c6973743030d1010256677830303031d5030405060708090a0b0c576163636f756e7457636f6d6d616e"
    "6457636f756e747279586c616e677561676556726573756c745463686174543230313052434e527a68522d33"
    "080b121d252d353e454a4f52550000000000000101000000000000000d000000000000000000000000000000"
    "58");

/// As fine as a picture can be, and so as large as its file can be.
ui::Image blackAndWhite(int side) {
  QImage pixels(side, side, QImage::Format_RGB32);
  std::mt19937 random(1);
  for (int at = 0; at < side * side; ++at) {
    pixels.setPixel(at % side, at / side, random() % 2 ? qRgb(0, 0, 0) : qRgb(255, 255, 255));
  }
  return ui::Image(pixels);
}

/// Notes each call in a line of text.
struct Delegate : GXApiDelegate {
  void onReq(const GXReq& request) override {
    const auto* const launch = std::get_if<LaunchFromGXReq>(&request);
    heard << (launch ? "launch " + launch->message.messageExt : "request");
  }
  void onResp(const GXResp& response) override {
    QStringList words{
        std::visit([](auto& each) { return QString::number(each.errCode); }, response)};
    if (const auto* auth = std::get_if<SendAuthResp>(&response)) {
      words << "auth" << auth->code << auth->state;
      code = auth->code;
    } else if (const auto* share = std::get_if<SendMessageToGXResp>(&response)) {
      words << "share" << share->lang << share->country;
    } else if (const auto* cards = std::get_if<AddCardToGXCardPackageResp>(&response)) {
      words << "cards";
      for (const auto& card : cards->cardAry)
        words << card.cardId << QString::number(card.cardState);
    }
    heard << words.join(' ').simplified();
  }
  std::string take() { return std::exchange(heard, {}).join(", ").toStdString(); }

  QStringList heard;
  QString code;
};

class GXApiTest : public testing::Test {
 protected:
  GXApiTest() {
    phone.run([&] {
      platform::setRootFolder(QString::fromStdString(folder.path()));
      platform::setDeployment(home.deployment());
      platform::HttpClient::setSharedTransport(home.downloads(0));
      opener().install("gabblo", [](const Url&) {});
      EXPECT_FALSE(GXApi::isGXAppInstalled());
      EXPECT_TRUE(GXApi::registerApp("gx0001", "Zelvar"));
    });
  }

  static platform::UrlOpener& opener() { return platform::Application::shared()->urlOpener(); }
  static QVariantMap sentRecord() {
    return GabbloApiUtil::dictionaryOn(Pasteboard::general())["gx0001"].toMap();
  }
  static SendMessageToGXReq share(const GXMediaObject& object, const QString& title = "t") {
    return {.message = {.title = title, .mediaObject = object}};
  }
  /// What the delegate hears, or "no".
  std::string handle(const QString& url) {
    const bool isTaken = GXApi::handleOpenURL(Url(url), *delegate);
    return delegate->take() + (isTaken ? "" : "no");
  }

  const base::testing::QuietLog quiet;
  const base::testing::TempFolder folder;
  base::Simulation machine{1};
  service::SimulatedHome home{machine, runtime::SimulatedNetwork::make()};
  const std::shared_ptr<Delegate> delegate = std::make_shared<Delegate>();
  ui::testing::Phone phone{machine, "phone"};
};

TEST_F(GXApiTest, RequestsLeaveAsUrlsUnlessTheyBreakALimit) {
  const QByteArray largest(10 << 20, 'x');
  const auto withThumb = [](const QByteArray& thumb) {
    auto request = share(GXWebpageObject{"u"});
    request.message.thumbData = thumb;
    return request;
  };
  const QByteArray pixel = ui::pngFile(ui::Image::ofColor(Qt::red));
  auto withPattern = share(GXWebpageObject{"u"});
  withPattern.message.setThumbImage(blackAndWhite(256));
  const std::pair<GXReq, const char*> cases[] = {
      {SendAuthReq{.scope = "a,b"}, "auth/?scope=a%2Cb&state="},
      {SendAuthReq{.scope = ""}, nullptr},
      {JumpToBizProfileReq{.username = "u", .extMsg = "e", .profileType = 1},
       "openprofile/?username=u&profiletype=1&extmsg=e"},
      {JumpToBizWebviewReq{.tousrname = "u"}, "jumptobizwebview/?webtype=0&tousername=u"},
      {JumpToBizWebviewReq{.webType = 1, .tousrname = "u"}, nullptr},
      {AddCardToGXCardPackageReq{.cardAry = {{"c"}}},
       "cardpackage/?%7B%0A%20%20%20%20%22ext0%22:%20%22%22,%0A%20%20%20%20%22id0%22:%20%22c%22%0A"
       "%7D%0A"},
      {AddCardToGXCardPackageReq{.cardAry = QList<GXCardItem>(41, {"c"})}, nullptr},
      {SendMessageToGXReq{.text = QString(10'240, 't'), .bText = true}, "sendreq/?"},
      {SendMessageToGXReq{.text = QString(10'241, 't'), .bText = true}, nullptr},
      {share(GXFileObject{.fileData = largest}), "sendreq/?"},
      {share(GXFileObject{.fileData = largest + 'x'}), nullptr},
      {share(GXWebpageObject{}), nullptr},
      {share({}), nullptr},
      {share(GXWebpageObject{"u"}, QString(513, 't')), nullptr},
      {withThumb(pixel.leftJustified(32'768, ' ')), "sendreq/?"},
      {withThumb(pixel.leftJustified(32'769, ' ')), nullptr},
      {withThumb("no picture"), nullptr},
      {withPattern, "sendreq/?"},
  };
  phone.run([&] {
    for (const auto& [request, url] : cases) {
      SCOPED_TRACE(&request - &cases[0].first);
      const qsizetype before = opener().opened().size();
      EXPECT_EQ(GXApi::sendReq(request), url != nullptr);
      ASSERT_EQ(opener().opened().size(), before + (url != nullptr));
      if (url) {
        EXPECT_EQ(opener().opened().last().text().toStdString(),
                  std::string("gabblo://app/gx0001/") + url);
      }
    }
  });
}

TEST_F(GXApiTest, AShareAndItsResultTravelInTheAgreedBytes) {
  phone.run([&] {
    ASSERT_TRUE(GXApi::sendReq(share(GXImageObject{"\1\2", "http://a/b"}, "图")));
    // Checked with Python's plistlib.
    EXPECT_EQ(Pasteboard::general().data("content").toHex().toStdString(),
              "62706c69737430305667783030303157636f6d6d616e645866696c6544617461586d656469615572"
              "6c5a6f626a6563745479706556726573756c745d72657475726e46726f6d417070557363656e6556"
              "73646b766572557469746c6554313031304201025a687474703a2f2f612f62513251315130513053"
              "312e356156fed90102030405060708090a0b0c0d0e0f101112d10013080f172029343b494f565c61"
              "646f717375777b7e9100000000000001010000000000000015000000000000001400000000000000"
              "94");

    Pasteboard::general().setData("content", kShareResult);
    EXPECT_EQ(handle(kNotice), "-3 share zh CN");
    EXPECT_EQ(handle(kNotice), "no");

    // The chat's account goes back with the next record, and only with that.
    GXApi::sendResp(ShowMessageFromGXResp());
    EXPECT_EQ(sentRecord(), QVariantMap({{"command", "1070"},
                                         {"returnFromApp", "1"},
                                         {"result", "0"},
                                         {"account", "chat"},
                                         {"sdkver", "1.5"}}));
    GXApi::sendResp(ShowMessageFromGXResp());
    EXPECT_FALSE(sentRecord().contains("account"));
  });
}

TEST_F(GXApiTest, AnOldSystemSharesTwoNamedPasteboardsWithOtherApps) {
  phone.run([&] {
    auto facts = platform::DeviceFacts::current();
    facts.systemVersion = "6.1";
    platform::DeviceFacts::set(facts);
    GabbloApiUtil::putDictionary(Pasteboard("gabblo_data"), {{"other", "theirs"}});
    ASSERT_TRUE(GXApi::sendReq(share(GXAppExtendObject{"u", "e", "bytes"})));
    EXPECT_EQ(GabbloApiUtil::dictionaryOn(Pasteboard("gabblo_data"))["other"], "theirs");
    EXPECT_EQ(Pasteboard("gabblo_file").data("content"), "bytes");

    const auto record = AppCommunicate::appCommunicateDataForAppID("gx0001").value();
    EXPECT_FALSE(record.propertList().contains("fileData"));
    EXPECT_EQ(std::get<GXAppExtendObject>(record.mediaMessage().value().mediaObject).fileData,
              "bytes");
    EXPECT_EQ(Pasteboard("gabblo_file").data("content"), "");

    ASSERT_TRUE(GXApi::sendReq(SendAuthReq{.scope = "s"}));
    EXPECT_EQ(AppCommunicate::appCommunicateDataForAppID("gx0001")->authRequest().value().scope,
              "s");
  });
}

TEST_F(GXApiTest, RegisteringAgainKeepsTheFirstLaunchAndOtherApps) {
  const auto entries = [] { return GabbloApiUtil::dictionaryOn(Pasteboard("gabblo_register")); };
  phone.driver.wait(100);
  phone.run([&] {
    EXPECT_EQ(entries()["gx0001"].toMap()["appDescriptionSDK"], "Zelvar");
    EXPECT_TRUE(GXApi::registerApp("gx0002"));
    EXPECT_TRUE(GXApi::registerApp("gx0001", QString(1025, 'd')));
  });
  phone.driver.wait(1);
  phone.run([&] {
    const QVariantMap entry = entries()["gx0001"].toMap();
    EXPECT_EQ(entry["laststLaunchTime"].toInt() - entry["firstLaunchTime"].toInt(), 100);
    EXPECT_FALSE(entry.contains("appDescriptionSDK"));
    EXPECT_EQ(entries().size(), 2);
  });
}

TEST_F(GXApiTest, TellsWhatComesBackAndSurvivesWhatIsHostile) {
  const std::pair<const char*, const char*> urls[] = {
      {"gx0001://oauth?code=a%20b=c&state=s", "0 auth a%20b s"},
      {"gx0001://oauth?code=authdeny&state=s", "-4 auth s"},
      {"gx0001://oauth?x&&=&code", "-1 auth"},
      {"gx0002://oauth?code=a", "no"},
      {"gx0001://wapoauth?m=1", "no"},
      {"gx0001://cardPackage/", "no"},
      {"gx0001://cardPackage/?errCode=3", "3 cards"},
      {"gx0001://cardPackage/?addCardInfo=%FF%", "0 cards"},
      {"gx0001://cardPackage/"
       "?addCardInfo=%5B1,%7B%7D,%7B%22card_id%22:%22c%22,%22is_succ%22:1%7D%5D",
       "0 cards c 1"},
  };
  const std::pair<QVariant, const char*> records[] = {
      {QVariantMap{{"command", "2020"}, {"language", "zh"}}, "0 share"},
      {QVariantMap{{"command", "2030"}, {"code", "stolen"}, {"state", "zv"}}, "0 auth"},
      {QVariantMap{{"command", "2040"}, {"messageExt", "x"}}, "launch x"},
      {QVariantMap{{"command", "2040"}, {"messageExt", QVariantList{1}}}, "launch "},
      {QVariantMap{{"command", "1010"}, {"objectType", "7"}, {"fileData", 5}}, "request"},
      {QVariantMap{{"command", "1010"}, {"objectType", "5"}}, "no"},
      {QVariantMap{{"command", "1010"}, {"objectType", "-1"}}, "no"},
      {QVariantMap{{"command", "9999"}}, ""},
      {"no dictionary", "no"},
  };
  phone.run([&] {
    for (const auto& [url, heard] : urls) EXPECT_EQ(handle(url), heard) << url;
    for (const auto& [record, heard] : records) {
      GabbloApiUtil::putDictionary(Pasteboard::general(), {{"gx0001", record}});
      EXPECT_EQ(handle(kNotice), heard);
    }

    const auto mutated = [](QByteArray bytes) {
      auto& random = base::random();
      for (auto count = random.below(4) + 1; count > 0; --count) {
        bytes.replace(random.below(bytes.size()), random.below(2),
                      QByteArray(1, char(random.next())));
      }
      return bytes;
    };
    for (int round = 0; round < 50'000; ++round) {
      // Only a link that says "code=" may yield a code. Records are read past the disk, for speed.
      const QString url = QString::fromLatin1(mutated(urls[round % std::size(urls)].first));
      delegate->code = {};
      handle(url);
      ASSERT_TRUE(delegate->code.isEmpty() || url.contains("code=" + delegate->code));

      const QVariant read = platform::PropertyList::read(
          mutated(platform::PropertyList::write(records[round % std::size(records)].first)));
      const AppCommunicateData record(read.toMap());
      delegate->code = {};
      if (const auto request = record.DataToReq()) delegate->onReq(*request);
      if (const auto response = record.DataToResp()) delegate->onResp(*response);
      ASSERT_TRUE(delegate->code.isEmpty());
    }
    EXPECT_TRUE(opener().opened().isEmpty());
  });
}

TEST_F(GXApiTest, WithoutTheChatAppItsWebPagesAuthorise) {
  desk::testing::WebRecorder* browser = nullptr;
  const auto begin = [&] {
    phone.run([&] {
      GXApi::sendAuthReq({.scope = "all", .state = "s"}, *phone.window().rootController(),
                         delegate);
    });
    phone.driver.wait(1);
  };
  const auto fetch = [&](const QString& more = {}) {
    base::HttpResponse response;
    const QString target = '/' + browser->calls.last().section('/', 3) + more;
    home.run([&] { response = home.web().answer({"GET", target.toStdString()}); });
    return response;
  };
  home.run([&] { home.cloud().addUser(700'100, "Ada"); });
  phone.show([] { return std::make_shared<ui::ViewController>(); });
  phone.run([&] {
    opener().install("gabblo", {});
    desk::testing::WebRecorder::install(browser);
  });

  begin();
  phone.run([&] {  // while the finger is down
    platform::Queue::main().after(
        0.02, [browser] { browser->events.mayStart("https://cloud.test/", {}); });
  });
  phone.driver.tap("取消");
  phone.driver.wait(1);
  EXPECT_EQ(delegate->take(), "-2 auth");
  EXPECT_FALSE(phone.driver.sees("Gabblo登录"));

  begin();
  EXPECT_NE(fetch().body.find("gx0001://wapoauth?m="), std::string::npos);
  phone.run([&] { browser->events.mayStart("https://cloud.test/#hide", {}); });
  EXPECT_FALSE(phone.driver.sees("取消"));
  phone.run([&] { EXPECT_EQ(handle("gx0001://wapoauth?m=700100"), ""); });
  const QString token =
      QString::fromStdString(fetch().body).section("token=", 1).section('&', 0, 0);
  const QString outbox = QString::fromStdString(home.folder() / "chat/sms-outbox.txt");
  const QString next = "&token=" + token + "&sms=";
  const QString sms = next + platform::files::read(outbox).value().trimmed().right(6);
  EXPECT_EQ(fetch(next + "1").status, 200);
  const base::HttpResponse redirect = fetch(sms);
  ASSERT_EQ(redirect.status, 302);
  EXPECT_EQ(fetch(sms).status, 200) << "a code is good once";

  phone.run([&] { handle(redirect.headers.find("Location")->second.c_str()); });
  phone.driver.wait(1);
  EXPECT_GT(delegate->code.size(), 32);
  EXPECT_FALSE(phone.driver.sees("Gabblo登录"));
}

TEST(GabbloApiUtil, DecodesWholeGroupsOfBase64) {
  EXPECT_EQ(GabbloApiUtil::DecodeBase64("YWJjZA=="), "abcd");
  EXPECT_EQ(GabbloApiUtil::DecodeBase64("YWJjZA"), "abc");
  EXPECT_TRUE(GabbloApiUtil::DecodeBase64("=====").isNull());
}

}  // namespace
