#pragma once
#include "services/zqv/log/Log.h"
#include "sub-apps/sub-app-system/registry/SubAppManagementData.h"

namespace Kestrum::Nimbo::SubAppSys {

// The registry of sub-apps on disk. For the main thread.
//
//   SubAppMan::SetSubAppFileLoadingService(files);
//   SubAppMan::AddCheckerFactoryMethod([] { return rt::New<MyChecker>(); });
//   co_await SubAppMan::Initialize();
//   auto data = SubAppMan::GetData("hall", true);
//
// Sub-apps that lie in the application package become partial installations: their unchanged files stay there. In
// fusion mode the host names the folders.
class SubAppMan {
 public:
  using Data = rt::Ref<SubAppManagementData>;
  using CheckerFactory = rt::Delegate<rt::Ref<ISubAppInstallUpdateChecker>()>;
  using Segments = std::vector<std::string>;

  struct EmbededSubAppInfo {
    std::string AppId;
    rt::Ref<SubAppVersionInfo> Version;
  };
  struct OptionInfo {
    bool loadToMemNoCopy = false;           // files are read into memory
    bool alwaysCopyOnSubAppLoading = true;  // games still set it; nothing reads it
  };
  static OptionInfo Options;

  static rt::Task<> Initialize();
  static void ClearEverything();

  // The app that the host has started. Its id can be given as "__dev___" too.
  static const Data& GetDefaultSubAppData();
  // Returns the sub-app's record, making it first if `createIfMissing` allows; otherwise a missing record gives null.
  // Throws ArgumentException for an id that cannot name a folder.
  static Data GetData(const std::string& appId, bool createIfMissing);

  // The folder above those of all sub-apps: the host's, else the persistent data folder.
  static std::string GetRootDataFolder();
  static void SetRootDataFolder(std::string folder);
  static inline std::string CustomDataFolder;
  static bool HasCustomDataFolder() { return !CustomDataFolder.empty(); }
  // Folders that the host gives single sub-apps. In fusion mode the others get the root folder itself.
  static inline rt::OrderedMap<std::string, std::string> RelationSubPaths;
  static const std::string& GetRootCacheFolder();
  static std::string GetWritableFolder(const std::string& appId);
  // Returns whether the sub-app's folder is its own. It is not when the sub-app only got the root folder because nobody
  // gave it one, while another sub-app lies there. Nothing is then written or deleted for the sub-app.
  static bool OwnsFolder(const std::string& appId);

  static const rt::Ref<ISubAppFileLoadingService>& GetFileService();
  static void SetSubAppFileLoadingService(rt::Ref<ISubAppFileLoadingService> service);

  static void AddCheckerFactoryMethod(CheckerFactory factory);
  static SubAppManagementData::Checkers CreateCheckers();
  // Calls the action with the app id and the checker, for every record's checkers of that type.
  template <class T, class F>
  static void ForeachCheckers(F action) {
    for (const Data& data : GetAllData())
      for (const auto& checker : data->GetCheckers())
        if (auto wanted = rt::Cast<T>(checker)) action(data->GetAppId(), wanted);
  }

  // Whether a sub-app lies in the package, except for that of the current app. Letter case does not count.
  static bool IsEmbededSubApp(const std::string& appId);
  static std::string GetStreamingFolderForEmbededSubApp(const std::string& appId);
  // Gives a sub-app of the package its structure and version file in the writable folder. An older or half updated
  // version there goes; downloaded segments and the record of their hashes stay.
  static void CreatePartialSubApp(const std::string& appId);
  static void CreatePartialSubApp(const EmbededSubAppInfo& info);

  // Whole sub-apps, never the folder of all. What lies in the package is a partial installation again afterwards.
  static void Delete(const std::string& appId) { DeleteApp(false, appId).GetResult(); }
  static rt::Task<> DeleteAsync(std::string appId) { return DeleteApp(true, std::move(appId)); }
  static void DeleteAll() { DeleteApps(false).GetResult(); }
  static rt::Task<> DeleteAllAsync() { return DeleteApps(true); }
  // Segments of a sub-app that exists.
  static void Delete(const std::string& appId, const std::string& segment) { Delete(appId, Segments{segment}); }
  static rt::Task<> DeleteAsync(std::string appId, std::string segment);
  static void Delete(const std::string& appId, const Segments& segments);
  static rt::Task<> DeleteAsync(std::string appId, Segments segments);
  static void DeleteAllSegments(const std::string& appId);

  static rt::Ref<ZQV::ILogger> GetLogger();

  // Games still name these. Nothing reads the texts, and the calls do nothing.
  static inline std::string ProjectCode, DefaultSubAppId;
  static void PersistantSave() {}
  static void MarkPlayed(const std::string& /*appId*/) {}
  static void SetInstance(const rt::Ref<IEmbededSubAppCopyHandler>& /*handler*/) {}

 private:
  static std::vector<Data> GetAllData();
  static void HandleBuiltInMain();
  static void UpdateBuiltInInfo(const Data& data);
  static void CleanOldVersionFiles(const Data& data, const rt::Ref<SubAppStructInfo>& builtIn);
  static void RemoveAllUnsafeSegments(const Data& data);
  static rt::Task<> DeleteApp(bool onWorker, std::string appId);
  static rt::Task<> DeleteApps(bool onWorker);
};

}  // namespace Kestrum::Nimbo::SubAppSys
