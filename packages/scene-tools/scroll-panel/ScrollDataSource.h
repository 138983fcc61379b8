#pragma once
#include "engine/core/Delegate.h"
#include "engine/scene/Behaviour.h"
#include "engine/scene/content/DataAsset.h"

namespace Kestrum::Nimbo::ScrollPanel {

// Says what a panel's items look like, how many entries there are, and fills an item with one of them.
class ScrollDataSourceBase : public rt::DataAsset {
  RT_OBJECT(ScrollDataSourceBase)
  float itemSize = 0;  // along the scroll axis, in the canvas's units
  rt::Ref<rt::SceneObject> templatePrefab;

  virtual int GetDataLength() const = 0;
  // An item that comes back into view is still inactive here.
  virtual void SetData(const rt::Ref<rt::SceneObject>& scrollItem, int index) = 0;
};

// A source that asks two functions. Until it has them there is one entry, and items stay as the template has them.
class ScrollDataSource : public ScrollDataSourceBase {
  RT_OBJECT(ScrollDataSource)
  using LengthFunc = rt::Delegate<int()>;
  using SetDataAction = rt::Action<const rt::Ref<rt::SceneObject>&, int>;

  void SetScrollData(LengthFunc dataLengthFunc, SetDataAction setDataAction);
  int GetDataLength() const override { return _dataLengthFunc ? _dataLengthFunc() : 1; }
  void SetData(const rt::Ref<rt::SceneObject>& scrollItem, int index) override;

 protected:
  void OnDestroyed() override { SetScrollData(nullptr, nullptr); }

 private:
  LengthFunc _dataLengthFunc;
  SetDataAction _setDataAction;
};

// Stands beside a panel and hands it a game's two functions. Logs an error when there is no panel.
class ScrollAdapter : public rt::Behaviour {
  RT_OBJECT(ScrollAdapter)
  void SetScrollData(ScrollDataSource::LengthFunc dataLengthFunc, ScrollDataSource::SetDataAction setDataAction);
};

}  // namespace Kestrum::Nimbo::ScrollPanel
