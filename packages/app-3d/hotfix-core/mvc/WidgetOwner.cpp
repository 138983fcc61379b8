#include "app-3d/hotfix-core/mvc/WidgetOwner.h"

#include "app-3d/hotfix-core/mvc/BaseWidget.h"
#include "engine/core/Describe.h"
#include "engine/core/TakeOut.h"

namespace Hotfix::Core {

RT_CLASS(WidgetOwner);

rt::Ref<BaseWidget> WidgetOwner::AddWidget(const rt::Type& type, const rt::Ref<rt::Transform>& onObject) {
  try {
    if (type.IsAbstract()) throw rt::Exception("Can not find public constructor: " + std::string(type.GetFullName()));
    auto widget = rt::Cast<BaseWidget>(type.Make());
    widget->Setup(onObject, &AsObject());
    Keep(widget);
    return widget;
  } catch (...) {
    rt::LogException(std::current_exception());
    return nullptr;
  }
}
void WidgetOwner::TakeIn(const rt::Ref<BaseWidget>& widget) {
  if (widget.IsNull()) return;
  widget->SetParent(&AsObject());
  Keep(widget);
}
// In a long scene many come and go with their objects.
void WidgetOwner::Keep(const rt::Ref<BaseWidget>& widget) {
  rt::TakeOut(_widgets, [](const auto& each) { return each->GetIsDisposed(); });
  _widgets.push_back(widget);
  if (_end) RemoveAllWidget(*_end);
}
void WidgetOwner::RemoveWidget(const rt::Ref<BaseWidget>& widget, bool destroyObject) {
  auto found = std::ranges::find(_widgets, widget);
  if (found == _widgets.end()) return;
  rt::Ref<BaseWidget> removed = *found;
  _widgets.erase(found);
  removed->Dispose(destroyObject);
}
void WidgetOwner::RemoveAllWidget(bool destroyObject) {
  for (const rt::Ref<BaseWidget>& widget : std::exchange(_widgets, {})) widget->Dispose(destroyObject);
}
void WidgetOwner::EndWidgets(bool destroyObject) {
  _end = destroyObject;
  RemoveAllWidget(destroyObject);
}

}  // namespace Hotfix::Core
