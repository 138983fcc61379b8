#pragma once
#include <string>

#include "engine/core/Object.h"

namespace Kestrum::Nimbo::SubAppSys {

// A game's scene that was launched. It is ready when it says so itself.
class ILaunchedScene : public rt::Interface {
 public:
  RT_INTERFACE(ILaunchedScene)
  virtual bool GetIsReady() const = 0;
};

// What the sub-app system asks of the runtime that games' scenes live in, which stands above it (sub-apps/frwk). Absent
// while that is not started:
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

}  // namespace Kestrum::Nimbo::SubAppSys
