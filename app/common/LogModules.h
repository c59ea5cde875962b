#pragma once

#include <QString>

/// The modules that the app's log lines name.

inline const QString kModuleAccount = QStringLiteral("Account");
inline const QString kModuleProtocol = QStringLiteral("Protocol");
inline const QString kModuleUpload = QStringLiteral("Upload");
inline const QString kModuleDownload = QStringLiteral("Download");
inline const QString kModuleGalleryBackup = QStringLiteral("GalleryBackup");
inline const QString kModuleAlbumManager = QStringLiteral("AlbumManager");
inline const QString kModuleCloudAlbum = QStringLiteral("CloudAlbum");
inline const QString kModuleView = QStringLiteral("FileViewer");
inline const QString kModuleStatistics = QStringLiteral("Statistics");
inline const QString kModuleUI = QStringLiteral("UI");
inline const QString kModuleShare = QStringLiteral("Share");
inline const QString kModuleAsset = QStringLiteral("Asset");
inline const QString kModuleRegister = QStringLiteral("Register");
inline const QString kModuleNone = QStringLiteral("");
inline const QString kModuleFixora = QStringLiteral("Fixora");
inline const QString kModuleVideoCompress = QStringLiteral("VideoCompress");
inline const QString kModuleRecentFeed = QStringLiteral("RecentFeed");
inline const QString kModuleTask = QStringLiteral("Task");
inline const QString kModuleFileManager = QStringLiteral("FileManager");
inline const QString kModuleBackGroud = QStringLiteral("kModuleBackGroud");
inline const QString kModuleShareDir = QStringLiteral("kModuleShareDir");
inline const QString kModuleNote = QStringLiteral("kModuleNote");
inline const QString kModuleClipboard = QStringLiteral("kModuleClipboard");
