#pragma once
#include <optional>
#include <vector>

#include "engine/core/Type.h"

namespace rt {
class Transform;
}

namespace Hotfix::Core {

class BaseWidget;

// What mediators and widgets have in common: widgets that go with them.
class WidgetOwner : public rt::Interface {
 public:
  RT_INTERFACE(WidgetOwner)
  // Makes a widget on an object. None, and the reason in the log, when that fails.
  virtual rt::Ref<BaseWidget> AddWidget(const rt::Type& type, const rt::Ref<rt::Transform>& onObject);
  template <class M>
  rt::Ref<M> AddWidget(const rt::Ref<rt::Transform>& onObject) {
    return rt::Cast<M>(AddWidget(M::StaticType(), onObject));
  }
  template <class M>
  rt::Ref<M> AddWidget(const rt::Ref<M>& instance) {
    TakeIn(instance);
    return instance;
  }
  void RemoveWidget(const rt::Ref<BaseWidget>& widget, bool destroyObject);
  void RemoveAllWidget(bool destroyObject = false);

 protected:
  // For the end of the owner. A widget that comes later, as one does that ends its owner while it is made, goes too.
  void EndWidgets(bool destroyObject);
  bool HasEnded() const { return _end.has_value(); }

 private:
  void TakeIn(const rt::Ref<BaseWidget>& widget);
  void Keep(const rt::Ref<BaseWidget>& widget);
  std::vector<rt::Ref<BaseWidget>> _widgets;
  std::optional<bool> _end;  // with the objects, or without
};

}  // namespace Hotfix::Core
