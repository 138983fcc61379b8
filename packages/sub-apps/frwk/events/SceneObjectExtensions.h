#pragma once
#include <span>

#include "engine/core/Box.h"
#include "engine/core/Delegate.h"
#include "engine/scene/SceneObject.h"

namespace Ferrowick::UIProxies {
struct UIEventHandleData;
}

// Listens to the engine's calls to a scene object without a component of one's own:
//
//   SceneObjectExtensions::HandleOnTriggerEnterEvent(door, {this, &Guard::OnEnter});     void OnEnter(rt::Box other)
//
// For absent objects nothing happens.
class SceneObjectExtensions {
  using Object = rt::Ref<rt::SceneObject>;
#define FRWK_LISTEN(Event, ...)                                                         \
  static void Handle##Event(const Object& sceneObject, rt::Action<__VA_ARGS__> action); \
  static void UnHandle##Event(const Object& sceneObject, const rt::Action<__VA_ARGS__>& action);

 public:
  FRWK_LISTEN(StartEvent)
  FRWK_LISTEN(UpdateEvent)
  static void UnHandUpdateEvent(const Object& sceneObject, const rt::Action<>& action) {
    UnHandleUpdateEvent(sceneObject, action);
  }
  FRWK_LISTEN(FixedUpdateEvent)
  FRWK_LISTEN(LateUpdateEvent)
  FRWK_LISTEN(OnDestroyEvent)
  FRWK_LISTEN(OnEnableEvent)
  FRWK_LISTEN(OnDisableEvent)
  FRWK_LISTEN(ApplicationPauseEvent, rt::Box)

  FRWK_LISTEN(OnCollisionEnterEvent, rt::Box)
  FRWK_LISTEN(OnCollisionStayEvent, rt::Box)
  FRWK_LISTEN(OnCollisionExitEvent, rt::Box)
  FRWK_LISTEN(OnTriggerEnterEvent, rt::Box)
  FRWK_LISTEN(OnTriggerStayEvent, rt::Box)
  FRWK_LISTEN(OnTriggerExitEvent, rt::Box)
  FRWK_LISTEN(OnCollisionEnter2D, rt::Box)
  FRWK_LISTEN(OnCollisionStay2D, rt::Box)
  FRWK_LISTEN(OnCollisionExit2D, rt::Box)
  // These listeners leave with all others, or through the event of the handler itself.
  static void HandleOnTriggerEnter2D(const Object& sceneObject, rt::Action<rt::Box> action);
  static void HandleOnTriggerStay2D(const Object& sceneObject, rt::Action<rt::Box> action);
  static void HandleOnTriggerExit2D(const Object& sceneObject, rt::Action<rt::Box> action);
  FRWK_LISTEN(OnParticleCollision, rt::Box)

  FRWK_LISTEN(OnBecameVisibleEvent)
  FRWK_LISTEN(OnBecameInvisibleEvent)
  FRWK_LISTEN(OnWillRenderObjectEvent)
  FRWK_LISTEN(OnPreCullEvent)
  FRWK_LISTEN(OnPreRenderEvent)
  FRWK_LISTEN(OnDrawGizmosEvent)
  FRWK_LISTEN(OnDrawGizmosSelectedEvent)
  FRWK_LISTEN(OnGUI)
  // The handlers of these events get the pointer's event data.
  FRWK_LISTEN(OnBeginDrag, rt::Box)
  FRWK_LISTEN(OnDrag, rt::Box)
  FRWK_LISTEN(OnEndDrag, rt::Box)
#undef FRWK_LISTEN

  static void UnHandleAllMonoEvents(const Object& sceneObject);

  // Events of the UI, see sub-apps/frwk/events/UIProxies.h. These are not among the "mono events".
  using UIEventHandleData = Ferrowick::UIProxies::UIEventHandleData;
  static void HandleUIEvents(const Object& sceneObject, std::span<const UIEventHandleData> datas);
  static void HandleUIEvent(const Object& sceneObject, const UIEventHandleData& data);
  static void UnHandleUIEvents(const Object& sceneObject, std::span<const UIEventHandleData> datas);
  static void UnHandleUIEvent(const Object& sceneObject, const UIEventHandleData& data);
};

namespace Ferrowick {

class SEntity;

class SceneObjectExtensions {
 public:
  // The entity that is bound to a scene object.
  static rt::Ref<SEntity> EntityRef(const rt::Ref<rt::SceneObject>& sceneObject);
  static void EntityRef(const rt::Ref<rt::SceneObject>& sceneObject, const rt::Ref<SEntity>& entity);
};

// For tools that show data beside a scene object. They do nothing by themselves.
class VisualInspector : public rt::Component {
  RT_OBJECT(VisualInspector)
};
class InspectorExtension {
 public:
  static void BindInspector(const rt::Box& data, const rt::Ref<rt::SceneObject>& sceneObject) {}
};

}  // namespace Ferrowick
