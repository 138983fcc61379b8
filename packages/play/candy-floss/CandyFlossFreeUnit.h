#pragma once
#include "engine/render/MeshRenderer.h"
#include "engine/scene/Behaviour.h"
#include "engine/scene/content/Property.h"

namespace App::Main::TinyModule::CandyFloss {

// A strand of floss. It drifts forward until its life is over, or until a ball catches it and winds it up.
class CandyFlossFreeUnit : public rt::Behaviour {
  RT_OBJECT(CandyFlossFreeUnit)
  // The mesh's length runs along z; the strand takes a copy.
  void Initialize(float length, float width, float moveSpeed, float lifeTime, const rt::Ref<rt::Mesh>& mesh,
                  rt::Color startColor, rt::Color endColor, float colorCrossPower,
                  const rt::Ref<rt::Material>& material, rt::Vector3 colliderSize);
  float GetInitLength() const { return m_InitLength; }
  float GetWidth() const { return m_Width; }
  bool HasTarget() const { return m_HasTarget; }

  // The greater the power, the more suddenly the colour changes in the middle.
  void SetColor(rt::Color startColor, rt::Color endColor, float crossPower);
  void Tick(float deltaTime);
  // Aims each vertex at a cylinder in the world. Returns false when the strand is bound already.
  bool SetTarget(rt::Vector3 cylinderStart, rt::Vector3 cylinderEnd, float cylinderRadius);
  // Pulls it in by that length, and returns how much it had left to give. A strand that is used up destroys its object.
  float Reduce(float deltaLength, rt::Vector3 cylinderStart, rt::Vector3 cylinderEnd);

 private:
  float m_InitLength = 0, m_Length = 0, m_MaxLength = 0, m_Width = 0, m_MoveSpeed = 0, m_LifeTime = 0;
  rt::Ref<rt::Mesh> m_Mesh;
  std::vector<rt::Vector3> m_Vertices, m_TargetVertices;
  rt::Vector3 m_Center;  // of the cylinder, in the strand's own space
  rt::Vector2 m_VerticesRange;
  bool m_HasTarget = false;
};

// Beside a CandyFlossFreeUnitGroup, it says where in that object new strands begin.
class CandyFlossSpawningArea : public rt::Behaviour {
  RT_OBJECT(CandyFlossSpawningArea)
  virtual rt::Vector3 GetPosition() const = 0;

 protected:
  virtual void DrawGizmos() const = 0;
  void OnLateFrame() override;
};

class CandyFlossSpawingBoxArea : public CandyFlossSpawningArea {
  RT_OBJECT(CandyFlossSpawingBoxArea)
  rt::Vector3 GetSpawningAreaSize() const { return m_SpawningAreaSize; }
  void SetSpawningAreaSize(rt::Vector3 size);
  rt::Vector3 GetPosition() const override;

 private:
  void DrawGizmos() const override;
  rt::Vector3 m_SpawningAreaSize = rt::Vector3::One();
};

class CandyFlossSpawningSphereArea : public CandyFlossSpawningArea {
  RT_OBJECT(CandyFlossSpawningSphereArea)
  AUTHORED_SETTING(float, MinimumRadius, 0, 0)
  AUTHORED_SETTING(float, MaximumRadius, 0.2f, 0)
  AUTHORED_PROPERTY(rt::Vector3, AxisScale, 1, 1, 1)
  rt::Vector3 GetPosition() const override;

 private:
  void DrawGizmos() const override;
};

// Blows strands along its object's z, each with its measures drawn from these ranges. They go when it is disabled.
class CandyFlossFreeUnitGroup : public rt::Behaviour {
  RT_OBJECT(CandyFlossFreeUnitGroup)
  AUTHORED_PROPERTY(bool, InitializeOnEnable, true)
  AUTHORED_PROPERTY(bool, AutoSpawning, true)  // without it the strands stand still too
  AUTHORED_SETTING(float, MinLength, 1, 0.001f)
  AUTHORED_SETTING(float, MaxLength, 1.2f, 0.001f)
  AUTHORED_SETTING(float, MinWidth, 0.16f, 0.001f)
  AUTHORED_SETTING(float, MaxWidth, 0.22f, 0.001f)
  AUTHORED_SETTING(float, MinMoveSpeed, 0.5f, 0)
  AUTHORED_SETTING(float, MaxMoveSpeed, 1, 0)
  AUTHORED_SETTING(float, MinLifeTime, 2, 0)
  AUTHORED_SETTING(float, MaxLifeTime, 4, 0)
  AUTHORED_SETTING(float, MinSpawningInterval, 1, 0)
  AUTHORED_SETTING(float, MaxSpawningInterval, 1.2f, 0)
  std::vector<rt::Color>& GetColors() { return m_Colors; }
  AUTHORED_SETTING(int32_t, ColorStartIndex, 0, 0)
  AUTHORED_SETTING(int32_t, ColorEndIndex, 0, 0)
  AUTHORED_SETTING(float, ColorCrossPower, 1, 0)
  AUTHORED_PROPERTY(rt::Ref<rt::Mesh>, FreeFlossMesh)
  AUTHORED_PROPERTY(rt::Ref<rt::Material>, FreeFlossMaterial)  // the resource "CandyFloss/Strand" is a shader for it
  rt::Action<const rt::Ref<rt::SceneObject>&> OnCreateUnit;

  rt::Vector3 GetColliderSize() const { return m_ColliderSize; }
  void SetColliderSize(rt::Vector3 size);

  // Begins the wait for the next strand anew.
  void Initialize();
  // Makes a strand that the caller looks after. Without a palette it is white; a colour that the palette lacks is an
  // ArgumentOutOfRangeException.
  rt::Ref<CandyFlossFreeUnit> Create();
  void Clear();

 protected:
  void OnCreated() override;
  void OnEnabled() override;
  void OnDisabled() override { Clear(); }
  void OnFrame() override;

 private:
  std::vector<rt::Color> m_Colors;
  rt::Vector3 m_ColliderSize{0.8f, 0.5f, 0.8f};
  float m_NextSpawningInterval = 0, m_SpawningTimer = 0;
  std::vector<rt::Ref<CandyFlossFreeUnit>> m_Units;
};

}  // namespace App::Main::TinyModule::CandyFloss
