#include "games/toybox/Bubble.h"

#include "engine/core/Describe.h"
#include "engine/render/Camera.h"
#include "engine/tween/Tweens.h"

namespace Toybox {

void Bubble::OnCreated() {
  _size = GetTransform()->GetLocalScale();
  GetTransform()->SetLocalScale({});
}

void Bubble::Say(const std::string& words, rt::Vector3 place) {
  rt::Tweens::Kill(GetTransform());
  label->SetText(words);
  rt::RectTransform& rect = *GetTransform()->AsRect();
  rect.SetSize(rt::Axis::Horizontal, std::max(label->GetPreferredWidth() + 70, 140.0f));
  // As far to the right as the picture has room for all of it.
  const auto camera = rt::Camera::GetMain();
  const float depth = camera->WorldToScreenPoint(place).z;
  const float edge = camera->ScreenToWorldPoint({float(camera->GetPixelWidth()), 0, depth}).x;
  place.x = std::min(place.x, edge - rect.GetRect().Max().x * _size.x);
  GetTransform()->SetPosition(place);
  GetTransform()->SetLocalScale({});
  rt::Tweens::Scale(GetTransform(), _size, 0.35f)->SetEase(rt::Ease::OutBack);
  rt::Tweens::Scale(GetTransform(), {}, 0.2f)->SetEase(rt::Ease::InBack)->SetDelay(2.6f);
}

RT_CLASS(Bubble, RT_BASES(rt::Behaviour), RT_FIELD(label));

}  // namespace Toybox
