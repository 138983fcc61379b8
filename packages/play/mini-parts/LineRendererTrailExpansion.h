#pragma once
#include "engine/math/Vector.h"
#include "engine/scene/Behaviour.h"

namespace App::Main::TinyModule {

// Lets the LineRenderer beside it trail behind the object like a soft tail, which seeks its shape at rest.
class LineRendererTrailExpansion : public rt::Behaviour {
  RT_OBJECT(LineRendererTrailExpansion)
  // The shape at rest, from the object's position; the object's rotation and scale do not count.
  const std::vector<rt::Vector3>& GetPositions() const { return m_Positions; }
  void SetPositions(std::vector<rt::Vector3> value) { m_Positions = std::move(value); }
  // How much the pieces give when they are stretched.
  float GetAlpha() const { return m_Alpha; }
  void SetAlpha(float value) { m_Alpha = rt::Clamp01(value); }
  // The share of the velocity that is lost in a step.
  float GetDamping() const { return m_Damping; }
  void SetDamping(float value) { m_Damping = std::clamp(value, 0.001f, 0.999f); }
  // The steps in a second.
  int GetFrame() const { return std::clamp(m_Frame, 24, 144); }
  void SetFrame(int value) { m_Frame = value; }
  // The share of the way to the shape at rest that a step goes.
  float GetFallBackWeight() const { return m_FallBackWeight; }
  void SetFallBackWeight(float value) { m_FallBackWeight = rt::Clamp01(value); }
  // When it is set, the next frame begins anew from the shape at rest.
  bool GetIsDirty() const { return _isDirty; }
  void SetIsDirty(bool value) { _isDirty = value; }

 protected:
  void OnEnabled() override;
  void OnLateFrame() override;

 private:
  void Rebuild();
  void Step(float seconds);

  std::vector<rt::Vector3> m_Positions;
  float m_Alpha = 0.001f, m_Damping = 0.05f;
  int m_Frame = 60;
  float m_FallBackWeight = 0.5f;

  bool _isDirty = true;
  float _timer = 0;
  std::vector<rt::Vector3> _current, _velocities;
  std::vector<rt::Vector3> _restSegments;
  std::vector<rt::Vector3> _working;
  std::vector<rt::Vector3> _corrections;  // of each segment's start and end
};

}  // namespace App::Main::TinyModule
