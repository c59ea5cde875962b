#include "app/features/preview/FileChanges.h"

#include "app/common/NotificationNames.h"
#include "app/shared/actions/ZVUIRenameFileAction.h"
#include "sdk/cloud/model/ZelvarDir.h"
#include "sdk/cloud/model/ZelvarFile.h"
#include "sdk/cloud/model/ZelvarUser.h"

namespace preview {
namespace {

constexpr int kRenamed = 1;

ZelvarDirPtr sharedRootOf(const ZelvarFile& file) {
  const auto owner = std::make_shared<ZelvarUser>();
  owner->setUin(file.shareCreaterUin());
  auto root = std::make_shared<ZelvarDir>();
  root->setDirkey(file.shareRootDirKey());
  root->setPdirName(file.shareRootDirName());
  root->setCreateUser(owner);
  return root;
}

void postRenamed(const ZelvarFilePtr& file) {
  const QStringList lists =
      file->isShare() ? QStringList{"ZVShareDocGroupDetailViewController"}
                      : QStringList{"ZVFeedListViewController", "ZVDirectoryViewController"};
  platform::NotificationCenter::shared()->post(
      kFileStatusChangedNotification, {},
      QVariantMap{{"type", kRenamed}, {"object", QVariant::fromValue(file)}, {"class", lists}});
}

}  // namespace

void renameFile(ui::ViewController& page, const ZelvarFilePtr& file) {
  const auto ended = [file](bool success, const QString& name) {
    if (!success) return;
    file->setName(name);
    postRenamed(file);
  };
  if (!file->isShare()) return ZVUIRenameFileAction::executeInViewController(page, file, ended);
  ZVUIRenameFileAction::executeInViewController(page, file, sharedRootOf(*file), ended);
}

QString newNameIn(const platform::Notification& note, const ZelvarFile& file) {
  const auto renamed = note.value("object").value<ZelvarFilePtr>();
  const bool concerns = note.value("type").toInt() == kRenamed && renamed && renamed->isEqual(file);
  return concerns ? renamed->name() : QString();
}

}  // namespace preview
