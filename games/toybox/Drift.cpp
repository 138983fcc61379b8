#include "games/toybox/Drift.h"

#include "engine/core/Describe.h"
#include "engine/tween/Tweens.h"

namespace Toybox {

void Drift::OnStarted() {
  const rt::Ref<rt::Transform>& self = GetTransform();
  self->SetLocalPosition(self->GetLocalPosition() - way);
  self->SetLocalEulerAngles(self->GetLocalEulerAngles() - turn);
  for (auto swing : {rt::Tweens::LocalMove(self, way * 2, seconds / 2),
                     rt::Tweens::Rotate(self, turn * 2, seconds / 2, rt::RotateMode::Full, rt::Space::Self)})
    swing->SetRelative()
        ->SetEase(rt::Ease::InOutSine)
        ->SetLoops(-1, rt::LoopType::BackAndForth)
        ->GoTo((start + 0.25f) * seconds);
}

RT_CLASS(Drift, RT_BASES(rt::Behaviour), RT_FIELD(way), RT_FIELD(turn), RT_FIELD(seconds), RT_FIELD(start));

}  // namespace Toybox
