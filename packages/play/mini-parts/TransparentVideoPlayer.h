#pragma once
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
  bool GetPlayOnPrepared() const { return m_PlayOnPrepared; }
  void SetPlayOnPrepared(bool value) { m_PlayOnPrepared = value; }
  int64_t GetFirstFrameIndex() const { return m_FirstFrameIndex; }
  void SetFirstFrameIndex(int64_t value) { m_FirstFrameIndex = std::max<int64_t>(value, 0); }
  // The areas are in shares of the frame. With an empty alpha area the whole frame is copied.
  rt::Rect GetColorArea() const { return m_ColorArea; }
  void SetColorArea(rt::Rect value) { m_ColorArea = value; }
  rt::Rect GetAlphaArea() const { return m_AlphaArea; }
  void SetAlphaArea(rt::Rect value) { m_AlphaArea = value; }
  rt::Ref<rt::Shader> GetUtilShader() const { return m_UtilShader; }
  void SetUtilShader(const rt::Ref<rt::Shader>& value) { m_UtilShader = value; }

 protected:
  void OnCreated() override { _player = GetComponent<rt::VideoPlayer>(); }
  void OnLateFrame() override { NotePlace(); }
  void OnDisabled() override;
  void OnDestroyed() override;

 private:
  void OnPrepare(rt::Ref<rt::VideoPlayer>);
  void OnUpdate(rt::Ref<rt::VideoPlayer>, int64_t frame);
  void OnApplicationPause(rt::Box paused);
  void NotePlace();
  void GoBackToPlace();
  void GoToStart();
  void PrepareTexture();
  void ReleaseTexture();
  void Draw();
  void Complain(std::string_view what);
  int64_t GetStartFrame() const { return std::min(_frameCount, m_FirstFrameIndex); }
  bool IsAtEnd() const { return _frame >= _frameCount - 1; }

  bool m_PlayOnPrepared = false;
  int64_t m_FirstFrameIndex = 0;
  rt::Rect m_ColorArea{0, 0, 0.5f, 1}, m_AlphaArea{0.5f, 0, 0.5f, 1};
  rt::Ref<rt::Shader> m_UtilShader;

  rt::Ref<rt::VideoPlayer> _player;
  rt::Ref<rt::RenderTexture> _texture;
  rt::Ref<rt::Material> _material;
  bool _isPrepared = false, _pausesAfterFrame = false, _hearsOfPauses = false;
  // A player that is disabled lets go of its film, and prepares it anew. Then the film goes back to what is noted here.
  bool _isAway = false, _isPlaying = false;
  int64_t _frame = 0, _frameCount = 0;
};

}  // namespace App::Main::TinyModule::Video
