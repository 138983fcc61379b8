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

#define FRWK_UI_PROXY(Event, Name, Data)                                                \
  class UIProxy##Event : public UIProxyBase, public rt::I##Event##Handler {             \
    RT_OBJECT(UIProxy##Event)                                                           \
    UIEventName GetEventName() const override { return UIEventName::Name; }             \
    void On##Event(const rt::Ref<rt::Data>& eventData) override { Trigger(eventData); } \
  };
FRWK_UI_PROXY(BeginDrag, BeginDrag, PointerEventData)
FRWK_UI_PROXY(Cancel, Cancel, BaseEventData)
FRWK_UI_PROXY(Deselect, Desecelct, BaseEventData)
FRWK_UI_PROXY(Drag, Drag, PointerEventData)
FRWK_UI_PROXY(Drop, Drop, PointerEventData)
FRWK_UI_PROXY(EndDrag, EndDrag, PointerEventData)
FRWK_UI_PROXY(InitializePotentialDrag, InitiailizePotentialDrag, PointerEventData)
FRWK_UI_PROXY(Move, Move, AxisEventData)
FRWK_UI_PROXY(PointerClick, PointerClick, PointerEventData)
FRWK_UI_PROXY(PointerDown, PointerDown, PointerEventData)
FRWK_UI_PROXY(PointerEnter, PointerEnter, PointerEventData)
FRWK_UI_PROXY(PointerExit, PointerExit, PointerEventData)
FRWK_UI_PROXY(PointerUp, PointerUp, PointerEventData)
FRWK_UI_PROXY(Scroll, Scroll, PointerEventData)
FRWK_UI_PROXY(Select, Select, BaseEventData)
FRWK_UI_PROXY(Submit, Submit, BaseEventData)
FRWK_UI_PROXY(UpdateSelected, UpdateSelected, BaseEventData)
#undef FRWK_UI_PROXY

}  // namespace Ferrowick::UIProxies
