#include "app/common/files/ZVFileUtils.h"

#include <QHash>
#include <QRegularExpression>

#include "app/common/LogModules.h"
#include "app/common/settings/CloudUserDefaultsUtils.h"
#include "app/common/settings/ConfigKeys.h"
#include "base/Process.h"
#include "platform/foundation/Log.h"
#include "platform/foundation/files/Files.h"
#include "platform/foundation/text/Text.h"
#include "platform/ui/view/Pictures.h"

// What names tell. The operations on the disk stand in ZVFileUtilsDisk.cpp.

namespace {

constexpr int kSmallIconLimit = 640;

QStringList words(const char* text) {
  return QString::fromLatin1(text).split(' ');
}

QString rawExtension(const QString& name) {
  return platform::pathExtension(name);
}

bool isOneOf(const QString& extension, const QStringList& members) {
  return members.contains(extension.toUpper());
}

const QHash<QString, QString>& iconFamilies() {
  static const QHash<QString, QString> families = [] {
    constexpr std::pair<const char*, const char*> kFamilies[] = {
        {"bmp", "gif jpeg jpg png webp"},
        {"bat", "asp bak exe exec log msi old tmp xmin"},
        {"xls", "xlsx et"},
        {"doc", "docx rtf wps"},
        {"ai", "eps"},
        {"xml", "c code html htm"},
        {"mp3", "aac acc aiff amr ape flac m4a mid midi ogg rtttl wav wave wma xmf"},
        {"fon", "otf ttc ttf"},
        {"swf", "fla flv"},
        {"hlp", "chm"},
        {"zip", "7z ace cab compressed dmg iso jar rar tar uue"},
        {"mov", "3gp asf avi dat f4a mkv mod mp4 mpe mpeg mpg rm rmvb webm wmf wmv"},
        {"ppt", "dps pptx"},
        {"txt", "document rp"}};
    QHash<QString, QString> all;
    for (const auto& [family, members] : kFamilies) {
      for (const QString& member : words(members)) all.insert(member, family);
    }
    return all;
  }();
  return families;
}

QVariantMap filePreviewConfig() {
  return CloudUserDefaultsUtils::objectForUserKey(kUserDefaultsFilePreviewConfigDict).toMap();
}

}  // namespace

QString ZVFileUtils::getFileExtensionByName(const QString& name) {
  static const QHash<QString, QString> shortForms{
      {"jpeg", "jpg"}, {"pptx", "ppt"}, {"docx", "doc"}, {"xlsx", "xls"}};
  const QString given = isALAssetFile(name) ? name.split("ext=").last() : rawExtension(name);
  const QString extension = given.toLower();
  return extension.isEmpty() ? "unknown" : shortForms.value(extension, extension);
}

const QStringList& ZVFileUtils::getZelvarSupportedPreviewExtensions() {
  static const QStringList extensions = words(
      "PNG JPG JPEG BMP GIF TIFF MP3 AAC ALAC AIFF M4A M4R M4V FLAC WAV MOV MP4 MPV 3GP RMVB AVI "
      "APE FLV H261 H263 H264 MPEG4 PPTX DOC DOCX XLS XLSX CSV PPT PDF HTML HTM NUMBERS KEY PAGES "
      "TXT RTF RAR ZIP 7Z C MM H CPP MD");
  return extensions;
}

const QStringList& ZVFileUtils::getIosNotSupportedFileExtensions() {
  static const QStringList extensions = words("EXE DLL DWG DAY CS LUA PDG APK IPA VCF PSD");
  return extensions;
}

// The first group looks at the normalised extension, the second at the one that stands there.

bool ZVFileUtils::isImageFile(const QString& name) {
  static const QStringList members = words("PNG JPG JPEG BMP GIF TIFF TIF");
  return isOneOf(getFileExtensionByName(name), members);
}
bool ZVFileUtils::isVideoFile(const QString& name) {
  static const QStringList members =
      words("MP4 MOV MKV 3GP MPV AVI RMVB WMF MPG RM ASF MPEG WMV FLV F4A WEBM VOB M4V");
  return isOneOf(getFileExtensionByName(name), members);
}
bool ZVFileUtils::isHTMLFile(const QString& name) {
  return isOneOf(getFileExtensionByName(name), {"HTML", "HTM"});
}
bool ZVFileUtils::isCSVFile(const QString& name) {
  return isOneOf(getFileExtensionByName(name), {"CSV"});
}
bool ZVFileUtils::isSupportedZelvarPreview(const QString& name) {
  return isOneOf(getFileExtensionByName(name), getZelvarSupportedPreviewExtensions()) ||
         isTextFile(name);
}
bool ZVFileUtils::isIosNotSupported(const QString& name) {
  return isOneOf(getFileExtensionByName(name), getIosNotSupportedFileExtensions());
}

bool ZVFileUtils::isDocTypeFile(const QString& name) {
  return isOneOf(rawExtension(name), {"DOC", "DOCX", "PAGES", "WPS"});
}
bool ZVFileUtils::isXLSTypeFile(const QString& name) {
  return isOneOf(rawExtension(name), {"XLS", "XLSX", "NUMBERS", "ET"});
}
bool ZVFileUtils::isPPTTypeFile(const QString& name) {
  return isOneOf(rawExtension(name), {"PPT", "PPTX", "KEY", "KEYNOTES", "DPS"});
}
bool ZVFileUtils::isPDFTypeFile(const QString& name) {
  return isOneOf(rawExtension(name), {"PDF"});
}
bool ZVFileUtils::isAnimatedImageFile(const QString& name) {
  return isOneOf(rawExtension(name), {"GIF"});
}
bool ZVFileUtils::isCompressedFile(const QString& name) {
  return isOneOf(rawExtension(name), {"RAR", "ZIP", "7Z"});
}
bool ZVFileUtils::isAudioFile(const QString& name) {
  static const QStringList members = words("MP3 WAV M4A M4R AAC ALAC AIFF APE FLAC MID MIDI WMA");
  return isOneOf(rawExtension(name), members);
}
bool ZVFileUtils::isTextFile(const QString& name) {
  static const QStringList members = words("TXT C CPP H MM M JAVA PY");
  return isOneOf(rawExtension(name), members);
}
bool ZVFileUtils::isWordSupportOpenTypeFile(const QString& name) {
  static const QStringList members = words("DOCX DOCM DOTM DOTX DOC DOT");
  return isOneOf(rawExtension(name), members);
}
bool ZVFileUtils::isExcelSupportOpenTypeFile(const QString& name) {
  static const QStringList members = words("XLSX XLTX XLSB XLSM XLS CSV");
  return isOneOf(rawExtension(name), members);
}
bool ZVFileUtils::isPPTSupportOpenTypeFile(const QString& name) {
  static const QStringList members = words("PPTX PPSX PPT PPS PPTM POTM POTX PPSM POT THMX");
  return isOneOf(rawExtension(name), members);
}

bool ZVFileUtils::isALAssetFile(const QString& name) {
  return name.startsWith("assets-library");
}

bool ZVFileUtils::isIosSupported(const QString& path) {
  const QString type = platform::files::mediaType(path);
  platform::logInfo(kModuleView, "Detail UTI String : " + type);
  return !type.isNull();
}

ZVFileUtils::OpenType ZVFileUtils::getFileOpenTypeByFileName(const QString& name) {
  if (isSupportedZelvarPreview(name)) return preview;
  return isIosSupported(name) && !isIosNotSupported(name) ? otherApp : none;
}

QString ZVFileUtils::officeURLSchemePrefix(const QString& name) {
  if (isWordSupportOpenTypeFile(name)) return "ms-word";
  if (isPPTSupportOpenTypeFile(name)) return "ms-powerpoint";
  if (isExcelSupportOpenTypeFile(name)) return "ms-excel";
  return {};
}

bool ZVFileUtils::isOfficeSupportOpenTypeFile(const QString& name) {
  const QVariant list =
      CloudUserDefaultsUtils::objectForUserKey(kUserDefaultsOfficeSupportEditFormat);
  return list.isValid() && list.toString().split('|').contains(rawExtension(name).toLower());
}

QVariant ZVFileUtils::onlinePrevewConf(const QString& name) {
  const QString key = "FilePreview_ext_" + rawExtension(name).toLower();
  const QVariant value = filePreviewConfig().value(key);
  platform::logDebug(kModuleNone, QString("previewConf key:%1, val:%2").arg(key, value.toString()));
  return value;
}

bool ZVFileUtils::isOnlinePreviewSupportDocFile(const QString& name) {
  const QVariant list = filePreviewConfig().value("FilePreview_support_ext");
  return list.isValid() && list.toString().split('|').contains(rawExtension(name).toLower());
}

QString ZVFileUtils::realExtension(const QString& extension) {
  return iconFamilies().value(extension, extension);
}

QString ZVFileUtils::getIconNameWithExtension(const QString& extension, int size) {
  const QString pattern = size < kSmallIconLimit ? "ico_%1_small.png" : "dir_grid_%1.png";
  return pattern.arg(realExtension(extension.toLower()));
}

QString ZVFileUtils::getFileIconName(const QString& name, int size) {
  return getIconNameWithExtension(getFileExtensionByName(name), size);
}

ui::Image ZVFileUtils::defaultZelvarIcon(int size) {
  return ui::Image::named(size < kSmallIconLimit ? "ico_normal_small.png" : "dir_grid_normal.png");
}

ui::Image ZVFileUtils::getFileIcon(const QString& name, int size) {
  return listIconWithExtension(getFileExtensionByName(name), size);
}

ui::Image ZVFileUtils::listIconWithExtension(const QString& extension, int size) {
  const QString name = getIconNameWithExtension(extension, size);
  return ui::hasPicture(name) ? ui::Image::named(name) : defaultZelvarIcon(size);
}

ui::Image ZVFileUtils::thumbIconWithExtension(const QString& extension) {
  return listIconWithExtension(extension, kSmallIconLimit);
}

ui::Image ZVFileUtils::fileSmallIconWithFileName(const QString& name, const QString& extension) {
  const QString kind = extension.isNull() ? getFileExtensionByName(name) : extension;
  const QString own = QString("dir_grid_small_%1.png").arg(realExtension(kind));
  return ui::Image::named(ui::hasPicture(own) ? own : "dir_grid_small_normal.png");
}

ZVFileUtils::NameCheck ZVFileUtils::checkNameValid(const QString& name) {
  static const QRegularExpression badCharacters(R"([\\/:*?"<>|])");
  static const QRegularExpression reservedNames(R"(^(CON|AUX|COM[0-9]|LPT[0-9]|PRN|NUL)$)",
                                                QRegularExpression::CaseInsensitiveOption);
  if (name.isEmpty()) return missing;
  if (name.contains(badCharacters)) return badCharacter;
  if (name.startsWith('.') || name.endsWith('.')) return badDot;
  if (name.contains(reservedNames)) return reserved;
  return name.size() > 256 ? tooLong : valid;
}
