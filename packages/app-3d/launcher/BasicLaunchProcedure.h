#pragma once
#include "app-3d/launcher/AppStartupster.h"

namespace App::Main {

// What every 3D app starts, before and after the sections of its own kind.
class BasicLaunchProcedure : public rt::Object, public ILaunchProcedure {
  RT_OBJECT(BasicLaunchProcedure)
  using Startupster = rt::Ref<AppStartupster>;
  using RelationPaths = AppStartupster::RelationPaths;

  BasicLaunchProcedure(std::string appId, std::string customPath, RelationPaths relationPaths);
  const std::string& GetAppId() const { return _appId; }

  void Build(const Startupster& startupster) override;
  void Launch() override = 0;

  // Errors and cancellations of tasks that nobody awaited.
  static void OnUnobservedTaskException(const std::exception_ptr& exception);
  // They go to the engine's log again.
  static void ClearTaskLoop();
  // Gives up a scene switch that has not ended, so that a tester can go elsewhere.
  static void DropSwitchSession();

 protected:
  virtual void PostBuild(const Startupster& startupster);
  virtual void OnBuild(const Startupster& startupster) = 0;
  // Adds the last sections.
  virtual void BeforeLaunch(const Startupster& /*startupster*/) {}

  rt::Task<> TryLoadDaemonAssembly();

  const std::string m_CustomPath;
  const RelationPaths m_RelationPaths;

 private:
  void PreBuild(const Startupster& startupster);
  static void InitTaskLoop();
  static void CustomZQV();
  rt::Task<> InitSubAppMan();
  static void InitScriptManager();
  static void InitDownloads();

  const std::string _appId;
};

}  // namespace App::Main
