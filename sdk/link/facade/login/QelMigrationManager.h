#pragma once

#include <QString>

/// Moves login data between the encrypted file of older versions and QelLoginResourceManager. The
/// source is given up only after the other side has been written. On the caller's thread.
class QelMigrationManager {
 public:
  /// At every start; does nothing once the old file is gone.
  static void migrateOldDataToResourceManager();
  /// Writes the password and OAuth accounts into the old file, then empties the resource store.
  static void reverseMigrate();

  /// Makes the folder.
  static QString oldDataPath();
};
