#pragma once
#include "engine/core/HandlerTable.h"
#include "engine/core/ThreadSafeEvent.h"
#include "foundation/union/NativeMessage.h"
#include "foundation/union/TimerComponent.h"

namespace Kestrum::Zaziv {

// Takes the host app's messages and hands them to handlers by type and action. Strong handlers belong to the framework
// and stay; weak ones belong to the running game and go with it. What nobody takes goes to the fallback.
class NativeMessageReceiver : public rt::Behaviour {
  RT_OBJECT(NativeMessageReceiver)

  // The host's entry: a JSON text of the form {actionType, action, params}.
  void E3D_NCI(const std::string& data);
  // Whether a handler took it.
  bool TryTrigger(const NativeMessage& message);

  // Without an action the handler takes every action of the type. One strong handler a type and action.
  bool AddHandler(const std::string& type, const std::optional<std::string>& action, NativeMessageHandler handler);
  bool RemoveHandler(const std::string& type, const std::optional<std::string>& action);
  // Refused where a strong handler stands, or when it is there already.
  bool AddWeakHandler(const std::string& type, const std::string& action, NativeMessageHandler handler,
                      bool removeOld = false);
  // Returns false where there was no weak handler at all.
  bool RemoveWeakHandler(const std::string& type, const std::string& action, const NativeMessageHandler& handler);
  void RemoveWeakHandlers(const std::string& type, const std::string& action) { m_WeakHandlers.Remove(type, action); }
  void ClearWeakHandlers();

  uint32_t AddTimer(float duration, rt::Action<> onComplete, int maxTimes);
  bool HasTimer(uint32_t id) const;
  void RemoveTimer(uint32_t id);

  rt::ThreadSafeEvent<bool> OnAppFocus;
  rt::ThreadSafeEvent<bool> OnAppPause;
  NativeMessageHandler Fallback;

 protected:
  void OnFocused(bool focused) override { OnAppFocus.Raise(focused); }
  void OnPaused(bool paused) override { OnAppPause.Raise(paused); }

 private:
  struct StrongHandler {
    std::string type;
    std::optional<std::string> action;
    NativeMessageHandler handler;
  };
  bool HasHandler(const std::string& type, const std::optional<std::string>& action) const;

  std::vector<StrongHandler> m_Handlers;
  rt::HandlerTable<NativeMessageHandler> m_WeakHandlers;
  rt::Ref<TimerComponent> m_Timer;
};

}  // namespace Kestrum::Zaziv
