#pragma once
#include "rendering/corvane/core/Enumerations.h"
#include "rendering/corvane/rendering/graphics/EngineGraphics.h"

namespace Corvane::Rendering {

// Runs the kernel that lists the lights of each tile of a square grid over the screen. Ours is the resource
// "Corvane/LightTiles".
class LightTilesManager {
 public:
  using Resolution = LightTilesResolution;
  // The kernel's key in the render context.
  static const int CoreId;
  static constexpr int LIGHT_BUFFER_STRIDE = 16;

  Resolution GetTileResolution() const { return m_TileResolution; }
  void SetTileResolution(Resolution resolution) { m_TileResolution = resolution; }
  int GetMaxLightCount() const { return m_MaxLightCount; }
  void SetMaxLightCount(int count) { m_MaxLightCount = std::max(count, 0); }
  const rt::Ref<rt::ComputeShader>& GetCore() const { return m_Core; }
  void SetCore(const rt::Ref<rt::ComputeShader>& core) { m_Core = core; }

  // The indices have a slice for each light, and at least one.
  rt::RenderTextureDescriptor GetLightIndicesDescriptor() const;
  rt::RenderTextureDescriptor GetLightCountDescriptor() const;
  // The spheres lie in the current camera's space, with z growing along the view.
  void Execute(::Ruvik::IRuvikGraphics& graphics, const rt::Ref<rt::GraphicsBuffer>& spheres,
               const rt::TargetId& indicesTarget, const rt::TargetId& countTarget) const;

 private:
  Resolution m_TileResolution = Resolution::Middle;
  int m_MaxLightCount = 0;
  rt::Ref<rt::ComputeShader> m_Core;
};

}  // namespace Corvane::Rendering
