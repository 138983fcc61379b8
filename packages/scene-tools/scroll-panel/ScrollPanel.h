#pragma once
#include <optional>

#include "engine/core/ThreadSafeEvent.h"
#include "engine/ui/RectTransform.h"
#include "scene-tools/scroll-panel/ScrollContrllerManager.h"
#include "scene-tools/scroll-panel/ScrollDataSource.h"

namespace Kestrum::Nimbo::ScrollPanel {

class ScrollPanelItemSelectorBase;

// Marks an item of a panel, and knows which entry it shows now.
class ScrollPanelItem : public rt::Behaviour {
  RT_OBJECT(ScrollPanelItem)
  int GetDataIndex() const { return _dataIndex; }

 private:
  friend class ScrollPanel;
  int _dataIndex = 0;
};

struct ScrollHelper {
  static float GetScrollValFromVector2(rt::Vector2 v) { return v.x + v.y; }
  static float GetElasticFactor(float val, float min, float max, float pow) {
    return std::pow((val - min) / (max - min), pow);
  }
};

// A strip of equally large items of which only as many exist as fill its rectangle, and one more: they are placed and
// filled anew whenever the container has moved. Controllers (ScrollControllers.h) move it, a selector
// (ItemSelectors.h) tells of picked items.
//
//   list->GetComponent<ScrollAdapter>()->SetScrollData([] { return 500; }, {this, &Shop::ShowToy});
//   list->GetComponent<ScrollPanel>()->OnItemSelect.Add({rt::WeakRef(this), &Shop::OnPick});
//
// The scroll value is the container's anchored position along the axis. It falls from 0 as a horizontal list goes on,
// and rises as a vertical one does. A list that fits into its view can be pushed to either end, and rests there. Code
// that builds a panel sets it up before the object is first active.
class ScrollPanel : public rt::Behaviour {
  RT_OBJECT(ScrollPanel)
  enum class CoordType { UI, World };
  RT_NESTED_ENUM(CoordType, UI, World)
  enum class ScrollPivot { TopOrLeft, Center, BottomOrRight };
  RT_NESTED_ENUM(ScrollPivot, TopOrLeft, Center, BottomOrRight)
  enum class ScrollMode { Horizontal, Vertical };
  RT_NESTED_ENUM(ScrollMode, Horizontal, Vertical)
  enum class DataArrangeMode { Ascend, Descend };
  RT_NESTED_ENUM(DataArrangeMode, Ascend, Descend)
  enum class ItemSelectionMode { Click, Drag, Custom };
  RT_NESTED_ENUM(ItemSelectionMode, Click, Drag, Custom)

  rt::Ref<rt::RectTransform> container;
  rt::Ref<rt::DataAsset> scrollDataSourceObject;
  // Set before the panel starts, it says where the list begins, in place of the pivot.
  std::optional<float> initScrollVal;

  rt::ThreadSafeEvent<const rt::Ref<ScrollPanelItem>&> OnItemSelect;

  const rt::Ref<rt::RectTransform>& GetContainer() const { return container; }
  const rt::Ref<ScrollDataSourceBase>& GetDataSource() const { return _dataSource; }
  ScrollContrllerManager& GetScrollManager() { return _scrollManager; }
  float GetViewportSize() const { return _viewportSize; }
  float GetItemSize() const { return _dataSource ? _dataSource->itemSize : 0; }
  int GetDataLength() const { return _lengthFunc ? _lengthFunc() : _dataSource ? _dataSource->GetDataLength() : 0; }
  // Shows a game's own data, at once if the panel has started. Without a function the source is asked, which all lists
  // of a template share.
  void SetScrollData(ScrollDataSource::LengthFunc lengthFunc, ScrollDataSource::SetDataAction fillAction);

  ScrollMode GetScrollModeValue() const { return scrollMode; }
  void SetScrollModeValue(ScrollMode mode) { Rearrange(scrollMode, mode); }
  ScrollPivot GetScrollPivotValue() const { return scrollPivotMode; }
  void SetScrollPivotValue(ScrollPivot pivot) { Rearrange(scrollPivotMode, pivot); }
  DataArrangeMode GetDataArrangeModeValue() const { return dataArrangeMode; }
  void SetDataArrangeModeValue(DataArrangeMode mode) { Rearrange(dataArrangeMode, mode); }
  bool GetIsInfiniteScroll() const { return isInfiniteScroll; }
  void SetIsInfiniteScroll(bool on) { isInfiniteScroll = on; }
  bool GetDoSnapPosition() const { return doSnapPosition; }
  void SetDoSnapPosition(bool on) { doSnapPosition = on; }
  ItemSelectionMode GetItemSelectionModeValue() const { return itemSelectionMode; }
  void SetItemSelectionModeValue(ItemSelectionMode mode) { itemSelectionMode = mode; }
  // While it is on, every layout first puts a finite list back into its range.
  bool GetHardLimitScrollRange() const { return _hardLimitScrollRange; }
  void SetHardLimitScrollRange(bool on) { _hardLimitScrollRange = on; }
  // How far the list can be pulled past an end, as a share of the viewport.
  float GetElasticRange() const { return elasticRange; }
  void SetElasticRange(float share) { elasticRange = rt::Clamp01(share); }
  bool GetElastic() const { return elasticRange > 0; }

  float GetCurrentScrollVal() const { return ScrollHelper::GetScrollValFromVector2(container->GetAnchoredPosition()); }
  // The ends of the range; both are 0 for an infinite list.
  float GetMinScrollVal() const { return isInfiniteScroll ? 0 : _minScrollVal; }
  float GetMaxScrollVal() const { return isInfiniteScroll ? 0 : _maxScrollVal; }
  // The ends that the data gives any list, with the elastic stretch beyond them if that is asked for.
  float GetMinScrollVal(bool includeOtherFactors) const { return _minScrollVal - GetStretch(includeOtherFactors); }
  float GetMaxScrollVal(bool includeOtherFactors) const { return _maxScrollVal + GetStretch(includeOtherFactors); }
  // The entry that stands at the pivot; 0 when there is none.
  int GetItemIndex() const;
  // The nearest value at which an item stands at the pivot, or a finite list at its end. One beyond the ends is
  // returned as it is.
  float GetSnappedUIValue(float originVal) const;

  float GetScrollValue(CoordType type) const;
  // Both ignore a controller that is not in charge, and a value that is not finite.
  void SetScrollValue(const rt::Ref<IScrollController>& controller, float val, CoordType type);
  void MoveScrollValue(const rt::Ref<IScrollController>& controller, float val, CoordType type);

  // These convert lengths, not places. A single number is measured along x, also in a vertical list.
  float ConvertUI2WorldValue(float value) const { return container->TransformVector({value, 0, 0}).x; }
  float ConvertWorld2UIValue(float value) const { return container->InverseTransformVector({value, 0, 0}).x; }
  rt::Vector3 ConvertUI2WorldValue(rt::Vector2 value) const;
  rt::Vector2 ConvertWorld2UIValue(rt::Vector3 value) const;
  // Returns where a point of the screen lies in the plane in which the container is placed.
  std::optional<rt::Vector2> FindPoint(rt::Vector2 screenPoint) const;
  // Returns a length along the list's own axis.
  float ToUI(float value, CoordType type) const;

  // Measures the viewport again and lays the items out. That also happens when the view, the data or the item size has
  // changed. A list without stretch goes back into its range, and one that snaps glides to an item. The axis of
  // movement stays as at the start.
  void ForceUpdate();

  // Installs the selector for clicks, or that for drags if the panel's mode is Drag already. Custom throws
  // InvalidOperationException: a selector of one's own is installed by its class.
  void ChangeItemSelectionMode(ItemSelectionMode mode);
  template <std::derived_from<ScrollPanelItemSelectorBase> T>
  void ChangeItemSelectionMode() {
    ReplaceSelector(T::StaticType());
  }
  void FireSelectEvent(rt::Ref<ScrollPanelItem> item);

 protected:
  void OnCreated() override;
  void OnStarted() override;
  void OnLateFrame() override;
  void Rest(bool forGood) override;

 private:
  template <class T>
  void Rearrange(T& setting, T value) {
    if (std::exchange(setting, value) != value) ForceUpdate();
  }
  bool IsVertical() const { return scrollMode == ScrollMode::Vertical; }
  float GetAxisSign() const { return IsVertical() ? 1 : -1; }
  float GetStretch(bool wanted) const { return wanted && GetElastic() ? elasticRange * _viewportSize : 0; }
  // The end of the range that is not 0.
  float GetOtherEdge() const { return (GetItemSize() * GetDataLength() - _viewportSize) * GetAxisSign(); }
  // The value at which the whole list stands at its pivot.
  float GetPivotValue() const;
  // A centred list of an even length has its middle between two items. It rests there if an even number of them fills
  // the view, and else half an item further, so that there is one in the middle of the view.
  bool RestsBesidePivot() const;
  void Place(rt::RectTransform& rect, float value) const;

  float MeasureViewport() const;
  // Makes the items that the view lacks. Returns false when the panel has nothing to make them of.
  bool AddItems();
  void InvalidateScrollRange();
  void KeepInRange();
  void UpdateItemPositions();
  void RemoveSelectors(const rt::Type& type);
  void AddSelector(const rt::Type& type);
  void ReplaceSelector(const rt::Type& type);

  ScrollMode scrollMode = ScrollMode::Horizontal;
  ScrollPivot scrollPivotMode = ScrollPivot::TopOrLeft;
  DataArrangeMode dataArrangeMode = DataArrangeMode::Ascend;
  bool isInfiniteScroll = false;
  bool doSnapPosition = false;
  float elasticRange = 0.2f;
  ItemSelectionMode itemSelectionMode = ItemSelectionMode::Click;

  ScrollContrllerManager _scrollManager;
  rt::Ref<ScrollDataSourceBase> _dataSource;
  ScrollDataSource::LengthFunc _lengthFunc;
  ScrollDataSource::SetDataAction _fillAction;
  std::vector<rt::Ref<ScrollPanelItem>> _items;
  rt::Vector3 _movingVector;
  rt::Vector2 _lastPosition;
  float _viewportSize = 0;
  float _scrollPivot = 0;
  float _scrollOffset = 0;  // of the snap positions from the multiples of the item size
  float _minScrollVal = 0, _maxScrollVal = 0;
  float _lastItemSize = 0;
  int _lastDataLength = 0;
  bool _hardLimitScrollRange = false;
};

}  // namespace Kestrum::Nimbo::ScrollPanel
