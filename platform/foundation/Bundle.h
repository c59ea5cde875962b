#pragma once

#include <QString>
#include <QVariantMap>
#include <memory>

namespace platform {

/// What ships with the program: its name, versions and schemes, and its resources as real files.
/// Never changes while the program runs. Any thread.
class Bundle {
 public:
  /// The program's own. Lies in the folder that ZELVAR_RESOURCES names, else in share/zelvar beside
  /// the program's folder, else in the checkout that the program was built in.
  static const std::shared_ptr<Bundle>& main();

  Bundle();
  explicit Bundle(QString folder);

  /// Invalid when missing. "CFBundleIdentifier", "CFBundleShortVersionString", "Market version" ...
  QVariant value(const QString& key) const { return information_.value(key); }
  /// Null when missing or no text.
  QString text(const QString& key) const;

  const QString& folder() const { return folder_; }
  /// The path of a resource; null when there is none. The type may be part of the name.
  QString resource(const QString& name, const QString& type = {}) const;

 private:
  const QString folder_;
  const QVariantMap information_;
};

}  // namespace platform
