/*
 * Turns pointer movement into directions in two ways. Slide is driven by pointer events: a press
 * stores the start, each drag step is reported with its main direction, and the step that passes
 * the threshold ends the swipe. EightDirection polls the mouse each frame and classifies the whole
 * stroke since its start.
 */
#include "scene-tools/gesture-core/Swipes.h"

#include "engine/core/Describe.h"
#include "engine/device/Input.h"
#include "engine/device/Screen.h"

namespace GestureCore {

RT_CLASS(Slide, RT_BASES(rt::Behaviour, rt::IPointerDownHandler, rt::IDragHandler));
RT_CLASS(EightDirection, RT_BASES(rt::Behaviour));

namespace {

float GetScreenWidth() { return float(rt::Screen::Get().width); }

// The longer part of the stroke names the main direction, the sign of the other the side. At a
// sensitivity of 33, (30, 40) is 50 long and gives 上右, while (40, 30) gives 右上.
EightDirectionType Classify(rt::Vector2 stroke, float sensitivity) {
  using enum EightDirectionType;
  const float across = std::abs(stroke.x), along = std::abs(stroke.y);
  if (stroke.Magnitude() <= sensitivity || across == along) return Null;
  const bool right = stroke.x >= 0, up = stroke.y >= 0;
  if (along > across) return up ? (right ? 上右 : 上左) : (right ? 下右 : 下左);
  return right ? (up ? 右上 : 右下) : (up ? 左上 : 左下);
}

}  // namespace

Slide::Slide() : _disX(GetScreenWidth() / 20), _disY(GetScreenWidth() / 10) {}

Slide::Direction Slide::JudgeDirection(rt::Vector2 current, rt::Vector2 previous) {
  const rt::Vector2 step = current - previous;
  if (std::abs(step.y) > std::abs(step.x)) return step.y > 0 ? Direction::从下到上 : Direction::从上到下;
  return step.x > 0 ? Direction::从左到右 : Direction::从右到左;
}

void Slide::OnPointerDown(const Pointer& pointer) {
  if (!_followed.Take(pointer)) return;
  _startDragPosition = _previousDragPosition = pointer->position;
  RaiseDown();
}

void Slide::OnDrag(const Pointer& pointer) {
  const rt::Ref self(this);
  RaiseDrag();
  const rt::Vector2 position = pointer->position;
  // The steps of a finger that rests beside the swipe are its own.
  const rt::Vector2 previous =
      _followed.Is(pointer) ? std::exchange(_previousDragPosition, position) : position - pointer->delta;
  const Direction direction = JudgeDirection(position, previous);
  RaiseUpdate(direction, pointer);
  // With _disX at 50, a pointer 60 pixels right of the start ends the swipe on a step to the
  // right. A step back to the left measures -60 there, so the swipe goes on.
  if (!_followed.Is(pointer) || !IsPastThreshold(direction, position - _startDragPosition)) return;
  _followed.LetGo();
  if (_direction == Direction::Null || _direction == direction) RaiseComplete();
}

bool Slide::IsPastThreshold(Direction direction, rt::Vector2 way) const {
  const bool isVertical = direction == Direction::从下到上 || direction == Direction::从上到下;
  const bool isForward = direction == Direction::从下到上 || direction == Direction::从左到右;
  const float distance = (isVertical ? way.y : way.x) * (isForward ? 1 : -1);
  return distance > std::max(isVertical ? _disY : _disX, 0.0f);
}

EightDirection::EightDirection() : _sensitivity(GetScreenWidth() / 30) {}

void EightDirection::OnFrame() {
  const rt::Vector2 position = rt::Input::GetMousePosition();
  if (!_startPosition) {
    if (rt::Input::GetMouseButtonDown(0)) _startPosition = position;
  } else if (auto direction = Classify(position - *_startPosition, _sensitivity);
             direction != EightDirectionType::Null) {
    // The start changes before the callback runs, so a callback that disables the component still
    // leaves no stroke behind.
    _startPosition = _isContinue ? std::optional(position) : std::nullopt;
    RaiseUpdate(direction);
  }
  // Comes last so that the movement of the release frame is still classified.
  if (rt::Input::GetMouseButtonUp(0)) _startPosition.reset();
}

}  // namespace GestureCore
