#pragma once
#include <map>
#include <span>

#include "engine/ui/events/Handlers.h"
#include "sub-apps/frwk/objects/AnyDelegate.h"

// Events of the UI for callbacks, without a handler component of one's own:
//
//   SceneObjectExtensions::HandleUIEvent(button, {UIEventName::PointerClick, {this, &Hud::OnClick}});
//   void Hud::OnClick(const rt::Ref<rt::PointerEventData>& eventData);
namespace Ferrowick::UIProxies {

enum class UIEventName {
  BeginDrag,
  Cancel,
  Desecelct,
  Drag,
  Drop,
  EndDrag,
  InitiailizePotentialDrag,
  Move,
  PointerClick,
  PointerDown,
  PointerEnter,
  PointerExit,
  PointerUp,
  Scroll,
  Select,
  Submit,
  UpdateSelected,
};
RT_ENUM(UIEventName, BeginDrag, Cancel, Desecelct, Drag, Drop, EndDrag, InitiailizePotentialDrag, Move, PointerClick,
        PointerDown, PointerEnter, PointerExit, PointerUp, Scroll, Select, Submit, UpdateSelected)

// A callback for one kind of event. It takes the data of that event: of a pointer, an axis (Move), or the plain kind.
struct UIEventHandleData {
  UIEventName Name;
  AnyDelegate Handler;
};

// Keeps the callbacks of its scene object, and adds a proxy for each kind of event that is asked for. Both stay there.
class UIEventHandleManager : public rt::Component {
  RT_OBJECT(UIEventHandleManager)
 public:
  // Registers an event handler on the scene object. Does nothing when the object is absent.
  static void RegisterHandler(const rt::Ref<rt::SceneObject>& sceneObject, const UIEventHandleData& data) {
    RegisterHandlers(sceneObject, std::span(&data, 1));
  }
  static void RegisterHandlers(const rt::Ref<rt::SceneObject>& sceneObject, std::span<const UIEventHandleData> datas);
  static void UnRegisterHandler(const rt::Ref<rt::SceneObject>& sceneObject, const UIEventHandleData& data) {
    UnRegisterHandlers(sceneObject, std::span(&data, 1));
  }
  static void UnRegisterHandlers(const rt::Ref<rt::SceneObject>& sceneObject, std::span<const UIEventHandleData> datas);

  // A callback that is registered twice is called twice; unregistering takes one of them away.
  void RegisterEvent(UIEventName name, AnyDelegate handler);
  void UnRegisterEvent(UIEventName name, const AnyDelegate& handler);

  // Calls those that are registered now. Failing ones are logged; but for Move, where the error is passed on.
  void Trigger(UIEventName name, std::span<rt::Box> args);

 protected:
  // Makes an event system if there is none, since there would be no events without one.
  void OnCreated() override;

 private:
  void AddUIProxyComponent(UIEventName name);
  std::map<UIEventName, std::vector<AnyDelegate>> handlerDict;
};

// Hears one kind of event and tells the manager.
class UIProxyBase : public rt::Component {
  RT_OBJECT(UIProxyBase)
 public:
  virtual UIEventName GetEventName() const = 0;
  void Init(const rt::Ref<UIEventHandleManager>& manager) { _manager = manager; }

 protected:
  void Trigger(rt::Box eventData);

 private:
  rt::WeakRef<UIEventHandleManager> _manager;
};

// Each kind of event: the name of its proxy, its own, and the data that comes with it. In the order of the names.
#define FRWK_UI_EVENTS(X)                                                \
  X(BeginDrag, BeginDrag, PointerEventData)                              \
  X(Cancel, Cancel, BaseEventData)                                       \
  X(Deselect, Desecelct, BaseEventData)                                  \
  X(Drag, Drag, PointerEventData)                                        \
  X(Drop, Drop, PointerEventData)                                        \
  X(EndDrag, EndDrag, PointerEventData)                                  \
  X(InitializePotentialDrag, InitiailizePotentialDrag, PointerEventData) \
  X(Move, Move, AxisEventData)                                           \
  X(PointerClick, PointerClick, PointerEventData)                        \
  X(PointerDown, PointerDown, PointerEventData)                          \
  X(PointerEnter, PointerEnter, PointerEventData)                        \
  X(PointerExit, PointerExit, PointerEventData)                          \
  X(PointerUp, PointerUp, PointerEventData)                              \
  X(Scroll, Scroll, PointerEventData)                                    \
  X(Select, Select, BaseEventData)                                       \
  X(Submit, Submit, BaseEventData)                                       \
  X(UpdateSelected, UpdateSelected, BaseEventData)

#define FRWK_UI_PROXY(Event, Name, Data)                                                \
  class UIProxy##Event : public UIProxyBase, public rt::I##Event##Handler {             \
    RT_OBJECT(UIProxy##Event)                                                           \
    UIEventName GetEventName() const override { return UIEventName::Name; }             \
    void On##Event(const rt::Ref<rt::Data>& eventData) override { Trigger(eventData); } \
  };
FRWK_UI_EVENTS(FRWK_UI_PROXY)
#undef FRWK_UI_PROXY

}  // namespace Ferrowick::UIProxies
