#include "scene-tools/scroll-panel/ScrollPanel.h"

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/device/Application.h"
#include "engine/scene/content/Copy.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/ScreenPoint.h"
#include "scene-tools/scroll-panel/ItemSelectors.h"
#include "scene-tools/scroll-panel/ScrollControllers.h"

namespace Kestrum::Nimbo::ScrollPanel {
namespace {

// No screen shows more; an item size that asks for them is a mistake.
constexpr float kMostItems = 10000;

// Into 0 <= result < length. Without a length the position stays.
int Wrap(int64_t position, int length) { return int(length > 0 ? (position % length + length) % length : position); }

}  // namespace

void ScrollPanel::OnCreated() {
  _dataSource = rt::Cast<ScrollDataSourceBase>(scrollDataSourceObject);
  _movingVector = IsVertical() ? rt::Vector3{0, 1, 0} : rt::Vector3{1, 0, 0};
  if (!container) return;
  const rt::Vector2 anchor = IsVertical() ? rt::Vector2{0.5f, 1} : rt::Vector2{0, 0.5f};
  container->SetAnchors(anchor, anchor);
  container->SetAnchoredPosition({});
}

void ScrollPanel::OnStarted() {
  rt::Ref self(this);
  _viewportSize = MeasureViewport();
  const auto oldChildren = container ? container->GetChildren() : std::vector<rt::Ref<rt::Transform>>();
  if (!AddItems()) {
    return rt::LogError("The scroll panel '" + GetName() +
                        "' needs a container, and a data source with a template and a usable item size.");
  }
  // They go last, because the template may be one of them.
  for (const auto& child : oldChildren) {
    const bool isPlaying = rt::Application::Get().isPlaying;
    isPlaying ? rt::Destroy(child->GetSceneObject()) : rt::DestroyImmediate(child->GetSceneObject());
  }
  for (auto& controller : GetComponentsInChildren<IScrollController>()) controller->SetScroll(self);
  InvalidateScrollRange();
  const float start = GetPivotValue();
  Place(*container, initScrollVal.value_or(doSnapPosition ? GetSnappedUIValue(start) : start));
  _lastPosition = container->GetAnchoredPosition();
  UpdateItemPositions();
  if (!self) return;
  if (itemSelectionMode != ItemSelectionMode::Custom) return ChangeItemSelectionMode(itemSelectionMode);
  // A copy has the selector of its original.
  const auto selector = GetComponent<ScrollPanelItemSelectorBase>();
  if (!selector) {
    throw rt::InvalidOperationException(
        "不能单独设置ItemSelectionMode为Custom模式，应当在代码中手动调用ChangeItemSelectionMode<T>()"
        "方法改变为Custom模式！");
  }
  selector->SetScroll(self);
}

void ScrollPanel::OnLateFrame() {
  if (_items.empty() || !container) return;
  rt::Ref self(this);
  if (GetDataLength() != _lastDataLength || GetItemSize() != _lastItemSize || MeasureViewport() != _viewportSize)
    ForceUpdate();
  if (!container || (container->GetAnchoredPosition() - _lastPosition).SqrMagnitude() < 1e-10f) return;
  UpdateItemPositions();
  if (container) _lastPosition = container->GetAnchoredPosition();
}

void ScrollPanel::Rest(bool forGood) {
  Behaviour::Rest(forGood);
  if (!forGood) return;
  OnItemSelect.Clear();
  _items.clear();
  _lengthFunc = nullptr;
  _fillAction = nullptr;
  _dataSource = nullptr;
  scrollDataSourceObject = nullptr;
}

float ScrollPanel::MeasureViewport() const {
  const rt::RectTransform* rect = GetTransform()->AsRect();
  const rt::Vector2 size = rect ? rect->GetSize() : rt::Vector2();
  return IsVertical() ? size.y : size.x;
}

bool ScrollPanel::AddItems() {
  // The template may have been one of the container's old children. Then an item serves as well.
  rt::Ref<rt::SceneObject> original = _dataSource->templatePrefab;
  if (!original && !_items.empty()) original = _items.front()->GetSceneObject();
  if (!container || !(GetItemSize() > 0) || !original) return false;
  const float count = std::ceil(std::max(_viewportSize, 0.0f) / GetItemSize()) + 1;
  if (!(count <= kMostItems)) return false;
  while (std::ssize(_items) < int(count)) {
    rt::Ref<rt::SceneObject> object = rt::Copy(original, container);
    object->SetName("ScrollItem" + std::to_string(_items.size()));
    if (!rt::Application::Get().isPlaying) object->SetHideFlags(rt::HideFlags::NotSaved);
    rt::RectTransform::Of(*object);
    _items.push_back(object->GetOrAddComponent<ScrollPanelItem>());
  }
  return true;
}

float ScrollPanel::GetPivotValue() const {
  if (scrollPivotMode == ScrollPivot::TopOrLeft) return 0;
  return scrollPivotMode == ScrollPivot::Center ? GetOtherEdge() * 0.5f : GetOtherEdge();
}

bool ScrollPanel::RestsBesidePivot() const {
  return scrollPivotMode == ScrollPivot::Center && GetDataLength() % 2 == 0 &&
         std::fmod(std::round(_viewportSize / GetItemSize()), 2.0f) == 1;
}

void ScrollPanel::SetScrollData(ScrollDataSource::LengthFunc lengthFunc, ScrollDataSource::SetDataAction fillAction) {
  _lengthFunc = std::move(lengthFunc);
  _fillAction = std::move(fillAction);
  ForceUpdate();
}

void ScrollPanel::InvalidateScrollRange() {
  _lastDataLength = GetDataLength();
  _lastItemSize = GetItemSize();
  const float otherEdge = GetOtherEdge();
  _scrollPivot = GetItemSize() * 0.5f;
  _minScrollVal = std::min(0.0f, otherEdge);
  _maxScrollVal = std::max(0.0f, otherEdge);
  const float rest = GetPivotValue() + (RestsBesidePivot() ? _scrollPivot : 0);
  _scrollOffset = GetItemSize() > 0 ? std::fmod(rest, GetItemSize()) : 0;
}

void ScrollPanel::ForceUpdate() {
  const rt::Ref self(this);
  _viewportSize = MeasureViewport();
  if (!_items.empty()) AddItems();
  InvalidateScrollRange();
  if (!GetElastic()) KeepInRange();
  UpdateItemPositions();
  if (const auto glider = self ? GetComponent<ScrollPanelGlideController>() : nullptr) glider->Glide(0, 1);
}

void ScrollPanel::KeepInRange() {
  if (container && !isInfiniteScroll)
    Place(*container, std::clamp(GetCurrentScrollVal(), _minScrollVal, _maxScrollVal));
}

void ScrollPanel::UpdateItemPositions() {
  const float size = GetItemSize();
  if (_items.empty() || !container || !(size > 0)) return;
  rt::Ref self(this);
  if (_hardLimitScrollRange) KeepInRange();
  const int64_t base = rt::ToInt(std::floor(GetCurrentScrollVal() * GetAxisSign() / size));
  // Filling an item runs a game's code, which may shorten the data or destroy the panel.
  for (int slot = 0; slot < std::ssize(_items); ++slot) {
    const rt::Ref<ScrollPanelItem> item = _items[slot];
    const int length = GetDataLength();
    if (!item || !_dataSource) continue;
    const int64_t position = base + slot;
    const int index = Wrap(position, length);
    item->_dataIndex = dataArrangeMode == DataArrangeMode::Descend ? int(int64_t(length) - 1 - index) : index;
    Place(*item->GetTransform()->AsRect(), (size * slot + size * base + _scrollPivot) * -GetAxisSign());
    const bool isShown = isInfiniteScroll ? length > 0 : position >= 0 && position < length;
    // One that cannot be filled leaves the others usable.
    const auto fill = [&, own = _fillAction, source = _dataSource] {
      own ? own(item->GetSceneObject(), item->_dataIndex) : source->SetData(item->GetSceneObject(), item->_dataIndex);
    };
    if (isShown) rt::Guarded(fill, this);
    if (item && item->GetSceneObject()->GetActiveSelf() != isShown) item->GetSceneObject()->SetActive(isShown);
  }
}

void ScrollPanel::Place(rt::RectTransform& rect, float value) const {
  if (std::isfinite(value)) rect.SetAnchoredPosition({value * _movingVector.x, value * _movingVector.y});
}

int ScrollPanel::GetItemIndex() const {
  const float size = GetItemSize();
  const int length = GetDataLength();
  if (length <= 0 || !(size > 0)) return 0;
  const bool ascends = dataArrangeMode == DataArrangeMode::Ascend;
  const float order = ascends ? 1 : -1, sign = GetAxisSign();
  const float overhang = size * length - _viewportSize;
  // The entry `first` comes to the pivot at the scroll value `origin`.
  float origin = -order * sign * size * 0.5f;
  float first = ascends ? 0 : length - 1;
  if (scrollPivotMode == ScrollPivot::Center) {
    origin = overhang * sign * 0.5f;
    first = length / 2 + (RestsBesidePivot() ? 0 : 0.5f);
  } else if (scrollPivotMode == ScrollPivot::BottomOrRight) {
    origin = (origin * sign + overhang) * sign;
    first = ascends ? length - 1 : length;
  }
  return Wrap(rt::ToInt(std::floor((GetCurrentScrollVal() - origin) * order * sign / size + first)), length);
}

float ScrollPanel::GetSnappedUIValue(float originVal) const {
  const float size = GetItemSize();
  if (!(size > 0) || (!isInfiniteScroll && (originVal < _minScrollVal || originVal > _maxScrollVal))) return originVal;
  const float middle = std::nearbyint(originVal / size) * size + _scrollOffset;
  const float nearest = std::min({middle, middle - size, middle + size},
                                 [&](float a, float b) { return std::abs(a - originVal) < std::abs(b - originVal); });
  return isInfiniteScroll ? nearest : std::clamp(nearest, _minScrollVal, _maxScrollVal);
}

float ScrollPanel::GetScrollValue(CoordType type) const {
  const rt::Vector3 position = type == CoordType::World ? container->GetPosition() : container->GetAnchoredPosition3D();
  return IsVertical() ? position.y : position.x;
}

float ScrollPanel::ToUI(float value, CoordType type) const {
  if (type == CoordType::UI) return value;
  const rt::Vector2 length = ConvertWorld2UIValue(_movingVector * value);
  return IsVertical() ? length.y : length.x;
}

void ScrollPanel::SetScrollValue(const rt::Ref<IScrollController>& controller, float val, CoordType type) {
  if (_scrollManager.IsInCharge(controller)) Place(*container, ToUI(val, type));
}

void ScrollPanel::MoveScrollValue(const rt::Ref<IScrollController>& controller, float val, CoordType type) {
  SetScrollValue(controller, GetScrollValue(CoordType::UI) + ToUI(val, type), CoordType::UI);
}

rt::Vector3 ScrollPanel::ConvertUI2WorldValue(rt::Vector2 value) const {
  return container->TransformVector({value.x, value.y, 0});
}

rt::Vector2 ScrollPanel::ConvertWorld2UIValue(rt::Vector3 value) const {
  const rt::Vector3 local = container->InverseTransformVector(value);
  return {local.x, local.y};
}

std::optional<rt::Vector2> ScrollPanel::FindPoint(rt::Vector2 screenPoint) const {
  const auto plane = container->GetParent();
  const auto canvas = GetComponentInParent<rt::Canvas>();
  if (!plane) return std::nullopt;
  return rt::ScreenPointToLocalPoint(*plane, screenPoint, canvas ? canvas->GetEventCamera() : nullptr);
}

void ScrollPanel::ChangeItemSelectionMode(ItemSelectionMode mode) {
  if (mode == ItemSelectionMode::Custom)
    throw rt::InvalidOperationException("不能单独设置Custom模式，应当调用ChangeItemSelectionMode<T>()方法！");
  if (mode == ItemSelectionMode::Drag && itemSelectionMode != ItemSelectionMode::Drag) return;
  const rt::Type& click = ScrollPanelItemSelectorClick::StaticType();
  const rt::Type& drag = ScrollPanelItemSelectorDrag::StaticType();
  // One of the same kind goes too, or every pick would be told twice.
  RemoveSelectors(click);
  RemoveSelectors(drag);
  AddSelector(mode == ItemSelectionMode::Click ? click : drag);
}

void ScrollPanel::ReplaceSelector(const rt::Type& type) {
  RemoveSelectors(ScrollPanelItemSelectorBase::StaticType());
  itemSelectionMode = &type == &ScrollPanelItemSelectorClick::StaticType()  ? ItemSelectionMode::Click
                      : &type == &ScrollPanelItemSelectorDrag::StaticType() ? ItemSelectionMode::Drag
                                                                            : ItemSelectionMode::Custom;
  AddSelector(type);
}

void ScrollPanel::RemoveSelectors(const rt::Type& type) {
  for (auto& selector : GetSceneObject()->GetComponents(type)) {
    rt::Cast<ScrollPanelItemSelectorBase>(selector)->SetScroll(nullptr);
    rt::Destroy(selector);
  }
}

void ScrollPanel::AddSelector(const rt::Type& type) {
  rt::Cast<ScrollPanelItemSelectorBase>(GetSceneObject()->AddComponent(type))->SetScroll(this);
}

void ScrollPanel::FireSelectEvent(rt::Ref<ScrollPanelItem> item) {
  if (item) OnItemSelect.Raise(item);
}

RT_CLASS(ScrollPanelItem, RT_BASES(rt::Behaviour), RT_GETTER(DataIndex));
RT_CLASS(ScrollPanel, RT_BASES(rt::Behaviour), RT_FIELD(container), RT_FIELD(scrollMode), RT_FIELD(scrollPivotMode),
         RT_FIELD(dataArrangeMode), RT_FIELD(isInfiniteScroll), RT_FIELD(doSnapPosition), RT_FIELD(elasticRange),
         RT_FIELD(itemSelectionMode), RT_FIELD(scrollDataSourceObject), RT_GETTER(ItemIndex),
         RT_GETTER(CurrentScrollVal), RT_METHOD(ForceUpdate));

}  // namespace Kestrum::Nimbo::ScrollPanel
