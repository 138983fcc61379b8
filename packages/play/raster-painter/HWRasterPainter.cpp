#include "play/raster-painter/HWRasterPainter.h"

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/core/StateReset.h"
#include "engine/graphics/GraphicsDevice.h"
#include "engine/graphics/Immediate.h"
#include "engine/graphics/ShaderSupport.h"
#include "engine/jobs/Jobs.h"
#include "engine/math/Half.h"
#include "engine/render/Renderer.h"
#include "rendering/corvane/core/CollectionExtensions.h"
#include "rendering/corvane/core/GraphicsInfo.h"
#include "rendering/corvane/core/ShapeExtensions.h"

#define SETTING(x) RT_FIELD(x).Hidden().With(rt::Serialized)

namespace Kestrum::RasterPainter {

RT_CLASS(HWRasterPainter, RT_BASES(rt::Behaviour), RT_FIELD(m_Core), RT_FIELD(m_Asset), RT_FIELD(m_LowPrecision),
         SETTING(m_Width), SETTING(m_Height), RT_FIELD(m_Mesh), RT_FIELD(m_Channel), SETTING(m_DepthBias),
         SETTING(m_UseDepth), SETTING(m_BaseColor), SETTING(m_SingleChannel), RT_PROPERTY(Core), RT_PROPERTY(Width),
         RT_PROPERTY(Height), RT_PROPERTY(DepthBias), RT_PROPERTY(UseDepth), RT_PROPERTY(BaseColor),
         RT_PROPERTY(SingleChannel), RT_GETTER(State));

namespace {

// clang-format off
enum class Kernel {
  Load, Save, ClearColor, CopyColor, Precompute, PositionProjection, RasterArea, Rasterize, PixelProgram,
  FastPixelProgram, ComputeBounds, Clip, EnumCount
};
// clang-format on

struct Ids {
  rt::PropertyId positions = "_Positions", rwPositions = "_RWPositions", indices = "_Indices", uvs = "_UVs";
  rt::PropertyId areas = "_Areas", rwAreas = "_RWAreas", map = "_PositionBuffer", rwMap = "_RWPositionBuffer";
  rt::PropertyId colors = "_ColorBuffer", previousColors = "_PreviousColorBuffer", rwColors = "_RWColorBuffer";
  rt::PropertyId depth = "_DepthBuffer", rwDepth = "_RWDepthBuffer";
  rt::PropertyId params = "_Params", params2 = "_Params2", color = "_Color", ground = "_Ground", mvp = "_MVPMatrix";
  rt::PropertyId minimum = "_MinimumPositionBuffer", rwMinimum = "_RWMinimumPositionBuffer";
  rt::PropertyId maximum = "_MaximumPositionBuffer", rwMaximum = "_RWMaximumPositionBuffer";
  rt::PropertyId left = "_ClipedLeft", right = "_ClipedRight", bottom = "_ClipedBottom", top = "_ClipedTop";
  rt::PropertyId near = "_ClipedNear", far = "_ClipedFar", clipped = "_ClipedResult", rwClipped = "_RWClipedResult";
};
const Ids& Id() {
  static const Ids ids;
  return ids;
}

bool isProfiling = false;
const rt::StateReset reset(rt::Until::ProcessEnds, &HWRasterPainter::CloseProfiler);

template <class Record>
void Execute(const char* operation, Record record) {
  auto commands = rt::New<rt::CommandBuffer>();
  if (isProfiling) commands->BeginSample("HWRasterPainter"), commands->BeginSample(operation);
  record(*commands);
  if (isProfiling) commands->EndSample(), commands->EndSample();
  rt::GraphicsDevice::Get().Execute(*commands);
}

// One run of a kernel with all that it reads, since other painters use the same compute shader in between.
class Run {
 public:
  Run(const char* operation, const rt::Ref<rt::ComputeShader>& core, Kernel kernel)
      : _operation(operation), _core(core), _kernel(int(kernel)) {}

  Run& With(rt::PropertyId id, rt::ShaderValue value) {
    _values.Set(id, std::move(value));
    return *this;
  }
  Run& With(rt::PropertyId id, float x, float y, float z = 0, float w = 0) { return With(id, rt::Vector4{x, y, z, w}); }
  Run& With(rt::PropertyId id, rt::Color c) { return With(id, c.r, c.g, c.b, c.a); }
  template <std::derived_from<rt::Texture> T>
  Run& With(rt::PropertyId id, const rt::Ref<T>& texture) {
    return With(id, rt::TextureValue{texture});
  }

  void Over(int count) { Dispatch((count + 63) / 64, 1); }
  void Over(int width, int height) { Dispatch((width + 7) / 8, (height + 7) / 8); }
  void Over(const rt::Texture& texture) { Over(texture.GetWidth(), texture.GetHeight()); }

 private:
  void Dispatch(int x, int y) {
    if (x == 0 || y == 0) return;
    Execute(_operation, [&](rt::CommandBuffer& commands) {
      for (const auto& [id, value] : _values.GetEntries()) commands.SetComputeParam(_core, _kernel, id, value);
      commands.DispatchCompute(_core, _kernel, x, y);
    });
    // The shader is an asset that outlives the painter, and must not keep its textures.
    _core->kernelValues[_kernel].Clear();
  }

  const char* _operation;
  rt::Ref<rt::ComputeShader> _core;
  int _kernel;
  rt::ShaderValues _values;
};

rt::Ref<rt::RenderTexture> TakeFloats(int width, int height, rt::TextureFormat format = rt::TextureFormat::RGBA32F) {
  return rt::RenderTexture::GetTemporary(
      {.width = width, .height = height, .color = format, .randomWrite = true, .filterMode = rt::FilterMode::Point});
}

void Release(rt::Ref<rt::RenderTexture>& texture) { rt::RenderTexture::ReleaseTemporary(std::exchange(texture, {})); }

rt::Ref<rt::GraphicsBuffer> MakeBuffer(int count, int stride) {
  return rt::New<rt::GraphicsBuffer>(rt::GraphicsBuffer::Target::Structured, count, stride);
}

template <class T>
rt::Ref<rt::GraphicsBuffer> Upload(const std::vector<T>& elements) {
  auto buffer = MakeBuffer(int(elements.size()), sizeof(T));
  buffer->SetData(elements);
  return buffer;
}

std::vector<int> TrianglesOf(const rt::Mesh& mesh) {
  std::vector<int> indices;
  for (const rt::SubMesh& part : mesh.GetSubMeshes()) {
    if (part.topology != rt::Topology::Triangles) continue;
    for (int i = 0; i < part.indexCount; ++i)
      indices.push_back(mesh.GetAllIndices()[part.firstIndex + i] + part.baseVertex);
  }
  return indices;
}

// Returns what a wipe brings back where the material shows the target, which was cleared to that colour.
rt::Color FindGround(const rt::Ref<rt::Material>& material, const rt::Ref<rt::RenderTexture>& target,
                     rt::Color cleared) {
  if (!material || material->GetRenderQueue() >= rt::RenderQueue::AlphaTest) return {};
  // Beside the main texture it is a layer. Mud on a car ends as good as without alpha, and paint whose shader reads
  // none in the old colour.
  const rt::ShaderValue shown = rt::TextureValue{target};
  if (material->HasProperty("_MainTex") && material->GetMainTexture() != target &&
      std::ranges::count(material->values.GetEntries(), shown, &rt::ShaderValues::Entry::value))
    cleared.a = std::min(cleared.a, 0.001f);
  return cleared;
}

bool SupportsEveryKernel(rt::ComputeShader& core) {
  for (int kernel = 0; kernel < int(Kernel::EnumCount); ++kernel)
    if (!rt::IsSupported(core, kernel)) return false;
  return true;
}

bool HaveOneSize(const rt::Texture& a, const rt::Texture& b) {
  return a.GetWidth() == b.GetWidth() && a.GetHeight() == b.GetHeight();
}

// A projector in the space of the painted object.
struct Projector {
  Projector(const rt::Matrix4x4& localToWorld, const rt::Matrix4x4& pose, float size, float reach, float aspect,
            bool orthographic) {
    const float half = size * 0.5f, fov = 2 * std::atan(half) * 57.29578f, near = 0.03f, far = reach + near;
    rt::Matrix4x4 view = pose.Inverse();
    view.SetRow(2, view.GetRow(2) * -1.0f);
    mvp = (orthographic ? rt::Matrix4x4::Ortho(-aspect * half, aspect * half, -half, half, near, far)
                        : rt::Matrix4x4::Perspective(fov, aspect, near, far)) *
          view * localToWorld;
    volume = Corvane::Matrix4x4Extension::Multiply(
        localToWorld.Inverse() * pose, Corvane::Math::Frustum(near, far, half, fov, aspect, orthographic).GetVolume());
  }
  rt::Matrix4x4 mvp;
  Corvane::Math::Volume volume;
};

}  // namespace

void HWRasterPainter::OpenProfiler() { isProfiling = true; }
void HWRasterPainter::CloseProfiler() { isProfiling = false; }

void HWRasterPainter::SetWidth(int width) {
  if (m_State != States::NONE) throw rt::InvalidOperationException("不允许在初始化后修改 Width");
  m_Width = width;
}

void HWRasterPainter::SetHeight(int height) {
  if (m_State != States::NONE) throw rt::InvalidOperationException("不允许在初始化后修改 Height");
  m_Height = height;
}

bool HWRasterPainter::IsSupported() const {
  const Corvane::GraphicsInfo& info = Corvane::GraphicsInfo::Get();
  return info.SupportsComputeShaders && info.SupportedCopyTexture &&
         rt::Immediate::IsFormatSupported(rt::TextureFormat::RGBA32F) &&
         rt::Immediate::IsFormatSupported(rt::TextureFormat::R32F) && m_Core && SupportsEveryKernel(*m_Core);
}

bool HWRasterPainter::IsBaked() const {
  return m_Asset && std::ssize(m_Asset->GetBytes()) == int64_t(m_Width) * m_Height * (m_LowPrecision ? 6 : 12);
}

void HWRasterPainter::Initialize() {
  for (rt::Routine steps = InitializeAsync(1, nullptr); steps.MoveNext();) {
  }
}

void HWRasterPainter::Initialize(int level, rt::Action<> callback) {
  // The first step may refuse; an initialisation that is under way then goes on.
  rt::Routine steps = InitializeAsync(level, std::move(callback));
  if (steps.MoveNext()) m_Initializer = steps;
}

void HWRasterPainter::OnFrame() {
  // It is put back only if it goes on: its last step calls the callback, which may begin another one.
  rt::Routine steps = std::exchange(m_Initializer, nullptr);
  if (steps && steps.MoveNext()) m_Initializer = steps;
}

// One that was never shown may have begun as well.
void HWRasterPainter::Rest(bool forGood) {
  Behaviour::Rest(forGood);
  if (forGood) Dispose();
}

rt::Routine HWRasterPainter::InitializeAsync(int level, rt::Action<> callback) {
  UploadMesh();
  const int generation = _generation;
  const bool isBaked = IsBaked();
  level = isBaked ? 1 : std::clamp(level, 1, 8);
  for (int slice = 0; slice < level * level; ++slice) {
    isBaked ? LoadBaked() : PrecomputeSlice(slice % level, slice / level, level);
    co_yield nullptr;
    if (generation != _generation) co_return;
  }
  m_RawUVs = nullptr;
  ComputeBounds();
  m_State = States::COMMON;
  if (callback) callback();
}

void HWRasterPainter::UploadMesh() {
  auto require = [](bool holds, const char* what) {
    if (!holds) throw rt::InvalidOperationException(std::string("HWRasterPainter needs ") + what);
  };
  require(bool(m_Core), "a compute shader");
  require(m_Width > 0 && m_Height > 0, "a size above zero");
  const std::vector<int> indices = m_Mesh ? TrianglesOf(*m_Mesh) : std::vector<int>();
  require(!indices.empty(), "a mesh with triangles");
  const std::vector<rt::Vector3> vertices = m_Mesh->GetVertices();
  const std::vector<rt::Vector2> uvs = IsBaked() ? std::vector<rt::Vector2>() : m_Mesh->GetUVs(m_Channel);
  require(IsBaked() || !uvs.empty(), "a mesh with texture coordinates in its channel");

  ReleaseGeometry();
  m_State = States::INITIALIZING;
  m_RawPositions = Upload(vertices);
  m_RawIndices = Upload(indices);
  if (!uvs.empty()) m_RawUVs = Upload(uvs);
  m_Positions = TakeFloats(m_Width, m_Height);
}

void HWRasterPainter::LoadBaked() {
  const int count = m_Width * m_Height;
  const uint8_t* bytes = m_Asset->GetBytes().data();
  std::vector<rt::Vector3> positions(count);
  auto widen = [&](int i) {
    uint16_t halves[3];
    std::memcpy(halves, bytes + i * sizeof halves, sizeof halves);
    positions[i] = {rt::HalfToFloat(halves[0]), rt::HalfToFloat(halves[1]), rt::HalfToFloat(halves[2])};
  };
  if (m_LowPrecision)
    rt::ScheduleParallel(widen, count, 4096).Complete();
  else
    Corvane::ByteArrayExtension::CopyTo(m_Asset->GetBytes(), positions);
  Run("Initialize", m_Core, Kernel::Load)
      .With(Id().params, m_Width, m_Height)
      .With(Id().positions, Upload(positions))
      .With(Id().rwMap, m_Positions)
      .Over(count);
}

void HWRasterPainter::PrecomputeSlice(int column, int row, int level) {
  auto edge = [&](int index, int size) { return index == level ? size : index * (size / level); };
  const int left = edge(column, m_Width), right = edge(column + 1, m_Width);
  const int bottom = edge(row, m_Height), top = edge(row + 1, m_Height);
  Run("Initialize", m_Core, Kernel::Precompute)
      .With(Id().params, m_Width, m_Height, m_RawIndices->GetCount() / 3)
      .With(Id().params2, left, bottom, right, top)
      .With(Id().indices, m_RawIndices)
      .With(Id().uvs, m_RawUVs)
      .With(Id().positions, m_RawPositions)
      .With(Id().rwMap, m_Positions)
      .Over(right - left, top - bottom);
}

void HWRasterPainter::ComputeBounds() {
  const int across = (m_Width + 7) / 8, up = (m_Height + 7) / 8;
  m_MinimumPositions = TakeFloats(across, up);
  m_MaximumPositions = TakeFloats(across, up);
  Run("Initialize", m_Core, Kernel::ComputeBounds)
      .With(Id().params, across, up, m_Width, m_Height)
      .With(Id().map, m_Positions)
      .With(Id().rwMinimum, m_MinimumPositions)
      .With(Id().rwMaximum, m_MaximumPositions)
      .Over(across, up);
}

void HWRasterPainter::ReleaseGeometry() {
  ++_generation;
  for (Texture* texture : {&m_Positions, &m_MinimumPositions, &m_MaximumPositions}) Release(*texture);
  m_RawPositions = m_RawIndices = m_RawUVs = nullptr;
}

void HWRasterPainter::Dispose() {
  m_Initializer = nullptr;
  m_State = States::NONE;
  while (!m_Targets.empty()) Free(std::string(m_Targets.begin()->first));
  ReleaseGeometry();
}

void HWRasterPainter::Alloc(const std::string& name, int width, int height, bool unorderAccess) {
  if (m_Targets.contains(name)) return;
  m_Targets[name].texture =
      rt::RenderTexture::GetTemporary({.width = width, .height = height, .randomWrite = unorderAccess});
}

void HWRasterPainter::Free(const std::string& name) {
  const auto entry = m_Targets.extract(name);
  if (!entry) return;
  for (Texture* texture : {&entry.mapped().texture, &entry.mapped().depth})
    rt::RenderTexture::ReleaseUnlessHeld(std::move(*texture));
}

rt::Ref<rt::RenderTexture> HWRasterPainter::Peek(const std::string& name) const {
  auto found = m_Targets.find(name);
  return found == m_Targets.end() ? nullptr : found->second.texture;
}

void HWRasterPainter::ClearRenderTarget(const std::string& name, rt::Color color) {
  const Texture target = Peek(name);
  if (!target) return;
  m_Targets[name].ground = color;
  if (target->GetDescriptor().randomWrite) {
    return Run("ClearRenderTarget", m_Core, Kernel::ClearColor)
        .With(Id().params, target->GetWidth(), target->GetHeight())
        .With(Id().color, color)
        .With(Id().rwColors, target)
        .Over(*target);
  }
  Execute("ClearRenderTarget", [&](rt::CommandBuffer& commands) {
    commands.SetRenderTarget({{target, rt::LoadAction::DontCare}}, {target});
    commands.ClearRenderTarget(false, true, color);
  });
}

void HWRasterPainter::Write(const rt::Ref<rt::Texture2D>& source, const std::string& name) {
  const Texture target = Peek(name);
  if (!target) return;
  if (!target->GetDescriptor().randomWrite)
    return Execute("Write", [&](rt::CommandBuffer& commands) { commands.Blit(source, target); });
  if (!HaveOneSize(*source, *target))
    return rt::LogWarning("HWRasterPainter::Write(Texture2D, string) : 写入失败，读取失败，因为尺寸不一致。");
  Run("Write", m_Core, Kernel::CopyColor)
      .With(Id().params, target->GetWidth(), target->GetHeight())
      .With(Id().colors, source)
      .With(Id().rwColors, target)
      .Over(*target);
}

void HWRasterPainter::Write(const rt::Ref<rt::RenderTexture>& source, const std::string& name) {
  const Texture target = Peek(name);
  if (!target) return;
  const bool fits = target->GetDescriptor().randomWrite && HaveOneSize(*source, *target) &&
                    source->GetFormat() == target->GetFormat();
  Execute("Write", [&](rt::CommandBuffer& commands) {
    fits ? commands.CopyTexture(source, target) : commands.Blit(source, target);
  });
}

void HWRasterPainter::Read(const std::string& name, const rt::Ref<rt::Texture2D>& buffer) {
  const Texture source = Peek(name);
  if (!source) return;
  if (!HaveOneSize(*source, *buffer))
    return rt::LogWarning("HWRasterPainter::Read(string,Texture2D) : 读取失败，因为尺寸不一致。");
  rt::Immediate::SetActiveTarget(source);
  buffer->SetPixels(rt::GraphicsDevice::Get().ReadPixels(source).pixels);
}

void HWRasterPainter::Read(const std::string& name, const rt::Ref<rt::RenderTexture>& buffer) {
  if (const Texture source = Peek(name))
    Execute("Read", [&](rt::CommandBuffer& commands) { commands.Blit(source, buffer); });
}

void HWRasterPainter::DrawDepth(Named& brush, const rt::Matrix4x4& mvp) {
  const int width = brush.texture->GetWidth(), height = brush.texture->GetHeight();
  const int vertices = m_RawPositions->GetCount(), triangles = m_RawIndices->GetCount() / 3;
  if (!brush.depth) brush.depth = TakeFloats(width, height, rt::TextureFormat::R32F);
  const Buffer projected = MakeBuffer(vertices, m_RawPositions->GetStride()), areas = MakeBuffer(triangles, 16);
  Run("Draw", m_Core, Kernel::PositionProjection)
      .With(Id().params, vertices, width, height)
      .With(Id().mvp, mvp)
      .With(Id().positions, m_RawPositions)
      .With(Id().rwPositions, projected)
      .Over(vertices);
  Run("Draw", m_Core, Kernel::RasterArea)
      .With(Id().params, triangles, 0)
      .With(Id().mvp, mvp)
      .With(Id().positions, projected)
      .With(Id().indices, m_RawIndices)
      .With(Id().rwAreas, areas)
      .Over(triangles);
  Run("Draw", m_Core, Kernel::Rasterize)
      .With(Id().params, width, height, triangles)
      .With(Id().mvp, mvp)
      .With(Id().areas, areas)
      .With(Id().positions, projected)
      .With(Id().indices, m_RawIndices)
      .With(Id().rwDepth, brush.depth)
      .Over(width, height);
}

void HWRasterPainter::Draw(const std::string& brushName, const std::string& targetName, bool isWipe, rt::Vector3 origin,
                           rt::Vector3 direction, float projectionSize, float clipDistance, rt::Vector3 upwards,
                           bool orthographic) {
  const Texture brush = Peek(brushName), target = Peek(targetName);
  if (!brush) return rt::LogError("HWRasterPainter : 无效的笔刷。");
  if (!target || target->GetWidth() != m_Width || target->GetHeight() != m_Height ||
      !target->GetDescriptor().randomWrite)
    return rt::LogError("HWRasterPainter : 无效的渲染目标。");
  if (m_State != States::COMMON) return;

  const auto [mvp, volume] =
      Projector(GetTransform()->GetLocalToWorldMatrix(),
                rt::Matrix4x4::TRS(origin, rt::Quaternion::LookRotation(direction, upwards), rt::Vector3::One()),
                projectionSize, clipDistance, float(m_Width) / m_Height, orthographic);
  if (m_UseDepth) DrawDepth(m_Targets[brushName], mvp);

  const int across = m_MinimumPositions->GetWidth(), up = m_MinimumPositions->GetHeight();
  Texture clipped = TakeFloats(across, up, rt::TextureFormat::R32F);
  Run("Draw", m_Core, Kernel::Clip)
      .With(Id().params, across, up)
      .With(Id().minimum, m_MinimumPositions)
      .With(Id().maximum, m_MaximumPositions)
      .With(Id().left, volume.left)
      .With(Id().right, volume.right)
      .With(Id().bottom, volume.bottom)
      .With(Id().top, volume.top)
      .With(Id().near, volume.near)
      .With(Id().far, volume.far)
      .With(Id().rwClipped, clipped)
      .Over(across, up);

  const auto renderer = GetComponent<rt::Renderer>();
  const auto material = renderer ? renderer->GetSharedMaterial() : nullptr;
  Texture previous = rt::RenderTexture::GetTemporary(target->GetDescriptor());
  Execute("Draw", [&](rt::CommandBuffer& commands) { commands.CopyTexture(target, previous); });
  Run("Draw", m_Core, m_UseDepth ? Kernel::PixelProgram : Kernel::FastPixelProgram)
      .With(Id().params, m_Width, m_Height, !m_SingleChannel, isWipe)
      .With(Id().params2, brush->GetWidth(), brush->GetHeight(), m_DepthBias)
      .With(Id().map, m_Positions)
      .With(Id().mvp, mvp)
      .With(Id().color, m_BaseColor)
      .With(Id().colors, brush)
      .With(Id().depth, m_Targets[brushName].depth)
      .With(Id().ground, FindGround(material, target, m_Targets[targetName].ground))
      .With(Id().previousColors, previous)
      .With(Id().rwColors, target)
      .With(Id().clipped, clipped)
      .Over(m_Width, m_Height);
  Release(previous);
  Release(clipped);
}

}  // namespace Kestrum::RasterPainter
