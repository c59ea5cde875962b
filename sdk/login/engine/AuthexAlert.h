#pragma once

#include <QString>

/// Posted on main when the SDK has something to tell the user: "title", "message" and "button".
/// With "url", the button opens that link.
inline const QString kAuthexShowAlert = QStringLiteral("AuthexShowAlert");

/// An alert with one button. The SDK has no views, so the application shows it. Any thread.
struct AuthexAlert {
  QString title;
  QString message;
  QString button;
  QString url{};

  void show(double delaySeconds = 0) const;
};
