#include "base/RandomSource.h"
#include "base/testing/Seeds.h"
#include "platform/foundation/Pasteboard.h"
#include "platform/foundation/records/Archive.h"
#include "platform/foundation/text/Dates.h"
#include "sdk/openplatform/auth/OpenApi.h"
#include "sdk/openplatform/common/MwApiTool.h"
#include "sdk/openplatform/messages/MarvaneDataMgr.h"
#include "sdk/openplatform/objects/KXApiDatastore.h"
#include "sdk/openplatform/share/KXApiInterface.h"
#include "sdk/openplatform/tests/PlatformTest.h"

namespace {

using platform::Archive;
using platform::Pasteboard;

const QString kAnswerType = "com.marvane.marvane1000200300";
const QVariantMap kStranger{{"openid", "stranger"}, {"access_token", "theirs"}};

class Authorisation : public PlatformTest {
 protected:
  struct Router : platform::ApplicationDelegate {
    explicit Router(std::shared_ptr<MarvaneOAuth>& oauth) : oauth(oauth) {}
    bool openURL(const Url& url, const QVariantMap&) override { return oauth->handleOpenURL(url); }
    std::shared_ptr<MarvaneOAuth>& oauth;
  };

  Authorisation() {
    phone.run([&] { platform::Application::shared()->setDelegate(router); });
  }
  void authorize() {
    act([&] { oauth->authorize({"get_user_info", "add_share"}); });
  }
  bool open(const QString& link) {
    return get([&] { return oauth->handleOpenURL(Url(link)); });
  }
  void answerAsMessenger(const QVariantMap& answer, const QString& command = "0") {
    act([&] { Pasteboard::general().setData(kAnswerType, Archive::writeKeyed(answer)); });
    open(kOwn + "tzapp/mtovra/" + command + "?generalpastboard=1");
  }
  void sendCommand(const QString& command) {
    EXPECT_TRUE(get([&] {
      OpenApi& api = OpenApi::instance();
      return command == "1" ? api.shareWithTovra({}) : api.sendCommandToTovra(command, {});
    }));
  }
  bool canCall() {
    return get([&] { return oauth->canCall(); });
  }
  /// Gives the query of the page that the browser was sent to.
  Fields handToBrowser() {
    install({"https"});
    authorize();
    navigate("auth://browser?fall_to_wv=1");
    return queryOf(lastOpened());
  }

  const std::shared_ptr<Router> router = std::make_shared<Router>(oauth);
};

TEST_F(Authorisation, TheMessengerGrantsOrRefuses) {
  const auto kx = installKX(Conduct::refuse);
  authorize();
  EXPECT_EQ(kx->requests().at(0).text, "get_user_info,add_share");
  EXPECT_FALSE(canCall());

  kx->setConduct(Conduct::agree);
  authorize();
  EXPECT_TRUE(canCall());
  EXPECT_EQ(get([] { return KXApiDatastore::instance().openId; }), "KXUSER0001");
  EXPECT_TRUE(get([] { return Pasteboard::general().data(kAnswerType).isNull(); }));
  EXPECT_TRUE(get([&] { return oauth->incrAuthWithPermissions({"upload_pic"}); }));
  EXPECT_EQ(heard(), "cancel, login, update");

  EXPECT_NEAR(get([&] { return platform::now().secsTo(oauth->expirationDate); }), 86400, 10);
  act([&] { oauth->expirationDate = platform::now(); });
  EXPECT_FALSE(canCall());
}

TEST_F(Authorisation, TheAppCanAskWhyItDidNotStart) {
  EXPECT_TRUE(get(MarvaneOAuth::getLastErrorMsg).isNull());
  authorize();
  EXPECT_EQ(get(MarvaneOAuth::getLastErrorMsg), "kxversion < kKXVersion4_0");
}

TEST_F(Authorisation, AnAnswerCountsOnlyWhileARequestIsOpen) {
  installKX(Conduct::neverAnswer);
  answerAsMessenger(kStranger);
  EXPECT_FALSE(canCall());

  authorize();
  act([] { platform::Application::shared()->becomeActive(); });
  answerAsMessenger({{"openid", "me"}, {"access_token", "mine"}, {"pf", "x"}});
  EXPECT_EQ(oauth->passData, (QVariantMap{{"pf", "x"}}));
  EXPECT_EQ(get([&] { return platform::now().daysTo(oauth->expirationDate); }), 30);
  answerAsMessenger(kStranger);

  authorize();
  answerAsMessenger({{"openid", "stranger"}, {"access_token", 7}});
  EXPECT_EQ(oauth->openId() + oauth->accessToken(), "memine");
  authorize();
  act([&] { oauth->logout(); });
  answerAsMessenger(kStranger);
  EXPECT_FALSE(canCall());
  EXPECT_EQ(heard(), "login, fail");
}

TEST_F(Authorisation, TheWebPageEndsInExactlyOneAnswer) {
  const QString token = "auth://open.kx.test#access_token=t&expires_in=60&state=test";
  const char* const wrapped = "callback( {\"openid\":\"fetched\"} );\n";
  const std::tuple<QString, const char*, const char*, const char*> cases[] = {
      {kOwn + "cancel", "", "cancel", ""},
      {"auth://open.kx.test#error=access_denied", "", "cancel", ""},
      {token, "", "fail", ""},
      {token, R"({"ret":100014})", "fail", ""},
      {token, wrapped, "login", "fetched"},
      {token + "&openid=given&pay_token=p&x=%zz", "", "login", "given"},
  };
  for (const auto& [redirect, served, event, openId] : cases) {
    answer("/oauth2.0/m_me", served);
    authorize();
    EXPECT_EQ(queryOf(pageUrl())["redirect_uri"], "auth://open.kx.test");
    EXPECT_FALSE(navigate(redirect));
    EXPECT_EQ(heard(), event) << redirect.toStdString();
    EXPECT_EQ(oauth->openId(), openId);
    EXPECT_FALSE(driver.sees("关闭"));
  }
  EXPECT_EQ(oauth->passData, (QVariantMap{{"pay_token", "p"}}));

  authorize();
  act([&] { page->events.failed({platform::kHttpErrorDomain, platform::httpOffline}); });
  driver.tap("我知道啦");
  driver.wait(1);
  driver.tap("关闭");
  setOnline(false);
  authorize();
  EXPECT_EQ(heard(), "offline, offline");
}

TEST_F(Authorisation, ABrowserBringsAVeiledTokenAndRunsNoScriptOfItsOwn) {
  for (const QString callback : {"alert(1);f", "page.done"}) {
    const Fields asked = handToBrowser();
    ASSERT_EQ(asked["token_key"].size(), 16);
    const QString link = kOwn + "open.kx.test#cb=" + callback +
                         "&openid=o%22&expires_in=60&access_token=" +
                         MwApiTool::encryAccessToken("secret", asked["token_key"]) + "&serial=";
    EXPECT_FALSE(open(link + "999"));
    QStringList scripts;
    act([&] {
      EXPECT_TRUE(oauth->handleOpenURL(Url(link + asked["serial"])));
      scripts = page->calls.filter("script ");
    });
    EXPECT_EQ(scripts.size(), callback == "page.done" ? 1 : 0);
    EXPECT_EQ(oauth->accessToken(), "secret");
    EXPECT_FALSE(open(link + asked["serial"]));
    EXPECT_EQ(heard(), "login");
  }
  EXPECT_EQ(MwApiTool::encryAccessToken("abc", "a1"), "005302");
}

TEST_F(Authorisation, TheEncryptedTokenIsStoredAsAStringWhateverItHolds) {
  act([&] {
    oauth->setOpenId("o'\"");
    oauth->setEncryToken("');alert(\"1");
  });
  QString script;
  act([&] {
    page->events.finished();
    script = page->calls.last();
  });
  EXPECT_THAT(script.toStdString(),
              testing::HasSubstr(
                  R"(localStorage["o'\"_1000200300"] = encodeURIComponent("');alert(\"1");)"));
}

TEST_F(Authorisation, ACommandIsAnsweredOnceAndByItsTable) {
  install({"mtovraopensdkapi"});
  const QVariantMap answer{{"response_data", Archive::writeKeyed(APIResponse())}};
  for (const char* command : {"1", "getUserInfo", "AppInvitation"}) {
    answerAsMessenger(answer, command);
    sendCommand(command);
    answerAsMessenger(answer, command);
    answerAsMessenger(answer, command);
  }
  sendCommand("AddShare");
  answerAsMessenger({{"response_data", Archive::writeKeyed(KXPluginMetadata())}}, "AddShare");
  EXPECT_EQ(heard(), "SendStory, GetUserInfo, AppInvitation");
}

/// A kind that only a newer sender knows.
struct NewerText : MarvaneTextMessageObjV1 {
  const platform::RecordTable& recordTable() const override {
    static const auto table = platform::RecordTable::of<NewerText>("NewerText", &fields(), {});
    return table;
  }
};

const QString kContentLink =
    "marvane1000200300.content://kMarvaneReqContent/kMarvaneReqContent?kPastboardType=t";

MarvaneApiReqPtr contentRequest() {
  const auto text = std::make_shared<NewerText>();
  text->sText = "hello";
  const auto request = std::make_shared<MarvaneApiReq>();
  request->nPlatform = MarvanePlatform::tovra;
  request->arrMessage = {text, std::make_shared<MarvaneVideoMessageV1>()};
  return request;
}

TEST_F(Authorisation, ARequestForContentIsReadOnceAndItsRefusalAnswered) {
  using Api = MarvaneApiInterface;
  install({"mtovra", "marvaneapi.tovra.reqContent"});
  act([] { Pasteboard::general().setData("t", Api::dataWithMarvaneReqMessage(contentRequest())); });
  EXPECT_FALSE(open(QString(kContentLink).remove(".content")));
  EXPECT_TRUE(open(kContentLink));
  EXPECT_FALSE(open(kContentLink));
  EXPECT_EQ(listener->request->messagesOf<MarvaneTextMessageObjV1>().at(0)->sText, "hello");

  const QString type = queryOf(lastOpened())["kPastboardType"];
  const auto sent = get([&] { return Api::messageWithData(Pasteboard::general().data(type)); });
  EXPECT_EQ(sent->value(u"nRetCode"), -1);

  const auto image = std::make_shared<MarvaneImageMessageObjV1>();
  image->nType = MarvaneImageMessageObjV1::Source::data;
  listener->request->arrMessage = {image};
  const auto respond = [&] {
    return Api::sendRespMessageToMarvaneApp(MarvaneApiResp(listener->request));
  };
  EXPECT_EQ(get(respond), Api::Result::invalid);
  image->dataImage = picture();
  EXPECT_EQ(get(respond), Api::Result::sent);
}

TEST(MarvaneDataMgr, ANewKeyNeverTakesOneInUse) {
  MarvaneDataMgr store;
  const QString first = store.addObjectInDataMgr(contentRequest());
  EXPECT_EQ(store.addObjectInDataMgr(contentRequest()), "MarvaneApiReq_1");
  store.removeKeyFromDataMgr(first);
  EXPECT_EQ(store.addObjectInDataMgr(contentRequest()), "MarvaneApiReq_2");
}

QByteArray mutated(QByteArray bytes) {
  const auto below = [](qsizetype limit) {
    return static_cast<qsizetype>(base::random().below(limit));
  };
  for (qsizetype changes = below(4); changes > 0 && !bytes.isEmpty(); --changes) {
    const qsizetype at = below(bytes.size());
    const QByteArray insertions[] = {{},
                                     QByteArray(1, static_cast<char>(below(256))),
                                     QByteArray(1, "%&=#?/:"[below(7)]),
                                     bytes.mid(below(at + 1), 9)};
    bytes.replace(at, below(3), insertions[below(4)]);
  }
  return bytes;
}

TEST_F(Authorisation, MutatedLinksAndPasteboardsSignNobodyInAndRunNothing) {
  APIResponse response;
  const QString largeData = "com.marvane.mkx.api.apiLargeData";
  const QString view = "KX3B9DD86C://request_from_kx/view?title=5qCH6aKY&url=aGk=&file_type=";
  const std::tuple<QString, QString, QByteArray> samples[] = {
      {kOwn + "tzapp/mtovra/0?generalpastboard=1", kAnswerType, Archive::writeKeyed(kStranger)},
      {kOwn + "tzapp/mtovra/AddShare?generalpastboard=1", kAnswerType,
       Archive::writeKeyed(QVariantMap{{"response_data", Archive::writeKeyed(response)}})},
      {kOwn + "open.kx.test#cb=steal&serial=&access_token=00&openid=o&expires_in=9", "t", "x"},
      {kOwn + "open.kx.test/?#action=share&result=complete&response=%7B%22ret%22%3A0%7D", "t", "x"},
      {kContentLink, "t", MarvaneApiInterface::dataWithMarvaneReqMessage(contentRequest())},
      {view + "common", largeData,
       Archive::writeKeyed(QVariantMap{{"pictureArray", QVariantList{1, "a"}}})},
      {view + "news", largeData, Archive::writeKeyed(QVariantMap{{"previewimagedata", picture()}})},
      {"KX3B9DD86C://response_from_kx?error=0&error_description=aGk=", "t",
       KXApiMessage{std::make_shared<KXApiNewsObject>()}.archived()},
  };
  install({"mtovraopensdkapi"});
  authorize();
  KXApiInterfaceDelegate nobody;
  for (int round = 0; round < base::testing::seeds(2) * 125; ++round) {
    sendCommand("AddShare");
    phone.run([&] {
      for (const auto& [link, type, content] : samples) {
        const QByteArray bytes = mutated(content);
        (type == largeData ? Pasteboard(type) : Pasteboard::general()).setData(type, bytes);
        const Url url(QString::fromUtf8(mutated(link.toUtf8())));
        oauth->handleOpenURL(url);
        KXApiInterface::handleOpenURL(url, nobody);
        KXApiMessage::fromArchive(bytes);
      }
    });
  }
  EXPECT_TRUE(listener->request && listener->events.contains("AddShare")) << "nothing got through";
  EXPECT_TRUE(oauth->accessToken().isNull());
  EXPECT_TRUE(page->calls.filter("script ").isEmpty());
  EXPECT_TRUE(driver.sees("关闭"));
}

}  // namespace
