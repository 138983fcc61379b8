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

 private:
  rt::Task<> StartCrossLoading();
  static void InstallSubAppServices();
  static void ListenForSubAppData();
  // The first time that the server's data has come, the main sub-app looks for its own update.
  static void OnSubAppDataUpdated(bool changed);
  static void ReturnToMain();
};

}  // namespace App::Main
