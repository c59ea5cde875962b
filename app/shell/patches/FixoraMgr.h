#pragma once

#include <functional>

#include "app/shell/patches/InstalledPackage.h"
#include "sdk/patch/engine/Fixora.h"

/// Keeps the hot-patch package up to date with the service, and gives its scripts to the start-up.
/// Nothing is unpacked or read for the engine unless the deployment's key has signed it. Any
/// thread.
class FixoraMgr final : public FixoraDelegate {
 public:
  /// Both null when there was no answer; the address is null unless a newer package is offered.
  using CheckCallback = std::function<void(const QString& address, const QString& answer)>;

  /// Also makes it the engine's delegate.
  static const std::shared_ptr<FixoraMgr>& sharedInstance();
  FixoraMgr();

  /// Removes a package that the service has withdrawn. Calls back on main.
  void checkUpdate(CheckCallback callback);
  /// Calls back on the global queue; after false the installed package is as it was.
  void download(const QString& address, std::function<void(bool isInstalled)> callback);
  /// The scripts that are due, joined; empty when there are none. Blocks.
  QString readPatch();
  int64_t localVersion() const { return package_.version(); }
  /// For good; a newer version runs.
  void leaveOut(int64_t version);
  void removePatch();

  void FixoraException(const QString& message, int64_t exceptionType) override;

 private:
  QString checkAddress() const;
  QString addressOffered(const QByteArray& answer);
  bool install(const QByteArray& archive);

  const QString pathToPatchZip_;
  const shell::InstalledPackage package_;
  /// Held while the folders are read or changed.
  std::recursive_mutex mutex_;
  std::atomic<bool> isUpdating_ = false;
};
