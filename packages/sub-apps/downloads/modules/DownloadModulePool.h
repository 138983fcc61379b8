#pragma once
#include "engine/core/OrderedMap.h"
#include "engine/tasks/CancelToken.h"
#include "engine/tasks/Task.h"
#include "services/zqv/dl/DL.h"

namespace App::Main {

// Lets download modules work side by side: each archive is downloaded once and unpacked once into a folder, and only
// one module at a time unpacks for a sub-app. An archive is known by its address and its checksum: a server may put the
// next version where the last one was. For the main thread.
class DownloadModulePool : public rt::Object {
  RT_OBJECT(DownloadModulePool)
  using DL = ::ZQV::DL;

  // A download with all who use it. For each folder that the archive goes to, one of them holds the handle and unpacks:
  //
  //   co_await info->WaitForChance(folder, token);
  //   if (info->BeginHandle(folder, this, token)) { ...unpack...  info->EndHandle(folder, this); }
  class DownloadInfo : public rt::Object {
    RT_LOCAL_OBJECT(DownloadInfo)
    explicit DownloadInfo(rt::Ref<DL::IDownloadDetail> detail) : Detail(std::move(detail)) {}

    const rt::Ref<DL::IDownloadDetail> Detail;
    int32_t ReferenceCount = 1;

    // Somebody has unpacked it there.
    bool IsHandledProperly(const std::string& folder) const;
    // Until nobody holds the handle, or it is handled. Who was cancelled holds it no more.
    rt::Task<> WaitForChance(std::string folder, rt::CancelToken token);
    bool BeginHandle(const std::string& folder, const rt::Ref<rt::Object>& module, const rt::CancelToken& token);
    void EndHandle(const std::string& folder, const rt::Ref<rt::Object>& module);
    // What was unpacked there has been deleted since. Returns whether the archive can be unpacked again.
    bool ForgetHandled(const std::string& folder);
    // It went wrong: the next one may try.
    void GiveUpHandle(const std::string& folder, const rt::Ref<rt::Object>& module);
    std::string ToString() const override;

   private:
    friend class DownloadModulePool;
    struct Handle {
      bool handledProperly = false;
      rt::Ref<rt::Object> module;
      rt::CancelToken token;
    };
    bool IsHeld(const std::string& folder);
    bool CanBeJoined(const std::string& folder) const;
    void DeleteFile();

    rt::OrderedMap<std::string, Handle> _handles;  // by folder
    bool _fileDeleted = false;
  };

  static const rt::Ref<DownloadModulePool>& GetIns();
  // Adds a button to the debug panel when cheats are on. The panel is a new one at each start of the services.
  static void AddCheats();

  // Joins the download of this archive if there is one that can still serve the folder; the file then lies where the
  // first one wanted it.
  rt::Ref<DownloadInfo> BeginDownload(const std::string& url, const std::string& fileName, const std::string& folder,
                                      const rt::Ref<DL::ComplexDownloadOptions>& options);
  // The last one stops the download.
  void EndDownload(const rt::Ref<DownloadInfo>& info);
  void EndDownload(const std::string& url);
  // Returns whether a download goes to this path.
  bool IsInUse(const std::string& path) const;

  // A sub-app whose archives are being unpacked. After a minute the mode ends by itself, unless it is entered again.
  bool IsInUnsafeMode(const std::string& appId);
  void EnterUnsafeMode(const std::string& appId);
  void LeaveUnsafeMode(const std::string& appId) { _unsafeSubApps.erase(appId); }

 private:
  template <class T, class... A>
  friend rt::Ref<T> rt::New(A&&...);
  DownloadModulePool() = default;
  void PrintDownloads();

  rt::OrderedMap<std::string, rt::Ref<DownloadInfo>> _downloadInfos;  // by address and checksum
  rt::OrderedMap<std::string, double> _unsafeSubApps;                 // and when their mode ends, in awake time
};

}  // namespace App::Main
