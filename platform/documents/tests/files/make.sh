#!/usr/bin/env bash
# Makes the files beside it with LibreOffice. Each has a red area in the middle of its first page.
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
