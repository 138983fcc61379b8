#pragma once
#include "engine/scene/Behaviour.h"
#include "engine/scene/EditorHooks.h"

namespace Kestrum::Framework::Tools {

// Keeps its object on the screen and clear of the host's banner, which lies at the top middle. Scripts start it and
// move the object through it:
//
//   limit->marginBottom = 20;  limit->Init(false);  ...  limit->SetPosition(x, y);
//
// Lengths of the screen are in pixels of one that is 600 high.
class AdMoveLimit : public rt::Behaviour, public rt::IEditorHooks {
  RT_OBJECT(AdMoveLimit)
  float marginLeft = 0, marginRight = 0, marginTop = 0, marginBottom = 0;
  bool isLimitRect = true;  // the object stays below the banner; when off, it may also go beside it
  // The object's box around its position, in units of the world. An object with a box collider has that box, made
  // larger by the size as a factor and moved by the offset.
  rt::Vector2 offset, size = rt::Vector2::One();

  // Begins at the next physics step. Does nothing on an inactive object.
  void Init(std::optional<bool> ignoreCollider = {});
  rt::Routine InitRectDelay(bool ignoreCollider);
  void InitRect(bool ignoreCollider);
  void SetPosition(float x, float y);
  void SetLocalPosition(float x, float y);
  // Moves the object to the nearest place where it may be, once the limits are known.
  void LimitInRect();

  // Returns where the object's position may lie.
  const std::vector<rt::Bounds>& GetLimitArea() const { return limitArea; }
  // Outlines the limits and the banner.
  void OnDrawGizmos() override;

 protected:
  void OnEnabled() override;

 private:
  void AddArea(rt::Vector2 min, rt::Vector2 max);
  rt::Bounds GetView() const;

  rt::Vector2 boundingOffset;
  rt::Rect boundingRect;
  std::vector<rt::Bounds> limitArea;
  rt::Bounds _bannerBounds;
  rt::Bounds _view;      // what the camera showed when they were measured
  bool isAddAD = false;  // the limits leave room for the banner
  bool isIgnoreCollider = false;
  bool _hasInit = false;
  std::optional<bool> _waiting;  // Init's choice, until it is carried out
};

}  // namespace Kestrum::Framework::Tools
