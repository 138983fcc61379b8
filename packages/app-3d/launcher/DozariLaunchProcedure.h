#pragma once
#include "app-3d/launcher/BasicLaunchProcedure.h"

namespace App::Main {

// For games that run inside the host app, which names their folders.
class DozariLaunchProcedure : public BasicLaunchProcedure {
  RT_OBJECT(DozariLaunchProcedure)
  using BasicLaunchProcedure::BasicLaunchProcedure;
  // Testers get a button that leads back to the main sub-app.
  void Launch() override;

 protected:
  void OnBuild(const Startupster& startupster) override;
  void BeforeLaunch(const Startupster& startupster) override;
  rt::Task<> StartCrossLoading() override;
};

}  // namespace App::Main
