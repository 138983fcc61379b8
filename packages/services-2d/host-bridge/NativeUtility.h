#pragma once
#include "engine/core/Delegate.h"
#include "foundation/ksjson/KSJsonObject.h"

namespace Kestrum::Modules::Native {

class NativeHelper {
 public:
  // Tells whether it is an http, https, ftp, file or ws address with a dotted host name and no port.
  static bool IsURL(std::string_view text);
  // An empty text matches nothing.
  static bool IsMatch(std::string_view pattern, std::string_view text);
};

// The host's network state, patches, downloader and unpacker. Flags tell whether the route succeeded; texts are empty
// when it failed.
class NativeUtility {
 public:
  RT_RECORD(NativeUtility)
  static std::string GetNetworkType();
  // Returns an empty map when the host does not answer, and none when its answer holds no JSON object.
  static rt::Ref<Brio::KSJsonDictionary> GetAppConfig();
  static std::string GetHotFixPath(int type);

  static bool StartDownload(const std::string& url, const std::string& title, const std::string& filePath,
                            const std::string& iconUrl, bool restart);
  // These three name the download by its address, as NativeHelper::IsURL knows them, or else by its file.
  static bool PauseDownload(const std::string& urlOrPath);
  static bool CancelDownload(const std::string& urlOrPath, bool deleteFile);
  // Returns a JSON text.
  static std::string GetDownloadInfo(const std::string& urlOrPath);

  // These speak to the host's first downloader, which tells nothing of its state.
  static bool StartDownloadV1(const std::string& url, const std::string& filePath, const std::string& spKey);
  static bool CancelDownloadV1(const std::string& url, const std::string& spKey);
  static std::string GetDownloadInfoV1(const std::string& url) { return ""; }

  // The outcome comes later, as a message that does not say which archive it means: unpack one at a time. The
  // callbacks stay until the next call replaces them. No message is to be expected when this returns false.
  static bool UnzipFile(const std::string& filePath, const std::string& desPath, const std::string& keyword,
                        rt::Action<> success, rt::Action<> failure);
};

}  // namespace Kestrum::Modules::Native
