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

TEST_F(NetService, NamesEachRequestAndTellsWhoSendsIt) {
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
  const zelvar::ExtReqHead plain = headOf(context->sent[0]);
  EXPECT_EQ(plain.request_name().size(), 36u);
  EXPECT_FALSE(plain.has_token_info() || plain.has_group_info());
  EXPECT_NE(headOf(context->sent[1]).request_name(), plain.request_name());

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

/// Each step is a request of a list or a change, as the service answers it at some revision. The
/// responses arrive in the order that `arrivals` tells.
TEST_F(NetService, ShowsListsInTheOrderOfTheServicesStates) {
  struct Step {
    char kind;  // l: list, r: list that is refused, c: change, o: any other request
    uint64_t revision;
  };
  const struct {
    const char* name;
    std::vector<Step> steps;
    std::vector<size_t> arrivals;
    std::vector<std::string> heard;
  } cases[] = {
      {"in order", {{'l', 5}, {'l', 6}}, {0, 1}, {"l5", "l6"}},
      {"another order of one state", {{'l', 5}, {'l', 5}}, {1, 0}, {"l5", "l5"}},
      {"an overtaken list is requested again", {{'l', 5}, {'l', 6}}, {1, 0}, {"l6", "l9"}},
      {"so is one that was refused", {{'r', 5}, {'l', 6}}, {1, 0}, {"l6", "r9"}},
      {"an overtaken change is too late", {{'c', 5}, {'l', 6}}, {1, 0}, {"l6", "c5 late"}},
      {"a change overtakes a list", {{'l', 5}, {'c', 6}}, {1, 0}, {"c6", "l9"}},
      {"what changes no list", {{'l', 5}, {'o', 6}, {'o', 4}}, {1, 2, 0}, {"o6", "o4", "l5"}},
      {"a service that tells nothing", {{'l', 0}, {'c', 0}}, {1, 0}, {"c0", "l0"}},
  };
  for (const auto& each : cases) {
    SCOPED_TRACE(each.name);
    std::vector<std::string> heard;
    machine.call(phone, [&] {
      cloud::endLogin();
      context->on<Request, Response>(13002, [&](const Request& request, Response& response) {
        response.set_server_version(static_cast<int64_t>(context->revision));
        return request.device_id() == "r" ? 1019 : 0;
      });
      context->holding = true;
      for (const auto& [kind, revision] : each.steps) {
        context->revision = revision;
        const auto hear = [&, kind = kind](int code, const auto& response, bool isLatest) {
          EXPECT_EQ(code, kind == 'r' ? 1019 : 0);
          const auto shown = kind == 'r' ? context->revision : response->server_version();
          heard.push_back(kind + std::to_string(shown) + (isLatest ? "" : " late"));
        };
        const auto hearList = [=](int code, const auto& response) { hear(code, response, true); };
        const cloud::Login login = cloud::currentLogin();
        auto request = std::make_unique<Request>();
        request->set_device_id({kind});
        if (kind == 'o') {
          xpNetService::sendRecv(kFetch, std::move(request), hearList, login);
        } else if (kind == 'c') {
          xpNetService::sendChange(kFetch, std::move(request), hear, login);
        } else {
          xpNetService::sendList(kFetch, std::move(request), hearList, login);
        }
      }
      context->holding = false;
      context->revision = 9;
      const std::vector<base::Block> held = std::exchange(context->held, {});
      for (const size_t index : each.arrivals) held[index]();
    });
    machine.run();
    EXPECT_EQ(heard, each.heard);
  }
}

TEST_F(NetService, BelievesAServiceThatWasPutBackFromAnOlderCopy) {
  int heard = 0;
  for (const uint64_t revision : {70, 40, 41}) {
    machine.call(phone, [&] {
      context->revision = revision;
      xpNetService::sendList(
          kFetch, std::make_unique<Request>(), [&](int, const auto&) { ++heard; },
          cloud::currentLogin());
    });
    machine.run();
  }
  EXPECT_EQ(heard, 3);
  EXPECT_EQ(context->sent.size(), 3u);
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
