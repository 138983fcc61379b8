#pragma once
#include "engine/graphics/CommandBuffer.h"

namespace Corvane::Rendering {

// Fills a texture that allows random writes with noise from 0 to 1. The app's kernels are the resource
// "Corvane/Noise"; all their kinds but Simplex repeat without a seam.
class NoiseGenerator {
 public:
  enum class NoiseType { Value, Gradient, Voronoi, Simplex };

  explicit NoiseGenerator(const rt::Ref<rt::ComputeShader>& core) : m_Core(core) {}

  // These count the cells of the noise across the texture. A depth of 1 takes a flat texture, any other a volume.
  int GetWidth() const { return m_Width; }
  void SetWidth(int cells) { m_Width = std::max(cells, 1); }
  int GetHeigth() const { return m_Height; }
  void SetHeigth(int cells) { m_Height = std::max(cells, 1); }
  int GetDepth() const { return m_Depth; }
  void SetDepth(int cells) { m_Depth = std::max(cells, 1); }
  // So many layers are summed, each twice as fine as the one before and weaker by 2 to the power of Hurst.
  int GetFractionals() const { return m_Fractionals; }
  void SetFractionals(int count) { m_Fractionals = std::clamp(count, 1, 8); }
  float GetHurst() const { return m_Hurst; }
  void SetHurst(float value) { m_Hurst = rt::Clamp01(value); }
  // This share of each texel is grain of its own.
  float GetDither() const { return m_Dither; }
  void SetDither(float value) { m_Dither = rt::Clamp01(value); }
  // It rounds the ridges between Voronoi cells.
  float GetSmoothness() const { return m_Smoothness; }
  void SetSmoothness(float value) { m_Smoothness = rt::Clamp01(value); }

  // The first computes at once, the second only records. An unknown type counts as Value.
  void Generate(const rt::TargetId& target, const rt::RenderTextureDescriptor& descriptor, NoiseType type) const;
  void Generate(rt::CommandBuffer& command, const rt::TargetId& target, const rt::RenderTextureDescriptor& descriptor,
                NoiseType type) const;

 private:
  const rt::Ref<rt::ComputeShader> m_Core;
  int m_Width = 8, m_Height = 8, m_Depth = 1, m_Fractionals = 1;
  float m_Hurst = 0.5f, m_Dither = 0, m_Smoothness = 0.01f;
};

}  // namespace Corvane::Rendering
