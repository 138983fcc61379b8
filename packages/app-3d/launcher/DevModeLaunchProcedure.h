#pragma once
#include "app-3d/launch-procedures/BundleSubAppLoader.h"
#include "app-3d/launcher/BasicLaunchProcedure.h"

namespace App::Main {

// For a developer's run in the editor: the app that is being made starts on the scene that is open, with the settings
// of its project. All other sub-apps are loaded as usual.
class DevModeLaunchProcedure : public BasicLaunchProcedure {
  RT_OBJECT(DevModeLaunchProcedure)
  // A run in the editor takes this procedure when it has been told the project's folder.
  static inline std::string ProjectFolder;
  // Holds the sub-app that testers can enter.
  static inline std::string TestSubAppFolder = "Build/test";

  explicit DevModeLaunchProcedure(std::string appId) : BasicLaunchProcedure(std::move(appId), {}, {}) {}
  void Launch() override;

 protected:
  void OnBuild(const Startupster& startupster) override;
  void BeforeLaunch(const Startupster& startupster) override;

 private:
  rt::Task<> StartOnOpenScene();
};

class DevModeSubAppLoader : public rt::Object, public Kestrum::Nimbo::SubAppSys::ISubAppLoader {
  RT_OBJECT(DevModeSubAppLoader)
  // While it is set, sub-apps that are made start on the open scene.
  static inline bool NoSceneSwitching = false;
  // Throws a FileNotFoundException when the project has no settings.
  rt::Ref<BundleSubAppLoader::SubApp> LoadApp(const std::string& appId,
                                              BundleSubAppLoader::SubAppLaunchMode mode) override;
  // Returns the developer's own options, else the project's, else none.
  static rt::Ref<Kestrum::Brio::KSJsonDictionary> ReadLaunchOptions();

 private:
  const rt::Ref<BundleSubAppLoader> _bundleLoader = rt::New<BundleSubAppLoader>();
};

}  // namespace App::Main
