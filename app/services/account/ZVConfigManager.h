#pragma once

#include <QStringList>
#include <QVariantMap>
#include <atomic>

#include "app/common/settings/ConfigKeys.h"
#include "app/services/account/Retry.h"
#include "app/services/account/ZVServiceManager.h"
#include "platform/foundation/records/Settable.h"
#include "sdk/cloud/model/ModelTypes.h"

/// Posted on main when a configuration has come and is stored. The object is the ZelvarCloudConfig.
/// kUserDefaultsHideActivityKey is posted, too, with the flag under the same name.
inline const QString kZVCloudConfigDidChangeNotification =
    QStringLiteral("ZVCloudConfigDidChangeNotification");

/// The settings that the service sends to this client: fetched once for each login and kept in the
/// user defaults. Also places the cookies that sign web pages in. Any thread.
class ZVConfigManager final : public ZVServiceProtocol,
                              public std::enable_shared_from_this<ZVConfigManager> {
 public:
  static const std::shared_ptr<ZVConfigManager>& sharedInstance();

  void willLogin() override;
  void willLogout() override;
  /// A failure changes nothing, and is followed by another try.
  void requestServerConfig();

  /// The last one that came, for any user.
  ZelvarCloudConfigPtr cloudConfig();
  void setCloudConfig(const ZelvarCloudConfigPtr& config);

  // ---- As stored: null or 0 when nothing is.

  QString officeWOPIURL() const { return globalText(kOfficeWOPIURL); }
  QString officeOauth2CodeURL() const { return globalText(kZelvarOauth2CodeURL); }
  QString officeOauth2TokenURL() const { return globalText(kZelvarOauth2TokenURL); }
  QString officeSupportEditFormat() const { return userText(kUserDefaultsOfficeSupportEditFormat); }
  bool isUseHUV() const;

  QString activityUrl() const { return userText(kUserDefaultsAvtivityUrlKey); }
  QString activity_url_no_pxsign() const { return userText(kUserDefaultsActivityUrlNoPxsignKey); }
  bool hideActivity() const { return userNumber(kUserDefaultsHideActivityKey) != 0; }

  QVariantMap filePreviewConfigDict() const;
  int64_t previewMinFileSize() const { return userNumber(kUserDefaultsPreviewMinFileSize); }
  QString previewVideoSupportFormatString() const {
    return userText(kUserDefaultsVideoPreviewSupportFormat);
  }
  int64_t previewFullMode() const { return userNumber(kUserDefaultsVideoPreviewFullMode); }
  QString videoCompressParam() const { return userText(kUserDefaultsVideoCompressParam); }
  QString selectorWhiteList() const { return userText(kUserDefaultsSelectorWhiteList); }
  int64_t cloudSectionDistance() const {
    return userNumber(kUserDefaultsCloudPhotoSectionDistance);
  }
  QString zipCloudDecompressMaxSize() const {
    return userText(kUserDefaultsZipCloudDecompressMaxSize);
  }
  QString rarCloudDecompressMaxSize() const {
    return userText(kUserDefaultsRarCloudDecompressMaxSize);
  }
  QString sevenZipCloudDecompressMaxSize() const {
    return userText(kUserDefaults7zCloudDecompressMaxSize);
  }

  QString odCountPerDayTips() const { return userText(kOdCountPerDay); }
  /// Gigabytes; "20" when nothing is stored.
  QString uploadFlowPerDay_current() const;

  QString cleanPushConfig() const { return globalText(kUserDefaultsCleanPushInfo); }
  QString unbackupPushConfig() const { return globalText(kUserDefaultsUnbackupPushInfo); }
  QString unbackupPushAwakeTime() const { return userText(kUserDefaultsUnbackupPushAwakeTime); }
  /// Seconds; an hour when nothing is stored.
  uint64_t backOkPushMergeTime() const;

  // ---- Cookies. Setting them up waits for the login queue.

  QStringList cookieDomain() const;
  /// The deployment's domains that have a web key of their own.
  static QStringList webKeyDomains();
  void setupCookies();
  void setupCookiesForDomain(const QString& domain);
  void unsetupCookie();
  /// The cookie for a page of the cloud at home that shows what is the user's; null for all others.
  /// Waits for the cloud.
  static QByteArray webTicketFor(const QUrl& page);
  /// Does nothing when any of the three is null.
  static void setCookieDomain(const QString& domain, const QString& name, const QString& value);

 private:
  static QString globalText(const QString& key);
  static QString userText(const QString& key);
  static int64_t userNumber(const QString& key);
  void apply(const ZelvarCloudConfigPtr& config, int64_t uin);

  platform::Settable<ZelvarCloudConfigPtr> cloudConfig_;
  Retry retry_;
};
