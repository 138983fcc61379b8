/*
 * Does the work behind the scene helpers for transforms, interface rectangles and sprites. The
 * functions keep no state of their own: they read the engine objects passed in and write results
 * straight back to them or return them. The tree functions go through direct children and call
 * themselves where deeper levels count. For sprites, a numeric kind is first turned into a
 * VertexAttribute, which then picks the mesh data to copy, with weights going through
 * InjectVertexBlendWeights.
 */
#include "games-2d/events/TransformExtension.h"

#include "engine/ui/Canvas.h"
#include "engine/ui/ScreenPoint.h"

namespace Kestrum::Framework::ExtensionMethods {

int TransformExtension::GetActiveChildCount(const Transform& t) {
  return int(
      std::ranges::count_if(t->GetChildren(), [](auto& child) { return child->GetSceneObject()->GetActiveSelf(); }));
}

std::string TransformExtension::GetPath(const Transform& t) {
  std::string path = t->GetName();
  // Each parent is put in front: "Ball" becomes "Arena/Ball", then "Root/Arena/Ball". There is no
  // leading slash.
  for (Transform up = t->GetParent(); up; up = up->GetParent()) path = up->GetName() + "/" + path;
  return path;
}

int TransformExtension::IndexInParent(const Transform& t) { return t->GetParent() ? t->GetSiblingIndex() : -1; }

void TransformExtension::SetActiveInChildren(const Transform& t, bool value) {
  // Walks a copy of the child list, since switching an object on or off can run scripts that add,
  // move or remove children.
  for (const Transform& child : std::vector(t->GetChildren())) child->GetSceneObject()->SetActive(value);
}

// Order and number of children count: A, B does not equal B, A. The names of the two starting
// transforms are not compared, and two without children are equal.
bool TransformExtension::EqualsInHierarchy(const Transform& t, const Transform& other) {
  return std::ranges::equal(t->GetChildren(), other->GetChildren(), [](const Transform& a, const Transform& b) {
    return a->GetName() == b->GetName() && EqualsInHierarchy(a, b);
  });
}

void TransformExtension::DestroyChildren(const Transform& t) {
  for (const Transform& child : t->GetChildren()) rt::Destroy(child->GetSceneObject());
}

void TransformExtension::SetChildrenLayer(const Transform& t, const std::optional<std::vector<Transform>>& transforms,
                                          int layer) {
  for (const Transform& child : t->GetChildren()) {
    child->GetSceneObject()->SetLayer(layer);
    SetChildrenLayer(child, transforms, layer);
  }
}

bool TransformExtension::IsInCamera(const Transform& t, float width, float height, rt::Vector2 anchor,
                                    const rt::Ref<rt::Camera>& camera) {
  // The orthographic size is half the height of the view. With size 5 and aspect 2 a camera at x 0
  // sees -10 to 10. A box 4 wide with anchor 0.5 at x 12 has its left edge at 10 and just counts;
  // at x 13 it does not. Depth and rotation play no part.
  const float h = camera->GetOrthographicSize(), w = h * camera->GetAspect();
  const rt::Vector3 c = camera->GetTransform()->GetPosition(), p = t->GetPosition();
  const float left = p.x - anchor.x * width, bottom = p.y - anchor.y * height;
  return c.x + w >= left && left + width >= c.x - w && c.y + h >= bottom && bottom + height >= c.y - h;
}

void RectTransformExtension::CopyFrom(const Rect& t, const Rect& other) {
  // Anchors and pivot go first, because size delta and anchored position are measured against
  // them.
  t->SetAnchors(other->GetAnchorMin(), other->GetAnchorMax());
  t->SetPivot(other->GetPivot());
  t->SetLocalScale(other->GetLocalScale());
  t->SetSizeDelta(other->GetSizeDelta());
  t->SetAnchoredPosition3D(other->GetAnchoredPosition3D());
}

rt::Rect RectTransformExtension::GetScreenRect(const Rect& t) {
  const auto canvas = t->GetRoot()->GetComponent<rt::Canvas>();
  if (!canvas) throw rt::InvalidOperationException(t->GetName() + " lies below no canvas");
  const auto corners = t->GetWorldCorners();
  // Corners 0 and 2 lie opposite each other. Points (100, 50) and (300, 150) give a rectangle at
  // (100, 50), 200 wide and 100 high.
  const rt::Vector2 low = rt::WorldToScreenPoint(canvas->GetEventCamera(), corners[0]);
  const rt::Vector2 high = rt::WorldToScreenPoint(canvas->GetEventCamera(), corners[2]);
  return {low.x, low.y, high.x - low.x, high.y - low.y};
}

void SpriteExtension::InjectVertexBlendWeights(const Sprite& sprite, const Sprite& ref) {
  const std::vector<rt::BoneWeight>& weights = ref->GetMesh()->boneWeights;
  // An empty list must stop here, as the remainder below would divide by zero.
  if (weights.empty()) throw rt::InvalidOperationException("The sprite " + ref->GetName() + " has no bone weights");
  std::vector<rt::BoneWeight> repeated(size_t(sprite->GetMesh()->GetVertexCount()));
  // Four weights on six vertices are taken as 0, 1, 2, 3, 0, 1. With fewer vertices than weights,
  // the rest are left out.
  for (size_t i = 0; i < repeated.size(); ++i) repeated[i] = weights[i % weights.size()];
  sprite->GetMesh()->boneWeights = std::move(repeated);
}

void SpriteExtension::InjectBoneVertexProperty(const Sprite& sprite, const Sprite& ref, VertexAttribute type) {
  const rt::Ref<rt::Mesh> mesh = sprite->GetMesh(), other = ref->GetMesh();
  switch (type) {
    case VertexAttribute::Position:
      if (mesh->GetVertexCount() != other->GetVertexCount())
        throw rt::ArgumentException("The sprites have different numbers of vertices", "ref");
      return mesh->SetVertices(other->GetVertices());
    case VertexAttribute::Tangent:
      return mesh->SetTangents(other->GetTangents());
    // Weights need no equal vertex counts, since they are repeated or cut to fit.
    case VertexAttribute::BlendWeight:
      return InjectVertexBlendWeights(sprite, ref);
    default:
      return;
  }
}

void SpriteExtension::InjectBoneVertexProperty(const Sprite& sprite, const Sprite& ref, int type) {
  // The range is checked before the cast. 12 gives BlendWeight and 13 BlendIndices, which copies
  // nothing, while -1 and 14 become Position and so throw if the vertex counts differ.
  const bool isKind = type >= 0 && type <= int(VertexAttribute::BlendIndices);
  InjectBoneVertexProperty(sprite, ref, isKind ? VertexAttribute(type) : VertexAttribute::Position);
}

}  // namespace Kestrum::Framework::ExtensionMethods
