#pragma once
#include <variant>

#include "engine/graphics/ComputeShader.h"
#include "engine/graphics/Material.h"
#include "engine/graphics/Mesh.h"
#include "engine/graphics/RenderTexture.h"

// What a command buffer can hold. Each one takes effect in its turn.
namespace rt::command {

struct TargetBinding {
  TargetId target;
  LoadAction load = LoadAction::Load;
  StoreAction store = StoreAction::Store;
};

struct GetTemporary {
  int id;
  RenderTextureDescriptor descriptor;
};
struct ReleaseTemporary {
  int id;
};
// From here on "the camera's target" is this texture; none is the screen.
struct SetCameraTarget {
  Ref<RenderTexture> texture;
};
struct SetTargets {
  std::vector<TargetBinding> colors;  // up to 4
  TargetBinding depth;
};
struct SetViewport {
  RectInt area;
};
struct SetScissor {
  std::optional<RectInt> area;  // none: the whole target
};
struct Clear {
  bool color, depth;
  Color value;
  float depthValue;
  uint8_t stencilValue;
};
// In place of what passes say; none gives the word back to them.
struct OverrideState {
  std::optional<DepthState> depth;
  std::optional<StencilState> stencil;
};
struct BeginSample {
  std::string name;
};
struct EndSample {};

struct SetGlobal {
  int id;
  ShaderValue value;
};
struct SetKeyword {
  int id;
  bool on;
};

struct DrawMesh {
  Ref<Mesh> mesh;
  Ref<Material> material;
  Matrix4x4 matrix;
  int subMesh;
  int pass;  // -1: all passes
  std::shared_ptr<const ShaderValues> values;
  Ref<Shader> shader;  // in place of the material's own; may be none
};
struct DrawInstanced {
  Ref<Mesh> mesh;
  Ref<Material> material;
  std::vector<Matrix4x4> matrices;
  int subMesh;
  int pass;
  std::shared_ptr<const ShaderValues> values;
};
// Without vertices: the shader makes them from gl_VertexID.
struct DrawProcedural {
  Ref<GraphicsBuffer> indices;  // 2 or 4 bytes each; none: 0, 1, 2...
  Ref<Material> material;
  Matrix4x4 matrix;
  int pass;
  Topology topology;
  int count, instances;
  std::shared_ptr<const ShaderValues> values;
};
// Draws the source over the whole destination, which stays bound. The material sees it as "_MainTex".
struct Blit {
  TargetId source, destination;
  Ref<Material> material;  // none: a plain copy
  int pass;
};
// Between textures of one format. Without areas the whole level.
struct CopyTexture {
  TargetId source, destination;
  std::optional<RectInt> area;
  Vector2Int position;
};
struct GenerateMips {
  TargetId target;
};

struct WriteBuffer {
  Ref<GraphicsBuffer> buffer;
  size_t offset;
  std::vector<uint8_t> bytes;
};
struct SetComputeValue {
  Ref<ComputeShader> shader;
  int kernel;  // -1: for all
  int id;
  ShaderValue value;
};
struct Dispatch {
  Ref<ComputeShader> shader;
  int kernel;
  std::array<int, 3> groups;
};

using Any = std::variant<GetTemporary, ReleaseTemporary, SetCameraTarget, SetTargets, SetViewport, SetScissor, Clear,
                         OverrideState, BeginSample, EndSample, SetGlobal, SetKeyword, DrawMesh, DrawInstanced,
                         DrawProcedural, Blit, CopyTexture, GenerateMips, WriteBuffer, SetComputeValue, Dispatch>;

}  // namespace rt::command
