#include "engine/render/ObjectLights.h"

#include "engine/graphics/CommandBuffer.h"
#include "engine/render/Renderer.h"

namespace rt {

ObjectLights FindLights(const CullingResults& visible, const Renderer& renderer) {
  const size_t mapped = std::min(visible.lights.size(), visible.lightIndexMap.size());
  const Bounds bounds = mapped ? renderer.GetBounds() : Bounds();
  std::array<float, 8> n{};
  size_t count = 0;
  for (size_t i = 0; i < mapped && count < n.size(); ++i) {
    if (visible.lightIndexMap[i] >= 0 && visible.lights[i].Reaches(bounds))
      n[count++] = float(visible.lightIndexMap[i]);
  }
  // A float holds 24 bits exactly, so the last eight layers go into z.
  const uint32_t layers = renderer.renderingLayerMask;
  return {{{float(count), float(layers & 0xffffff), float(layers >> 24), 0},
           {n[0], n[1], n[2], n[3]},
           {n[4], n[5], n[6], n[7]}}};
}

void RecordLights(CommandBuffer& commands, const ObjectLights& lights, const ObjectLights* last) {
  static const PropertyId ids[] = {"engine_LightData", "engine_LightIndices0", "engine_LightIndices1"};
  for (size_t i = 0; i < lights.size(); ++i) {
    if (!last || !((*last)[i] == lights[i])) commands.SetGlobal(ids[i], lights[i]);
  }
}

}  // namespace rt
