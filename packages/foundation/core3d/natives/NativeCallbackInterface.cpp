/*
 * Hands each host message to three tables of handlers in a fixed order: the app's own, those of
 * games, then the older ones. Messages come in through the receiver's Fallback, which Initialize
 * sets, or through InvokeCommonCallback, which builds one from a key and a text. Older handlers
 * are called from a snapshot that all nested messages share. Handlers for a single callback name
 * bypass the tables: they are kept in m_NativeHandlers and registered with m_MessageHandler once
 * that exists.
 */
#include "foundation/core3d/natives/NativeCallbackInterface.h"

#include "engine/core/HandlerTable.h"
#include "engine/core/StateReset.h"
#include "engine/core/text/Text.h"
#include "foundation/union/DizerUzevudu.h"

namespace Kestrum::Zaziv::Core3D {
namespace {

using Handler = NativeCallbackInterface::Handler;
using MessageHandler = NativeCallbackInterface::MessageHandler;

// By type, and by action or key.
rt::HandlerTable<MessageHandler> m_AotHandlers;
rt::HandlerTable<rt::Ref<SecureAction<const NativeMessage&>>> m_HotHandlers;
rt::HandlerTable<Handler> _handlers;
rt::HandlerTable<Handler> _called;  // as they were when the outermost of the present calls began
uint8_t _invokeNumber = 0;          // how deep in calls of older handlers
rt::Ref<NativeMessageHandler> m_MessageHandler;
// Kept beside the component's own map, so that Initialize can register what was set before it.
rt::OrderedMap<std::string, NativeMessageHandler::Handler> m_NativeHandlers;

bool IsNull(const Handler& handler) {
  return std::visit([](const auto& call) { return call.IsNull(); }, handler);
}

void InvokeOlder(const NativeMessage& message, const std::string& type, const std::string& key) {
  // One guard spans the whole loop, so a handler that throws also skips the rest of this type and
  // key. InvokeCallback guards the app's own handlers one by one instead.
  rt::Guarded([&] {
    for (const Handler& handler : _called.Copy(type, key)) {
      // Each handler gets a new object, so changes that one makes to its params do not reach the
      // next.
      auto params = rt::New<Brio::KSJsonObject>(message.params);
      if (auto* call = std::get_if<NativeCallbackInterface::JsonHandler>(&handler))
        (*call)(params);
      else
        std::get<NativeCallbackInterface::MessageJsonHandler>(handler)(message, params);
    }
  });
}

void InvokeOlder(const NativeMessage& message) {
  // Only the outermost call takes the snapshot. If a handler registers another and then sends a
  // second message from within, the new handler is not called for that one either.
  if (_invokeNumber == 0) _called = _handlers;
  // 255 is the most a uint8_t holds. One more increment would wrap to 0, and a nested call would
  // then pass for the outermost one and replace the snapshot.
  if (_invokeNumber == 255) throw rt::StackOverflowException("host messages are nested too deeply");
  ++_invokeNumber;
  // For type "CommonCallback" and action "LoginCallback" the order is: that type and key, that
  // type and "*", "*" and that key, "*" and "*". A blank action leaves out the two lookups by key.
  for (const std::string& type : {message.actionType, std::string(NativeCallbackInterface::ANY)}) {
    if (!rt::IsBlank(message.action)) InvokeOlder(message, type, message.action);
    InvokeOlder(message, type, NativeCallbackInterface::ANY);
  }
  // A handler may have cleared everything, and the depth with it.
  if (_invokeNumber > 0 && --_invokeNumber == 0) _called.Clear();
}

}  // namespace

void NativeCallbackInterface::Initialize() {
  m_MessageHandler = DizerUzevudu::TryAddNativeHandler<NativeMessageHandler>(true);
  for (const auto& [name, handler] : m_NativeHandlers) m_MessageHandler->RegistMessageHandler(name, handler);
  DizerUzevudu::MessageReceiver->Fallback = &InvokeCallback;
  rt::Log("[3D] Core3D. NativeMessageHandler Initialized");
}

void NativeCallbackInterface::SetNativeHandler(const std::string& methodName, NativeMessageHandler::Handler handler) {
  // Copied before the next statement moves the handler away; the other order would store an
  // emptied one.
  m_NativeHandlers[methodName] = handler;
  if (m_MessageHandler) m_MessageHandler->RegistMessageHandler(methodName, std::move(handler));
}

void NativeCallbackInterface::InvokeCallback(const NativeMessage& message) {
  for (const MessageHandler& handler : m_AotHandlers.Copy(message.actionType, message.action))
    rt::Guarded([&] { handler(message); });
  for (const auto& handler : m_HotHandlers.Copy(message.actionType, message.action)) handler->SafeInvoke(message);
  InvokeOlder(message);
}

void NativeCallbackInterface::InvokeCommonCallback(const std::string& key, const std::string& data) {
  InvokeCallback({.actionType = COMMON_CALLBACK, .action = key, .params = data});
}

bool NativeCallbackInterface::AddHandlerAOT(const std::string& type, const std::string& action,
                                            MessageHandler handler) {
  // An equal handler under the same type and action is refused, so adding it twice does not call
  // it twice.
  if (handler.IsNull() || m_AotHandlers.Contains(type, action, handler)) return false;
  m_AotHandlers.Add(type, action, std::move(handler));
  return true;
}

void NativeCallbackInterface::RemoveHandlerAOT(const std::string& type, const std::string& action,
                                               const MessageHandler& handler) {
  m_AotHandlers.Remove(type, action, handler);
}

void NativeCallbackInterface::AddHandler(const std::string& type, const std::string& action, MessageHandler handler) {
  if (handler.IsNull()) return;
  m_HotHandlers.Add(type, action, SecureAction<const NativeMessage&>::Create(std::move(handler)));
}

bool NativeCallbackInterface::RemoveHandlers(const std::string& type, const std::string& action) {
  m_HotHandlers.Remove(type, action);
  return false;
}

void NativeCallbackInterface::RegisterHandler(const std::string& type, const std::string& key, Handler handler) {
  // Unlike AddHandler, which ignores a null handler, this throws. All checks come before the table
  // is touched.
  if (IsNull(handler)) throw rt::ArgumentNullException("handler");
  if (type.empty()) throw rt::ArgumentNullException("type");
  if (key.empty()) throw rt::ArgumentNullException("key");
  _handlers.Add(type, key, std::move(handler));
}

void NativeCallbackInterface::UnRegisterHandler(const std::string& type, const std::string& key,
                                                const Handler& handler) {
  // _called is left alone, so a removed handler can still be called for the message in progress.
  if (!IsNull(handler)) _handlers.Remove(type, key, handler);
}

void NativeCallbackInterface::UnRegisterHandler(const std::string& key) {
  // Removing from the snapshot as well makes this count during a running call, from the next
  // lookup of a type and key onwards.
  for (auto* table : {&_handlers, &_called}) table->Remove([&](const auto& each) { return each.name == key; });
}
// The key comes first here, whereas the overload that takes a handler has the type first.
void NativeCallbackInterface::UnRegisterHandler(const std::string& key, const std::string& type) {
  for (auto* table : {&_handlers, &_called}) table->Remove(type, key);
}
void NativeCallbackInterface::ClearHandlers() {
  _handlers.Clear();
  _called.Clear();
}

void NativeCallbackInterface::ClearEverything() {
  ClearHandlers();
  // This may run inside a handler. InvokeOlder therefore checks for a depth above 0 before it
  // decrements, as 0 would wrap to 255.
  _invokeNumber = 0;
  m_AotHandlers.Clear();
  m_HotHandlers.Clear();
  // The old handlers are destroyed at the end of this statement, when the map is already empty.
  std::exchange(m_NativeHandlers, {});
  m_MessageHandler = nullptr;
  if (DizerUzevudu::MessageReceiver) DizerUzevudu::MessageReceiver->Fallback = nullptr;
  DizerUzevudu::TryRemoveNativeHandler<NativeMessageHandler>();
}

static const rt::StateReset reset(rt::Until::ProcessEnds, &NativeCallbackInterface::ClearEverything);

}  // namespace Kestrum::Zaziv::Core3D
