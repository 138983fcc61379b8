#pragma once
#include "engine/math/Vector.h"
#include "engine/scene/Behaviour.h"
#include "engine/scene/content/Property.h"

namespace App::Main::TinyModule {

// Lets the LineRenderer beside it trail behind the object like a soft tail, which seeks its shape at rest.
class LineRendererTrailExpansion : public rt::Behaviour {
  RT_OBJECT(LineRendererTrailExpansion)
  // The shape at rest, from the object's position; the object's rotation and scale do not count.
  AUTHORED_PROPERTY(std::vector<rt::Vector3>, Positions)
  // How much the pieces give when they are stretched.
  AUTHORED_SETTING(float, Alpha, 0.001f, 0, 1)
  // The share of the velocity that is lost in a step.
  AUTHORED_SETTING(float, Damping, 0.05f, 0.001f, 0.999f)
  // The steps in a second.
  int GetFrame() const { return std::clamp(m_Frame, 24, 144); }
  void SetFrame(int value) { m_Frame = value; }
  // The share of the way to the shape at rest that a step goes.
  AUTHORED_SETTING(float, FallBackWeight, 0.5f, 0, 1)
  // When it is set, the next frame begins anew from the shape at rest.
  bool GetIsDirty() const { return _isDirty; }
  void SetIsDirty(bool value) { _isDirty = value; }

 protected:
  void OnEnabled() override;
  void OnLateFrame() override;

 private:
  void Rebuild();
  void Step(float seconds);

  int m_Frame = 60;

  bool _isDirty = true;
  float _timer = 0;
  std::vector<rt::Vector3> _current, _velocities;
  std::vector<rt::Vector3> _restSegments;
  std::vector<rt::Vector3> _working;
  std::vector<rt::Vector3> _corrections;  // of each segment's start and end
};

}  // namespace App::Main::TinyModule
