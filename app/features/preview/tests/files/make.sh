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
# Four minutes whose grey value is the second, filled up to 15 MB, with the index at the end. Packed
# for qUncompress.
ffmpeg -v error -y -f lavfi -i "nullsrc=size=160x90:rate=5,format=gbrp,geq=r=T:g=T:b=T" -t 240 \
  -pix_fmt yuv420p -g 10 -b:v 500k -maxrate 500k -bufsize 500k -x264-params filler=1 long.mp4
python3 -c 'import sys, zlib; d = sys.stdin.buffer.read()
sys.stdout.buffer.write(len(d).to_bytes(4, "big") + zlib.compress(d, 9))' < long.mp4 > long.mp4.z
rm long.mp4
