#pragma once

#include <QByteArray>
#include <memory>
#include <vector>

class ZelvarDir;
class ZelvarFile;

namespace route {

/// Pushes the list of shared folders. With items, the user picks the folder that gets their copies.
struct SharedFolders {
  std::vector<std::shared_ptr<ZelvarDir>> dirs;
  std::vector<std::shared_ptr<ZelvarFile>> files;
  /// The folder in which the items lie.
  QByteArray srcDirkey;
};

/// Returns to the folder page below, from which a shared file was opened.
struct SharedFolderBelow {};

}  // namespace route
