#pragma once
#include "engine/core/Delegate.h"
#include "engine/tasks/Task.h"
#include "services-2d/sub-app-launch/SubAppVersionInfo.h"
#include "services-2d/sub-app-store/data/BundleSubAppDataModel.h"

namespace Kestrum::App {

// The latest answer of the package-data server about the 2D sub-apps. A file keeps it from one start to the next, and a
// request that fails leaves it as it was.
//
//   if (co_await BundleSubAppData::RequestAsync("", "X2", "", 0)) Use(BundleSubAppData::GetSubAppData("garden"));
class BundleSubAppData {
 public:
  RT_RECORD(BundleSubAppData)
  static constexpr const char* SERVER_DATA_FILE_NAME = "server.dat";
  // The outcome of the last request.
  static inline bool HasData = false;

  // Asks for the product list with request type 1, else for the matrix list. An empty name or version stands for that
  // of the running game. A version that the list cannot take fails the task.
  static rt::Task<bool> RequestAsync(std::string packageName, std::string resourceType, std::string version,
                                     int requestType = 0);
  // These two ask for the matrix list; an error is logged and reported as false. The first does nothing without a
  // callback.
  static void Request(const std::string& packageName, const std::string& resourceTypeCode, const std::string& version,
                      rt::Action<bool> callback);
  static void RequestForLua(rt::Action<bool> callback);

  // Returns null until a request has succeeded or GetSubAppData has read the file.
  static rt::Ref<BundleSubAppDataModel> GetServerData();
  // Both return null for an unknown id. Only the first reads the file when there is no data.
  static rt::Ref<SubAppModel> GetSubAppData(const std::string& subAppId);
  static rt::Ref<SubAppModel> GetDataInfo(const std::string& subAppId);
  // Tells whether the installed copy is missing or older than the server's, or either needs a newer main module. Throws
  // for a version that is no dotted number, and when there is no module "Main".
  static bool IsNeedUpdate(const std::string& subAppId, const rt::Ref<SubAppSys::SubAppVersionInfo>& record);
  // It is true unless the server's switches say otherwise.
  static bool IsSubAppNeedBaner(const std::string& subAppId);
  static void ShowToast(const std::string& text);

  static std::string GetSaveServerDataPath();
  // Returns null when there is no file, and with a warning when it is damaged.
  static rt::Ref<BundleSubAppDataModel> LoadServerData();
  // Hands the data to the host and writes the file. An error is only logged.
  static void SaveServerData(const rt::Box& data);

 private:
  static rt::Task<bool> RequestForSuccess(std::string packageName, std::string resourceType, std::string version,
                                          int requestType);
};

}  // namespace Kestrum::App
