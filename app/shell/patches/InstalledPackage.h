#pragma once

#include <QStringList>
#include <optional>

namespace shell {

/// The hot-patch package in its folder. Beside the unpacked files lie the signed archives that they
/// came from, in signed/: only these are ever read for the engine. One thread at a time; blocks.
class InstalledPackage {
 public:
  /// Reads files out of the signed archives, each of which is checked again first. Needs no disk
  /// space.
  class Reader {
   public:
    explicit Reader(const InstalledPackage& package);
    /// From the newest archive that has the file.
    std::optional<QByteArray> read(const QString& path);
    /// An archive that was needed is missing or has been changed.
    bool isDamaged() const { return isDamaged_; }

   private:
    bool checkNext();

    const InstalledPackage& package_;
    /// The newest first.
    QList<int64_t> unchecked_;
    QStringList checked_;
    bool isDamaged_ = false;
  };

  explicit InstalledPackage(QString folder) : folder_(std::move(folder)) {}

  const QString& folder() const { return folder_; }
  /// 0 when there is none.
  int64_t version() const;
  /// Takes a signed, newer archive; files that it lacks stay. Changes nothing when it fails.
  bool install(const QString& archive) const;

 private:
  QString archiveOf(int64_t version) const;
  QList<int64_t> keptVersions() const;
  bool carryOver(const QString& archive, const InstalledPackage& next) const;

  const QString folder_;
};

}  // namespace shell
