#pragma once
#include <deque>
#include <functional>

#include "engine/audio/AudioClip.h"
#include "engine/audio/internal/SoundDevice.h"

namespace rt {

// How a voice is heard.
struct VoiceLevels {
  float gain = 1;
  float pitch = 1;
  float pan = 0;  // from -1, left, to 1
};

// One sound in the mixer. It keeps its own state and position, and meets the device only around each mix.
class Voice {
 public:
  // Asked before each mix.
  using Levels = std::function<VoiceLevels()>;
  explicit Voice(Levels levels) : _levels(std::move(levels)) {}
  virtual ~Voice();
  Voice(const Voice&) = delete;

  bool IsPlaying() const { return _isPlaying; }

  static int GetCount();
  // Before a mix: hands over the levels and starts what is due, all at the same sample. Returns how many moments may
  // be mixed before it has to be called again.
  static int64_t PrepareAll();
  // After a mix of so many moments: reads the positions and ends what is over.
  static void FollowAll(int64_t moments);
  // Before the device is closed. Playing voices go on with the next one.
  static void LeaveDeviceAll();

 protected:
  // Gives the source its samples; true when it has to be started.
  virtual bool Prepare() = 0;
  virtual void Follow() = 0;
  virtual void LeaveDevice() = 0;

  void SetPlaying(bool playing);
  // Takes one of the device's sources for this voice. Returns false when the device has no source left.
  bool TakeSource();
  void ReturnSource();
  bool HasRunOut() const;
  int64_t GetOffset() const;

  uint32_t _source = 0;
  int64_t _delay = 0;  // moments of the output

 private:
  void ApplyLevels(bool all);

  const Levels _levels;
  VoiceLevels _applied;
  bool _isPlaying = false;
};

// Plays a clip. It holds a source of the device only while it is heard.
class ClipVoice final : public Voice {
 public:
  using Voice::Voice;
  ~ClipVoice() override { ReturnSource(); }

  void Play(Ref<AudioClip> clip, double delay);
  void Pause();
  void UnPause();
  void Stop();
  bool IsOver() const { return !IsPlaying() && !_isPaused; }
  void SetLoop(bool loop);
  double GetTime() const { return _time; }
  void SetTime(double seconds);

 private:
  bool Prepare() override;
  void Follow() override;
  void LeaveDevice() override { ReturnSource(); }

  Ref<AudioClip> _clip;
  double _time = 0;
  bool _loop = false;
  bool _isPaused = false;
};

// Plays samples as they are written.
class StreamVoice final : public Voice {
 public:
  StreamVoice(Levels levels, int channels, int frequency)
      : Voice(std::move(levels)), _channels(channels), _frequency(frequency) {}
  ~StreamVoice() override { ReturnSource(); }

  void Write(std::span<const float> samples);
  void Play() { SetPlaying(true); }
  void Pause();
  void Clear();
  // In seconds, since the last Clear.
  double GetPlayed() const { return double(_played) / _frequency; }
  double GetQueued() const { return double(_written - _played) / _frequency; }

 private:
  bool Prepare() override;
  void Follow() override;
  void LeaveDevice() override;

  const int _channels, _frequency;
  std::vector<int16_t> _waiting;  // not handed to the device yet
  std::deque<ClipBuffer> _queue;  // in the source's queue
  int64_t _written = 0, _played = 0;
  int64_t _beforeQueue = 0;  // moments of the buffers that have left the queue
  bool _isRunning = false;
};

}  // namespace rt
