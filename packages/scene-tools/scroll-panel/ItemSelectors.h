#pragma once
#include "engine/ui/events/Handlers.h"
#include "scene-tools/scroll-panel/ScrollPanel.h"

// What counts as picking an item of a panel. The panel puts one selector on its own object.
namespace Kestrum::Nimbo::ScrollPanel {

// Asks the event system what lies under the finger that has just come down, or else under the first one or the mouse.
struct UniversalRaycaster {
  // Returns the hits on those layers from the front to the back; none when there is no event system.
  static std::vector<rt::RaycastResult> Cast(int layerMask);
  static bool IsOnTop(const rt::Ref<rt::SceneObject>& go, int layerMask);
};

class ScrollPanelItemSelectorBase : public rt::Behaviour {
  RT_OBJECT(ScrollPanelItemSelectorBase)
  // Attaches the selector to a scroll panel. Passing null detaches the selector.
  void SetScroll(const rt::Ref<ScrollPanel>& scroll) { _scrollPanel = scroll; }

 protected:
  void Select(const rt::Ref<ScrollPanelItem>& item);

  rt::WeakRef<ScrollPanel> _scrollPanel;
};

// The item on which a finger has come down; of several fingers, the last one.
struct ItemPress {
  void Begin(const rt::PointerEventData& pointer);
  bool IsOf(const rt::PointerEventData& pointer) const { return pointerId == pointer.pointerId; }
  // Returns the item, or none when it has been hidden meanwhile, or shows another entry.
  rt::Ref<ScrollPanelItem> GetShown() const {
    return item && item->IsActiveAndEnabled() && item->GetDataIndex() == index ? item : nullptr;
  }

  rt::Ref<ScrollPanelItem> item;
  int index = 0;  // of the entry that it showed then
  rt::Vector2 position;
  int pointerId = -1;
};

// Picks the item on which a finger comes down and lifts again without having moved.
class ScrollPanelItemSelectorClick : public ScrollPanelItemSelectorBase,
                                     public rt::IPointerDownHandler,
                                     public rt::IPointerUpHandler {
  RT_OBJECT(ScrollPanelItemSelectorClick)
  void OnPointerDown(const rt::Ref<rt::PointerEventData>& eventData) override;
  void OnPointerUp(const rt::Ref<rt::PointerEventData>& eventData) override;

 protected:
  void OnCreated() override;
  void OnPaused(bool) override { _press = {}; }

 private:
  ItemPress _press;
  float _tolerance = 0;  // in pixels
};

// Picks the item that is pulled out of the list, across its axis.
class ScrollPanelItemSelectorDrag : public ScrollPanelItemSelectorBase,
                                    public rt::IPointerDownHandler,
                                    public rt::IBeginDragHandler,
                                    public rt::IDragHandler,
                                    public rt::IEndDragHandler {
  RT_OBJECT(ScrollPanelItemSelectorDrag)
  void OnPointerDown(const rt::Ref<rt::PointerEventData>& eventData) override;
  void OnBeginDrag(const rt::Ref<rt::PointerEventData>& eventData) override;
  // Only an object that takes drags hears of their beginning.
  void OnDrag(const rt::Ref<rt::PointerEventData>&) override {}
  void OnEndDrag(const rt::Ref<rt::PointerEventData>& eventData) override;

 protected:
  void OnPaused(bool) override { _press = {}; }

 private:
  ItemPress _press;
};

// The base of a game's own selectors.
class ScrollPanelItemSelectorCustom : public ScrollPanelItemSelectorBase {
  RT_OBJECT(ScrollPanelItemSelectorCustom)
  void FireSelectEvent(const rt::Ref<ScrollPanelItem>& item) { Select(item); }
};

// Tells whether a pointer's drag scrolls nothing, and pulls an item out instead. An exact diagonal does.
bool IsAcrossAxis(const ScrollPanel& panel, const rt::PointerEventData& pointer);

}  // namespace Kestrum::Nimbo::ScrollPanel
