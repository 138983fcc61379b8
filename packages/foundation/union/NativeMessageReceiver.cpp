/*
 * Turns the host's JSON texts into messages and delivers each to its handlers. E3D_NCI parses and
 * normalizes the text, then TryTrigger offers the message to the strong handlers and, if none of
 * them succeeded, to the weak ones; Fallback comes last. The Add and Remove methods edit the two
 * tables that TryTrigger reads, and the timer methods pass on to a component on the same scene
 * object.
 */
#include "foundation/union/NativeMessageReceiver.h"

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/core/TakeOut.h"
#include "engine/host/HostApp.h"
#include "engine/text/Json.h"
#include "foundation/union-sampler/TimeSampler.h"
#include "foundation/union/DidavUrezi.h"
#include "foundation/union/HostJson.h"

namespace Kestrum::Zaziv {

// A handler that throws counts as not having taken the message, so by itself it does not keep the
// message from the next stage.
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
  // A name alone arrives as the type: {"actionType":"Ping"} becomes action "Ping" of type
  // "__None__", and a handler for it must be registered under that type.
  if (message.action.empty()) {
    message.IsActionNull = true;
    message.action = std::exchange(message.actionType, NativeMessage::None);
  }

  // Call catches what handlers throw, so End is reached and closes the entry under the name that
  // Begin opened.
  Sampler::TimeSampler::Begin(message.action, "[UN] [E3D_NCI] 回调. " + message.actionType + "." + message.action);
  if (!TryTrigger(message) && Fallback) Call(Fallback, message);
  Sampler::TimeSampler::End(message.action);
}

bool NativeMessageReceiver::TryTrigger(const NativeMessage& message) {
  bool handled = false;
  // Handlers may come and go while they are called: both walks go over copies.
  for (const StrongHandler& entry : std::vector(m_Handlers)) {
    // An entry without an action and one with this action both run; |= calls each matching handler
    // even after one has succeeded.
    if (entry.type == message.actionType && (!entry.action || *entry.action == message.action))
      handled |= Call(entry.handler, message);
  }
  if (handled) return true;
  for (const NativeMessageHandler& handler : m_WeakHandlers.Copy(message.actionType, message.action))
    handled |= Call(handler, message);
  return handled;
}

bool NativeMessageReceiver::HasHandler(const std::string& type, const std::optional<std::string>& action) const {
  // The actions are compared as optionals, so a handler for a whole type does not count for a
  // single action. AddWeakHandler therefore accepts a weak handler beside it, which TryTrigger
  // reaches when the strong one throws.
  return std::ranges::any_of(m_Handlers, [&](auto& each) { return each.type == type && each.action == action; });
}

bool NativeMessageReceiver::AddHandler(const std::string& type, const std::optional<std::string>& action,
                                       NativeMessageHandler handler) {
  if (!handler || HasHandler(type, action)) return false;
  m_Handlers.push_back({type, action, std::move(handler)});
  return true;
}

bool NativeMessageReceiver::RemoveHandler(const std::string& type, const std::optional<std::string>& action) {
  return !rt::TakeOut(m_Handlers, [&](auto& each) { return each.type == type && each.action == action; }).empty();
}

bool NativeMessageReceiver::AddWeakHandler(const std::string& type, const std::string& action,
                                           NativeMessageHandler handler, bool removeOld) {
  if (!handler) return false;
  // Done before the checks, so the same handler passes the duplicate test below; it also stays
  // removed when a strong handler stands in the way.
  if (removeOld) RemoveWeakHandler(type, action, handler);
  if (HasHandler(type, action)) {
    rt::LogError("AddWeakHandler: " + type + "." + action + " 已存在强回调!");
    return false;
  }
  if (m_WeakHandlers.Contains(type, action, handler)) return false;
  m_WeakHandlers.Add(type, action, std::move(handler));
  return true;
}

bool NativeMessageReceiver::RemoveWeakHandler(const std::string& type, const std::string& action,
                                              const NativeMessageHandler& handler) {
  const bool isAnyThere = !m_WeakHandlers.Copy(type, action).empty();
  m_WeakHandlers.Remove(type, action, handler);
  return isAnyThere;
}

void NativeMessageReceiver::ClearWeakHandlers() {
  m_WeakHandlers.Clear();
  rt::Log("[NativeMessageReceiver] Clear Weak Handlers");
}

uint32_t NativeMessageReceiver::AddTimer(float duration, rt::Action<> onComplete, int maxTimes) {
  // Made on first use; until then HasTimer answers false and RemoveTimer does nothing.
  if (!m_Timer) m_Timer = GetSceneObject()->GetOrAddComponent<TimerComponent>();
  m_Timer->SetEnabled(true);
  return m_Timer->Add(duration, std::move(onComplete), maxTimes);
}
bool NativeMessageReceiver::HasTimer(uint32_t id) const { return m_Timer && m_Timer->HasTimer(id); }
void NativeMessageReceiver::RemoveTimer(uint32_t id) {
  if (m_Timer) m_Timer->Remove(id);
}

RT_CLASS(NativeMessage, RT_FIELD(actionType), RT_FIELD(action), RT_FIELD(params));
RT_CLASS(NativeMessageReceiver, RT_BASES(rt::Behaviour), RT_MARK(rt::HearsHost), RT_METHOD(E3D_NCI));

}  // namespace Kestrum::Zaziv
