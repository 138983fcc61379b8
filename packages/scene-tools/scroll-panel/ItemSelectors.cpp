#include "scene-tools/scroll-panel/ItemSelectors.h"

#include "engine/core/Describe.h"
#include "engine/device/Input.h"
#include "engine/device/Screen.h"
#include "engine/ui/events/BaseRaycaster.h"
#include "engine/ui/events/EventSystem.h"

namespace Kestrum::Nimbo::ScrollPanel {
namespace {

// All but the layer of what rays pass through.
constexpr int kHitLayers = ~(1 << 2);

rt::Vector2 GetPointerPosition() {
  const std::vector<rt::Touch>& touches = rt::Input::GetTouches();
  if (touches.empty()) return rt::Input::GetMousePosition();
  auto fresh = std::ranges::find(touches, rt::TouchPhase::Began, &rt::Touch::phase);
  return (fresh != touches.end() ? *fresh : touches.front()).position;
}

std::vector<rt::RaycastResult> CastAt(rt::Vector2 position, int layerMask) {
  std::vector<rt::RaycastResult> hits;
  auto system = rt::EventSystem::GetCurrent();
  if (!system) return hits;
  auto pointer = rt::New<rt::PointerEventData>(system);
  pointer->position = position;
  system->RaycastAll(pointer, hits);
  std::erase_if(hits, [&](const auto& hit) { return !hit.object || !(layerMask >> hit.object->GetLayer() & 1); });
  return hits;
}

rt::Ref<ScrollPanelItem> FindItem(rt::Vector2 position) {
  for (const rt::RaycastResult& hit : CastAt(position, kHitLayers)) {
    if (auto item = hit.object->GetComponentInParent<ScrollPanelItem>()) return item;
  }
  return nullptr;
}

}  // namespace

std::vector<rt::RaycastResult> UniversalRaycaster::Cast(int layerMask) {
  return CastAt(GetPointerPosition(), layerMask);
}

bool UniversalRaycaster::IsOnTop(const rt::Ref<rt::SceneObject>& go, int layerMask) {
  const auto hits = Cast(layerMask);
  return !hits.empty() && hits.front().object == go;
}

bool IsAcrossAxis(const ScrollPanel& panel, const rt::PointerEventData& pointer) {
  const auto from = panel.FindPoint(pointer.pressPosition), to = panel.FindPoint(pointer.position);
  const rt::Vector2 move = from && to ? *to - *from : rt::Vector2();
  const float x = std::abs(move.x), y = std::abs(move.y);
  return panel.GetScrollModeValue() == ScrollPanel::ScrollMode::Vertical ? x >= y : x <= y;
}

void ScrollPanelItemSelectorBase::Select(const rt::Ref<ScrollPanelItem>& item) {
  if (auto panel = _scrollPanel.Lock()) panel->FireSelectEvent(item);
}

void ScrollPanelItemSelectorClick::OnCreated() { _tolerance = rt::Screen::Get().width * 5.0f / 1366; }

void ItemPress::Begin(const rt::PointerEventData& pointer) {
  const rt::Ref<ScrollPanelItem> found = FindItem(pointer.position);
  // A finger beside the items does not take away what another one holds.
  if (found || !item || IsOf(pointer))
    *this = {found, found ? found->GetDataIndex() : 0, pointer.position, pointer.pointerId};
}

void ScrollPanelItemSelectorClick::OnPointerDown(const rt::Ref<rt::PointerEventData>& eventData) {
  _press.Begin(*eventData);
}

void ScrollPanelItemSelectorClick::OnPointerUp(const rt::Ref<rt::PointerEventData>& eventData) {
  if (!_press.IsOf(*eventData)) return;
  const ItemPress press = std::exchange(_press, {});
  if ((eventData->position - press.position).Magnitude() <= _tolerance) Select(press.GetShown());
}

void ScrollPanelItemSelectorDrag::OnPointerDown(const rt::Ref<rt::PointerEventData>& eventData) {
  _press.Begin(*eventData);
}

void ScrollPanelItemSelectorDrag::OnBeginDrag(const rt::Ref<rt::PointerEventData>& eventData) {
  auto panel = _scrollPanel.Lock();
  if (panel && _press.IsOf(*eventData) && IsAcrossAxis(*panel, *eventData)) Select(_press.GetShown());
}

void ScrollPanelItemSelectorDrag::OnEndDrag(const rt::Ref<rt::PointerEventData>& eventData) {
  if (_press.IsOf(*eventData)) _press = {};
}

RT_CLASS(ScrollPanelItemSelectorBase, RT_BASES(rt::Behaviour));
RT_CLASS(ScrollPanelItemSelectorClick,
         RT_BASES(ScrollPanelItemSelectorBase, rt::IPointerDownHandler, rt::IPointerUpHandler));
RT_CLASS(ScrollPanelItemSelectorDrag, RT_BASES(ScrollPanelItemSelectorBase, rt::IPointerDownHandler,
                                               rt::IBeginDragHandler, rt::IDragHandler, rt::IEndDragHandler));
RT_CLASS(ScrollPanelItemSelectorCustom, RT_BASES(ScrollPanelItemSelectorBase));

}  // namespace Kestrum::Nimbo::ScrollPanel
