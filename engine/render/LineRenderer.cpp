#include "engine/render/LineRenderer.h"

#include "engine/core/Describe.h"

namespace rt {

RT_CLASS(LineRenderer, RT_BASES(Renderer), RT_FIELD(positions), RT_FIELD(useWorldSpace), RT_FIELD(startWidth),
         RT_FIELD(endWidth), RT_FIELD(startColor), RT_FIELD(endColor));

std::span<const Vector3> LineRenderer::GetWorldPositions() const {
  if (useWorldSpace) return positions;
  _inWorld.clear();
  for (Vector3 position : positions) _inWorld.push_back(GetTransform()->TransformPoint(position));
  return _inWorld;
}

void LineRenderer::CollectDraws(std::vector<RendererDraw>& draws) {
  _ribbon.Draw(GetWorldPositions(), GetLook(), GetSharedMaterial(), draws);
}

}  // namespace rt
