#pragma once
#include <string>

#include "engine/tasks/Task.h"
#include "sub-apps/script-engine/IHotfixDomain.h"

// Where the sub-app system and the runtime that games' scenes live in (sub-apps/frwk) meet. Each fills in its side when
// it starts, and takes it back when it is cleared.
namespace Kestrum::Nimbo::SubAppSys {

// A game's scene that was launched. It is ready when it says so itself.
class ILaunchedScene : public rt::Interface {
 public:
  RT_INTERFACE(ILaunchedScene)
  virtual bool GetIsReady() const = 0;
};

// What the sub-app system asks of the scene runtime, absent while that is not started:
//
//   if (auto scenes = ISceneLauncher::Current) scenes->TryLaunch("hall");
class ISceneLauncher : public rt::Interface {
 public:
  RT_INTERFACE(ISceneLauncher)
  static rt::Ref<ISceneLauncher> Current;

  // Makes the scene that a running game has registered under the name the current one. None when there is no such
  // scene.
  virtual rt::Ref<ILaunchedScene> TryLaunch(const std::string& sceneName) = 0;
  // Stops what the present scenes do, while everything in them still exists.
  virtual void PrepareSwitchScene() = 0;
  // Ends them. Those that outlive switches stay.
  virtual void EndScenes() = 0;
  // Ends all of them.
  virtual void UnloadAllScenes() = 0;
};

// What the scene runtime asks of the sub-app system.
class IRunningApps : public rt::Interface {
 public:
  RT_INTERFACE(IRunningApps)
  using Domain = rt::Ref<ScriptEngine::IHotfixDomain>;
  static rt::Ref<IRunningApps> Current;

  // The app that the host has started, and the sub-app that runs now ("" without one).
  virtual std::string GetAppId() = 0;
  virtual std::string GetCurrentSubAppId() = 0;
  // An app's own code, and its resident code. None while it is not loaded.
  virtual Domain GetHotfixDomain(const std::string& appId) = 0;
  virtual Domain GetDamonDomain(const std::string& appId) = 0;
  // None for an app without resident code.
  virtual rt::Task<Domain> LoadDaemonAsync(std::string appId) = 0;
  virtual rt::Task<> UnloadDaemon(std::string appId) = 0;
};

}  // namespace Kestrum::Nimbo::SubAppSys
