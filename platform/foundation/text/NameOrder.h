#pragma once

#include <QByteArray>
#include <QString>

namespace platform {

/// The order of names in lists: Chinese by sound, digits by their value, so "2" before "10". Any
/// thread.

/// Below 0, 0 or above, as the first name comes before, with or behind the second.
int compareNames(const QString& a, const QString& b);
/// Byte order of keys is the order of names. Keep them with long lists: a key costs one comparison
/// and saves dozens.
QByteArray nameSortKey(const QString& name);

}  // namespace platform
