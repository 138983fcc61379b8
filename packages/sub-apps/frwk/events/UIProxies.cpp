#include "sub-apps/frwk/events/UIProxies.h"

#include "engine/ui/events/EventSystem.h"
#include "engine/ui/events/StandaloneInputModule.h"

namespace Ferrowick::UIProxies {
namespace {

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

// What takes the plain data takes that of a pointer too.
template <class Data>
void Call(const AnyDelegate& handler, std::span<rt::Box> args) {
  rt::Guarded([&] {
    if (!TryCall<Data>(handler, args[0]) && !TryCall<rt::BaseEventData>(handler, args[0]))
      throw rt::InvalidCastException("the handler does not take the data of the event");
  });
}
template <>
void Call<rt::AxisEventData>(const AnyDelegate& handler, std::span<rt::Box> args) {
  handler.DynamicInvoke(args);
}

template <class Proxy>
rt::Ref<UIProxyBase> Add(rt::SceneObject& object) {
  return object.AddComponent<Proxy>();
}

#define FRWK_UI_EVENT(Event, Name, Data) {&Add<UIProxy##Event>, &Call<rt::Data>},
constexpr struct {
  rt::Ref<UIProxyBase> (*add)(rt::SceneObject&);
  void (*call)(const AnyDelegate& handler, std::span<rt::Box> args);
} events[] = {FRWK_UI_EVENTS(FRWK_UI_EVENT)};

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
  if (size_t(name) < std::size(events)) events[size_t(name)].add(*GetSceneObject())->Init(rt::Ref(this));
}

void UIEventHandleManager::Trigger(UIEventName name, std::span<rt::Box> args) {
  auto found = handlerDict.find(name);
  if (found == handlerDict.end()) return;
  for (const AnyDelegate& handler : std::vector(found->second)) events[size_t(name)].call(handler, args);
}

void UIProxyBase::Trigger(rt::Box eventData) {
  if (auto manager = _manager.Lock()) manager->Trigger(GetEventName(), std::span(&eventData, 1));
}

RT_CLASS(UIEventHandleManager, RT_BASES(rt::Component));
RT_CLASS(UIProxyBase, RT_BASES(rt::Component));
#define FRWK_UI_PROXY(Event, Name, Data) RT_CLASS(UIProxy##Event, RT_BASES(UIProxyBase, rt::I##Event##Handler));
FRWK_UI_EVENTS(FRWK_UI_PROXY)

}  // namespace Ferrowick::UIProxies
