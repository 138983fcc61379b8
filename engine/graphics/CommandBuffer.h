#pragma once
#include "engine/graphics/Commands.h"

namespace rt {

// A list of work for the graphics device. Recording needs no device, and the list can be read:
//
//   commands->SetRenderTarget(texture);  commands->ClearRenderTarget(true, true, Color::Black());
//   commands->DrawMesh(mesh, matrix, material);
//   EXPECT_EQ(commands->Count<command::DrawMesh>(), 1);  GraphicsDevice::Get().Execute(*commands);
//
// Materials and textures are read when the list is executed, not when it is recorded.
class CommandBuffer : public Object {
  RT_OBJECT(CommandBuffer)
  using Values = std::shared_ptr<const ShaderValues>;
  static constexpr int kAllPasses = -1;

  const std::vector<command::Any>& GetCommands() const { return _commands; }
  template <class T>
  std::vector<const T*> Find() const {
    std::vector<const T*> found;
    for (auto& any : _commands) {
      if (auto one = std::get_if<T>(&any)) found.push_back(one);
    }
    return found;
  }
  template <class T>
  int Count() const {
    return static_cast<int>(Find<T>().size());
  }
  // The memory of the commands serves those that this thread records next, so that a steady frame allocates none.
  void Clear();
  void Append(const CommandBuffer& other) {
    _commands.insert(_commands.end(), other._commands.begin(), other._commands.end());
  }
  // Appends the other list's commands and leaves it empty.
  void TakeFrom(CommandBuffer& other);

  // Targets. A texture bound as colour brings its own depth along unless another one is named.
  void GetTemporaryRT(PropertyId id, const RenderTextureDescriptor& descriptor) {
    Add(command::GetTemporary{id.value, descriptor});
  }
  void ReleaseTemporaryRT(PropertyId id) { Add(command::ReleaseTemporary{id.value}); }
  void SetCameraTarget(const Ref<RenderTexture>& texture) { Add(command::SetCameraTarget{texture}); }
  void SetRenderTarget(const TargetId& target) { SetRenderTarget(target, target); }
  void SetRenderTarget(const TargetId& color, const TargetId& depth) {
    SetRenderTarget({command::TargetBinding{color}}, command::TargetBinding{depth});
  }
  void SetRenderTarget(std::initializer_list<command::TargetBinding> colors, command::TargetBinding depth) {
    SetRenderTarget(std::span(colors), std::move(depth));
  }
  void SetRenderTarget(std::span<const command::TargetBinding> colors, command::TargetBinding depth);
  void SetViewport(RectInt area) { Add(command::SetViewport{area}); }
  void EnableScissorRect(RectInt area) { Add(command::SetScissor{area}); }
  void DisableScissorRect() { Add(command::SetScissor{}); }
  void ClearRenderTarget(bool depth, bool color, Color value, float depthValue = 1, uint8_t stencilValue = 0) {
    Add(command::Clear{color, depth, value, depthValue, stencilValue});
  }
  void OverrideState(std::optional<DepthState> depth, std::optional<StencilState> stencil) {
    Add(command::OverrideState{depth, stencil});
  }

  // What all shaders see from here on.
  void SetGlobal(PropertyId id, ShaderValue value) { Add(command::SetGlobal{id.value, std::move(value)}); }
  void SetGlobalArray(PropertyId id, std::span<const Vector4> values);
  void SetGlobalArray(PropertyId id, std::span<const Matrix4x4> values);
  void SetGlobalColor(PropertyId id, Color c) { SetGlobal(id, Vector4{c.r, c.g, c.b, c.a}); }
  void SetGlobalTexture(PropertyId id, const TargetId& target, TextureElement element = TextureElement::Color) {
    SetGlobal(id, TextureValue{target, element});
  }
  void EnableShaderKeyword(PropertyId keyword) { Add(command::SetKeyword{keyword.value, true}); }
  void DisableShaderKeyword(PropertyId keyword) { Add(command::SetKeyword{keyword.value, false}); }
  // The camera's matrices: "engine_MatrixV", "glstate_matrix_projection", "engine_MatrixVP" and the inverse of the
  // view.
  void SetViewProjection(const Matrix4x4& view, const Matrix4x4& projection);

  // Draws. ArgumentNullException for a missing mesh or material; one that is destroyed before its turn is passed over.
  void DrawMesh(const Ref<Mesh>& mesh, const Matrix4x4& matrix, const Ref<Material>& material, int subMesh = 0,
                int pass = kAllPasses, Values values = nullptr, const Ref<Shader>& overrideShader = nullptr);
  // One triangle over the whole viewport. Its positions are clip coordinates, its first texture coordinates run from 0
  // to 1 across what is seen.
  void DrawFullScreen(const Ref<Material>& material, int pass = kAllPasses);
  void DrawMeshInstanced(const Ref<Mesh>& mesh, int subMesh, const Ref<Material>& material, int pass,
                         std::span<const Matrix4x4> matrices, Values values = nullptr);
  void DrawProcedural(const Ref<GraphicsBuffer>& indices, const Matrix4x4& matrix, const Ref<Material>& material,
                      int pass, Topology topology, int count, int instances = 1, Values values = nullptr);
  void Blit(const TargetId& source, const TargetId& destination, const Ref<Material>& material = nullptr,
            int pass = 0) {
    Add(command::Blit{source, destination, material, pass});
  }
  void CopyTexture(const TargetId& source, const TargetId& destination) {
    Add(command::CopyTexture{source, destination, {}, {}});
  }
  void CopyTexture(const TargetId& source, RectInt area, const TargetId& destination, Vector2Int position) {
    Add(command::CopyTexture{source, destination, area, position});
  }
  void GenerateMips(const TargetId& target) { Add(command::GenerateMips{target}); }

  // Buffers and kernels.
  template <class T>
  void SetBufferData(const Ref<GraphicsBuffer>& buffer, std::span<const T> elements, size_t byteOffset = 0) {
    auto bytes = reinterpret_cast<const uint8_t*>(elements.data());
    WriteBuffer(buffer, {bytes, elements.size_bytes()}, byteOffset);
  }
  void SetComputeParam(const Ref<ComputeShader>& shader, PropertyId id, ShaderValue value) {
    SetComputeParam(shader, -1, id, std::move(value));
  }
  void SetComputeParam(const Ref<ComputeShader>& shader, int kernel, PropertyId id, ShaderValue value);
  void DispatchCompute(const Ref<ComputeShader>& shader, int kernel, int x, int y = 1, int z = 1);

  // A named stretch for tools that look at the device's work.
  void BeginSample(std::string_view name);
  void EndSample() { Add(command::EndSample{}); }

 private:
  template <class T>
  void Add(T command) {
    _commands.emplace_back(std::move(command));
  }
  void WriteBuffer(const Ref<GraphicsBuffer>& buffer, std::span<const uint8_t> bytes, size_t byteOffset);

  std::vector<command::Any> _commands;
};

}  // namespace rt
