#pragma once
#include "engine/core/Event.h"
#include "engine/render/RendererList.h"
#include "engine/render/Shadows.h"

namespace rt {

// Implemented by components beside a camera that want to hear of its work while they are enabled.
class ICameraListener : public Interface {
 public:
  RT_INTERFACE(ICameraListener)
  virtual void OnPreCull() {}
  virtual void OnPreRender() {}
};

enum class CameraPlane { Far, Near };

// What a render pipeline works with. Commands are collected until Submit().
class RenderContext {
 public:
  void Execute(const CommandBuffer& commands) { _commands->Append(commands); }
  // The same for a list that is not needed again: it is left empty.
  void Take(CommandBuffer& commands) { _commands->TakeFrom(commands); }
  // Hands everything to the graphics device, if there is one.
  void Submit();
  // Drops what has not been submitted.
  void Discard() { _commands->Clear(); }

  // Tells the listeners, then finds what the camera sees.
  CullingResults Cull(const Ref<Camera>& camera);
  // The camera's target, viewport and matrices.
  void SetupCamera(const Ref<Camera>& camera);
  // The same two for a pipeline that sets the camera up first. Listeners hear OnPreCull before the set-up, and
  // OnPreRender after the culling.
  void SetupCameraProperties(const Ref<Camera>& camera);
  void Cull(const CullingParameters& parameters, CullingResults& results);

  Ref<RendererList> CreateRendererList(const RendererListDesc& description);
  void DrawRenderers(const CullingResults& visible, const DrawSettings& settings);
  // Draws with the targets and matrices that are set.
  void DrawShadows(const ShadowDrawingSettings& settings);
  // What fills a camera's whole view, such as a film, draws itself here. A renderer list raises it when it holds the
  // transparent queue: for the far plane before that, and for the near plane after it.
  static Event<const Camera&, CameraPlane, CommandBuffer&> DrawingPlane;
  // Draws the camera's own skybox, else that of the RenderSettings, if they have one.
  void DrawSkybox(const Camera& camera);

  // All that was submitted since the last frame began; tests count in it.
  const Ref<CommandBuffer>& GetSubmitted() const { return _submitted; }
  // Lets go of all that the last one has left.
  void BeginFrame();

 private:
  void RecordCamera(const Camera& camera);
  void RecordFog();

  std::vector<Ref<RendererList>> _lists;  // those that nobody else holds are used again
  CullingResults _casters;                // only good inside DrawShadows
  bool _hadFog = false;
  Ref<CommandBuffer> _commands = New<CommandBuffer>(), _submitted = New<CommandBuffer>();
};

// Light and background that belong to no object.
struct RenderSettings {
  static RenderSettings& Get();
  Color ambientLight{0.25f, 0.25f, 0.25f, 1};
  Ref<Material> skybox;  // for cameras that clear to it; none: their colour

  // For scenes whose SceneLighting asks for fog. The start and the end are only for shaders that have linear fog.
  Color fogColor{0.5f, 0.5f, 0.5f, 1};
  float fogDensity = 0.01f, fogStartDistance = 0, fogEndDistance = 300;

  // The rest is for pipelines that know what to do with it; the simple one does not.
  Ref<Light> sun;
  ShadowResolution shadowResolution = ShadowResolution::Medium;
  Color subtractiveShadowColor{0.42f, 0.48f, 0.63f, 1};
  // The linear light from all around as nine spherical harmonics of red, green and blue. None: the ambient light.
  std::optional<std::array<Vector3, 9>> ambientProbe;
  Ref<Texture> reflectionTexture;
  Vector4 reflectionDecodeValues{1, 1, 0, 0};
  float reflectionIntensity = 1;
};

}  // namespace rt
