/*
 * Draws the mesh once for each slice of the volume, with a near plane that moves deeper each time
 * and cuts the mesh open. Each drawing goes to a temporary texture with its own depth buffer, and
 * a second pass copies it into the slice. GetModelView and GetProjection share a scale in which
 * the volume is one unit deep, so both must get the same size.
 */
#include "rendering/corvane/rendering/generators/VoxelGenerator.h"

#include "engine/core/Log.h"
#include "rendering/corvane/core/Core.h"
#include "rendering/corvane/core/GraphicsInfo.h"
#include "rendering/corvane/rendering/generators/ExecuteAtOnce.h"
#include "rendering/corvane/rendering/graphics/CommandBufferExtension.h"
#include "rendering/corvane/rendering/graphics/EngineGraphics.h"

namespace Corvane::Rendering {
namespace {

const rt::PropertyId TempId("_VoxelTemp0"), MVPId("_MVPMatrix");
constexpr float kDistance = 2;  // from the eye to the middle of the volume
constexpr float kLeastDepthRange = 1e-3f;

// Fits the box into the given size, in front of an eye that looks along +z as cameras do.
rt::Matrix4x4 GetModelView(const rt::Bounds& box, rt::Vector2 size) {
  // The smallest ratio wins, so that the whole box fits. A volume of 64 x 32 x 32 has the size (2,
  // 1), and a box of 4 x 1 x 1 in it is scaled by min(0.5, 1, 1) = 0.5.
  const float scale = std::min({size.x / box.GetSize().x, size.y / box.GetSize().y, 1 / box.GetSize().z});
  const rt::Quaternion unturned = rt::Quaternion::Identity();
  // The flip of z puts the box's low z nearest to the eye, so the cuts start from that end at
  // slice 0.
  return rt::Matrix4x4::TRS({0, 0, -kDistance}, unturned, {1, 1, -1}) *
         rt::Matrix4x4::TRS(box.center * -scale, unturned, {scale, scale, scale});
}

rt::Matrix4x4 GetProjection(rt::Vector2 size, int slice, int slices) {
  // The extra depth leaves a margin of one and a half slices at each end. With 32 slices depth is
  // 1.09375, and near runs from about 1.453 to 2.547.
  const float depth = 1 + 3.0f / slices;
  const rt::Vector2 half = size * (depth / 2);
  const float near = kDistance - depth / 2 + slice * depth / (slices - 1);
  // Near reaches the far end at the last slice, where the range would otherwise be empty.
  const float far = std::max(kDistance + depth / 2, near + kLeastDepthRange);
  return EngineGraphics::GetGPUProjectionMatrix(rt::Matrix4x4::Ortho(-half.x, half.x, -half.y, half.y, near, far),
                                                GraphicsInfo::Get().UVStartsAtTop);
}

}  // namespace

void VoxelGenerator::Generate(const rt::Ref<rt::Mesh>& mesh, const rt::TargetId& target,
                              const rt::RenderTextureDescriptor& descriptor) {
  ExecuteAtOnce([&](rt::CommandBuffer& command) { Generate(command, mesh, target, descriptor); });
}

void VoxelGenerator::Generate(rt::CommandBuffer& command, const rt::Ref<rt::Mesh>& mesh, const rt::TargetId& target,
                              const rt::RenderTextureDescriptor& descriptor) {
  if (!Core::Ensure(m_CoreMaterial, m_CoreShader, kHideAndDontSave)) return;
  const int width = descriptor.width, height = descriptor.height, slices = descriptor.slices;
  // A single slice would make GetProjection divide by zero.
  if (slices < 2) return rt::LogError("VoxelGenerator::Generate-> volumeDepth muse be great to 1.");
  const rt::Vector2 size{float(width) / slices, float(height) / slices};
  const rt::Matrix4x4 modelView = GetModelView(mesh->GetBounds(), size);
  command.GetTemporaryRT(
      TempId, {.width = width, .height = height, .color = rt::TextureFormat::R8, .depth = rt::TextureFormat::D16});
  for (int slice = 0; slice < slices; ++slice) {
    CommandBufferExtension::SetColorTarget(command, TempId, false);
    command.SetViewport({0, 0, width, height});
    command.ClearRenderTarget(true, true, {});
    command.SetGlobal(MVPId, GetProjection(size, slice, slices) * modelView);
    command.DrawMesh(mesh, rt::Matrix4x4::Identity(), m_CoreMaterial, 0, 0);

    CommandBufferExtension::SetColorTarget(command, target.At(0, slice), true);
    command.SetViewport({0, 0, width, height});
    command.SetGlobalTexture(CustomRenderTextures::Source, TempId);
    CommandBufferExtension::DrawFullScreen(command, m_CoreMaterial, 1, false);
  }
  command.ReleaseTemporaryRT(TempId);
}

}  // namespace Corvane::Rendering
