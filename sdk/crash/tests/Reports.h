#pragma once

#include <QStringList>
#include <filesystem>

#include "platform/foundation/files/Files.h"

/// The texts that the service has kept in one of its report folders.
inline QStringList reportsIn(const std::filesystem::path& folder) {
  const QString path = QString::fromStdString(folder);
  QStringList texts;
  for (const QString& name : platform::files::list(path)) {
    if (name.endsWith(".txt")) texts << platform::files::read(path + '/' + name).value_or("");
  }
  return texts;
}
