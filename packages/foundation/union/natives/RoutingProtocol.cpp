#include "foundation/union/natives/RoutingProtocol.h"

#include <algorithm>

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/core/StateReset.h"
#include "engine/core/text/Text.h"
#include "engine/text/Json.h"
#include "foundation/union/HostJson.h"
#include "foundation/union/natives/NativeReflect.h"

namespace Kestrum::Zaziv::Natives {
namespace {

constexpr std::string_view kScheme = "kestrum://";
// Their answers are kept from the log: the child's id, and the account's headers.
constexpr std::string_view kSecretAnswers[] = {"account/getBabyID", "account/getBaseHeadInfo"};

std::set<std::string, std::less<>> m_Missings;
std::set<std::string, std::less<>> m_LogDisableds = {"util/setCrashTag"};

}  // namespace

RoutingCode RoutingProtocol::TryInvoke(std::string url, const RouteArguments& args, std::optional<std::string>& data) {
  data.reset();
  if (url.empty()) {
    rt::LogError("[Routing] url is empty");
    return RoutingCode::Failed;
  }
  if (!url.starts_with(kScheme)) url.insert(0, kScheme);
  if (m_Missings.contains(url)) return RoutingCode::Failed;

  std::string protocol = url;
  try {
    if (!args.IsEmpty()) protocol += "?" + args.ToTextJson();
  } catch (...) {
    rt::LogError("[Routing] 序列化json失败, url: " + url);
    rt::LogException(std::current_exception());
    return RoutingCode::Failed;
  }

  std::string reply;
  try {
    reply = NativeReflect::OpenProtocol(protocol);
  } catch (...) {
    // It has been logged where the host was called.
    return RoutingCode::Failed;
  }
  std::string_view route = std::string_view(url).substr(kScheme.size());
  if (!m_LogDisableds.contains(route)) {
    std::string message = std::ranges::count(kSecretAnswers, route) > 0 ? "***" : HideSecrets(reply);
    rt::Log("[Routing] protocol: " + HideSecrets(protocol) + ", message: " + message);
  }
  if (reply.empty()) {
    rt::LogError("[Routing] 应用层openprotocol接口返回有误！" + HideSecrets(protocol));
    return RoutingCode::Failed;
  }

  RoutingResult result;
  try {
    auto document = rt::JsonDocument::Parse(reply);
    if (!document->GetRoot().IsObject()) throw rt::FormatException("the host's reply is no JSON object");
    result.status = int(document->GetRoot()["status"].AsInteger());
    const rt::JsonValue& payload = document->GetRoot()["data"];
    if (payload.IsText()) result.data = std::string(payload.AsText());
    if (result.status == 1 && !payload.IsText() && !payload.IsNull())
      throw rt::FormatException("the data of the host's reply is no text: " + url);
  } catch (...) {
    rt::LogException(std::current_exception());
    return RoutingCode::Failed;
  }
  if (result.status == 404) {
    m_Missings.insert(url);
    rt::LogError("[Routing] 不存在的路由: " + url);
  }
  if (result.status != 1) return RoutingCode::Failed;
  data = std::move(result.data);
  return RoutingCode::Success;
}

RoutingProtocol::Answer RoutingProtocol::Invoke(const std::string& url, const RouteArguments& args) {
  Answer answer;
  answer.success = TryInvoke(url, args, answer.data) == RoutingCode::Success;
  return answer;
}

bool RoutingProtocol::Route(const std::string& url, std::optional<std::string>& data, const RouteArguments& args) {
  return TryInvoke(url, args, data) == RoutingCode::Success;
}

bool RoutingProtocol::Route(const std::string& url, bool& value, const RouteArguments& args) {
  value = false;
  std::optional<std::string> data;
  if (!Route(url, data, args) || !data) return false;
  std::string word = rt::ToLower(rt::Trim(*data));
  value = word == "true";
  return value || word == "false";
}

void RoutingProtocol::DisableLog(const std::string& route) { m_LogDisableds.insert(route); }

void RoutingProtocol::Clear() {
  m_Missings.clear();
  m_LogDisableds.clear();
}

static std::optional<std::string> GetText(const char* url) {
  std::optional<std::string> data = RoutingProtocol::Invoke(url).data;
  return data && !data->empty() ? data : std::nullopt;
}
std::optional<std::string> RoutingProtocol::GetAppConfig() { return GetText("kestrum://base/getAppConfig"); }
std::optional<std::string> RoutingProtocol::GetSoundSetting() { return GetText("kestrum://business/gameSoundSetting"); }

void RoutingProtocol::ClearEverything() {
  Clear();
  m_LogDisableds = {"util/setCrashTag"};
}

static const rt::StateReset reset(rt::Until::ProcessEnds, &RoutingProtocol::ClearEverything);

RT_CLASS(RoutingResult, RT_FIELD(status), RT_FIELD(message), RT_FIELD(data));

}  // namespace Kestrum::Zaziv::Natives
