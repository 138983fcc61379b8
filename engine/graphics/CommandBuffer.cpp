#include "engine/graphics/CommandBuffer.h"

#include "engine/core/Describe.h"
#include "engine/core/Exception.h"
#include "engine/graphics/MeshShapes.h"

namespace rt {

template <class T>
static void Need(const Ref<T>& object, const char* parameter) {
  if (!object) throw ArgumentNullException(parameter);
}

void CommandBuffer::TakeFrom(CommandBuffer& other) {
  _commands.insert(_commands.end(), std::move_iterator(other._commands.begin()), std::move_iterator(other._commands.end()));
  other.Clear();
}

void CommandBuffer::SetRenderTarget(std::vector<command::TargetBinding> colors, command::TargetBinding depth) {
  if (colors.empty() || colors.size() > 4) throw ArgumentOutOfRangeException("colors", "One to four colour targets can be bound");
  Add(command::SetTargets{std::move(colors), std::move(depth)});
}

void CommandBuffer::SetViewProjection(const Matrix4x4& view, const Matrix4x4& projection) {
  static const PropertyId viewId("engine_MatrixV"), inverseId("engine_MatrixInvV"), projectionId("glstate_matrix_projection"),
      bothId("engine_MatrixVP");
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
  Add(command::DrawInstanced{mesh, material, {matrices.begin(), matrices.end()}, subMesh, pass, std::move(values)});
}

void CommandBuffer::DrawProcedural(const Ref<GraphicsBuffer>& indices, const Matrix4x4& matrix, const Ref<Material>& material,
                                   int pass, Topology topology, int count, int instances, Values values) {
  Need(material, "material");
  if (indices && (indices->GetStride() > 4 || indices->GetStride() == 3 || count > indices->GetCount()))
    throw ArgumentException("The buffer doesn't hold that many indices of 1, 2 or 4 bytes", "indices");
  Add(command::DrawProcedural{indices, material, matrix, pass, topology, count, instances, std::move(values)});
}

void CommandBuffer::WriteBuffer(const Ref<GraphicsBuffer>& buffer, std::vector<uint8_t> bytes, size_t byteOffset) {
  Need(buffer, "buffer");
  buffer->CheckRange(byteOffset, bytes.size());
  Add(command::WriteBuffer{buffer, byteOffset, std::move(bytes)});
}

void CommandBuffer::SetComputeParam(const Ref<ComputeShader>& shader, int kernel, PropertyId id, ShaderValue value) {
  Need(shader, "shader");
  if (kernel >= static_cast<int>(shader->GetKernels().size())) throw ArgumentOutOfRangeException("kernel");
  Add(command::SetComputeValue{shader, kernel, id.value, std::move(value)});
}

void CommandBuffer::DispatchCompute(const Ref<ComputeShader>& shader, int kernel, int x, int y, int z) {
  Need(shader, "shader");
  if (kernel < 0 || kernel >= static_cast<int>(shader->GetKernels().size())) throw ArgumentOutOfRangeException("kernel");
  Add(command::Dispatch{shader, kernel, {x, y, z}});
}

}  // namespace rt

RT_CLASS(rt::CommandBuffer);
