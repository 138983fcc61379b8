#pragma once
#include "services-2d/assets/async-loader/Loaders.h"
#include "services-2d/base/Singleton.h"

namespace Kestrum::Modules::SubAppSys {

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
  void Finish(bool isGood, std::optional<std::string> error);

  std::string key;  // its address
  bool success = false;

 private:
  Request _request;
  std::optional<std::string> _error;
};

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

  static std::string GetSavePath();
  void RegisterCallback(Callback callback);
  void LogoutCallback() { RegisterCallback(nullptr); }

  // Calls back when the file is there or has failed. While the address is being downloaded already, it calls back at
  // once with that download.
  void DownloadWebResource(const std::string& url, const std::string& fileName);
  Item GetDownloadItems(const std::string& url) const;
  // Tells whether the address is not being downloaded.
  bool GetDownloadStatus(const std::string& url) const { return !GetDownloadItems(url); }
  bool IsExist(const std::string& urlOrName) const;
  // Throws where there is no such name.
  std::string GetFilePath(const std::string& urlOrName) const;

  static std::string GetUrlSuffix(const std::string& url);
  static bool IsURL(const std::string& text);
  bool IsMatch(const std::string& expression, const std::string& text) const;
  std::string GetStringMD5(const std::string& text) const;

  // Forgets the callback and the downloads, which go on.
  void Dispose() override;

  Callback LuaCallBack;
  std::vector<Item> DownloadItems;  // those under way, in the order of their start

 private:
  rt::Routine Download(std::string url, std::string urlOrName);
  void Report(const std::string& url, const Item& item) const;
};

struct ServerResult {
  RT_RECORD(ServerResult)
  bool Success = false;
  std::string Result;  // the answer as JSON
};

// Asks the business server for data, for the games' scripts.
class ServerInfoData {
 public:
  RT_RECORD(ServerInfoData)
  using Callback = rt::Action<bool, const std::string&>;
  // `info` is the query as a JSON object. Whatever goes wrong, the callback hears of it.
  static rt::Task<bool> RequestAsync(std::string url, std::optional<std::string> info, Callback callback);
  static rt::Task<ServerResult> RequestForSuccess(std::string url, std::optional<std::string> info);
};

}  // namespace Kestrum::Modules::SubAppSys
