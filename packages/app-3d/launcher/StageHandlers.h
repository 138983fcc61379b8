#pragma once
#include "sub-apps/sub-app-system/launching/SubApp.h"

// What the app does for every sub-app at the stages of its life.
namespace App::Main {

class AppStageHandler : public rt::Object, public ::Kestrum::Nimbo::SubAppSys::ISubAppStageHandler {
  RT_OBJECT(AppStageHandler)
  using SubApp = ::Kestrum::Nimbo::SubAppSys::SubApp;
  using SubAppStageValue = ::Kestrum::Nimbo::SubAppSys::SubAppStageValue;
};

// Sub-apps that ask for a render pipeline of their own in their launch options get it, all others the engine's.
class SetupRenderPipelineHandler : public AppStageHandler {
  RT_OBJECT(SetupRenderPipelineHandler)
  static constexpr const char* PIPELINE_PATH = "_com/pipeline/defaultrenderpipeline.asset";
  static constexpr const char* SETTINGS_PATH = "_com/pipeline/defaultrenderpipelineglobalsettings.asset";
  SubAppStageValue GetStage() const override { return SubAppStageValue::StartDomainLoading; }
  void Handle(const rt::Ref<SubApp>& subApp) override;

 private:
  rt::Ref<::ZQV::Res::IResourceManager> m_Res;
};

class SubAppStartingStageHandler : public AppStageHandler {
  RT_OBJECT(SubAppStartingStageHandler)
  SubAppStageValue GetStage() const override { return SubAppStageValue::Starting; }
  void Handle(const rt::Ref<SubApp>& subApp) override;
};

class SubAppStartedStageHandler : public AppStageHandler {
  RT_OBJECT(SubAppStartedStageHandler)
  SubAppStageValue GetStage() const override { return SubAppStageValue::Started; }
  void Handle(const rt::Ref<SubApp>& subApp) override;
};

// Tells the host when the child has left a game that the host itself had opened.
class SubAppPrepareStartedStageHandler : public AppStageHandler {
  RT_OBJECT(SubAppPrepareStartedStageHandler)
  SubAppStageValue GetStage() const override { return SubAppStageValue::PrepareStarted; }
  bool IsAsync() const override { return true; }
  rt::Task<> HandleAsync(rt::Ref<SubApp> subApp, rt::CancelToken token) override;
};

class SubAppDestroyingStageHandler : public AppStageHandler {
  RT_OBJECT(SubAppDestroyingStageHandler)
  SubAppStageValue GetStage() const override { return SubAppStageValue::Destroying; }
  void Handle(const rt::Ref<SubApp>& subApp) override;
};

class SubAppDestroyedStageHandler : public AppStageHandler {
  RT_OBJECT(SubAppDestroyedStageHandler)
  SubAppStageValue GetStage() const override { return SubAppStageValue::Destroyed; }
  void Handle(const rt::Ref<SubApp>& subApp) override;
};

// Installs all of them.
void AddStageHandlers();

}  // namespace App::Main
