#include <gtest/gtest.h>

#include "base/Process.h"
#include "sdk/cloud/account/xpCloudUserBiz.h"
#include "sdk/cloud/net/testing/ScriptedPhone.h"
#include "sdk/cloud/protocol/account.pb.h"

namespace cloud::testing {
namespace {

using zelvar::DiskUserInfoGetMsgReq;
using zelvar::DiskUserInfoGetMsgRsp;

constexpr const char* kCommand = "zelvar.disk_get.2201";

class User : public ::testing::Test, public ScriptedPhone {
 protected:
  User() {
    context->on<DiskUserInfoGetMsgReq, DiskUserInfoGetMsgRsp>(
        2201, [this](const DiskUserInfoGetMsgReq&, DiskUserInfoGetMsgRsp& response) {
          response.set_nickname("user " + std::to_string(context->uin));
          response.set_main_dirkey("main");
          response.set_total_space(100);
          response.set_max_batch_dir_delete_number(30);
          return refusal;
        });
  }

  xpCloudUserBiz& user() { return *base::shared<xpCloudUserBiz>(); }

  /// Asks, and writes down who heard what.
  void ask(
      const std::string& name, std::function<void()> then = [] {}) {
    user().fetchUserInfo([=, this](const auto& record, xpZelvarDataFrom source, int code) {
      EXPECT_EQ(source, xpZelvarDataFrom::network);
      heard.push_back(name + ": " + (record ? record->nickname : "nobody") + " " +
                      std::to_string(code));
      then();
    });
  }

  std::vector<std::string> heard;
  int refusal = 0;
};

TEST_F(User, TellsTenCallersWithOneRequest) {
  run([&] {
    for (int i = 0; i < 9; ++i) ask(std::to_string(i));
    ask("9", [&] { ask("late"); });  // gets the response that is being told
  });
  ASSERT_EQ(heard.size(), 11u);
  EXPECT_EQ(heard.front(), "0: user 10001 0");
  EXPECT_EQ(heard.back(), "late: user 10001 0");
  ASSERT_EQ(context->count(kCommand), 1u);
  const auto request = ScriptedContext::bodyOf<DiskUserInfoGetMsgReq>(context->sent[0], 2201);
  EXPECT_EQ(request.screen_width(), 750u);
  EXPECT_EQ(request.screen_height(), 1334u);
  EXPECT_TRUE(request.extra_22());
}

TEST_F(User, AsksAnewAfterAFailure) {
  refusal = 1013;
  run([&] {
    ask("first", [&] {
      refusal = 0;
      ask("again");
    });
    ask("second");
  });
  EXPECT_EQ(heard, (std::vector<std::string>{"first: nobody 1013", "second: nobody 1013",
                                             "again: user 10001 0"}));
  EXPECT_EQ(context->count(kCommand), 2u);
}

TEST_F(User, AnswersAtOnceWhenNobodyIsSignedIn) {
  run([&] {
    context->uin = 0;
    ask("caller");
    EXPECT_EQ(heard, std::vector<std::string>{"caller: nobody -2"});
  });
}

TEST_F(User, TellsTheNextUserNothingOfTheLast) {
  run([&] {
    context->holding = true;
    ask("before");
    context->uin = 0;
    endLogin();
    user().reset();
    context->uin = 10'002;
    context->holding = false;
    ask("after");
    context->release();
  });
  EXPECT_EQ(heard, std::vector<std::string>{"after: user 10002 0"});
}

TEST_F(User, WorksInAGroupUntilItIsLeft) {
  std::vector<std::string> groups;
  const auto open = [&](uint64_t id) {
    user().fetchGroupInfo(id, [&](const auto& group, xpZelvarDataFrom, int code) {
      groups.push_back(group ? std::to_string(group->groupId) + " " + group->mainkey.bytes
                             : "refused " + std::to_string(code));
    });
  };
  run([&] { open(5); });
  run([&] {
    open(5);  // known, so at once and without a request
    EXPECT_EQ(groups.size(), 2u);
    refusal = 1013;
    open(6);
    EXPECT_EQ(user().gid(), 6u);
  });
  EXPECT_EQ(groups, (std::vector<std::string>{"5 main", "5 main", "refused 1013"}));
  EXPECT_EQ(context->count(kCommand), 2u);

  zelvar::ExtReqHead head;
  DiskUserInfoGetMsgReq request;
  zelvar::unpackRequest(context->sent.back().bytes, 2201, &head, request);
  EXPECT_EQ(head.group_info().group_id(), 6u);
  run([&] {
    user().reset();
    EXPECT_EQ(user().gid(), 0u);
  });
}

}  // namespace
}  // namespace cloud::testing
