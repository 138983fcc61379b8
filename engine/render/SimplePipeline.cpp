#include "engine/render/SimplePipeline.h"

#include "engine/core/Describe.h"
#include "engine/core/StateReset.h"
#include "engine/render/ImageEffect.h"
#include "engine/render/SimpleSettings.h"

namespace rt {
namespace {

const StateReset reset([] { LightQuality::pixelLightCount = 8; });

}  // namespace

void SimplePipeline::Render(RenderContext& context, const std::vector<Ref<Camera>>& cameras) {
  // Listeners may end or switch off any camera, at any of its steps. One that is off from the start was asked for.
  std::vector<bool> wasOn;
  for (auto& camera : cameras) wasOn.push_back(camera->IsActiveAndEnabled());
  for (size_t i = 0; i < cameras.size(); ++i) {
    const Ref<Camera>& camera = cameras[i];
    if (!camera || (wasOn[i] && !camera->IsActiveAndEnabled())) continue;
    Rect pixels = camera->GetPixelRect();
    if (pixels.width < 1 || pixels.height < 1) continue;
    CullingResults visible = context.Cull(camera);
    context.SetupCamera(camera);
    if (!camera) continue;
    auto commands = New<CommandBuffer>();
    Clear(*commands, *camera);
    SetLights(*commands, visible);
    context.Execute(*commands);
    context.DrawRenderers(
        visible,
        {.queues = RenderQueueRange::Opaque(), .sorting = SortOpaque, .perObjectData = PerObjectData::Lightmaps});
    if (camera->GetClearFlags() == CameraClear::Skybox) context.DrawSkybox(*camera);
    context.DrawRenderers(visible, {.queues = RenderQueueRange::Transparent(),
                                    .sorting = SortTransparent,
                                    .perObjectData = PerObjectData::Lightmaps});
    context.Submit();
    ApplyImageEffects(context, camera);
  }
}

void SimplePipeline::Clear(CommandBuffer& commands, const Camera& camera) {
  if (camera.GetClearFlags() == CameraClear::Nothing) return;
  // A camera clears its own part of the target alone.
  Rect pixels = camera.GetPixelRect();
  commands.EnableScissorRect(
      {RoundToInt(pixels.x), RoundToInt(pixels.y), RoundToInt(pixels.width), RoundToInt(pixels.height)});
  commands.ClearRenderTarget(true, camera.GetClearFlags() != CameraClear::Depth, camera.GetBackgroundColor());
  commands.DisableScissorRect();
}

void SimplePipeline::SetLights(CommandBuffer& commands, const CullingResults& visible) {
  static const PropertyId count("engine_LightCount"), positions("engine_LightPosition"), colors("engine_LightColor"),
      cones("engine_LightCone"), ambient("engine_AmbientColor"), atCorners("engine_VertexLightCount");
  constexpr size_t kMost = 8;  // as many as the shaders take
  std::vector<Vector4> position, color, cone;
  for (auto& light : visible.lights) {
    if (position.size() == kMost) break;
    bool everywhere = light.type == LightType::Directional;
    Vector3 forward = light.localToWorld.MultiplyVector(Vector3::Forward()).Normalized();
    Vector3 from = everywhere ? -forward : light.localToWorld.GetPosition();
    position.push_back({from.x, from.y, from.z, everywhere ? 0.0f : 1.0f});
    float range = std::max(light.range, 1e-3f);
    color.push_back({light.finalColor.r, light.finalColor.g, light.finalColor.b, 1 / (range * range)});
    cone.push_back({forward.x, forward.y, forward.z,
                    light.type == LightType::Spot ? std::cos(light.spotAngle * kDegToRad / 2) : -2});
  }
  commands.SetGlobal(count, static_cast<int>(position.size()));
  commands.SetGlobal(atCorners, std::max(int(position.size()) - std::max(LightQuality::pixelLightCount, 0), 0));
  commands.SetGlobal(positions, std::move(position));
  commands.SetGlobal(colors, std::move(color));
  commands.SetGlobal(cones, std::move(cone));
  commands.SetGlobalColor(ambient, RenderSettings::Get().ambientLight);
}

RT_CLASS(Skybox, RT_BASES(Component), RT_FIELD(material));
RT_CLASS(SimplePipeline, RT_BASES(RenderPipeline));

}  // namespace rt
