#include "engine/graphics/CommandBuffer.h"

#include "engine/core/Describe.h"
#include "engine/core/Exception.h"
#include "engine/graphics/MeshShapes.h"

namespace rt {

template <class T>
static void Need(const Ref<T>& object, const char* parameter) {
  if (!object) throw ArgumentNullException(parameter);
}

// The arrays of commands that were cleared, by falling capacity.
template <class Array>
class Spares {
 public:
  template <class Range>
  static Array CopyOf(const Range& values) {
    auto fitting = std::ranges::find_if(_idle.rbegin(), _idle.rend(),
                                        [&](const Array& each) { return each.capacity() >= values.size(); });
    if (fitting == _idle.rend() || values.size() <= Array().capacity()) return Array(values.begin(), values.end());
    Array array = std::move(*fitting);
    _idle.erase(std::next(fitting).base());
    array.assign(values.data(), values.data() + values.size());
    return array;
  }
  static void Keep(Array* array) {
    constexpr size_t kMostArrays = 256, kMostBytes = 64 << 10;
    if (!array || array->capacity() <= Array().capacity()) return;
    if (_idle.size() == kMostArrays || array->capacity() * sizeof(array->front()) > kMostBytes) return;
    array->clear();
    _idle.insert(std::ranges::upper_bound(_idle, array->capacity(), std::greater(),
                                          [](const Array& each) { return each.capacity(); }),
                 std::move(*array));
  }

 private:
  static inline thread_local std::vector<Array> _idle;
};

template <class Array>
static void Keep(Array* array) {
  Spares<Array>::Keep(array);
}
template <class T>
static std::vector<T> CopyOf(std::span<const T> values) {
  return Spares<std::vector<T>>::CopyOf(values);
}

void CommandBuffer::Clear() {
  // What ends with a command finds the list whole.
  std::vector<command::Any> old = std::exchange(_commands, {});
  for (command::Any& any : old) {
    if (auto c = std::get_if<command::SetTargets>(&any)) Keep(&c->colors);
    if (auto c = std::get_if<command::BeginSample>(&any)) Keep(&c->name);
    if (auto c = std::get_if<command::WriteBuffer>(&any)) Keep(&c->bytes);
    if (auto c = std::get_if<command::DrawInstanced>(&any)) Keep(&c->matrices);
    if (auto c = std::get_if<command::SetGlobal>(&any)) {
      Keep(std::get_if<std::vector<Vector4>>(&c->value));
      Keep(std::get_if<std::vector<Matrix4x4>>(&c->value));
    }
  }
  old.clear();
  if (_commands.empty()) _commands.swap(old);
}

void CommandBuffer::SetGlobalArray(PropertyId id, std::span<const Vector4> values) { SetGlobal(id, CopyOf(values)); }
void CommandBuffer::SetGlobalArray(PropertyId id, std::span<const Matrix4x4> values) { SetGlobal(id, CopyOf(values)); }
void CommandBuffer::BeginSample(std::string_view name) { Add(command::BeginSample{Spares<std::string>::CopyOf(name)}); }

void CommandBuffer::TakeFrom(CommandBuffer& other) {
  _commands.insert(_commands.end(), std::move_iterator(other._commands.begin()),
                   std::move_iterator(other._commands.end()));
  other._commands.clear();
}

void CommandBuffer::SetRenderTarget(std::span<const command::TargetBinding> colors, command::TargetBinding depth) {
  if (colors.empty() || colors.size() > 4)
    throw ArgumentOutOfRangeException("colors", "One to four colour targets can be bound");
  Add(command::SetTargets{CopyOf(colors), std::move(depth)});
}

void CommandBuffer::SetViewProjection(const Matrix4x4& view, const Matrix4x4& projection) {
  static const PropertyId viewId("engine_MatrixV"), inverseId("engine_MatrixInvV"),
      projectionId("glstate_matrix_projection"), bothId("engine_MatrixVP");
  SetGlobal(viewId, view);
  SetGlobal(inverseId, view.Inverse());
  SetGlobal(projectionId, projection);
  SetGlobal(bothId, projection * view);
}

void CommandBuffer::DrawMesh(const Ref<Mesh>& mesh, const Matrix4x4& matrix, const Ref<Material>& material, int subMesh,
                             int pass, Values values, const Ref<Shader>& overrideShader) {
  Need(mesh, "mesh");
  Need(material, "material");
  if (subMesh < 0 || subMesh >= mesh->GetSubMeshCount()) throw ArgumentOutOfRangeException("subMesh");
  Add(command::DrawMesh{mesh, material, matrix, subMesh, pass, std::move(values), overrideShader});
}

void CommandBuffer::DrawFullScreen(const Ref<Material>& material, int pass) {
  static Ref<Mesh> triangle;
  if (!triangle) triangle = MakeFullScreenTriangle();
  DrawMesh(triangle, Matrix4x4::Identity(), material, 0, pass);
}

void CommandBuffer::DrawMeshInstanced(const Ref<Mesh>& mesh, int subMesh, const Ref<Material>& material, int pass,
                                      std::span<const Matrix4x4> matrices, Values values) {
  Need(mesh, "mesh");
  Need(material, "material");
  if (subMesh < 0 || subMesh >= mesh->GetSubMeshCount()) throw ArgumentOutOfRangeException("subMesh");
  if (matrices.empty()) return;
  Add(command::DrawInstanced{mesh, material, CopyOf(matrices), subMesh, pass, std::move(values)});
}

void CommandBuffer::DrawProcedural(const Ref<GraphicsBuffer>& indices, const Matrix4x4& matrix,
                                   const Ref<Material>& material, int pass, Topology topology, int count, int instances,
                                   Values values) {
  Need(material, "material");
  if (indices && (indices->GetStride() > 4 || indices->GetStride() == 3 || count > indices->GetCount()))
    throw ArgumentException("The buffer doesn't hold that many indices of 1, 2 or 4 bytes", "indices");
  Add(command::DrawProcedural{indices, material, matrix, pass, topology, count, instances, std::move(values)});
}

void CommandBuffer::WriteBuffer(const Ref<GraphicsBuffer>& buffer, std::span<const uint8_t> bytes, size_t byteOffset) {
  Need(buffer, "buffer");
  buffer->CheckRange(byteOffset, bytes.size());
  Add(command::WriteBuffer{buffer, byteOffset, CopyOf(bytes)});
}

void CommandBuffer::SetComputeParam(const Ref<ComputeShader>& shader, int kernel, PropertyId id, ShaderValue value) {
  Need(shader, "shader");
  if (kernel >= static_cast<int>(shader->GetKernels().size())) throw ArgumentOutOfRangeException("kernel");
  Add(command::SetComputeValue{shader, kernel, id.value, std::move(value)});
}

void CommandBuffer::DispatchCompute(const Ref<ComputeShader>& shader, int kernel, int x, int y, int z) {
  Need(shader, "shader");
  if (kernel < 0 || kernel >= static_cast<int>(shader->GetKernels().size()))
    throw ArgumentOutOfRangeException("kernel");
  Add(command::Dispatch{shader, kernel, {x, y, z}});
}

RT_CLASS(CommandBuffer);

}  // namespace rt
