#pragma once
extern "C" {
#include <libavcodec/avcodec.h>
#include <libavformat/avformat.h>
#include <libswresample/swresample.h>
#include <libswscale/swscale.h>
}

#include <memory>
#include <stdexcept>
#include <string>

// Owners for FFmpeg's objects, and its errors as exceptions. For the film module and the film tool alone.
namespace rt::codec {

struct Free {
  void operator()(AVCodecContext* codec) const { avcodec_free_context(&codec); }
  void operator()(AVFrame* frame) const { av_frame_free(&frame); }
  void operator()(AVPacket* packet) const { av_packet_free(&packet); }
  void operator()(SwsContext* scaler) const { sws_freeContext(scaler); }
  void operator()(SwrContext* resampler) const { swr_free(&resampler); }
  void operator()(AVFormatContext* file) const {
    if (file->iformat) return avformat_close_input(&file);
    avio_closep(&file->pb);
    avformat_free_context(file);
  }
  void operator()(AVIOContext* access) const {
    av_freep(&access->buffer);
    avio_context_free(&access);
  }
};
template <class T>
using Handle = std::unique_ptr<T, Free>;

// Passes a result on, unless it is an error.
inline int Check(int result) {
  if (result >= 0) return result;
  char text[AV_ERROR_MAX_STRING_SIZE];
  av_strerror(result, text, sizeof text);
  throw std::runtime_error(text);
}

}  // namespace rt::codec
