#pragma once
#include "engine/scene/Behaviour.h"

namespace Kestrum::CodingTools {

// Draws the child's eye to one spot: a shade closes in around it, waits for presses there, opens out again and goes. It
// moves in unscaled time, and ends with its scene.
//
//   GuideMask::GetIns()->SetTimes(2)->Focus(bellOnScreen, {this, &Hall::Ring});
class GuideMask : public rt::Behaviour {
  RT_OBJECT(GuideMask)
  static constexpr float MASK_AREA_MAX = 40;  // the guide area's scale when nothing is shaded

  // Returns the overlay, made from its template when there is none.
  static rt::Ref<GuideMask> GetIns();

  // Each of these gives the overlay back.
  GuideMask* SetGuideAreaScale(float scale) { return Set(_guidAreaScale, scale); }
  GuideMask* SetClickAreaScale(float scale) { return Set(_clickAreaScale, scale); }
  GuideMask* SetTimes(int times) { return Set(_times, times); }  // with 0, only Spread ends the guide
  GuideMask* SetFocusDuration(float duration) { return Set(_focusDuration, duration); }
  GuideMask* SetSpreadDuration(float duration) { return Set(_spreadDuration, duration); }
  GuideMask* OnFocusComplete(rt::Action<> complete) { return Set(_focusComplete, std::move(complete)); }
  GuideMask* OnSpreadComplete(rt::Action<> complete) { return Set(_spreadComplete, std::move(complete)); }
  // Closes in on that pixel, in place of whatever the overlay was doing.
  GuideMask* Focus(rt::Vector2 screenPosition, rt::Action<> clickComplete = {});
  // Opens out and destroys the overlay, also while it is still closing in.
  void Spread();

 protected:
  void OnDestroyed() override;

 private:
  template <class T>
  GuideMask* Set(T& setting, T value) {
    setting = std::move(value);
    return this;
  }
  // Stops what is under way, and hides the touch target.
  void Init();
  rt::Routine Focusing(rt::Vector2 screenPosition, rt::Action<> clickComplete);
  void ScaleArea(float scale, float seconds, rt::Action<> done);
  void Focused();
  void Down();
  void End();

  rt::Ref<rt::Transform> _guideArea, _clickArea;
  rt::Action<> _focusComplete, _clickComplete, _spreadComplete;
  int _times = 1;
  float _guidAreaScale = 3.5f, _clickAreaScale = 3.5f;
  float _focusDuration = 0.35f, _spreadDuration = 0.35f;
  int _moves = 0;  // counts the calls of Focus and Spread, so that a callback's own call is noticed
};

}  // namespace Kestrum::CodingTools
