#pragma once
#include "engine/ui/events/Handlers.h"
#include "scene-tools/scroll-panel/ScrollPanel.h"
#include "scene-tools/scroll-panel/TimerSystem.h"

// What moves a panel: the finger, a glide, the spring at the ends, page buttons. They stand on the panel's own object,
// where they also find each other, and do nothing until the panel has started.
namespace Kestrum::Nimbo::ScrollPanel {

// Remembers the last few values.
class ScrollValBuffer {
 public:
  explicit ScrollValBuffer(int bufferSize) : _bufferSize(std::max(bufferSize, 0)) { _buffer.reserve(_bufferSize + 1); }
  void SetVal(float val);
  // Returns their mean, or 0 when there are none.
  float GetVal() const;
  void Clear() { _buffer.clear(); }

 private:
  std::vector<float> _buffer;
  size_t _bufferSize;
};

// What the standard controllers share: their link to the panel.
class PanelController : public rt::Behaviour, public IScrollController {
  RT_OBJECT(PanelController)
  void SetScroll(const rt::Ref<ScrollPanel>& scroll) override { _scrollPanel = scroll; }

 protected:
  // Both return the panel if this controller may move it; the second asks for that right first.
  rt::Ref<ScrollPanel> GetPanelInCharge();
  rt::Ref<ScrollPanel> TakePanel();
  void ReleasePanel();

  rt::WeakRef<ScrollPanel> _scrollPanel;
};

// Pulls a list that is beyond an end back to it, by a fifth of the way in each frame.
class ScrollPanelElasticBackController : public PanelController {
  RT_OBJECT(ScrollPanelElasticBackController)
  int GetPriority() const override { return 1000; }
  // Returns the pull of this frame.
  float GetBackDelta() const;

 protected:
  void OnFrame() override;

 private:
  float _backFactor = 0.8f;
};

// Moves the list to a value, fast at first and then ever slower, also in a paused game. A finger on the panel holds it.
class ScrollPanelGlideController : public PanelController,
                                   public rt::IPointerDownHandler,
                                   public rt::IPointerUpHandler {
  RT_OBJECT(ScrollPanelGlideController)
  float glideSensitivity = 1;

  int GetPriority() const override { return 100; }
  void SetScroll(const rt::Ref<ScrollPanel>& scroll) override;
  // A fling of an intensity from 0 to 1. Without `doSnap` the panel's setting decides, here and below.
  void Glide(float intensity, int direction, std::optional<bool> doSnap = {});
  // Glides by that much, from where a running glide is to end.
  void Glide(ScrollPanel::CoordType coordType, float val, float time, std::optional<bool> doSnap = {});
  // Does nothing while a stronger controller is in charge.
  void GlideTo(ScrollPanel::CoordType coordType, float val, float time, std::optional<bool> doSnap = {});

  void OnPointerDown(const rt::Ref<rt::PointerEventData>&) override { _pause |= bool(GetPanelInCharge()); }
  void OnPointerUp(const rt::Ref<rt::PointerEventData>&) override { _pause = false; }

 protected:
  void OnFrame() override;
  // Switched off, it would not hear the finger lift.
  void OnDisabled() override { _pause = false; }

 private:
  // Returns where the list is to be in this frame, or none when the glide is over.
  std::optional<float> Advance(const ScrollPanel& panel);

  rt::Ref<ScrollPanelElasticBackController> _backCtrl;
  float _startVal = 0, _endVal = 0, _lastVal = 0;
  float _displacementTime = 0, _displacementTimeLeft = 0;
  bool _pause = false;
};

// Follows the finger, less and less beyond the ends, and flings the list when it lifts. Of several fingers it
// follows the one that began to drag last.
class ScrollPanelMouseController : public PanelController,
                                   public rt::IPointerDownHandler,
                                   public rt::IBeginDragHandler,
                                   public rt::IDragHandler,
                                   public rt::IEndDragHandler {
  RT_OBJECT(ScrollPanelMouseController)
  int GetPriority() const override { return 0; }
  void SetScroll(const rt::Ref<ScrollPanel>& scroll) override;

  void OnPointerDown(const rt::Ref<rt::PointerEventData>&) override {}  // the press is for this list
  void OnBeginDrag(const rt::Ref<rt::PointerEventData>& eventData) override;
  void OnDrag(const rt::Ref<rt::PointerEventData>& eventData) override;
  void OnEndDrag(const rt::Ref<rt::PointerEventData>& eventData) override;

 protected:
  void OnFrame() override;
  // Switched off, it would not hear the drag end: nothing could move the list, and it could rest between two items.
  void OnDisabled() override;

 private:
  // Moves `ptOld` to the pointer, and returns how far that is for the list.
  float FollowPointer(const ScrollPanel& panel, const rt::PointerEventData& pointer);

  rt::Ref<ScrollPanelGlideController> _glider;
  ScrollValBuffer _buffer{3};  // the moves of the last frames
  rt::Vector2 ptOld;
  float _lastVal = 0;  // the move of this frame
  int _pointerId = 0;
};

// Turns pages, and shows that there is more to see. The glide controller does the moving.
class ScrollPanelPageFlipController : public PanelController {
  RT_OBJECT(ScrollPanelPageFlipController)
  float turnDuration = 1;
  int customPageSize = 0;  // in items; below 1, as many as the viewport shows whole

  int GetPriority() const override { return 50; }
  void SetScroll(const rt::Ref<ScrollPanel>& scroll) override;
  // Raises the scroll value by a page for a positive direction, and lowers it for a negative one.
  void Move(int direction);
  // Glides to the far end, stays, and comes back, unless the list has been moved on from there. An infinite list goes
  // round once instead. One that is under way already is left to it.
  void ShowOff(float showDuration, float stayDuration, float backDuration, bool inverseDirection);
  void ShowOffDefault() { ShowOff(0.5f, 0.5f, 1, false); }

 private:
  void Turn(const ScrollPanel& panel, float items, int direction);

  rt::Ref<ScrollPanelGlideController> _glider;
  rt::Ref<SimpleTimer> _hint;
};

// A game's own controller. Its function, called in each frame, asks for control and moves the panel itself.
class CustomControllerBase : public rt::Behaviour, public IScrollController {
  RT_OBJECT(CustomControllerBase)
  int priority = 0;
  rt::Action<> customUpdate;

  int GetPriority() const override { return priority; }
  void SetScroll(const rt::Ref<ScrollPanel>&) override {}

 protected:
  void OnFrame() override;
  void Rest(bool forGood) override {
    Behaviour::Rest(forGood);
    if (forGood) customUpdate = nullptr;
  }
};

}  // namespace Kestrum::Nimbo::ScrollPanel
