/*
 * Reads the mouse and touches as down, held and up flags, copies the layout of a UI element out
 * and back, and sorts type names for editors. The three parts share no state. A Rectangle holds
 * plain values, so it can be applied to another element than the one it was read from.
 */
#include "play/fennickgameplay/Utility.h"

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/device/Input.h"
#include "play/fennickgameplay/internal/Collect.h"

namespace Kestrum::GamePlay {

using rt::Input;
using rt::TouchPhase;

RT_CLASS(Rectangle, RT_FIELD(anchoredPosition), RT_FIELD(sizeDelta), RT_FIELD(anchorMin), RT_FIELD(anchorMax),
         RT_FIELD(pivot), RT_FIELD(localEuler), RT_FIELD(localScale));

Bool3 Utility::GetMouseInput(int32_t mouseIndex) {
  return {Input::GetMouseButtonDown(mouseIndex), Input::GetMouseButton(mouseIndex),
          Input::GetMouseButtonUp(mouseIndex)};
}

// A touch has one phase, so at most one flag is set: a finger that has just landed gives x without
// y. A canceled touch counts as coming up.
std::vector<Bool3> Utility::GetTouchInput() {
  return Collect(Input::GetTouches(), [](const rt::Touch& touch) {
    return Bool3{touch.phase == TouchPhase::Began,
                 touch.phase == TouchPhase::Moved || touch.phase == TouchPhase::Stationary,
                 touch.phase == TouchPhase::Ended || touch.phase == TouchPhase::Canceled};
  });
}

const Rectangle Rectangle::identity;

Rectangle::Rectangle(const rt::Ref<rt::RectTransform>& rect) {
  if (!rect) return;
  anchoredPosition = rect->GetAnchoredPosition3D();
  sizeDelta = rect->GetSizeDelta();
  anchorMin = rect->GetAnchorMin();
  anchorMax = rect->GetAnchorMax();
  pivot = rect->GetPivot();
  localEuler = rect->GetLocalEulerAngles();
  localScale = rect->GetLocalScale();
}

void Rectangle::Apply(const rt::Ref<rt::RectTransform>& rect) const {
  if (!rect) return rt::LogWarning("You are trying apply to data to a null object!");
  rect->SetAnchoredPosition3D(anchoredPosition);
  rect->SetSizeDelta(sizeDelta);
  rect->SetAnchors(anchorMin, anchorMax);
  rect->SetPivot(pivot);
  rect->SetLocalEulerAngles(localEuler);
  rect->SetLocalScale(localScale);
}

// The match is exact, so "Int" fails. Bool counts as a number here and so in
// IsCommonNumberProperty, while Char is only added by IsDefaultProperty.
bool DefaultPropertyName::IsIntLike(std::string_view type) {
  return std::ranges::count(std::array{Int, UInt, Short, UShort, Byte, SByte, Long, ULong, Bool}, type) > 0;
}

}  // namespace Kestrum::GamePlay
