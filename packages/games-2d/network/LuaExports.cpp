// What games' scripts see of this package.
#include "engine/core/text/Text.h"
#include "engine/lua/LuaExport.h"
#include "games-2d/network/HostData.h"
#include "games-2d/network/WebSocket.h"
#include "services-2d/host-bridge/NativeProtocol.h"

namespace {

using Kestrum::Modules::Data::GamePersistHelper;
using rt::Box;

std::string GetHostClass() { return GamePersistHelper::platformSystemClass; }
// One of the host's classes. Those of the device's own system could load code or end the app.
void SetHostClass(std::string name) {
  // Brings both spellings to one form for the comparison: "java/lang/System" becomes
  // "java.lang.System". The name itself is stored as it was given.
  const std::string dotted = rt::Replace(name, "/", ".");
  for (const char* system :
       {"java.", "javax.", "jdk.", "sun.", "libcore.", "dalvik.", "android.", "androidx.", "com.android."}) {
    // The prefixes end with a dot, so "java.lang.System" is refused while "javafoo.Bar" is not.
    // The throw comes before the assignment, so the former class stays in place.
    if (dotted.starts_with(system)) throw rt::UnauthorizedAccessException("scripts may not call the class " + name);
  }
  GamePersistHelper::platformSystemClass = std::move(name);
}
template <class... A>
Box Call(std::string method, A... args) {
  // Whatever the class is called, it may be the one that takes the engine's messages.
  if constexpr (sizeof...(A) == 2) {
    // The check takes both arguments as text, so only the form with two arguments compiles it in.
    // It has to run before the call goes out.
    if (method == "sendMessage") Kestrum::Modules::Native::NativeProtocol::CheckMessageOfScript(args.ToString()...);
  }
  return GamePersistHelper::CallStatic<Box>(method, {args...});
}

}  // namespace

RT_LUA(Kestrum::Modules::Network::WebSocket);
RT_LUA(rt::WebSocketClient, RT_METHOD(IsOpen), RT_METHOD(Abort));
RT_LUA(rt::CancelSource, RT_METHOD(IsCancelled), RT_METHOD(Cancel), RT_METHOD(CancelAfter));
// CallStatic is registered once for each number of arguments, from none to three. The extra
// parentheses around &Call<Box, Box> and &Call<Box, Box, Box> keep the preprocessor from splitting
// the macro's arguments at the commas between the angle brackets.
RT_LUA_FUNCTIONS(Kestrum::Modules::Data::GamePersistHelper, RT_FUNCTION(GetplatformSystemClass, &GetHostClass),
                 RT_FUNCTION(SetplatformSystemClass, &SetHostClass), RT_FUNCTION(CallStatic, &Call<>),
                 RT_FUNCTION(CallStatic, &Call<Box>), RT_FUNCTION(CallStatic, (&Call<Box, Box>)),
                 RT_FUNCTION(CallStatic, (&Call<Box, Box, Box>)),
                 RT_FUNCTION(CallStaticForBool, &GamePersistHelper::CallStaticForBool),
                 RT_FUNCTION(CallStaticForInt, &GamePersistHelper::CallStaticForInt),
                 RT_FUNCTION(CallStaticForFloat, &GamePersistHelper::CallStaticForFloat),
                 RT_FUNCTION(CallStaticForDouble, &GamePersistHelper::CallStaticForDouble),
                 RT_FUNCTION(CallStaticForString, &GamePersistHelper::CallStaticForString));
