#pragma once
#include "scene-tools/gesture-core/Pointers.h"

namespace GestureCore {

// Recognises a swipe that starts on its object. It ends with the first step that goes on along an axis on which the
// pointer is past the threshold, or when the pointer leaves. Until then other pointers are ignored.
class Slide : public rt::Behaviour, public rt::IPointerDownHandler, public rt::IDragHandler {
  RT_OBJECT(Slide)
  // Any, upwards, downwards, to the left, to the right.
  enum class Direction { Null, 从下到上, 从上到下, 从右到左, 从左到右 };
  RT_NESTED_ENUM(Direction, Null, 从下到上, 从上到下, 从右到左, 从左到右)

  Slide();
  // A swipe in another direction than this one ends without completing.
  Direction GetSlideDirection() const { return _direction; }
  void SetSlideDirection(Direction direction) { _direction = direction; }
  // Returns the main direction of a step. A diagonal counts as horizontal, and no step at all as one to the left.
  static Direction JudgeDirection(rt::Vector2 current, rt::Vector2 previous);

  void OnPointerDown(const Pointer& pointer) override;
  void OnDrag(const Pointer& pointer) override;

 protected:
  virtual void RaiseDown() = 0;
  // These two tell of every step of any pointer.
  virtual void RaiseDrag() = 0;
  virtual void RaiseUpdate(Direction direction, const Pointer& pointer) = 0;
  virtual void RaiseComplete() = 0;

  // The thresholds in pixels: at first a twentieth and a tenth of the screen's width.
  float _disX, _disY;

 private:
  bool IsPastThreshold(Direction direction, rt::Vector2 way) const;

  Direction _direction = Direction::Null;
  rt::Vector2 _startDragPosition, _previousDragPosition;
  FollowedPointer _followed;
};

template <class T>
class SlideOf : public Slide {
 public:
  rt::Ref<T> SetDirection(Direction direction) {
    SetSlideDirection(direction);
    return static_cast<T*>(this);
  }
  rt::Ref<T> SetDisX(float pixels) { return Change<T>(this, _disX, pixels); }
  rt::Ref<T> SetDisY(float pixels) { return Change<T>(this, _disY, pixels); }
};

// The main direction of a stroke, then the side that it leans to: 上 up, 下 down, 左 left, 右 right.
enum class EightDirectionType { Null, 上左, 上右, 下左, 下右, 左上, 左下, 右上, 右下 };
RT_ENUM(EightDirectionType, Null, 上左, 上右, 下左, 下右, 左上, 左下, 右上, 右下)

// Watches the first finger or the mouse anywhere on the screen, and reports the direction of a stroke once it is longer
// than the sensitivity. An exact diagonal has none.
class EightDirection : public rt::Behaviour {
  RT_OBJECT(EightDirection)
  EightDirection();
  // In pixels; at first a thirtieth of the screen's width.
  float GetSensitivity() const { return _sensitivity; }
  // When on, a new stroke begins where the last one was reported. Otherwise a press reports one direction only.
  bool GetIsContinue() const { return _isContinue; }
  void SetIsContinue(bool isContinue) { _isContinue = isContinue; }

 protected:
  virtual void RaiseUpdate(EightDirectionType direction) = 0;
  void OnFrame() override;
  void OnDisabled() override { _startPosition.reset(); }

  float _sensitivity;

 private:
  bool _isContinue = false;
  std::optional<rt::Vector2> _startPosition;  // none between strokes
};

template <class T>
class EightDirectionOf : public EightDirection {
 public:
  rt::Ref<T> SetSensitivity(float pixels) { return Change<T>(this, _sensitivity, pixels); }
  rt::Ref<T> SetContinue(bool isContinue = true) {
    SetIsContinue(isContinue);
    return static_cast<T*>(this);
  }
};

}  // namespace GestureCore
