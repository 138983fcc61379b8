#pragma once
#include "engine/render/Camera.h"
#include "engine/ui/RectTransform.h"
#include "scene-tools/gesture-core/Pointers.h"

// Angles are in degrees and grow counter-clockwise on the screen. 顺时针 is clockwise, 逆时针 counter-clockwise.
namespace GestureCore {

// Turns its object like a dial, about one of its own axes, by the angle that the pointer sweeps around it.
class Turn : public rt::Behaviour,
             public rt::IPointerDownHandler,
             public rt::IDragHandler,
             public rt::IPointerUpHandler {
  RT_OBJECT(Turn)
  enum class TurnDirectionType { 无方向, 顺时针, 逆时针 };
  RT_NESTED_ENUM(TurnDirectionType, 无方向, 顺时针, 逆时针)
  enum class TurnShaftType { x轴, y轴, z轴 };
  RT_NESTED_ENUM(TurnShaftType, x轴, y轴, z轴)

  // Steps in the other sense are dropped; 无方向 takes both.
  TurnDirectionType TurnDirection = TurnDirectionType::顺时针;
  TurnShaftType TurnShaft = TurnShaftType::z轴;

  // Returns the camera that shows the object. Without one, that through which it is pressed counts.
  const rt::Ref<rt::Camera>& GetCamera() const { return _camera; }
  // When on, the object's place on the screen is found anew at every step, not only at the press.
  bool GetIsSynchronizeCamera() const { return _isSynchronizeCamera; }
  void SetIsSynchronizeCamera(bool on) { _isSynchronizeCamera = on; }
  // Forgets the press, stops a glide and switches gliding off. Nothing is reported.
  void InIt();

  void OnPointerDown(const Pointer& pointer) override;
  void OnDrag(const Pointer& pointer) override;
  void OnPointerUp(const Pointer& pointer) override;

 protected:
  virtual void RaiseDown() = 0;
  virtual void RaiseUpdate(float stepAngle) = 0;
  virtual void RaiseDragEnd() = 0;
  void OnEnabled() override { EndLostPress(); }
  void OnDisabled() override { _isGliding = false; }
  void OnFrame() override;
  void OnPaused(bool paused) override;

  rt::Ref<rt::Camera> _camera;
  int _dir = 1;
  bool _isContinue = false;

 private:
  void FindOrigin(const Pointer& pointer);
  bool IsStepAccepted() const;
  void ApplyStep();
  void Release();
  // Lets a pointer go whose release was not heard; that starts no glide.
  void EndLostPress();

  bool _isSynchronizeCamera = false;
  bool _isGliding = false;
  FollowedPointer _followed;
  float _disAngle = 0;  // of the latest step
  float _restTime = 0;  // since the finger's last move, in whole frames
  rt::Vector2 _originPosition, _previousDragPosition;
};

template <class T>
class TurnOf : public Turn {
 public:
  rt::Ref<T> SetCamera(const rt::Ref<rt::Camera>& camera) { return Change<T>(this, _camera, camera); }
  rt::Ref<T> SetTurnDirection(TurnDirectionType direction) { return Change<T>(this, TurnDirection, direction); }
  rt::Ref<T> SetShaft(TurnShaftType shaft) { return Change<T>(this, TurnShaft, shaft); }
  // Lets the object glide on after a last step of more than 3 degrees, a tenth slower in each frame. A finger that has
  // not moved for a tenth of a second leaves no glide; a single frame without a move is no rest, for games are tuned to
  // glides that begin so.
  rt::Ref<T> SetContinue() { return Change<T>(this, _isContinue, true); }
  // Turns the object the other way round. The angles that are reported keep their sign.
  rt::Ref<T> DirectionRectify() { return Change<T>(this, _dir, -1); }
};

// Moves an element along an arc between two ends, by the angle that its pointer sweeps around the arc's centre. What
// other pointers press and release is told too, but moves nothing.
class Arc : public rt::Behaviour,
            public rt::IPointerDownHandler,
            public rt::IBeginDragHandler,
            public rt::IDragHandler,
            public rt::IPointerUpHandler {
  RT_OBJECT(Arc)
  enum class Direction { 无, 顺时针, 逆时针 };
  RT_NESTED_ENUM(Direction, 无, 顺时针, 逆时针)
  using Marker = rt::Ref<rt::RectTransform>;

  // Moves the element on by that angle, at most to an end of the arc, and reports its angle and its progress.
  void UpdatePosition(float addAngle);
  // Returns the angle at which a point of the screen lies from the arc's centre.
  float GetCurrentAngle(rt::Vector2 screenPoint) const;

  // Returns the centre of the circle through three points. It is not finite when they lie on a line.
  static rt::Vector2 GetCenterPoint(rt::Vector2 p1, rt::Vector2 p2, rt::Vector2 p3);
  // These return the direction from one point to another, from -180 to 180 and from 0 to 360.
  static float GetAngle180(rt::Vector2 from, rt::Vector2 to);
  static float GetAngle360(rt::Vector2 from, rt::Vector2 to);
  static rt::Vector2 GetCirclePoint(rt::Vector2 center, float radius, float angle);

  void OnPointerDown(const Pointer& pointer) override;
  void OnBeginDrag(const Pointer& pointer) override { RaiseBeginDrag(pointer); }
  void OnDrag(const Pointer& pointer) override;
  void OnPointerUp(const Pointer& pointer) override { RaiseDragEnd(pointer); }

 protected:
  virtual void RaiseDown(const Pointer& pointer) = 0;
  virtual void RaiseBeginDrag(const Pointer& pointer) = 0;
  virtual void RaiseDrag(const Pointer& pointer) = 0;
  virtual void RaiseDragEnd(const Pointer& pointer) = 0;
  virtual void RaiseAngle(float angle) = 0;
  virtual void RaiseProgress(float progress) = 0;
  void Measure(const Marker& point1, const Marker& point2, const Marker& point3, const rt::Ref<rt::Camera>& uiCamera);
  void PlaceAtProgress(float progress);

  Direction _direction = Direction::无;

 private:
  // Returns the angle, or that of an end where it is not on the arc: the nearer one, with the angles as plain numbers.
  float KeepOnArc(float angle) const;
  void Place();

  bool _hasArc = false;
  FollowedPointer _followed;
  rt::Ref<rt::Camera> _uiCamera;
  rt::Vector2 _centerPoint;
  float _radius = 0, _minAngle = 0, _maxAngle = 0, _totalMoveAngle = 0;
  float _controlAngle = 0;  // of the element
  float _prevAngle = 0;     // of the pointer
};

template <class T>
class ArcOf : public Arc {
 public:
  // The arc runs counter-clockwise from the first marker to the third, on the circle through all three. A new element
  // counts as standing at 0 degrees until SetProgress places it. Markers and element are anchored at the pivot of their
  // parent. Markers on one line are logged as an error; nothing moves then.
  rt::Ref<T> Init(const Marker& point1, const Marker& point2, const Marker& point3,
                  const rt::Ref<rt::Camera>& uiCamera) {
    Measure(point1, point2, point3, uiCamera);
    return static_cast<T*>(this);
  }
  // Steps in the other sense are dropped; 无 takes both.
  rt::Ref<T> SetDirection(Direction direction) { return Change<T>(this, _direction, direction); }
  // Puts the element at that share of the arc, even beyond its ends. Nothing is reported.
  rt::Ref<T> SetProgress(float progress) {
    PlaceAtProgress(progress);
    return static_cast<T*>(this);
  }
};

// Spins its object about the world's axes, by the motion of the pointer that presses it; others are ignored meanwhile.
// After the release it glides on, the longer the faster the last motion was.
class Spin : public rt::Behaviour, public rt::IPointerDownHandler, public rt::IPointerUpHandler {
  RT_OBJECT(Spin)
  // Which motion counts: all, the horizontal, the vertical.
  enum class RotateDirection { Null, 左右, 上下 };
  RT_NESTED_ENUM(RotateDirection, Null, 左右, 上下)

  // In degrees for 20 pixels.
  float GetSpeed() const { return _speed; }
  RotateDirection GetDirection() const { return _rotateDirection; }
  void SetDirection(RotateDirection direction) { _rotateDirection = direction; }

  void OnPointerDown(const Pointer& pointer) override;
  void OnPointerUp(const Pointer& pointer) override;

 protected:
  // Comes before the object turns by these angles.
  virtual void RaiseUpdate(rt::Vector3 eulerAngles) = 0;
  void OnFrame() override;
  // Switched off, it would not hear the release.
  void OnDisabled() override {
    _followed.LetGo();
    _isRotating = false;
  }

  float _speed = 6;

 private:
  RotateDirection _rotateDirection = RotateDirection::左右;
  FollowedPointer _followed;
  bool _isRotating = false;
  float _dampingSpeed = 0;
  rt::Vector2 _motion;  // of the latest frame of the press
};

template <class T>
class SpinOf : public Spin {
 public:
  rt::Ref<T> SetSpeed(float speed) { return Change<T>(this, _speed, speed); }
  rt::Ref<T> SetRotateDirection(RotateDirection direction) {
    SetDirection(direction);
    return static_cast<T*>(this);
  }
};

}  // namespace GestureCore
