#include "engine/render/LensFlare.h"

#include "engine/core/Describe.h"
#include "engine/render/Renderer.h"

namespace rt {

RT_CLASS(LensFlare, RT_BASES(Component), RT_FIELD(texture), RT_FIELD(color), RT_FIELD(size));

static std::vector<LensFlare*> active;

void LensFlare::Enter() { active.push_back(this); }
void LensFlare::Leave() { std::erase(active, this); }
const std::vector<LensFlare*>& LensFlare::GetActive() { return active; }

// Returns how far along the sight the flare's object begins, as the bulb of a lamp. What is nearer hides the flare.
static float FindFront(const LensFlare& flare, const Ray& sight, float distance) {
  for (const Ref<Renderer>& part : flare.GetComponentsInChildren<Renderer>())
    if (float enter; Raycast(part->GetBounds(), sight, enter)) distance = std::min(distance, enter);
  return distance * 0.99f;  // depths are rounded
}

void LensFlare::DrawAll(CommandBuffer& commands, const Ref<Material>& material, const Camera& camera,
                        Attenuation attenuation) {
  const Matrix4x4 viewProjection = camera.GetProjectionMatrix() * camera.GetWorldToCameraMatrix();
  const Vector3 eye = camera.GetTransform()->GetPosition();
  for (LensFlare* flare : active) {
    const Ref<Light> light = flare->GetComponent<Light>();
    Vector3 at = flare->GetTransform()->GetPosition();
    if (light && light->type == LightType::Directional)
      at = eye - flare->GetTransform()->GetForward() * (camera.GetFarClipPlane() * 0.99f);
    const Vector4 clip = viewProjection * Vector4{at.x, at.y, at.z, 1};
    const float strength = attenuation(light, camera, (eye - at).Normalized());
    if (clip.w <= 0 || strength <= 0) continue;
    commands.SetGlobalTexture("_FlareTex", flare->texture);
    commands.SetGlobalColor("_FlareColorValue", flare->color * strength);
    commands.SetGlobal("_FlareData0",
                       Vector4{clip.x / clip.w, clip.y / clip.w, flare->size / camera.GetAspect(), flare->size});
    const Ray sight = camera.ViewportPointToRay(camera.WorldToViewportPoint(at));
    const Vector3 front = sight.GetPoint(std::max(FindFront(*flare, sight, Distance(at, sight.origin)), 0.0f));
    const Vector4 nearest = viewProjection * Vector4{front.x, front.y, front.z, 1};
    commands.SetGlobal("_FlareData1", Vector4{nearest.z / nearest.w * 0.5f + 0.5f, 0, 0, 0});
    commands.DrawFullScreen(material, 0);
  }
}

}  // namespace rt
