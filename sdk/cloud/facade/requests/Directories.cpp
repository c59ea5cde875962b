// Listing and changing the user's own tree.

#include "base/Process.h"
#include "sdk/cloud/core/xpZelvarSDK.h"
#include "sdk/cloud/facade/ZelvarSDKBiz.h"
#include "sdk/cloud/facade/requests/Adapters.h"

using namespace facade;

namespace {

/// What an entry is to be called, without saying which entry.
cloud::DirPtr newNameOf(const ZelvarDir& dir) {
  zelvar::DirItem item = dirItemOf(dir);
  item.clear_dirkey();
  return std::make_shared<zelvar::DirItem>(std::move(item));
}

cloud::FilePtr newNameOf(const ZelvarFile& file) {
  zelvar::FileItem item = fileItemOf(file);
  item.clear_file_id();
  return std::make_shared<zelvar::FileItem>(std::move(item));
}

}  // namespace

void ZelvarSDK::fetchDirFileList(const QByteArray& dirkey, ListingBlock block) {
  const auto deliver = [](const auto& block, const auto& dirs, const auto& files, bool finished,
                          xpZelvarDataFrom source, int code) {
    const auto [dirModels, fileModels] = base::shared<ZelvarSDKBiz>()->listing(dirs, files);
    block(dirModels, fileModels, finished, sourceOf(source), errorOf(code));
  };
  core().fetchDirFileList({bytes(dirkey)}, calling(std::move(block), deliver));
}

void ZelvarSDK::fetchDirFileListRecursively(const QByteArray& dirkey, WalkBlock block) {
  const auto deliver = [](const auto& block, const cloud::Dirkey& visited, const auto& dirs,
                          const auto& files, bool finished, xpZelvarDataFrom source, int code) {
    block(toData(visited.bytes), modelsOf(dirs, dirWithDirItem), filesOf(files), finished,
          sourceOf(source), errorOf(code));
  };
  core().fetchDirFileListRecursively({bytes(dirkey)}, calling(std::move(block), deliver));
}

void ZelvarSDK::createDir(const QByteArray& pdirkey, const QString& name,
                          Block<ZelvarDirPtr> block) {
  core().createDir({bytes(pdirkey)}, utf8(name),
                   changing(converting(std::move(block), [](const zelvar::DirItem& item) {
                     const ZelvarDirPtr dir = dirWithDirItem(item);
                     dir->setPdirkey({});
                     return dir;
                   })));
}

void ZelvarSDK::deleteDir(const ZelvarDirList& dirs, const ZelvarFileList& files,
                          StatusBlock block) {
  core().deleteDirFile(itemsOf(dirs, dirItemOf), itemsOf(files, fileItemOf),
                       [files, report = changing(status(std::move(block)))](int code) {
                         if (code == 0) base::shared<ZelvarSDKBiz>()->deleteFile(files);
                         report(code);
                       });
}

void ZelvarSDK::moveDir(const ZelvarDirList& dirs, const ZelvarFileList& files,
                        const QByteArray& fromDir, const QByteArray& toDir, StatusBlock block) {
  core().moveDirFile(itemsOf(dirs, dirItemOf), itemsOf(files, fileItemOf), {bytes(fromDir)},
                     {bytes(toDir)}, changing(status(std::move(block))));
}

void ZelvarSDK::modifyDir(const ZelvarDirPtr& dir, const ZelvarDirPtr& toDir, StatusBlock block) {
  core().modifyDir(std::make_shared<zelvar::DirItem>(dirItemOf(*dir)), newNameOf(*toDir),
                   changing(status(std::move(block))));
}

void ZelvarSDK::modifyFile(const ZelvarFilePtr& file, const ZelvarFilePtr& toFile,
                           StatusBlock block) {
  core().modifyFile(std::make_shared<zelvar::FileItem>(fileItemOf(*file)), newNameOf(*toFile),
                    changing(status(std::move(block))));
}

void ZelvarSDK::starFile(const ZelvarFileList& files, bool star, StatusBlock block) {
  const auto starred = [star](const ZelvarFile& file) {
    zelvar::FileItem item = fileItemOf(file);
    item.set_star_flag(star);
    return item;
  };
  core().starFile(itemsOf(files, starred), star,
                  changing(calling(std::move(block), [files, star](const auto& block, int code) {
                    if (code != 0) return block(errorOf(code));
                    for (const ZelvarFilePtr& file : files) file->setIsStared(star);
                    block({});
                  })));
}
