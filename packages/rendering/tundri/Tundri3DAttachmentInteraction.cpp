// What moves an attachment's elements, and how they are found.
#include "engine/scene/TransformAccessArray.h"
#include "rendering/corvane/core/Core.h"
#include "rendering/corvane/core/ShapeExtensions.h"
#include "rendering/corvane/core/VectorExtensions.h"
#include "rendering/tundri/Surface.h"
#include "rendering/tundri/Tundri3DAttachment.h"

namespace Kestrum::Tundri3D {
namespace {

bool Crosses(const rt::Ray& ray, const rt::Bounds& box) {
  float distance;
  return ::Corvane::Math::Box3D(box).RayTest(ray, distance);
}

// Strands are tiny, so they are enlarged to where the tolerances of triangles are harmless.
bool Crosses(const rt::Ray& ray, const Surface& strand, const rt::Bounds& box) {
  // Brings the longest side to 100, so a strand of 0.02 is enlarged 5000 times. The ray's origin
  // must be scaled alike, while its direction stays the same.
  const float scale = 100 / ::Corvane::Vector3Extension::MaxValue(box.GetSize());
  float distance;
  for (int i = 0; i < strand.GetTriangleCount(); ++i) {
    if ((strand.GetTriangle(i) * scale).Raycast({ray.origin * scale, ray.direction}, distance)) return true;
  }
  return false;
}

rt::Color ColorOf(const Element& element) { return {element.color.x, element.color.y, element.color.z, 1}; }

}  // namespace

std::vector<Tundri3DAttachment::Wind> Tundri3DAttachment::FindWinds() {
  // Empty references go first, as the loop below reads through each one. This shortens the
  // attachment's own list.
  std::erase_if(m_SceneWindFields, [](const auto& field) { return !field; });
  std::vector<Wind> winds;
  for (const auto& field : m_SceneWindFields)
    winds.push_back({field->GetTransform()->GetRotation(), field->GetTransform()->GetPosition(), field->GetRadius()});
  return winds;
}

void Tundri3DAttachment::ApplyWind() {
  // Remembers what was applied, so that OnLateFrame() can tell when a field has moved, come or
  // gone.
  m_Winds = FindWinds();
  const int count = int(m_Winds.size());
  if (count == 0) return;
  std::vector<rt::Quaternion> rotations;
  for (const Wind& wind : m_Winds) rotations.push_back(wind.rotation);
  // One buffer serves all elements, which is why the job below runs inline: parallel runs would
  // overwrite each other's weights.
  std::vector<float> weights(count);
  auto UpdateWindJob = [&](int i) {
    Element& element = m_Elements[i];
    for (int k = 0; k < count; ++k) {
      const rt::Vector3 way = element.objectToWorld.GetPosition() - m_Winds[k].position;
      // The weight is 1 at the field's centre, 0.75 at half the radius, and 0 from the radius on.
      weights[k] = 1 - std::min(1.0f, way.SqrMagnitude() / (m_Winds[k].radius * m_Winds[k].radius));
    }
    // Out of reach of several fields, an element keeps the wind rotation it has.
    if (count > 1 && std::ranges::max(weights) == 0) return;
    // Uses worldToObject, so that matrix must be up to date before the wind is applied.
    element.wind_rotation =
        ::Corvane::QuaternionExtension::Average(rotations, weights, count) * element.worldToObject.GetRotation();
  };
  rt::RunInline(UpdateWindJob, m_ElementCount);
}

void Tundri3DAttachment::Touch(rt::Vector3 center, float radius, float strength, std::vector<int>* touched) {
  // Written as a negation so that NaN is turned away too, like the distance test in the job.
  if (!(strength >= 0.000001f)) return;
  // Jobs cannot append to one list together, so each marks its own place. The list is filled
  // afterwards, in ascending order.
  const rt::ScopedArray<bool> isTouched(m_ElementCount);
  auto TouchJob = [&](int i) {
    Element& element = m_Elements[i];
    const rt::Vector3 local = element.worldToObject.MultiplyPoint3x4(center);
    const float distance = local.Magnitude();
    if (!(distance < radius)) return;
    // The push grows from nothing at the tuft's root to the full strength at the sphere's edge.
    // With radius 0.5, strength 0.8 and the centre at x = 0.25, the target is -0.4, and an unbent
    // tuft moves to -0.32 at once. The tiny addend prevents a division by zero when the centre is
    // on the root.
    const rt::Vector2 target = -rt::Vector2{local.x, local.z} / (distance + 1e-9f) * strength * (distance / radius);
    element.bend = rt::Lerp(element.bend, target, strength);
    isTouched[i] = true;
  };
  ::Corvane::Core::RunParallel(TouchJob, m_ElementCount);
  for (int i = 0; touched && i < m_ElementCount; ++i) {
    if (isTouched[i]) touched->push_back(i);
  }
}

bool Tundri3DAttachment::RayTest(const rt::Ray& ray, RayTestPayload& payload) const {
  payload.elementIndex = -1;
  // The box dates from the last Prepare(), so elements added since then may be missed until it has
  // run.
  if (!Crosses(ray, m_Bounds)) return false;
  for (int i = 0; i < m_ElementCount; ++i) {
    const Element& element = m_Elements[i];
    // The ray goes into the tuft's own space, because the mesh and its box are stored there and
    // serve all tufts that share them.
    const auto local = rt::Ray::Towards(element.worldToObject.MultiplyPoint3x4(ray.origin),
                                        element.worldToObject.MultiplyVector(ray.direction));
    const rt::Bounds& box = m_MeshBounds[element.meshId];
    // The order matters for speed: Surface copies the whole mesh, so it is made only for tufts
    // whose box is hit.
    if (!Crosses(local, box) || !Crosses(local, Surface(*m_RawMeshes[element.meshId]), box)) continue;
    payload.elementIndex = i;
    return true;
  }
  return false;
}

bool Tundri3DAttachment::SphereTest(rt::Vector3 center, float radius, std::vector<int>& found) const {
  found.clear();
  if (!::Corvane::BoundsExtension::IsOverlapSphere(m_Bounds, {center.x, center.y, center.z, radius})) return false;
  for (int i = 0; i < m_ElementCount; ++i) {
    if (Distance(m_Elements[i].objectToWorld.GetPosition(), center) <= radius) found.push_back(i);
  }
  return !found.empty();
}

const rt::Ref<Tundri3DElement>& Tundri3DAttachment::GetSceneElement(int index) const {
  // The limit is the number of slots, not of elements, so a spare slot passes and gives an empty
  // reference.
  rt::CheckRange(index, 1, m_SceneElements.size());
  return m_SceneElements[index];
}

void Tundri3DAttachment::CreateSceneElements() {
  // Without elements the fur does not start to follow, and m_DynamicLocation stays as it was.
  if (m_ElementCount == 0) return;
  for (int i = 0; i < m_ElementCount; ++i) {
    // Makes repeated calls harmless: Create() calls this for its new elements, and the earlier
    // ones keep their objects.
    if (m_SceneElements[i]) continue;
    const auto object = rt::New<rt::SceneObject>("Element");
    const rt::Matrix4x4& place = m_Elements[i].objectToWorld;
    object->GetTransform()->SetPositionAndRotation(place.GetPosition(), place.GetRotation());
    object->GetTransform()->SetParent(GetTransform());
    m_SceneElements[i] = object->AddComponent<Tundri3DElement>();
    m_SceneElements[i]->SetBaseColor(ColorOf(m_Elements[i]));
    m_SceneElements[i]->SetMapIndex(m_Elements[i].mapIndex);
  }
  m_DynamicLocation = true;
}

// Those that were left when the fur was hidden, or have come with a copy. The elements that code had added are gone.
void Tundri3DAttachment::FindSceneElements() {
  for (const auto& found : GetComponentsInChildren<Tundri3DElement>(true)) {
    // Looks at direct children only, so elements further down, such as those of another fur on a
    // child, are left alone.
    if (found->GetTransform()->GetParent() != GetTransform()) continue;
    const int index = found->GetMapIndex();
    // An index of -1 comes from code, one past the count from a longer map, and a taken slot from
    // a duplicate. Such objects are destroyed.
    if (index >= 0 && index < m_ElementCount && !m_SceneElements[index])
      m_SceneElements[index] = found;
    else
      rt::Destroy(found->GetSceneObject());
  }
  // Colours kept in the scene replace those of the map. This must happen before
  // CreateSceneElements() gives the remaining slots objects in the map's colours.
  ReadElementFromScene();
}

void Tundri3DAttachment::ClearSceneElements() {
  DestroySceneElements();
  // The tufts remain where they were last. Rebuild() leaves this flag alone, so there the objects
  // are made anew.
  m_DynamicLocation = false;
}
void Tundri3DAttachment::DestroySceneElements() {
  for (rt::Ref<Tundri3DElement>& slot : m_SceneElements) {
    const auto element = std::exchange(slot, nullptr);
    if (!element) continue;
    element->GetTransform()->SetParent(nullptr);  // It is there until the frame ends, and nobody's element any more.
    rt::Destroy(element->GetSceneObject());
  }
}

void Tundri3DAttachment::ReadElementFromScene() {
  for (int i = 0; m_DynamicLocation && i < m_ElementCount; ++i) {
    if (!m_SceneElements[i]) continue;
    const rt::Color color = m_SceneElements[i]->GetBaseColor();
    m_Elements[i].color = {color.r, color.g, color.b};
  }
}
void Tundri3DAttachment::WriteElementToScene() {
  for (int i = 0; m_DynamicLocation && i < m_ElementCount; ++i) {
    if (m_SceneElements[i]) m_SceneElements[i]->SetBaseColor(ColorOf(m_Elements[i]));
  }
}

void Tundri3DAttachment::UpdateLocation() {
  if (!m_DynamicLocation || m_ElementCount == 0) return;
  // Has one entry for each element, even for an empty slot, so that the job's index fits
  // m_Elements.
  std::vector<rt::Ref<rt::Transform>> transforms(m_ElementCount);
  for (int i = 0; i < m_ElementCount; ++i) {
    if (m_SceneElements[i]) transforms[i] = m_SceneElements[i]->GetTransform();
  }
  auto UpdateLocationJob = [this](int i, const rt::Transform& transform) {
    Element& element = m_Elements[i];
    element.objectToWorld = transform.GetLocalToWorldMatrix();
    element.worldToObject = transform.GetWorldToLocalMatrix();
    // This discards the wind of the last frame, so ApplyWind() has to follow below even when no
    // field has moved.
    element.wind_rotation = transform.GetLocalRotation();
    element.UpdateNoise(m_PositionNoiseDensity, m_PositionNoiseStrength);
    element.UpdateBounds(m_MeshBounds);
  };
  const rt::TransformAccessArray access(transforms);
  // Waits for the jobs, since they write the matrices that ApplyWind() reads next.
  access.ScheduleReadOnly(UpdateLocationJob, ::Corvane::Core::ComputeInnerloopBatchCount(m_ElementCount)).Complete();
  m_DirtyBounds = true;
  ApplyWind();
}

}  // namespace Kestrum::Tundri3D
