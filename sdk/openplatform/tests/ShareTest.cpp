#include "platform/foundation/Pasteboard.h"
#include "platform/foundation/files/Files.h"
#include "platform/foundation/records/Archive.h"
#include "sdk/openplatform/common/HXAppidConvert.h"
#include "sdk/openplatform/config/ConfigManager.h"
#include "sdk/openplatform/objects/KXApiDatastore.h"
#include "sdk/openplatform/share/KXApi.h"
#include "sdk/openplatform/share/KXApiInterface.h"
#include "sdk/openplatform/share/KXApiMessageAndUrlConverter.h"
#include "sdk/openplatform/share/KXApiTask.h"
#include "sdk/openplatform/tests/PlatformTest.h"
#include "sdk/openplatform/web/MWWebViewKit.h"

namespace {

using Result = KXApiSendResult;
using Type = KXApiMessage::Type;
using openplatform::ConfigManager;
using testing::HasSubstr;

constexpr auto kLimitPath = "/cgi-bin/mwconn_share/check_app_limit.cgi";

template <class Object>
std::shared_ptr<Object> made(const std::function<void(Object&)>& fill = [](Object&) {}) {
  const auto object = std::make_shared<Object>();
  object->title = "标题";
  fill(*object);
  return object;
}

std::shared_ptr<KXApiNewsObject> news(const QString& url = "https://cloud.test/share/k?a=1&b") {
  return made<KXApiNewsObject>([&](auto& card) { card.url = platform::Url(url); });
}

KXApiObjectPtr image(qsizetype bytes) {
  return made<KXApiImageObject>([&](auto& object) { object.data = QByteArray(bytes, 'x'); });
}

KXApiObjectPtr text(qsizetype length = 5) {
  return made<KXApiTextObject>([&](auto& object) { object.text = QString(length, 'x'); });
}

class Share : public PlatformTest {
 protected:
  struct Results : KXApiInterfaceDelegate, platform::ApplicationDelegate {
    bool openURL(const Url& url, const QVariantMap&) override {
      return KXApiInterface::handleOpenURL(url, *this);
    }
    void onResp(const SendMessageToKXResp& response) override { told << response.result; }
    void onReq(const GetMessageFromKXReq&) override { told << "pick"; }
    void onReq(const ShowMessageFromKXReq& request) override { shown = request.message; }
    void isOnlineResponse(const QMap<QString, bool>& byUin) override { online = byUin; }

    QStringList told;
    KXApiObjectPtr shown;
    QMap<QString, bool> online;
  };

  Share() {
    phone.run([&] { platform::Application::shared()->setDelegate(results); });
  }
  Result send(const KXApiObjectPtr& object, Type type = Type::share) {
    return get([&] { return KXApi::sendMessage({object, type}); });
  }
  bool open(const QString& link) {
    return get([&] { return platform::Application::shared()->openUrl(Url(link)); });
  }
  std::string told() { return std::exchange(results->told, {}).join(' ').toStdString(); }

  const std::shared_ptr<Results> results = std::make_shared<Results>();
};

TEST(HXAppidConvert, GivesBothFormsOfANumber) {
  const std::pair<const char*, const char*> cases[] = {{"000123", "123 KX0000007B"},
                                                       {"100393032", "100393032 KX25397024"},
                                                       {"4294967295", "4294967295 KXFFFFFFFF"},
                                                       {"4294967296", ""},
                                                       {"12a4", ""}};
  for (const auto& [given, expected] : cases) {
    const auto ids = HXAppidConvert::withAppId(given);
    EXPECT_EQ(ids ? ids->connectionAppId + ' ' + ids->mkxAppId : "", expected);
  }
}

TEST(URLTools, EachRuleReadsAQueryInItsOwnWay) {
  using namespace openplatform;
  const QString query = "a=1&b&=2&%41=%42&c=x=y&d=&e=%zz&a=3";
  EXPECT_EQ(
      parseQuery(query, kRawQuery),
      (openplatform::Fields{{"a", "3"}, {"%41", "%42"}, {"c", "x=y"}, {"d", ""}, {"e", "%zz"}}));
  EXPECT_EQ(parseQuery(query, kStrictQuery),
            (openplatform::Fields{{"a", "3"}, {"A", "B"}, {"d", ""}}));
  EXPECT_EQ(parseQuery(query, kLoginQuery),
            (openplatform::Fields{{"a", "3"}, {"%41", "B"}, {"c", "x"}, {"d", ""}}));
}

TEST_F(Share, RegisteringAsksTwiceAndLeavesOtherAppsInTheList) {
  EXPECT_EQ(requests.size(), 2);
  EXPECT_EQ(queryOf(Url(sentTo("/kxsarvoopen/openapi/policy_conf").at(0).url))["sdkv"], "2.9");
  KXPluginMetadata other;
  other.bundleIdentifier = other.scheme = "other";
  act([&] { KXApiDatastore::registerWithMetadata(other); });
  restart();

  QStringList schemes;
  act([&] {
    const QString name = "com.marvane.mkx.api.registerAppPlugin";
    const auto list =
        platform::Archive::readRecord<KXDataArray>(platform::Pasteboard(name).data(name));
    for (const QByteArray& entry : list->array) {
      schemes << platform::Archive::readRecord<KXPluginMetadata>(entry)->scheme;
    }
  });
  EXPECT_EQ(schemes, (QStringList{"KX3B9DD86C", "other"}));
}

TEST_F(Share, SettingsOutliveFailedRefreshesAndADamagedFileIsRepaired) {
  const auto usesPage = [&] {
    restart();
    return get([] { return ConfigManager::GetInstance().usesWebSharePage(); });
  };
  EXPECT_FALSE(usesPage());
  answer(kLimitPath, R"({"ret":0,"subcode":0})");
  EXPECT_TRUE(usesPage());
  answer(kLimitPath, R"({"ret":1,"subcode":5})");
  EXPECT_TRUE(usesPage());
  answer(kLimitPath, "no json");
  requests.clear();
  EXPECT_TRUE(usesPage());
  EXPECT_EQ(sentTo(kLimitPath).size(), 3);

  act([] { platform::files::replace(platform::documentsFolder() + "/MWSdkConfig.plist", "<pl"); });
  answer("/kxsarvoopen/openapi/policy_conf",
         R"({"Common_frequency":2,"Common_SSO_TovraSchema":7})");
  EXPECT_FALSE(usesPage());
  EXPECT_EQ(get([] { return ConfigManager::GetInstance().config()["CommonSSOTovraSchema"]; }),
            "mkx");
  for (const qsizetype refreshes : {0, 1}) {
    requests.clear();
    driver.wait(3700);
    act([] { ConfigManager::GetInstance().updateConfig(); });
    EXPECT_EQ(sentTo("/kxsarvoopen/openapi/policy_conf").size(), refreshes);
  }
  requests.clear();
  machine.setWallMs(machine.clock().wallMs() - 365 * 86'400'000LL);
  act([] { ConfigManager::GetInstance().updateConfig(); });
  EXPECT_EQ(sentTo("/kxsarvoopen/openapi/policy_conf").size(), 1);
}

TEST_F(Share, TheServerSwitchesTheReportsOffAndOnAgain) {
  for (const int enabled : {0, 1}) {
    answer("/kxsarvoopen/openapi/policy_conf",
           "{\"Common_ta_enable\":" + std::to_string(enabled) + "}");
    restart();
    const auto kx = installKX();
    requests.clear();
    EXPECT_EQ(get([] { return KXApiInterface::SendReqToTovra({news()}); }), Result::sent);
    const qsizetype reports =
        sentTo("/cgi-bin/appstage/mstats_report").size() + sentTo("/code.cgi").size();
    EXPECT_EQ(reports > 0, enabled == 1);
  }
}

TEST_F(Share, ALinkAndAPictureArriveAndTheirResultsComeBack) {
  const auto kx = installKX();
  const auto card = news();
  card->description = "两个 & 三个";
  card->previewImageData = picture();
  EXPECT_EQ(get([&] { return KXApiInterface::SendReqToTovra({card}); }), Result::sent);
  const companions::Request link = kx->requests().at(0);
  EXPECT_EQ(link.text + link.link, card->description + card->url.text());
  EXPECT_EQ(link.thumbnail, picture());
  Fields query = openplatform::parseQuery(link.url.query(), openplatform::kRawQuery);
  query.remove("description");
  query.remove("url");
  EXPECT_EQ(query, (Fields{{"src_type", "app"},
                           {"version", "1"},
                           {"callback_type", "scheme"},
                           {"callback_name", "KX3B9DD86C"},
                           {"title", "5qCH6aKY"},
                           {"thirdAppDisplayName", "WmVsdmFy"},
                           {"file_type", "news"},
                           {"objectlocation", "pasteboard"},
                           {"shareType", "1"},
                           {"generalpastboard", "1"},
                           {"cflag", "0"}}));
  EXPECT_EQ(queryOf(Url(sentTo("/cgi-bin/appstage/mstats_report").at(0).url))["report_type"], "10");
  EXPECT_THAT(queryOf(Url(sentTo("/code.cgi").at(0).url))["data"].toStdString(),
              HasSubstr("appid=1000200300&share_type=4&platform=2"));

  kx->setConduct(Conduct::refuse);
  EXPECT_EQ(send(image(5 << 20)), Result::sent);
  EXPECT_EQ(kx->requests().at(1).picture.size(), 5 << 20);
  EXPECT_EQ(told(), "0 -4");
}

TEST_F(Share, EachRefusalHasItsCode) {
  const QStringList kx{"mkx", "mkxapi", "mkxopensdkapiV2"};
  const auto chat = made<KXApiWPAObject>([](auto& object) { object.uin = "12"; });
  const auto favourite = news();
  favourite->cflag = KXApiObject::kToFavourites;
  const struct {
    QStringList schemes;
    KXApiObjectPtr object;
    Type type;
    Result result;
    QString opens = {};
  } cases[] = {
      {{}, text(), Type::share, Result::notInstalled},
      {{"https"}, news(), Type::share, Result::sent, "https://cloud.test/api/check?"},
      {{"mkx", "mkxapi", "mkxbrowser"},
       news(),
       Type::shareToTovra,
       Result::sent,
       "mkxbrowser://url=https://cloud.test/api/check2?"},
      {{"mkx"}, text(), Type::share, Result::notSupported},
      {kx, text(), Type::shareResult, Result::badMessageType},
      {kx, nullptr, Type::share, Result::noContent},
      {kx, text(1536), Type::share, Result::sent, "mkxapi://share/to_fri?"},
      {kx, text(1537), Type::share, Result::badContent},
      {kx, image((5 << 20) + 1), Type::share, Result::badContent},
      {kx, news("https://" + QString(1017, 'x')), Type::share, Result::badContent},
      {kx, made<KXApiResultObject>(), Type::showResponse, Result::badContent},
      {kx, text(), Type::shareToTovra, Result::tovraNoText},
      {kx, image(1), Type::shareToTovra, Result::tovraNoImage},
      {kx, text(), Type::shareToGroupTribe, Result::notSupported},
      {{"https"}, chat, Type::share, Result::notSupported, "https://cloud.test/store/kx"},
      {{"mkxwpa"}, chat, Type::share, Result::sent, "mkxwpa://im/chat?"},
      {kx, favourite, Type::share, Result::errorPageShown},
  };
  for (const auto& [schemes, object, type, result, opens] : cases) {
    SCOPED_TRACE(&schemes - &cases[0].schemes);
    install(schemes);
    const qsizetype before = get([] { return opener().opened().size(); });
    EXPECT_EQ(send(object, type), result);
    const QString opened = get([&] { return opener().opened().value(before).text(); });
    EXPECT_EQ(opens.isNull() ? opened : opened.left(opens.size()), opens);
    install(schemes, false);
  }
  EXPECT_TRUE(driver.sees("出错提示"));
  EXPECT_THAT(get([] {
                return *platform::files::read(platform::documentsFolder() + "/KXApi.log");
              }).toStdString(),
              HasSubstr("param error: url is too long\n"));

  install(kx);
  act([] { KXApiDatastore::instance().scheme = {}; });
  EXPECT_EQ(send(text()), Result::notRegistered);
}

TEST_F(Share, NothingIsOpenedWhenThePasteboardRefusesThePicture) {
  const auto kx = installKX();
  act([] { platform::files::replace(platform::rootFolder() + "/pasteboards/general", "a file"); });
  EXPECT_EQ(send(image(9)), Result::failed);
  EXPECT_TRUE(kx->requests().isEmpty());
}

TEST_F(Share, APreviewAddressIsFetchedFirstAndOnlyOnce) {
  const auto kx = installKX();
  for (const QByteArray& served : {picture(), QByteArray("no picture")}) {
    answer("/preview", served.toStdString());
    const auto card = news();
    card->previewImageURL = Url("https://cloud.test/preview");
    EXPECT_EQ(send(card), Result::pending);
  }
  ASSERT_EQ(kx->requests().size(), 2);
  EXPECT_EQ(kx->requests()[0].thumbnail, picture());
  EXPECT_TRUE(kx->requests()[1].thumbnail.isEmpty());

  answer("/kxsarvoopen/upload_share_image", R"({"result":{"url":"https://cloud.test/up"}})");
  const auto card = news();
  card->previewImageData = picture({400, 200});
  act([&] { KXApiTask::uploadPreview({card}); });
  EXPECT_EQ(queryOf(kx->requests().last().url)["previewimageUrl"],
            QByteArray("https://cloud.test/up").toBase64());
  const QByteArray body = sentTo("/kxsarvoopen/upload_share_image").at(0).body;
  EXPECT_EQ(QImage::fromData(body.mid(body.indexOf("\xFF\xD8"))).size(), QSize(140, 140));
}

TEST_F(Share, ALinkGoesWithoutItsPreviewWhileTheNetworkIsTaken) {
  const auto kx = installKX();
  answer("/preview", picture().toStdString());
  const auto card = news();
  card->previewImageURL = Url("https://cloud.test/preview");
  act([&] {
    KXApiInterface::getKXUinOnlineStatues({"11"}, results);
    EXPECT_EQ(KXApi::sendMessage({card}), Result::pending);
  });
  ASSERT_EQ(kx->requests().size(), 1);
  EXPECT_TRUE(kx->requests()[0].thumbnail.isEmpty());
}

TEST_F(Share, PresenceIgnoresSurplusAndShortParts) {
  answer("/getonline", "online[0]=1;short;online[2]=0;online[3]=1;");
  act([&] { KXApiInterface::getKXUinOnlineStatues({"11", "22", "33"}, results); });
  EXPECT_EQ(results->online, (QMap<QString, bool>{{"11", true}, {"33", false}}));
}

TEST_F(Share, RequestsOfTheMessengerReachTheDelegate) {
  install({"mkx", "mkxapi"});
  act([] {
    KXApiDatastore::setApiLargeData({{"file_data", QByteArray("jpg")}, {"previewimagedata", 7}});
  });
  EXPECT_TRUE(open("KX3B9DD86C://request_from_kx/view?file_type=img&title=5qCH6aKY"));
  const auto* const shown = results->shown->as<KXApiImageObject>();
  EXPECT_EQ(shown->title + shown->data + shown->previewImageData, "标题jpg");

  EXPECT_TRUE(open("KX3B9DD86C://request_from_kx/pick?version=1"));
  EXPECT_FALSE(open("KX3B9DD86C://response_from_kx"));
  EXPECT_EQ(told(), "pick");
  EXPECT_EQ(get([] { return KXApiInterface::sendResp(GetMessageFromKXResp{text()}); }),
            Result::sent);
  EXPECT_EQ(queryOf(lastOpened())["messagetype"], "responsefromapp");
}

TEST_F(Share, AStoredMessageComesBackAsItsNearestKnownKind) {
  const auto tribe = made<KXApiGroupTribeImageObject>([](auto& object) { object.data = "jpg"; });
  const auto stored = get([&] {
    KXApiDatastore::setApiMessage(KXApiMessage{tribe, Type::shareToGroupTribe});
    const auto read = [](const QString& link) {
      return KXApiMessageAndUrlConverter::messageWithUrlUsedClipboard(platform::Url(link));
    };
    EXPECT_FALSE(read("app://request_from_kx/view?NeedToGetData=false"));
    return read("app://request_from_kx/view?NeedToGetData=true").value();
  });
  EXPECT_EQ(stored.type, Type::shareToGroupTribe);
  ASSERT_TRUE(stored.object->isExactly<KXApiImageObject>());
  EXPECT_EQ(stored.object->as<KXApiImageObject>()->data, "jpg");
}

class WebShare : public Share {
 protected:
  WebShare() {
    act([] {
      ConfigManager::GetInstance().updateServerSDKWebKXShare(ConfigManager::WebShare::allowed);
    });
  }
};

TEST_F(WebShare, ThePageUploadsThePictureAndItsResultComesBackOnce) {
  const auto card = news();
  card->title = QString(38, 'x') + "😀😀";
  card->previewImageData = picture();
  EXPECT_EQ(send(card), Result::sent);
  screenshot("web-share");
  const Fields query = queryOf(pageUrl());
  EXPECT_EQ(pageUrl().path(), "/open/connect/widget/mobile/kxshare/index.html");
  EXPECT_EQ(query["title"], QString(38, 'x'));
  EXPECT_EQ(query["shareType"] + ' ' + query["targeturl"], "2 " + card->url.text());

  EXPECT_FALSE(navigate("openjsbridge://uploadImage?openid=o%22&context=7&url=http%3A%2F%2Fevil"));
  const QByteArray body = sentTo("/cgi-bin/mwconn_share/upload_share_image").at(0).body;
  EXPECT_THAT(body.toStdString(),
              HasSubstr("name=\"share_image\"; filename=\"o%22_2_image.jpg.jpg\""
                        "\r\nContent-Type: image/jpg\r\n\r\n\xFF\xD8"));
  EXPECT_EQ(page->calls.last(),
            R"(script uploadImageCallback({"context":"7","data":{"ret":0,"retcode":0}}))");

  navigate(kOwn + "open.kx.test/?#action=share&result=complete&response=%7B%22ret%22%3A0%7D");
  EXPECT_FALSE(driver.sees("关闭"));
  EXPECT_EQ(told(), "0");
}

TEST_F(WebShare, ThePageHearsWhyAnUploadFailed) {
  const auto card = news();
  card->previewImageData = picture();
  send(card);
  setOnline(false);
  navigate("openjsbridge://uploadImage?openid=o");
  EXPECT_THAT(page->calls.last().toStdString(), HasSubstr(R"("msg":"HttpErrorDomain -1009")"));
}

TEST_F(WebShare, ClosingReportsWhatThePageHasSaid) {
  for (const bool completed : {false, true}) {
    send(text());
    if (completed) navigate("openjsbridge://updateShareResult?ret=0");
    driver.tap("关闭");
    driver.wait(1);
  }
  EXPECT_EQ(told(), "-4 0");

  send(text());
  act(MWWebViewKit::closeAllWindows);
  EXPECT_FALSE(driver.sees("关闭"));
}

TEST_F(WebShare, ThePageDrivesItsWindowByTheSixMethodsOnly) {
  send(text());
  navigate("MWWebViewKit://setNavigationTitle-/a%2Fb");
  navigate("mwwebviewkit://setRightNavigationBarButton-bindingJS-/Go/go(%22%2F%22)");
  EXPECT_FALSE(navigate("MWWebViewKit://openWithUrl-webTitle-delegate-/https%3A%2F%2Fevil"));
  EXPECT_TRUE(driver.sees("a/b"));
  driver.tap("Go");
  EXPECT_EQ(page->calls.last(), "script go(\"/\")");

  navigate("openjsbridge://updateSDKWebShare?appid=1&sdkWebShare=0");
  EXPECT_TRUE(get([] { return ConfigManager::GetInstance().usesWebSharePage(); }));
  navigate("openjsbridge://updateSDKWebShare?appid=1000200300&sdkWebShare=0");
  EXPECT_FALSE(get([] { return ConfigManager::GetInstance().usesWebSharePage(); }));
  navigate("MWWebViewKit://doCloseWithNotAnimation");
  EXPECT_EQ(told(), "-4");
}

struct PageEnd : ui::Object, MWWebViewKitDelegate {
  void didFinishedWithError(const platform::Error&) override { ++count; }
  int count = 0;
};

TEST_F(Share, TheAppMayShowAWebPageItself) {
  const auto end = std::make_shared<PageEnd>();
  std::shared_ptr<MWWebViewKit> kit;
  ui::ViewController* root = nullptr;
  act([&] {
    root = phone.window().rootController().get();
    kit = std::make_shared<MWWebViewKit>();
    root->present(kit->getViewControllerWithUrl("https://cloud.test/social/", "Tovra", end), false);
  });
  EXPECT_EQ(pageUrl().path(), "/social");
  navigate("MWWebViewKit://setNavigationBarHidden-animated-/1/0");
  EXPECT_EQ(end->count, 0);
  act([&] { root->presented()->dismiss(false); });
  EXPECT_EQ(end->count, 1);
  phone.run([&] { kit = nullptr; });
}

}  // namespace
