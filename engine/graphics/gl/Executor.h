#pragma once
#include "engine/graphics/CommandBuffer.h"
#include "engine/graphics/gl/Meshes.h"
#include "engine/graphics/gl/Programs.h"
#include "engine/graphics/gl/Targets.h"

namespace rt::gl {

// Carries out commands one after the other.
class Executor {
 public:
  Executor();
  void Run(const std::vector<command::Any>& commands);
  void EndFrame();

  void SetScreenSize(int width, int height);
  void SetScreenSamples(int samples);
  const Ref<RenderTexture>& GetScreen() const { return _screen; }
  // The texture behind a name; none where there is nothing.
  Ref<Texture> Find(const TargetId& id) const;
  Targets::Part PartOf(const TargetId& id) const { return {Find(id), id.mipLevel, id.slice}; }
  Targets& GetTargets() { return _targets; }
  // What resources gave back since the last time.
  void DeleteUnused();

 private:
  // The places where a value is looked for, first to last.
  using Sources = std::array<const ShaderValues*, 4>;

  void MakeScreen(int width, int height);
  void Do(const command::GetTemporary& c);
  void Do(const command::ReleaseTemporary& c);
  void Do(const command::SetCameraTarget& c) { _cameraTarget = c.texture; }
  void Do(const command::SetTargets& c);
  void Do(const command::SetViewport& c) { glViewport(c.area.x, c.area.y, c.area.width, c.area.height); }
  void Do(const command::SetScissor& c);
  void Do(const command::Clear& c);
  void Do(const command::OverrideState& c);
  void Do(const command::BeginSample& c);
  void Do(const command::EndSample&) { glPopDebugGroup(); }
  void Do(const command::SetGlobal& c) { ShaderGlobals::GetValues().Set(c.id, c.value); }
  void Do(const command::SetKeyword& c);
  void Do(const command::DrawMesh& c);
  void Do(const command::DrawInstanced& c);
  void Do(const command::DrawProcedural& c);
  void Do(const command::Blit& c);
  void Do(const command::CopyTexture& c);
  void Do(const command::GenerateMips& c);
  void Do(const command::WriteBuffer& c);
  void Do(const command::SetComputeValue& c);
  void Do(const command::Dispatch& c);

  void BindTargets(const std::vector<Targets::Part>& colors, const Targets::Part& depth);
  void UseCameraTargetIfNone();
  void ApplyState(PassState state);
  void Use(Program& program, const Sources& sources, const Matrix4x4& matrix);
  void BindTexture(const Program::Resource& sampler, const ShaderValue* value);
  void BindImage(const Program::Resource& image, const ShaderValue* value);
  void BindBuffer(GLenum target, const Program::Resource& block, const ShaderValue* value);
  // `instances` are the matrices of an instanced drawing.
  template <class F>
  void DrawPasses(const Ref<Material>& material, int pass, const Matrix4x4& matrix, const ShaderValues* values,
                  const std::vector<Matrix4x4>* instances, F draw, const Ref<Shader>& overrideShader = nullptr);

  Targets _targets;
  Ref<RenderTexture> _screen, _cameraTarget;
  int _screenSamples = 1;
  std::map<int, Ref<RenderTexture>> _temporaries;
  std::optional<PassState> _state;
  std::optional<DepthState> _depthOverride;
  std::optional<StencilState> _stencilOverride;
  std::array<GLuint, kWorkUnit> _units{};
  Handle<Kind::Buffer> _instances;
  Handle<Kind::VertexArray> _noVertices;
  Ref<GraphicsBuffer> _emptyBuffer;
  Ref<Mesh> _fullScreen;
  Ref<Material> _copy;
};

}  // namespace rt::gl
