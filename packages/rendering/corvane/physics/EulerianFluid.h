#pragma once
#include "engine/graphics/CommandBuffer.h"
#include "rendering/corvane/rendering/RenderTarget.h"

namespace Corvane::Physics {

// A fluid on a grid that lives in textures and is moved by compute kernels. Draw into the velocity texture to push it;
// draw red into the barrier texture and call UpdateBarrier to block it. It only records: the caller executes the
// commands. Kernels that fit lie in this package's resources, as "Corvane/EulerianFluid".
class EulerianFluid {
 public:
  // The value is the number of rounds of each solver.
  enum class QualityLevel { Low = 10, Medium = 20, High = 40 };
  enum class Kernel {
    Advect,
    Curl,
    Vortex,
    Diffusion,
    Divergence,
    Pressure,
    Projection,
    UpdateBarrier,
    ApplyVelocityBarrier,
    ApplyPressureBarrier
  };

  EulerianFluid(int width, int height, rt::Ref<rt::ComputeShader> core);
  // OpenGL ES 3 is not supported: there, nothing is made or recorded.
  static bool IsSupported();

  int GetWidth() const { return m_Width; }
  int GetHeight() const { return m_Height; }
  const rt::Ref<rt::RenderTexture>& GetVelocity() const { return m_Velocity; }
  const rt::Ref<rt::RenderTexture>& GetBarrier() const { return m_Barrier; }
  const rt::Ref<rt::RenderTexture>& GetPressure() const { return m_Pressure; }
  QualityLevel GetQuality() const { return m_Quality; }
  void SetQuality(QualityLevel value) { m_Quality = value; }
  float GetViscosity() const { return m_Viscosity; }
  void SetViscosity(float value) { m_Viscosity = std::clamp(value, 1e-6f, 0.999999f); }
  float GetCurl() const { return m_Curl; }
  void SetCurl(float value) { m_Curl = rt::Clamp01(value); }
  float GetVortex() const { return m_Vortex; }
  void SetVortex(float value) { m_Vortex = rt::Clamp01(value); }
  float GetDamping() const { return m_Damping; }
  void SetDamping(float value) { m_Damping = std::clamp(value, 0.001f, 0.999f); }

  // Makes the textures and clears them, with a solid border of one cell.
  void Initialize(rt::CommandBuffer& command);
  void UpdateBarrier() { m_IsBarrierDirty = true; }
  void Simulate(rt::CommandBuffer& command, float deltaTime);
  void Dispose();

  // These are the parts of a step.
  using Target = const Rendering::RenderTarget&;
  void RefreshBarrier(rt::CommandBuffer& command);
  void VelocityBarrier(rt::CommandBuffer& command, Target source, Target destination);
  void PressureBarrier(rt::CommandBuffer& command, Target source, Target destination);
  void SolveAdvect(rt::CommandBuffer& command, Target source, Target destination);
  void SolveVortex(rt::CommandBuffer& command, Target source, Target destination);
  void SolveDiffusion(rt::CommandBuffer& command, Target source, Target destination, float deltaTime);
  void SolveProjection(rt::CommandBuffer& command, Target source, Target destination);

 private:
  void InitializeLUT();
  rt::RenderTextureDescriptor Describe(rt::TextureFormat format) const;
  void Clear(rt::CommandBuffer& command, Target target, rt::Color color) const;
  void Dispatch(rt::CommandBuffer& command, Kernel kernel, Target input, Target output, Target origin = {}) const;
  float GetCellArea() const { return 1 / std::pow(float(std::min(m_Width, m_Height)), 2.f); }

  int m_Width, m_Height;
  rt::Ref<rt::ComputeShader> m_Core;
  rt::Ref<rt::RenderTexture> m_Velocity, m_Pressure, m_Barrier, m_VelocityBarrier, m_PressureBarrier;
  rt::Ref<rt::GraphicsBuffer> m_VelocityBarrierLUT, m_PressureBarrierLUT;
  QualityLevel m_Quality = QualityLevel::Medium;
  float m_Viscosity = 0.001f, m_Curl = 0.95f, m_Vortex = 0.25f, m_Damping = 0.999f;
  bool m_IsBarrierDirty = false;
};

}  // namespace Corvane::Physics
