#include "platform/foundation/NotificationCenter.h"
#include "sdk/cloud/facade/tests/RequestTable.h"
#include "sdk/cloud/protocol/note.pb.h"
#include "service/account/AlbumCaller.h"

namespace {

using service::AlbumCaller;

class ListNews : public RequestTable {
 protected:
  /// Asks for the news of these lists, and gives all that are told to have changed.
  CloudLists refresh(const CloudLists& lists) {
    CloudLists changed;
    std::optional<platform::Observer> observer;
    run([&] {
      observer.emplace().observe(kListsChangedNotification, [&](const auto& note) {
        changed.add(*note.object.template as<CloudLists>());
      });
      base::shared<ZelvarSDK>()->refresh(lists, [](const auto& error) { EXPECT_FALSE(error); });
    });
    run([&] { observer.reset(); });
    return changed;
  }
};

TEST_F(ListNews, AListIsToldToHaveChangedOnceWhenAnotherPhoneHasChangedIt) {
  AlbumCaller other(*cloud, ada);
  std::string root;
  run([&] { root = other.root(); });
  const std::tuple<CloudLists, std::function<void()>> cases[] = {
      {{.folders = {root}}, [&] { other.makeFolder(root, "Trip"); }},
      {{.kinds = CloudLists::documents}, [&] { other.addFile(root, "plan.pdf", "text"); }},
      {{.kinds = CloudLists::pictures | CloudLists::videos},
       [&] { other.addFile(root, "lake.jpg", "pixels"); }},
      {{.kinds = CloudLists::notes},
       [&] { other.ask<zelvar::NoteAddMsgRsp>(14001, zelvar::NoteAddMsgReq()); }},
      {{.kinds = CloudLists::sharedFolders}, [&] { other.makeAlbum("Family"); }},
  };
  for (const auto& [lists, change] : cases) {
    refresh(lists);
    EXPECT_TRUE(refresh(lists).empty());
    run(change);
    const CloudLists changed = refresh(lists);
    EXPECT_EQ(changed.kinds, lists.kinds);
    EXPECT_EQ(changed.folders, lists.folders);
    EXPECT_TRUE(refresh(lists).empty());
  }
}

}  // namespace
