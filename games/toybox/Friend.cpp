#include "games/toybox/Friend.h"

#include "engine/core/Describe.h"
#include "engine/tasks/Time.h"
#include "engine/tween/Tweens.h"
#include "scene-tools/gestures/GesturesExtension.h"

namespace Toybox {
namespace {

constexpr float kHopSeconds = 0.6f, kBlinkSeconds = 0.14f;

}  // namespace

void Friend::OnCreated() {
  Kestrum::Nimbo::Gestures::GesturesExtension::OnClick(GetTransform(),
                                                       rt::Action<>(rt::WeakRef(this), &Friend::OnTouch));
  _blink = 1 + rhythm;
  if (shadow) _shadowSize = shadow->GetLocalScale();
}

rt::Ref<rt::Tween> Friend::HopTo(rt::Vector3 place) {
  return _hop = rt::Tweens::Jump(GetTransform(), place, hopHeight, 1, kHopSeconds, rt::Space::Self);
}

void Friend::OnTouch() {
  if (!IsHopping()) HopTo(GetTransform()->GetLocalPosition());
  onTouched.Raise(this);
}

void Friend::OnLateFrame() {
  float seconds = float(rt::Time::GetDeltaTime());
  _time += seconds;
  const float hop = IsHopping() ? float(_hop->GetElapsed()) / kHopSeconds : 0, height = hopHeight * 4 * hop * (1 - hop);
  if (shadow) {
    rt::Vector3 ground = shadow->GetLocalPosition();
    shadow->SetLocalPosition({ground.x, 0.04f - height, ground.z});
    shadow->SetLocalScale(_shadowSize * (1 - 0.3f * height));
  }

  // Stretched on the way up and down, flat for a moment after the landing, and breathing in between.
  float stretch = 0.02f * std::sin(_time * 2.6f * rhythm);
  stretch += 0.16f * std::cos(hop * 2 * rt::kPi) * std::sin(hop * rt::kPi);
  if (body) body->SetLocalScale({1 - stretch * 0.6f, 1 + stretch, 1 - stretch * 0.6f});

  _blink -= seconds;
  if (_blink < 0) _blink = 2.2f + std::fmod(_time * 1.7f, 2.0f);
  if (eyes) eyes->SetLocalScale({1, _blink < kBlinkSeconds || (hop > 0.25f && hop < 0.75f) ? 0.15f : 1, 1});
}

RT_CLASS(Friend, RT_BASES(rt::Behaviour), RT_FIELD(body), RT_FIELD(eyes), RT_FIELD(shadow), RT_FIELD(hopHeight),
         RT_FIELD(rhythm), RT_FIELD(greeting));

}  // namespace Toybox
