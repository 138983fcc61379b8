#include "services-2d/event-listener/CustomEventListener.h"

#include <set>

#include "engine/core/HandlerTable.h"
#include "engine/core/StateReset.h"
#include "engine/lua/LuaExport.h"
#include "engine/lua/LuaFunction.h"
#include "foundation/union/HostJson.h"
#include "services-2d/log/LogManager.h"

namespace {
using Text = const std::string&;
}
RT_CLASS(Kestrum::Modules::EventListener::CustomEventListener, RT_CONSTRUCTOR(),
         RT_OVERLOAD(AddEventListener, void (*)(Text, Self::Handler, bool)),
         RT_OVERLOAD(AddEventListener, void (*)(Text, Text, Self::Handler)),
         RT_OVERLOAD(RemoveEventListener, void (*)(Text, const Self::Handler&, bool)),
         RT_OVERLOAD(RemoveEventListener, void (*)(Text, Text, const Self::Handler&)),
         RT_OVERLOAD(HasEventListener, bool (*)(Text)), RT_OVERLOAD(HasEventListener, bool (*)(Text, Text)),
         RT_OVERLOAD(DispatchEvent, void (*)(std::string, Self::EventData)),
         RT_OVERLOAD(DispatchEvent, void (*)(Text, Text, Self::EventData)), RT_METHOD(ClearAllEventHandlers),
         RT_METHOD(Clear), RT_METHOD(AddGlobal), RT_METHOD(RemoveGlobal), RT_METHOD(ClearGroupHandlers));
RT_LUA(Kestrum::Modules::EventListener::CustomEventListener);

namespace Kestrum::Modules::EventListener {
namespace {

using Groups = CustomEventListener::EventGroups;

rt::HandlerTable<CustomEventListener::Handler> _eventHandlersByGroup;
const std::set<std::string> kProtectedAtFirst = {Groups::Global, Groups::CommonAction};
std::set<std::string> _immutableGroupKeys = kProtectedAtFirst;

const rt::StateReset reset(rt::Until::ProcessEnds, [] {
  CustomEventListener::Clear(true);
  _immutableGroupKeys = kProtectedAtFirst;
});

const char* GroupOf(bool isGlobal) { return isGlobal ? Groups::Global : Groups::Local; }

// A script's handler ends with its environment, in protected groups too.
bool IsOver(const CustomEventListener::Handler& handler) {
  const auto function = rt::Cast<rt::LuaFunction>(handler.GetTarget());
  return function && function->IsDisposed();
}

// What the host says of the account stays out of the log.
std::string ForLog(const std::string& eventName, const CustomEventListener::EventData& data) {
  if (!data) return "null";
  return eventName == "LOGIN_CALLBACK" || Zaziv::NamesAccountCallback(eventName) ? "***" : Zaziv::HideSecrets(*data);
}

}  // namespace

void CustomEventListener::AddEventListener(const std::string& eventName, Handler eventHandler, bool isGlobal) {
  AddEventListener(GroupOf(isGlobal), eventName, std::move(eventHandler));
}

void CustomEventListener::AddEventListener(const std::string& groupName, const std::string& eventName,
                                           Handler eventHandler) {
  _eventHandlersByGroup.Remove([](const auto& each) { return IsOver(each.handler); });
  if (eventHandler) _eventHandlersByGroup.Add(groupName, eventName, std::move(eventHandler));
}

void CustomEventListener::RemoveEventListener(const std::string& eventName, const Handler& eventHandler,
                                              bool isGlobal) {
  RemoveEventListener(GroupOf(isGlobal), eventName, eventHandler);
}

void CustomEventListener::RemoveEventListener(const std::string& eventGroup, const std::string& eventName,
                                              const Handler& eventHandler) {
  if (eventHandler.IsNull())
    _eventHandlersByGroup.Remove(eventGroup, eventName);
  else
    _eventHandlersByGroup.Remove(eventGroup, eventName, eventHandler);
}

bool CustomEventListener::HasEventListener(const std::string& eventName) {
  return _eventHandlersByGroup.Contains(
      [&](const auto& each) { return each.name == eventName && !IsOver(each.handler); });
}

bool CustomEventListener::HasEventListener(const std::string& groupName, const std::string& eventName) {
  return !std::ranges::all_of(_eventHandlersByGroup.Copy(groupName, eventName), &IsOver);
}

void CustomEventListener::DispatchEvent(std::string eventName, EventData eventData) {
  auto log = Log::LogManager::GetLogger<CustomEventListener>();
  if (log->IsDebugEnabled()) log->Debug("DispatchEvent " + eventName + ", eventData:" + ForLog(eventName, eventData));
  DispatchEvent(Groups::Local, eventName, eventData);
  DispatchEvent(Groups::Global, eventName, eventData);
}

void CustomEventListener::DispatchEvent(const std::string& eventGroup, const std::string& eventType,
                                        EventData eventData) {
  for (const Handler& handler : _eventHandlersByGroup.Copy(eventGroup, eventType)) handler(eventData);
}

void CustomEventListener::ClearAllEventHandlers(bool isClearAll) {
  _eventHandlersByGroup.Remove(
      [&](const auto& each) { return isClearAll || !_immutableGroupKeys.contains(each.group); });
}

void CustomEventListener::AddGlobal(const std::string& groupName) { _immutableGroupKeys.insert(groupName); }

void CustomEventListener::RemoveGlobal(const std::string& groupName) { _immutableGroupKeys.erase(groupName); }

void CustomEventListener::ClearGroupHandlers(const std::string& groupName) {
  _eventHandlersByGroup.Remove([&](const auto& each) { return each.group == groupName; });
}

}  // namespace Kestrum::Modules::EventListener
