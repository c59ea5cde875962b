// Groups of pictures.

#include "sdk/cloud/core/xpZelvarSDK.h"
#include "sdk/cloud/facade/requests/Adapters.h"
#include "sdk/cloud/protocol/picgroup.pb.h"

using namespace facade;

namespace {

/// Puts the cached file in the place of each cover. The cache answers in the order of asking, so
/// the last look-up ends it, and no thread waits meanwhile.
void completeCovers(const ZelvarGroupList& groups, const ZelvarSDK::Block<ZelvarGroupList>& block) {
  if (groups.isEmpty()) return block(groups, {});
  for (const ZelvarGroupPtr& group : groups) {
    const ZelvarFilePtr cover = group->coverFile();
    core().fetchFile({utf8(cover->fid())}, {bytes(cover->pdirkey())},
                     [=](const cloud::FilePtr& file, int code) {
                       if (file) group->setCoverFile(fileWithFileItem(*file));
                       if (group != groups.constLast()) return;
                       code == cloud::notSignedIn ? fail(block, code) : block(groups, {});
                     });
  }
}

}  // namespace

void ZelvarSDK::fetchGroupList(Block<ZelvarGroupList> block) {
  core().fetchGroupList(
      calling(std::move(block), [](const auto& block, const auto& groups, auto, int code) {
        code == 0 ? completeCovers(modelsOf(groups, groupWithPicGroup), block) : fail(block, code);
      }));
}

void ZelvarSDK::fetchGroupImage(int64_t groupId, Block<ZelvarFileList> block) {
  core().fetchGroupImage(groupId, list(std::move(block), fileWithFileItem));
}

void ZelvarSDK::createGroup(const QString& name,
                            std::function<void(int64_t, QString, Error)> block) {
  core().createGroup(utf8(name),
                     changing(calling(std::move(block), [](const auto& block, int32_t id,
                                                           const std::string& given, int code) {
                       code == 0 ? block(id, toText(given), {}) : fail(block, code);
                     })));
}

void ZelvarSDK::modifyGroup(int64_t groupId, const QString& srcName, const QString& dstName,
                            StatusBlock block) {
  core().modifyGroup(groupId, utf8(srcName), utf8(dstName), changing(status(std::move(block))));
}

void ZelvarSDK::setGroupCover(int64_t groupId, const QString& fileID, const QByteArray& pdirkey,
                              StatusBlock block) {
  core().setGroupCover(groupId, {utf8(fileID)}, {bytes(pdirkey)},
                       changing(status(std::move(block))));
}

void ZelvarSDK::movePicToGroup(const ZelvarFileList& pictures, uint64_t srcGroupID,
                               uint64_t dstGroupID, StatusBlock block) {
  auto request = std::make_unique<zelvar::DiskPicGroupIDMoveMsgReq>();
  request->set_src_group_id(srcGroupID);
  request->set_dst_group_id(dstGroupID);
  for (const ZelvarFilePtr& picture : pictures) {
    zelvar::DiskModFileInfo& item = *request->add_files();
    item.set_parent_dirkey(bytes(picture->pdirkey()));
    item.set_file_id(utf8(picture->fid()));
    item.set_file_name(utf8(picture->name()));
  }
  core().movePicToGroup(std::move(request), changing(status(std::move(block))));
}

void ZelvarSDK::deleteGroup(int64_t groupId, const QString& name, StatusBlock block) {
  core().deleteGroup(groupId, utf8(name), changing(status(std::move(block))));
}
