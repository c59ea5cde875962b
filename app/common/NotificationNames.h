#pragma once

#include <QString>

/// The names under which the app's parts tell each other what happened, and the keys of what they
/// send along. All are posted on the main thread, so screens observe them directly. The texts are
/// data: some are stored, so none may change.

/// User info of the task notifications: the task record.
inline const QString kTask = QStringLiteral("kTask");
/// User info of the task notifications: the task state.
inline const QString kState = QStringLiteral("kState");
/// The local photo filter finished a pass.
inline const QString kZVPhotoFilterFinishNotification =
    QStringLiteral("kZVPhotoFilterFinishNotification");
/// The photo filter finished matching local photos against the cloud list.
inline const QString kZVPhotoFilterCloudFinishNotification =
    QStringLiteral("kZVPhotoFilterCloudFinishNotification");
/// The photo filter completed all passes.
inline const QString kZVPhotoFilterCompleteFinishNotification =
    QStringLiteral("kZVPhotoFilterCompleteFinishNotification");
/// A cloud photo was saved into the system album.
inline const QString kCloudSavePhotoSuccessNotification =
    QStringLiteral("kCloudSavePhotoSuccessNotification");
/// Loading of the local photo assets finished.
inline const QString kZVLoadPhotoAssetsFinishNotification =
    QStringLiteral("__kZVLoadPhotoAssetsFinishNotification__");
/// The enumerated local photo assets changed.
inline const QString kZVEnumPhotoAssetsRefreshNotification =
    QStringLiteral("__kZVEnumPhotoAssetsRefreshNotification__");
/// Its user info: the asset count.
inline const QString kZVEnumPhotoAssetsRefreshNotificationCountKey =
    QStringLiteral("__kZVEnumPhotoAssetsRefreshNotificationCountKey__");
/// Error domain of photo-backup errors (an error domain, not a notification).
inline const QString ZVAlbumBackupErrorDomain2 = QStringLiteral("__ZVAlbumBackupErrorDomain2__");
/// The photo backup status changed.
inline const QString ZVAlbumBackupStatusDidChangedNotification =
    QStringLiteral("__ZVAlbumBackupStatusDidChangedNotification__");
/// A photo backup setting changed.
inline const QString ZVAlbumBackupSettingDidChangedNotification =
    QStringLiteral("__ZVAlbumBackupSettingDidChangedNotification__");
/// Photo backup started.
inline const QString ZVAlbumBackupDidStartedNotification =
    QStringLiteral("__ZVAlbumBackupDidStartedNotification__");
/// Photo backup finished.
inline const QString ZVAlbumBackupDidFinishedNotification =
    QStringLiteral("__ZVAlbumBackupDidFinishedNotification__");
/// Photo backup failed.
inline const QString ZVAlbumBackupDidFailedNotification =
    QStringLiteral("__ZVAlbumBackupDidFailedNotification__");
/// Photo backup progress or content changed.
inline const QString ZVAlbumBackupDidChangedNotification =
    QStringLiteral("__ZVAlbumBackupDidChangedNotification__");
/// The shared-folder group list changed.
inline const QString kZVShareDocGroupsRefreshNotification =
    QStringLiteral("__kZVShareDocGroupsRefreshNotification__");
/// A transfer task changed status.
inline const QString kCloudTaskStatusChangedNotification =
    QStringLiteral("__kCloudTaskStatusChangedNotification__");
/// A transfer task made progress.
inline const QString kCloudTaskProgressChangedNotification =
    QStringLiteral("__kCloudTaskProgressChangedNotification__");
/// The transfer task list changed.
inline const QString kCloudTaskListChangedNotification =
    QStringLiteral("__kCloudTaskListChangedNotification__");
/// A transfer task finished.
inline const QString kCloudTaskFinishedNotification =
    QStringLiteral("__kCloudTaskFinishedNotification__");
/// The transfer list started or stopped running.
inline const QString kCloudTaskListRunningStateNotification =
    QStringLiteral("__kCloudTaskListRunningStateNotification__");
/// The signed-in user's information was refreshed.
inline const QString kZVUserInfoRefreshNotification =
    QStringLiteral("__kZVUserInfoRefreshNotification__");
/// The chat-app sign-in ticket is ready.
inline const QString kZVGabbloTicketReadyNotification =
    QStringLiteral("__kZVGabbloTicketReadyNotification__");
/// Fetching the cloud photo list finished.
inline const QString kCloudAlbumFetchFinishedNotification =
    QStringLiteral("__kCloudAlbumFetchFinishedNotification__");
/// Its user info: the file list.
inline const QString kCloudAlbumFileListKey = QStringLiteral("__kCloudAlbumFileListKey__");
/// The overlay window is about to hide.
inline const QString kZVOverlayWindowWillHidden = QStringLiteral("__kZVOverlayWindowWillHidden__");
/// A screen is about to be opened from a URL.
inline const QString kZVWillOpenUrlPage = QStringLiteral("__kZVWillOpenUrlPage__");
/// A note was uploaded.
inline const QString kNoteUploadSuccessNotification =
    QStringLiteral("__kNoteUploadSuccessNotification__");
/// A note was deleted.
inline const QString kNoteDeleteSuccessNotification =
    QStringLiteral("__kNoteDeleteSuccessNotification__");
/// This phone has removed files from the cloud: those of the object, a ZelvarItemList.
inline const QString kFileRemovedNotification = QStringLiteral("__kFileRemovedNotification__");
/// A file's name or local status changed. Lists learn of it by kListsChangedNotification.
inline const QString kFileStatusChangedNotification =
    QStringLiteral("__kFileStatusChangedNotification__");
/// The local file cache was cleared.
inline const QString kFileCacheClearedNotification =
    QStringLiteral("__kFileCacheClearedNotification__");
/// The picture group list changed.
inline const QString kZVPicGroupListChangedNotification =
    QStringLiteral("__kZVPicGroupListChangedNotification__");
/// The computed size of the local cache changed.
inline const QString kCloudSettingOfflineFileSizeChanged =
    QStringLiteral("__kCloudSettingOfflineFileSizeChanged__");
/// The screen lock was turned on.
inline const QString kScreenLockIsOpenSuccess = QStringLiteral("__kScreenLockIsOpenSuccess");
/// The screen lock was turned off.
inline const QString kScreenLockIsCloseSuccess = QStringLiteral("__kScreenLockIsCloseSuccess");
/// The screen lock code was changed.
inline const QString kScreenLockIsModifySuccess = QStringLiteral("__kScreenLockIsModifySuccess");
/// The separate password was changed.
inline const QString kSeparatePasswordModifySuccess =
    QStringLiteral("SEPARATE_PASSWORD_MODIFY_SUCCESS");

// User info of the login notifications.
/// The error of a failed login.
inline const QString kZVErrorKey = QStringLiteral("__ZVErrorKey");
/// The user id.
inline const QString kZVUserIDKey = QStringLiteral("__ZVUserIDKey__");
/// The verification code data of a login that needs one.
inline const QString kZVVerificationCodeKey = QStringLiteral("__ZVVerificationCodeKey");

// What a service without a screen has to tell the user; a short message over the screen shows it.
inline const QString kUserSuccessNotification = QStringLiteral("__kUserSuccessNotification__");
inline const QString kUserErrorNotification = QStringLiteral("__kUserErrorNotification__");
inline const QString kUserHintNotification = QStringLiteral("__kUserHintNotification__");
/// Their user info: the text.
inline const QString kUserTextKey = QStringLiteral("text");

/// The "kQelStatus" of the link's "QelConnectionStatus" while requests reach the cloud.
inline constexpr int kQelConnected = 2;
