#include "foundation/union/NativeMessageReceiver.h"

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/core/TakeOut.h"
#include "engine/text/Json.h"
#include "foundation/union-sampler/TimeSampler.h"
#include "foundation/union/DidavUrezi.h"
#include "foundation/union/HostJson.h"

namespace Kestrum::Zaziv {

static bool Call(const NativeMessageHandler& handler, const NativeMessage& message) {
  try {
    handler(message);
    return true;
  } catch (...) {
    rt::LogException(std::current_exception());
    return false;
  }
}

void NativeMessageReceiver::E3D_NCI(const std::string& data) {
  if (data.empty()) return rt::LogError("传参为空!");
  rt::Ref<AppConfig> config = DidavUrezi::GetAppConfig();
  if (!config || config->isDebug) rt::Log("[UN] [E3D_NCI] " + HideSecrets(data));

  NativeMessage message;
  try {
    std::optional<NativeMessage> read = rt::FromJson<std::optional<NativeMessage>>(data);
    if (!read) return rt::LogError("传参无法解析json!");
    message = std::move(*read);
  } catch (...) {
    return rt::LogException(std::current_exception());
  }
  if (message.action.empty()) {
    message.IsActionNull = true;
    message.action = std::exchange(message.actionType, NativeMessage::None);
  }

  Sampler::TimeSampler::Begin(message.action, "[UN] [E3D_NCI] 回调. " + message.actionType + "." + message.action);
  if (!TryTrigger(message) && Fallback) Call(Fallback, message);
  Sampler::TimeSampler::End(message.action);
}

bool NativeMessageReceiver::TryTrigger(const NativeMessage& message) {
  // Handlers may come and go while they are called: both walks go over copies.
  bool handled = false;
  if (auto found = m_Handlers.find(message.actionType); found != m_Handlers.end()) {
    for (const StrongHandler& entry : std::vector<StrongHandler>(found->second)) {
      if (!entry.action || *entry.action == message.action) handled |= Call(entry.handler, message);
    }
  }
  if (handled) return true;
  auto actions = m_WeakHandlers.find(message.actionType);
  if (actions == m_WeakHandlers.end()) return false;
  auto found = actions->second.find(message.action);
  if (found == actions->second.end()) return false;
  for (const NativeMessageHandler& handler : std::vector<NativeMessageHandler>(found->second)) {
    handled |= Call(handler, message);
  }
  return handled;
}

bool NativeMessageReceiver::AddHandler(const std::string& type, const std::optional<std::string>& action,
                                       NativeMessageHandler handler) {
  if (!handler) return false;
  auto& entries = m_Handlers[type];
  if (std::ranges::find(entries, action, &StrongHandler::action) != entries.end()) return false;
  entries.push_back({action, std::move(handler)});
  return true;
}

bool NativeMessageReceiver::RemoveHandler(const std::string& type, const std::optional<std::string>& action) {
  auto found = m_Handlers.find(type);
  if (found == m_Handlers.end()) return false;
  return !rt::TakeOut(found->second, [&](const StrongHandler& entry) { return entry.action == action; }).empty();
}

bool NativeMessageReceiver::AddWeakHandler(const std::string& type, const std::string& action,
                                           NativeMessageHandler handler, bool removeOld) {
  if (!handler) return false;
  if (removeOld) RemoveWeakHandler(type, action, handler);
  auto strong = m_Handlers.find(type);
  if (strong != m_Handlers.end() &&
      std::ranges::find(strong->second, std::optional(action), &StrongHandler::action) != strong->second.end()) {
    rt::LogError("AddWeakHandler: " + type + "." + action + " 已存在强回调!");
    return false;
  }
  auto& handlers = m_WeakHandlers[type][action];
  if (std::ranges::find(handlers, handler) != handlers.end()) return false;
  handlers.push_back(std::move(handler));
  return true;
}

bool NativeMessageReceiver::RemoveWeakHandler(const std::string& type, const std::string& action,
                                              const NativeMessageHandler& handler) {
  auto actions = m_WeakHandlers.find(type);
  if (actions == m_WeakHandlers.end()) return false;
  auto found = actions->second.find(action);
  if (found == actions->second.end()) return false;
  rt::TakeOut(found->second, [&](const NativeMessageHandler& other) { return other == handler; });
  return true;
}

void NativeMessageReceiver::RemoveWeakHandlers(const std::string& type, const std::string& action) {
  auto actions = m_WeakHandlers.find(type);
  if (actions == m_WeakHandlers.end()) return;
  if (auto found = actions->second.find(action); found != actions->second.end()) std::exchange(found->second, {});
}

void NativeMessageReceiver::ClearWeakHandlers() {
  // They die once they are out: what dies with one may come back here.
  std::exchange(m_WeakHandlers, {});
  rt::Log("[NativeMessageReceiver] Clear Weak Handlers");
}

uint32_t NativeMessageReceiver::AddTimer(float duration, rt::Action<> onComplete, int maxTimes) {
  if (!m_Timer) m_Timer = GetSceneObject()->GetOrAddComponent<TimerComponent>();
  m_Timer->SetEnabled(true);
  return m_Timer->Add(duration, std::move(onComplete), maxTimes);
}
bool NativeMessageReceiver::HasTimer(uint32_t id) const { return m_Timer && m_Timer->HasTimer(id); }
void NativeMessageReceiver::RemoveTimer(uint32_t id) {
  if (m_Timer) m_Timer->Remove(id);
}

}  // namespace Kestrum::Zaziv

RT_CLASS(Kestrum::Zaziv::NativeMessage, RT_FIELD(actionType), RT_FIELD(action), RT_FIELD(params));
RT_CLASS(Kestrum::Zaziv::NativeMessageReceiver, RT_BASES(rt::Behaviour), RT_METHOD(E3D_NCI));
