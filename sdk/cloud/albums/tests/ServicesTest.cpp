#include <gtest/gtest.h>

#include "base/Process.h"
#include "base/Text.h"
#include "sdk/cloud/albums/xpCloudShareAlbumBiz.h"
#include "sdk/cloud/net/testing/ServiceTable.h"
#include "sdk/cloud/protocol/albumfile.pb.h"

namespace cloud::testing {
namespace {

using namespace zelvar;

std::string nested(const Fields& message) {
  return "x" + base::toHex(std::string(message));
}

TEST(AlbumServices, SendTheirFieldsAndPassOnResultsAndFailures) {
  const auto albums = &base::shared<xpCloudShareAlbumBiz>;
  const auto dir = std::make_shared<DirItem>();
  dir->set_dirkey("d");
  dir->set_dir_name("D");
  dir->set_parent_dirkey("p");
  const auto file = std::make_shared<FileItem>();
  file->set_file_id("f");
  file->set_file_name("F");
  file->set_parent_dirkey("p");
  const DirList dirs = makeList<DirItem>({dir});
  const FileList files = makeList<FileItem>({file});
  const AlbumId album{5, {"r"}};
  const CommentReply reply{"c", 6, "Ben"};

  const std::string owner = nested(Fields().add(1, 5).add(2, "r"));
  const std::string dirEntry = nested(Fields().add(1, "d").add(2, "D").add(4, "D"));
  const std::string fileEntry = nested(Fields().add(1, "f").add(2, "F").add(4, "F"));
  const std::string batch = "1:'' 2:'p' 3:" + dirEntry + " 4:" + fileEntry + " 5:'' 6:'t' ";
  const std::string replied = nested(Fields().add(1, "c").add(2, Fields().add(1, 6).add(2, "Ben")));

  // clang-format off
  checkServices({
      {"invite", [=](Said said) { albums()->inviteShareAlbum(*dir, 0, said); },
       "zelvar.disk_photo.12100",
       "10:'邀请您加入共享目录' 50:1 110:" + nested(Fields().add(1, "p").add(2, "d").add(10, 0)),
       Fields().add(20, "link"), "'link'", "''", "''"},
      {"join", [=](Said said) { albums()->joinShareAlbum({"r"}, said); },
       "zelvar.disk_photo.245203", "1:'r'", "", "", "", ""},
      {"leave", [=](Said said) { albums()->leaveShareAlbum({"r"}, 0, said); },
       "zelvar.disk_photo.245204", "1:'r' 2:0", "", "", "", ""},
      {"red dots", [=](Said said) { albums()->fetchShareAlbumRedDot(said); },
       "zelvar.disk_photo.245205", "1:1 2:''", Fields().add(1, Fields().add(12, 1)),
       "[{12:1}]", "none", "none"},
      {"delete", [=](Said said) { albums()->deleteShareAlbumDirFile(dirs, files, {"p"}, album, said); },
       "zelvar.disk_photo.245221",
       "2:'p' 3:" + nested(Fields().add(1, "f").add(2, "F")) +
           " 4:" + nested(Fields().add(1, "d").add(2, "D")) + " 5:" + owner, "", "", "", ""},
      {"move", [=](Said said) {
         albums()->moveShareAlbumDirFile(dirs, files, {"p"}, {"t"}, album, said);
       }, "zelvar.disk_photo.245229", batch + "8:" + owner, "", "", "", ""},
      {"copy in", [=](Said said) {
         albums()->copyShareAlbumDirFileFromZelvar(dirs, files, {"p"}, {"t"}, album, said);
       }, "zelvar.disk_photo.245230", batch + "9:" + owner, "", "", "", ""},
      {"copy out", [=](Said said) {
         albums()->copyShareAlbumDirFileToZelvar(dirs, files, {"p"}, {"t"}, album, said);
       }, "zelvar.disk_photo.245231",
       "1:'' 2:'p' 4:" + dirEntry + " 5:" + fileEntry + " 6:'' 7:'t' 9:" + owner, "", "", "", ""},
      {"rename album", [=](Said said) { albums()->modifyShareAlbumDir(*dir, "N", album, said); },
       "zelvar.disk_photo.245201", "1:'d' 2:'N' 11:" + owner, "", "", "", ""},
      {"rename file", [=](Said said) { albums()->modifyShareAlbumFile(*file, "N", album, said); },
       "zelvar.disk_photo.245228", "1:'' 2:'p' 3:'f' 4:'F' 5:'N' 6:" + owner + " 8:0",
       "", "", "", ""},
      {"rename folder", [=](Said said) { albums()->modifyShareDirDir(*dir, "N", album, said); },
       "zelvar.disk_photo.245228", "2:'p' 4:'D' 5:'N' 6:" + owner + " 7:'d' 8:1", "", "", "", ""},
      {"details", [=](Said said) { albums()->fetchShareAlbumFileEXIF({"f"}, {"p"}, album, said); },
       "zelvar.common.245236", "1:" + nested(Fields().add(1, "f").add(3, "p")) + " 11:" + owner,
       Fields().add(1, ""), "{1:''}", "{}", "{}"},
      {"reply", [=](Said said) {
         albums()->addShareAlbumFileComment({"f"}, {"p"}, 5, "hi", reply, said);
       }, "zelvar.disk_photo.245224", "1:'f' 2:'p' 3:5 4:'hi' 5:" + replied,
       Fields().add(2, "id"), "'id'", "''", "''"},
      {"half a reply", [=](Said said) {
         albums()->addShareAlbumFeedComment("e", "hi", {"c", 0, "Ben"}, said);
       }, "zelvar.disk_photo.245242", "1:'e' 2:'hi'", Fields().add(3, "id"), "'id'", "''", "''"},
      {"delete comment", [=](Said said) {
         albums()->deleteShareAlbumFileComment({"f"}, {"p"}, 5, "c", said);
       }, "zelvar.disk_photo.245225", "1:'f' 2:'p' 3:5 4:'c'", "", "", "", ""},
      {"like", [=](Said said) { albums()->likeShareAlbumFile({"f"}, {"p"}, 5, true, said); },
       "zelvar.disk_photo.245226", "1:'f' 2:'p' 3:5 4:1", "", "", "", ""},
      {"delete feed comment", [=](Said said) { albums()->deleteShareAlbumFeedComment("e", "c", said); },
       "zelvar.disk_photo.245243", "1:'e' 2:'c'", "", "", "", ""},
      {"unlike", [=](Said said) { albums()->likeShareAlbumFeed("e", false, said); },
       "zelvar.disk_photo.245244", "1:'e' 2:0", "", "", "", ""},
  });
  // clang-format on
}

}  // namespace
}  // namespace cloud::testing
