#pragma once
#include "engine/render/MeshRenderer.h"
#include "engine/scene/Behaviour.h"
#include "rendering/tundri/Surface.h"

// The older kind of fur, whose strands are scene objects. TundriGroup and TundriBoneGroup move them.
namespace Kestrum::Tundri {

class BaseTundri : public rt::Behaviour {
  RT_OBJECT(BaseTundri)
  // How far a press has taken over from the sway, from 0 to 1, and the lean that it asks for.
  float Mixer = 0, Strength = 0;
};

// A strand that stands on a triangle of a skinned surface.
class Tundri : public BaseTundri {
  RT_OBJECT(Tundri)
  bool GetValid() const { return bool(Mat); }

  float Offset = 0;  // The height above the root at which colliders and speed zones are felt.
  rt::Ref<rt::Material> Mat;
  int AttachIndex = -1;
  rt::Vector3 AttachPosition;  // The way along the triangle's edges AB and AC, and the height above it.

 protected:
  void OnStarted() override;
};

// Gives the shape that the skinned renderer beside it has in this frame, in its own space. What it returns is good
// until the frame ends.
class TundriAttacher : public rt::Component {
  RT_OBJECT(TundriAttacher)
  const Tundri3D::Surface& GetSurface();
  const std::vector<rt::Vector3>& GetVertices() { return GetSurface().vertices; }
  const std::vector<int>& GetIndices() { return GetSurface().indices; }
  const rt::Ref<rt::Mesh>& GetMesh();
  bool GetIsDestoryd() const { return m_IsDestoryd; }

 protected:
  void OnCreated() override;
  void OnDisabled() override;
  void OnDestroyed() override;

 private:
  void Ensure();

  rt::Ref<rt::Mesh> m_Mesh;
  rt::Ref<rt::SkinnedMeshRenderer> m_Renderer;
  int64_t m_FrameCount = -1;
  Tundri3D::Surface m_Surface;
  bool m_IsDestoryd = false;
};

// What both groups have: a sway, and spheres that press the strands aside.
class TundriSway : public rt::Behaviour {
  RT_OBJECT(TundriSway)
  float GetSpeed() const { return m_Speed; }
  void SetSpeed(float speed) { m_Speed = std::max(speed, kLeast); }
  float GetStrength() const { return m_Strength; }
  void SetStrength(float strength) { m_Strength = std::max(strength, 0.0f); }
  float GetPressStrength() const { return m_PressStrength; }
  void SetPressStrength(float strength) { m_PressStrength = std::max(strength, kLeast); }
  float GetPressSpeed() const { return m_PressSpeed; }
  void SetPressSpeed(float speed) { m_PressSpeed = std::max(speed, kLeast); }
  // Each is a centre and a radius. The group's next frame uses them and empties the list.
  std::vector<rt::Vector4>& GetColliders() { return m_Colliders; }

 protected:
  static constexpr float kLeast = 0.001f;
  float m_Speed = 2, m_Strength = 1, m_PressStrength = 2, m_PressSpeed = 4;
  std::vector<rt::Vector4> m_Colliders;
};

}  // namespace Kestrum::Tundri
