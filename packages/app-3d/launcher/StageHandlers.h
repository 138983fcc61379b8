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

// Installs all of them.
void AddStageHandlers();

}  // namespace App::Main
