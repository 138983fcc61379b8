#pragma once
#include "engine/scene/TransformAccessArray.h"
#include "engine/math/SeededRandom.h"
#include "rendering/tundri/groups/Tundri.h"

namespace Kestrum::Tundri {

// Where a bone is at rest, below its parent.
struct BoneRest {
  RT_RECORD(BoneRest)
  rt::Ref<rt::Transform> bone;
  rt::Vector3 position;
  rt::Quaternion rotation;
};

// Bends chains of bones. Every BaseTundri below it is a root, whose first child, that one's first child and so on lie
// along its +x. They swing in a direction of chance, and away from colliders that reach them at rest. Roots and bones
// are taken as they are when the group is enabled, and get that pose back when it is disabled.
class TundriBoneGroup : public TundriSway {
  RT_OBJECT(TundriBoneGroup)
  float GetPressReduceSpeed() const { return m_PressReduceSpeed; }
  void SetPressReduceSpeed(float speed) { m_PressReduceSpeed = std::max(speed, kLeast); }
  // The roots choose new directions whenever this has added up to 2 pi.
  float GetRandomSpeed() const { return m_RandomSpeed; }
  void SetRandomSpeed(float speed) { m_RandomSpeed = std::max(speed, 0.0f); }

 protected:
  void OnEnabled() override;
  void OnFrame() override;
  void OnDisabled() override;

 private:
  struct TundriData {
    int index = 0;  // The period for which the direction was chosen.
    rt::Vector3 direction, currentDirection;
    float mixer = 0, strength = 0;
    rt::Matrix4x4 localToWorldMatrix, worldToLocalMatrix;
    float result = 0, offset = 0;
    rt::SeededRandom random;

    void ChooseDirection();
  };
  struct Bone {
    int root;
    rt::Vector3 restPosition;  // It is in the root's space, the other one in the world's.
    rt::Vector3 position;
  };
  void Swing(TundriData& root, std::span<const Bone> bones, float seconds) const;
  void Bend(Bone& bone) const;
  void Relax();

  float m_Power = 4, m_PressReduceSpeed = 1, m_RandomSpeed = 0;
  float m_Timer = 0, m_RandomTimer = 0;
  std::vector<TundriData> m_Datas;
  std::vector<Bone> m_Bones;
  std::vector<BoneRest> m_Rests;  // A copy comes with them, and with bent bones.
  std::optional<rt::TransformAccessArray> m_RootTransforms, m_BoneTransforms;
};

}  // namespace Kestrum::Tundri
