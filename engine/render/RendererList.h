#pragma once
#include "engine/graphics/CommandBuffer.h"
#include "engine/render/Culling.h"

namespace rt {

// What comes first in a list of draws, as flags; each one decides where those before it see no difference.
enum SortFlags {
  SortByLayer = 1,  // sorting layer, then order in it
  SortByQueue = 2,  // the material's render queue
  SortBackToFront = 4,
  SortFrontToBack = 8,  // roughly
  SortByState = 16,     // equal materials together
  SortByCanvas = 32,    // as they come
  SortOpaque = 59,
  SortTransparent = 23,
};

// What shaders are told about each object, as flags. Three of them set globals in front of its draws:
//
//   Lightmaps       "engine_Lightmap", "engine_LightmapST" (its place there, by the mesh's second texture coordinates;
//                   0 for an object without baked light) and "engine_LightmapDecode"
//   LightIndices    "engine_LightData" (x: how many of the lights reach it, up to 8; y: its rendering layers),
//                   "engine_LightIndices0" and "engine_LightIndices1" (their numbers by the light index map)
//   MotionVectors   "engine_PreviousObjectToWorld". Where bones move a mesh, "inUV7" has each vertex's place in the
//                   world of the frame before, and w is 2.
namespace PerObjectData {
constexpr int None = 0, LightProbe = 1, ReflectionProbes = 2, Lightmaps = 8, LightData = 16, MotionVectors = 32,
              LightIndices = 64, OcclusionProbe = 256, ShadowMask = 1024;
}

// The render queues from the first to the last, both included.
struct RenderQueueRange {
  RT_RECORD(RenderQueueRange)
  int first = 0, last = INT32_MAX;
  static RenderQueueRange Opaque() { return {0, RenderQueue::LastOpaque}; }
  static RenderQueueRange Transparent() { return {RenderQueue::LastOpaque + 1, INT32_MAX}; }
  bool Contains(int queue) const { return first <= queue && queue <= last; }
};

// Up to eight values of the tag "LightMode". A pass without that tag counts as kDefaultLightMode.
class PassTags {
 public:
  PassTags() = default;
  PassTags(std::initializer_list<PropertyId> tags);
  // Throws ArgumentOutOfRangeException for a ninth one.
  void Add(PropertyId tag);
  bool Contains(PropertyId tag) const;
  bool IsEmpty() const { return _count == 0; }

 private:
  std::array<int, 8> _tags{};
  size_t _count = 0;
};

// Which of the visible renderers are drawn, and how.
struct DrawSettings {
  RenderQueueRange queues;
  int sorting = SortOpaque;
  uint32_t layerMask = UINT32_MAX;
  uint32_t renderingLayerMask = UINT32_MAX;
  // The passes with these tags are drawn, and an object without any of them is not.
  PassTags passTags{"Forward", kDefaultLightMode};
  int perObjectData = PerObjectData::None;
  // One pass of this material, or of this shader with the object's own material, is drawn in place of the object's.
  Ref<Material> overrideMaterial;
  Ref<Shader> overrideShader;
  int overridePass = 0;
  // These take the place of what the passes say.
  std::optional<DepthState> depthState;
  std::optional<StencilState> stencilState;
};

struct RendererListDesc {
  const CullingResults* visible = nullptr;  // must stay until the list has been prepared
  DrawSettings settings;
  bool IsValid() const { return visible && visible->camera && !settings.passTags.IsEmpty(); }
};

enum class RendererListStatus { Processing, Populated, Empty, Invalid };

// The draws that a description selects, in their order, so that a pipeline knows whether there is anything to draw
// before it binds targets. The RenderContext makes them; they turn invalid when the next frame begins.
class RendererList : public Object {
  RT_OBJECT(RendererList)
  RendererListStatus GetStatus() const { return _status; }
  // Selects and sorts the draws, unless that has been done.
  void Prepare();
  // Appends the draws, as often as asked.
  void Record(CommandBuffer& commands);

 private:
  friend class RenderContext;
  struct Entry {
    std::array<int64_t, 5> key;  // compared from the first to the last
    uint32_t draw;
    uint32_t renderer;
  };
  void Reset(const RendererListDesc& description);
  bool IsIdle() const { return !IsShared(); }
  void Select(uint32_t rendererIndex, Vector3 eye, const Matrix4x4& view);
  void RecordDraw(const RendererDraw& draw);
  void RecordLights(const Renderer& renderer);
  void RecordBakedLight(const Ref<Renderer>& renderer);

  RendererListDesc _description;
  RendererListStatus _status = RendererListStatus::Invalid;
  Ref<CommandBuffer> _commands = New<CommandBuffer>();
  // These only serve Prepare, and are kept for their memory.
  std::vector<RendererDraw> _draws;
  std::vector<Entry> _entries;
  std::optional<std::array<Vector4, 3>> _lastLights;
  std::pair<Ref<Texture>, Vector4> _lastLightmap;
};

}  // namespace rt
