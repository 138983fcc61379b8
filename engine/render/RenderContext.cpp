#include "engine/render/RenderContext.h"

#include "engine/core/Describe.h"
#include "engine/graphics/GraphicsDevice.h"
#include "engine/render/SceneLighting.h"
#include "engine/render/SimpleSettings.h"
#include "engine/scene/SceneManager.h"

namespace rt {
namespace {

template <class Call>
void Tell(Camera& camera, Call call) {
  if (!camera.GetSceneObject()) return;
  for (auto& listener : camera.GetSceneObject()->GetComponents<ICameraListener>()) {
    Guarded(
        [&] {
          if (listener && Cast<Component>(listener)->IsActiveAndEnabled()) call(*listener);
        },
        listener.GetObject());
  }
}

void TellRenderers(CullingResults& results) {
  // Who hears of being drawn may switch itself off, or others.
  auto isOff = [](const Ref<Renderer>& renderer) { return !renderer || !renderer->IsActiveAndEnabled(); };
  for (auto& renderer : results.renderers) {
    if (!isOff(renderer)) Visibility::See(*renderer, results.camera);
  }
  std::erase_if(results.renderers, isOff);
}

}  // namespace

RenderSettings& RenderSettings::Get() {
  static RenderSettings settings;
  return settings;
}

Event<const Camera&, CameraPlane, CommandBuffer&> RenderContext::DrawingPlane;

void RenderContext::Submit() {
  if (GraphicsDevice::Exists()) GraphicsDevice::Get().Execute(*_commands);
  _submitted->TakeFrom(*_commands);
}

void RenderContext::BeginFrame() {
  _submitted->Clear();
  for (auto& list : _lists) list->Reset({});
}

CullingResults RenderContext::Cull(const Ref<Camera>& camera) {
  Tell(*camera, [](ICameraListener& listener) { listener.OnPreCull(); });
  if (!camera) return {camera};
  CullingResults results = rt::Cull(camera);
  TellRenderers(results);
  return results;
}

void RenderContext::SetupCamera(const Ref<Camera>& camera) {
  Tell(*camera, [](ICameraListener& listener) { listener.OnPreRender(); });
  if (camera) RecordCamera(*camera);
}

void RenderContext::SetupCameraProperties(const Ref<Camera>& camera) {
  Tell(*camera, [](ICameraListener& listener) { listener.OnPreCull(); });
  if (camera) RecordCamera(*camera);
}

void RenderContext::Cull(const CullingParameters& parameters, CullingResults& results) {
  rt::Cull(parameters, results);
  TellRenderers(results);
  if (results.camera) Tell(*results.camera, [](ICameraListener& listener) { listener.OnPreRender(); });
}

void RenderContext::RecordCamera(const Camera& camera) {
  static const PropertyId position("_WorldSpaceCameraPos");
  Rect pixels = camera.GetPixelRect();
  _commands->SetCameraTarget(camera.GetTargetTexture());
  _commands->SetRenderTarget(TargetId::CameraTarget());
  _commands->SetViewport(
      {RoundToInt(pixels.x), RoundToInt(pixels.y), RoundToInt(pixels.width), RoundToInt(pixels.height)});
  _commands->SetViewProjection(camera.GetWorldToCameraMatrix(), camera.GetProjectionMatrix());
  Vector3 eye = camera.GetTransform()->GetPosition();
  _commands->SetGlobal(position, Vector4{eye.x, eye.y, eye.z, 1});
  RecordFog();
}

// "engine_Fog" holds the colour, and a density that is 0 without fog: exp2(-(density * distance) ^ 2) of a surface's
// own colour is left.
void RenderContext::RecordFog() {
  static const PropertyId id("engine_Fog");
  constexpr float kToBaseTwo = 1.201122f;  // the root of 1 / ln 2
  const Ref<SceneLighting> lighting = SceneLighting::FindActive(SceneManager::GetActiveScene());
  const bool hasFog = lighting && lighting->fog;
  if (hasFog) {
    const Color color = lighting->GetFogColor();
    _commands->SetGlobal(id, Vector4{color.r, color.g, color.b, lighting->GetFogDensity() * kToBaseTwo});
  } else if (_hadFog) {
    _commands->SetGlobal(id, Vector4());
  }
  _hadFog = hasFog;
}

Ref<RendererList> RenderContext::CreateRendererList(const RendererListDesc& description) {
  auto list = std::ranges::find_if(_lists, [](const Ref<RendererList>& each) { return each->IsIdle(); });
  if (list == _lists.end()) list = _lists.insert(list, New<RendererList>());
  (*list)->Reset(description);
  return *list;
}

void RenderContext::DrawRenderers(const CullingResults& visible, const DrawSettings& settings) {
  Ref<RendererList> list = CreateRendererList({&visible, settings});
  list->Record(*_commands);
  list->Reset({});
}

void RenderContext::DrawShadows(const ShadowDrawingSettings& settings) {
  static const DrawSettings casting{
      .queues = RenderQueueRange::Opaque(), .sorting = SortByState, .passTags = {"ShadowCaster"}};
  if (!settings.visible) return;
  const Frustum frustum(settings.split.projection * settings.split.view);
  _casters.camera = settings.visible->camera;
  for (const ShadowCaster& caster : settings.visible->shadowCasters) {
    if (frustum.Touches(caster.bounds)) _casters.renderers.push_back(caster.renderer);
  }
  DrawRenderers(_casters, casting);
  _casters.Clear();
}

void RenderContext::DrawSkybox(const Camera& camera) {
  const Ref<Skybox> own = camera.GetComponent<Skybox>();
  const Ref<Material> sky = own && own->GetEnabled() && own->material ? own->material : RenderSettings::Get().skybox;
  if (sky) _commands->DrawFullScreen(sky);
}

RT_CLASS(ICameraListener);

}  // namespace rt
