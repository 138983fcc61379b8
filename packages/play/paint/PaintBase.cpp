/*
 * Holds what the painters share: finding the place on the model under a screen point, reporting
 * hits, and saving a painting or measuring how much of it is black and white. HitUVPosition takes
 * _screenPosition, asks the virtual ScreenPosToUV, leaves the answer in _textureCoord and runs the
 * success action on a hit. kNoPoint stands for a miss throughout, including when there is no
 * camera.
 */
#include "play/paint/PaintBase.h"

#include "engine/core/Describe.h"
#include "engine/files/File.h"
#include "engine/files/FileReplacement.h"
#include "engine/graphics/GraphicsDevice.h"
#include "engine/physics/MeshCollider.h"
#include "engine/physics/Physics.h"
#include "engine/render/Camera.h"

namespace Kestrum::Nimbo::Paint {

RT_CLASS(PaintBase, RT_BASES(rt::Object));

using rt::Ref, rt::Vector2;

PaintBase::PaintBase() = default;
PaintBase::~PaintBase() = default;

void PaintBase::UseSHV(bool isShv, float brightness) {
  _isShv = isShv;
  _brightness = brightness;
}

Ref<rt::RenderTexture> PaintBase::CreateRenderTexture(int renderTextureSize, rt::TextureFormat format) {
  return rt::New<rt::RenderTexture>(renderTextureSize, renderTextureSize, format);
}

Ref<rt::Texture2D> PaintBase::GetMiniTexture(rt::Color color, int size) {
  auto texture = rt::New<rt::Texture2D>(size, size);
  texture->SetPixels(std::vector(size_t(size) * size, color.To32()));
  return texture;
}

Ref<rt::Texture2D> PaintBase::SaveTexture(Ref<rt::RenderTexture> renderTexture, Ref<rt::Material> material,
                                          bool isProgress, bool isSave, std::string path) {
  // The progress actions run in the middle of this method and may let go of the painter.
  const Ref self(this);
  const rt::Image image = rt::GraphicsDevice::Get().ReadPixels(renderTexture);
  auto texture = rt::New<rt::Texture2D>(image);
  if (material) material->SetMainTexture(texture);
  if (isProgress && (_blackProgressAction || _whiteProgressAction)) ReportRatios(image);
  if (isSave) {
    rt::FileReplacement next(std::move(path));
    rt::File::WriteAllBytes(next.GetPath(), rt::EncodePng(image));
    // Reached only when encoding and writing have succeeded, as an exception from either leaves
    // the block before it.
    next.Commit();
  }
  return texture;
}

void PaintBase::ReportRatios(const rt::Image& image) const {
  int blackCount = 0, whiteCount = 0;
  for (rt::Color32 pixel : image.pixels) {
    // The brightest channel counts here. With a _brightness of 0.9 a pixel is black below 0.1 and
    // white above 0.9; below 0.5 the two ranges overlap, and a pixel can count as both. Without
    // _isShv only a red of exactly 0 or 255 counts.
    const float value = float(std::max({pixel.r, pixel.g, pixel.b})) / 255;
    blackCount += _isShv ? value < 1 - _brightness : pixel.r == 0;
    whiteCount += _isShv ? value > _brightness : pixel.r == 255;
  }
  const auto length = float(image.pixels.size());
  if (const auto action = _blackProgressAction) action(float(blackCount) / length);
  if (const auto action = _whiteProgressAction) action(float(whiteCount) / length);
}

void PaintBase::SetTarget(std::string modelName, const Ref<rt::Camera>& camera) {
  _modelName = std::move(modelName);
  _camera = camera ? camera : rt::Camera::GetMain();
}

Vector2 PaintBase::ScreenPosToUV(Vector2 screenPos) {
  constexpr float kReach = 1000;
  if (!_camera) return kNoPoint;
  std::vector<rt::RayHit> hits =
      rt::Physics::RaycastAll(_camera->ScreenPointToRay({screenPos.x, screenPos.y, 0}), kReach);
  // Everything that is not the target is dropped before the nearest is chosen, so an object in
  // front of the model does not stop the brush.
  std::erase_if(hits, [&](const rt::RayHit& hit) { return !IsTarget(*hit.collider); });
  // They come in no order, and a model may have several parts behind each other.
  const auto nearest = std::ranges::min_element(hits, {}, &rt::RayHit::distance);
  if (nearest == hits.end()) return kNoPoint;
  const Ref<rt::Transform> model = nearest->collider->GetTransform();
  // Kept in the model's own space, so the place stays right when the model moves before the next
  // point. A miss leaves the old spot standing.
  _spot = {model, model->InverseTransformPoint(nearest->point)};
  return GetUV(*nearest);
}

Vector2 PaintBase::GetUV(const rt::RayHit& hit) const {
  const auto collider = rt::Cast<rt::MeshCollider>(hit.collider);
  if (!collider || !collider->mesh) return kNoPoint;
  const auto isUsable = [&](const rt::VertexElement& element) {
    using enum rt::VertexAttribute;
    // With a _uvIndex of 2 either set of coordinates is enough; otherwise the mesh needs the first
    // one.
    return element.attribute == UV0 || (element.attribute == UV1 && _uvIndex == 2);
  };
  // Without coordinates every hit would paint the corner of the painting.
  if (std::ranges::none_of(collider->mesh->GetLayout(), isUsable)) return kNoPoint;
  return _uvIndex == 2 ? hit.textureCoord2 : hit.textureCoord;
}

bool PaintBase::HitUVPosition() {
  _textureCoord = ScreenPosToUV(_screenPosition);
  if (rt::NearlyEqual(_textureCoord, kNoPoint)) return false;
  ReportSuccess();
  return true;
}

void PaintBase::ReportSuccess() const {
  // The action is called through a copy, so it may replace or clear itself while it runs.
  if (const auto action = _paintSuccessAction) action();
}

PaintBase::Quads PaintBase::OnDrawEachCoord(float x, float y) {
  const float r = GetStampRadius();
  // Corners go round the square, each with its corner of the brush: around 0.5 with a radius of
  // 0.1 they lie at 0.4 and 0.6. Near an edge they may lie outside the painting.
  return {{{x - r, y - r}, {0, 0}}, {{x - r, y + r}, {0, 1}}, {{x + r, y + r}, {1, 1}}, {{x + r, y - r}, {1, 0}}};
}

}  // namespace Kestrum::Nimbo::Paint
