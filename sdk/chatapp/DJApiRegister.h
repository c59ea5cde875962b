#pragma once

#include <QStringList>

/// Keeps this app's entry on the pasteboard from which the chat app learns of its partners, and
/// starts the SDK's analytics. Main thread.
class DJApiRegister {
 public:
  static inline const QString kPasteboardName = QStringLiteral("gabblo_register");

  /// The entry is written later: the app is starting, and the disk may be busy.
  static void registerApp(const QString& appId, const QString& description);
  /// Of a bundle's icon files, the one for this screen.
  static QString iconName(const QStringList& iconFiles);
};
