#!/usr/bin/env bash
# Makes the files beside it with other programs (ImageMagick, ExifTool, heif-enc, img2webp, tiffset,
# ffmpeg). Upright, each picture is 96 x 64 with a red top left quarter on blue.
set -eu
cd "$(dirname "$0")"
tags=(-q -overwrite_original -n -DateTimeOriginal='2017:05:01 12:30:00' -OffsetTimeOriginal=+08:00
      -GPSLatitude=33.5 -GPSLatitudeRef=S -GPSLongitude=70.25 -GPSLongitudeRef=W)
convert -size 96x64 xc:blue -fill red -draw 'rectangle 0,0 47,31' -strip PNG24:upright.png
convert upright.png upright.webp
convert upright.png upright.tif
convert upright.png -flop mirrored.png
img2webp -lossless -d 100 upright.png mirrored.png -o moving.webp
rm mirrored.png
convert upright.png -rotate -90 -compress zip turned.tif
tiffset -s 274 6 turned.tif
stored=('' -flop '-rotate 180' -flip -transpose '-rotate -90' -transverse '-rotate 90')
for orientation in 1 2 3 4 5 6 7 8; do
  convert upright.png ${stored[orientation - 1]} "orientation$orientation.jpg"
  exiftool "${tags[@]}" -Orientation=$orientation "orientation$orientation.jpg"
done
heif-enc -q 50 orientation1.jpg -o upright.heic
heif-enc -q 50 -t 48 orientation1.jpg -o thumbnail.heic
video=(-v error -y -loop 1 -r 5 -i upright.png -t 2 -pix_fmt yuv420p)
facts=(-metadata creation_time=2017-05-01T04:30:00Z -metadata location=-33.5000-070.2500/)
ffmpeg "${video[@]}" "${facts[@]}" upright.mp4
ffmpeg "${video[@]}" -vf transpose=clock sideways.mov
ffmpeg -v error -y -i sideways.mov -c copy -metadata:s:v rotate=90 "${facts[@]}" turned.mov
rm sideways.mov
ffmpeg -v error -y -f lavfi -i sine=duration=0.3 -b:a 32k tone.mp3
# 180 x 320 as shown, with sound, and worth compressing.
ffmpeg -v error -y -f lavfi -i testsrc2=size=320x180:rate=15 -f lavfi -i sine=sample_rate=48000 \
  -t 2 -pix_fmt yuv420p -b:v 250k -ac 2 -b:a 32k sideways.mov
ffmpeg -v error -y -i sideways.mov -c copy -metadata:s:v rotate=270 -movflags faststart clip.mov
rm sideways.mov
