#pragma once
#include "engine/core/Box.h"
#include "engine/tasks/Task.h"

namespace Hotfix::Core {

// The base of the classes that a game's code is entered by. Start is called on one object, Destory on a new one: only
// static state is there at the end.
class AssemblyBehaviour : public rt::Object {
  RT_OBJECT(AssemblyBehaviour)
 public:
  std::string AppId;

  virtual rt::Task<> Start(std::string appId, rt::Box launchOptions);
  virtual rt::Task<> Startup(std::string appId, rt::Box launchOptions) = 0;

 protected:
  virtual rt::Task<> OnStartup(std::string appId, rt::Box launchOptions) = 0;
  virtual rt::Task<> OnPreStartup(std::string appId, rt::Box launchOptions) { return rt::Task<>::Completed(); }

 public:
  virtual void Destory() = 0;

 protected:
  virtual void OnCleanup() = 0;
  // What it throws is logged, so that the rest of the clean-up runs.
  void CleanUpGuarded();
};

}  // namespace Hotfix::Core
