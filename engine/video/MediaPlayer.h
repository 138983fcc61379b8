#pragma once
#include "engine/core/Event.h"
#include "engine/video/FilmPlayer.h"

namespace rt {

enum class MediaEvent { MetaDataReady, FirstFrameReady, Started, FinishedPlaying, Error };
RT_ENUM(MediaEvent, MetaDataReady, FirstFrameReady, Started, FinishedPlaying, Error)

// With LeftRight, the left half of each picture is its colour, and the right half its alpha as a grey.
enum class AlphaPacking { None, LeftRight };
RT_ENUM(AlphaPacking, None, LeftRight)

// Plays a film for a MediaDisplay on a canvas. Disabled, it keeps the film and waits.
//
//   display->player = player;
//   if (!player->OpenMedia("films/intro.mp4", true)) ...
class MediaPlayer : public FilmPlayer {
  RT_OBJECT(MediaPlayer)
  // What decodes films on a phone: the player's own means, or the phone's. Elsewhere it makes no difference.
  enum class Interface { Own = 0, MediaPlayer = 1 };
  RT_NESTED_ENUM(Interface, Own, MediaPlayer)

  Interface videoInterface = Interface::Own;
  // Files do not say that they are transparent: this does.
  AlphaPacking alphaPacking = AlphaPacking::None;
  std::string mediaPath;  // opened when the player starts, unless it is empty or a film is open
  bool autoPlay = true;   // whether that film then plays

  // Opens an address, an absolute path, or one that starts at the persistent data folder, in place of the present film.
  // Warns and returns false when the file is missing or is no film. Failures on the web come later, as an Error.
  bool OpenMedia(const std::string& path, bool play);
  void CloseMedia() { _film.reset(); }

  // A looping film never finishes.
  Event<Ref<MediaPlayer>, MediaEvent> Events;

 protected:
  void OnStarted() override;
  void OnDisabled() override;
  void OnDestroyed() override;
  void OnHappened(Happening happening) override;
  void OnFailed(const std::string&) override { Events.Raise(Ref(this), MediaEvent::Error); }
};

}  // namespace rt
