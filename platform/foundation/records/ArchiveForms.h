#pragma once

#include <span>

#include "platform/foundation/records/Record.h"

namespace platform {

/// The keyed form behind Archive: a binary property list that holds the values side by side, each
/// with the names of its class and ancestors.

QByteArray writeKeyedArchive(const QVariant& value, const QString& rootKey);
QByteArray writeKeyedArchive(const Record& record, const QString& rootKey);
/// Invalid when damaged.
QVariant readKeyedArchive(const QByteArray& bytes, std::span<const RecordTable* const> known);

}  // namespace platform
