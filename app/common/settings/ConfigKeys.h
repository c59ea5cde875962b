#pragma once

#include <QString>

/// The keys under which the server's configuration lies in the user defaults. They are stored, so
/// none may change.

// Global.
inline const QString kOfficeWOPIURL = QStringLiteral("__kOfficeWOPIURL__");
inline const QString kZelvarOauth2CodeURL = QStringLiteral("__kZelvarOauthURL__");
inline const QString kZelvarOauth2TokenURL = QStringLiteral("__kOfficeOauth2TokenURL__");
inline const QString kUseHUV = QStringLiteral("__kUserHUV__");
inline const QString kUserDefaultsCleanPushInfo = QStringLiteral("__kUserDefaultsCleanPushInfo__");
inline const QString kUserDefaultsUnbackupPushInfo =
    QStringLiteral("__kUserDefaultsUnbackupPushInfo__");
inline const QString kClientParamERRCodeTip = QStringLiteral("__kClientParamERRCodeTip");
inline const QString kAdvertiseInfo = QStringLiteral("__kAdvertiseInfo");

// Per user.
inline const QString kUserDefaultsAvtivityUrlKey = QStringLiteral("__ActivityUrl");
inline const QString kUserDefaultsHideActivityKey = QStringLiteral("__ZVHide_Activity");
inline const QString kUserDefaultsFilePreviewConfigDict = QStringLiteral("__FilePreviewConfigDict");
inline const QString kUserDefaultsVideoPreviewSupportFormat =
    QStringLiteral("__videoPreviewSupportFormat");
inline const QString kUserDefaultsVideoPreviewFullMode = QStringLiteral("__videoPreviewFullMode");
inline const QString kUserDefaultsVideoCompressParam = QStringLiteral("__videoCompressParam");
inline const QString kUserDefaultsSelectorWhiteList = QStringLiteral("__selectorWhiteList");
inline const QString kUserDefaultsPreviewMinFileSize = QStringLiteral("__previewMinFileSize");
inline const QString kUserDefaultsCloudPhotoSectionDistance =
    QStringLiteral("__cloudPhotoSectionDistance");
inline const QString kUserDefaultsZipCloudDecompressMaxSize =
    QStringLiteral("__zipCloudDecompressMaxSize");
inline const QString kUserDefaultsRarCloudDecompressMaxSize =
    QStringLiteral("__rarCloudDecompressMaxSize");
inline const QString kUserDefaults7zCloudDecompressMaxSize =
    QStringLiteral("__7zCloudDecompressMaxSize");
inline const QString kUserDefaultsCookieDomain = QStringLiteral("__cookieDomain");
inline const QString kUserDefaultsActivityUrlNoPxsignKey = QStringLiteral("__ActivityUrl_NoPxsign");
inline const QString kUserDefaultsOfficeSupportEditFormat =
    QStringLiteral("_offcieSupportEditFormat");
inline const QString kOdCountPerDay = QStringLiteral("__kOdCountPerDay__");
inline const QString kUploadFlowPerDay = QStringLiteral("__kUploadFlowPerDay__");
inline const QString kUserDefaultsUnbackupPushAwakeTime = QStringLiteral("__unbackupPushAwakeTime");
inline const QString kUserDefaultsBackupOkMergePush =
    QStringLiteral("__kUserDefaultsBackupOkMergePush__");
