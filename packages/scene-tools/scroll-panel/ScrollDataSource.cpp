#include "scene-tools/scroll-panel/ScrollDataSource.h"

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "scene-tools/scroll-panel/ScrollPanel.h"

namespace Kestrum::Nimbo::ScrollPanel {

void ScrollDataSource::SetScrollData(LengthFunc dataLengthFunc, SetDataAction setDataAction) {
  _dataLengthFunc = std::move(dataLengthFunc);
  _setDataAction = std::move(setDataAction);
  _filledBy = nullptr;
}

int ScrollDataSource::GetDataLength() const { return _dataLengthFunc ? _dataLengthFunc() : 1; }

void ScrollDataSource::SetData(const rt::Ref<rt::SceneObject>& scrollItem, int index) {
  if (_setDataAction) _setDataAction(scrollItem, index);
}

void ScrollAdapter::SetScrollData(ScrollDataSource::LengthFunc dataLengthFunc,
                                  ScrollDataSource::SetDataAction setDataAction) {
  auto panel = GetComponent<ScrollPanel>();
  if (!panel) return rt::LogError("ERROR! ScrollAdapter对应游戏物体上没有ScrollPanel组件！！" + GetName());
  // A panel that has never been active has not taken its source yet.
  auto source = rt::Cast<ScrollDataSource>(panel->GetDataSource());
  if (!panel->GetDataSource()) source = rt::Cast<ScrollDataSource>(panel->scrollDataSourceObject);
  if (!source) return rt::LogError("The scroll panel '" + GetName() + "' has no ScrollDataSource to take the data.");
  source->SetScrollData(std::move(dataLengthFunc), std::move(setDataAction));
  source->_filledBy = this;
  _source = source;
  panel->ForceUpdate();
}

void ScrollAdapter::Rest(bool forGood) {
  Behaviour::Rest(forGood);
  if (!forGood) return;
  const rt::Ref<ScrollDataSource> source = std::move(_source);
  if (source && source->_filledBy == this) source->SetScrollData(nullptr, nullptr);
}

RT_CLASS(ScrollDataSourceBase, RT_BASES(rt::DataAsset), RT_FIELD(itemSize), RT_FIELD(templatePrefab));
RT_CLASS(ScrollDataSource, RT_BASES(ScrollDataSourceBase));
RT_CLASS(ScrollAdapter, RT_BASES(rt::Behaviour));

}  // namespace Kestrum::Nimbo::ScrollPanel
