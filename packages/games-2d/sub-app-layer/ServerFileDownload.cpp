#include <algorithm>

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/core/text/Text.h"
#include "engine/files/AppFolders.h"
#include "engine/files/Directory.h"
#include "engine/files/File.h"
#include "engine/files/MemoryStream.h"
#include "engine/files/Path.h"
#include "engine/lua/LuaExport.h"
#include "foundation/ksjson/KSJson.h"
#include "foundation/union/DidavUrezi.h"
#include "services-2d/assets/async-loader/AysncLoaderManger.h"
#include "services-2d/assets/async-loader/Loaders.h"
#include "services-2d/base/CoroutineTool.h"
#include "services-2d/base/Singleton.h"
#include "services-2d/host-bridge/NativeUtility.h"
#include "services-2d/log/LogManager.h"
#include "services-2d/request/Request.h"
#include "services-2d/util/ScriptCallback.h"
#include "services-2d/util/StringExtensions.h"
#include "services/zqv/dl/common/RemoteFile.h"

namespace Kestrum::Modules::SubAppSys {

using Addressable::AysncLoaderManger;
using Native::NativeHelper;

// One download of ServerFileDownload. It keeps its outcome.
class DownloadItem : public rt::Object {
  RT_OBJECT(DownloadItem)
  using Request = rt::Ref<Addressable::ResourceWebRequester>;
  explicit DownloadItem(std::string url = "", Request request = nullptr)
      : key(std::move(url)), _request(std::move(request)) {}

  // Returns why it has failed, or none.
  std::optional<std::string> GeterrorCode() const { return _error; }
  float Getprogress() const { return _request ? _request->Progress() : 1; }
  bool GetisDone() const { return !_request; }

  // Lets go of the request, which others will use.
  void Finish(bool isGood, std::optional<std::string> error) {
    success = isGood;
    _error = std::move(error);
    _request = nullptr;
  }

  std::string key;  // its address
  bool success = false;

 private:
  Request _request;
  std::optional<std::string> _error;
};
RT_CLASS(DownloadItem, RT_FIELD(key), RT_FIELD(success), RT_METHOD(GeterrorCode), RT_METHOD(Getprogress),
         RT_METHOD(GetisDone));

// Downloads single files into a cache for the games' scripts. Main thread only.
//
//   files:RegisterCallback(function(url, item) if item.success then show(files:GetFilePath(url)) end end)
//   files:DownloadWebResource(url, "")
//
// A file is cached under its name, or else under the last name in its address. What has no name there, or one that
// leads out of the cache, fails like any other download.
class ServerFileDownload : public Framework::Base::Singleton::Singleton<ServerFileDownload> {
  RT_OBJECT(ServerFileDownload)
  using Item = rt::Ref<DownloadItem>;
  using Callback = rt::Action<const std::string&, Item>;

  static std::string GetSavePath() { return rt::Path::Combine(rt::AppFolders::GetTemporaryCache(), "ServerFiles_e2d"); }
  void RegisterCallback(Callback callback) { App::Util::SetScriptCallback(this, LuaCallBack, std::move(callback)); }
  void LogoutCallback() { RegisterCallback(nullptr); }

  // Calls back when the file is there or has failed. While the address is being downloaded already, it calls back at
  // once with that download.
  void DownloadWebResource(const std::string& url, const std::string& fileName) {
    if (const Item running = GetDownloadItems(url)) return Report(url, running);
    const std::string& name = fileName.empty() ? url : fileName;
    Framework::Base::Tools::CoroutineTool::GetInstance()->StartRoutine(Download(url, name));
  }

  Item GetDownloadItems(const std::string& url) const {
    const auto found = std::ranges::find_if(DownloadItems, [&](const Item& item) { return item->key == url; });
    return found == DownloadItems.end() ? nullptr : *found;
  }

  // Tells whether the address is not being downloaded.
  bool GetDownloadStatus(const std::string& url) const { return !GetDownloadItems(url); }

  bool IsExist(const std::string& urlOrName) const try {
    const std::string path = GetFilePath(urlOrName);
    // Older versions have kept login pages as pictures.
    return rt::File::Exists(path) && !ZQV::Impl::DL::IsPageInPlaceOfFile(path, *rt::File::OpenRead(path));
  } catch (const rt::Exception&) {
    return false;
  }

  // Throws where there is no such name.
  std::string GetFilePath(const std::string& urlOrName) const {
    const bool isUrl = urlOrName.find("://") != std::string::npos;
    const std::string name = isUrl ? GetUrlSuffix(urlOrName) : urlOrName;
    if (isUrl && !rt::Path::IsFileName(name)) throw rt::ArgumentException("the address names no file: " + urlOrName);
    return rt::Path::CombineInside(GetSavePath(), name);
  }

  static std::string GetUrlSuffix(const std::string& url) {
    const size_t scheme = url.find("://"), host = scheme == url.npos ? 0 : scheme + 3;
    std::string path = url.substr(std::min(url.find('/', host), url.size()));
    path = path.substr(0, path.find_first_of("?#"));
    while (path.ends_with('/')) path.pop_back();
    return rt::Path::GetFileName(path);
  }

  static bool IsURL(const std::string& text) { return NativeHelper::IsURL(text); }

  bool IsMatch(const std::string& expression, const std::string& text) const {
    return NativeHelper::IsMatch(expression, text);
  }

  std::string GetStringMD5(const std::string& text) const { return StringExtensions::ToMD5(text); }

  // Forgets the callback and the downloads, which go on.
  void Dispose() override {
    LogoutCallback();
    DownloadItems.clear();
  }

  Callback LuaCallBack;
  std::vector<Item> DownloadItems;  // those under way, in the order of their start

 private:
  rt::Routine Download(std::string url, std::string urlOrName) {
    const auto log = Log::LogManager::GetLogger<ServerFileDownload>();
    log->Debug("StartDownload : " + url);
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
        const auto body = rt::New<rt::MemoryStream>(request->GetBytes());
        if (ZQV::Impl::DL::IsPageInPlaceOfFile(path, *body)) throw rt::IOException("a web page came in its place");
        rt::Directory::Create(rt::Path::GetDirectoryName(path));
        rt::File::ReplaceAllBytes(path, body->GetBytes());
        log->Debug("SavePath : " + path);
      } catch (const rt::Exception& failure) {
        error = failure.GetMessage();
        log->Error("cannot keep " + urlOrName, std::current_exception());
      }
    }
    item->Finish(!error, error);
    std::erase(DownloadItems, item);
    request->Dispose();
    Report(url, item);
  }

  void Report(const std::string& url, const Item& item) const {
    if (const Callback callback = LuaCallBack) rt::Guarded([&] { callback(url, item); });
  }
};
RT_CLASS(ServerFileDownload, RT_METHOD(GetInstance), RT_METHOD(GetSavePath), RT_METHOD(RegisterCallback),
         RT_METHOD(LogoutCallback), RT_METHOD(DownloadWebResource), RT_METHOD(GetDownloadItems),
         RT_METHOD(GetDownloadStatus), RT_METHOD(IsExist), RT_METHOD(GetFilePath), RT_METHOD(IsMatch),
         RT_METHOD(GetStringMD5), RT_METHOD(Dispose), RT_FIELD(DownloadItems));

struct ServerResult {
  RT_RECORD(ServerResult)
  bool Success = false;
  std::string Result;  // the answer as JSON
};
RT_CLASS(ServerResult, RT_FIELD(Success), RT_FIELD(Result));

// Asks the business server for data, for the games' scripts.
class ServerInfoData {
 public:
  RT_RECORD(ServerInfoData)
  using Callback = rt::Action<bool, const std::string&>;

  // `info` is the query as a JSON object. Whatever goes wrong, the callback hears of it.
  static rt::Task<bool> RequestAsync(std::string url, std::optional<std::string> info, Callback callback) {
    const ServerResult result = co_await RequestForSuccess(url, info);
    if (callback) callback(result.Success, result.Result);
    co_return result.Success;
  }

  static rt::Task<ServerResult> RequestForSuccess(std::string url, std::optional<std::string> info) {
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
};
RT_CLASS(ServerInfoData, RT_METHOD(RequestAsync));

}  // namespace Kestrum::Modules::SubAppSys
RT_LUA(Kestrum::Modules::SubAppSys::DownloadItem);
RT_LUA(Kestrum::Modules::SubAppSys::ServerFileDownload);
RT_LUA(Kestrum::Modules::SubAppSys::ServerInfoData);
