#pragma once

#include "sdk/openplatform/common/URLTools.h"
#include "sdk/openplatform/objects/KXApiMessage.h"
#include "sdk/openplatform/objects/KXApiSendResult.h"

/// Decides how a message reaches the messenger: by a link, by a web page, or not at all. Apps
/// call KXApiInterface. Main thread.
class KXApi {
 public:
  /// Tells the messenger of this app, and the scheme by which it calls back.
  static void registerPluginWithId(const QString& scheme);

  // The messenger shows what it can do by the schemes that it owns.
  static bool isKXInstalled() { return openplatform::canOpen("mkx://"); }
  static bool isKXSupportApi() { return openplatform::canOpen("mkxapi://"); }
  static bool isKXSupportTovraShare() { return openplatform::canOpen("mkxopensdkapiV2://"); }
  static bool isKXSupportAddFriend() { return openplatform::canOpen("mkxopensdkfriend://"); }
  static bool isKXSupportApiForWPA() { return openplatform::canOpen("mkxwpa://"); }
  static bool isKXSupportApiForGameConsortiumBindingGroup() {
    return openplatform::canOpen("mkxgamebindinggroup://");
  }
  static bool isKXSupportApiForDataLine() { return openplatform::canOpen("mkxopensdkdataline://"); }
  static bool isKXSupportKXGroupTribeShare() {
    return openplatform::canOpen("mkxopensdkgrouptribeshare://");
  }

  /// The messenger's page in the app store; the deployment names it.
  static QString getKXInstallURL();
  static bool openKXApp();
  /// Shows a group's card; the number may be empty.
  static bool joinGroup(const QString& groupUin, const QString& key);

  static KXApiSendResult sendMessage(const KXApiMessage& message);
};
