#pragma once
#include "engine/ui/RectTransform.h"
#include "scene-tools/gesture-core/DragLimits.h"

namespace GestureCore {

// Where the picture is seen that a camera draws into a texture.
struct Picture {
  // It fills the element `screen`, which `screenCamera` shows; on an overlay canvas that is none.
  Picture(rt::Ref<rt::Camera> screenCamera, rt::Ref<rt::RectTransform> screen, rt::Ref<rt::Camera> textureCamera)
      : screenCamera(std::move(screenCamera)), textureCamera(std::move(textureCamera)), screen(std::move(screen)) {}
  // Its lower left corner is at `point0`, its upper right one at `point1`.
  Picture(rt::Ref<rt::Camera> screenCamera, rt::Ref<rt::Transform> point0, rt::Ref<rt::Transform> point1,
          rt::Ref<rt::Camera> textureCamera)
      : screenCamera(std::move(screenCamera)),
        textureCamera(std::move(textureCamera)),
        point0(std::move(point0)),
        point1(std::move(point1)) {}

  rt::Ref<rt::Camera> screenCamera, textureCamera;
  rt::Ref<rt::RectTransform> screen;
  rt::Ref<rt::Transform> point0, point1;
};

// Follows one finger on an object that is only seen in a picture, which an element or a model shows. Pointer events do
// not reach there, so it reads the touches itself; the mouse alone is not seen. The object needs a collider, and
// nothing in front of it hides it. Before Init nothing is hit.
class TextureTouch : public rt::Behaviour {
  RT_OBJECT(TextureTouch)
  virtual void Init(const Picture& picture) { _picture = picture; }

  // Tells whether a finger is followed. Setting it to false lets the finger go without a report.
  bool GetDownState() const { return _downState; }
  void SetDownState(bool state) { _downState = state; }

 protected:
  // All positions are in pixels of the device's screen.
  virtual void Began(rt::Vector2 position) {}
  virtual void Moved(rt::Vector2 position) {}
  virtual void Stationary(rt::Vector2 position) {}
  virtual void Ended(rt::Vector2 position) {}
  // The finger has lifted unseen, or the object was hidden under it. That is no click.
  virtual void Lost() {}
  // Lets the followed finger go, if there is one, and calls Ended.
  void End(rt::Vector2 position);

  // Returns the place in the picture, from 0 to 1 inside it. A picture that is missing or hidden or has no size has
  // none.
  std::optional<rt::Vector2> GetViewportPosition(rt::Vector2 position) const;
  // Returns the ray into the hidden scene through that place.
  std::optional<rt::Ray> GetRay(rt::Vector2 position) const;
  // A touch beside the picture hits nothing.
  bool IsHit(rt::Vector2 position) const;
  // What touched the object before it was hidden may be another finger by now.
  void OnEnabled() override { LetGo(); }
  void OnFrame() override;

  const rt::Ref<rt::Camera>& GetTextureCamera() const { return _picture.textureCamera; }

 private:
  void LetGo() {
    if (std::exchange(_downState, false)) Lost();
  }

  bool _downState = false;
  int _fingerId = 0;
  Picture _picture{nullptr, nullptr, nullptr};
};

// Drags the object on a plane of the hidden scene. The settings are those of the other drags, see Drags.h. Base is a
// TextureTouch, and T the component that the setters return.
template <class T, class Base>
class TextureDragOf : public Base {
 public:
  // Also unlocks all axes, and lays the plane through the object so that it faces the texture's camera.
  void Init(const Picture& picture) override {
    Base::Init(picture);
    SetAxisLimit(LimitShaft::Plane);
  }

  rt::Ref<T> SetAxisLimit(LimitShaft limitShaft, rt::Vector3 planeAngle = {}) {
    _limitShaft = limitShaft;
    _plane = MakeDragPlane(this->GetTransform()->GetPosition(), planeAngle, this->GetTextureCamera());
    return AsT();
  }
  rt::Ref<T> SetAreaLimit(const auto& boxOrItsObject) {
    _limit.SetArea(boxOrItsObject);
    return AsT();
  }
  rt::Ref<T> SetAreaRefresh(bool alwaysRefresh) { return Change<T>(this, _limit.alwaysRefresh, alwaysRefresh); }
  rt::Ref<T> SetOffset(rt::Vector2 offset = {}) { return Change<T>(this, _offset, offset); }
  bool GetUpdatePositionState() const { return _isUpdatePosition; }
  rt::Ref<T> SetUpdatePositionState(bool state) { return Change<T>(this, _isUpdatePosition, state); }
  static auto GetBoxPoints(const rt::Ref<rt::BoxCollider>& box) { return GestureCore::GetBoxPoints(box); }

 protected:
  virtual void RaiseOffset() = 0;
  virtual void RaiseDown() = 0;
  virtual void RaiseDrag() = 0;
  virtual void RaiseDragEnd() = 0;
  T* AsT() { return static_cast<T*>(this); }

  void Began(rt::Vector2 position) override {
    RaiseOffset();
    if (this->IsDestroyed()) return;
    if (auto grabbed = FindPlanePoint(position)) _initOffset = this->GetTransform()->GetPosition() - *grabbed;
    Move(position);
    RaiseDown();
  }
  void Moved(rt::Vector2 position) override {
    Move(position);
    RaiseDrag();
  }
  void Ended(rt::Vector2) override { RaiseDragEnd(); }
  void Lost() override { RaiseDragEnd(); }
  void OnPaused(bool paused) override {
    if (!paused) this->End(_screenPosition);
  }

 private:
  // The plane counts also where it lies behind the camera.
  std::optional<rt::Vector3> FindPlanePoint(rt::Vector2 position) const {
    const std::optional<rt::Ray> ray = this->GetRay(position);
    if (!ray) return std::nullopt;
    float distance;
    _plane.Raycast(*ray, distance);
    return ray->GetPoint(distance);
  }
  void Move(rt::Vector2 position) {
    _screenPosition = position;
    const auto point = FindPlanePoint(position + _offset.value_or(rt::Vector2()));
    if (!_isUpdatePosition || !point) return;
    rt::Transform& object = *this->GetTransform();
    PlaceAt(object, LockAxes(_limitShaft, object.GetPosition(), _offset ? *point : *point + _initOffset));
    if (!_limit.IsOn()) return;
    const rt::Ref<rt::Camera>& camera = this->GetTextureCamera();
    const rt::Vector3 present = object.GetPosition();
    const rt::Vector3 allowed = _limit.Clamp(camera->WorldToScreenPoint(present), camera);
    PlaceAt(object, MoveOnPlane(present, _plane.normal, _limitShaft, allowed, *camera));
  }

  bool _isUpdatePosition = true;
  rt::Plane _plane;
  std::optional<rt::Vector2> _offset;
  rt::Vector3 _initOffset;
  LimitShaft _limitShaft = LimitShaft::Null;
  ScreenLimit _limit;
  rt::Vector2 _screenPosition;
};

}  // namespace GestureCore
