#pragma once

#include "app/routes/Routes.h"
#include "app/routes/SharedFolders.h"
#include "sdk/cloud/model/ModelTypes.h"

/// Lets the user pick the shared folder that gets copies of these items. Main thread.
class ZVUIShareDirAction {
 public:
  static void copyShareAlbumDirFileFromZelvar(const ZelvarDirList& dirs,
                                              const ZelvarFileList& files,
                                              const QByteArray& fromDir, ui::ViewController& page) {
    routes::open(page, route::SharedFolders{.dirs = {dirs.begin(), dirs.end()},
                                            .files = {files.begin(), files.end()},
                                            .srcDirkey = fromDir});
  }
};
