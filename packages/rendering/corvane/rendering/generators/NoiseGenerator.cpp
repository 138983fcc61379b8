/*
 * Hands the noise settings to a compute shader and dispatches the kernel that fits the type and
 * the depth. The overload without a command buffer runs the recording one through ExecuteAtOnce,
 * so both set the same parameters.
 */
#include "rendering/corvane/rendering/generators/NoiseGenerator.h"

#include "rendering/corvane/rendering/generators/ExecuteAtOnce.h"

namespace Corvane::Rendering {
namespace {

const rt::PropertyId OutputId("_Output"), Output3DId("_Output3D"), TexelSizeId("_Output_TexelSize"),
    ParamsId("_NoiseGenParams"), Params1Id("_NoiseGenParams1");

// Rounds up so that a partly filled group still runs: 65 threads in groups of 8 give 64 / 8 + 1 =
// 9.
int CountGroups(int64_t threads, int groupSize) { return int((threads - 1) / groupSize + 1); }

}  // namespace

void NoiseGenerator::Generate(const rt::TargetId& target, const rt::RenderTextureDescriptor& descriptor,
                              NoiseType type) const {
  ExecuteAtOnce([&](rt::CommandBuffer& command) { Generate(command, target, descriptor, type); });
}

void NoiseGenerator::Generate(rt::CommandBuffer& command, const rt::TargetId& target,
                              const rt::RenderTextureDescriptor& d, NoiseType type) const {
  command.SetComputeParam(m_Core, TexelSizeId, rt::Vector4{1.0f / d.width, 1.0f / d.height, 1.0f / d.slices, 0});
  command.SetComputeParam(m_Core, ParamsId, rt::Vector4{float(m_Width), float(m_Height), float(m_Depth), 0});
  command.SetComputeParam(m_Core, Params1Id,
                          rt::Vector4{m_Dither, std::max(m_Smoothness, 1e-6f), m_Hurst, float(m_Fractionals)});
  // Each type has a flat kernel, and after it one for volumes.
  const int flat = type >= NoiseType::Value && type <= NoiseType::Simplex ? 2 * int(type) : 0;
  // The generator's own depth picks the kernel, not the descriptor's slices, so the caller has to
  // keep the two in step. Voronoi uses kernel 4 when flat and 5 for a volume.
  if (m_Depth == 1) {
    command.SetComputeParam(m_Core, flat, OutputId, rt::TextureValue{target});
    command.DispatchCompute(m_Core, flat, CountGroups(d.width, 8), CountGroups(d.height, 8));
  } else {
    command.SetComputeParam(m_Core, flat + 1, Output3DId, rt::TextureValue{target});
    // The texels count as one long run in groups of 64, so 32 x 32 x 32 gives 512 groups. The
    // product is taken in 64 bits because it can exceed an int.
    command.DispatchCompute(m_Core, flat + 1, CountGroups(int64_t{d.width} * d.height * d.slices, 64));
  }
}

}  // namespace Corvane::Rendering
