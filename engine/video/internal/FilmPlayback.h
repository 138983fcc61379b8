#pragma once
#include "engine/audio/AudioStream.h"
#include "engine/graphics/Texture2D.h"
#include "engine/net/WebRequest.h"
#include "engine/video/internal/FilmSource.h"

namespace rt {

// One film at work, behind either kind of player. Workers decode a quarter of a second ahead. The sound is the clock,
// and is handed to the mixer together with its pictures: when decoding falls behind, both wait.
class FilmPlayback {
 public:
  // What one Update() has brought, in the order in which players tell of it.
  struct News {
    std::optional<std::string> error;  // nothing more happens after one
    bool opened = false, firstFrame = false, started = false, newFrame = false, endReached = false;
  };
  struct Settings {
    bool loop = false;
    float volume = 1;
    bool mute = false;
  };

  // Only keeps the source: nothing is read before OpenNow() or the first Update().
  explicit FilmPlayback(FilmSource source) : _source(std::move(source)) {}
  FilmPlayback(const FilmPlayback&) = delete;
  ~FilmPlayback();
  // Reads the head of a film that is not on the web at once, and returns the error if that fails.
  std::optional<std::string> OpenNow();

  // After the end it begins again.
  void Play();
  void Pause();
  // Stops the sound until the next Update().
  void Hush();
  // Keeps the old picture until the new one is there. A frame beyond either end counts as the one at that end.
  void Seek(int64_t frame);
  // The film need not be open yet for this.
  void SeekTime(double seconds);
  // Lets go of all that the film takes. The next Update() opens it again, where it is now.
  void Rest();
  // Once a frame.
  News Update(const Settings& settings);

  // All zero until it is open.
  const FilmInfo& GetInfo() const { return _info; }
  bool IsPlaying() const { return _isPlaying; }
  bool IsSeeking() const { return _isSeeking; }
  // The frame that the texture holds; -1 and none before the first.
  int64_t GetFrame() const { return _shown.index; }
  const Ref<Texture2D>& GetTexture() const { return _texture; }
  double GetTime() const;

 private:
  // What goes to a worker and comes back.
  struct Job {
    std::unique_ptr<FilmReader> reader;
    bool restart = false;
    std::vector<FilmFrame> frames;
    std::optional<std::string> error;
  };
  // A frame, and its time on the clock, which runs on through all passes since the last seek.
  struct Timed : FilmFrame {
    double begin = 0, end = 0;
  };

  void TakeFetched(News& news);
  void TakeDecoded(News& news);
  void StartJob(bool loop);
  void Enqueue(FilmFrame frame);
  void RunClock();
  void ShowDue(bool loop, News& news);
  void ShowNext();
  void DropQueued();
  bool IsLast(const FilmFrame& frame) const { return frame.index == _info.frameCount - 1; }
  std::string Describe(const std::string& error) const { return "Cannot play " + _source.name + ": " + error; }

  FilmSource _source;
  FilmInfo _info;
  Ref<WebRequest> _fetch;
  std::shared_ptr<Job> _job = std::make_shared<Job>();  // the worker's alone while there is a task
  std::optional<Task<>> _task;
  bool _isTaskOutdated = false;
  int64_t _nextIndex = 0;                          // of the frame to decode next
  std::variant<int64_t, double> _target;           // of the last seek: a frame or a time
  std::vector<std::vector<uint8_t>> _sparePixels;  // the memory of pictures that have been shown

  std::deque<Timed> _queue;
  Timed _shown{{.index = -1}};
  Ref<Texture2D> _texture;
  std::optional<AudioStream> _sound;
  double _clock = 0, _queuedUntil = 0;
  bool _isPlaying = false, _isSeeking = true, _hasEnded = false;
  bool _isOpeningTold = false, _isStartTold = false;
};

}  // namespace rt
