#include "base/Digest.h"
#include "platform/foundation/Pasteboard.h"
#include "platform/foundation/records/Archive.h"
#include "platform/foundation/records/Json.h"
#include "platform/foundation/text/Dates.h"
#include "sdk/openplatform/api/GraphRequests.h"
#include "sdk/openplatform/api/OpenApiCalls.h"
#include "sdk/openplatform/api/SocialCommands.h"
#include "sdk/openplatform/headimage/MWUiKit.h"
#include "sdk/openplatform/headimage/SetHeadImageViewController.h"
#include "sdk/openplatform/tests/PlatformTest.h"

namespace {

class Calls : public PlatformTest {
 protected:
  struct Answers : MWAPIRequestDelegate {
    void didResponse(MWAPIRequest&, const APIResponse& response) override { all << response; }
    QList<APIResponse> all;
  };

  Calls() {
    base::HttpResponse granted;
    home.run([&] { granted = home.web().answer({"POST", "/oauth2.0/grant"}); });
    token = platform::jsonObject(granted.body.c_str())["access_token"].toString();
    act([&] {
      oauth->marvaneDialogLogin(token, platform::now().addDays(1));
      calls = std::make_shared<OpenApiCalls>(oauth);
    });
    EXPECT_EQ(heard(), "login");
  }
  ~Calls() override {
    phone.run([&] {
      kept = nullptr;
      calls = nullptr;
    });
  }

  APIResponse send(const std::function<std::shared_ptr<MWAPIRequest>()>& make) {
    answers->all.clear();
    act([&] { EXPECT_TRUE(calls->sendAPIRequest(make(), answers)); });
    EXPECT_EQ(answers->all.size(), 1);
    return answers->all.value(0);
  }
  static std::shared_ptr<StorageUploadRequest> uploadOf(const QByteArray& file) {
    const auto upload = ZelVar_upload_photo_GET.make(
        {{"sha", base::toHex(base::sha1(file.toStdString())).c_str()}});
    upload->paramUploadData = file;
    return upload;
  }
  /// An object of the SDK that lives as long as the test.
  template <class T, class Argument>
  T& keep(const Argument& argument) {
    phone.run([&] { kept = std::make_shared<T>(argument); });
    return static_cast<T&>(*kept);
  }

  QString token;
  std::shared_ptr<OpenApiCalls> calls;
  std::shared_ptr<ui::Object> kept;
  const std::shared_ptr<Answers> answers = std::make_shared<Answers>();
};

TEST(MarvaneRequest, WritesFilesAsMultipartAndTextsAsAForm) {
  MarvaneRequest request{"https://h/p?x", "POST", {{"a", "1 &"}, {"filename", "f"}}};
  EXPECT_EQ(request.httpRequest().body, "a=1%20%26&filename=f");
  request.params["pic"] = QByteArray("JPG");
  EXPECT_EQ(request.httpRequest().body.replace("od2ER5ioefd682HE14eh2n82n9M7rEu2nH85XQY1", "B"),
            "--B\r\nContent-Disposition: form-data; name=\"a\"\r\n\r\n1 &\r\n"
            "--B\r\nContent-Disposition: form-data; name=\"pic\"; filename=\"f\"\r\n"
            "Content-Type: image/jpeg\r\n\r\nJPG\r\n--B--\r\n");
  request.method = "GET";
  EXPECT_EQ(request.httpRequest().url, "https://h/p?x&a=1%20%26&filename=f");
}

TEST_F(Calls, TheServiceAcceptsEachCallAndItsAnswerFindsItsMethod) {
  using C = OpenApiCalls;
  const std::pair<std::function<bool(C&, C::Params)>, const char*> cases[] = {
      {[](C& c, auto) { return c.getUserInfo(); }, "GetUserInfo"},
      {[](C& c, auto) { return c.getVipInfo(); }, "GetVipInfo"},
      {[](C& c, auto) { return c.getVipRichInfo(); }, "GetVipRichInfo"},
      {[](C& c, auto) { return c.getListAlbum(); }, "GetListAlbum"},
      {&C::getListPhotoWithParams, "GetListPhoto"},
      {&C::addAlbumWithParams, "AddAlbum"},
      {&C::uploadPicWithParams, "UploadPic"},
      {&C::addShareWithParams, "AddShare"},
      {&C::addOneBlogWithParams, "AddOneBlog"},
      {&C::addTopicWithParams, "AddTopic"},
      {&C::checkPageFansWithParams, "CheckPageFans"},
      {&C::matchNickTips, "MatchNickTips"},
      {&C::getIntimateFriends, "GetIntimateFriends"},
  };
  for (const auto& [call, name] : cases) {
    act([&] { call(*calls, {{"picture", picture()}}); });
    EXPECT_EQ(heard(), name);
    EXPECT_EQ(listener->response.serverCode(), 0) << name;
  }
  EXPECT_EQ(oauth->userNick, "KX 用户");

  act([&] {
    oauth->setUin("12");
    oauth->skey = "k";
    calls->getUserInfo();
  });
  const auto byAccount = sentTo("/api/user/get_simple_userinfo").at(0);
  EXPECT_EQ(platform::headerValue(byAccount.headers, "Cookie"), "_uin=12;_oskey=k;uin=12;skey=k;");
  EXPECT_FALSE(byAccount.url.contains(token));
}

TEST_F(Calls, FailuresAreToldInTheSDKsWords) {
  const std::pair<const char*, const char*> cases[] = {
      {R"({"ret":100014})", "0 3 请重新登录"},
      {R"({"ret":100032})", "0 8 传入参数有误"},
      {"{\"error_msg\":\"\xB4\xED\"}", "1 0 错"},
      {"false", "1 0 This operation can not be completed"},
      {"[1]", "1 0 服务器返回内容不正确"},
      {"{}", "1 0 服务器返回内容不正确"},
  };
  for (const auto& [body, expected] : cases) {
    answer("/user/get_vip_info", body);
    act([&] { calls->getVipInfo(); });
    const APIResponse& got = listener->response;
    EXPECT_EQ(QString("%1 %2 %3").arg(got.retCode).arg(got.detailRetCode).arg(got.errorMsg),
              expected);
  }
  heard();
  answer("/photo/upload_pic", R"({"ret":100030})");
  act([&] { calls->uploadPicWithParams({}); });
  EXPECT_EQ(heard(), "needs upload_pic");
}

TEST_F(Calls, NoAnswerFollowsACancelOrALogout) {
  act([&] {
    calls->addShareWithParams({{"userData", 1}});
    calls->addTopicWithParams({{"userData", 2}});
    EXPECT_TRUE(calls->cancel(1));
    EXPECT_FALSE(calls->cancel(3));
  });
  EXPECT_EQ(heard(), "AddTopic");
  EXPECT_EQ(listener->response.userData, 2);
  EXPECT_FALSE(sentTo("/shuoshuo/add_topic").at(0).body.contains("userData"));

  act([&] {
    EXPECT_FALSE(
        calls->sendAPIRequest(std::make_shared<MWAPIRequest>("http://h/", "GET"), answers));
    const auto upload = uploadOf("bytes");
    calls->sendAPIRequest(upload, answers);
    platform::Queue::main().after(0.05, [upload] { upload->cancel(); });
  });
  EXPECT_EQ(sentTo("/vlt_handler").size(), 1);
  EXPECT_TRUE(answers->all.isEmpty());
  act([&] {
    calls->getUserInfo();
    oauth->logout();
    EXPECT_FALSE(calls->getUserInfo());
  });
  EXPECT_EQ(heard(), "");
}

TEST_F(Calls, AFileGoesUpInBlocksAndComesDownAgain) {
  QByteArray file;
  for (int i = 0; file.size() < 600'000; ++i) file += QByteArray::number(i);
  file.truncate(600'000);
  const APIResponse uploaded = send([&] { return uploadOf(file); });
  EXPECT_EQ(uploaded.errorMsg, "操作成功");
  const auto blocks = sentTo("/vlt_handler");
  ASSERT_EQ(blocks.size(), 2);
  EXPECT_EQ(blocks[1].body.left(18).toHex(), "abcd9876000003e800000000000129140130");
  EXPECT_EQ(blocks[1].body.mid(344, 12).toHex(), "000927c000080000000127c0");

  const QVariant id = uploaded.jsonResponse["jsonResponse"].toMap()["data"].toMap()["file_id"];
  const auto download = [&] { return ZelVar_download_photo_GET.make({{"file_id", id}}); };
  EXPECT_TRUE(send(download).jsonResponse["data"] == file);
  send([&] { return ZelVar_delete_photo_GET.make({{"file_id", id}}); });
  EXPECT_EQ(send(download).detailRetCode, 8);

  send([] { return ZelVar_create_record_POST.make({{"key", "k"}, {"value", QByteArray("v")}}); });
  EXPECT_EQ(send([] {
              return ZelVar_get_record_GET.make({{"key", "k"}});
            }).jsonResponse["data"],
            "76");
}

TEST_F(Calls, ABadStorageReplyEndsTheUpload) {
  const QByteArray header = "abcd9876 00000000 00000000 00000005";
  const std::pair<QByteArray, int> cases[] = {
      {"abcd98", 7},          {header, 7},
      {header + "000000", 7}, {header + "00ffffffff", 7},
      {header + "03", 7},     {"abcd9876 00000009 00000000 00000000", 1},
      {header + "02", 12},    {header + "0000000001", 12},
  };
  for (const auto& [reply, code] : cases) {
    answer("/vlt_handler", QByteArray::fromHex(reply).toStdString());
    EXPECT_EQ(send([] { return uploadOf("bytes"); }).detailRetCode, code) << reply.data();
  }
}

TEST_F(Calls, ACommandGoesToTheAppWhenItIsNewEnoughElseToThePage) {
  auto& social = keep<SocialCommands>(oauth);
  const auto challenge = [&](const char* type) {
    return get(
        [&] { return social.sendChallenge({.receiver = "r", .type = type, .message = " hi "}); });
  };
  EXPECT_TRUE(challenge("pk"));
  EXPECT_THAT(page->calls.last().toStdString(), testing::StartsWith("html <!doctype html>"));
  navigate(kOwn + "AppChallenge/cancel?why=%E4%B8%8D");
  EXPECT_EQ(listener->response.detailRetCode, 2);
  EXPECT_EQ(listener->response.jsonResponse["why"], "不");

  install({"mtovraopensdkapi", "mtovraopensdkapi19"});
  EXPECT_TRUE(challenge("brag"));
  const QString name = lastOpened().path().section('/', 2, 2);
  act([&] {
    const platform::Pasteboard board(name);
    const QVariantMap sent = platform::Archive::read<>(board.data("tzappDataType")).toMap();
    EXPECT_EQ(sent["typeid"].toString() + sent["sendmsg"].toString(), "52hi");
    const QVariantMap reply{{"response_data", platform::Archive::writeKeyed(APIResponse())}};
    board.setData("tzappDataType", platform::Archive::writeKeyed(reply));
    oauth->handleOpenURL(Url(kOwn + "tzapp/mtovra/AppChallenge"));
    EXPECT_FALSE(board.exists());
  });
  EXPECT_EQ(heard(), "AppChallenge, AppChallenge");
  EXPECT_FALSE(challenge("PK"));
  EXPECT_TRUE(driver.sees("挑战炫耀"));
}

TEST_F(Calls, TheHeadPictureIsWhatTheSquareShows) {
  auto& kit = keep<MWUiKit>(calls);
  act([&] { kit.setUserHeadpic(ui::Image(QImage(3265, 2448, QImage::Format_Mono))); });
  EXPECT_EQ(listener->response.detailRetCode, 65536);

  QImage pixels(1600, 800, QImage::Format_RGB32);
  pixels.fill(Qt::red);
  QPainter(&pixels).fillRect(396, 0, 808, 800, Qt::blue);
  act([&] { kit.setUserHeadpic(ui::Image(pixels)); });
  EXPECT_TRUE(driver.sees("KX 用户"));
  setOnline(false);
  driver.tap("选取");
  driver.wait(0.6);
  EXPECT_TRUE(driver.sees("网络有问题，检查一下网络再重试:)"));
  screenshot("head-picture");
  setOnline(true);
  driver.tap("重试");
  driver.waitFor("设置成功");
  driver.wait(1.3);
  EXPECT_FALSE(driver.sees("取消"));

  const QByteArray body = sentTo("/user/set_user_face").at(0).body;
  const QImage cut = QImage::fromData(body.mid(body.indexOf("\x89PNG")));
  ASSERT_EQ(cut.size(), QSize(640, 640));
  EXPECT_EQ(cut.pixelColor(0, 0), Qt::blue);
  EXPECT_EQ(cut.pixelColor(639, 639), Qt::blue);
  EXPECT_EQ(listener->response.errorMsg, "操作成功");
}

TEST_F(Calls, TheAppMayShowTheHeadPicturePageItself) {
  auto& kit = keep<MWUiKit>(calls);
  const ui::Image image(QImage(80, 80, QImage::Format_RGB32));
  act([&] {
    listener->shown = kit.getHeadImageViewController(image);
    EXPECT_FALSE(kit.setUserHeadpic(image));
    phone.window().rootController()->present(listener->shown, false);
  });
  driver.tap("取消");
  driver.wait(1);
  EXPECT_FALSE(listener->shown);
  EXPECT_TRUE(get([&] { return kit.setUserHeadpic(image); }));
}

TEST_F(Calls, AWindowThatWasHiddenUnderTheHeadPicturePageStaysHidden) {
  auto& kit = keep<MWUiKit>(calls);
  std::shared_ptr<ui::Window> below;
  act([&] {
    below = std::make_shared<ui::Window>();
    below->makeKeyAndVisible();
    kit.setUserHeadpic(ui::Image(QImage(80, 80, QImage::Format_RGB32)));
    below->setHidden(true);
  });
  driver.tap("取消");
  driver.wait(1);
  act([&] {
    EXPECT_TRUE(below->isHidden());
    below = nullptr;
  });
}

TEST(SetHeadImageViewController, CutsALongNickBetweenCharacters) {
  const std::pair<QString, QString> cases[] = {
      {QString(24, 'a'), QString(24, 'a')},
      {QString(25, 'a'), QString(23, 'a') + "…"},
      {QString(20, 'a') + "😀b", QString(20, 'a') + "…"},
  };
  for (const auto& [nick, shown] : cases) {
    EXPECT_EQ(SetHeadImageViewController::truncated(nick, 24), shown);
  }
}

}  // namespace
