#pragma once

#include <QString>
#include <QVariantMap>
#include <optional>

#include "base/Files.h"

/// The login SDK's files under Library/AuthexConf. Only this user can read them. Any thread.

/// Makes the folder when it is missing.
QString dataSafeFilePathWithName(const QString& name);

/// None when the file is missing or cannot be read just now.
std::optional<QByteArray> readLoginFile(const QString& path);
/// Replaces the file in one step. Refused when the last attempt to read it failed: it holds logins
/// that the caller has never seen.
bool writeLoginFile(const QString& path, const QByteArray& bytes, base::Durable durable);

/// The same for a property-list dictionary. None also when the file holds something else.
std::optional<QVariantMap> readDictionaryFile(const QString& path);
bool writeDictionaryFile(const QString& path, const QVariantMap& values,
                         base::Durable durable = base::Durable::process);
