#pragma once
#include <optional>
#include <vector>

#include "engine/core/Type.h"

namespace rt {
class Transform;
}

namespace Hotfix::Core {

class BaseWidget;

// The widgets of a mediator or of another widget, which they go with.
class WidgetList {
 public:
  // Makes one on an object. None, and the reason in the log, when that fails.
  rt::Ref<BaseWidget> Add(const rt::Type& type, const rt::Ref<rt::Transform>& transform, rt::Object* owner);
  void Add(const rt::Ref<BaseWidget>& widget, rt::Object* owner);
  void Remove(const rt::Ref<BaseWidget>& widget, bool destroyObject);
  void RemoveAll(bool destroyObject);
  // For the end of their owner. A widget that comes later, as one does that ends its owner while it is made, goes too.
  void End(bool destroyObject);
  bool HasEnded() const { return _end.has_value(); }

 private:
  void Keep(const rt::Ref<BaseWidget>& widget);
  std::vector<rt::Ref<BaseWidget>> _widgets;
  std::optional<bool> _end;  // with the objects, or without
};

}  // namespace Hotfix::Core
