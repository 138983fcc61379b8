#pragma once
#include "services/zqv/cast/Cast.h"
#include "sub-apps/sub-app-system/launching/SubAppLaunchArgs.h"

// What the app's launcher installs in the SubAppSystem.
namespace Kestrum::Nimbo::SubAppSys {

class SubApp;

// The moments in a sub-app's life, in this order.
enum class SubAppStageValue : int32_t {
  BeforeStart = -1,        // the scene before it still exists; not without a scene switch
  Starting = 0,            // it has just become the current one
  StartDomainLoading = 1,  // its assets are there, its code comes next
  StartSceneLoading = 2,   // its code runs and its scene is loaded
  PrepareStarted = 6,      // its scene is ready
  Started = 3,
  Destroying = 4,
  Destroyed = 5
};
RT_ENUM(SubAppStageValue, BeforeStart, Starting, StartDomainLoading, StartSceneLoading, PrepareStarted, Started,
        Destroying, Destroyed)

// Is called at one stage of a sub-app's life, or of every one's.
class ISubAppStageHandler : public rt::Interface {
 public:
  RT_INTERFACE(ISubAppStageHandler)
  virtual SubAppStageValue GetStage() const = 0;
  // Which of the two is called. The other one is refused.
  virtual bool IsAsync() const { return false; }
  virtual void Handle(const rt::Ref<SubApp>&) { throw rt::NotSupportedException(); }
  virtual rt::Task<> HandleAsync(rt::Ref<SubApp>, rt::CancelToken) { throw rt::NotSupportedException(); }
};

// Makes the SubApp of an id, with its settings, entries and options. None when it cannot; it then has logged why.
class ISubAppLoader : public rt::Interface {
 public:
  RT_INTERFACE(ISubAppLoader)
  virtual rt::Ref<SubApp> LoadApp(const std::string& appId, SubAppLaunchMode mode) = 0;
};

// Makes a sub-app's assets available before its code is loaded, and releases them.
class ISubAppResPreloader : public rt::Interface {
 public:
  RT_INTERFACE(ISubAppResPreloader)
  virtual rt::Task<> Preload(rt::Ref<SubApp> subApp) = 0;
  virtual rt::Task<> UnloadAll(rt::Ref<SubApp> subApp) = 0;
};

// Answers what sub-apps ask of the app on their channels.
class ISubAppCastingHandler : public rt::Interface {
 public:
  RT_INTERFACE(ISubAppCastingHandler)
  virtual void AddListeners(const rt::Ref<ZQV::Cast::ICaster>& caster) = 0;
};

// The catalogs of sub-apps, for other parts of the system.
class ISubAppManager : public rt::Interface {
 public:
  RT_INTERFACE(ISubAppManager)
  virtual std::string GetResourceRoot() const = 0;
  virtual bool GetIsTestMode() const = 0;
  virtual void SetIsTestMode(bool value) = 0;
  virtual rt::Task<bool> LoadCatalog(std::string appId, rt::CancelToken token) = 0;
  virtual rt::Task<bool> LoadSubCatalog(std::string appId, std::string identifier, bool isSegment,
                                        rt::CancelToken token) = 0;
  virtual rt::Task<bool> LoadLanguageCatalog(std::string appId, std::string language, rt::CancelToken token) = 0;
  virtual bool RemoveCatalog(const std::string& appId) = 0;
  virtual bool RemoveSubCatalog(const std::string& appId, const std::string& identifier) = 0;
};

// A manager may remember facts of sub-apps. Who rewrites a sub-app's files makes it forget them.
class ISubAppInfoCaching : public rt::Interface {
 public:
  RT_INTERFACE(ISubAppInfoCaching)
  virtual void InvalidateCache() = 0;
  virtual void InvalidateCache(const std::string& id) = 0;
  virtual void InvalidateCache(const std::string& id, const std::string& segment) = 0;
};

}  // namespace Kestrum::Nimbo::SubAppSys
