#!/usr/bin/env bash
# Makes the files beside it with other programs (ImageMagick, Ghostscript, qpdf).
set -eu
cd "$(dirname "$0")"
convert -delay 100 -size 96x64 xc:red xc:blue -loop 0 blink.gif
# Odd pages have a red square in the middle, even ones a blue one.
gs -q -sDEVICE=pdfwrite -o long.pdf -c '1 1 500 { /n exch def
  /Helvetica findfont 48 scalefont setfont 72 700 moveto (Page ) show n 3 string cvs show
  n 2 mod 0 1 n 2 mod sub setrgbcolor 200 300 200 200 rectfill showpage } for'
qpdf --object-streams=generate --replace-input long.pdf
qpdf --empty --pages long.pdf 1-3 -- --encrypt 密码 owner 256 -- locked.pdf
# The name of one folder would end a script's string, and is that of a bridge command.
python3 - <<'END'
import zipfile
with zipfile.ZipFile('trip.zip', 'w', zipfile.ZIP_DEFLATED) as archive:
    for name in ['说明.txt', "it's loadFinish/<b>.txt", "it's loadFinish/西湖/断桥.txt", '照片/']:
        archive.writestr(name, '' if name.endswith('/') else name * 100)
END
