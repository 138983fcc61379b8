/*
 * Paints a script's frames one by one and feeds them, with its sound, through FFmpeg encoders into
 * one container file. Shoot sets up an Encoder for each track before it writes the header, as the
 * header describes the streams that those constructors add. Then the sound goes in as a whole, the
 * pictures follow, and the trailer closes the file. Both tracks stamp their frames in their
 * codec's time base and end with a null frame, which makes the encoder hand out what it still
 * holds.
 */
#include "tools/kestrum-films/Shoot.h"

#include "engine/video/codec/Handles.h"

namespace films {
namespace {

using rt::codec::Check;
using rt::codec::Handle;

// One track of the file that is being written.
class Encoder {
 public:
  Encoder(AVFormatContext& file, AVCodecID id, const std::function<void(AVCodecContext&)>& setUp)
      : _file(file), _codec(avcodec_alloc_context3(avcodec_find_encoder(id))) {
    // The codec reads its size, format and time base when it opens, so setUp and the flag come
    // before. The stream's parameters are copied afterwards, since opening fills in the global
    // header that the container's head needs.
    setUp(*_codec);
    _codec->flags |= AV_CODEC_FLAG_GLOBAL_HEADER;
    Check(avcodec_open2(_codec.get(), nullptr, nullptr));
    _stream = avformat_new_stream(&file, nullptr);
    _stream->time_base = _codec->time_base;
    _stream->avg_frame_rate = _codec->framerate;
    Check(avcodec_parameters_from_context(_stream->codecpar, _codec.get()));
  }

  // A picture, or room for so many moments of sound.
  Handle<AVFrame> MakeFrame(int64_t time, int moments = 0) const {
    Handle<AVFrame> frame(av_frame_alloc());
    frame->pts = time;
    // No moments means a picture. Format and sizes must stand before av_frame_get_buffer, which
    // works out the room from them.
    frame->format = moments ? int(_codec->sample_fmt) : int(_codec->pix_fmt);
    frame->width = _codec->width;
    frame->height = _codec->height;
    frame->nb_samples = moments;
    frame->ch_layout = _codec->ch_layout;
    Check(av_frame_get_buffer(frame.get(), 0));
    return frame;
  }

  // None ends the track.
  void Write(const AVFrame* frame) {
    Check(avcodec_send_frame(_codec.get(), frame));
    const Handle<AVPacket> packet(av_packet_alloc());
    // One frame may give no packet or several, so this drains the encoder until it wants more
    // input or has ended.
    while (avcodec_receive_packet(_codec.get(), packet.get()) == 0) {
      packet->duration = std::max<int64_t>(packet->duration, 1);
      packet->stream_index = _stream->index;
      // Writing the header may change the stream's time base. From 1/30 to 1/15360, say, the time
      // 2 becomes 1024.
      av_packet_rescale_ts(packet.get(), _codec->time_base, _stream->time_base);
      Check(av_interleaved_write_frame(&_file, packet.get()));
    }
  }

 private:
  AVFormatContext& _file;
  const Handle<AVCodecContext> _codec;
  AVStream* _stream;
};

void WritePictures(Encoder& encoder, const Script& script) {
  const int width = script.GetWidth(), height = script.GetHeight();
  const Handle<SwsContext> scaler(sws_getContext(width, height, AV_PIX_FMT_RGBA, width, height, AV_PIX_FMT_YUV420P,
                                                 SWS_BILINEAR, nullptr, nullptr, nullptr));
  for (int index = 0; index < script.GetFrameCount(); ++index) {
    const rt::Image image = script.Paint(index);
    const Handle<AVFrame> frame = encoder.MakeFrame(index);
    // Images begin with their lowest row, video with its highest. At 320 by 180 this starts at
    // pixel 57280 and steps back 1280 bytes a row.
    const uint8_t* const top[4] = {reinterpret_cast<const uint8_t*>(&image.pixels[size_t(height - 1) * width])};
    const int step[4] = {-width * 4};
    Check(sws_scale(scaler.get(), top, step, 0, height, frame->data, frame->linesize));
    encoder.Write(frame.get());
  }
  encoder.Write(nullptr);
}

void WriteSound(Encoder& encoder, const rt::Sound& sound) {
  constexpr int kBlock = 1024;  // AAC takes no other
  const int moments = int(sound.samples.size()) / sound.channels;
  // Only the last block may be shorter: 2500 moments make 1024, 1024 and 452.
  for (int first = 0; first < moments; first += kBlock) {
    const Handle<AVFrame> frame = encoder.MakeFrame(first, std::min(kBlock, moments - first));
    // The sound's channels alternate, while the codec wants a plane for each: in stereo, moment 5
    // of channel 1 is sample 11.
    for (int channel = 0; channel < sound.channels; ++channel) {
      for (int i = 0; i < frame->nb_samples; ++i)
        reinterpret_cast<float*>(frame->data[channel])[i] = sound.samples[size_t(first + i) * sound.channels + channel];
    }
    encoder.Write(frame.get());
  }
  encoder.Write(nullptr);
}

}  // namespace

void Shoot(const Script& script, const std::string& path) {
  av_log_set_level(AV_LOG_ERROR);
  AVFormatContext* made = nullptr;
  Check(avformat_alloc_output_context2(&made, nullptr, nullptr, path.c_str()));
  const Handle<AVFormatContext> file(made);
  Encoder pictures(*file, AV_CODEC_ID_H264, [&](AVCodecContext& codec) {
    codec.width = script.GetWidth();
    codec.height = script.GetHeight();
    codec.pix_fmt = AV_PIX_FMT_YUV420P;
    codec.time_base = {1, script.GetRate()};
    codec.framerate = {script.GetRate(), 1};
    codec.gop_size = script.GetRate() / 2;
    codec.thread_count = 1;
  });
  const rt::Sound& sound = script.GetSound();
  std::optional<Encoder> sounds;
  if (sound.channels > 0) {
    sounds.emplace(*file, AV_CODEC_ID_AAC, [&](AVCodecContext& codec) {
      codec.sample_fmt = AV_SAMPLE_FMT_FLTP;
      codec.sample_rate = sound.frequency;
      codec.time_base = {1, sound.frequency};
      av_channel_layout_default(&codec.ch_layout, sound.channels);
    });
  }

  // The prefix keeps a colon in the path from being read as the end of a protocol's name.
  Check(avio_open(&file->pb, ("file:" + path).c_str(), AVIO_FLAG_WRITE));
  AVDictionary* options = nullptr;
  av_dict_set(&options, "movflags", "faststart", 0);  // the head comes first
  const int begun = avformat_write_header(file.get(), &options);
  // Freed before the result is checked, so that a failure does not leak the options.
  av_dict_free(&options);
  Check(begun);
  if (sounds) WriteSound(*sounds, sound);
  WritePictures(pictures, script);
  Check(av_write_trailer(file.get()));
}

}  // namespace films
