#include "games-2d/sub-app-layer/ServerFileDownload.h"

#include <algorithm>

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/core/text/Text.h"
#include "engine/files/AppFolders.h"
#include "engine/files/Directory.h"
#include "engine/files/File.h"
#include "engine/files/Path.h"
#include "engine/files/ScriptFiles.h"
#include "engine/lua/LuaExport.h"
#include "foundation/ksjson/KSJson.h"
#include "foundation/union/DidavUrezi.h"
#include "services-2d/assets/async-loader/AysncLoaderManger.h"
#include "services-2d/base/CoroutineTool.h"
#include "services-2d/host-bridge/NativeUtility.h"
#include "services-2d/log/LogManager.h"
#include "services-2d/request/Request.h"
#include "services-2d/util/ScriptCallback.h"
#include "services-2d/util/StringExtensions.h"

namespace Kestrum::Modules::SubAppSys {

RT_CLASS(DownloadItem, RT_FIELD(key), RT_FIELD(success), RT_METHOD(GeterrorCode), RT_METHOD(Getprogress),
         RT_METHOD(GetisDone));
RT_CLASS(ServerFileDownload, RT_METHOD(GetInstance), RT_METHOD(GetSavePath), RT_METHOD(RegisterCallback),
         RT_METHOD(LogoutCallback), RT_METHOD(DownloadWebResource), RT_METHOD(GetDownloadItems),
         RT_METHOD(GetDownloadStatus), RT_METHOD(IsExist), RT_METHOD(GetFilePath), RT_METHOD(IsMatch),
         RT_METHOD(GetStringMD5), RT_METHOD(Dispose), RT_FIELD(DownloadItems));
RT_CLASS(ServerResult, RT_FIELD(Success), RT_FIELD(Result));
RT_CLASS(ServerInfoData, RT_METHOD(RequestAsync));

}  // namespace Kestrum::Modules::SubAppSys
RT_LUA(Kestrum::Modules::SubAppSys::DownloadItem);
RT_LUA(Kestrum::Modules::SubAppSys::ServerFileDownload);
RT_LUA(Kestrum::Modules::SubAppSys::ServerInfoData);

namespace Kestrum::Modules::SubAppSys {

using Addressable::AysncLoaderManger;
using Native::NativeHelper;

static rt::Ref<Log::ILog> Logger() { return Log::LogManager::GetLogger<ServerFileDownload>(); }

void DownloadItem::Finish(bool isGood, std::optional<std::string> error) {
  success = isGood;
  _error = std::move(error);
  _request = nullptr;
}

std::string ServerFileDownload::GetSavePath() {
  return rt::Path::Combine(rt::AppFolders::GetTemporaryCache(), "ServerFiles_e2d");
}

void ServerFileDownload::RegisterCallback(Callback callback) {
  App::Util::SetScriptCallback(this, LuaCallBack, std::move(callback));
}

void ServerFileDownload::DownloadWebResource(const std::string& url, const std::string& fileName) {
  if (const Item running = GetDownloadItems(url)) return Report(url, running);
  const std::string& name = fileName.empty() ? url : fileName;
  Framework::Base::Tools::CoroutineTool::GetInstance()->StartRoutine(Download(url, name));
}

rt::Routine ServerFileDownload::Download(std::string url, std::string urlOrName) {
  Logger()->Debug("StartDownload : " + url);
  const auto request = AysncLoaderManger::GetInstance()->DownloadWebResourceAsync(url);
  const Item item = rt::New<DownloadItem>(url, request);
  DownloadItems.push_back(item);
  // The queue ends with the game. Whatever still waited in it would seem to be under way in the next one.
  const rt::CancelToken gameExit = Zaziv::DidavUrezi::GetGameExitToken();
  while (!request->IsDone() && !gameExit.IsCancelled()) co_yield nullptr;
  if (!request->IsDone()) {
    std::erase(DownloadItems, item);
    request->Dispose();
    co_return;
  }

  std::optional<std::string> error = request->GetError();
  if (!error) {
    try {
      const std::string path = GetFilePath(urlOrName);
      rt::ScriptFiles::CheckPath(path);
      rt::Directory::Create(rt::Path::GetDirectoryName(path));
      rt::File::ReplaceAllBytes(path, request->GetBytes());
      Logger()->Debug("SavePath : " + path);
    } catch (const rt::Exception& failure) {
      error = failure.GetMessage();
      Logger()->Error("cannot keep " + urlOrName, std::current_exception());
    }
  }
  item->Finish(!error, error);
  std::erase(DownloadItems, item);
  request->Dispose();
  Report(url, item);
}

void ServerFileDownload::Report(const std::string& url, const Item& item) const {
  if (const Callback callback = LuaCallBack) rt::Guarded([&] { callback(url, item); });
}

ServerFileDownload::Item ServerFileDownload::GetDownloadItems(const std::string& url) const {
  const auto found = std::ranges::find_if(DownloadItems, [&](const Item& item) { return item->key == url; });
  return found == DownloadItems.end() ? nullptr : *found;
}

bool ServerFileDownload::IsExist(const std::string& urlOrName) const try {
  return rt::File::Exists(GetFilePath(urlOrName));
} catch (const rt::Exception&) {
  return false;
}

std::string ServerFileDownload::GetFilePath(const std::string& urlOrName) const {
  const bool isUrl = urlOrName.find("://") != std::string::npos;
  const std::string name = isUrl ? GetUrlSuffix(urlOrName) : urlOrName;
  if (isUrl && !rt::Path::IsFileName(name)) throw rt::ArgumentException("the address names no file: " + urlOrName);
  return rt::Path::CombineInside(GetSavePath(), name);
}

std::string ServerFileDownload::GetUrlSuffix(const std::string& url) {
  const size_t scheme = url.find("://"), host = scheme == url.npos ? 0 : scheme + 3;
  std::string path = url.substr(std::min(url.find('/', host), url.size()));
  path = path.substr(0, path.find_first_of("?#"));
  while (path.ends_with('/')) path.pop_back();
  return rt::Path::GetFileName(path);
}

bool ServerFileDownload::IsURL(const std::string& text) { return NativeHelper::IsURL(text); }

bool ServerFileDownload::IsMatch(const std::string& expression, const std::string& text) const {
  return NativeHelper::IsMatch(expression, text);
}

std::string ServerFileDownload::GetStringMD5(const std::string& text) const { return StringExtensions::ToMD5(text); }

void ServerFileDownload::Dispose() {
  LogoutCallback();
  DownloadItems.clear();
}

// ---- The business server

rt::Task<bool> ServerInfoData::RequestAsync(std::string url, std::optional<std::string> info, Callback callback) {
  const ServerResult result = co_await RequestForSuccess(url, info);
  if (callback) callback(result.Success, result.Result);
  co_return result.Success;
}

rt::Task<ServerResult> ServerInfoData::RequestForSuccess(std::string url, std::optional<std::string> info) {
  if (url.empty() || !info) co_return {};
  const auto log = Log::LogManager::GetLogger<ServerInfoData>();
  rt::Ref<Brio::KSJsonObject> query;
  try {
    query = Brio::KSJson::Deserialize(*info);
  } catch (const rt::Exception&) {
    log->Error("序列化json失败");
    log->Error(rt::ToText(std::current_exception()));
    co_return {};
  }
  try {
    Net::Request::StringMap values;
    if (query) values = query->AsDictionary<std::string>();
    for (auto& [name, value] : values) {
      const auto& given = query->AsDictionary()->at(name);
      if (given && given->IsList()) value = given->ToString();
    }
    const auto response = co_await Net::Request::KSServerGetAsync(url, values, {}, 10);
    if (response && !response->GetException()) co_return {true, response->GetResult()->ToString()};
  } catch (const rt::Exception&) {
    log->Error("the request to " + url + " has failed", std::current_exception());
  }
  co_return {};
}

}  // namespace Kestrum::Modules::SubAppSys
