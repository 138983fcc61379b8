/*
 * Keeps three layers in step: the mask that a cover painter fills, the cache with what was there
 * before, and the result that is shown. Painting adds to the mask, and Blend then draws the cache,
 * the picture and the mask through one material into the result. A change of brush or colour first
 * moves the result into the cache and empties the mask. Init has to come before the calls that
 * draw, and after Destroy the painting calls return early.
 */
#include "play/paint/WithAlphaBlendPaintManager.h"

#include "engine/core/Describe.h"
#include "play/paint/internal/SingleInstance.h"
#include "play/paint/internal/Surfaces.h"

namespace Kestrum::Nimbo::Paint {

RT_CLASS(WithAlphaBlendPaintManager, RT_BASES(rt::Object));

using rt::Color, rt::Ref, rt::Vector2;

Ref<WithAlphaBlendPaintManager> WithAlphaBlendPaintManager::GetInstance() {
  return SingleInstance<WithAlphaBlendPaintManager>::Get();
}

Ref<CoverPaintBase> WithAlphaBlendPaintManager::GetCoverPaintManager() const {
  if (_destroyedCover) return _destroyedCover;
  if (_paintType == PaintType::UI) return UIPaintManager::GetInstance();
  return NoAlphaCoverPaintManager::GetInstance();
}

void WithAlphaBlendPaintManager::Init(std::string modelName, TextureRef brushTexture, TextureRef pictureTexture,
                                      TextureRef originTexture, Color backgroundColor, float brushScale,
                                      const Ref<rt::Camera>& camera, int renderTextureSize) {
  _destroyedCover = nullptr;
  // Holds the texture itself, since the caller's reference could be to a variable that a call
  // below changes.
  const Ref<rt::Texture> origin = originTexture;
  const Ref<CoverPaintBase> cover = GetCoverPaintManager();
  cover->Init(std::move(modelName), brushTexture, pictureTexture, origin, brushScale, camera, renderTextureSize);
  _backgroundColor = backgroundColor;
  // Clear pixels keep this red, green and blue with no opacity, so that {0, 0, 1, 1} starts the
  // result as clear blue.
  _backgroundColor.a = 0;
  _resultRenderTexture = PaintBase::CreateRenderTexture(renderTextureSize);
  _cacheRenderTexture = PaintBase::CreateRenderTexture(renderTextureSize);
  _blendMaterial = rt::New<rt::Material>(rt::Shader::Find("Kestrum/BlendColor"));
  _blendMaterial->SetTexture("_ColorTex", cover->GetProgressTexture());
  _blendMaterial->SetMainTexture(_cacheRenderTexture);
  _blendMaterial->SetTexture("_MainTex2", pictureTexture);
  SetPaintTextureScale({1, 1});
  ResetPaint(origin);
  // Comes after ResetPaint, which blends the origin over the background colour; the cache then
  // takes over that blend in place of the bare origin.
  SaveToCache();
}

void WithAlphaBlendPaintManager::Init(PaintType paintType, std::string modelName, TextureRef brushTexture,
                                      TextureRef pictureTexture, TextureRef originTexture, Color backgroundColor,
                                      float brushScale, const Ref<rt::Camera>& camera, int renderTextureSize) {
  _paintType = paintType;
  Init(std::move(modelName), brushTexture, pictureTexture, originTexture, backgroundColor, brushScale, camera,
       renderTextureSize);
}

void WithAlphaBlendPaintManager::Init(PaintType paintType, std::string modelName, TextureRef brushTexture,
                                      TextureRef pictureTexture, TextureRef originTexture, float brushScale,
                                      const Ref<rt::Camera>& camera, int renderTextureSize) {
  Init(paintType, std::move(modelName), brushTexture, pictureTexture, originTexture, Color::White(), brushScale, camera,
       renderTextureSize);
}

void WithAlphaBlendPaintManager::Destroy() {
  // A second call would otherwise fetch and destroy the cover painters that a next game has begun
  // to use.
  if (_destroyedCover) return;
  // Fetched while the instance is still there, because GetInstance would make a new painter
  // afterwards.
  _destroyedCover = GetCoverPaintManager();
  rt::Destroy(_blendMaterial);
  // The null left here is what the painting calls and GetProgress test for.
  rt::Destroy(std::exchange(_resultRenderTexture, nullptr));
  rt::Destroy(std::exchange(_cacheRenderTexture, nullptr));
  NoAlphaCoverPaintManager::GetInstance()->Destroy();
  UIPaintManager::GetInstance()->Destroy();
  SingleInstance<WithAlphaBlendPaintManager>::Forget(Ref(this));
}

void WithAlphaBlendPaintManager::Blend(bool clearColor) {
  Surfaces::Fill(_resultRenderTexture, clearColor ? std::optional(_backgroundColor) : std::nullopt, _cacheRenderTexture,
                 _blendMaterial);
}

void WithAlphaBlendPaintManager::SaveToCache() {
  // The strokes must be in the result before it is copied, and in the cache before the mask is
  // emptied, or they would be lost.
  Blend(false);
  Surfaces::Fill(_cacheRenderTexture, Color(), _resultRenderTexture);
  GetCoverPaintManager()->ResetProgressTexture();
}

void WithAlphaBlendPaintManager::ResetPaint(TextureRef originTexture) {
  GetCoverPaintManager()->ResetProgressTexture();
  Surfaces::Fill(_cacheRenderTexture, Color(), originTexture);
  Blend(true);
}

void WithAlphaBlendPaintManager::Painting(Vector2 screenPosition, bool lerp) {
  if (!_resultRenderTexture) return;
  // A callback during the stroke may destroy this manager; it then lives on to Blend, where Fill
  // returns because the result is null.
  const Ref self(this);
  GetCoverPaintManager()->PaintingProgress(screenPosition, lerp);
  Blend(false);
}

void WithAlphaBlendPaintManager::PaintingByUV(Vector2 UV, bool lerp) {
  if (!_resultRenderTexture) return;
  const Ref self(this);
  GetCoverPaintManager()->PaintingProgressByUV(UV, lerp);
  Blend(false);
}

void WithAlphaBlendPaintManager::AreaPaint(Vector2 uvStartPos, Vector2 uvEndPos) {
  if (!_resultRenderTexture) return;
  GetCoverPaintManager()->AreaPaint(uvStartPos, uvEndPos, true);
  Blend(false);
}

void WithAlphaBlendPaintManager::SetPaintColor(TextureRef brushTexture, Color color, bool changeBrushSize) {
  // Comes before the new colour reaches the material, or the strokes so far would be shown in it.
  SaveToCache();
  const Ref<CoverPaintBase> cover = GetCoverPaintManager();
  cover->SetPaintColor(brushTexture, color, changeBrushSize);
  _blendMaterial->SetTexture("_MainTex2", cover->GetColorTexture());
}

void WithAlphaBlendPaintManager::SetBrushTexture(TextureRef brushTexture, TextureRef pictureTexture,
                                                 bool changeBrushSize) {
  SaveToCache();
  GetCoverPaintManager()->SetBrushTexture(brushTexture, pictureTexture, changeBrushSize);
  _blendMaterial->SetTexture("_MainTex2", pictureTexture);
}

}  // namespace Kestrum::Nimbo::Paint
