#include "app/common/NotificationNames.h"
#include "app/shared/share/tests/ShareTest.h"
#include "service/account/AlbumCaller.h"

namespace {

using app::testing::World;
using service::AlbumCaller;

class SharedFolderListTest : public ShareTest {
 protected:
  static ZVShareDocGroupsManager& manager() { return *ZVShareDocGroupsManager::sharedInstance(); }

  void as(uint64_t user, const std::function<void(AlbumCaller&)>& block) {
    driver.wait(2);
    world.home.run([&] {
      AlbumCaller caller(world.home.cloud(), user);
      block(caller);
    });
  }
  /// A friend's folder that the user has joined.
  std::string joinAlbum(const std::string& name) {
    std::string key;
    as(kFriend, [&](AlbumCaller& owner) { owner.invite(key = owner.makeAlbum(name)); });
    as(World::kUser, [&](AlbumCaller& user) { user.join(key); });
    return key;
  }
  void friendPosts(const std::string& album, const std::string& name) {
    as(kFriend, [&](AlbumCaller& owner) { owner.post(album, AlbumCaller::fileNamed(name), name); });
  }

  /// Notes each delivery as "final: b* a"; a star marks an unread folder.
  void request() {
    manager().fetchShareAlbumList(
        [this](const ZelvarDirList& dirs, bool final, const Error& error) {
          std::string line = error ? "error:" : final ? "final:" : "cached:";
          for (const auto& dir : dirs) {
            line += " " + dir->name().toStdString() + (manager().needShowRedPoint(*dir) ? "*" : "");
          }
          deliveries.push_back(line);
        });
  }
  std::vector<std::string> deliveredAfter(const base::Block& block) {
    phone.run(block);
    driver.wait(10);
    return std::exchange(deliveries, {});
  }
  std::string finalList() {
    return deliveredAfter([&] { request(); }).back();
  }
  bool hasTopDot() {
    return phone.get([] { return manager().showAtTopThumb(); });
  }

  static constexpr uint64_t kFriend = World::kOtherUser;
  std::vector<std::string> deliveries;
};

TEST_F(SharedFolderListTest, MarksNewsUntilTheFolderIsOpened) {
  const std::string a = joinAlbum("a");
  const std::string b = joinAlbum("b");
  friendPosts(b, "1.jpg");
  EXPECT_EQ(finalList(), "final: b a");  // the first list marks nothing
  EXPECT_FALSE(hasTopDot());

  as(World::kUser, [&](AlbumCaller& user) { user.listAlbum(b); });
  friendPosts(a, "2.jpg");
  int notices = 0;
  auto observer = phone.get([&] {
    auto made = std::make_unique<platform::Observer>();
    made->observe(kZVShareDocGroupsRefreshNotification, [&](const auto&) { ++notices; });
    return made;
  });
  deliveredAfter([] { manager().refreshShareAlbumRedhot(); });
  EXPECT_EQ(notices, 1);
  observer.reset();

  as(World::kUser, [&](AlbumCaller& user) { user.listAlbum(a); });  // the server forgets its dot
  phone.restart();
  EXPECT_EQ(finalList(), "final: a* b");
  EXPECT_TRUE(hasTopDot());
  phone.run([] { manager().hasReadTopThumb(); });
  EXPECT_FALSE(hasTopDot());

  // Also by a phone whose clock is wrong.
  const auto news = [&](const std::string& name) {
    friendPosts(a, name);
    deliveredAfter([] { manager().refreshShareAlbumRedhot(); });
    return hasTopDot();
  };
  for (const int64_t wrongDays : {-365, 365}) {
    EXPECT_TRUE(news(std::to_string(wrongDays)));
    const int64_t now = world.machine.clock().wallMs();
    world.machine.setWallMs(now + wrongDays * 86'400'000);
    phone.run([] { manager().hasReadTopThumb(); });
    EXPECT_FALSE(hasTopDot());
    world.machine.setWallMs(now);
  }
  EXPECT_TRUE(news("set right"));
  as(World::kUser, [&](AlbumCaller& user) { user.listAlbum(a); });

  deliveredAfter([] { manager().hasReadShareDocDir(manager().dirList().first()); });
  phone.restart();
  EXPECT_EQ(finalList(), "final: a b");
}

TEST_F(SharedFolderListTest, WhatHappenedBeforeTheFirstListIsNoNews) {
  friendPosts(joinAlbum("a"), "1.jpg");
  phone.restart();
  EXPECT_EQ(finalList(), "final: a");
  deliveredAfter([] { manager().refreshShareAlbumRedhot(); });
  EXPECT_FALSE(hasTopDot());
}

TEST_F(SharedFolderListTest, RequestsShareAQueryAndNoneIsLeftWaiting) {
  joinAlbum("a");
  const size_t before = faults().count("245205");
  EXPECT_EQ(deliveredAfter([&] {
              request();
              request();
            }),
            (std::vector<std::string>{"cached:", "cached:", "final: a", "final: a"}));
  EXPECT_EQ(faults().count("245205"), before + 1);

  EXPECT_EQ(deliveredAfter([&] {
              manager().refreshShareAlbumRedhot();
              request();
            }),
            (std::vector<std::string>{"cached: a", "final: a"}));

  faults().add({Fault::businessCode, 1013, 1, "245205"});
  EXPECT_EQ(finalList(), "error:");
  EXPECT_EQ(phone.get([] { return manager().dirList().size(); }), 1);
}

TEST_F(SharedFolderListTest, AnAnswerNeverReachesTheNextSession) {
  joinAlbum("a");
  finalList();
  EXPECT_TRUE(deliveredAfter([&] {
                request();
                manager().willLogout();
              }).empty());
  EXPECT_TRUE(phone.get([] { return manager().dirList().isEmpty(); }));
  EXPECT_EQ(finalList(), "final: a");
}

}  // namespace
