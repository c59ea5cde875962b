#pragma once

#include <QByteArray>
#include <QString>

namespace route {

/// Shows the content of a cloud folder.
struct Folder {
  QByteArray dirkey;
  /// The title while the folder loads.
  QString name;
  /// Switches to the Files tab and stacks the folder on its ancestors, instead of pushing it here.
  bool inFilesTab = false;
  /// Scrolls there to what came last.
  bool showsNewest = false;
};

}  // namespace route
