/*
 * Sends a route and its argument to the host as one address, and unpacks the status and data of
 * the JSON reply. MakeUrl builds the address, and Call sends it and gives an answer for status 1
 * alone. Invoke, InvokeProtocol and AskText all start from Call and differ in how they read the
 * data: as a value, untouched, or as text. A failed route comes back as an empty result. Addresses
 * and replies pass through HideSecrets before they are logged.
 */
#include "services-2d/host-bridge/OpenProtocol.h"

#include "engine/core/Describe.h"
#include "engine/host/HostApp.h"
#include "engine/text/Json.h"
#include "foundation/ksjson/KSJson.h"
#include "foundation/union/HostJson.h"
#include "services-2d/host-bridge/NativeProtocol.h"
#include "services-2d/host-bridge/internal/Routes.h"
#include "services-2d/log/LogManager.h"

namespace Kestrum::Modules::Native {

RT_CLASS(OpenProtocol::OpenProtocolReturnData, RT_FIELD(status), RT_FIELD(message), RT_FIELD(data));

namespace {

constexpr const char* kScheme = "kestrum://";

rt::Ref<Log::ILog> Logger() { return Log::LogManager::GetLogger("openProtocol"); }

std::optional<std::string> MakeUrl(const std::string& route, const rt::Box& argument) {
  if (route.empty()) {
    Logger()->Error("url is empty");
    return std::nullopt;
  }
  const std::string url = route.starts_with(kScheme) ? route : kScheme + route;
  // Whatever the serializer throws ends here, so the caller sees a failed route and not an
  // exception.
  try {
    return argument.IsEmpty() ? url : url + "?" + Brio::KSJson::Serialize(argument);
  } catch (...) {
    Logger()->Error("序列化json失败");
    Logger()->Error(rt::ToText(std::current_exception()));
    return std::nullopt;
  }
}

struct Answer {
  std::string reply;
  std::string data;
};

// Gives none unless the route succeeds. A host that says nothing is logged with `report`.
std::optional<Answer> Call(const std::string& route, const rt::Box& argument,
                           void (Log::ILog::*report)(const rt::Box&)) {
  const std::optional<std::string> url = MakeUrl(route, argument);
  if (!url) return std::nullopt;
  // No answer and an empty one are treated alike.
  const std::string reply = NativeProtocol::OpenProtocol(*url).value_or("");
  if (reply.empty()) {
    (*Logger().*report)(rt::Format("应用层接口{0}返回有误！", Zaziv::HideSecrets(*url)));
    return std::nullopt;
  }
  try {
    auto read = rt::FromJson<OpenProtocol::OpenProtocolReturnData>(reply);
    // With any other status the function goes on to its last line and gives none, without a log
    // line.
    if (read.status == 1) return Answer{reply, std::move(read.data)};
  } catch (const rt::FormatException&) {
    // An order that nobody waits for may be answered with a bare word.
    Logger()->Warn("The host's reply is no JSON: " + Zaziv::HideSecrets(*url));
  }
  return std::nullopt;
}

// Bare data is the inside of a JSON text. Where it cannot be that, having quotes or stray backslashes, it is taken
// letter by letter.
rt::Ref<Brio::KSJsonObject> ReadAsText(const std::string& data) {
  try {
    return Zaziv::ReadHostJson('"' + data + '"');
  } catch (const rt::FormatException&) {
    return rt::New<Brio::KSJsonObject>(data);
  }
}

// Three paths end in ReadAsText: no value, a value that prints as 0, and an exception from either
// reader. So the result is built from the data in each case and a success need not be checked for
// a missing value.
rt::Ref<Brio::KSJsonObject> ReadData(const Answer& answer) {
  try {
    auto value = Brio::KSJson::Deserialize(answer.data);
    // That reader stops after the first value, and would make 3 of "3 coins". The strict one throws for such a text.
    if (value && !value->IsList()) Zaziv::ReadHostJson(answer.data);
    // ReadFlag relies on this: a 0 reaches it as the text "0".
    if (value && value->ToString() != "0") return value;
  } catch (const rt::Exception&) {
    Logger()->Debug("解析失败: " + Zaziv::HideSecrets(answer.reply));
  }
  return ReadAsText(answer.data);
}

}  // namespace

std::optional<std::string> NativeAndroid::SendMessage(const std::string& key, const std::string& value) {
  static const rt::JavaClass engineMessageManagerClass("com.vosset.kestrum.engine.EngineMessageManager");
  if (!rt::HostApp::Get()) return std::nullopt;
  const rt::Box answer = engineMessageManagerClass.CallStatic("sendMessage", {key, value});
  // A Java method that returns nothing counts as no answer.
  return answer.IsEmpty() ? std::nullopt : std::optional(answer.Get<std::string>());
}

OpenProtocol::Result<rt::Ref<Brio::KSJsonObject>> OpenProtocol::Invoke(const std::string& route,
                                                                       const rt::Box& argument) {
  const std::optional<Answer> answer = Call(route, argument, &Log::ILog::Warn);
  // The empty result holds a null reference, which Ask hands on as none.
  if (!answer) return {};
  return {true, ReadData(*answer)};
}

OpenProtocol::Result<std::string> OpenProtocol::InvokeProtocol(const std::string& route, const rt::Box& argument) {
  const std::optional<Answer> answer = Call(route, argument, &Log::ILog::Error);
  if (!answer) return {};
  return {true, answer->data};
}

std::optional<std::string> AskText(const std::string& route, const Arguments& arguments) {
  const std::optional<Answer> answer = Call(route, OrNone(arguments), &Log::ILog::Warn);
  if (!answer) return std::nullopt;
  const auto data = ReadData(*answer);
  // "1.10" parses as a number, so the host's own letters are returned. A quoted text is taken from
  // the parsed value instead, where its escapes are already decoded.
  return data->GetRaw().IsEmpty() || data->GetRaw().Is<std::string>() ? data->AsString() : answer->data;
}

}  // namespace Kestrum::Modules::Native
