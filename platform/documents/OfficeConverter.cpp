#include "platform/documents/OfficeConverter.h"

namespace platform {
namespace {

/// A suite that finds no profile of its version first tests its graphics, which takes far longer
/// than a document: so it finds one of a version that never was.
constexpr const char* kOfficeScript = R"(
user=/tmp/.config/libreoffice/4/user
mkdir -p $user && cat >$user/registrymodifications.xcu <<'END'
<?xml version="1.0" encoding="UTF-8"?>
<oor:items xmlns:oor="http://openoffice.org/2001/registry">
  <item oor:path="/org.openoffice.Setup/Product">
    <prop oor:name="ooSetupLastVersion" oor:op="fuse"><value>99.9</value></prop>
  </item>
</oor:items>
END
document=$(echo /in/*)
convert() { soffice --headless --norestore "$@" --outdir /tmp $document >&2; }
case $document in *.csv)
  # The suite takes every table for a Western one with commas unless it is told.
  case $(head -c 2 $document | od -An -tx1) in ' ff fe' | ' fe ff')
    iconv -f UTF-16 -t UTF-8 $document >document.csv
    document=document.csv
  esac
  charset=76  # UTF-8; 85 is GB18030
  iconv -f UTF-8 $document >/dev/null || charset=85
  tab=$(printf '\t')
  line='
'
  # Of the first two lines: a heading may have other signs in its words.
  case $(sed -n 's/"[^"]*"//g; 1{p;$p}; 2{p;q}' $document) in
    *$tab*$line*$tab*) separator=9 ;;
    *\;*$line*\;*) separator=59 ;;  # beside numbers like 1,5
    *) separator=44 ;;
  esac
  convert "--infilter=Text - txt - csv (StarCalc):$separator,34,$charset" --convert-to ods
  # The suite would print headings of its own, "document" and "Page 1".
  bsdtar -xf document.ods styles.xml
  sed -i 's/<style:\(header\|footer\)>/<style:\1 style:display="false">/g' styles.xml
  bsdtar -cf - --exclude styles.xml @document.ods | bsdtar -cf new.ods --format=zip @- styles.xml
  mv new.ods document.ods
  document=document.ods
esac
convert --convert-to pdf && cat document.pdf)";

constexpr const char* kCompoundFile = "\xD0\xCF\x11\xE0";

/// A compound file consists of places of this size. Streams and their names begin at one.
constexpr qint64 kPlaceBytes = 64;

bool marksLock(const QByteArray& place) {
  static const QByteArray package(reinterpret_cast<const char*>(u"EncryptedPackage"), 32);
  const auto has = [&](qsizetype at, QByteArrayView bytes) {
    return place.mid(at, bytes.size()) == bytes;
  };
  return has(0, package) ||                                             // docx, xlsx, pptx
         (has(0, "\xEC\xA5") && has(12, "\xBF") && (place[11] & 1)) ||  // doc
         (has(0, "\x09\x08\x10") && has(20, "\x2F")) ||                 // xls
         (has(2, "\xF6\x0F") && has(12, "\xDF\xC4\xD1\xF3"));           // ppt
}

}  // namespace

OfficeConverter::OfficeConverter(QString cacheFolder)
    : SandboxConverter(std::move(cacheFolder), kOfficeScript, ".pdf") {}

/// The suite would take anything else for plain text, and print pages of noise or an empty one.
bool OfficeConverter::accepts(QFile& file, const QString& extension) const {
  const QByteArray head = file.peek(64);
  if (head.startsWith("PK\x03\x04") || head.startsWith(kCompoundFile)) return true;
  // Exports of other programs hide markup behind the old extensions.
  const QByteArray text = head.mid(head.startsWith("\xEF\xBB\xBF") ? 3 : 0).trimmed();
  return text.startsWith("{\\rtf") || extension == "csv" ||
         (text.startsWith('<') && (extension == "doc" || extension == "xls"));
}

bool OfficeConverter::isLocked(const QString& document) {
  QFile file(document);
  if (!file.open(QIODevice::ReadOnly) || !file.peek(4).startsWith(kCompoundFile)) return false;
  for (QByteArray place; !(place = file.read(kPlaceBytes)).isEmpty();) {
    if (marksLock(place)) return true;
  }
  return false;
}

}  // namespace platform
