#pragma once
#include "engine/core/Event.h"
#include "engine/physics/MeshCollider.h"
#include "play/candy-floss/CandyFlossFreeUnit.h"
#include "play/candy-floss/CandyFlossSegmentMesh.h"

namespace App::Main::TinyModule::CandyFloss {

// A layer of the ball. It winds up the strands that are bound to it, and hands what does not fit to the next layer out.
// Once it has been disabled it takes no more, and the strands that it was winding are destroyed: a ball that was hidden
// is empty.
class CandyFlossSegmentUnit : public rt::Behaviour {
  RT_OBJECT(CandyFlossSegmentUnit)
  rt::Event<const rt::Ref<rt::SceneObject>&> OnBindFreeUnit;

  // The object needs a MeshFilter and a MeshRenderer with a material.
  void Initialize(const rt::Ref<rt::Mesh>& mesh, int32_t segments, float radius,
                  const rt::Ref<CandyFlossSegmentUnit>& super);
  rt::Ref<rt::MeshRenderer> GetRenderer() const { return GetComponent<rt::MeshRenderer>(); }
  bool IsCompleted() const { return m_IsCompleted; }
  float GetPercent() const { return m_IsCompleted ? 1 : m_CandyFlossMesh.GetPercent(); }
  // Returns the middle of a slice, in the world.
  rt::Vector3 GetSegmentPosition(int32_t segmentIndex) const;

  void SetupMaterial(rt::Vector4 uvRange, rt::Color startColor, rt::Color endColor, float colorCrossPower);
  void BindFreeUnit(const rt::Ref<CandyFlossFreeUnit>& freeUnit);
  // A strand is wound up in 360 / `angleSpeed` seconds, and fills `segmentScale` slices.
  void GameUpdate(float deltaTime, float angleSpeed, float segmentScale);

 protected:
  void OnDisabled() override;

 private:
  struct BindedFreeUnit {
    rt::Ref<CandyFlossFreeUnit> FreeUnit;
    int32_t SegmentIndex;
  };
  void AddSegment(int32_t segmentIndex, float deltaLength);

  CandyFlossSegmentMesh m_CandyFlossMesh;
  std::vector<BindedFreeUnit> m_BindedFreeUnits;
  rt::Ref<rt::Material> m_Material;
  rt::Ref<rt::Mesh> m_CurrentMesh;
  float m_Radius = 0;
  bool m_IsCompleted = false;
  rt::Ref<CandyFlossSegmentUnit> m_Super;
};

// A ball of floss around its object's y. It catches the strands that drift into it, and grows from its innermost layer
// outwards. Code that adds it gives it a mesh and a material, and then calls Initialize.
class CandyFlossSegmentUnitGroup : public rt::Behaviour {
  RT_OBJECT(CandyFlossSegmentUnitGroup)
  AUTHORED_PROPERTY(bool, InitializeOnEnable, true)
  AUTHORED_SETTING(int32_t, UnitCount, 4, 1)            // layers
  AUTHORED_SETTING(int32_t, MaxDisplayUnitCount, 4, 1)  // full layers below so many others are not drawn
  AUTHORED_SETTING(int32_t, Segments, 10, 1)            // slices of a layer
  AUTHORED_SETTING(int32_t, NumSegmentPerFloss, 10, 1)
  AUTHORED_SETTING(float, MinUnitScale, 0.5f, 0.001f)
  AUTHORED_SETTING(float, MaxUnitScale, 1, 0.001f)
  AUTHORED_SETTING(float, UnitScalePower, 1, 0)
  AUTHORED_SETTING(float, EntadSpeed, 40, 0)  // degrees a second; a strand takes one turn
  AUTHORED_SETTING(float, CenterRadius, 0.01f, 0.001f)
  AUTHORED_SETTING(float, ColorCrossPower, 1, 0)
  AUTHORED_PROPERTY(rt::Vector4, UVRange, 0, 1, 0, 1)
  AUTHORED_PROPERTY(rt::Color, StartColor, 1, 1, 1, 1)
  AUTHORED_PROPERTY(rt::Color, EndColor, 1, 1, 1, 1)
  AUTHORED_PROPERTY(rt::Ref<rt::Mesh>, UnitMesh)
  AUTHORED_PROPERTY(rt::Ref<rt::Material>, UnitMaterial)  // the resource "CandyFloss/Layer" is a shader for it
  rt::Action<const rt::Ref<rt::SceneObject>&> OnBindFreeUnit;

  // Returns how full the ball is, from 0 to 1.
  float GetPercent() const;
  // Adds the layers, to those that it has.
  void Initialize();
  void Clear();

 protected:
  void OnCreated() override;
  void OnEnabled() override;
  void OnDisabled() override { Clear(); }
  void OnFrame() override;

 private:
  void OnTouched(rt::Box other);
  void ForwardBinding(const rt::Ref<rt::SceneObject>& strand);

  rt::Ref<rt::MeshCollider> m_Collider;
  std::vector<rt::Ref<CandyFlossSegmentUnit>> m_Units;  // the outermost first
};

}  // namespace App::Main::TinyModule::CandyFloss
