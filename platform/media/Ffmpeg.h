#pragma once

extern "C" {
#include <libavcodec/avcodec.h>
#include <libavformat/avformat.h>
}

#include <QImage>
#include <QString>
#include <memory>

/// Owners of FFmpeg's objects and the one safe way to open a file with it. For this folder's
/// sources only.
namespace platform::media::ffmpeg {

template <auto free>
struct Free {
  template <class T>
  void operator()(T* object) const {
    free(&object);
  }
};
using Input = std::unique_ptr<AVFormatContext, Free<avformat_close_input>>;
using Codec = std::unique_ptr<AVCodecContext, Free<avcodec_free_context>>;
using Packet = std::unique_ptr<AVPacket, Free<av_packet_free>>;
using Frame = std::unique_ptr<AVFrame, Free<av_frame_free>>;

/// Plain containers only: a playlist would make the library open other files. Null when it is none.
Input openInput(const QString& path);
// Null when there is no such decoder.
Codec openDecoder(const AVStream& stream);
/// Null for a picture that no screen can show.
QImage toImage(const AVFrame& frame);
/// The main stream of the type, cover art included; null when there is none.
const AVStream* streamOf(AVFormatContext& input, AVMediaType type);
/// Null when the file has no moving picture; cover art does not count.
const AVStream* videoStream(AVFormatContext& input);
/// Clockwise, one of 0, 90, 180 and 270.
int rotationOf(const AVStream& stream);

}  // namespace platform::media::ffmpeg
