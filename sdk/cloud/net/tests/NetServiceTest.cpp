#include "sdk/cloud/net/xpNetService.h"

#include <gtest/gtest.h>

#include "base/Simulation.h"
#include "sdk/cloud/net/testing/ScriptedContext.h"
#include "sdk/cloud/net/xpToolkit.h"
#include "sdk/cloud/protocol/clipboard.pb.h"

namespace {

using cloud::testing::ScriptedContext;
using Request = zelvar::ClipBoardDownloadMsgReq;
using Response = zelvar::ClipBoardDownloadMsgRsp;

constexpr cloud::Command<Request, Response> kFetch{"clip_board", 13002};

class NetService : public testing::Test {
 protected:
  struct Outcome {
    int code = 1;
    std::shared_ptr<const Response> response;
    int calls = 0;
  };

  NetService() {
    machine.call(phone, [this] {
      context = std::make_shared<ScriptedContext>();
      cloud::registerContext(context);
    });
  }

  void send(Outcome& outcome) {
    xpNetService::sendRecv(
        kFetch, std::make_unique<Request>(), [&](int code, const auto& response) {
          outcome = {.code = code, .response = response, .calls = outcome.calls + 1};
        });
  }

  base::Simulation machine{1};
  base::Simulation::Program phone = machine.start("phone");
  std::shared_ptr<ScriptedContext> context;
};

TEST_F(NetService, TellsEachFailureFromTheOthers) {
  struct Case {
    const char* name;
    int transportCode;
    const char* bytes;
    int code;
    bool hasResponse;
  };
  const Case cases[] = {
      {"a code of the service", 1019, "", 1019, true},
      {"a response without the body", 0, "", 0, true},
      {"bytes that are no response", 0, "\xff\xff\xff", cloud::responseNotRead, false},
  };
  for (const Case& c : cases) {
    Outcome outcome;
    machine.call(phone, [&] {
      context->on(13002, [&](const auto&, int& code) {
        code = c.transportCode;
        return std::string(c.bytes);
      });
      send(outcome);
      EXPECT_EQ(outcome.calls, 0) << c.name;
    });
    machine.run();
    EXPECT_EQ(outcome.calls, 1) << c.name;
    EXPECT_EQ(outcome.code, c.code) << c.name;
    EXPECT_EQ(outcome.response != nullptr, c.hasResponse) << c.name;
  }
}

TEST_F(NetService, AnswersAtOnceWhenNobodyIsSignedIn) {
  Outcome outcome;
  machine.call(phone, [&] {
    context->uin = 0;
    send(outcome);
    EXPECT_EQ(outcome.calls, 1);
  });
  EXPECT_EQ(outcome.code, cloud::notSignedIn);
  EXPECT_EQ(outcome.response, nullptr);
  EXPECT_TRUE(context->sent.empty());
}

TEST_F(NetService, KeepsAResponseFromWhoeverSignsInNext) {
  const std::function<void()> changes[] = {
      [&] { context->uin = 0; }, [&] { context->uin = 10'002; },
      [&] { cloud::endLogin(); },  // and the same user again
  };
  for (const auto& change : changes) {
    Outcome outcome;
    machine.call(phone, [&] {
      context->uin = 10'001;
      context->on<Request, Response>(13002, [](const Request&, Response& response) {
        response.set_server_version(5);
        return 0;
      });
      context->holding = true;
      send(outcome);
      change();
      context->release();
    });
    machine.run();
    EXPECT_EQ(outcome.calls, 1);
    EXPECT_EQ(outcome.code, cloud::notSignedIn);
    EXPECT_EQ(outcome.response, nullptr);
  }
}

TEST_F(NetService, SendsAHeadOnlyWhenThereIsSomethingToTell) {
  const auto headOf = [](const ScriptedContext::Sent& sent) {
    zelvar::ExtReqHead head;
    Request request;
    EXPECT_TRUE(zelvar::unpackRequest(sent.bytes, 13002, &head, request));
    return head;
  };
  Outcome outcome;
  machine.call(phone, [&] {
    send(outcome);
    context->openId = "open";
    send(outcome);
    context->loginType = 1;
    send(outcome);
    context->openId.clear();
    cloud::setCurrentGroup(cloud::currentLogin(), 77);
    send(outcome);
  });
  machine.run();
  ASSERT_EQ(context->sent.size(), 4u);
  EXPECT_EQ(context->sent[0].command, "zelvar.clip_board.13002");
  EXPECT_EQ(headOf(context->sent[0]).ByteSizeLong(), 0u);

  const zelvar::TokenInfo byKey = headOf(context->sent[1]).token_info();
  EXPECT_EQ(byKey.token_type(), zelvar::TOKEN_TYPE_OPEN_KEY);
  EXPECT_EQ(byKey.open_key(), "key");
  EXPECT_FALSE(byKey.has_access_token());

  const zelvar::TokenInfo byToken = headOf(context->sent[2]).token_info();
  EXPECT_EQ(byToken.token_type(), zelvar::TOKEN_TYPE_ACCESS_TOKEN);
  EXPECT_EQ(byToken.access_token() + byToken.refresh_token(), "accessrefresh");
  EXPECT_FALSE(byToken.has_open_key());

  const zelvar::ExtReqHead forGroup = headOf(context->sent[3]);
  EXPECT_FALSE(forGroup.has_token_info());
  EXPECT_EQ(forGroup.group_info().group_id(), 77u);
  EXPECT_EQ(forGroup.group_info().uin(), 10'001u);
  EXPECT_TRUE(forGroup.group_info().has_user_type());
}

TEST(Toolkit, FindsTheCategoryByTheExtension) {
  const std::pair<const char*, int> cases[] = {
      {"plan.DOCX", 1},   {"a.b.jpeg", 2}, {"song.flac", 3}, {"film.3gp", 4},
      {"noextension", 5}, {"ends.", 5},    {"a.jpg2", 5},    {"", 5},
  };
  for (const auto& [name, category] : cases)
    EXPECT_EQ(xpToolkit::file_type(name), category) << name;
}

}  // namespace
