#pragma once
#include "services/zqv/scene/Scene.h"

namespace ZQV::Impl::Scene {

// A sub-app, as far as scene switches ask for it.
class ISubApp : public rt::Interface {
 public:
  RT_INTERFACE(ISubApp)
  virtual const std::string& GetAppId() const = 0;
  // It has come as far as running, or further.
  virtual bool GetIsStarted() const = 0;
  virtual bool GetIsUnloaded() const = 0;
  // Starts it with that scene first. Its start makes a scene switch of its own.
  virtual rt::Task<> StartupAsync(std::string entryResKey, rt::CancelToken token,
                                  ::ZQV::Scene::Animation animation) = 0;
};

// What scene switches ask of the sub-app system, which fills it in when it starts and takes it back when it is cleared.
class ISubApps : public rt::Interface {
 public:
  RT_INTERFACE(ISubApps)
  static rt::Ref<ISubApps> Current;

  // The one launched last; none when there is none.
  virtual rt::Ref<ISubApp> GetCurrentSubApp() = 0;
  // Makes a sub-app that is to run alone. Returns null when there is no such sub-app.
  virtual rt::Ref<ISubApp> CreateSubApp(const std::string& appId) = 0;
};

}  // namespace ZQV::Impl::Scene
