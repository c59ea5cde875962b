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
  charset=76  # UTF-8; 85 is GB18030. Without it, the suite takes all for Western ones.
  iconv -f UTF-8 $document >/dev/null || charset=85
  convert "--infilter=Text - txt - csv (StarCalc):44,34,$charset" --convert-to fods
  document=document.fods
  # The suite would print headings of its own, "document" and "Page 1".
  sed -i 's/<style:\(header\|footer\)>/<style:\1 style:display="false">/' $document
esac
convert --convert-to pdf && cat document.pdf)";

}  // namespace

OfficeConverter::OfficeConverter(QString cacheFolder)
    : SandboxConverter(std::move(cacheFolder), kOfficeScript, ".pdf") {}

/// The suite would take anything else for plain text, and print pages of noise or an empty one.
bool OfficeConverter::accepts(QFile& file, const QString& extension) const {
  const QByteArray head = file.peek(64);
  if (head.startsWith("PK\x03\x04") || head.startsWith("\xD0\xCF\x11\xE0")) return true;
  // Exports of other programs hide markup behind the old extensions.
  const QByteArray text = head.mid(head.startsWith("\xEF\xBB\xBF") ? 3 : 0).trimmed();
  return text.startsWith("{\\rtf") || extension == "csv" ||
         (text.startsWith('<') && (extension == "doc" || extension == "xls"));
}

}  // namespace platform
