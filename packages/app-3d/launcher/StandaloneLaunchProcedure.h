#pragma once
#include "app-3d/launcher/BasicLaunchProcedure.h"

namespace App::Main {

// For an app of its own whose sub-apps are all in place: it asks no server and has no resident code.
class StandaloneLaunchProcedure : public BasicLaunchProcedure {
  RT_OBJECT(StandaloneLaunchProcedure)
  explicit StandaloneLaunchProcedure(std::string appId) : BasicLaunchProcedure(std::move(appId), {}, {}) {}
  void Launch() override;

 protected:
  void OnBuild(const Startupster& startupster) override;
};

// For the app in which people try games and answer questions about them.
class UELaunchProcedure : public StandaloneLaunchProcedure {
  RT_OBJECT(UELaunchProcedure)
  using StandaloneLaunchProcedure::StandaloneLaunchProcedure;
  void Launch() override;

 protected:
  void OnBuild(const Startupster& startupster) override;
};

}  // namespace App::Main
