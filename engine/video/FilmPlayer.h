#pragma once
#include <memory>

#include "engine/graphics/Texture.h"
#include "engine/scene/Behaviour.h"
#include "engine/video/codec/FilmReader.h"

namespace rt {

class FilmPlayback;

// What VideoPlayer and MediaPlayer have in common. Films run in unscaled time while the player is enabled, whether or
// not anybody shows them, and stand still while the app is paused. Pictures change and events are raised late in the
// frame, before the cameras draw. A film on the web is fetched whole before it begins.
class FilmPlayer : public Behaviour {
  RT_OBJECT(FilmPlayer)
  FilmPlayer();
  ~FilmPlayer() override;

  bool loop = false;
  float volume = 1;
  bool mute = false;

  // Plays on from where it stands, or from the beginning after the end.
  virtual void Play();
  void Pause();
  // Tells whether the film plays. It does from Play on, also while the first picture is still awaited.
  bool IsPlaying() const;

  // Size, rate and length of the film; all zero until its head has been read.
  FilmInfo GetInfo() const;
  int64_t GetFrameCount() const { return GetInfo().frameCount; }
  double GetLength() const { return GetInfo().GetLength(); }
  // The picture, and the number of its frame. None and -1 before the first one.
  Ref<Texture> GetTexture() const;
  int64_t GetFrame() const;
  // Goes to a frame, also while paused. The old one stays for the few moments until it is decoded.
  void SetFrame(int64_t frame);
  // The position in seconds. Setting it goes to the beginning of the frame at that time.
  double GetTime() const;
  void SetTime(double seconds);

 protected:
  // What happens to a film, in the order in which it is told when several things come in one frame.
  enum class Happening { Opened, FirstFrame, Started, NewFrame, EndReached };
  virtual void OnHappened(Happening happening) = 0;
  // The error has been logged, and the film is closed.
  virtual void OnFailed(const std::string& error) = 0;

  void OnLateFrame() override;
  void OnDestroyed() override { _film.reset(); }

  std::shared_ptr<FilmPlayback> _film;  // none while no film is open or being opened
};

}  // namespace rt
