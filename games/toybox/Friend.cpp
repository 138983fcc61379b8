#include "games/toybox/Friend.h"

#include "engine/core/Describe.h"
#include "engine/tasks/Time.h"

namespace Toybox {
namespace {

constexpr float kHopSeconds = 0.6f, kBlinkSeconds = 0.14f;

}  // namespace

void Friend::OnCreated() {
  _from = _to = GetTransform()->GetLocalPosition();
  _blink = 1 + rhythm;
  if (shadow) _shadowSize = shadow->GetLocalScale();
}

float Friend::GetHeight() const { return hopHeight * 4 * _hop * (1 - _hop); }

void Friend::HopTo(rt::Vector3 place) {
  _from = GetTransform()->GetLocalPosition();
  _to = place;
  _hop = 0;
}

void Friend::OnPointerClick(const rt::Ref<rt::PointerEventData>&) {
  if (!IsHopping()) HopTo(_to);
  onTouched.Raise(this);
}

void Friend::OnFrame() {
  float seconds = float(rt::Time::GetDeltaTime());
  _time += seconds;
  _hop = std::min(_hop + seconds / kHopSeconds, 1.0f);
  rt::Vector3 place = Lerp(_from, _to, _hop);
  place.y += GetHeight();
  GetTransform()->SetLocalPosition(place);

  if (shadow) {
    rt::Vector3 ground = shadow->GetLocalPosition();
    shadow->SetLocalPosition({ground.x, 0.04f - GetHeight(), ground.z});
    shadow->SetLocalScale(_shadowSize * (1 - 0.3f * GetHeight()));
  }

  // Stretched on the way up and down, flat for a moment after the landing, and breathing in between.
  float stretch = 0.02f * std::sin(_time * 2.6f * rhythm);
  if (IsHopping()) stretch += 0.16f * std::cos(_hop * 2 * rt::kPi) * std::sin(_hop * rt::kPi);
  if (body) body->SetLocalScale({1 - stretch * 0.6f, 1 + stretch, 1 - stretch * 0.6f});

  _blink -= seconds;
  if (_blink < 0) _blink = 2.2f + std::fmod(_time * 1.7f, 2.0f);
  if (eyes)
    eyes->SetLocalScale({1, _blink < kBlinkSeconds || (IsHopping() && _hop > 0.25f && _hop < 0.75f) ? 0.15f : 1, 1});
}

}  // namespace Toybox

RT_CLASS(Toybox::Friend, RT_BASES(rt::Behaviour, rt::IPointerClickHandler), RT_FIELD(body), RT_FIELD(eyes),
         RT_FIELD(shadow), RT_FIELD(hopHeight), RT_FIELD(rhythm), RT_FIELD(greeting));
