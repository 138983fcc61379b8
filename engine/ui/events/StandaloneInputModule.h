#pragma once
#include "engine/ui/events/PointerInputModule.h"

namespace rt {

// Touches, mouse and navigation keys.
class StandaloneInputModule : public PointerInputModule {
  RT_OBJECT(StandaloneInputModule)
 public:
  std::string horizontalAxis = "Horizontal", verticalAxis = "Vertical", submitButton = "Submit",
              cancelButton = "Cancel";
  float inputActionsPerSecond = 10;  // while a direction is held
  float repeatDelay = 0.5f;          // seconds before it repeats at all
  bool forceModuleActive = false;

  void UpdateModule() override;
  bool ShouldActivateModule() override;
  void ActivateModule() override;
  void DeactivateModule() override;
  void Process() override;

 protected:
  bool ProcessTouchEvents();  // false without touches
  void ProcessMouseEvent();

  // These tell whether somebody has used the event.
  bool SendUpdateEventToSelectedObject();
  bool SendMoveEventToSelectedObject();
  bool SendSubmitEventToSelectedObject();

 private:
  void ProcessMouseButton(const PointerRecord& record);
  Vector2 GetRawMoveVector() const;

  Vector2 _lastMousePosition, _mousePosition;
  Vector2 _lastMoveVector;
  int _consecutiveMoves = 0;
  Ref<PointerEventData> _lastTouch;  // only tells of its clicks, which the next touch may continue
  double _lastMoveTime = 0;
};

}  // namespace rt
