#include "engine/video/MediaDisplay.h"

#include "engine/core/Describe.h"

namespace rt {
namespace {

Rect ShrinkAroundMiddle(const Rect& rect, Vector2 share) {
  const Vector2 size = rect.Size() * share, corner = rect.Min() + (rect.Size() - size) / 2;
  return {corner.x, corner.y, size.x, size.y};
}

}  // namespace

void MediaDisplay::LookForChanges() {
  Shown now;
  if (player) now = {player->GetTexture(), scaleMode, player->alphaPacking == AlphaPacking::LeftRight};
  if (std::exchange(_shown, now) != now) MarkChanged();
}

void MediaDisplay::Build(UIGeometry& geometry, const Rect& rect, float) {
  if (!_shown.picture || rect.width <= 0 || rect.height <= 0) return;
  Rect area = rect, uv{0, 0, _shown.isPacked ? 0.5f : 1, 1};
  const float aspect = float(_shown.picture->GetWidth()) * uv.width / float(_shown.picture->GetHeight());
  const float wider = aspect * rect.height / rect.width;  // the film than the rectangle
  const float same = std::min(wider, 1.0f), inverse = std::min(1 / wider, 1.0f);
  if (scaleMode == MediaScaleMode::ScaleToFit) area = ShrinkAroundMiddle(area, {same, inverse});
  if (scaleMode == MediaScaleMode::ScaleAndCrop) uv = ShrinkAroundMiddle(uv, {inverse, same});
  AddQuad(geometry.Use(_shown.picture), area, uv, GetColor().To32());
}

RT_CLASS(MediaDisplay, RT_BASES(Graphic), RT_FIELD(player), RT_FIELD(scaleMode));

}  // namespace rt
