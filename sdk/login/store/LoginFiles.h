#pragma once

#include <QString>
#include <QVariantMap>
#include <optional>

#include "base/Files.h"

/// The login SDK's files under Library/AuthexConf. Only this user can read them. Any thread.

/// Makes the folder when it is missing.
QString dataSafeFilePathWithName(const QString& name);
/// Makes the folder, or takes the rights of others away from it.
bool makePrivateFolder(const QString& path);

/// None when the file is missing or holds no property-list dictionary.
std::optional<QVariantMap> readDictionaryFile(const QString& path);
/// Replaces the file in one step.
bool writeDictionaryFile(const QString& path, const QVariantMap& values,
                         base::Durable durable = base::Durable::process);
