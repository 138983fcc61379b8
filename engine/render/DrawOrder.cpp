#include "engine/render/DrawOrder.h"

#include "engine/render/Camera.h"
#include "engine/render/Renderer.h"
#include "engine/render/SortingLayers.h"

namespace rt {

// It has to agree with the keys by which a RendererList sorts what is transparent.
DrawOrder::DrawOrder(const SceneObject& object, const Camera& camera) : layer(SortingLayers::GetOrder(0)) {
  const Ref<Renderer> renderer = object.GetComponent<Renderer>();
  if (!renderer) return;
  layer = SortingLayers::GetOrder(renderer->GetSortingLayerID());
  order = renderer->GetSortingOrder();
  const std::vector<Renderer*>& active = Renderer::GetActive();
  const auto found = std::ranges::find(active, renderer.Get());
  const Ref<Material> drawn = renderer->GetSharedMaterial();
  if (found == active.end() || !drawn) return;
  const Vector3 center = renderer->GetBounds().center;
  const float distance = camera.GetIsOrthographic() ? -camera.GetWorldToCameraMatrix().MultiplyPoint3x4(center).z
                                                    : Distance(center, camera.GetTransform()->GetPosition());
  queue = drawn->GetRenderQueue();
  nearness = -int64_t(distance * 1024);
  material = drawn->GetInstanceID();
  place = int(found - active.begin());
}

}  // namespace rt
