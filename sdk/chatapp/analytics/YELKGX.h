#pragma once

#include <QString>

/// The SDK's own use of its analytics: starts the engine, and reports each time that the app goes
/// to the background. Main thread.
class YELKGX {
 public:
  static QString ConvertGXappkey(const QString& appId);
  static void startWithAppkey(const QString& appId);
};
