#pragma once
#include "engine/core/Disposable.h"
#include "engine/graphics/Material.h"
#include "engine/graphics/Texture2D.h"
#include "engine/scene/Behaviour.h"
#include "engine/tasks/CancelToken.h"

namespace Kestrum::Modules::SubAppSys {

// Goes from one module of a 2D game to the next, while its scene shows something: it ends the one that SubAppInfo calls
// the current module, and launches and enters the next. A step that fails ends it, and the host hears of the error; one
// that the game's exit overtakes ends it in silence.
class ModuleTransition : public rt::Object, public rt::IDisposable {
  RT_OBJECT(ModuleTransition)
  explicit ModuleTransition(rt::Ref<rt::Transform> targetTransform);

  // Ends the old module, and goes on with the next.
  virtual void OnPreprocess() = 0;
  virtual void OnPostprocess() = 0;
  void Dispose() override { targetTransform = nullptr; }

 protected:
  static void Run(rt::Task<> steps);
  // Releases what scripts and assets the old module has loaded.
  static void ReleaseAssets();
  // Launches the module of this id, from its folder where one is given. Throws when there is none.
  rt::Task<> Launch(std::string key, std::string path = "");

  rt::Ref<rt::Transform> targetTransform;
  const rt::CancelToken _gameExit;
};

// Shows the last capture of the screen, on the child "Image" of its target, until it is disposed.
class CaptureTransition : public ModuleTransition {
  RT_OBJECT(CaptureTransition)
  using ModuleTransition::ModuleTransition;
  void ShowCapture();
  void Dispose() override;

 private:
  rt::Ref<rt::Material> _captureMaterial;
  rt::Ref<rt::Texture2D> _captureTexture;
};

// The one that games use. The next module gets a Lua environment of its own.
class WorldTransition : public CaptureTransition {
  RT_OBJECT(WorldTransition)
  using CaptureTransition::CaptureTransition;
  void OnPreprocess() override { Run(Leave()); }
  void OnPostprocess() override { Run(Enter()); }

 private:
  rt::Task<> Leave();
  rt::Task<> Enter();
};

// Goes to modules by their ids alone.
class SingleTransition : public CaptureTransition {
  RT_OBJECT(SingleTransition)
  using CaptureTransition::CaptureTransition;
  void OnPreprocess() override { Run(Leave()); }
  void OnPostprocess() override { Run(Enter()); }

 private:
  rt::Task<> Leave();
  rt::Task<> Enter();
};

// Introduces a module with a spoken title by the scene "ScienceOpen", which then enters it.
class ScienceTransition : public ModuleTransition {
  RT_OBJECT(ScienceTransition)
  using ModuleTransition::ModuleTransition;
  void OnPreprocess() override { Run(Leave()); }
  void OnPostprocess() override;

 private:
  rt::Task<> Leave();
};

// Stands in the scene "_ModuleSwitch", and runs a transition there.
class SubAppTransition : public rt::Behaviour {
  RT_OBJECT(SubAppTransition)
 protected:
  void OnStarted() override;
  void OnDestroyed() override;

 private:
  rt::Ref<ModuleTransition> _subAppTransition;
};

}  // namespace Kestrum::Modules::SubAppSys
