#include "scene-tools/scroll-panel/ScrollDataSource.h"

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "scene-tools/scroll-panel/ScrollPanel.h"

namespace Kestrum::Nimbo::ScrollPanel {

void ScrollDataSource::SetScrollData(LengthFunc dataLengthFunc, SetDataAction setDataAction) {
  _dataLengthFunc = std::move(dataLengthFunc);
  _setDataAction = std::move(setDataAction);
}

void ScrollDataSource::SetData(const rt::Ref<rt::SceneObject>& scrollItem, int index) {
  if (_setDataAction) _setDataAction(scrollItem, index);
}

void ScrollAdapter::SetScrollData(ScrollDataSource::LengthFunc dataLengthFunc,
                                  ScrollDataSource::SetDataAction setDataAction) {
  auto panel = GetComponent<ScrollPanel>();
  if (!panel) return rt::LogError("ERROR! ScrollAdapter对应游戏物体上没有ScrollPanel组件！！" + GetName());
  panel->SetScrollData(std::move(dataLengthFunc), std::move(setDataAction));
}

RT_CLASS(ScrollDataSourceBase, RT_BASES(rt::DataAsset), RT_FIELD(itemSize), RT_FIELD(templatePrefab));
RT_CLASS(ScrollDataSource, RT_BASES(ScrollDataSourceBase));
RT_CLASS(ScrollAdapter, RT_BASES(rt::Behaviour));

}  // namespace Kestrum::Nimbo::ScrollPanel
