#pragma once

#include <QByteArray>
#include <QString>

namespace platform {

/// The order of names in lists is the byte order of their keys: Chinese by sound, digits by their
/// value, so "2" before "10". Keep the keys with long lists: one costs a comparison and saves
/// dozens. Any thread.
QByteArray nameSortKey(const QString& name);

}  // namespace platform
