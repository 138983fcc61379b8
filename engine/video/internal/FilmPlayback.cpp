/*
 * Plays a film into a texture and a sound stream, driven by Update(). An update moves the clock,
 * takes in what a worker has decoded, shows the frames that are due, and last sends the next job
 * if none is awaited. Decoded frames wait in _queue with their times on the clock, and shown ones
 * leave their pixel memory for later jobs. A seek empties the queue and marks a running task as
 * outdated, but the old picture stays until a new frame arrives.
 */
#include "engine/video/internal/FilmPlayback.h"

#include "engine/device/Application.h"
#include "engine/tasks/Time.h"

namespace rt {
namespace {

// At 25 frames a second 6.25 rounds up to 7; a rate of 8 still gets 3, and 120 gets 16.
size_t GetFramesAhead(const FilmInfo& info) { return size_t(std::clamp(std::ceil(info.frameRate / 4), 3.0, 16.0)); }

template <class F>
std::optional<std::string> ErrorOf(F work) {
  try {
    work();
    return {};
  } catch (...) {
    return MessageOf(std::current_exception());
  }
}

}  // namespace

FilmPlayback::~FilmPlayback() {
  if (_fetch) _fetch->Abort();
  DestroyImmediate(_texture);
}

std::optional<std::string> FilmPlayback::OpenNow() {
  if (_source.IsOnWeb()) return {};
  if (const auto error = ErrorOf([&] { _job->reader = _source.Open(); })) return Describe(*error);
  _info = _job->reader->GetInfo();
  return {};
}

void FilmPlayback::Play() {
  if (_hasEnded) Seek(0);
  _isPlaying = true;
}

void FilmPlayback::Pause() {
  _isPlaying = _isStartTold = false;
  Hush();
}

void FilmPlayback::Hush() {
  if (_sound) _sound->Pause();
}

void FilmPlayback::Seek(int64_t frame) {
  DropQueued();
  _target = frame;
  _isSeeking = true;
  _hasEnded = false;
}

void FilmPlayback::SeekTime(double seconds) {
  // Seek() resets the state, then a time takes the place of its frame. Negative times and NaN
  // become 0.
  Seek(0);
  _target = seconds > 0 ? std::min(seconds, 1e9) : 0;
}

void FilmPlayback::Rest() {
  // Comes before DropQueued(), which zeroes the clock that GetTime() reads.
  _target = GetTime();  // one that has ended still begins again
  DropQueued();
  _isSeeking = true;
  _job = std::make_shared<Job>();  // a worker may still be at the old one
  _task.reset();
  _isTaskOutdated = _isStartTold = false;
  _sound.reset();
  _sparePixels.clear();
  DestroyImmediate(std::exchange(_texture, nullptr));
}

void FilmPlayback::DropQueued() {
  _queue.clear();
  // A task that still runs decodes for the old place, so TakeDecoded() will drop its frames.
  _isTaskOutdated = _task.has_value();
  _clock = _queuedUntil = 0;
  if (_sound) _sound->Clear();
}

double FilmPlayback::GetTime() const {
  if (_hasEnded) return _info.GetLength();
  if (!_isSeeking) return double(_shown.index) / _info.frameRate + std::max(_clock - _shown.begin, 0.0);
  if (const double* seconds = std::get_if<double>(&_target)) return std::min(*seconds, _info.GetLength());
  if (_info.frameCount == 0) return 0;
  return std::clamp(double(std::get<int64_t>(_target)) / _info.frameRate, 0.0, _info.GetLength());
}

FilmPlayback::News FilmPlayback::Update(const Settings& settings) {
  News news;
  if (_source.IsOnWeb()) TakeFetched(news);
  if (_source.IsOnWeb()) return news;
  RunClock();
  if (_task && _task->IsCompleted()) TakeDecoded(news);
  if (news.error) return news;
  news.opened = _info.frameCount > 0 && !std::exchange(_isOpeningTold, true);
  ShowDue(settings.loop, news);
  // The flag is set only when the first two conditions hold, and a silent film's clock waits for
  // it.
  news.started = _isPlaying && !_isSeeking && !std::exchange(_isStartTold, true);
  if (_sound) {
    _sound->volume = settings.volume;
    _sound->mute = settings.mute;
    if (_isPlaying) _sound->Play();
  }
  if (!_task && (_isSeeking || !_hasEnded)) StartJob(settings.loop);
  return news;
}

void FilmPlayback::TakeFetched(News& news) {
  if (!_fetch) _fetch = WebRequest::Get(_source.name)->Send();
  if (!_fetch->IsDone()) return;
  if (_fetch->GetResult() == WebResult::Success)
    _source.bytes = std::make_shared<std::vector<uint8_t>>(Cast<DownloadBuffer>(_fetch->GetHandler())->TakeBytes());
  else
    news.error = Describe(_fetch->GetError());
  _fetch = nullptr;
}

void FilmPlayback::TakeDecoded(News& news) {
  _task.reset();
  if (_job->error) {
    news.error = Describe(*_job->error);
    return;
  }
  _info = _job->reader->GetInfo();
  if (!std::exchange(_isTaskOutdated, false)) {
    for (FilmFrame& frame : _job->frames) Enqueue(std::move(frame));
  }
  _job->frames.clear();
}

void FilmPlayback::StartJob(bool loop) {
  // Without a reader the task only opens the film, since the indices need its frame count.
  if (_job->reader) {
    // The addition keeps a frame's own time from falling to the frame before: 11.99999 still gives
    // 12. The film's full length gives the last frame.
    if (_isSeeking) _nextIndex = std::min(int64_t(GetTime() * _info.frameRate + 1e-4), _info.frameCount - 1);
    _job->restart = _isSeeking;
    for (size_t count = _queue.size(); count < GetFramesAhead(_info); ++count) {
      if (_nextIndex == _info.frameCount && !loop) break;
      _nextIndex %= _info.frameCount;
      FilmFrame& frame = _job->frames.emplace_back(FilmFrame{_nextIndex++});
      if (_sparePixels.empty()) continue;
      frame.pixels = std::move(_sparePixels.back());
      _sparePixels.pop_back();
    }
    if (_job->frames.empty()) return;
  }
  // The copies keep job and source alive for the worker when Rest() or the destructor lets go of
  // them.
  _task = RunOnWorker([job = _job, source = _source] {
    job->error = ErrorOf([&] {
      if (!job->reader) job->reader = source.Open();
      if (job->restart) job->reader->Forget();
      for (FilmFrame& frame : job->frames) job->reader->Read(frame);
    });
  });
}

void FilmPlayback::Enqueue(FilmFrame frame) {
  double length = 1 / _info.frameRate;
  if (_info.hasSound) {
    if (!_sound) _sound.emplace(FilmFrame::kChannels, FilmFrame::kFrequency);
    _sound->Write(frame.sound);
    // Taken from the samples written, so that pictures keep step with the sound: 3840 values are
    // 1920 per channel, or 0.04 s.
    length = double(frame.sound.size()) / FilmFrame::kChannels / FilmFrame::kFrequency;
  }
  _queue.push_back({std::move(frame), _queuedUntil, _queuedUntil + length});
  _queuedUntil += length;
}

// Without sound the clock halts at the end of what is queued, so late decoding delays the film
// instead of skipping frames.
void FilmPlayback::RunClock() {
  if (_sound)
    _clock = _sound->GetTime();
  else if (_isPlaying && _isStartTold && !Application::IsPaused())
    _clock = std::min(_clock + Time::GetUnscaledDeltaTime(), _queuedUntil);
}

void FilmPlayback::ShowDue(bool loop, News& news) {
  if (_isSeeking) {
    if (_queue.empty()) return;
    news.firstFrame = _shown.index < 0;
    news.newFrame = true;
    _isSeeking = false;
    ShowNext();
  }
  while (_isPlaying && _clock + Time::kTolerance >= _shown.end) {
    if (IsLast(_shown) && !loop) {
      Pause();
      DropQueued();
      _hasEnded = news.endReached = true;
    }
    if (_queue.empty()) return;
    // Told only once the following frame is there, so waiting for it does not tell the end twice.
    news.endReached |= IsLast(_shown);
    news.newFrame = true;
    ShowNext();
  }
}

void FilmPlayback::ShowNext() {
  _shown = std::move(_queue.front());
  _queue.pop_front();
  // The texture already holds this picture; only the index and the times move on.
  if (_shown.pixels.empty()) return;
  if (!_texture) {
    _texture = New<Texture2D>(_info.width, _info.height);
    _texture->SetName(_source.name);
    _texture->SetWrapMode(WrapMode::Clamp);
  }
  _texture->SwapRawData(_shown.pixels);
  _sparePixels.push_back(std::move(_shown.pixels));
}

}  // namespace rt
