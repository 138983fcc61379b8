#include "games/toybox/Drift.h"

#include "engine/core/Describe.h"
#include "engine/tasks/Time.h"

namespace Toybox {

void Drift::OnCreated() {
  _place = GetTransform()->GetLocalPosition();
  _angles = GetTransform()->GetLocalEulerAngles();
}

void Drift::OnFrame() {
  _time += float(rt::Time::GetDeltaTime());
  float swing = std::sin((_time / seconds + start) * 2 * rt::kPi);
  GetTransform()->SetLocalPosition(_place + way * swing);
  GetTransform()->SetLocalEulerAngles(_angles + turn * swing);
}

}  // namespace Toybox

RT_CLASS(Toybox::Drift, RT_BASES(rt::Behaviour), RT_FIELD(way), RT_FIELD(turn), RT_FIELD(seconds), RT_FIELD(start));
