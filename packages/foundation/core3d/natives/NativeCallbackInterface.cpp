#include "foundation/core3d/natives/NativeCallbackInterface.h"

#include "engine/core/StateReset.h"
#include "engine/core/TakeOut.h"
#include "engine/core/text/Text.h"
#include "foundation/union/DizerUzevudu.h"

namespace Kestrum::Zaziv::Core3D {
namespace {

// By type, then by action or key.
template <class T>
using Table = rt::OrderedMap<std::string, rt::OrderedMap<std::string, std::vector<T>>>;
using Handler = NativeCallbackInterface::Handler;
using MessageHandler = NativeCallbackInterface::MessageHandler;

Table<MessageHandler> m_AotHandlers;
Table<rt::Ref<SecureAction<const NativeMessage&>>> m_HotHandlers;
Table<Handler> _handlers;
Table<Handler> _called;     // as they were when the outermost of the present calls began
uint8_t _invokeNumber = 0;  // how deep in calls of older handlers
rt::Ref<NativeMessageHandler> m_MessageHandler;
rt::OrderedMap<std::string, NativeMessageHandler::Handler> m_NativeHandlers;

template <class T>
std::vector<T>* Find(Table<T>& table, const std::string& type, const std::string& key) {
  auto keys = table.find(type);
  if (keys == table.end()) return nullptr;
  auto found = keys->second.find(key);
  return found == keys->second.end() ? nullptr : &found->second;
}
// Handlers may add and remove others: what is called is a copy.
template <class T>
std::vector<T> Copy(Table<T>& table, const std::string& type, const std::string& key) {
  std::vector<T>* found = Find(table, type, key);
  return found ? *found : std::vector<T>();
}

bool IsNull(const Handler& handler) {
  return std::visit([](const auto& call) { return call.IsNull(); }, handler);
}

void InvokeOlder(const NativeMessage& message, const std::string& type, const std::string& key) {
  rt::Guarded([&] {
    for (const Handler& handler : Copy(_called, type, key)) {
      auto params = rt::New<Brio::KSJsonObject>(message.params);
      if (auto* call = std::get_if<NativeCallbackInterface::JsonHandler>(&handler))
        (*call)(params);
      else
        std::get<NativeCallbackInterface::MessageJsonHandler>(handler)(message, params);
    }
  });
}

void InvokeOlder(const NativeMessage& message) {
  if (_invokeNumber == 0) _called = _handlers;
  if (_invokeNumber == 255) throw rt::StackOverflowException("host messages are nested too deeply");
  ++_invokeNumber;
  for (const std::string& type : {message.actionType, std::string(NativeCallbackInterface::ANY)}) {
    if (!rt::IsBlank(message.action)) InvokeOlder(message, type, message.action);
    InvokeOlder(message, type, NativeCallbackInterface::ANY);
  }
  // A handler may have cleared everything, and the depth with it.
  if (_invokeNumber > 0 && --_invokeNumber == 0) std::exchange(_called, {});
}

}  // namespace

void NativeCallbackInterface::Initialize() {
  m_MessageHandler = DizerUzevudu::TryAddNativeHandler<NativeMessageHandler>(true);
  for (const auto& [name, handler] : m_NativeHandlers) m_MessageHandler->RegistMessageHandler(name, handler);
  DizerUzevudu::MessageReceiver->Fallback = &InvokeCallback;
  rt::Log("[3D] Core3D. NativeMessageHandler Initialized");
}

void NativeCallbackInterface::SetNativeHandler(const std::string& methodName, NativeMessageHandler::Handler handler) {
  m_NativeHandlers[methodName] = handler;
  if (m_MessageHandler) m_MessageHandler->RegistMessageHandler(methodName, std::move(handler));
}

void NativeCallbackInterface::InvokeCallback(const NativeMessage& message) {
  for (const MessageHandler& handler : Copy(m_AotHandlers, message.actionType, message.action))
    rt::Guarded([&] { handler(message); });
  for (const auto& handler : Copy(m_HotHandlers, message.actionType, message.action)) handler->SafeInvoke(message);
  InvokeOlder(message);
}

void NativeCallbackInterface::InvokeCommonCallback(const std::string& key, const std::string& data) {
  InvokeCallback({.actionType = COMMON_CALLBACK, .action = key, .params = data});
}

bool NativeCallbackInterface::AddHandlerAOT(const std::string& type, const std::string& action,
                                            MessageHandler handler) {
  if (handler.IsNull()) return false;
  auto& handlers = m_AotHandlers[type][action];
  if (std::ranges::find(handlers, handler) != handlers.end()) return false;
  handlers.push_back(std::move(handler));
  return true;
}

void NativeCallbackInterface::RemoveHandlerAOT(const std::string& type, const std::string& action,
                                               const MessageHandler& handler) {
  if (auto* handlers = Find(m_AotHandlers, type, action))
    rt::TakeOut(*handlers, [&](const MessageHandler& each) { return each == handler; });
}

void NativeCallbackInterface::AddHandler(const std::string& type, const std::string& action, MessageHandler handler) {
  if (handler.IsNull()) return;
  m_HotHandlers[type][action].push_back(SecureAction<const NativeMessage&>::Create(std::move(handler)));
}

bool NativeCallbackInterface::RemoveHandlers(const std::string& type, const std::string& action) {
  if (auto* handlers = Find(m_HotHandlers, type, action)) std::exchange(*handlers, {});
  return false;
}

void NativeCallbackInterface::RegisterHandler(const std::string& type, const std::string& key, Handler handler) {
  if (IsNull(handler)) throw rt::ArgumentNullException("handler");
  if (type.empty()) throw rt::ArgumentNullException("type");
  if (key.empty()) throw rt::ArgumentNullException("key");
  _handlers[type][key].push_back(std::move(handler));
}

void NativeCallbackInterface::UnRegisterHandler(const std::string& type, const std::string& key,
                                                const Handler& handler) {
  auto* handlers = IsNull(handler) ? nullptr : Find(_handlers, type, key);
  if (handlers) rt::TakeOut(*handlers, [&](const Handler& each) { return each == handler; });
}

void NativeCallbackInterface::UnRegisterHandler(const std::string& key) {
  // They die last: what dies with one may come back here.
  std::vector<std::vector<Handler>> gone;
  for (auto* table : {&_handlers, &_called})
    for (auto& [type, keys] : *table) gone.push_back(rt::TakeOutKey(keys, key));
}
void NativeCallbackInterface::UnRegisterHandler(const std::string& key, const std::string& type) {
  for (auto* table : {&_handlers, &_called})
    if (auto found = table->find(type); found != table->end()) rt::TakeOutKey(found->second, key);
}
void NativeCallbackInterface::ClearHandlers() {
  std::exchange(_handlers, {});
  std::exchange(_called, {});
}

void NativeCallbackInterface::ClearEverything() {
  ClearHandlers();
  _invokeNumber = 0;
  std::exchange(m_AotHandlers, {});
  std::exchange(m_HotHandlers, {});
  std::exchange(m_NativeHandlers, {});
  m_MessageHandler = nullptr;
  if (DizerUzevudu::MessageReceiver) DizerUzevudu::MessageReceiver->Fallback = nullptr;
  DizerUzevudu::TryRemoveNativeHandler<NativeMessageHandler>();
}

static const rt::StateReset reset(&NativeCallbackInterface::ClearEverything);

}  // namespace Kestrum::Zaziv::Core3D
