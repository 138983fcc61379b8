#include "app-3d/hotfix-core/mvc/WidgetList.h"

#include "app-3d/hotfix-core/mvc/BaseWidget.h"
#include "engine/core/Exception.h"
#include "engine/core/TakeOut.h"

namespace Hotfix::Core {

rt::Ref<BaseWidget> WidgetList::Add(const rt::Type& type, const rt::Ref<rt::Transform>& transform, rt::Object* owner) {
  try {
    if (type.IsAbstract()) throw rt::Exception("Can not find public constructor: " + std::string(type.GetFullName()));
    auto widget = rt::Cast<BaseWidget>(type.Make());
    widget->Setup(transform, owner);
    Keep(widget);
    return widget;
  } catch (...) {
    rt::LogException(std::current_exception());
    return nullptr;
  }
}
void WidgetList::Add(const rt::Ref<BaseWidget>& widget, rt::Object* owner) {
  if (widget.IsNull()) return;
  widget->SetParent(owner);
  Keep(widget);
}
// In a long scene many come and go with their objects.
void WidgetList::Keep(const rt::Ref<BaseWidget>& widget) {
  rt::TakeOut(_widgets, [](const auto& each) { return each->GetIsDisposed(); });
  _widgets.push_back(widget);
  if (_end) RemoveAll(*_end);
}
void WidgetList::Remove(const rt::Ref<BaseWidget>& widget, bool destroyObject) {
  auto found = std::ranges::find(_widgets, widget);
  if (found == _widgets.end()) return;
  rt::Ref<BaseWidget> removed = *found;
  _widgets.erase(found);
  removed->Dispose(destroyObject);
}
void WidgetList::RemoveAll(bool destroyObject) {
  for (const rt::Ref<BaseWidget>& widget : std::exchange(_widgets, {})) widget->Dispose(destroyObject);
}
void WidgetList::End(bool destroyObject) {
  _end = destroyObject;
  RemoveAll(destroyObject);
}

}  // namespace Hotfix::Core
