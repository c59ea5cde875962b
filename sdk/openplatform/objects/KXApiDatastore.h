#pragma once

#include "sdk/openplatform/objects/KXApiMessage.h"
#include "sdk/openplatform/objects/KXApiRecords.h"

/// What the app has registered with the share API, and the pasteboards that it shares with the
/// messenger. Writing gives false when the disk refuses. Main thread.
class KXApiDatastore {
 public:
  static KXApiDatastore& instance();

  /// All null until registered. The messenger calls the app back by `scheme`.
  QString scheme;
  QString appId;
  QString appName;
  QString openId;
  QString uin;
  QString webviewToken;

  /// Takes the place of an earlier entry of the same bundle.
  static bool registerWithMetadata(const KXPluginMetadata& metadata);

  static bool setAdItemArray(const QList<KXApiAdItem>& items);
  /// An item that cannot be read is empty.
  static QList<KXApiAdItem> getAdItemArray();

  /// None clears it.
  static bool setApiMessage(const std::optional<KXApiMessage>& message);
  static std::optional<KXApiMessage> getApiMessage();

  /// What does not fit into a link. Goes where the installed messenger looks for it.
  static bool setApiLargeData(const QVariantMap& data);
  static QVariantMap getApiLargeData();
  static QVariantMap getApiLargeDataByGeneralPastboard();
  static void clearApiLargeData();
  static bool isKXSupportApiGeneralPastboard();
};
