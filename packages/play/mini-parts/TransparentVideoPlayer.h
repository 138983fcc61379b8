#pragma once
#include "engine/scene/content/Property.h"
#include "engine/video/VideoPlayer.h"

namespace App::Main::TinyModule::Video {

// Plays a film that has its colours and its alpha side by side into a texture with transparency, through the
// VideoPlayer on its object. Play, Stop and Pause log an error while it is not prepared.
//
//   ghost->SetUtilShader(rt::Shader::Find("TransparentVideo/Combine"));
//   ghost->OnSetupTexture = {rt::WeakRef(this), &Stage::Show};
//   ghost->Initialize(path);
class TransparentVideoPlayer : public rt::Behaviour {
  RT_OBJECT(TransparentVideoPlayer)
  rt::Action<rt::Ref<rt::Texture>> OnSetupTexture;  // is given each new output texture
  rt::Action<> OnPrepared;

  // Prepares the film at the URL, or the clip when that is blank.
  void Initialize(const std::string& url, bool clearTexture = true, const rt::Ref<rt::VideoClip>& clip = nullptr);
  void Initialize(const rt::Ref<rt::VideoClip>& clip) { Initialize("", true, clip); }
  void Play();
  // Goes back to the first frame, and pauses when that has been drawn.
  void Stop();
  void Pause();
  void Clear(bool clearTexture = true);

  const rt::Ref<rt::VideoPlayer>& GetPlayer() const { return _player; }
  bool GetIsPrepared() const { return _isPrepared; }
  AUTHORED_PROPERTY(bool, PlayOnPrepared, false)
  AUTHORED_SETTING(int64_t, FirstFrameIndex, 0, 0)
  // The areas are in shares of the frame. With an empty alpha area the whole frame is copied.
  AUTHORED_PROPERTY(rt::Rect, ColorArea, 0, 0, 0.5f, 1)
  AUTHORED_PROPERTY(rt::Rect, AlphaArea, 0.5f, 0, 0.5f, 1)
  AUTHORED_PROPERTY(rt::Ref<rt::Shader>, UtilShader)

 protected:
  void OnCreated() override { _player = GetComponent<rt::VideoPlayer>(); }
  void OnDisabled() override;
  void OnDestroyed() override;

 private:
  void OnPrepare(rt::Ref<rt::VideoPlayer>);
  void OnUpdate(rt::Ref<rt::VideoPlayer>, int64_t frame);
  void OnApplicationPause(rt::Box paused);
  void PrepareTexture();
  void ReleaseTexture();
  void Draw();
  void Complain(std::string_view what);
  // Returns the frame that the film is at, also while the player is disabled.
  int64_t GetPlace() const { return int64_t(_player->GetTime() * _player->GetInfo().frameRate + 1e-4); }
  bool IsAtEnd() const { return GetPlace() >= _player->GetFrameCount() - 1; }

  rt::Ref<rt::VideoPlayer> _player;
  rt::Ref<rt::RenderTexture> _texture;
  rt::Ref<rt::Material> _material;
  bool _isPrepared = false, _pausesAfterFrame = false, _hearsOfPauses = false;
};

}  // namespace App::Main::TinyModule::Video
