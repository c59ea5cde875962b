#pragma once

#include <QString>

/// Makes the folder, or takes the rights of others away from it. Any thread.
bool makePrivateFolder(const QString& path);
