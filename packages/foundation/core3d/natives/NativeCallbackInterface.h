#pragma once
#include <variant>

#include "foundation/core3d/SecureAction.h"
#include "foundation/core3d/natives/NativeMessageHandler.h"
#include "foundation/ksjson/KSJsonObject.h"
#include "foundation/union/NativeMessage.h"

namespace Kestrum::Zaziv::Core3D {

// Handlers of the host app's messages that nobody else took, in three tables. Code of the app registers with
// AddHandlerAOT. Games register with AddHandler: their handlers end with their module. Older code registers with
// RegisterHandler, where "*" stands for every type or key.
//
//   NativeCallbackInterface::AddHandler("CommonCallback", "LoginCallback", {this, &Hall::OnLogin});
class NativeCallbackInterface {
 public:
  using MessageHandler = rt::Action<const NativeMessage&>;
  // Older handlers get the message's params as the text that a KSJsonObject of their own holds.
  using JsonHandler = rt::Action<const rt::Ref<Brio::KSJsonObject>&>;
  using MessageJsonHandler = rt::Action<const NativeMessage&, const rt::Ref<Brio::KSJsonObject>&>;
  using Handler = std::variant<JsonHandler, MessageJsonHandler>;
  static constexpr const char* ANY = "*";
  static constexpr const char* COMMON_CALLBACK = "CommonCallback";

  static void Initialize();
  // The handler of a callback that goes to one alone. See NativeMessageHandler. One that is set before Initialize waits
  // for it.
  static void SetNativeHandler(const std::string& methodName, NativeMessageHandler::Handler handler);
  static void InvokeCallback(const NativeMessage& message);
  static void InvokeCommonCallback(const std::string& key, const std::string& data);

  // Adds a handler of the app's own for the type and action. Returns false when the handler is null or already there.
  static bool AddHandlerAOT(const std::string& type, const std::string& action, MessageHandler handler);
  static void RemoveHandlerAOT(const std::string& type, const std::string& action, const MessageHandler& handler);
  static void AddHandler(const std::string& type, const std::string& action, MessageHandler handler);
  // Removes the handlers that games have added for the type and action. Always returns false.
  static bool RemoveHandlers(const std::string& type, const std::string& action);

  // While older handlers are being called, those added wait for the next message, and those removed are still called.
  static void RegisterHandler(const std::string& key, Handler handler) {
    RegisterHandler(COMMON_CALLBACK, key, std::move(handler));
  }
  static void RegisterHandler(const std::string& type, const std::string& key, Handler handler);
  static void UnRegisterHandler(const std::string& key, const Handler& handler) {
    UnRegisterHandler(COMMON_CALLBACK, key, handler);
  }
  static void UnRegisterHandler(const std::string& type, const std::string& key, const Handler& handler);
  // All of a key, of every type or of one, at once.
  static void UnRegisterHandler(const std::string& key);
  static void UnRegisterHandler(const std::string& key, const std::string& type);
  static void ClearHandlers();

  static void ClearEverything();
};

}  // namespace Kestrum::Zaziv::Core3D
