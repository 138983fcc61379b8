#include "services-2d/host-bridge/NativeUtility.h"

#include "engine/core/text/Text.h"
#include "engine/lua/LuaExport.h"
#include "engine/text/Regex.h"
#include "foundation/ksjson/KSJson.h"
#include "foundation/union/HostJson.h"
#include "services-2d/event-listener/CustomEventListener.h"
#include "services-2d/host-bridge/NativeProtocol.h"
#include "services-2d/host-bridge/internal/Routes.h"

RT_CLASS(Kestrum::Modules::Native::NativeUtility, RT_METHOD(GetNetworkType), RT_METHOD(GetAppConfig),
         RT_METHOD(GetHotFixPath));
RT_LUA(Kestrum::Modules::Native::NativeUtility);

// Scripts read what the host answers by these. A member that is not there gives nil.
static rt::Ref<Kestrum::Brio::KSJsonObject> Find(const Kestrum::Brio::KSJsonDictionary& members,
                                                 const std::string& name) {
  const auto found = members.find(name);
  return found == members.end() ? nullptr : found->second;
}
RT_LUA(Kestrum::Brio::KSJsonDictionary,
       RT_EXTENSION(Get, [](Self& self, std::string name) { return Find(self, name); }));
RT_LUA(Kestrum::Brio::KSJsonObject, RT_METHOD(AsBool), RT_METHOD(AsInt), RT_METHOD(AsFloat), RT_METHOD(AsString),
       RT_EXTENSION(Get, [](Self& self, std::string name) {
         const auto members = self.AsDictionary();
         return members ? Find(*members, name) : nullptr;
       }));

namespace Kestrum::Modules::Native {
namespace {

using EventListener::CustomEventListener;
using EventListener::EventCategory;

struct DownloadRoute {
  std::string route;
  Arguments arguments;
};

DownloadRoute RouteFor(const std::string& action, const std::string& urlOrPath) {
  const bool isUrl = NativeHelper::IsURL(urlOrPath);
  return {"download/" + action + (isUrl ? "ByUrl" : "ByFilePath"), {{isUrl ? "url" : "filePath", urlOrPath}}};
}

void ReplaceUnzipHandler(const std::string& eventName, rt::Action<> callback) {
  if (!callback) return;
  CustomEventListener::RemoveEventListener(EventCategory::CommonCallback, eventName, nullptr);
  CustomEventListener::AddEventListener(EventCategory::CommonCallback, eventName,
                                        [callback](const CustomEventListener::EventData&) { callback(); });
}

}  // namespace

bool NativeHelper::IsURL(std::string_view text) {
  return IsMatch(R"(^(https?|ftp|file|ws)://([\w-]+\.)+[\w-]+(/[\w\- ./?%&=]*)?$)", text);
}

bool NativeHelper::IsMatch(std::string_view pattern, std::string_view text) {
  return !text.empty() && rt::Regex(pattern).IsMatch(text);
}

std::string NativeUtility::GetNetworkType() { return AskText("util/getNetworkType").value_or(""); }

rt::Ref<Brio::KSJsonDictionary> NativeUtility::GetAppConfig() {
  auto value = Brio::KSJson::Deserialize(NativeProtocol::GetAppConfig().value_or(""));
  if (!value) return rt::New<Brio::KSJsonDictionary>();
  // Hosts send the JSON text inside up to three JSON texts.
  for (int i = 0; i < 3 && value && !value->IsList(); ++i)
    value = Brio::KSJson::DeserializeSafeMode(value->AsString().value_or(""));
  return value ? value->AsDictionary() : nullptr;
}

std::string NativeUtility::GetHotFixPath(int type) {
  return AskText("base/getGamePatchPath", {{"type", type}}).value_or("");
}

bool NativeUtility::StartDownload(const std::string& url, const std::string& title, const std::string& filePath,
                                  const std::string& iconUrl, bool restart) {
  return bool(
      Ask("download/startDownload",
          {{"url", url}, {"title", title}, {"filePath", filePath}, {"iconUrl", iconUrl}, {"restart", restart}}));
}

bool NativeUtility::PauseDownload(const std::string& urlOrPath) {
  const auto [route, arguments] = RouteFor("pause", urlOrPath);
  return bool(Ask(route, arguments));
}

bool NativeUtility::CancelDownload(const std::string& urlOrPath, bool deleteFile) {
  auto [route, arguments] = RouteFor("cancel", urlOrPath);
  arguments["deleteFile"] = deleteFile;
  return bool(Ask(route, arguments));
}

std::string NativeUtility::GetDownloadInfo(const std::string& urlOrPath) {
  const auto [route, arguments] = RouteFor("getDownloadInfo", urlOrPath);
  const std::string text = Zaziv::TrimQuotes(OpenProtocol::InvokeProtocol(route, arguments).data);
  return rt::Replace(rt::Replace(rt::Replace(text, R"(\")", "\""), R"(\\)", "\\"), R"(\/)", "/");
}

bool NativeUtility::StartDownloadV1(const std::string& url, const std::string& filePath, const std::string& spKey) {
  return bool(Ask("file/downloadFile", {{"url", url}, {"filePath", filePath}, {"spKey", spKey}}));
}

bool NativeUtility::CancelDownloadV1(const std::string& url, const std::string& spKey) {
  return bool(Ask("file/cancelDownloadFile", {{"filePath", url}, {"spKey", spKey}}));
}

bool NativeUtility::UnzipFile(const std::string& filePath, const std::string& desPath, const std::string& keyword,
                              rt::Action<> success, rt::Action<> failure) {
  ReplaceUnzipHandler("UnZip_End", std::move(success));
  ReplaceUnzipHandler("UnZip_Error", std::move(failure));
  Arguments arguments = {{"filePath", filePath}, {"desPath", desPath}, {"callbackName", EventCategory::CommonCallback}};
  if (!keyword.empty()) arguments["keyword"] = keyword;
  return bool(Ask("file/unZip", arguments));
}

}  // namespace Kestrum::Modules::Native
