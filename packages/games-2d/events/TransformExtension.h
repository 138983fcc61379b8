#pragma once
#include "engine/graphics/Sprite.h"
#include "engine/render/Camera.h"
#include "engine/ui/RectTransform.h"
#include "games-2d/events/SceneObjectExtension.h"

// Short ways for scripts to do common work on a scene. Every function takes the object that it is about first; scripts
// call them as its methods.
namespace Kestrum::Framework::ExtensionMethods {

class TransformExtension {
 public:
  using Transform = rt::Ref<rt::Transform>;

  // These set single coordinates in the world and keep the others.
  static void SetX(const Transform& t, float value) { EditPosition(t, &rt::Vector3::x, value); }
  static void SetY(const Transform& t, float value) { EditPosition(t, &rt::Vector3::y, value); }
  static void SetZ(const Transform& t, float value) { EditPosition(t, &rt::Vector3::z, value); }
  static void SetXY(const Transform& t, float x, float y) { t->SetPosition({x, y, t->GetPosition().z}); }
  static void SetXY(const Transform& t, rt::Vector2 xy) { SetXY(t, xy.x, xy.y); }
  static void SetXZ(const Transform& t, float x, float z) { t->SetPosition({x, t->GetPosition().y, z}); }
  static void SetXZ(const Transform& t, rt::Vector2 xz) { SetXZ(t, xz.x, xz.y); }
  static void SetXZ(const Transform& t, rt::Vector3 position) { SetXZ(t, position.x, position.z); }
  static void SetXYZ(const Transform& t, float x, float y, float z) { t->SetPosition({x, y, z}); }
  // These set the local position, the local angles in degrees, and the local scale.
  static void SetLocalX(const Transform& t, float value) { EditLocalPosition(t, &rt::Vector3::x, value); }
  static void SetLocalY(const Transform& t, float value) { EditLocalPosition(t, &rt::Vector3::y, value); }
  static void SetLocalZ(const Transform& t, float value) { EditLocalPosition(t, &rt::Vector3::z, value); }
  static void SetLocalXY(const Transform& t, float x, float y) { t->SetLocalPosition({x, y, t->GetLocalPosition().z}); }
  static void SetLocalXYZ(const Transform& t, float x, float y, float z) { t->SetLocalPosition({x, y, z}); }
  static void SetLocalAngleX(const Transform& t, float value) { EditLocalEulerAngles(t, &rt::Vector3::x, value); }
  static void SetLocalAngleY(const Transform& t, float value) { EditLocalEulerAngles(t, &rt::Vector3::y, value); }
  static void SetLocalAngleZ(const Transform& t, float value) { EditLocalEulerAngles(t, &rt::Vector3::z, value); }
  static void SetLocalAngleXYZ(const Transform& t, float x, float y, float z) { t->SetLocalEulerAngles({x, y, z}); }
  static void SetLocalScaleX(const Transform& t, float value) { EditLocalScale(t, &rt::Vector3::x, value); }
  static void SetLocalScaleY(const Transform& t, float value) { EditLocalScale(t, &rt::Vector3::y, value); }
  static void SetLocalScaleZ(const Transform& t, float value) { EditLocalScale(t, &rt::Vector3::z, value); }
  static void SetLocalScaleXYZ(const Transform& t, float x, float y, float z) { t->SetLocalScale({x, y, z}); }

  // Counts the children that are switched on themselves, whatever their parents are.
  static int GetActiveChildCount(const Transform& t);
  // Returns the names from the root down, with "/" between them.
  static std::string GetPath(const Transform& t);
  // Returns -1 without a parent.
  static int IndexInParent(const Transform& t);
  static void SetActiveInChildren(const Transform& t, bool value);
  // Tells whether the same names stand in the same places below both.
  static bool EqualsInHierarchy(const Transform& t, const Transform& other);
  static void DestroyChildren(const Transform& t);
  // Puts all below the transform on the layer, and not itself. The second argument does nothing.
  static void SetChildrenLayer(const Transform& t, const std::optional<std::vector<Transform>>& transforms, int layer);

  // As those of SceneObjectExtension, without inactive objects.
  using Name = SceneObjectExtension::Name;
  using Table = SceneObjectExtension::Table;
  using Tables = SceneObjectExtension::Tables;
  static Table GetLuaTable(const Transform& t, const Name& name) {
    return SceneObjectExtension::GetLuaTable(t->GetSceneObject(), name);
  }
  static Tables GetLuaTables(const Transform& t, const Name& name) {
    return SceneObjectExtension::GetLuaTables(t->GetSceneObject(), name);
  }
  static Table GetLuaTableInChildren(const Transform& t, const Name& name) {
    return SceneObjectExtension::GetLuaTableInChildren(t->GetSceneObject(), name, false);
  }
  static Tables GetLuaTablesInChildren(const Transform& t, const Name& name) {
    return SceneObjectExtension::GetLuaTablesInChildren(t->GetSceneObject(), name, false);
  }
  static Table GetLuaTableInParent(const Transform& t, const Name& name) {
    return SceneObjectExtension::GetLuaTableInParent(t->GetSceneObject(), name, false);
  }
  static Tables GetLuaTablesInParent(const Transform& t, const Name& name) {
    return SceneObjectExtension::GetLuaTablesInParent(t->GetSceneObject(), name, false);
  }

  // Tells whether an orthographic camera sees a box of that size, whose anchor (a share of the size) is the transform.
  // Touching its edge is enough.
  static bool IsInCamera(const Transform& t, float width, float height, rt::Vector2 anchor,
                         const rt::Ref<rt::Camera>& camera);

  // These return the first T on an object of that name, on the transform or below it, or none.
  template <class T>
  static rt::Ref<T> GetComponentInChildrenWithName(const Transform& t, const std::string& name) {
    return FindNamed<T>(t, name, false);
  }
  template <class T>
  static rt::Ref<T> GetComponentInChildrenWithNameIncludeAll(const Transform& t, const std::string& name) {
    return FindNamed<T>(t, name, true);
  }
  // Returns the T of each direct child that has one.
  template <class T>
  static std::vector<rt::Ref<T>> GetComponentsInFirstHierarchyChildren(const Transform& t, bool includeInactive) {
    std::vector<rt::Ref<T>> found;
    for (const Transform& child : t->GetChildren()) {
      if (!includeInactive && !child->GetSceneObject()->GetActiveSelf()) continue;
      if (rt::Ref<T> component = child->template GetComponent<T>()) found.push_back(std::move(component));
    }
    return found;
  }

 private:
  // Changes one coordinate of a vector of the transform.
  template <auto get, auto set>
  static void Edit(const Transform& t, float rt::Vector3::*coordinate, float value) {
    rt::Vector3 vector = ((*t).*get)();
    vector.*coordinate = value;
    ((*t).*set)(vector);
  }
  static constexpr auto EditPosition = &Edit<&rt::Transform::GetPosition, &rt::Transform::SetPosition>;
  static constexpr auto EditLocalPosition = &Edit<&rt::Transform::GetLocalPosition, &rt::Transform::SetLocalPosition>;
  static constexpr auto EditLocalEulerAngles =
      &Edit<&rt::Transform::GetLocalEulerAngles, &rt::Transform::SetLocalEulerAngles>;
  static constexpr auto EditLocalScale = &Edit<&rt::Transform::GetLocalScale, &rt::Transform::SetLocalScale>;
  template <class T>
  static rt::Ref<T> FindNamed(const Transform& t, const std::string& name, bool includeInactive) {
    for (rt::Ref<T>& component : t->template GetComponentsInChildren<T>(includeInactive)) {
      if (component->GetName() == name) return component;
    }
    return nullptr;
  }
};

class RectTransformExtension {
 public:
  using Rect = rt::Ref<rt::RectTransform>;

  // Copies placement, size and scale.
  static void CopyFrom(const Rect& t, const Rect& other);
  // These set the distance of an edge from its anchor, counted inwards.
  static void SetLeft(const Rect& t, float left) { t->SetOffsetMin({left, t->GetOffsetMin().y}); }
  static void SetRight(const Rect& t, float right) { t->SetOffsetMax({-right, t->GetOffsetMax().y}); }
  static void SetTop(const Rect& t, float top) { t->SetOffsetMax({t->GetOffsetMax().x, -top}); }
  static void SetBottom(const Rect& t, float bottom) { t->SetOffsetMin({t->GetOffsetMin().x, bottom}); }
  static void SetAnchoredX(const Rect& t, float x) { t->SetAnchoredPosition({x, t->GetAnchoredPosition().y}); }
  static void SetAnchoredY(const Rect& t, float y) { t->SetAnchoredPosition({t->GetAnchoredPosition().x, y}); }
  static void SetWidth(const Rect& t, float x) { t->SetSizeDelta({x, t->GetSizeDelta().y}); }
  static void SetHeight(const Rect& t, float y) { t->SetSizeDelta({t->GetSizeDelta().x, y}); }
  // Returns the element's pixels on the screen. Its root must be a canvas.
  static rt::Rect GetScreenRect(const Rect& t);
};

// What the vertices of a sprite's mesh carry.
enum class VertexAttribute {
  Position,
  Normal,
  Tangent,
  Color,
  TexCoord0,
  TexCoord1,
  TexCoord2,
  TexCoord3,
  TexCoord4,
  TexCoord5,
  TexCoord6,
  TexCoord7,
  BlendWeight,
  BlendIndices
};
RT_ENUM(VertexAttribute, Position, Normal, Tangent, Color, TexCoord0, TexCoord1, TexCoord2, TexCoord3, TexCoord4,
        TexCoord5, TexCoord6, TexCoord7, BlendWeight, BlendIndices)

// Gives a sprite's mesh what another one has.
class SpriteExtension {
 public:
  using Sprite = rt::Ref<rt::Sprite>;

  // The other one's weights are repeated for as many vertices as there are. Throws when it has none.
  static void InjectBoneWeights(const Sprite& sprite, const Sprite& ref) { InjectVertexBlendWeights(sprite, ref); }
  static void InjectVertexBlendWeights(const Sprite& sprite, const Sprite& ref);
  // Copies positions, tangents or weights; other kinds do nothing. Both need the same number of vertices for the first
  // two.
  static void InjectBoneVertexProperty(const Sprite& sprite, const Sprite& ref, VertexAttribute type);
  // A number that stands for no kind counts as Position.
  static void InjectBoneVertexProperty(const Sprite& sprite, const Sprite& ref, int type);
};

class ObjectExtension {
 public:
  // Tells whether the object is none or destroyed.
  static bool IsNull(const rt::Ref<rt::EngineObject>& o) { return !o; }
};

}  // namespace Kestrum::Framework::ExtensionMethods
