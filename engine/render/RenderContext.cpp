#include "engine/render/RenderContext.h"

#include "engine/core/Describe.h"
#include "engine/graphics/GraphicsDevice.h"
#include "engine/render/SortingLayers.h"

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

struct SortedDraw {
  std::array<int64_t, 5> key;  // compared from the first to the last
  RendererDraw draw;
};

// Rising keys, so that the one drawn first has the lowest.
std::array<int64_t, 5> KeyOf(const Renderer& renderer, const Material& material, float distance, int sorting,
                             size_t place) {
  std::array<int64_t, 5> key{};
  if (sorting & SortByLayer)
    key[0] = SortingLayers::GetOrder(renderer.GetSortingLayerID()) * (int64_t{1} << 32) + renderer.GetSortingOrder();
  if (sorting & SortByQueue) key[1] = material.GetRenderQueue();
  constexpr float farthest = 1e12f;
  distance = distance > -farthest ? std::min(distance, farthest) : -farthest;  // also what is no number
  // In steps of a tenth and more, so that equal materials can stay together.
  if (sorting & SortFrontToBack) key[2] = static_cast<int64_t>(std::log2(std::max(distance, 0.01f)) * 8);
  if (sorting & SortBackToFront) key[2] = -static_cast<int64_t>(distance * 1024);
  if (sorting & SortByState) key[3] = renderer.KeepsOrder() ? renderer.GetInstanceID() : material.GetInstanceID();
  key[4] = static_cast<int64_t>(place);
  return key;
}

}  // namespace

RenderSettings& RenderSettings::Get() {
  static RenderSettings settings;
  return settings;
}

Event<const Camera&, CameraPlane, CommandBuffer&> RenderContext::DrawingPlane;

void RenderContext::Submit() {
  if (GraphicsDevice::Exists()) GraphicsDevice::Get().Execute(*_commands);
  _submitted->Append(*_commands);
  _commands->Clear();
}

CullingResults RenderContext::Cull(const Ref<Camera>& camera) {
  Tell(*camera, [](ICameraListener& listener) { listener.OnPreCull(); });
  if (!camera) return {camera, {}, {}};
  CullingResults results = rt::Cull(camera);
  // Who hears of being drawn may switch itself off, or others.
  auto isOff = [](const Ref<Renderer>& renderer) { return !renderer || !renderer->IsActiveAndEnabled(); };
  for (auto& renderer : results.renderers) {
    if (!isOff(renderer)) Visibility::See(*renderer, camera);
  }
  std::erase_if(results.renderers, isOff);
  return results;
}

void RenderContext::SetupCamera(const Ref<Camera>& camera) {
  static const PropertyId position("_WorldSpaceCameraPos");
  Tell(*camera, [](ICameraListener& listener) { listener.OnPreRender(); });
  if (!camera) return;
  Rect pixels = camera->GetPixelRect();
  _commands->SetCameraTarget(camera->GetTargetTexture());
  _commands->SetRenderTarget(TargetId::CameraTarget());
  _commands->SetViewport(
      {RoundToInt(pixels.x), RoundToInt(pixels.y), RoundToInt(pixels.width), RoundToInt(pixels.height)});
  _commands->SetViewProjection(camera->GetWorldToCameraMatrix(), camera->GetProjectionMatrix());
  Vector3 eye = camera->GetTransform()->GetPosition();
  _commands->SetGlobal(position, Vector4{eye.x, eye.y, eye.z, 1});
}

void RenderContext::DrawRenderers(const CullingResults& visible, const DrawSettings& settings) {
  if (!visible.camera) return;
  Matrix4x4 view = visible.camera->GetWorldToCameraMatrix();
  Vector3 eye = visible.camera->GetTransform()->GetPosition();
  std::vector<SortedDraw> draws;
  std::vector<RendererDraw> own;
  for (auto& renderer : visible.renderers) {
    if (!renderer || !(settings.layerMask >> renderer->GetSceneObject()->GetLayer() & 1)) continue;
    own.clear();
    try {
      renderer->CollectDraws(own);
    } catch (...) {
      LogException(std::current_exception(), renderer.Get());
      continue;
    }
    Vector3 center = renderer->GetBounds().center;
    float distance = visible.camera->GetIsOrthographic() ? -view.MultiplyPoint3x4(center).z : Distance(center, eye);
    for (auto& draw : own) {
      if (!draw.material->GetShader()) continue;
      int queue = draw.material->GetRenderQueue();
      if (queue < settings.firstQueue || queue > settings.lastQueue) continue;
      draws.push_back({KeyOf(*renderer, *draw.material, distance, settings.sorting, draws.size()), std::move(draw)});
    }
  }
  std::vector<uint32_t> order(draws.size());
  std::iota(order.begin(), order.end(), 0);
  std::sort(order.begin(), order.end(), [&](uint32_t a, uint32_t b) { return draws[a].key < draws[b].key; });
  const bool hasPlanes = !settings.overrideMaterial && settings.firstQueue <= RenderQueue::Transparent &&
                         RenderQueue::Transparent <= settings.lastQueue;
  if (hasPlanes) DrawingPlane.Raise(*visible.camera, CameraPlane::Far, *_commands);
  for (uint32_t index : order) {
    const RendererDraw& draw = draws[index].draw;
    if (settings.overrideMaterial) {
      _commands->DrawMesh(draw.mesh, draw.matrix, settings.overrideMaterial, draw.subMesh, settings.overridePass,
                          draw.values);
      continue;
    }
    auto& passes = draw.material->GetShader()->GetPasses();
    for (size_t pass = 0; pass < passes.size(); ++pass) {
      auto tag = passes[pass].tags.find("LightMode");
      const std::string& mode = tag == passes[pass].tags.end() ? std::string() : tag->second;
      if (std::find(settings.passTags.begin(), settings.passTags.end(), mode) == settings.passTags.end()) continue;
      _commands->DrawMesh(draw.mesh, draw.matrix, draw.material, draw.subMesh, static_cast<int>(pass), draw.values);
    }
  }
  if (hasPlanes) DrawingPlane.Raise(*visible.camera, CameraPlane::Near, *_commands);
}

void RenderContext::DrawSkybox() {
  if (RenderSettings::Get().skybox) _commands->DrawFullScreen(RenderSettings::Get().skybox);
}

}  // namespace rt

RT_CLASS(rt::ICameraListener);
