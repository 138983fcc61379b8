#pragma once
#include "engine/core/Disposable.h"
#include "services-2d/sub-app-launch/SubApp.h"
#include "services-2d/util/IYieldableAndAwaitable.h"

// What the 2D launcher and the store of 2D sub-apps plug into SubAppSystem.
namespace Kestrum::SubAppSys {

// Makes a new sub-app, or none when it cannot. It does not enter it in the system's list.
class ISubAppLoader : public rt::Interface {
 public:
  RT_INTERFACE(ISubAppLoader)
  // Tells which of the two pairs below is to be called.
  virtual bool IsAsyncLoader() const = 0;
  virtual rt::Ref<SubApp> Load(const std::string& id, SubAppLaunchMode mode) = 0;
  virtual rt::Task<rt::Ref<SubApp>> LoadAsync(std::string id, SubAppLaunchMode mode) = 0;
  virtual rt::Ref<SubApp> LoadByPath(const std::string& id, const std::string& path, SubAppLaunchMode mode) = 0;
  virtual rt::Task<rt::Ref<SubApp>> LoadAsyncByPath(std::string id, std::string path, SubAppLaunchMode mode) = 0;
};

class ISubAppResPreloader : public rt::Interface {
 public:
  RT_INTERFACE(ISubAppResPreloader)
  virtual rt::Task<> Preload(rt::Ref<SubApp> subApp) = 0;
  virtual rt::Task<> UnloadAll(rt::Ref<SubApp> subApp) = 0;
};

// One download of a sub-app. Its end can be awaited and yielded.
class ISubAppDownloadDetail : public virtual App::Util::IYieldableAndAwaitable, public virtual rt::IDisposable {
 public:
  RT_INTERFACE(ISubAppDownloadDetail)
  virtual std::string GetSubAppId() const = 0;
  virtual float GetProgress() const = 0;
  // These two say by how much progress, and after how long a time, the progress callback is called again.
  virtual float GetPercentStep() const = 0;
  virtual void SetPercentStep(float step) = 0;
  virtual int GetTimeStep() const = 0;
  virtual void SetTimeStep(int step) = 0;
  // Returns the error of a failed download, else null.
  virtual std::exception_ptr GetException() const = 0;

  virtual rt::Task<> StartDownload() = 0;
  virtual void Stop() = 0;
  virtual void SetCallbacks(rt::Action<float> onProgress, rt::Action<bool> onComplete) = 0;
  virtual void SetSetpCallbacks(rt::Action<const std::string&> onStepStart,
                                rt::Action<const std::string&> onStepComplete) = 0;
  virtual void SetCustomCallBack(rt::Action<int, const std::string&> handler) = 0;
};

// Knows what is installed, and downloads what is not.
class ISubAppManager : public rt::Interface {
 public:
  RT_INTERFACE(ISubAppManager)
  virtual std::string GetProjectCode() = 0;
  virtual std::string GetResourceRoot() = 0;
  virtual bool GetIsTestMode() = 0;
  virtual void SetIsTestMode(bool value) = 0;
  virtual std::string GetSubAppResourceRoot(const std::string& id) = 0;
  virtual void Delete(const std::string& id) = 0;
  virtual void DeleteTemp(const std::string& id) = 0;
  virtual bool IsInstalled(const std::string& id) = 0;
  virtual rt::Task<bool> NeedsUpdate(std::string id) = 0;
  virtual bool CheckMD5(const std::string& id, bool isToast) = 0;
  virtual bool CheckVersion(const std::string& id, bool isToast) = 0;
  virtual bool IsBuildInModule(const std::string& id) = 0;
  virtual rt::Ref<ISubAppDownloadDetail> Download(const std::string& id) = 0;
  virtual std::optional<std::string> LoadVersion(const std::string& id) = 0;
  virtual bool IsForceValid(const std::string& id) = 0;
  virtual int GetModuleSizeByte(const std::string& id) = 0;
  virtual void DeleteByPath(const std::string& path) = 0;
  virtual bool IsInstalledByPath(const std::string& path) = 0;
  virtual rt::Task<bool> NeedsUpdateByPath(std::string path) = 0;
};

}  // namespace Kestrum::SubAppSys
