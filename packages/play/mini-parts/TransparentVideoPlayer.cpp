/*
 * Takes each frame that a VideoPlayer reports, combines its colour and alpha areas with a shader,
 * and leaves the result in an output texture. Initialize undoes an earlier film through Clear and
 * waits for Prepared; OnPrepare then listens to FrameReady, and from there OnUpdate sizes the
 * texture, draws, and carries out a stop that is pending. Clear takes back _isPrepared, which
 * Play, Stop and Pause depend on, so they have to wait again after a new Initialize.
 */
#include "play/mini-parts/TransparentVideoPlayer.h"

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/core/text/Text.h"
#include "engine/graphics/GraphicsDevice.h"
#include "foundation/union/DidavUrezi.h"
#include "services/zqv/log/Log.h"
#include "sub-apps/frwk/events/SceneObjectExtensions.h"

namespace App::Main::TinyModule::Video {

RT_CLASS(TransparentVideoPlayer, RT_BASES(rt::Behaviour), RT_FIELD(m_PlayOnPrepared).Hidden().With(rt::Serialized),
         RT_FIELD(m_FirstFrameIndex).Hidden().With(rt::Serialized), RT_FIELD(m_ColorArea).Hidden().With(rt::Serialized),
         RT_FIELD(m_AlphaArea).Hidden().With(rt::Serialized), RT_FIELD(m_UtilShader).Hidden().With(rt::Serialized),
         RT_GETTER(IsPrepared), RT_METHOD(Play), RT_METHOD(Stop), RT_METHOD(Pause));

void TransparentVideoPlayer::Initialize(const std::string& url, bool clearTexture, const rt::Ref<rt::VideoClip>& clip) {
  if (!m_UtilShader) return rt::LogError(GetName() + ":TransparentVideoPlayer --> UtilShader is Missing.");
  if (!_player) _player = GetComponent<rt::VideoPlayer>();
  // Takes off the handlers of an earlier call, which would otherwise be added twice, and destroys
  // the old material before the next line replaces it.
  Clear(clearTexture);
  _material = rt::New<rt::Material>(m_UtilShader);
  if (rt::IsBlank(url))
    _player->SetClip(clip);
  else
    _player->SetUrl(url);
  _player->keepsPlace = true;
  _player->Prepared.Add({rt::WeakRef(this), &TransparentVideoPlayer::OnPrepare});
  _player->Prepare();
  // The exchange lets only the first call register, however often films change. Elsewhere than on
  // Android it is not reached, and the flag stays false for OnDestroyed.
  if (Kestrum::Zaziv::DidavUrezi::IsAndroid() && !std::exchange(_hearsOfPauses, true))
    SceneObjectExtensions::HandleApplicationPauseEvent(
        GetSceneObject(), {rt::WeakRef(this), &TransparentVideoPlayer::OnApplicationPause});
}

void TransparentVideoPlayer::Complain(std::string_view what) {
  ZQV::Log::Error(fmt::format("TransparentVideoPlayer({}).{}", GetName(), what));
}

void TransparentVideoPlayer::OnPrepare(rt::Ref<rt::VideoPlayer>) {
  if (_isPrepared) return;  // somebody has stopped the player itself, and begun again
  _isPrepared = true;
  _player->sendsFrameReady = true;
  _player->FrameReady.Add({rt::WeakRef(this), &TransparentVideoPlayer::OnUpdate});
  Play();
  if (!m_PlayOnPrepared) Pause();
  if (auto callback = OnPrepared) callback();
}

void TransparentVideoPlayer::Play() {
  if (!_isPrepared) return ZQV::Log::Error("TransparentVideoPlayer is not prepared.");
  // A stop still waiting for its frame is dropped, or OnUpdate would pause the film again after
  // one frame.
  const bool wasStopped = std::exchange(_pausesAfterFrame, false);
  _player->Play();
  // A paused film goes on from its place: with a first index of 10 it resumes at 40, but starts
  // over from 10 after a Stop, at or before 10, or on the last frame.
  if (wasStopped || GetPlace() <= m_FirstFrameIndex || IsAtEnd()) _player->SetFrame(m_FirstFrameIndex);
}

void TransparentVideoPlayer::Stop() {
  if (!_isPrepared) return Complain("Stop be executed. is not prepared.");
  _player->SetFrame(m_FirstFrameIndex);
  _pausesAfterFrame = true;
}

void TransparentVideoPlayer::Pause() {
  if (!_isPrepared) return Complain("Pause be executed. is not prepared.");
  _player->Pause();
}

// A film that was playing, or plays by itself, begins again when it is shown after it was hidden at its end.
void TransparentVideoPlayer::OnDisabled() {
  if (!_isPrepared || _player->IsActiveAndEnabled() || !IsAtEnd()) return;
  if (_player->IsPlaying() || (m_PlayOnPrepared && _player->playOnStart)) Play();
}

void TransparentVideoPlayer::OnUpdate(rt::Ref<rt::VideoPlayer>, int64_t) {
  if (!_isPrepared) return Complain("OnUpdate be executed.But that is not Prepared.");
  // Keeps this object alive should OnSetupTexture, called inside PrepareTexture, let go of the
  // last reference to it.
  rt::Ref self(this);
  PrepareTexture();
  if (!_isPrepared) return;  // The callback has cleared it.
  Draw();
  if (std::exchange(_pausesAfterFrame, false)) Pause();
}

void TransparentVideoPlayer::PrepareTexture() {
  const rt::FilmInfo film = _player->GetInfo();
  // A film of 1920 by 1080 with the default colour area of 0.5 by 1 gives a texture of 960 by
  // 1080.
  const int width = rt::ToInt(m_ColorArea.width * float(film.width));
  const int height = rt::ToInt(m_ColorArea.height * float(film.height));
  // A texture that still fits is kept, so OnSetupTexture is called after a change of size or a
  // release, not for every frame.
  if (_texture && _texture->GetWidth() == width && _texture->GetHeight() == height) return;
  ReleaseTexture();
  _texture = rt::RenderTexture::GetTemporary({width, height});
  if (auto callback = OnSetupTexture) callback(_texture);
}

void TransparentVideoPlayer::ReleaseTexture() {
  rt::RenderTexture::ReleaseUnlessHeld(std::exchange(_texture, nullptr));
}

void TransparentVideoPlayer::Draw() {
  static const rt::PropertyId colorArea("_ColorArea"), alphaArea("_AlphaArea");
  if (!rt::GraphicsDevice::Exists()) return;
  auto toVector = [](rt::Rect area) { return rt::Vector4{area.x, area.y, area.width, area.height}; };
  _material->SetVector(colorArea, toVector(m_ColorArea));
  _material->SetVector(alphaArea, toVector(m_AlphaArea));
  const bool hasAlpha = m_AlphaArea.width != 0 && m_AlphaArea.height != 0;
  auto commands = rt::New<rt::CommandBuffer>();
  commands->Blit(_player->GetTexture(), _texture, hasAlpha ? _material : nullptr);
  rt::GraphicsDevice::Get().Execute(*commands);
}

void TransparentVideoPlayer::Clear(bool clearTexture) {
  if (_player) {
    _player->Stop();
    _player->Prepared.Remove({rt::WeakRef(this), &TransparentVideoPlayer::OnPrepare});
    // OnPrepare switched this on, so it is switched off only if that has run; the flag must
    // therefore be reset after this line.
    if (_isPrepared) _player->sendsFrameReady = false;
    _player->FrameReady.Remove({rt::WeakRef(this), &TransparentVideoPlayer::OnUpdate});
  }
  if (clearTexture) ReleaseTexture();
  rt::Destroy(std::exchange(_material, nullptr));
  _pausesAfterFrame = _isPrepared = false;
}

void TransparentVideoPlayer::OnApplicationPause(rt::Box paused) {
  // Acts on the return from a pause alone, and leaves a disabled player as it is, since the lines
  // below would end by enabling it.
  if (!_player || paused.Get<bool>() || !_player->GetEnabled()) return;
  _player->SetEnabled(false);
  _player->SetEnabled(true);
}

void TransparentVideoPlayer::OnDestroyed() {
  if (_hearsOfPauses)
    SceneObjectExtensions::UnHandleApplicationPauseEvent(
        GetSceneObject(), {rt::WeakRef(this), &TransparentVideoPlayer::OnApplicationPause});
  Clear();
  OnSetupTexture = nullptr;
  OnPrepared = nullptr;
}

}  // namespace App::Main::TinyModule::Video
