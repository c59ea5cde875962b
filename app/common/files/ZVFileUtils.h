#pragma once

#include <QSizeF>
#include <QStringList>
#include <QVariant>

#include "platform/foundation/files/Files.h"
#include "platform/ui/view/Image.h"

/// What a file name tells about the file, and the small operations on files that screens and
/// managers share. Failures are false, null or 0. Any thread; the second half touches the disk.
class ZVFileUtils {
 public:
  /// In lower case, with "jpg" for "jpeg" and the short office forms; "unknown" when there is none.
  static QString getFileExtensionByName(const QString& name);
  static const QStringList& getZelvarSupportedPreviewExtensions();
  static const QStringList& getIosNotSupportedFileExtensions();

  static bool isImageFile(const QString& name);
  static bool isVideoFile(const QString& name);
  static bool isHTMLFile(const QString& name);
  static bool isCSVFile(const QString& name);
  static bool isSupportedZelvarPreview(const QString& name);
  static bool isIosNotSupported(const QString& name);
  static bool isDocTypeFile(const QString& name);
  static bool isXLSTypeFile(const QString& name);
  static bool isPPTTypeFile(const QString& name);
  static bool isPDFTypeFile(const QString& name);
  static bool isAnimatedImageFile(const QString& name);
  static bool isCompressedFile(const QString& name);
  static bool isAudioFile(const QString& name);
  static bool isTextFile(const QString& name);
  static bool isWordSupportOpenTypeFile(const QString& name);
  static bool isExcelSupportOpenTypeFile(const QString& name);
  static bool isPPTSupportOpenTypeFile(const QString& name);
  static bool isALAssetFile(const QString& name);
  /// The system knows what kind of file it is.
  static bool isIosSupported(const QString& path);

  enum OpenType { preview = 1, otherApp = 2, none = 3 };
  static OpenType getFileOpenTypeByFileName(const QString& name);
  /// "ms-word", "ms-powerpoint", "ms-excel" or null.
  static QString officeURLSchemePrefix(const QString& name);

  /// As the server configuration says.
  static bool isOfficeSupportOpenTypeFile(const QString& name);
  static QVariant onlinePrevewConf(const QString& name);
  static bool isOnlinePreviewSupportDocFile(const QString& name);

  /// The kind of file whose picture stands for the extension.
  static QString realExtension(const QString& extension);
  /// Sizes below 640 take the small pictures.
  static QString getIconNameWithExtension(const QString& extension, int size);
  static QString getFileIconName(const QString& name, int size);
  /// A kind without a picture gets the plain one.
  static ui::Image defaultZelvarIcon(int size);
  static ui::Image getFileIcon(const QString& name, int size);
  static ui::Image listIconWithExtension(const QString& extension, int size);
  static ui::Image thumbIconWithExtension(const QString& extension);
  static ui::Image fileSmallIconWithFileName(const QString& name, const QString& extension = {});

  enum NameCheck {
    valid = 0,
    badCharacter = 1,
    badDot = 2,
    reserved = 3,
    missing = 4,
    tooLong = 5,
  };
  static NameCheck checkNameValid(const QString& name);

  /// A file in the way goes.
  static bool createDirAtPath(const QString& path);
  /// Deletes a file, or all files below a folder, whose folders stay. What is called "AuthexConf"
  /// stays as well, like the paths of `kept`. Links go, what they lead to does not.
  static void deleteFileRecursive(const QString& path, const QStringList& kept = {});
  static const QStringList& directoryWhiteList();
  static bool moveFileFrom(const QString& from, const QString& to);

  // Other names for operations of platform::files, which the app uses directly.
  static bool checkFileExists(const QString& path) { return platform::files::exists(path); }
  static bool checkDirExists(const QString& path) { return platform::files::isFolder(path); }
  static bool removeFileAtPath(const QString& path) { return platform::files::remove(path); }
  static int64_t folderSizeAtPath(const QString& path) { return platform::files::folderSize(path); }
  static int64_t fileSize(const QString& path) { return platform::files::size(path); }

  struct Md5 {
    QString md5;  // null when the file cannot be read to its end
    int64_t fileSize = 0;
  };
  static Md5 getMd5(const QString& path);

  /// In pixels, as the picture is shown; 0 × 0 when there is none.
  static QSizeF sizeOfImagePath(const QString& path);
  /// No side longer than the size. Kept in the temporary folder for the next time.
  static ui::Image thumbImage(const QString& path, int size);

  static QString noteImageCachePathWithName(const QString& name);
  static QString nameOfImagePath(const QString& path);
  static QString refreshNoteImagePath(const QString& path);
  static int64_t getMemoryWarningThreshold();
};
