#include "platform/foundation/NotificationCenter.h"

#include <gtest/gtest.h>

#include "base/Wait.h"
#include "platform/foundation/queues/Queue.h"
#include "platform/foundation/testing/MainLoop.h"

namespace platform {
namespace {

using testing::runUntil;

TEST(NotificationCenter, TellsWhoWantsItInOrderAndSkipsTheRemoved) {
  const auto center = NotificationCenter::shared();
  const auto sender = std::make_shared<int>(7);
  const auto other = std::make_shared<int>(7);
  std::string told;
  Observer first;
  Observer second;
  first.observe("note", [&](const Notification& note) {
    told += 'a';
    EXPECT_EQ(note.object.as<int>(), sender);
    EXPECT_EQ(note.object.as<QString>(), nullptr);
    second.remove("note");
  });
  second.observe("note", [&](const Notification&) { told += 'x'; });
  first.observe(
      "note", [&](const Notification&) { told += 'b'; }, sender);
  first.observe(
      "note", [&](const Notification&) { told += 'x'; }, other);
  first.observe({}, [&](const Notification&) { told += 'c'; });
  first.observe("other", [&](const Notification&) { told += 'x'; });

  center->post("note", sender);
  EXPECT_EQ(told, "abc");
  first.removeAll();
  center->post("note", sender);
  EXPECT_EQ(told, "abc");
}

TEST(NotificationCenter, KeepsTextAndNumberKeysApart) {
  Observer observer;
  QVariantList values;
  observer.observe("keys", [&](const Notification& note) {
    values << note.value("id") << note.value(3) << note.value(4);
  });
  NotificationCenter::shared()->post("keys", nullptr, QVariantMap{{"id", 0}});
  NotificationCenter::shared()->post("keys", nullptr, QHash<int, QVariant>{{3, "42"}});
  EXPECT_EQ(values, (QVariantList{0, {}, {}, {}, "42", {}}));
}

TEST(NotificationCenter, PostsOnMainInlineOrLater) {
  const auto center = NotificationCenter::shared();
  QStringList told;
  Observer observer;
  observer.observe({}, [&](const Notification& note) {
    EXPECT_TRUE(isMainThread());
    told << note.name;
  });
  center->postLater("later");
  EXPECT_TRUE(told.isEmpty());
  center->postOnMain("now");
  EXPECT_EQ(told, QStringList("now"));
  Queue("poster").sync([&] {
    center->postOnMain("from elsewhere 1");
    center->postOnMain("from elsewhere 2");
  });
  EXPECT_EQ(told.size(), 1);
  EXPECT_TRUE(runUntil([&] { return told.size() == 4; }));
  EXPECT_EQ(told, QStringList({"now", "later", "from elsewhere 1", "from elsewhere 2"}));
}

/// Observers die on one thread while another posts to them.
TEST(NotificationCenter, AnOwnerIsNeverCalledWhileItDies) {
  struct Owner : std::enable_shared_from_this<Owner> {
    void begin() {
      observer.observe("storm", [this](const Notification&) {
        EXPECT_TRUE(alive);
        ++calls;
      });
    }
    ~Owner() { alive = false; }
    std::atomic<bool> alive = true;
    int calls = 0;
    Observer observer{this};
  };
  std::atomic<bool> done = false;
  const Queue poster("poster");
  poster.async([&] {
    while (!done) NotificationCenter::shared()->post("storm");
  });
  for (int i = 0; i < 3000; ++i) std::make_shared<Owner>()->begin();
  done = true;
  poster.sync([] {});
}

}  // namespace
}  // namespace platform
