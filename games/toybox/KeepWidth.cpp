#include "games/toybox/KeepWidth.h"

#include "engine/core/Describe.h"

namespace Toybox {

void KeepWidth::OnCreated() {
  _camera = GetComponent<rt::Camera>();
  _fieldOfView = _camera->GetFieldOfView();
}

void KeepWidth::OnFrame() {
  constexpr float kHalfDegree = rt::kPi / 360;
  const float growth = std::max(1.0f, aspect / _camera->GetAspect());
  _camera->SetFieldOfView(std::atan(std::tan(_fieldOfView * kHalfDegree) * growth) / kHalfDegree);
}

}  // namespace Toybox

RT_CLASS(Toybox::KeepWidth, RT_BASES(rt::Behaviour), RT_FIELD(aspect));
