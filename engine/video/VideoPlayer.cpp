#include "engine/video/VideoPlayer.h"

#include "engine/graphics/GraphicsDevice.h"
#include "engine/render/RenderContext.h"
#include "engine/scene/content/AuthoredProperty.h"
#include "engine/video/internal/FilmPlayback.h"

namespace rt {
namespace {

// How many times the film's width and height the target is. `wider` is the target's aspect divided by the film's.
Vector2 GetTargetShare(VideoFit fit, float wider) {
  if (fit == VideoFit::Stretch) return {1, 1};
  const bool widthsMeet = fit == VideoFit::Horizontally || (fit == VideoFit::Inside && wider < 1) ||
                          (fit == VideoFit::Outside && wider > 1);
  return widthsMeet ? Vector2{1, 1 / wider} : Vector2{wider, 1};
}

}  // namespace

void VideoPlayer::SetUrl(const std::string& url) {
  if (url != _url || _clip) Stop();
  _url = url;
  _clip = nullptr;
}

void VideoPlayer::SetClip(const Ref<VideoClip>& clip) {
  if (clip != _clip || !_url.empty()) Stop();
  _clip = clip;
  _url.clear();
}

void VideoPlayer::Prepare() {
  if (_film || (!_clip && _url.empty())) return;
  _film =
      std::make_shared<FilmPlayback>(_clip ? FilmSource{_clip->GetName(), _clip->GetContent()} : FilmSource::At(_url));
}

void VideoPlayer::Play() {
  Prepare();
  FilmPlayer::Play();
}

void VideoPlayer::OnEnabled() {
  RenderContext::DrawingPlane.Add({WeakRef(this), &VideoPlayer::DrawOnPlane});
  if (playOnStart && !(keepsPlace && IsPrepared())) Play();
}

void VideoPlayer::OnDisabled() {
  RenderContext::DrawingPlane.Remove({WeakRef(this), &VideoPlayer::DrawOnPlane});
  if (!_film) return;
  if (keepsPlace && IsPrepared()) return _film->Rest();
  // The new playback holds nothing and does nothing before the player is enabled again.
  const bool wasPlaying = IsPlaying();
  Stop();
  wasPlaying ? Play() : Prepare();
}

void VideoPlayer::OnDestroyed() {
  FilmPlayer::OnDestroyed();
  for (auto* event : {&Prepared, &Started, &EndReached}) event->Clear();
  FrameReady.Clear();
  Failed.Clear();
}

void VideoPlayer::OnLateFrame() {
  const Ref self(this);
  FilmPlayer::OnLateFrame();
  if (output == VideoOutput::RenderTexture) DrawIntoTexture();
}

void VideoPlayer::OnHappened(Happening happening) {
  const Ref self(this);
  if (happening == Happening::FirstFrame) Prepared.Raise(self);
  if (happening == Happening::Started) Started.Raise(self);
  if (happening == Happening::NewFrame && sendsFrameReady) FrameReady.Raise(self, GetFrame());
  if (happening == Happening::EndReached) EndReached.Raise(self);
}

void VideoPlayer::DrawOnPlane(const Camera& camera, CameraPlane plane, CommandBuffer& commands) {
  const bool isFar = plane == CameraPlane::Far;
  if (output != (isFar ? VideoOutput::CameraFarPlane : VideoOutput::CameraNearPlane)) return;
  if (targetCamera.Get() != &camera || !GetTexture()) return;
  commands.DrawFullScreen(PrepareMaterial(camera.GetAspect(), isFar ? 1 : -1));
}

void VideoPlayer::DrawIntoTexture() {
  const Ref<Texture> picture = GetTexture();
  if (!targetTexture || !picture || !GraphicsDevice::Exists()) return;
  const Drawn now{targetTexture->GetInstanceID(), picture->GetInstanceID(), picture->GetVersion(), fit};
  if (std::exchange(_drawn, now) == now) return;
  const auto commands = New<CommandBuffer>();
  commands->SetRenderTarget(targetTexture);
  commands->ClearRenderTarget(true, true, Color::Black());
  commands->DrawFullScreen(PrepareMaterial(float(targetTexture->GetWidth()) / float(targetTexture->GetHeight()), -1));
  GraphicsDevice::Get().Execute(*commands);
}

const Ref<Material>& VideoPlayer::PrepareMaterial(float targetAspect, float depth) {
  static const PropertyId place("_Place");
  const Ref<Texture> picture = GetTexture();
  const Vector2 share = GetTargetShare(fit, targetAspect * float(picture->GetHeight()) / float(picture->GetWidth()));
  if (!_material) _material = New<Material>(Shader::Find("Hidden/Film"));
  _material->SetMainTexture(picture);
  _material->SetVector(place, {1 / share.x, 1 / share.y, depth, 0});
  return _material;
}

RT_CLASS(VideoPlayer, RT_BASES(FilmPlayer), RT_AUTHORED(url, Url), RT_AUTHORED(clip, Clip), RT_FIELD(playOnStart),
         RT_FIELD(waitForFirstFrame), RT_FIELD(sendsFrameReady), RT_FIELD(output), RT_FIELD(fit),
         RT_FIELD(targetCamera), RT_FIELD(targetTexture), RT_METHOD(Prepare), RT_METHOD(IsPrepared), RT_METHOD(Stop));

}  // namespace rt
