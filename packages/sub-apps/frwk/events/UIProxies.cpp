#include "sub-apps/frwk/events/UIProxies.h"

#include "engine/ui/events/EventSystem.h"
#include "engine/ui/events/StandaloneInputModule.h"

namespace Ferrowick::UIProxies {
namespace {

enum class CallForm { Pointer, Base, Dynamic };

CallForm FormOf(UIEventName name) {
  switch (name) {
    case UIEventName::Cancel:
    case UIEventName::Desecelct:
    case UIEventName::Select:
    case UIEventName::Submit:
    case UIEventName::UpdateSelected:
      return CallForm::Base;
    case UIEventName::Move:
      return CallForm::Dynamic;
    default:
      return CallForm::Pointer;
  }
}

template <class Data>
bool TryCall(const AnyDelegate& handler, const rt::Box& eventData) {
  if (auto* action = handler.As<void(const rt::Ref<Data>&)>())
    (*action)(eventData.Get<rt::Ref<Data>>());
  else if (auto* byValue = handler.As<void(rt::Ref<Data>)>())
    (*byValue)(eventData.Get<rt::Ref<Data>>());
  else
    return false;
  return true;
}

void Call(CallForm form, const AnyDelegate& handler, const rt::Box& eventData) {
  // What takes the plain data takes that of a pointer too.
  if (form == CallForm::Pointer && TryCall<rt::PointerEventData>(handler, eventData)) return;
  if (!TryCall<rt::BaseEventData>(handler, eventData))
    throw rt::InvalidCastException("the handler does not take the data of the event");
}

template <class Proxy>
rt::Ref<UIProxyBase> Add(rt::SceneObject& object) {
  return object.AddComponent<Proxy>();
}
// In the order of the names.
constexpr rt::Ref<UIProxyBase> (*makers[])(rt::SceneObject&) = {
    &Add<UIProxyBeginDrag>,
    &Add<UIProxyCancel>,
    &Add<UIProxyDeselect>,
    &Add<UIProxyDrag>,
    &Add<UIProxyDrop>,
    &Add<UIProxyEndDrag>,
    &Add<UIProxyInitializePotentialDrag>,
    &Add<UIProxyMove>,
    &Add<UIProxyPointerClick>,
    &Add<UIProxyPointerDown>,
    &Add<UIProxyPointerEnter>,
    &Add<UIProxyPointerExit>,
    &Add<UIProxyPointerUp>,
    &Add<UIProxyScroll>,
    &Add<UIProxySelect>,
    &Add<UIProxySubmit>,
    &Add<UIProxyUpdateSelected>,
};

}  // namespace

void UIEventHandleManager::OnCreated() {
  if (rt::EventSystem::GetCurrent()) return;
  auto object = rt::New<rt::SceneObject>("EventSystem");
  object->AddComponent<rt::EventSystem>();
  object->AddComponent<rt::StandaloneInputModule>();
}

void UIEventHandleManager::RegisterHandlers(const rt::Ref<rt::SceneObject>& sceneObject,
                                            std::span<const UIEventHandleData> datas) {
  if (!sceneObject) return;
  auto manager = sceneObject->GetOrAddComponent<UIEventHandleManager>();
  for (const UIEventHandleData& data : datas) manager->RegisterEvent(data.Name, data.Handler);
}

void UIEventHandleManager::UnRegisterHandlers(const rt::Ref<rt::SceneObject>& sceneObject,
                                              std::span<const UIEventHandleData> datas) {
  auto manager = sceneObject ? sceneObject->GetComponent<UIEventHandleManager>() : nullptr;
  if (!manager) return;
  for (const UIEventHandleData& data : datas) manager->UnRegisterEvent(data.Name, data.Handler);
}

void UIEventHandleManager::RegisterEvent(UIEventName name, AnyDelegate handler) {
  if (!handlerDict.contains(name)) AddUIProxyComponent(name);
  handlerDict[name].push_back(std::move(handler));
}

void UIEventHandleManager::UnRegisterEvent(UIEventName name, const AnyDelegate& handler) {
  auto found = handlerDict.find(name);
  if (found == handlerDict.end()) return;
  auto place = std::find(found->second.begin(), found->second.end(), handler);
  if (place != found->second.end()) found->second.erase(place);
}

void UIEventHandleManager::AddUIProxyComponent(UIEventName name) {
  if (size_t(name) < std::size(makers)) makers[size_t(name)](*GetSceneObject())->Init(rt::Ref(this));
}

void UIEventHandleManager::Trigger(UIEventName name, std::span<rt::Box> args) {
  auto found = handlerDict.find(name);
  if (found == handlerDict.end()) return;
  std::vector<AnyDelegate> handlers = found->second;
  CallForm form = FormOf(name);
  for (const AnyDelegate& handler : handlers) {
    if (form == CallForm::Dynamic) {
      handler.DynamicInvoke(args);
      continue;
    }
    rt::Guarded([&] { Call(form, handler, args[0]); });
  }
}

void UIProxyBase::Trigger(rt::Box eventData) {
  if (auto manager = _manager.Lock()) manager->Trigger(GetEventName(), std::span(&eventData, 1));
}

#define FRWK_UI_PROXY(Event) RT_CLASS(UIProxy##Event, RT_BASES(UIProxyBase, rt::I##Event##Handler))
RT_CLASS(UIEventHandleManager, RT_BASES(rt::Component));
RT_CLASS(UIProxyBase, RT_BASES(rt::Component));
FRWK_UI_PROXY(BeginDrag);
FRWK_UI_PROXY(Cancel);
FRWK_UI_PROXY(Deselect);
FRWK_UI_PROXY(Drag);
FRWK_UI_PROXY(Drop);
FRWK_UI_PROXY(EndDrag);
FRWK_UI_PROXY(InitializePotentialDrag);
FRWK_UI_PROXY(Move);
FRWK_UI_PROXY(PointerClick);
FRWK_UI_PROXY(PointerDown);
FRWK_UI_PROXY(PointerEnter);
FRWK_UI_PROXY(PointerExit);
FRWK_UI_PROXY(PointerUp);
FRWK_UI_PROXY(Scroll);
FRWK_UI_PROXY(Select);
FRWK_UI_PROXY(Submit);
FRWK_UI_PROXY(UpdateSelected);

}  // namespace Ferrowick::UIProxies
