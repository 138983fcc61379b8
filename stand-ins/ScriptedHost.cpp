/*
 * Plays the app's side of the bridge in both directions. Calls from the engine enter through
 * CallStatic, which checks the thread, tries the extra methods, and otherwise splits the message
 * into a route and its JSON for Reply to look up. Messages to the engine go through Send, which
 * finds a scene object and invokes the named method on its components. One lock guards the tables
 * and records, and answerers and onProgress run outside it.
 */
#include "stand-ins/ScriptedHost.h"

#include "engine/core/Describe.h"
#include "engine/core/Exception.h"
#include "engine/core/Log.h"
#include "engine/files/ScriptFiles.h"
#include "engine/scene/SceneObject.h"
#include "engine/tasks/Threads.h"
#include "engine/text/Json.h"

namespace rt {
namespace {

// Threads that may call the host, apart from the main one.
thread_local bool isAttached = false;

struct Reply {
  RT_RECORD(Reply)
  int status = 1;
  std::optional<std::string> data;
};

struct HostMessage {
  RT_RECORD(HostMessage)
  std::string actionType;
  std::optional<std::string> action;
  std::string params;
};

// Stands outside the class, where Reply names the record; inside ScriptedHost's methods the same
// name means the member function.
std::string WriteReply(int status, std::optional<std::string> data) { return ToJson(Reply{status, std::move(data)}); }

constexpr const char* kMilestones = "util/setGameState";

}  // namespace

void ScriptedHost::Answer(const std::string& route, std::optional<std::string> data) {
  AnswerWith(route, [data](const std::string&) { return data; });
}
void ScriptedHost::AnswerWith(const std::string& route, Answerer answerer) {
  std::lock_guard guard(_lock);
  // The answerer is kept and runs anew for each call, so its data can change from one call to the
  // next; the status is 1 whatever it returns.
  _routes[route] = [answerer](const std::string& arguments) { return WriteReply(1, answerer(arguments)); };
}
void ScriptedHost::Fail(const std::string& route, int status) { AnswerRaw(route, WriteReply(status, {})); }
void ScriptedHost::AnswerRaw(const std::string& route, std::string reply) {
  std::lock_guard guard(_lock);
  _routes[route] = [reply](const std::string&) { return reply; };
}
// Without an entry, Reply falls back to status 1 for milestones and crash reports, and to 404 for
// other routes.
void ScriptedHost::Forget(const std::string& route) {
  std::lock_guard guard(_lock);
  _routes.erase(route);
}
// The table goes by the method's name alone. CallStatic looks here before it checks the class, so
// an entry answers for whatever class is named.
void ScriptedHost::AnswerMethod(const std::string& method, std::function<Box(const std::vector<Box>&)> answerer) {
  std::lock_guard guard(_lock);
  _methods[method] = std::move(answerer);
}

std::string ScriptedHost::ReadArgument(const std::string& arguments, std::string_view name) {
  // An empty text is no JSON document, so it must not reach the parser.
  if (arguments.empty()) return {};
  const auto document = JsonDocument::Parse(arguments);
  const JsonValue& value = document->GetRoot()[name];
  return value.IsNull() ? "" : ToBox(value).ToString();
}

std::vector<ScriptedHost::Call> ScriptedHost::GetCalls() const {
  std::lock_guard guard(_lock);
  return _calls;
}
std::vector<std::string> ScriptedHost::GetCalls(const std::string& route) const {
  std::vector<std::string> arguments;
  // Walks a copy that the other overload makes under the lock. Taking the lock here as well would
  // deadlock, as the mutex is not recursive.
  for (const Call& call : GetCalls()) {
    if (call.route == route) arguments.push_back(call.arguments);
  }
  return arguments;
}
std::vector<std::string> ScriptedHost::GetStatuses() const {
  std::lock_guard guard(_lock);
  return _statuses;
}
std::vector<std::string> ScriptedHost::GetMilestones() const {
  std::vector<std::string> texts;
  for (const std::string& arguments : GetCalls(kMilestones)) texts.push_back(ReadArgument(arguments, "customInfo"));
  return texts;
}
// Milestones go too, since they are read from the recorded calls. The routes and methods stay as
// they are.
void ScriptedHost::ClearCalls() {
  std::lock_guard guard(_lock);
  _calls.clear();
  _statuses.clear();
}

void ScriptedHost::Send(const std::string& object, const std::string& method, const std::string& text) {
  // A root comes first: the 2D layers keep a namesake of the bridge object further down.
  Ref<SceneObject> target = SceneObject::Find("/" + object);
  if (!target) target = SceneObject::Find(object);
  if (!target) throw InvalidOperationException("the engine has no object named " + object);
  const ScriptFiles::OwnWork noOwnWork(false);  // it is the engine that works on what it hears
  if (!Tell(*target, method, text)) LogError("Nothing on " + object + " receives " + method);
}
bool ScriptedHost::Tell(const SceneObject& object, const std::string& method, const std::string& text) {
  bool isHeard = false;
  for (const Ref<Component>& component : object.GetComponents(Component::StaticType())) {
    const Type::Found found = component ? component->GetType().FindMethod(method) : Type::Found();
    if (!found) continue;
    // Set before the call: it tells that a component has the method, not how the method ended. The
    // loop goes on, so several components can hear one message.
    isHeard = true;
    Box argument = text;
    // The span is as long as the method's parameter list: with 0 parameters the text is left out,
    // with 1 it is passed.
    Guarded([&] { Type::Invoke(*component, method, std::span(&argument, found->parameterCount)); }, component.Get());
  }
  return isHeard;
}
void ScriptedHost::SendMessage(const std::string& type, const std::string& action, const std::string& params) {
  Send("NativePluginEventHandler", "E3D_NCI", ToJson(HostMessage{type, action, params}));
}
void ScriptedHost::SendCallback(const std::string& name, const std::string& params) {
  // The action is absent here, not an empty text as SendAction could send.
  Send("NativePluginEventHandler", "E3D_NCI", ToJson(HostMessage{name, {}, params}));
}

Box ScriptedHost::CallStatic(const std::string& className, const std::string& method,
                             const std::vector<Box>& arguments) {
  // The flag belongs to the calling thread, so each thread other than the main one must attach
  // itself first.
  if (!IsMainThread() && !isAttached) throw InvalidOperationException("the thread is not attached to the host app");
  std::function<Box(const std::vector<Box>&)> other;
  {
    std::lock_guard guard(_lock);
    if (auto found = _methods.find(method); found != _methods.end()) {
      // Copied out so that it can run after the lock is released. An answerer may then call the
      // host again, for instance to read its calls, without a deadlock.
      other = found->second;
      _calls.push_back({method, ToJson(arguments), IsMainThread()});
    }
  }
  if (other) return other(arguments);
  if (className != kClass || method != kMethod || arguments.size() != 2)
    throw MissingMemberException("the host app has no method " + className + "." + method);

  std::string key = arguments[0].Get<std::string>(), value = arguments[1].Get<std::string>();
  if (key == "gameStatus") {
    {
      std::lock_guard guard(_lock);
      // Statuses have a list of their own and do not show up among the calls.
      _statuses.push_back(value);
    }
    if (onProgress) onProgress("status " + value);
    return {};
  }
  if (key != "openProtocol") throw ArgumentException("the host app knows no messages of the kind " + key);

  constexpr std::string_view scheme = "kestrum://";
  if (!value.starts_with(scheme)) return WriteReply(404, {});
  size_t question = std::min(value.find('?'), value.size());
  std::string route = value.substr(scheme.size(), question - scheme.size());
  std::string json = question < value.size() ? value.substr(question + 1) : "";
  {
    std::lock_guard guard(_lock);
    // Recorded before the lookup, so calls of unknown routes are listed too, while texts without
    // the scheme have already been turned away.
    _calls.push_back({route, json, IsMainThread()});
  }
  if (route == kMilestones && onProgress) onProgress(ReadArgument(json, "customInfo"));
  return Reply(route, json);
}

std::string ScriptedHost::Reply(const std::string& route, const std::string& arguments) {
  std::function<std::string(const std::string&)> answer;
  {
    std::lock_guard guard(_lock);
    if (auto found = _routes.find(route); found != _routes.end()) answer = found->second;
  }
  // Reports need no entry in the table.
  if (!answer) return WriteReply(route == kMilestones || route.starts_with("crashreport/") ? 1 : 404, {});
  return answer(arguments);
}

// A plain flag, not a count: one detach ends any number of attaches on the same thread.
void ScriptedHost::AttachThread() { isAttached = true; }
void ScriptedHost::DetachThread() { isAttached = false; }

RT_CLASS(Reply, RT_FIELD(status), RT_FIELD(data));
RT_CLASS(HostMessage, RT_FIELD(actionType), RT_FIELD(action), RT_FIELD(params));
RT_CLASS(ScriptedHost, RT_BASES(HostApp));

}  // namespace rt
