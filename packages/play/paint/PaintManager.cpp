/*
 * Stamps a brush into a render texture at the UV where a finger or a ray of the caller's meets a
 * model. Init comes first, for it makes the render texture and the material that the stamps and
 * the brush setters use. OldPainting and Painting both find a UV and leave it in _textureCoord,
 * from which Stamp draws; a miss draws nothing.
 */
#include "play/paint/PaintManager.h"

#include "engine/assets/Resources.h"
#include "engine/core/Describe.h"
#include "play/paint/internal/SingleInstance.h"
#include "play/paint/internal/Surfaces.h"

namespace Kestrum::Nimbo::Paint {

RT_CLASS(PaintManager, RT_BASES(PaintBase));

using rt::Ref, rt::Vector2;

Ref<PaintManager> PaintManager::GetInstance() { return SingleInstance<PaintManager>::Get(); }

void PaintManager::Init(std::string modelName, const Ref<rt::Texture>& brushTexutre, rt::Color color,
                        int renderTextureSize, const Ref<rt::Camera>& camera) {
  SetTarget(std::move(modelName), camera);
  Prepare(rt::Shader::Find("Custom/Painting"), brushTexutre, color, rt::TextureFormat::RGBA8, renderTextureSize);
  _brushScale = 0.1f;
}

void PaintManager::Init(std::string modelName, const Ref<rt::Texture>& brushTexutre, rt::Color color,
                        rt::TextureFormat format, int renderTextureSize, const Ref<rt::Camera>& camera) {
  SetTarget(std::move(modelName), camera);
  Prepare(rt::Resources::Load<rt::Shader>("Shader/EasyPaint-Unlit-TransparentColorTexture"), brushTexutre, color,
          format, renderTextureSize);
  _brushScale = 1;
  // Whoever wants to hear of successful points has to set the action after this Init; the other
  // Init keeps the one already set.
  _paintSuccessAction = {};
}

void PaintManager::Prepare(const Ref<rt::Shader>& shader, const Ref<rt::Texture>& brush, rt::Color color,
                           rt::TextureFormat format, int size) {
  _renderTextureSize = size;
  _renderTexture = CreateRenderTexture(size, format);
  InitRenderTexture(color);
  _material = rt::New<rt::Material>(shader);
  SetBrushTexture(brush);
  UseSHV(true, 0.95f);
}

void PaintManager::InitRenderTexture(rt::Color color) { Surfaces::Fill(_renderTexture, color); }

void PaintManager::SetBrushTexture(const Ref<rt::Texture>& texture) {
  _material->SetMainTexture(texture);
  // The width in pixels scales the stamp: a brush 100 pixels wide at a scale of 0.1 gives a stamp
  // of 10.
  _brushSize = texture->GetWidth();
}

void PaintManager::OldPainting(Vector2 screenPosition) {
  // Holds the manager through the callbacks, which may call Destroy and so drop the single
  // instance's reference.
  const Ref self(this);
  PaintBase::OldPainting(screenPosition);
  if (HitUVPosition()) Stamp();
}

void PaintManager::Painting(Vector2, const rt::RayHit& hit) {
  const Ref self(this);
  const Vector2 uv = GetUV(hit);
  if (uv == kNoPoint) return;
  _textureCoord = uv;
  ReportSuccess();
  Stamp();
}

void PaintManager::Stamp() {
  // Taken once and used for both the drawing and its area, as a second call would report the stamp
  // twice.
  const Quads quads = OnDrawEachCoord(_textureCoord.x, _textureCoord.y);
  Surfaces::DrawOverClear(_renderTexture, quads, [&] { Surfaces::Draw(_renderTexture, quads, _material); });
}

PaintBase::Quads PaintManager::OnDrawEachCoord(float x, float y) {
  if (const auto action = onDrawEachCoordAction) action(x, y);
  return PaintBase::OnDrawEachCoord(x, y);
}

void PaintManager::Destroy() {
  rt::Destroy(_renderTexture);
  rt::Destroy(_material);
  SingleInstance<PaintManager>::Forget(Ref(this));
}

}  // namespace Kestrum::Nimbo::Paint
