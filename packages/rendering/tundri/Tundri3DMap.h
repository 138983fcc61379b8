#pragma once
#include "engine/graphics/Mesh.h"
#include "engine/scene/EditorHooks.h"
#include "engine/scene/Transform.h"
#include "engine/scene/content/DataAsset.h"

// What authors make for an attachment of fur: where its tufts stand, what blows on them, and handles for single ones.
namespace Kestrum::Tundri3D {

class Tundri3DMap : public rt::DataAsset {
  RT_OBJECT(Tundri3DMap)
  struct Element {
    RT_RECORD(Element)
    rt::Vector3 position;
    rt::Quaternion rotation = rt::Quaternion::Identity();
    rt::Vector3 color;
    rt::Vector3 lightmap;  // The baked light at the root, in linear colours.
    int meshIndex = 0;
  };

  rt::Space ElementSpace = rt::Space::World;
  std::vector<rt::Ref<rt::Mesh>> Meshes;
  std::vector<Element> Elements;
  // Up to version 0 the elements' colours count as black.
  int Version = -1;
};

// Wind along the object's forward direction, equally strong everywhere. Where several reach a tuft, those whose middle is
// near count more.
class Tundri3DWindField : public rt::Component, public rt::IEditorHooks {
  RT_OBJECT(Tundri3DWindField)
  float GetRadius() const { return m_Radius; }
  void SetRadius(float radius) { m_Radius = std::max(radius, 0.001f); }
  void OnDrawGizmosSelected() override;

 private:
  float m_Radius = 10;
};

// Stands on the scene object that one tuft follows.
class Tundri3DElement : public rt::Component {
  RT_OBJECT(Tundri3DElement)
  rt::Color GetBaseColor() const { return m_BaseColor; }
  void SetBaseColor(rt::Color color) { m_BaseColor = color; }
  // The number of its tuft in the map, or -1.
  int GetMapIndex() const { return m_MapIndex; }
  void SetMapIndex(int index) { m_MapIndex = index; }

 private:
  rt::Color m_BaseColor = rt::Color::White();
  int m_MapIndex = -1;
};

}  // namespace Kestrum::Tundri3D
