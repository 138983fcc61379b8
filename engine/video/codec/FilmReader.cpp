#include "engine/video/codec/FilmReader.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <utility>

#include "engine/video/codec/Handles.h"
extern "C" {
#include <libavutil/display.h>
}

namespace rt::codec {
namespace {

// No playlists: a film must not make us open other files.
constexpr const char* kFormats = "mov,matroska";
constexpr int kLongestEdge = 4096;
constexpr double kHighestRate = 240, kLongestFilm = 24 * 3600;
constexpr int kChannels = FilmFrame::kChannels, kFrequency = FilmFrame::kFrequency;

// The pictures or the sound of a file. Each reads the file by itself, so it does not matter how they are interleaved.
class Track {
 public:
  Track(const FilmBytes& bytes, AVMediaType type) : _bytes(bytes) {
    constexpr int kBuffer = 65536;
    _access.reset(avio_alloc_context(static_cast<uint8_t*>(av_malloc(kBuffer)), kBuffer, 0, this, &ReadBytes, nullptr,
                                     &SeekBytes));
    AVFormatContext* file = avformat_alloc_context();
    file->pb = _access.get();
    file->format_whitelist = av_strdup(kFormats);
    Check(avformat_open_input(&file, "", nullptr, nullptr));
    _file.reset(file);
    const int index = av_find_best_stream(file, type, -1, -1, &_decoder, 0);
    if (index < 0) return;
    _stream = file->streams[index];
    for (AVStream* other : std::span(file->streams, file->nb_streams)) {
      if (other != _stream) other->discard = AVDISCARD_ALL;
    }
    CheckWhole();
  }
  Track(const Track&) = delete;

  // None when the file has no such track that can be decoded.
  const AVStream* GetStream() const { return _stream; }
  double ToSeconds(int64_t time) const { return double(time) * av_q2d(_stream->time_base); }
  double GetLength(double start) {
    if (_stream->duration > 0) return ToSeconds(_stream->duration);
    if (_file->duration != AV_NOPTS_VALUE) return double(_file->duration) / AV_TIME_BASE - start;
    // It was written through a pipe, so its head could not tell: the last packet does.
    double end = start;
    while (av_read_frame(_file.get(), _packet.get()) >= 0) {
      if (_packet->stream_index == _stream->index && _packet->pts != AV_NOPTS_VALUE)
        end = std::max(end, ToSeconds(_packet->pts + _packet->duration));
      av_packet_unref(_packet.get());
    }
    Seek(start);
    return end - start;
  }
  // By how many quarters to the left the pictures are to be turned.
  int GetTurns() const {
    const uint8_t* matrix = av_stream_get_side_data(_stream, AV_PKT_DATA_DISPLAYMATRIX, nullptr);
    const double angle = matrix ? av_display_rotation_get(reinterpret_cast<const int32_t*>(matrix)) : 0;
    return std::isfinite(angle) ? int(std::lround(angle / 90)) & 3 : 0;
  }
  // Reads on into the file for what its head does not say.
  void Examine() { Check(avformat_find_stream_info(_file.get(), nullptr)); }

  // Goes to the last key frame that is not after that time.
  void Seek(double seconds) {
    const auto time = std::llround(seconds / av_q2d(_stream->time_base));
    if (av_seek_frame(_file.get(), _stream->index, time, AVSEEK_FLAG_BACKWARD) < 0)
      Check(av_seek_frame(_file.get(), _stream->index, time, 0));
    if (_codec) avcodec_flush_buffers(_codec.get());
  }

  // False at the end.
  bool Decode(AVFrame& frame) {
    if (!_codec) OpenCodec();
    int result;
    while ((result = avcodec_receive_frame(_codec.get(), &frame)) == AVERROR(EAGAIN)) Feed();
    return result != AVERROR_EOF && Check(result) == 0;
  }

 private:
  static int ReadBytes(void* self, uint8_t* buffer, int size) {
    auto& track = *static_cast<Track*>(self);
    if (track._position >= track._bytes.size) return AVERROR_EOF;
    try {
      const size_t count = track._bytes.read(track._position, {buffer, size_t(size)});
      track._position += int64_t(count);
      return count > 0 ? int(count) : AVERROR_EOF;
    } catch (...) {
      return AVERROR(EIO);
    }
  }
  static int64_t SeekBytes(void* self, int64_t position, int origin) {
    auto& track = *static_cast<Track*>(self);
    if (origin == AVSEEK_SIZE) return track._bytes.size;
    return origin == SEEK_SET && position >= 0 ? track._position = position : AVERROR(EINVAL);
  }

  void CheckWhole() const {
    const AVIndexEntry* last = avformat_index_get_entry(_stream, avformat_index_get_entries_count(_stream) - 1);
    if (last && last->pos > _bytes.size - last->size) throw std::runtime_error("it is cut off");
  }
  void OpenCodec() {
    Handle<AVCodecContext> codec(avcodec_alloc_context3(_decoder));
    Check(avcodec_parameters_to_context(codec.get(), _stream->codecpar));
    codec->pkt_timebase = _stream->time_base;
    codec->max_pixels = kLongestEdge * kLongestEdge;
    Check(avcodec_open2(codec.get(), _decoder, nullptr));
    _codec = std::move(codec);
  }
  void Feed() {
    int result;
    do {
      av_packet_unref(_packet.get());
      result = av_read_frame(_file.get(), _packet.get());
    } while (result >= 0 && _packet->stream_index != _stream->index);
    if (result != AVERROR_EOF) Check(result);
    Check(avcodec_send_packet(_codec.get(), result == AVERROR_EOF ? nullptr : _packet.get()));
  }

  const FilmBytes _bytes;
  int64_t _position = 0;
  Handle<AVIOContext> _access;
  Handle<AVFormatContext> _file;
  AVStream* _stream = nullptr;
  const AVCodec* _decoder = nullptr;
  Handle<AVCodecContext> _codec;
  const Handle<AVPacket> _packet{av_packet_alloc()};
};

// Times count from the first picture on.
class Pictures {
 public:
  explicit Pictures(const FilmBytes& bytes) : _track(bytes, AVMEDIA_TYPE_VIDEO) {
    const AVStream* stream = _track.GetStream();
    if (!stream) throw std::runtime_error("it has no pictures that can be decoded");
    if (stream->avg_frame_rate.num <= 0 || stream->codecpar->width <= 0 || stream->start_time == AV_NOPTS_VALUE)
      _track.Examine();
    if (stream->start_time != AV_NOPTS_VALUE) _start = _track.ToSeconds(stream->start_time);
    _info = {stream->codecpar->width, stream->codecpar->height, av_q2d(stream->avg_frame_rate)};
    const double length = _track.GetLength(_start);
    if (std::min(_info.width, _info.height) < 1 || std::max(_info.width, _info.height) > kLongestEdge ||
        !(_info.frameRate >= 0.1 && _info.frameRate <= kHighestRate) || !(length > 0 && length <= kLongestFilm) ||
        std::abs(_start) > kLongestFilm)
      throw std::runtime_error("its size, rate or length makes no sense");
    _turns = _track.GetTurns();
    if (_turns % 2) std::swap(_info.width, _info.height);
    _info.frameCount = std::max<int64_t>(std::llround(length * _info.frameRate), 1);
  }

  const FilmInfo& GetInfo() const { return _info; }
  double GetStart() const { return _start; }
  // Whether the last picture was over before that time.
  bool HasEndedBefore(double seconds) const { return _isAtEnd && _end < seconds; }

  void Seek(double seconds) {
    _track.Seek(_start + seconds);
    _hasNext = _isAtEnd = _hasShown = false;
  }

  void Forget() { _isForgotten = true; }

  void Read(int64_t index, std::vector<uint8_t>& pixels) {
    bool isNew = std::exchange(_isForgotten, false);
    while (LookAhead() && (_nextIndex <= double(index) || !_hasShown)) {
      std::swap(_shown, _next);
      _hasNext = false;
      _hasShown = isNew = true;
    }
    if (!_hasShown) throw std::runtime_error("a picture is missing");
    if (isNew) return Convert(*_shown, pixels);
    pixels.clear();
  }

 private:
  bool LookAhead() {
    if (_hasNext || _isAtEnd) return _hasNext;
    _hasNext = _track.Decode(*_next);
    _isAtEnd = !_hasNext;
    if (_isAtEnd) return false;
    const int64_t stamp = _next->best_effort_timestamp;
    const double time = stamp == AV_NOPTS_VALUE ? _end : _track.ToSeconds(stamp) - _start;
    _nextIndex = std::round(time * _info.frameRate);
    _end = time + std::max(_track.ToSeconds(_next->pkt_duration), 1 / _info.frameRate);
    return true;
  }

  void Convert(const AVFrame& picture, std::vector<uint8_t>& pixels) {
    if (_turns == 0) return Unpack(picture, pixels, _info.width, _info.height);
    const bool isAcross = _turns % 2;
    const int width = isAcross ? _info.height : _info.width, height = isAcross ? _info.width : _info.height;
    std::vector<uint8_t> before;
    Unpack(picture, before, width, height);
    pixels.resize(before.size());
    for (int y = 0; y < height; ++y)
      for (int x = 0; x < width; ++x) {  // rows from the bottom
        const int column = _turns == 1 ? height - 1 - y : _turns == 2 ? width - 1 - x : y;
        const int row = _turns == 1 ? x : _turns == 2 ? height - 1 - y : width - 1 - x;
        std::copy_n(&before[4 * (size_t(y) * width + x)], 4, &pixels[4 * (size_t(row) * _info.width + column)]);
      }
  }
  void Unpack(const AVFrame& picture, std::vector<uint8_t>& pixels, int width, int height) {
    SwsContext* const before = _scaler.release();
    _scaler.reset(sws_getCachedContext(before, picture.width, picture.height, AVPixelFormat(picture.format), width,
                                       height, AV_PIX_FMT_RGBA, SWS_BILINEAR, nullptr, nullptr, nullptr));
    if (!_scaler) throw std::runtime_error("its pixels are of an unknown kind");
    if (_scaler.get() != before) {
      const int* colours = sws_getCoefficients(picture.colorspace);
      sws_setColorspaceDetails(_scaler.get(), colours, picture.color_range == AVCOL_RANGE_JPEG, colours, 1, 0, 1 << 16,
                               1 << 16);
    }
    // The scaler writes whole blocks, so rows are padded for it and moved together afterwards.
    const size_t row = size_t(width) * 4, padded = (row + 63) / 64 * 64;
    pixels.resize(padded * height);
    uint8_t* const top[4] = {pixels.data() + padded * (height - 1)};
    const int step[4] = {-int(padded)};
    Check(sws_scale(_scaler.get(), picture.data, picture.linesize, 0, picture.height, top, step));
    for (int y = 1; row != padded && y < height; ++y) std::copy_n(&pixels[y * padded], row, &pixels[y * row]);
    pixels.resize(row * height);
  }

  Track _track;
  FilmInfo _info;
  int _turns = 0;
  double _start = 0, _end = 0, _nextIndex = 0;
  Handle<AVFrame> _shown{av_frame_alloc()}, _next{av_frame_alloc()};
  bool _hasShown = false, _hasNext = false, _isAtEnd = false, _isForgotten = false;
  Handle<SwsContext> _scaler;
};

// Positions are moments from the first picture on. Where the track has nothing, there is silence.
class Sounds {
 public:
  Sounds(const FilmBytes& bytes, double start) : _track(bytes, AVMEDIA_TYPE_AUDIO), _start(start) {}

  bool Exists() const { return _track.GetStream(); }
  bool HasEnded() const { return !Exists() || _isAtEnd; }

  void Seek(double seconds) {
    constexpr double kRunUp = 0.2;  // a decoder needs some sound before it is right
    _track.Seek(_start + seconds - kRunUp);
    _samples.clear();
    _first.reset();
    _resampler.reset();
    _isAtEnd = false;
  }

  void Read(int64_t from, int64_t to, std::vector<float>& sound) {
    while (!_isAtEnd && (!_first || GetEnd() < to)) {
      DecodeMore();
      DropBefore(from);
    }
    sound.assign(size_t(to - from) * kChannels, 0);
    if (!_first) return;
    const int64_t begin = std::max(from, *_first), end = std::min(to, GetEnd());
    if (begin < end) std::copy(At(begin), At(end), sound.begin() + (begin - from) * kChannels);
    DropBefore(to);
  }

 private:
  int64_t GetEnd() const { return *_first + int64_t(_samples.size()) / kChannels; }
  std::vector<float>::iterator At(int64_t moment) { return _samples.begin() + (moment - *_first) * kChannels; }
  void DropBefore(int64_t moment) {
    if (!_first || moment <= *_first) return;
    moment = std::min(moment, GetEnd());
    _samples.erase(_samples.begin(), At(moment));
    _first = moment;
  }

  void DecodeMore() {
    _isAtEnd = !_track.Decode(*_decoded);
    if (_isAtEnd) return;
    if (!_first) {
      const int64_t stamp = _decoded->best_effort_timestamp;
      const double time = stamp == AV_NOPTS_VALUE ? 0 : _track.ToSeconds(stamp) - _start;
      _first = std::llround(std::clamp(time, -kLongestFilm, kLongestFilm) * kFrequency);
    }
    if (_decoded->ch_layout.order == AV_CHANNEL_ORDER_UNSPEC)
      av_channel_layout_default(&_decoded->ch_layout, _decoded->ch_layout.nb_channels);
    if (!_resampler) _resampler.reset(swr_alloc());
    const Handle<AVFrame> ours(av_frame_alloc());
    av_channel_layout_default(&ours->ch_layout, kChannels);
    ours->format = AV_SAMPLE_FMT_FLT;
    ours->sample_rate = kFrequency;
    Check(swr_convert_frame(_resampler.get(), ours.get(), _decoded.get()));
    const auto* samples = reinterpret_cast<const float*>(ours->data[0]);
    _samples.insert(_samples.end(), samples, samples + ours->nb_samples * kChannels);
  }

  Track _track;
  const double _start;
  const Handle<AVFrame> _decoded{av_frame_alloc()};
  Handle<SwrContext> _resampler;
  std::vector<float> _samples;
  std::optional<int64_t> _first;  // the position of the first of them
  bool _isAtEnd = false;
};

class Reader final : public FilmReader {
 public:
  explicit Reader(const FilmBytes& bytes)
      : _pictures(bytes), _sounds(bytes, _pictures.GetStart()), _info(_pictures.GetInfo()) {
    _info.hasSound = _sounds.Exists();
  }

  const FilmInfo& GetInfo() const override { return _info; }
  void Forget() override { _pictures.Forget(); }

  void Read(FilmFrame& frame) override {
    const double time = double(frame.index) / _info.frameRate;
    if (frame.index != _next) {
      _pictures.Seek(time);
      if (_info.hasSound) _sounds.Seek(time);
    }
    _next = frame.index + 1;
    _pictures.Read(frame.index, frame.pixels);
    if (_info.hasSound) _sounds.Read(GetMoment(frame.index), GetMoment(_next), frame.sound);
    // Heads round the length up a little.
    if (_pictures.HasEndedBefore(time - 0.25) && _sounds.HasEnded()) throw std::runtime_error("it is cut off");
  }

 private:
  int64_t GetMoment(int64_t index) const { return std::llround(double(index) * kFrequency / _info.frameRate); }

  Pictures _pictures;
  Sounds _sounds;
  FilmInfo _info;
  int64_t _next = -1;  // the first picture is sought as well: the sound may begin long before it
};

[[maybe_unused]] const bool isQuiet = (av_log_set_level(AV_LOG_QUIET), true);

}  // namespace
}  // namespace rt::codec

rt::FilmReader* KestrumOpenFilm(const rt::FilmBytes& bytes) { return new rt::codec::Reader(bytes); }
