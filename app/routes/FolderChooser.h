#pragma once

#include <QString>
#include <functional>
#include <memory>

class ZelvarDir;

namespace route {

/// Lets the user pick a cloud folder.
struct FolderChooser {
  QString confirmTitle;
  /// Not called when the user cancels.
  std::function<void(const std::shared_ptr<ZelvarDir>& folder)> chosen;
};

}  // namespace route
