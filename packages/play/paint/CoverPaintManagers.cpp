/*
 * Paints strokes into one texture and marks the same places in a second one, from which the
 * painted share is read back. Init has to come first, since it makes the textures and materials
 * that the other calls use. A point on the screen is turned into a UV, a point given in UV is
 * taken as it is, and both end in PaintPoint, which fills the way from the point before and draws
 * the stamps. That previous point is the state of the stroke; a miss or EndPaint clears it, so the
 * next point starts a new line. The painters at the end differ in the shape of their stamp and in
 * how they find the UV.
 */
#include "play/paint/CoverPaintManagers.h"

#include "engine/core/Describe.h"
#include "engine/render/Camera.h"
#include "engine/ui/RectTransform.h"
#include "engine/ui/ScreenPoint.h"
#include "engine/ui/events/BaseRaycaster.h"
#include "engine/ui/events/EventSystem.h"
#include "play/paint/internal/SingleInstance.h"
#include "play/paint/internal/Surfaces.h"

namespace Kestrum::Nimbo::Paint {

RT_CLASS(CoverPaintBase, RT_BASES(PaintBase), RT_FIELD(progressAntiColor), RT_FIELD(PaintMaxDistance));
RT_CLASS(NoAlphaCoverPaintManager, RT_BASES(CoverPaintBase));
RT_CLASS(WithAlphaCoverPaintManager, RT_BASES(CoverPaintBase));
RT_CLASS(UIPaintManager, RT_BASES(CoverPaintBase));

using rt::Color, rt::Ref, rt::Vector2;

namespace {

constexpr int kPlainTextureSize = 8;

bool IsInside(Vector2 uv) { return uv.x >= 0 && uv.x <= 1 && uv.y >= 0 && uv.y <= 1; }

std::vector<rt::Color32> Read(const Ref<rt::RenderTexture>& texture, rt::RectInt block) {
  return rt::GraphicsDevice::Get().ReadPixels(texture, block).pixels;
}

float Share(int count, size_t all) { return all ? float(count) / float(all) : std::numeric_limits<float>::quiet_NaN(); }

}  // namespace

void CoverPaintBase::Init(std::string modelName, const Ref<rt::Texture>& brushTexture,
                          const Ref<rt::Texture>& pictureTexture, const Ref<rt::Texture>& originTexture,
                          float brushScale, const Ref<rt::Camera>& camera, int renderTextureSize) {
  // This comes first, because ChangePaintTarget and SetBrushTexture below do nothing on a
  // destroyed painter.
  _destroyed = false;
  _lastUVPos = kNoPoint;
  _pictureTextureScale = {1, 1};
  _renderTextureSize = renderTextureSize;
  _brushScale = brushScale;
  SetTarget(modelName, camera);
  ChangePaintTarget(std::move(modelName), originTexture, renderTextureSize);
  if (!_whiteBrushTexture) _whiteBrushTexture = CreateRenderTexture(kPlainTextureSize);
  // The mark is the opposite of the ground that ResetProgressTexture lays: black on white with
  // progressAntiColor, else white on black. It is filled on every Init, as the flag may have
  // changed since.
  Surfaces::Fill(_whiteBrushTexture, progressAntiColor ? Color::Black() : Color::White());
  _progressTexture = CreateRenderTexture(renderTextureSize);
  ResetProgressTexture();
  CreateMaterials();
  SetBrushTexture(brushTexture, pictureTexture, true);
}

void CoverPaintBase::ChangePaintTarget(std::string modelName, const Ref<rt::Texture>& originTexture,
                                       int renderTextureSize) {
  if (_destroyed) return;
  _modelName = std::move(modelName);
  _renderTexture = CreateRenderTexture(renderTextureSize);
  Surfaces::Fill(_renderTexture, Color::Black(), originTexture);
}

void CoverPaintBase::CreateMaterials() {
  const Ref<rt::Shader> shader = rt::Shader::Find(_shaderName);
  for (auto material : {&_material, &_progressMat, &_areaPaintMat, &_areaPaintProgressMat})
    *material = rt::New<rt::Material>(shader);
}

void CoverPaintBase::Destroy() {
  _destroyed = true;
  // The members must become null, not just their textures destroyed: Init, SetPaintColor and
  // GetProgress make the helper textures anew only where they find none.
  for (auto texture : {&_renderTexture, &_progressTexture, &_whiteBrushTexture, &_colorTexture, &_limitTempRT})
    rt::Destroy(std::exchange(*texture, nullptr));
  for (const auto& material : {_material, _progressMat, _areaPaintMat, _areaPaintProgressMat}) rt::Destroy(material);
}

void CoverPaintBase::SetBrushTexture(const Ref<rt::Texture>& brushTexture, const Ref<rt::Texture>& pictureTexture,
                                     bool changeBrushSize) {
  if (_destroyed) return;
  for (const auto& material : {_material, _progressMat}) material->SetTexture("_Brush", brushTexture);
  for (const auto& material : {_material, _areaPaintMat}) material->SetMainTexture(pictureTexture);
  for (const auto& material : {_progressMat, _areaPaintProgressMat}) material->SetMainTexture(_whiteBrushTexture);
  if (changeBrushSize) _brushSize = brushTexture->GetWidth();
}

void CoverPaintBase::SetPaintColor(const Ref<rt::Texture>& brushTexture, Color color, bool changeBrushSize) {
  if (_destroyed) return;
  if (!_colorTexture) _colorTexture = CreateRenderTexture(kPlainTextureSize);
  Surfaces::Fill(_colorTexture, color);
  SetBrushTexture(brushTexture, _colorTexture, changeBrushSize);
}

void CoverPaintBase::Painting(Vector2 screenPosition, bool recordProgress, bool lerp) {
  PaintOnScreen(screenPosition, {true, recordProgress}, lerp);
}
void CoverPaintBase::PaintingByUV(Vector2 UV, bool recordProgress, bool lerp) {
  PaintAtUV(UV, {true, recordProgress}, lerp);
}
void CoverPaintBase::PaintingProgress(Vector2 screenPosition, bool lerp) {
  PaintOnScreen(screenPosition, {false, true}, lerp);
}
void CoverPaintBase::PaintingProgressByUV(Vector2 UV, bool lerp) { PaintAtUV(UV, {false, true}, lerp); }

void CoverPaintBase::PaintOnScreen(Vector2 screenPosition, Layers layers, bool lerp) {
  if (_destroyed) return;
  // The success action may drop the last outside reference to this painter, so one is held until
  // the point is finished.
  const Ref self(this);
  _screenPosition = screenPosition;
  const bool isHit = HitUVPosition();
  // The spot is handed over as a copy, because FillOverModel casts more rays and each hit
  // overwrites _spot. Without the copy the next stretch would start from a place probed halfway.
  PaintPoint(isHit, layers, lerp, Spot(_spot));
}

void CoverPaintBase::PaintAtUV(Vector2 uv, Layers layers, bool lerp) {
  if (_destroyed) return;
  const Ref self(this);
  _textureCoord = uv;
  if (IsInside(uv)) ReportSuccess();
  PaintPoint(IsInside(uv), layers, lerp, {});
}

void CoverPaintBase::PaintPoint(bool isHit, Layers layers, bool lerp, const Spot& spot) {
  // The success action may have ended the stroke, or the painter.
  if (isHit && !_destroyed && _textureCoord != kNoPoint) {
    Places stamps{_textureCoord};
    if (lerp && IsInside(_lastUVPos)) {
      if (_camera && _lastSpot.model && spot.model) {
        // The last spot is kept in the model's own space and projected afresh, so the line still
        // starts at the right place when the model or the camera has moved since.
        const rt::Vector3 before = _camera->WorldToScreenPoint(_lastSpot.model->TransformPoint(_lastSpot.position));
        FillOverModel({_lastUVPos, {before.x, before.y}}, {_textureCoord, _screenPosition}, stamps);
      } else {
        UVLerpPaint(_lastUVPos, _textureCoord, stamps);
      }
    }
    Quads quads;
    // All quads are gathered first, so the progress needs a single draw. The colour is drawn stamp
    // by stamp, since each stamp needs its own offset into the picture.
    for (Vector2 place : stamps) std::ranges::copy(OnDrawEachCoord(place.x, place.y), std::back_inserter(quads));
    if (layers.color) {
      PaintOver(quads, [&] {
        for (Vector2 place : stamps) Stamp(place);
      });
    }
    if (layers.progress) Surfaces::Draw(_progressTexture, quads, _progressMat);
  }
  _lastUVPos = _textureCoord;
  _lastSpot = spot;
}

void CoverPaintBase::PaintOver(const Quads& quads, const std::function<void()>& draw) {
  if (_isShownOpaque)
    draw();
  else
    Surfaces::DrawOverClear(_renderTexture, quads, draw);
}

void CoverPaintBase::Stamp(Vector2 place) {
  // The stamp shows the part of the picture that belongs where it lands.
  const float radius = GetStampRadius();
  // A corner u of the stamp, 0 or 1, shows the picture at scale * (place - radius + 2 * radius *
  // u). With place 0.5 and radius 0.1 that is 0.4 to 0.6, just where the stamp lies; with a scale
  // of 2 it is 0.8 to 1.2, across the border of two copies.
  _material->SetVector("_Tiles", {_pictureTextureScale.x, _pictureTextureScale.y, 0, 0});
  _material->SetTextureScale("_MainTex", _pictureTextureScale * (2 * radius));
  _material->SetTextureOffset("_MainTex", _pictureTextureScale * (place - Vector2{radius, radius}));
  Surfaces::Draw(_renderTexture, OnDrawEachCoord(place.x, place.y), _material);
}

void CoverPaintBase::FillOverModel(Point from, Point to, Places& stamps) {
  // kNoPoint, beside the model, is far from every UV.
  if (!(Distance(from.uv, to.uv) > PaintMaxDistance)) return;
  const Vector2 middle = (from.screenPosition + to.screenPosition) / 2;
  const Point halfway{ScreenPosToUV(middle), middle};
  // Where the ray through the middle lands near the mean of both UVs, the texture runs evenly and
  // a straight line will do. From u 0.2 to 0.8 a middle of 0.53 is 0.03 off, within 0.1 for a
  // PaintMaxDistance of 0.2. Over a seam, from 0.95 to 0.05, a middle near 0 is about 0.45 off, so
  // the way is halved.
  if (Distance(halfway.uv, (from.uv + to.uv) / 2) <= PaintMaxDistance / 2) return UVLerpPaint(from.uv, to.uv, stamps);
  // Ends the halving at a seam or a gap, where the UVs never come closer. A way of 500 pixels is
  // below one pixel after nine halvings.
  if (Distance(from.screenPosition, to.screenPosition) < 1) return;
  if (halfway.uv != kNoPoint) stamps.push_back(halfway.uv);
  FillOverModel(from, halfway, stamps);
  FillOverModel(halfway, to, stamps);
}

void CoverPaintBase::UVLerpPaint(Vector2 from, Vector2 to, Places& stamps) {
  const Vector2 way = to - from;
  const float distance = way.Magnitude();
  if (!(distance > PaintMaxDistance)) return;
  const float pixel = 1 / float(_renderTextureSize);
  // A way of 0.45 with a PaintMaxDistance of 0.2 gets 2 stamps, 0.15 and 0.3 along it; the ends
  // have stamps of their own. The lower bound of one pixel avoids a division by zero and an
  // endless row of stamps when PaintMaxDistance is 0.
  const int count = rt::ToInt(distance / std::max(PaintMaxDistance, pixel));
  for (int i = 1; i <= count; ++i) stamps.push_back(from + way.Normalized() * (distance / float(count + 1)) * float(i));
}

void CoverPaintBase::AreaPaint(Vector2 uvStartPos, Vector2 uvEndPos, bool recordProgress) {
  if (_destroyed) return;
  Quads quad;
  // Each corner is both place and picture coordinate, so the rectangle uncovers the picture where
  // it lies, without the repeats of SetPaintTextureScale.
  for (Vector2 corner : {uvStartPos, Vector2{uvStartPos.x, uvEndPos.y}, uvEndPos, Vector2{uvEndPos.x, uvStartPos.y}})
    quad.push_back({corner, corner});
  PaintOver(quad, [&] { Surfaces::Draw(_renderTexture, quad, _areaPaintMat); });
  if (recordProgress) Surfaces::Draw(_progressTexture, quad, _areaPaintProgressMat);
}

void CoverPaintBase::SetProgressTexture(const Ref<rt::Texture>& target) {
  Surfaces::Fill(_progressTexture, Color::Black(), target);
}

void CoverPaintBase::ResetProgressTexture() {
  Surfaces::Fill(_progressTexture, progressAntiColor ? Color::White() : Color::Black());
}

rt::RectInt CoverPaintBase::GetBlock(float x, float y, float width, float height) const {
  const auto size = float(_progressTexture->GetWidth());
  return {rt::ToInt(size * x), rt::ToInt(size * y), rt::ToInt(size * width), rt::ToInt(size * height)};
}

bool CoverPaintBase::IsPainted(rt::Color32 progress, float minWhiteValue) const {
  const float red = float(progress.r) / 255;
  // With a minWhiteValue of 0.9 a red of 230 or more counts as painted, or of 25 or less with
  // progressAntiColor. Both comparisons are strict, so at 1 nothing counts.
  return progressAntiColor ? red < 1 - minWhiteValue : red > minWhiteValue;
}

float CoverPaintBase::GetProgress(float xPercent, float yPercent, float blockWidthPercent, float blockHeightPercent,
                                  float minWhiteValue) const {
  constexpr int kStride = 10;
  if (_destroyed) return 0;
  const rt::RectInt block = GetBlock(xPercent, yPercent, blockWidthPercent, blockHeightPercent);
  const std::vector<rt::Color32> colors = Read(_progressTexture, block);
  int painted = 0, samples = 0;
  // A full block of 512 pixels gives 52 * 52 = 2704 samples. Both loops start at 0, so even a
  // block narrower than the stride is sampled.
  for (int y = 0; y < block.height; y += kStride) {
    for (int x = 0; x < block.width; x += kStride, ++samples)
      painted += IsPainted(colors[size_t(y) * block.width + x], minWhiteValue);
  }
  return Share(painted, samples);
}

float CoverPaintBase::GetProgress(float xPercent, float yPercent, float blockWidthPercent, float blockHeightPercent,
                                  const Ref<rt::Texture>& limitTexture, float minWhiteValue) {
  if (_destroyed) return 0;
  const rt::RectInt block = GetBlock(xPercent, yPercent, blockWidthPercent, blockHeightPercent);
  const int size = _progressTexture->GetWidth();
  // The limit is drawn at the size of the progress texture, so that the same index means the same
  // place in both lists below.
  if (!_limitTempRT || _limitTempRT->GetWidth() != size) _limitTempRT = CreateRenderTexture(size);
  Surfaces::Fill(_limitTempRT, Color(), limitTexture);
  const std::vector<rt::Color32> colors = Read(_progressTexture, block), limitColors = Read(_limitTempRT, block);
  int painted = 0;
  for (size_t i = 0; i < colors.size(); ++i)
    painted += IsPainted(colors[i], minWhiteValue) && float(limitColors[i].a) / 255 > minWhiteValue;
  return Share(painted, colors.size());
}

float CoverPaintBase::GetProgressTextureRValue(Vector2 uv) const {
  if (_destroyed) return 0;
  const rt::RectInt place = GetBlock(uv.x, uv.y, 0, 0);
  const int last = _progressTexture->GetWidth() - 1;
  // A UV of 1 falls on pixel 512 of 512 and is clamped to 511, so the far edges can be read too.
  return float(Read(_progressTexture, {std::clamp(place.x, 0, last), std::clamp(place.y, 0, last), 1, 1})[0].r) / 255;
}

template <class T>
Ref<T> SingleCoverPainter<T>::GetInstance() {
  return SingleInstance<T>::Get();
}

template <class T>
void SingleCoverPainter<T>::Destroy() {
  CoverPaintBase::Destroy();
  SingleInstance<T>::Forget(static_cast<T*>(this));
}

// The members of the template are defined only here, so a further painter needs its own line.
template class SingleCoverPainter<NoAlphaCoverPaintManager>;
template class SingleCoverPainter<WithAlphaCoverPaintManager>;
template class SingleCoverPainter<UIPaintManager>;

PaintBase::Quads WithAlphaCoverPaintManager::OnDrawEachCoord(float x, float y) {
  constexpr int kSides = 16;
  Quads quads;
  auto add = [&](Vector2 way) {
    quads.push_back({Vector2{x, y} + way * GetStampRadius(), (Vector2::One() + way) * 0.5f});
  };
  // Each quad is the centre and three points of the rim, so it covers two of the 16 sides, and
  // eight quads close the circle. The last one takes 14, 15 and 16, which the remainder turns into
  // 0, so it ends exactly on the first point.
  for (int first = 0; first < kSides; first += 2) {
    add({});
    for (int k = first; k <= first + 2; ++k) {
      const float angle = float(k % kSides) * 2 * rt::kPi / kSides;
      add({std::sin(angle), std::cos(angle)});
    }
  }
  return quads;
}

Vector2 UIPaintManager::ScreenPosToUV(Vector2 screenPos) {
  const Ref<rt::EventSystem> system = rt::EventSystem::GetCurrent();
  if (!system) return kNoPoint;
  const auto pointer = rt::New<rt::PointerEventData>(system);
  pointer->position = screenPos;
  system->RaycastAll(pointer, _hitResults);
  for (const rt::RaycastResult& result : _hitResults) {
    const auto element = result.object->GetComponent<rt::RectTransform>();
    // Other elements are passed over, so one that lies on top does not block the painting. The
    // first target decides, even if it yields no share.
    if (!element || !IsTarget(*result.object)) continue;
    return rt::ScreenPointToShare(*element, screenPos, result.module->GetEventCamera()).value_or(kNoPoint);
  }
  return kNoPoint;
}

}  // namespace Kestrum::Nimbo::Paint
