#pragma once
#include "services/zqv/scene/Scene.h"

namespace App::Common {

// Small services for games' code. The scene switches are those of ZQV::Scene, for the running sub-app.
class AppUtil {
  using Scene = ::ZQV::Scene;

 public:
  static std::string GetBuildTargetName() { return "android"; }
  static std::string GetStandaloneTargetName() { throw rt::NotSupportedException("不支持当前平台！"); }
  static std::string GetProjectCode();
  static std::string UrlCombine(const std::string& baseUrl, const std::vector<std::string>& urls);

  // These remember the phases of the main loop, and put them back. Without a backup nothing is put back.
  static void BackupPlayerLoop();
  static void ResumePlayerLoop();

  static rt::Ref<Scene::ISwitchSession> GetOrCreateSession(const std::string& sceneName) {
    return Scene::GetOrCreateSession(GetAppId(), sceneName);
  }
  static void DirectSwitch(const std::string& sceneName, Scene::Tag tag = {}, Scene::Animation animation = nullptr) {
    Scene::DirectSwitch(GetAppId(), sceneName, tag, std::move(animation));
  }
  static rt::Task<> DirectSwitchAsync(const std::string& sceneName, rt::CancelToken token) {
    return Scene::DirectSwitchAsync(GetAppId(), sceneName, std::move(token));
  }
  static rt::Task<> DirectSwitchAsync(const std::string& sceneName, Scene::Tag tag = {},
                                      Scene::Animation animation = nullptr) {
    return Scene::DirectSwitchAsync(GetAppId(), sceneName, tag, std::move(animation));
  }
  static void DirectSwitchThrows(const std::string& sceneName) { Scene::DirectSwitchThrows(GetAppId(), sceneName); }
  static rt::Task<> DirectSwitchThrows(const std::string& sceneName, Scene::Tag tag, Scene::Animation animation) {
    return Scene::DirectSwitchThrows(GetAppId(), sceneName, tag, std::move(animation));
  }
  static rt::Task<rt::Ref<::ZQV::ISceneRes>> AddSceneAsync(const std::string& sceneName, Scene::Animation animation);
  static void SetCurrentSceneTag(const std::string& sceneName, Scene::Tag tag) {
    Scene::SetCurrentSceneTag(GetAppId(), sceneName, tag);
  }

 private:
  static std::string GetAppId();
};

}  // namespace App::Common
