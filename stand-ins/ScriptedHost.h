#pragma once
#include <functional>
#include <mutex>
#include <optional>

#include "engine/core/OrderedMap.h"
#include "engine/host/HostApp.h"

namespace rt {

class SceneObject;

// Plays the host app: answers routes from a table, records every call, and sends the host's messages. The desktop host
// and the tests use the same one.
//
//   auto host = New<ScriptedHost>();  HostApp::Set(host);
//   host->Answer("base/getLanguage", "en");              status 1 with that data
//   host->Fail("util/hasNotch", 0);                      another status
//   host->AnswerWith("base/getRequest", [](const std::string& json) { return std::optional(Reply(json)); });
//   host->SendAction("LoadGame", parameters);
class ScriptedHost : public Object, public HostApp {
  RT_OBJECT(ScriptedHost)
  // The class through which the engine side speaks to the app, and its one method.
  static constexpr const char* kClass = "com.vosset.kestrum.engine.EngineMessageManager";
  static constexpr const char* kMethod = "sendMessage";

  // Gets the arguments' JSON text ("" without any) and gives the data; none: the answer has no data.
  using Answerer = std::function<std::optional<std::string>(const std::string& arguments)>;
  void Answer(const std::string& route, std::optional<std::string> data);
  void AnswerWith(const std::string& route, Answerer answerer);
  void Fail(const std::string& route, int status);
  // The whole reply as it stands, for answers that are no JSON.
  void AnswerRaw(const std::string& route, std::string reply);
  // From now on it is a route that the app does not know: status 404, as for every other.
  void Forget(const std::string& route);
  // Other static methods of its classes. Their calls are recorded with the method's name as the route.
  void AnswerMethod(const std::string& method, std::function<Box(const std::vector<Box>&)> answerer);

  struct Call {
    std::string route;      // "util/setGameState"
    std::string arguments;  // JSON text
    bool isMainThread = true;
  };
  // One of a call's arguments as text, whether it came as a text or as a number or truth value; "" when it is not
  // there.
  static std::string ReadArgument(const std::string& arguments, std::string_view name);
  std::vector<Call> GetCalls() const;
  // The arguments of all calls of one route, in order.
  std::vector<std::string> GetCalls(const std::string& route) const;
  // What came under the key "gameStatus".
  std::vector<std::string> GetStatuses() const;
  // The texts reported as progress.
  std::vector<std::string> GetMilestones() const;
  void ClearCalls();

  // Hears every milestone and status as it comes, on the thread that reports it.
  std::function<void(const std::string& text)> onProgress;

  // A text for a method of the components on the scene object that the app knows by name.
  static void Send(const std::string& object, const std::string& method, const std::string& text);
  // The same for an object at hand. Returns false where nothing hears it.
  static bool Tell(const SceneObject& object, const std::string& method, const std::string& text);
  // A message of the form {actionType, action, params} to the bridge object.
  static void SendMessage(const std::string& type, const std::string& action, const std::string& params);
  static void SendAction(const std::string& action, const std::string& params = "") {
    SendMessage("CommonAction", action, params);
  }
  // To the callback tables: only a name, with its payload.
  static void SendCallback(const std::string& name, const std::string& params = "");

  Box CallStatic(const std::string& className, const std::string& method, const std::vector<Box>& arguments) override;
  void AttachThread() override;
  void DetachThread() override;

 private:
  std::string Reply(const std::string& route, const std::string& arguments);

  mutable std::mutex _lock;
  OrderedMap<std::string, std::function<std::string(const std::string&)>> _routes;
  OrderedMap<std::string, std::function<Box(const std::vector<Box>&)>> _methods;
  std::vector<Call> _calls;
  std::vector<std::string> _statuses;
};

}  // namespace rt
