#include "engine/video/FilmPlayer.h"

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/video/internal/FilmPlayback.h"

namespace rt {

FilmPlayer::FilmPlayer() = default;
FilmPlayer::~FilmPlayer() = default;

void FilmPlayer::Play() {
  if (_film) _film->Play();
}
void FilmPlayer::Pause() {
  if (_film) _film->Pause();
}
void FilmPlayer::SetFrame(int64_t frame) {
  if (_film) _film->Seek(frame);
}
void FilmPlayer::SetTime(double seconds) {
  if (_film) _film->SeekTime(seconds);
}

bool FilmPlayer::IsPlaying() const { return _film && _film->IsPlaying(); }
FilmInfo FilmPlayer::GetInfo() const { return _film ? _film->GetInfo() : FilmInfo{}; }
Ref<Texture> FilmPlayer::GetTexture() const { return _film ? _film->GetTexture() : nullptr; }
int64_t FilmPlayer::GetFrame() const { return _film ? _film->GetFrame() : -1; }
double FilmPlayer::GetTime() const { return _film ? _film->GetTime() : 0; }

void FilmPlayer::OnLateFrame() {
  if (!_film) return;
  const Ref self(this);
  const FilmPlayback::News news = _film->Update({loop, volume, mute});
  if (news.error) {
    _film.reset();
    LogError(*news.error, this);
    return OnFailed(*news.error);
  }
  // A listener may close the film, or open another: the rest is then no longer true.
  const std::weak_ptr<FilmPlayback> film = _film;
  auto tell = [&](bool happened, Happening happening) {
    if (happened && !film.expired()) OnHappened(happening);
  };
  tell(news.opened, Happening::Opened);
  tell(news.firstFrame, Happening::FirstFrame);
  tell(news.started, Happening::Started);
  tell(news.newFrame && _film && !_film->IsSeeking(), Happening::NewFrame);
  tell(news.endReached, Happening::EndReached);
}

RT_CLASS(FilmPlayer, RT_BASES(Behaviour), RT_FIELD(loop), RT_FIELD(volume), RT_FIELD(mute),
         RT_PROPERTY(Frame).As("frame"), RT_PROPERTY(Time).As("time"), RT_GETTER(FrameCount).As("frameCount"),
         RT_GETTER(Length).As("length"), RT_METHOD(Play), RT_METHOD(Pause), RT_METHOD(IsPlaying));

}  // namespace rt
