#!/usr/bin/env bash
# Makes the files beside it with LibreOffice. Each has a red area in the middle of its first page, or a
# password.
set -eu
here=$(cd "$(dirname "$0")" && pwd)
work=$(mktemp -d)
trap 'rm -rf "$work"' EXIT
cd "$work"

# document FILE KIND STYLES BODY
document() {
  local prefixes=
  for name in office:office style:style text:text table:table draw:drawing fo:xsl-fo-compatible svg:svg-compatible; do
    prefixes+=" xmlns:${name%:*}=\"urn:oasis:names:tc:opendocument:xmlns:${name#*:}:1.0\""
  done
  echo "<?xml version=\"1.0\"?><office:document$prefixes office:version=\"1.2\"
    office:mimetype=\"application/vnd.oasis.opendocument.$2\">
    <office:automatic-styles>$3</office:automatic-styles>
    <office:body><office:$2>$4</office:$2></office:body></office:document>" > "$1"
}
repeat() { for n in $(seq "$1"); do echo "${2//@/$n}"; done; }

document report.fodt text \
  '<style:style style:name="red" style:family="paragraph"><style:paragraph-properties fo:background-color="#ff0000"/></style:style>' \
  "$(repeat 10 '<text:p>季度报告 Quarterly report, line @</text:p>')$(repeat 30 '<text:p text:style-name="red"/>')$(repeat 400 '<text:p>第@条 山高月小，水落石出。</text:p>')"
document budget.fods spreadsheet \
  '<style:style style:name="red" style:family="table-cell"><style:table-cell-properties fo:background-color="#ff0000"/></style:style>' \
  "<table:table table:name=\"预算\">$(repeat 45 '<table:table-row><table:table-cell office:value-type="string"><text:p>项目@</text:p></table:table-cell><table:table-cell office:value-type="float" office:value="@"/><table:table-cell table:style-name="red" table:number-columns-repeated="3"/><table:table-cell office:value-type="float" office:value="@00"/></table:table-row>')</table:table>"
document slides.fodp presentation \
  '<style:style style:name="red" style:family="graphic"><style:graphic-properties draw:fill="solid" draw:fill-color="#ff0000"/></style:style>' \
  "$(repeat 3 '<draw:page><draw:frame svg:x="2cm" svg:y="1cm" svg:width="20cm" svg:height="2cm"><draw:text-box><text:p>幻灯片 Slide @</text:p></draw:text-box></draw:frame><draw:rect draw:style-name="red" svg:x="8cm" svg:y="5cm" svg:width="12cm" svg:height="8cm"/></draw:page>')"
for each in report.fodt:docx budget.fods:xlsx slides.fodp:pptx; do
  HOME=$work soffice --headless --convert-to "${each#*:}" --outdir "$here" "${each%:*}"
done

# Only a macro can give a password.
basic=$work/.config/libreoffice/4/user/basic/Standard
cat > "$basic/script.xlb" <<'END'
<library:library xmlns:library="http://openoffice.org/2000/library" library:name="Standard">
  <library:element library:name="Lock"/>
</library:library>
END
cat > "$basic/Lock.xba" <<END
<script:module xmlns:script="http://openoffice.org/2000/script" script:name="Lock" script:language="StarBasic">
Sub Save(source, target, filter)
  Dim hidden(0) As New com.sun.star.beans.PropertyValue
  hidden(0).Name = "Hidden": hidden(0).Value = True
  Dim key(1) As New com.sun.star.beans.NamedValue
  key(0).Name = "OOXPassword": key(0).Value = "secret"
  key(1).Name = "CryptoType": key(1).Value = "Standard"
  Dim how(1) As New com.sun.star.beans.PropertyValue
  how(0).Name = "FilterName": how(0).Value = filter
  how(1).Name = "Password": how(1).Value = "secret"
  If InStr(filter, "2007") &gt; 0 Then how(1).Name = "EncryptionData": how(1).Value = key()
  document = StarDesktop.loadComponentFromURL("file://$work/" &amp; source, "_blank", 0, hidden())
  document.storeToURL("file://$here/" &amp; target, how())
  document.close(True)
End Sub
Sub Main
  Save("letter.fodt", "locked.docx", "MS Word 2007 XML")
  Save("letter.fodt", "locked.doc", "MS Word 97")
  Save("bill.fods", "locked.xls", "MS Excel 97")
  StarDesktop.terminate()
End Sub
</script:module>
END
document letter.fodt text '' '<text:p>Secret</text:p>'
document bill.fods spreadsheet '' '<table:table table:name="a"/>'
HOME=$work soffice --headless "macro:///Standard.Lock.Main"
