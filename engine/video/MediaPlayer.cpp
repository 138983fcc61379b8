#include "engine/video/MediaPlayer.h"

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/video/internal/FilmPlayback.h"

namespace rt {

bool MediaPlayer::OpenMedia(const std::string& path, bool play) {
  _film = std::make_shared<FilmPlayback>(FilmSource::At(path));
  if (const auto error = _film->OpenNow()) {
    CloseMedia();
    LogWarning(*error, this);
    return false;
  }
  if (play) Play();
  return true;
}

void MediaPlayer::OnStarted() {
  if (!_film && !mediaPath.empty()) OpenMedia(mediaPath, autoPlay);
}

void MediaPlayer::OnDisabled() {
  if (_film) _film->Hush();
}

void MediaPlayer::OnDestroyed() {
  FilmPlayer::OnDestroyed();
  Events.Clear();
}

void MediaPlayer::OnHappened(Happening happening) {
  const Ref self(this);
  if (happening == Happening::Opened) Events.Raise(self, MediaEvent::MetaDataReady);
  if (happening == Happening::FirstFrame) Events.Raise(self, MediaEvent::FirstFrameReady);
  if (happening == Happening::Started) Events.Raise(self, MediaEvent::Started);
  if (happening == Happening::EndReached && !loop) Events.Raise(self, MediaEvent::FinishedPlaying);
}

RT_CLASS(MediaPlayer, RT_BASES(FilmPlayer), RT_FIELD(videoInterface), RT_FIELD(alphaPacking), RT_FIELD(mediaPath),
         RT_FIELD(autoPlay), RT_METHOD(OpenMedia), RT_METHOD(CloseMedia));

}  // namespace rt
