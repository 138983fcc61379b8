#pragma once
#include "engine/core/Event.h"
#include "engine/graphics/CommandBuffer.h"
#include "engine/render/Culling.h"

namespace rt {

// Implemented by components beside a camera that want to hear of its work while they are enabled.
class ICameraListener : public Interface {
 public:
  RT_INTERFACE(ICameraListener)
  virtual void OnPreCull() {}
  virtual void OnPreRender() {}
};

// What comes first in a list of draws, as flags; each one decides where those before it see no difference.
enum SortFlags {
  SortByLayer = 1,           // sorting layer, then order in it
  SortByQueue = 2,           // the material's render queue
  SortBackToFront = 4,
  SortFrontToBack = 8,       // roughly
  SortByState = 16,          // equal materials together
  SortByCanvas = 32,         // as they come
  SortOpaque = 59,
  SortTransparent = 23,
};

// Which of the visible renderers are drawn, and how.
struct DrawSettings {
  int firstQueue = 0, lastQueue = INT32_MAX;
  int sorting = SortOpaque;
  uint32_t layerMask = UINT32_MAX;
  // A pass is drawn when its tag "LightMode" is one of these; "" is a pass without the tag.
  std::vector<std::string> passTags{"Forward", ""};
  // In place of the renderers' own materials.
  Ref<Material> overrideMaterial;
  int overridePass = 0;
};

enum class CameraPlane { Far, Near };

// What a render pipeline works with. Commands are collected until Submit().
class RenderContext {
 public:
  void Execute(const CommandBuffer& commands) { _commands->Append(commands); }
  // Hands everything to the graphics device, if there is one.
  void Submit();

  // Tells the listeners, then finds what the camera sees.
  CullingResults Cull(const Ref<Camera>& camera);
  // The camera's target, viewport and matrices.
  void SetupCamera(const Ref<Camera>& camera);
  void DrawRenderers(const CullingResults& visible, const DrawSettings& settings);
  // What fills a camera's whole view, such as a film, draws itself here. DrawRenderers raises it when it draws the
  // transparent queue: for the far plane before that, and for the near plane after it.
  static Event<const Camera&, CameraPlane, CommandBuffer&> DrawingPlane;
  // Draws the skybox of the RenderSettings, if they have one.
  void DrawSkybox();

  // All that was submitted since the last frame began; tests count in it.
  const Ref<CommandBuffer>& GetSubmitted() const { return _submitted; }
  void BeginFrame() { _submitted->Clear(); }

 private:
  Ref<CommandBuffer> _commands = New<CommandBuffer>(), _submitted = New<CommandBuffer>();
};

// Light and background that belong to no object.
struct RenderSettings {
  static RenderSettings& Get();
  Color ambientLight{0.25f, 0.25f, 0.25f, 1};
  Ref<Material> skybox;  // for cameras that clear to it; none: their colour
};

}  // namespace rt
