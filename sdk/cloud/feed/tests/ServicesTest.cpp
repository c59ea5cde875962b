#include <gtest/gtest.h>

#include "base/Process.h"
#include "sdk/cloud/feed/xpCloudFeedBiz.h"
#include "sdk/cloud/feed/xpCloudGroupBiz.h"
#include "sdk/cloud/feed/xpCloudNoteBiz.h"
#include "sdk/cloud/net/testing/ServiceTable.h"
#include "sdk/cloud/protocol/note.pb.h"
#include "sdk/cloud/protocol/picgroup.pb.h"

namespace cloud::testing {
namespace {

using namespace zelvar;

TEST(FeedServices, SendTheirFieldsAndPassOnResultsAndFailures) {
  const auto feed = &base::shared<xpCloudFeedBiz>;
  const auto notes = &base::shared<xpCloudNoteBiz>;
  const auto groups = &base::shared<xpCloudGroupBiz>;
  const auto file = std::make_shared<FileItem>();
  file->set_file_id("f");
  const int64_t beyond32Bits = (int64_t{1} << 32) + 7;

  // clang-format off
  checkServices({
      {"check", [=](Said said) { feed()->checkFeedList(said); },
       "zelvar.recent_feed.27010", "10:''", Fields().add(10, 0).add(20, 60),
       "false 60", "true 0", "true 0"},
      {"delete entries", [=](Said said) { feed()->deleteFeedList({"a", "b"}, said); },
       "zelvar.recent_feed.27070", "10:'a' 10:'b'", "", "", "", ""},
      {"delete items", [=](Said said) { feed()->deleteItemInFeed("a", {"f"}, {{"d"}}, said); },
       "zelvar.recent_feed.27072", "10:'a' 50:'f' 60:'d'", "", "", "", ""},
      {"notify", [=](Said said) { feed()->notifyUserOperate(4, makeList<FileItem>({file}), said); },
       "zelvar.recent_feed.27050", "10:x5200a20100f2010166c20200 100:4", "", "", "", ""},
      {"add note", [=](Said said) { notes()->addNote(std::make_unique<NoteAddMsgReq>(), said); },
       "zelvar.zv_collect.14001", "", Fields().add(1, "n"), "{1:'n'}", "{}", "{}"},
      {"note", [=](Said said) { notes()->fetchNoteDetail("n", said); },
       "zelvar.zv_collect.14005", "1:'n'", Fields().add(1, ""), "{1:''}", "{}", "{}"},
      {"unstar", [=](Said said) { notes()->starNote("n", false, said); },
       "zelvar.zv_collect.14009", "1:'n' 2:0", "", "", "", ""},
      {"starred", [=](Said said) { notes()->fetchStarNoteList(said); },
       "zelvar.zv_collect.14040", "", "", "{}", "none", "none"},
      {"groups", [=](Said said) {
         groups()->fetchGroupList([=](const auto& list, auto, int code) { said(list, code); });
       }, "zelvar.lib3_get.26121", "", Fields().add(1, Fields().add(1, 7)), "[{1:7}]", "none", "none"},
      {"new group", [=](Said said) { groups()->createGroup("g", said); },
       "zelvar.lib3_get.26122", "1:'g'", Fields().add(1, 7).add(2, "h"), "7 'h'", "0 ''", "0 ''"},
      {"rename group", [=](Said said) { groups()->modifyGroup(beyond32Bits, "g", "h", said); },
       "zelvar.lib3_get.26123", "1:7 2:'g' 3:'h'", "", "", "", ""},
      {"cover", [=](Said said) { groups()->setGroupCover(7, {"f"}, {"\x01"}, said); },
       "zelvar.lib3_get.26127", "1:7 2:'f' 3:x01", "", "", "", ""},
      {"move", [=](Said said) {
         groups()->movePicToGroup(std::make_unique<DiskPicGroupIDMoveMsgReq>(), said);
       }, "zelvar.disk_manage.2624", "", "", "", "", ""},
      {"delete group", [=](Said said) { groups()->deleteGroup(7, "g", said); },
       "zelvar.disk_photo.2802", "1:7 2:'g'", "", "", "", ""},
  });
  // clang-format on
}

}  // namespace
}  // namespace cloud::testing
