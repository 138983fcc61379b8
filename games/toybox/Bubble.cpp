#include "games/toybox/Bubble.h"

#include "engine/core/Describe.h"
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
  GetTransform()->SetPosition(place);
  GetTransform()->SetLocalScale({});
  rt::Tweens::Scale(GetTransform(), _size, 0.35f)->SetEase(rt::Ease::OutBack);
  rt::Tweens::Scale(GetTransform(), {}, 0.2f)->SetEase(rt::Ease::InBack)->SetDelay(2.6f);
}

RT_CLASS(Bubble, RT_BASES(rt::Behaviour), RT_FIELD(label));

}  // namespace Toybox
