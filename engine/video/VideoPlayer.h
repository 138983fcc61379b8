#pragma once
#include "engine/core/Event.h"
#include "engine/graphics/Material.h"
#include "engine/graphics/RenderTexture.h"
#include "engine/render/Camera.h"
#include "engine/video/FilmPlayer.h"
#include "engine/video/VideoClip.h"

namespace rt {

class CommandBuffer;
enum class CameraPlane;

// Where a film is drawn: behind or before all that a camera sees, into a texture, or by whoever asks for the picture.
enum class VideoOutput { CameraFarPlane, CameraNearPlane, RenderTexture, None };
RT_ENUM(VideoOutput, CameraFarPlane, CameraNearPlane, RenderTexture, None)
// Which of a film's edges meet those of its target. All but Stretch keep its shape.
enum class VideoFit { Vertically, Horizontally, Inside, Outside, Stretch };
RT_ENUM(VideoFit, Vertically, Horizontally, Inside, Outside, Stretch)

// Plays a film to a camera or into a texture. Disabled, it lets go of the film; enabled again, it prepares or plays it
// anew, as it did before, or goes on with it.
//
//   auto player = object->AddComponent<VideoPlayer>();
//   player->SetUrl(path);  player->targetCamera = camera;
//   player->EndReached.Add({WeakRef(this), &Story::OnEnd});
//   player->Play();
class VideoPlayer : public FilmPlayer {
  RT_OBJECT(VideoPlayer)

  bool playOnStart = true;        // plays whenever it is enabled with a source
  bool waitForFirstFrame = true;  // makes no difference here: no film begins without its first picture
  bool sendsFrameReady = false;
  bool keepsPlace = false;  // a prepared film stands or plays on where it was disabled, and is not `Prepared` again
  VideoOutput output = VideoOutput::CameraFarPlane;
  VideoFit fit = VideoFit::Horizontally;
  Ref<Camera> targetCamera;
  Ref<RenderTexture> targetTexture;

  // The source is what was set last; another one stops the film. The URL may be a path, see MediaPlayer::OpenMedia.
  const std::string& GetUrl() const { return _url; }
  void SetUrl(const std::string& url);
  const Ref<VideoClip>& GetClip() const { return _clip; }
  void SetClip(const Ref<VideoClip>& clip);

  // Opens the film and decodes its first pictures in the background. Nothing happens when that has been asked already.
  void Prepare();
  bool IsPrepared() const { return GetFrame() >= 0; }
  // Prepares first where that is needed.
  void Play() override;
  // Lets go of the film and its picture.
  void Stop() { _film.reset(); }

  Event<Ref<VideoPlayer>> Prepared;
  // Raised for each Play that sets it going, also after a pause.
  Event<Ref<VideoPlayer>> Started;
  // Raised with the frame's number when the picture has changed, while `sendsFrameReady` is on.
  Event<Ref<VideoPlayer>, int64_t> FrameReady;
  // Raised at the end of every pass.
  Event<Ref<VideoPlayer>> EndReached;
  Event<Ref<VideoPlayer>, const std::string&> Failed;

 protected:
  void OnEnabled() override;
  void OnDisabled() override;
  void OnDestroyed() override;
  void OnLateFrame() override;
  void OnHappened(Happening happening) override;
  void OnFailed(const std::string& error) override { Failed.Raise(Ref(this), error); }

 private:
  // What the target texture was last given.
  struct Drawn {
    int target = 0, picture = 0;
    uint32_t version = 0;
    VideoFit fit{};
    bool operator==(const Drawn&) const = default;
  };
  void DrawOnPlane(const Camera& camera, CameraPlane plane, CommandBuffer& commands);
  void DrawIntoTexture();
  const Ref<Material>& PrepareMaterial(float targetAspect, float depth);

  std::string _url;
  Ref<VideoClip> _clip;
  Ref<Material> _material;
  Drawn _drawn;
};

}  // namespace rt
