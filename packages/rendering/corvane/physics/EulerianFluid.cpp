#include "rendering/corvane/physics/EulerianFluid.h"

#include "rendering/corvane/core/GraphicsInfo.h"

namespace Corvane::Physics {
namespace {

constexpr auto m_VectorFormat = rt::TextureFormat::RG16F, m_ValueFormat = rt::TextureFormat::R16F,
               m_BarrierLUTFormat = rt::TextureFormat::RGBA8Snorm, m_BarrierFormat = rt::TextureFormat::R8;

struct Constants {
  rt::PropertyId Temp0 = "_FluidTemp0", LocalTemp0 = "_FluidLocalTemp0", LocalTemp1 = "_FluidLocalTemp1";
  rt::PropertyId InputId = "_Input", OutputId = "_Output", OriginId = "_Origin", LUTId = "_LUT";
  rt::PropertyId DeltaTimeId = "_FluidDeltaTime", ResolutionId = "_FluidResolution", AdvectParamsId = "_AdvectParams";
  rt::PropertyId DiffuseParamsId = "_DiffuseParams", PressureParamsId = "_PressureParams";
  rt::PropertyId CurlParamsId = "_CurlParams", VortexParamsId = "_VortexParams";
};
const Constants& Ids() {
  static const Constants constants;
  return constants;
}

// The entries of solid cells, by which of their neighbours are free; the kernels say what they mean.
using SolidEntries = rt::Vector4[16];
constexpr SolidEntries kVelocityEntries = {{0, 0, -1, -1}, {-1, 0, -1, -1}, {0, -1, -1, -1}, {-1, -1, -1, -1},
                                           {1, 0, -1, -1}, {0, -1, -1, -1}, {1, -1, -1, -1}, {0, -1, -1, -1},
                                           {0, 1, -1, -1}, {-1, 1, -1, -1}, {-1, 0, -1, -1}, {-1, 0, -1, -1},
                                           {1, 1, -1, -1}, {0, 1, -1, -1},  {1, 0, -1, -1},  {0, 0, 0, 0}};
constexpr SolidEntries kPressureEntries = {{0, 0, 1, 1},  {-1, 0, -1, 0}, {0, -1, 0, -1}, {-1, 0, 0, -1},
                                           {1, 0, 1, 0},  {0, 0, 0, 0},   {1, 0, 0, -1},  {0, -1, 0, -1},
                                           {0, 1, 0, -1}, {-1, 0, 0, 1},  {0, 0, 0, 0},   {-1, 0, -1, 0},
                                           {1, 0, 0, 1},  {0, 1, 0, 1},   {1, 0, 1, 0},   {0, 0, 0, 0}};

rt::Ref<rt::GraphicsBuffer> MakeTable(const SolidEntries& solid) {
  std::vector<rt::Vector4> entries(15, {0, 0, 1, 1});
  entries.emplace_back();
  entries.insert(entries.end(), std::begin(solid), std::end(solid));
  auto table = rt::New<rt::GraphicsBuffer>(rt::GraphicsBuffer::Target::Structured, 32, 16);
  table->SetData(entries);
  return table;
}

// Names the commands that are recorded while it lives.
struct Sample {
  Sample(rt::CommandBuffer& command, const char* name) : command(command) { command.BeginSample(name); }
  ~Sample() { command.EndSample(); }
  rt::CommandBuffer& command;
};

// A temporary target for the commands that are recorded while it lives.
struct Temporary : Rendering::RenderTarget {
  Temporary(rt::CommandBuffer& command, rt::PropertyId id, const rt::RenderTextureDescriptor& descriptor)
      : RenderTarget(id.value), command(command) {
    command.GetTemporaryRT(id, descriptor);
  }
  ~Temporary() { command.ReleaseTemporaryRT(static_cast<int>(*this)); }
  rt::CommandBuffer& command;
};

}  // namespace

EulerianFluid::EulerianFluid(int width, int height, rt::Ref<rt::ComputeShader> core)
    : m_Width(width), m_Height(height), m_Core(std::move(core)) {
  InitializeLUT();
}

bool EulerianFluid::IsSupported() { return GraphicsInfo::Get().GraphicsType != rt::GraphicsDeviceType::OpenGLES3; }

void EulerianFluid::InitializeLUT() {
  m_VelocityBarrierLUT = MakeTable(kVelocityEntries);
  m_PressureBarrierLUT = MakeTable(kPressureEntries);
}

rt::RenderTextureDescriptor EulerianFluid::Describe(rt::TextureFormat format) const {
  return {.width = m_Width, .height = m_Height, .color = format, .randomWrite = format != m_BarrierFormat};
}

void EulerianFluid::Clear(rt::CommandBuffer& command, Target target, rt::Color color) const {
  command.SetRenderTarget(std::vector{rt::command::TargetBinding{target, rt::LoadAction::DontCare}},
                          rt::command::TargetBinding{target});
  command.SetViewport({0, 0, m_Width, m_Height});
  command.ClearRenderTarget(false, true, color);
}

void EulerianFluid::Initialize(rt::CommandBuffer& command) {
  if (!IsSupported()) return;
  auto ensure = [&](rt::Ref<rt::RenderTexture>& texture, rt::TextureFormat format, const char* name) {
    if (texture) return;
    texture = rt::New<rt::RenderTexture>(Describe(format));
    texture->SetName(name);
  };
  ensure(m_Velocity, m_VectorFormat, "velocity");
  ensure(m_Pressure, m_ValueFormat, "pressure");
  ensure(m_Barrier, m_BarrierFormat, "barrier");
  ensure(m_VelocityBarrier, m_BarrierLUTFormat, "velocity barrier");
  ensure(m_PressureBarrier, m_BarrierLUTFormat, "pressure barrier");
  if (!m_VelocityBarrierLUT) InitializeLUT();
  Clear(command, m_Velocity, {});
  Clear(command, m_Pressure, {});
  Clear(command, m_Barrier, {1, 0, 0, 1});
  if (m_Width > 2 && m_Height > 2) {
    // A clear keeps to the scissor rectangle, not to the viewport.
    command.EnableScissorRect({1, 1, m_Width - 2, m_Height - 2});
    command.ClearRenderTarget(false, true, {});
    command.DisableScissorRect();
  }
  m_IsBarrierDirty = true;
}

void EulerianFluid::Simulate(rt::CommandBuffer& command, float deltaTime) {
  if (!(deltaTime >= 1e-6f) || !m_Velocity) return;
  Sample sample(command, "EulerianFluid2D");
  Temporary scratch(command, Ids().Temp0, Describe(m_VectorFormat));
  command.SetComputeParam(m_Core, Ids().DeltaTimeId, deltaTime);
  command.SetComputeParam(m_Core, Ids().ResolutionId,
                          rt::Vector4{1.f / m_Width, 1.f / m_Height, float(m_Width), float(m_Height)});
  if (std::exchange(m_IsBarrierDirty, false)) RefreshBarrier(command);

  Rendering::SwappableRenderTarget field(m_Velocity, scratch);
  auto run = [&](auto step, auto... more) {
    (this->*step)(command, field.GetReadBuffer(), field.GetWriteBuffer(), more...);
    field.Swap();
  };
  run(&EulerianFluid::VelocityBarrier);
  run(&EulerianFluid::SolveAdvect);
  if (m_Curl > 0 && m_Vortex > 0) run(&EulerianFluid::SolveVortex);
  run(&EulerianFluid::VelocityBarrier);
  run(&EulerianFluid::SolveDiffusion, deltaTime);
  run(&EulerianFluid::VelocityBarrier);
  run(&EulerianFluid::SolveProjection);
  if (field.GetReadBuffer() == scratch) command.CopyTexture(scratch, m_Velocity);
}

void EulerianFluid::Dispatch(rt::CommandBuffer& command, Kernel kernel, Target input, Target output,
                             Target origin) const {
  auto bind = [&](rt::PropertyId id, const rt::TargetId& target) {
    command.SetComputeParam(m_Core, static_cast<int>(kernel), id, rt::TextureValue{target});
  };
  if (origin != Rendering::RenderTarget::None()) bind(Ids().OriginId, origin);
  bind(Ids().InputId, input);
  bind(Ids().OutputId, output);
  command.DispatchCompute(m_Core, static_cast<int>(kernel), (m_Width - 1) / 8 + 1, (m_Height - 1) / 8 + 1);
}

void EulerianFluid::RefreshBarrier(rt::CommandBuffer& command) {
  Sample sample(command, "refresh barrier");
  for (auto& [table, entries] :
       {std::pair(m_VelocityBarrierLUT, m_VelocityBarrier), {m_PressureBarrierLUT, m_PressureBarrier}}) {
    command.SetComputeParam(m_Core, static_cast<int>(Kernel::UpdateBarrier), Ids().LUTId, table);
    Dispatch(command, Kernel::UpdateBarrier, m_Barrier, entries);
  }
}

void EulerianFluid::VelocityBarrier(rt::CommandBuffer& command, Target source, Target destination) {
  Sample sample(command, "Velocity barrier");
  Dispatch(command, Kernel::ApplyVelocityBarrier, source, destination, m_VelocityBarrier);
}

void EulerianFluid::PressureBarrier(rt::CommandBuffer& command, Target source, Target destination) {
  Sample sample(command, "Pressure barrier");
  Dispatch(command, Kernel::ApplyPressureBarrier, source, destination, m_PressureBarrier);
}

void EulerianFluid::SolveAdvect(rt::CommandBuffer& command, Target source, Target destination) {
  Sample sample(command, "Advect");
  float side = std::min(m_Width, m_Height);
  command.SetComputeParam(m_Core, Ids().AdvectParamsId, rt::Vector4{side / m_Width, side / m_Height, m_Damping, 0});
  Dispatch(command, Kernel::Advect, source, destination);
}

void EulerianFluid::SolveVortex(rt::CommandBuffer& command, Target source, Target destination) {
  Sample sample(command, "Vortex");
  Temporary curl(command, Ids().LocalTemp0, Describe(m_ValueFormat));
  command.SetComputeParam(m_Core, Ids().CurlParamsId, rt::Vector4{m_Curl});
  Dispatch(command, Kernel::Curl, source, curl);
  command.SetComputeParam(m_Core, Ids().VortexParamsId, rt::Vector4{m_Vortex});
  Dispatch(command, Kernel::Vortex, source, destination, curl);
}

void EulerianFluid::SolveDiffusion(rt::CommandBuffer& command, Target source, Target destination, float deltaTime) {
  Sample sample(command, "Diffusion");
  Temporary scratch(command, Ids().LocalTemp0, Describe(m_VectorFormat));
  command.CopyTexture(source, destination);
  float stiffness = GetCellArea() / (m_Viscosity * deltaTime);
  command.SetComputeParam(m_Core, Ids().DiffuseParamsId, rt::Vector4{stiffness, 1 / (stiffness + 4)});
  for (int round = 0; round < static_cast<int>(m_Quality); ++round) {
    Dispatch(command, Kernel::Diffusion, destination, scratch, source);
    Dispatch(command, Kernel::Diffusion, scratch, destination, source);
  }
}

void EulerianFluid::SolveProjection(rt::CommandBuffer& command, Target source, Target destination) {
  Sample sample(command, "Projection");
  Temporary divergence(command, Ids().LocalTemp0, Describe(m_ValueFormat));
  Temporary scratch(command, Ids().LocalTemp1, Describe(m_ValueFormat));
  Dispatch(command, Kernel::Divergence, source, divergence);
  command.SetComputeParam(m_Core, Ids().PressureParamsId, rt::Vector4{-GetCellArea(), 0.25f});
  Clear(command, scratch, {});
  for (int round = 0; round < static_cast<int>(m_Quality); ++round) {
    Dispatch(command, Kernel::Pressure, scratch, m_Pressure, divergence);
    Dispatch(command, Kernel::Pressure, m_Pressure, scratch, divergence);
  }
  PressureBarrier(command, scratch, m_Pressure);
  Dispatch(command, Kernel::Projection, source, destination, m_Pressure);
}

void EulerianFluid::Dispose() {
  for (auto* texture : {&m_Velocity, &m_Pressure, &m_Barrier, &m_VelocityBarrier, &m_PressureBarrier}) {
    if (*texture) (*texture)->Release();
    *texture = nullptr;
  }
  m_VelocityBarrierLUT = m_PressureBarrierLUT = nullptr;
}

}  // namespace Corvane::Physics
