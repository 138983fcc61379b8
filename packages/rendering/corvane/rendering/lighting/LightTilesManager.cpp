/*
 * Describes the two tile textures and runs the compute kernel that fills them from the lights'
 * bounding spheres. The caller sets the shader, resolution and light count first, creates both
 * textures from the descriptors, and then calls Execute with the same settings, since the side and
 * count are also passed to the kernel.
 */
#include "rendering/corvane/rendering/lighting/LightTilesManager.h"

#include "rendering/corvane/core/Core.h"
#include "rendering/corvane/core/Volumes.h"

namespace Corvane::Rendering {
namespace {
const rt::PropertyId CameraFrustumId("_CameraFrustum"), Params0Id("_LightTilesParams0"),
    BoundingSpheresId("_LightTilesBoundingSpheres"), IndicesTextureId("_LightTilesIndicesTexture"),
    CountTextureId("_LightCountTexture");
}

const int LightTilesManager::CoreId = Core::GetID("LightTilesCore");

rt::RenderTextureDescriptor LightTilesManager::GetLightIndicesDescriptor() const {
  rt::RenderTextureDescriptor descriptor = GetLightCountDescriptor();
  descriptor.dimension = rt::TextureDimension::Tex3D;
  // There is a slice for each light, so a tile has room to list them all. Without lights one slice
  // remains, as a volume cannot have zero depth.
  descriptor.slices = std::max(m_MaxLightCount, 1);
  return descriptor;
}

rt::RenderTextureDescriptor LightTilesManager::GetLightCountDescriptor() const {
  const int side = int(m_TileResolution);
  return {.width = side, .height = side, .color = rt::TextureFormat::R32UInt, .randomWrite = true};
}

void LightTilesManager::Execute(::Ruvik::IRuvikGraphics& graphics, const rt::Ref<rt::GraphicsBuffer>& spheres,
                                const rt::TargetId& indicesTarget, const rt::TargetId& countTarget) const {
  const rt::Ref<::Ruvik::IRuvikCamera> camera = graphics.GetCurrentCamera();
  const Math::Frustum frustum(camera->GetNearClipPlane(), camera->GetFarClipPlane(), camera->GetOrthographicSize(),
                              camera->GetFieldOfView(), camera->GetAspect(), camera->GetOrthographic());
  // The division rounds up so that a partly filled last group still runs: a side of 20 needs 3
  // groups, not 2.
  const int side = int(m_TileResolution), groups = (side - 1) / 8 + 1;
  graphics.SetComputeVectorParam(m_Core, CameraFrustumId, frustum);
  graphics.SetComputeVectorParam(m_Core, Params0Id, {float(side), float(m_MaxLightCount), 0, 0});
  graphics.SetComputeBufferParam(m_Core, 0, BoundingSpheresId, spheres);
  graphics.SetComputeTextureParam(m_Core, 0, IndicesTextureId, indicesTarget);
  graphics.SetComputeTextureParam(m_Core, 0, CountTextureId, countTarget);
  graphics.DispatchCompute(m_Core, 0, groups, groups, 1);
}

}  // namespace Corvane::Rendering
