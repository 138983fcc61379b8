#pragma once
#include "app-3d/launcher/AppStartupster.h"
#include "foundation/union/launcher/IFrameworkLauncher.h"

namespace App::Main {

// Runs one load of a 3D app for the frame launcher. This one is for apps of their own: everything starts up while it
// preloads, and the host's messages change nothing.
class FrameworkLauncher3D : public rt::Object, public ::Kestrum::Zaziv::Launcher::IFrameworkLauncher {
  RT_OBJECT(FrameworkLauncher3D)
  using NativeMessage = ::Kestrum::Zaziv::NativeMessage;

  explicit FrameworkLauncher3D(std::string appId, std::string customPath = {},
                               AppStartupster::RelationPaths relationPaths = {});
  std::string GetGameType() const override { return _gameType; }
  void SetGameType(const std::string& value) override { _gameType = value; }
  rt::Task<> PreloadAsync() override;
  rt::Task<> LoadGameAsync(NativeMessage message, rt::CancelToken token) override;
  rt::Task<> StartGameAsync(NativeMessage message, rt::CancelToken token) override;
  rt::Task<> ExitGameAsync(NativeMessage message) override;

  const std::string& GetAppId() const { return m_AppId; }
  const std::string& GetCustomPath() const { return m_CustomPath; }
  const AppStartupster::RelationPaths& GetRelationPaths() const { return m_RelationPaths; }

 protected:
  // What a game may have changed in the engine is as it should be again.
  static void SetupProjectSettings();
  rt::Task<> RunStartup(rt::CancelToken token);

  const std::string m_AppId;
  const std::string m_CustomPath;                       // the folder of the app's package
  const AppStartupster::RelationPaths m_RelationPaths;  // those of related sub-apps

 private:
  std::string _gameType;
};

}  // namespace App::Main
