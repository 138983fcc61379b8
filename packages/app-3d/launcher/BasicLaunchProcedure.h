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

  // Errors of tasks that nobody awaited go to the engine's log again.
  static void ClearTaskLoop();
  // Gives up a scene switch that has not ended, so that a tester can go elsewhere.
  static void DropSwitchSession();

 protected:
  virtual void PostBuild(const Startupster& startupster);
  virtual void OnBuild(const Startupster& startupster) = 0;
  // Adds the last sections.
  virtual void BeforeLaunch(const Startupster& /*startupster*/) {}

  // Loads the app's resident code, which may bring a loading screen along.
  virtual rt::Task<> StartCrossLoading();

  const std::string m_CustomPath;
  const RelationPaths m_RelationPaths;

 private:
  void PreBuild(const Startupster& startupster);
  rt::Task<> InitSubAppMan();

  const std::string _appId;
};

}  // namespace App::Main
