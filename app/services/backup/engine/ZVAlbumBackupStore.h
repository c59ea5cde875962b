#pragma once

#include <QString>

/// The engine's last status and the pause flag of one user, in the user defaults. Any thread.
class ZVAlbumBackupStore {
 public:
  explicit ZVAlbumBackupStore(int64_t uin);

  int64_t backupStatus() const;
  void setBackupStatus(int64_t status) const;
  bool backupPaused() const;
  void setBackupPaused(bool paused) const;

 private:
  QString statusKey_;
  QString pausedKey_;
};
