#pragma once

#include <QVariantMap>

#include "sdk/cloud/model/ModelTypes.h"

/// The links to and from the office apps, which edit a cloud file where it lies. Main thread.
namespace office {

/// The server allows it for this kind of file, and the file is the user's own, in the cloud.
bool isEditable(const ZelvarFile& file);
/// Opens the file in its office app, or the app's store page when it is not installed.
void edit(const ZelvarFile& file);
/// The file that a return link names, with its id and folder alone. Null unless edit() has sent
/// this user's file away from this phone: anybody can make up such a link.
ZelvarFilePtr fileOfReturnLink(const QVariantMap& params);

}  // namespace office
