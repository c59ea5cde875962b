#include <gtest/gtest.h>

#include "base/Process.h"
#include "sdk/cloud/files/xpCloudBackupBiz.h"
#include "sdk/cloud/files/xpCloudDirBiz.h"
#include "sdk/cloud/files/xpCloudDownloadBiz.h"
#include "sdk/cloud/files/xpCloudFileBiz.h"
#include "sdk/cloud/files/xpCloudShareBiz.h"
#include "sdk/cloud/files/xpCloudUploadBiz.h"
#include "sdk/cloud/net/testing/ServiceTable.h"
#include "sdk/cloud/protocol/library.pb.h"
#include "sdk/cloud/protocol/transfer.pb.h"

namespace cloud::testing {
namespace {

using zelvar::DirItem;
using zelvar::FileItem;

xpCloudDirBiz& tree() {
  return *base::shared<xpCloudDirBiz>();
}

FilePtr file(const std::string& name = "name") {
  auto file = std::make_shared<FileItem>();
  file->set_file_id("file");
  file->set_file_name(name);
  file->set_parent_dirkey("folder");
  file->set_file_size(9);
  return file;
}

DirPtr dir(const std::string& name = "dir") {
  auto dir = std::make_shared<DirItem>();
  dir->set_dirkey("key");
  dir->set_dir_name(name);
  dir->set_parent_dirkey("folder");
  return dir;
}

DirList dirs() {
  return makeList<DirItem>({dir()});
}
FileList files() {
  return makeList<FileItem>({file()});
}

// How a message with small fields looks inside another.
const std::string fileAsIdNameParent = "x0a0466696c6512046e616d651a06666f6c646572";
const std::string dirAsKeyNameParent =
    "x0a036b65791203646972"
    "2a06666f6c646572";

// Taken time, place, group 1, original and duration: all sent, though the file tells nothing of
// them.
const std::string emptyMedia =
    "xa80100b1010000000000000000b9010000000000000000c00101e80100f20100d80500";

TEST(FileServices, AskWithOneRequestAndTellEveryOutcome) {
  checkServices({
      {"createDir", [](const Said& said) { tree().createDir({"folder"}, "new", said); },
       "zelvar.disk_manage.2614", "1:'' 2:'folder' 3:'new'",
       Fields().add(1, "key").add(2, "new(1)").add(3, 4).add(4, 5), "{1:'key' 2:'new(1)' 3:4 4:5}",
       "none", "none"},
      {"deleteDirFile", [](const Said& said) { tree().deleteDirFile(dirs(), files(), said); },
       "zelvar.disk_delete.2509", "1:" + dirAsKeyNameParent + " 2:" + fileAsIdNameParent, "", "",
       "", ""},
      {"moveDirFile",
       [](const Said& said) { tree().moveDirFile(dirs(), files(), {"from"}, {"to"}, said); },
       "zelvar.disk_manage.2618",
       "1:'' 2:'from' 3:x0a036b657912036469722203646972 "
       "4:x0a0466696c6512046e616d6522046e616d65 5:'' 6:'to'",
       "", "", "", ""},
      {"modifyDir", [](const Said& said) { tree().modifyDir(dir("old"), dir("new"), said); },
       "zelvar.disk_manage.2615", "1:'' 2:'folder' 3:'key' 4:'new' 6:'old'", "", "", "", ""},
      {"modifyFile", [](const Said& said) { tree().modifyFile(file("old"), file("new"), said); },
       "zelvar.disk_manage.2605", "1:'' 2:'folder' 3:'file' 4:'new' 6:'old'", "", "", "", ""},
      {"starFile", [](const Said& said) { tree().starFile(files(), false, said); },
       "zelvar.disk_manage.2625", "1:x1206666f6c6465721a0466696c6522046e616d65 2:0", "", "", "",
       ""},
      {"fetchStarInfo", [](const Said& said) { tree().fetchStarInfo(files(), said); },
       "zelvar.lib3_get.26251", "1:x0a06666f6c646572120466696c651a046e616d65 2:2",
       Fields().add(1, Fields().add(17, 1)), "[{17:1}]", "none", "none"},
      {"fetchEXIFInfo", [](const Said& said) { tree().fetchEXIFInfo(files(), said); },
       "zelvar.common.245810", "10:x0a0466696c65820106666f6c646572",
       Fields().add(10, Fields().add(20, "file")), "[{20:'file'}]", "none", "none"},

      {"fetchFileInfo",
       [](const Said& said) { base::shared<xpCloudFileBiz>()->fetchFileInfo(files(), said); },
       "zelvar.disk_get.2206", "1:x0a0466696c651a06666f6c646572", Fields().add(1, ""), "{1:''}",
       "none", "none"},
      {"fetchStarFileList",
       [](const Said& said) {
         base::shared<xpCloudFileBiz>()->fetchStarFileList(
             [said](const FileList& added, const FileList&, bool more, bool finished,
                    xpZelvarDataFrom, int code) { said(added, more, finished, code); });
       },
       "zelvar.lib3_get.26113", "10:101 20:0 30:'' 40:1000",
       Fields().add(40, Fields().add(14, 1)).add(40, Fields().add(1, "file")),
       "[{1:'file'}] false true", "none false true", "none false true"},

      {"checkDownloadFile",
       [](const Said& said) {
         base::shared<xpCloudDownloadBiz>()->checkDownloadFile(0, *file(), said);
       },
       "zelvar.disk_download.2402", "1:" + fileAsIdNameParent + " 4:0",
       Fields().add(1, Fields().add(13, "url")), "{13:'url'}", "{}", "{}"},
      {"checkDownloadShareFile",
       [](const Said& said) {
         base::shared<xpCloudDownloadBiz>()->checkDownloadShareFile("", *file(), said);
       },
       "zelvar.zv_share.12023", "1:'' 8:100 10:x0a0466696c6512046e616d6518092a06666f6c646572",
       Fields().add(1, "url"), "'url'", "''", "''"},
      {"checkPreviewFile",
       [](const Said& said) {
         base::shared<xpCloudDownloadBiz>()->checkPreviewFile(*file(), said);
       },
       "zelvar.disk_download.2414", "1:'folder' 2:'file'", Fields().add(3, 80), "{3:80}", "none",
       "none"},
      {"checkUploadFile",
       [](const Said& said) { base::shared<xpCloudUploadBiz>()->checkUploadFile(*file(), said); },
       "zelvar.disk_photo.2301", "1:'' 2:'folder' 3:'name' 4:'' 5:'' 6:9 12:6 21:" + emptyMedia,
       Fields().add(8, 1), "{8:1}", "{}", "{}"},
      {"checkBackupFile",
       [](const Said& said) {
         base::shared<xpCloudBackupBiz>()->checkBackupFile(*file(), false, said);
       },
       "zelvar.disk_photo.2803",
       "1:'name' 2:'' 4:9 7:6 10:'ZelvarSDK_DeviceName' 11:0 21:" + emptyMedia, Fields().add(8, 1),
       "{8:1}", "{}", "{}"},
      {"checkShareFile",
       [](const Said& said) {
         base::shared<xpCloudShareBiz>()->checkShareFile(dirs(), files(), {"n1", "n2"}, said);
       },
       "zelvar.zv_share.12100",
       "10:'Zelvar分享' 50:0 100:'n1' 100:'n2' 110:x0a06666f6c64657212036b6579 "
       "120:x0a06666f6c646572120466696c65",
       Fields().add(20, "link"), "'link'", "''", "''"},
      {"saveShareData",
       [](const Said& said) {
         base::shared<xpCloudShareBiz>()->saveShareData("key", {"to"}, said);
       },
       "zelvar.zv_share.12005", "1:'key' 3:'to'", "", "", "", ""},
  });
}

}  // namespace
}  // namespace cloud::testing
