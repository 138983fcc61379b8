#pragma once
#include "scene-tools/gesture-core/DragLimits.h"

namespace rt {
class Canvas;
}

namespace GestureCore {

// The moments of a drag. Offset comes first at a press, while SetOffset can still decide how that press moves the
// object. A release without a drag is a Click where somebody listens to that; every other end is a DragEnd.
enum class DragMoment { Offset, Down, BeginDrag, Drag, Click, DragEnd };

// Makes its object follow the pointer that pressed it; other pointers are ignored meanwhile. A press whose release
// never arrives ends once that pointer is up or presses anew, or when the app comes back from a pause.
class PointerDrag : public rt::Behaviour,
                    public rt::IPointerDownHandler,
                    public rt::IPointerUpHandler,
                    public rt::IDragHandler,
                    public rt::IBeginDragHandler {
  RT_OBJECT(PointerDrag)
  // Returns the record of the latest press or move.
  const Pointer& GetPointerEventData() const { return _pointer; }
  void SetPointerEventData(const Pointer& pointer) { _pointer = pointer; }
  // Returns the camera that projects the box of an area limit.
  const rt::Ref<rt::Camera>& GetCamera() const { return AreaLimitCamera; }
  bool GetUpdatePositionState() const { return IsUpdatePosition; }

  // Keeps the object out of a band at the top of the screen, in addition to the limit that it has.
  void SetBannerLimitAreaScale(float scale = 1) { _limit.SetBanner(scale); }
  // Pulls the object back into the sphere, once. It is meant to be called at each step of a drag.
  void CircleLimit(rt::Vector3 center, float radius);
  // Ends the press. The end of a drag is reported even when there was none.
  void CancelEvent() { Up(); }
  static std::array<rt::Vector3, 8> GetBoxPoints(const rt::Ref<rt::BoxCollider>& box);

  // The z of a screen point is its depth.
  virtual rt::Vector3 WorldPointToScreen(rt::Vector3 point) { return {}; }
  virtual rt::Vector3 ScreenPointToWorld(rt::Vector3 point) { return {}; }

  void OnPointerDown(const Pointer& pointer) override;
  void OnBeginDrag(const Pointer& pointer) override { Step(pointer, DragMoment::BeginDrag); }
  void OnDrag(const Pointer& pointer) override { Step(pointer, DragMoment::Drag); }
  void OnPointerUp(const Pointer& pointer) override;

 protected:
  virtual void Raise(DragMoment moment) = 0;
  virtual bool IsClickWanted() const = 0;
  // Returns the point in the world that lies under a point of the screen, if there is one.
  virtual std::optional<rt::Vector3> FindWorldPoint(rt::Vector2 screenPoint) { return std::nullopt; }
  // Returns where the object goes when the pointer leads it to `wanted`.
  virtual rt::Vector3 GetTarget(rt::Vector3 wanted) const { return wanted; }
  // Returns where it goes when a limit moves it to that point of the screen.
  virtual rt::Vector3 GetLimitedTarget(rt::Vector3 screenPoint) { return ScreenPointToWorld(screenPoint); }
  virtual void Up() { End(DragMoment::DragEnd); }
  void LimitPosition();

  void OnEnabled() override { EndLostPress(); }
  void OnFrame() override { EndLostPress(); }
  void OnPaused(bool paused) override;

  bool IsUpdatePosition = true;
  // With IsOffset the object stays Offset pixels from the pointer; without, where it was grabbed, InitOffset from it.
  bool IsOffset = false;
  rt::Vector2 Offset;
  rt::Vector3 InitOffset;
  GestureCore::LimitShaft LimitShaft = {};
  rt::Ref<rt::Camera> AreaLimitCamera;
  ScreenLimit _limit;

 private:
  void Step(const Pointer& pointer, DragMoment moment);
  void Move(const Pointer& pointer);
  void End(DragMoment moment);
  void EndLostPress();

  FollowedPointer _followed;
  Pointer _pointer;
};

// Drags an element in the plane of its canvas, however that is turned. Only the locks X and Y count, which are the
// canvas's own axes.
class CanvasDrag : public PointerDrag {
  RT_OBJECT(CanvasDrag)
  // Until one is set, the canvas that the element lies on is used.
  const rt::Ref<rt::Canvas>& GetCanvas() const { return _canvas; }
  void SetCanvas(const rt::Ref<rt::Canvas>& canvas);

  rt::Vector3 WorldPointToScreen(rt::Vector3 point) override;
  rt::Vector3 ScreenPointToWorld(rt::Vector3 point) override;

 protected:
  std::optional<rt::Vector3> FindWorldPoint(rt::Vector2 screenPoint) override;
  rt::Vector3 GetTarget(rt::Vector3 wanted) const override;
  rt::Vector3 GetLimitedTarget(rt::Vector3 screenPoint) override;

 private:
  rt::Ref<rt::Canvas> FindCanvas() const;

  rt::Ref<rt::Canvas> _canvas;
};

// Drags an object on a plane in the world. While the pointer's ray misses the plane the object stays where it is.
class PlaneDrag : public PointerDrag {
  RT_OBJECT(PlaneDrag)
  // Tells whether the ray through the point meets the plane within reach. Without a camera it logs an error and takes
  // the main one from then on.
  bool IsRayCorrect(rt::Vector2 screenPoint);
  // Returns how far along the latest ray the plane lay; that is negative behind the camera.
  float GetDistance() const { return _distance; }

  rt::Vector3 WorldPointToScreen(rt::Vector3 point) override { return _camera->WorldToScreenPoint(point); }
  rt::Vector3 ScreenPointToWorld(rt::Vector3 point) override { return _camera->ScreenToWorldPoint(point); }

 protected:
  std::optional<rt::Vector3> FindWorldPoint(rt::Vector2 screenPoint) override;
  rt::Vector3 GetTarget(rt::Vector3 wanted) const override;
  rt::Vector3 GetLimitedTarget(rt::Vector3 screenPoint) override;

  rt::Ref<rt::Camera> _camera;
  rt::Plane _plane;
  float _maxDistance = std::numeric_limits<float>::max();
  rt::Vector3 _3dOffset;

 private:
  rt::Ray _ray;
  float _distance = 0;
};

// The settings of every drag.
template <class T, class Drag>
class DragOf : public Drag {
 public:
  // When off, the drag is reported but nothing moves.
  rt::Ref<T> SetUpdatePositionState(bool state) { return Change<T>(this, this->IsUpdatePosition, state); }
  // From now on the object keeps that many pixels from the pointer, wherever it is grabbed.
  rt::Ref<T> SetOffset(rt::Vector2 offset = {}) {
    this->Offset = offset;
    this->IsOffset = true;
    return AsT();
  }
  rt::Ref<T> SetLimitShaft(GestureCore::LimitShaft limitShaft) { return Change<T>(this, this->LimitShaft, limitShaft); }
  // See ScreenLimit for these three.
  rt::Ref<T> SetPositionLimit(int left = 30, int right = 30, int up = 0, int down = 0, ScreenAdapterType design = {}) {
    this->_limit.SetMargins(left, right, up, down, design);
    return AsT();
  }
  rt::Ref<T> SetAreaLimit(const auto& boxOrItsObject) {
    this->_limit.SetArea(boxOrItsObject);
    return AsT();
  }
  rt::Ref<T> SetAreaRefresh(bool alwaysRefresh) { return Change<T>(this, this->_limit.alwaysRefresh, alwaysRefresh); }

 protected:
  T* AsT() { return static_cast<T*>(this); }
};

// The further settings of a drag on a plane.
template <class T>
class PlaneDragOf : public PlaneDrag {
 public:
  // Also unlocks all axes, and lays the plane through the object so that it faces the camera.
  rt::Ref<T> SetCamera(const rt::Ref<rt::Camera>& camera) {
    _camera = AreaLimitCamera = camera;
    return SetAxisLimit(GestureCore::LimitShaft::Plane);
  }
  // Lays the plane through the object's present position. With a zero normal it faces the camera.
  rt::Ref<T> SetAxisLimit(GestureCore::LimitShaft limitShaft, rt::Vector3 planeAngle = {}) {
    LimitShaft = limitShaft;
    return SetPlane(MakeDragPlane(GetTransform()->GetPosition(), planeAngle, _camera));
  }
  rt::Ref<T> SetPlane(rt::Plane plane) { return Change<T>(this, _plane, plane); }
  rt::Ref<T> SetRayMaxDistance(float maxDistance) { return Change<T>(this, _maxDistance, maxDistance); }
  // The offset is added to every position that the pointer leads the object to.
  rt::Ref<T> Set3DOffset(rt::Vector3 offset) { return Change<T>(this, _3dOffset, offset); }
};

}  // namespace GestureCore
