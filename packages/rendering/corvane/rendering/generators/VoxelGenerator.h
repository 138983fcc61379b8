#pragma once
#include "engine/graphics/CommandBuffer.h"

namespace Corvane::Rendering {

// Turns a mesh into a volume texture. The mesh is scaled evenly to fit, with a margin, and cut open at each slice.
// With the shader "Hidden/Corvane/Voxel", red becomes 1 inside a closed mesh and 0 outside.
class VoxelGenerator {
 public:
  explicit VoxelGenerator(const rt::Ref<rt::Shader>& coreShader) : m_CoreShader(coreShader) {}

  // The first draws at once, the second only records. A volume of one slice is refused with an error in the log.
  void Generate(const rt::Ref<rt::Mesh>& mesh, const rt::TargetId& target,
                const rt::RenderTextureDescriptor& descriptor);
  void Generate(rt::CommandBuffer& command, const rt::Ref<rt::Mesh>& mesh, const rt::TargetId& target,
                const rt::RenderTextureDescriptor& descriptor);

 private:
  const rt::Ref<rt::Shader> m_CoreShader;
  rt::Ref<rt::Material> m_CoreMaterial;
};

}  // namespace Corvane::Rendering
