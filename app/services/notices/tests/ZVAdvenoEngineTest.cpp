#include "app/services/notices/ZVAdvenoEngine.h"

#include <fstream>

#include "app/testing/AppTest.h"
#include "base/Clock.h"
#include "platform/foundation/records/Archive.h"
#include "sdk/link/wire/AdBanner.h"
#include "service/access/AccessServer.h"
#include "service/web/Web.h"

namespace {

using platform::Error;
using Engine = ZVAdvenoEngine;

class Operations : public app::testing::AppTest {
 protected:
  void place(const char* name, const char* content) {
    std::filesystem::create_directories(world.home.folder() / "operations");
    std::ofstream(world.home.folder() / "operations" / name) << content;
  }
  auto ratings() { return phone.await<Error, Engine::RatingModels>(&Engine::getRatingStrategy); }
};

TEST_F(Operations, ARatingPolicyIsReadFromItsExtraDataAlsoAfterArchiving) {
  place("2491.json", R"([{"adid": "r1", "extdata": "{\"on_off\": 1, \"forced2show\": \"2\",)"
                     R"(\"version\": \"7\", \"title\": 5, \"item1_link\": \"\",)"
                     R"(\"item2_link\": \"https://a.test\", \"item2_code\": 9}"}])");
  const auto [error, models] = ratings();
  ASSERT_EQ(models.size(), 1);
  const auto policy =
      platform::Archive::readRecord<ZVRatingPolicyModel>(platform::Archive::write(*models[0]));
  ASSERT_TRUE(policy);
  EXPECT_TRUE(policy->isOn() && policy->showNextTime() && !policy->showAtOnce());
  EXPECT_EQ(policy->version(), 7);
  EXPECT_TRUE(policy->title().isNull());
  ASSERT_EQ(policy->buttons().size(), 1);
  EXPECT_EQ(policy->buttons()[0].statCode, 9);
}

TEST_F(Operations, ASplashOfTheBoardRunsFromNowOn) {
  place("2428.json", R"([{"extdata": "{\"image_1242_2208\": \"\", \"image_1080_1920\": \"U\",)"
                     R"(\"flashscreentime\": \"2500\"}"}])");
  const auto [error, models] = phone.await<Error, Engine::SplashModels>(&Engine::getSplashStrategy);
  ASSERT_EQ(models.size(), 1);
  EXPECT_EQ(models[0]->serverUrl, "U");
  EXPECT_EQ(models[0]->showDuration(), 2.5);
  const int64_t now = phone.get([] { return base::clock().wallSeconds(); });
  EXPECT_TRUE(models[0]->startTime < now && now < models[0]->endTime);
}

TEST_F(Operations, OnlyAWrappedResponseCounts) {
  const struct {
    const char* body;
    bool fails;
    int models;
  } cases[] = {
      {R"(datapack({"data":{"2491":{"items":[{},{}]}}});)", false, 2},
      {R"(datapack({"data":{"2491":{"items":3}}});)", false, 0},
      {R"({"data":{"2491":{"items":[{}]}}})", true, 0},
      {"datapack();", true, 0},
      {");datapack(", true, 0},
  };
  for (const auto& given : cases) {
    world.home.web().add("/fcg-bin/fcg_get_multiple_strategy", [&](const base::HttpRequest& query) {
      EXPECT_EQ(query.query("uin"), std::to_string(phone.user()));
      EXPECT_TRUE(query.target.find("%2Cnetenv%7Cconn_4G") != std::string::npos);
      return base::HttpResponse{.status = 500, .body = given.body};
    });
    const auto [error, models] = ratings();
    EXPECT_EQ(static_cast<bool>(error), given.fails) << given.body;
    EXPECT_EQ(models.size(), given.models) << given.body;
  }
}

TEST_F(Operations, TheSplashRequestHasItsLayoutAndADamagedResponseIsAnError) {
  QByteArray sent;
  world.home.access().addService(NS_MOBILE_AD_BANNER::kCommand,
                                 [&](uint64_t, const std::string& request) {
                                   sent = QByteArray::fromStdString(request);
                                   return "damaged";
                                 });
  ZVSplashPolicyStat report;
  report.spId = "a";
  report.showCount = 3;
  report.shutCount = 1;
  const auto [error, models] = phone.await<Error, Engine::SplashModels>(
      [&](auto done) { Engine::getSplashPolicyWithReportData(&report, done); });

  EXPECT_EQ(error.text, "解包失败");
  // Worked out by hand: one report, four zeros, the unknown place, two empty lists, the board.
  EXPECT_TRUE(
      sent.endsWith(QByteArray::fromHex("0a 09 0001 0a 060161 1003 2c 3001 4c 5c 6c 0b"
                                        "1c 2c 3c 4c"
                                        "5a 0235a4e900 1235a4e900 2002 32ff676980 0b"
                                        "690c 790c 81097c 0b")))
      << sent.toHex().toStdString();
  EXPECT_TRUE(sent.contains("hostuin") && sent.contains("int64"));
}

}  // namespace
