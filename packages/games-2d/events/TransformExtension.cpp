#include "games-2d/events/TransformExtension.h"

#include "engine/ui/Canvas.h"
#include "engine/ui/ScreenPoint.h"

namespace Kestrum::Framework::ExtensionMethods {
namespace {

using Transform = TransformExtension::Transform;
using Rect = RectTransformExtension::Rect;

// Reads a vector of the object, changes it and writes it back.
template <class T, class V, class F>
void Edit(const rt::Ref<T>& t, V (T::*get)() const, void (T::*set)(V), F change) {
  V value = ((*t).*get)();
  change(value);
  ((*t).*set)(value);
}
template <class F>
void EditPosition(const Transform& t, F change) {
  Edit(t, &rt::Transform::GetPosition, &rt::Transform::SetPosition, change);
}
template <class F>
void EditLocalPosition(const Transform& t, F change) {
  Edit(t, &rt::Transform::GetLocalPosition, &rt::Transform::SetLocalPosition, change);
}
template <class F>
void EditAngles(const Transform& t, F change) {
  Edit(t, &rt::Transform::GetLocalEulerAngles, &rt::Transform::SetLocalEulerAngles, change);
}
template <class F>
void EditScale(const Transform& t, F change) {
  Edit(t, &rt::Transform::GetLocalScale, &rt::Transform::SetLocalScale, change);
}

}  // namespace

void TransformExtension::SetX(const Transform& t, float value) {
  EditPosition(t, [&](auto& v) { v.x = value; });
}
void TransformExtension::SetY(const Transform& t, float value) {
  EditPosition(t, [&](auto& v) { v.y = value; });
}
void TransformExtension::SetZ(const Transform& t, float value) {
  EditPosition(t, [&](auto& v) { v.z = value; });
}
void TransformExtension::SetXY(const Transform& t, float x, float y) {
  EditPosition(t, [&](auto& v) { v = {x, y, v.z}; });
}
void TransformExtension::SetXZ(const Transform& t, float x, float z) {
  EditPosition(t, [&](auto& v) { v = {x, v.y, z}; });
}
void TransformExtension::SetLocalX(const Transform& t, float value) {
  EditLocalPosition(t, [&](auto& v) { v.x = value; });
}
void TransformExtension::SetLocalY(const Transform& t, float value) {
  EditLocalPosition(t, [&](auto& v) { v.y = value; });
}
void TransformExtension::SetLocalZ(const Transform& t, float value) {
  EditLocalPosition(t, [&](auto& v) { v.z = value; });
}
void TransformExtension::SetLocalXY(const Transform& t, float x, float y) {
  EditLocalPosition(t, [&](auto& v) { v = {x, y, v.z}; });
}
void TransformExtension::SetLocalAngleX(const Transform& t, float value) {
  EditAngles(t, [&](auto& v) { v.x = value; });
}
void TransformExtension::SetLocalAngleY(const Transform& t, float value) {
  EditAngles(t, [&](auto& v) { v.y = value; });
}
void TransformExtension::SetLocalAngleZ(const Transform& t, float value) {
  EditAngles(t, [&](auto& v) { v.z = value; });
}
void TransformExtension::SetLocalScaleX(const Transform& t, float value) {
  EditScale(t, [&](auto& v) { v.x = value; });
}
void TransformExtension::SetLocalScaleY(const Transform& t, float value) {
  EditScale(t, [&](auto& v) { v.y = value; });
}
void TransformExtension::SetLocalScaleZ(const Transform& t, float value) {
  EditScale(t, [&](auto& v) { v.z = value; });
}

int TransformExtension::GetActiveChildCount(const Transform& t) {
  return int(
      std::ranges::count_if(t->GetChildren(), [](auto& child) { return child->GetSceneObject()->GetActiveSelf(); }));
}

std::string TransformExtension::GetPath(const Transform& t) {
  std::string path = t->GetName();
  for (Transform up = t->GetParent(); up; up = up->GetParent()) path = up->GetName() + "/" + path;
  return path;
}

int TransformExtension::IndexInParent(const Transform& t) { return t->GetParent() ? t->GetSiblingIndex() : -1; }

void TransformExtension::SetActiveInChildren(const Transform& t, bool value) {
  for (const Transform& child : std::vector(t->GetChildren())) child->GetSceneObject()->SetActive(value);
}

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

rt::Ref<rt::LuaTable> TransformExtension::GetLuaTable(const Transform& t, const Name& name) {
  return SceneObjectExtension::GetLuaTable(t->GetSceneObject(), name);
}
TransformExtension::Tables TransformExtension::GetLuaTables(const Transform& t, const Name& name) {
  return SceneObjectExtension::GetLuaTables(t->GetSceneObject(), name);
}
rt::Ref<rt::LuaTable> TransformExtension::GetLuaTableInChildren(const Transform& t, const Name& name) {
  return SceneObjectExtension::GetLuaTableInChildren(t->GetSceneObject(), name, false);
}
TransformExtension::Tables TransformExtension::GetLuaTablesInChildren(const Transform& t, const Name& name) {
  return SceneObjectExtension::GetLuaTablesInChildren(t->GetSceneObject(), name, false);
}
rt::Ref<rt::LuaTable> TransformExtension::GetLuaTableInParent(const Transform& t, const Name& name) {
  return SceneObjectExtension::GetLuaTableInParent(t->GetSceneObject(), name, false);
}
TransformExtension::Tables TransformExtension::GetLuaTablesInParent(const Transform& t, const Name& name) {
  return SceneObjectExtension::GetLuaTablesInParent(t->GetSceneObject(), name, false);
}

bool TransformExtension::IsInCamera(const Transform& t, float width, float height, rt::Vector2 anchor,
                                    const rt::Ref<rt::Camera>& camera) {
  const float h = camera->GetOrthographicSize(), w = h * camera->GetAspect();
  const rt::Vector3 c = camera->GetTransform()->GetPosition(), p = t->GetPosition();
  const float left = p.x - anchor.x * width, bottom = p.y - anchor.y * height;
  return c.x + w >= left && left + width >= c.x - w && c.y + h >= bottom && bottom + height >= c.y - h;
}

void RectTransformExtension::CopyFrom(const Rect& t, const Rect& other) {
  t->SetAnchors(other->GetAnchorMin(), other->GetAnchorMax());
  t->SetPivot(other->GetPivot());
  t->SetLocalScale(other->GetLocalScale());
  t->SetSizeDelta(other->GetSizeDelta());
  t->SetAnchoredPosition3D(other->GetAnchoredPosition3D());
}

void RectTransformExtension::SetLeft(const Rect& t, float left) { t->SetOffsetMin({left, t->GetOffsetMin().y}); }
void RectTransformExtension::SetRight(const Rect& t, float right) { t->SetOffsetMax({-right, t->GetOffsetMax().y}); }
void RectTransformExtension::SetTop(const Rect& t, float top) { t->SetOffsetMax({t->GetOffsetMax().x, -top}); }
void RectTransformExtension::SetBottom(const Rect& t, float bottom) { t->SetOffsetMin({t->GetOffsetMin().x, bottom}); }
void RectTransformExtension::SetAnchoredX(const Rect& t, float x) {
  t->SetAnchoredPosition({x, t->GetAnchoredPosition().y});
}
void RectTransformExtension::SetAnchoredY(const Rect& t, float y) {
  t->SetAnchoredPosition({t->GetAnchoredPosition().x, y});
}
void RectTransformExtension::SetWidth(const Rect& t, float x) { t->SetSizeDelta({x, t->GetSizeDelta().y}); }
void RectTransformExtension::SetHeight(const Rect& t, float y) { t->SetSizeDelta({t->GetSizeDelta().x, y}); }

rt::Rect RectTransformExtension::GetScreenRect(const Rect& t) {
  const auto canvas = t->GetRoot()->GetComponent<rt::Canvas>();
  if (!canvas) throw rt::InvalidOperationException(t->GetName() + " lies below no canvas");
  const auto corners = t->GetWorldCorners();
  const rt::Vector2 low = rt::WorldToScreenPoint(canvas->GetEventCamera(), corners[0]);
  const rt::Vector2 high = rt::WorldToScreenPoint(canvas->GetEventCamera(), corners[2]);
  return {low.x, low.y, high.x - low.x, high.y - low.y};
}

void SpriteExtension::InjectVertexBlendWeights(const Sprite& sprite, const Sprite& ref) {
  const std::vector<rt::BoneWeight>& weights = ref->GetMesh()->boneWeights;
  if (weights.empty()) throw rt::InvalidOperationException("The sprite " + ref->GetName() + " has no bone weights");
  std::vector<rt::BoneWeight> repeated(size_t(sprite->GetMesh()->GetVertexCount()));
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
    case VertexAttribute::BlendWeight:
      return InjectVertexBlendWeights(sprite, ref);
    default:
      return;
  }
}

void SpriteExtension::InjectBoneVertexProperty(const Sprite& sprite, const Sprite& ref, int type) {
  const bool isKind = type >= 0 && type <= int(VertexAttribute::BlendIndices);
  InjectBoneVertexProperty(sprite, ref, isKind ? VertexAttribute(type) : VertexAttribute::Position);
}

}  // namespace Kestrum::Framework::ExtensionMethods
