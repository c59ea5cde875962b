// Lists of files beside the tree, and details of given files.

#include "base/Process.h"
#include "sdk/cloud/core/xpZelvarSDK.h"
#include "sdk/cloud/facade/ZelvarSDKBiz.h"
#include "sdk/cloud/facade/requests/Adapters.h"
#include "sdk/cloud/files/xpCloudFileBiz.h"
#include "sdk/cloud/protocol/library.pb.h"

using namespace facade;

namespace {

zelvar::FileItem namelessItemOf(const ZelvarFile& file) {
  zelvar::FileItem item = fileItemOf(file);
  item.clear_file_name();
  return item;
}

zelvar::FileItem pictureItemOf(const ZelvarFile& file) {
  zelvar::FileItem item = namelessItemOf(file);
  const ZelvarGPSPtr position = file.gps();
  if (position && !position->poi_id().isNull()) {
    item.mutable_ext_info()->set_event_id(utf8(position->poi_id()));
  }
  return item;
}

}  // namespace

void ZelvarSDK::fetchFileList(bool refresh, int fileType, PageBlock<ZelvarFileList> block) {
  base::shared<ZelvarSDKBiz>()->fetchFileList(refresh, fileType, std::move(block));
}

void ZelvarSDK::fetchFileListRecursively(int fileType, PageBlock<ZelvarFileList> block) {
  base::shared<ZelvarSDKBiz>()->fetchFileListRecursively(fileType, std::move(block));
}

void ZelvarSDK::fetchStarFileList(PageBlock<ZelvarFileList> block) {
  const auto deliver = [](const auto& block, const auto& files, const auto&, bool more,
                          bool finished, xpZelvarDataFrom source, int code) {
    if (code != 0) return block({}, true, true, sourceOf(source), errorOf(code));
    block(modelsOf(files, fileWithFileItem), more, finished, sourceOf(source), {});
  };
  core().fetchStarFileList(calling(std::move(block), deliver));
}

const int ZelvarSDK::kVersionLost = xpCloudFileBiz::kVersionLost;

void ZelvarSDK::fetchPicVideoInfo(std::function<void(QSet<QString>, bool, Error)> block) {
  core().fetchPicVideoInfo(converting(std::move(block), [](const auto& page) {
    QSet<QString> keys;
    for (const zelvar::PicVideoItem& item : page.items()) {
      keys << QString::number(item.taken_time() / 1000) + '+' + QString::number(item.file_size());
    }
    return std::tuple(keys, page.finish_flag() != 0);
  }));
}

void ZelvarSDK::fetchFileInfo(const ZelvarFileList& files, Block<ZelvarFileList> block) {
  core().fetchFileInfo(itemsOf(files, namelessItemOf),
                       converting(std::move(block), [](const auto& response) {
                         return modelsOf(response.files(), fileWithFileItem);
                       }));
}

void ZelvarSDK::fetchStarInfo(const ZelvarFileList& files, Block<ZelvarFileList> block) {
  core().fetchStarInfo(itemsOf(files, fileItemOf), list(std::move(block), fileWithFileItem));
}

void ZelvarSDK::fetchEXIFInfo(const ZelvarFileList& files, Block<ZelvarEXIFList> block) {
  core().fetchEXIFInfo(itemsOf(files, pictureItemOf), list(std::move(block), exifWithItem));
}
