/*
 * Decides whether the test mode is on, keeps the questionnaire for it and leads from a finished
 * play to the review game. Startup has to come first for the given questionnaire to be used, and
 * it also brings up the overlay. Ending a play adds to a saved counter through Statistics, and
 * going to the review does that before it launches the other sub-app.
 */
#include "scene-tools/ue-toolkit/UE.h"

#include "engine/core/Describe.h"
#include "engine/core/StateReset.h"
#include "engine/device/Application.h"
#include "foundation/core3d/AppCfg3D.h"
#include "foundation/ksjson/KSJson.h"
#include "scene-tools/ue-toolkit/Statistics.h"
#include "services/zqv/log/Log.h"
#include "services/zqv/scene/SimpleSceneSwitchAnimation.h"
#include "sub-apps/sub-app-system/launching/SubAppSystem.h"

namespace Kestrum::Nimbo::UEToolkit {

RT_CLASS(Config, RT_FIELD(title), RT_FIELD(questions));

namespace {

bool isInitialized = false;
std::optional<Config> stored;
const rt::StateReset reset(rt::Until::ProcessEnds, [] {
  isInitialized = false;
  stored.reset();
});

// The play is counted first, so it stays counted when the launch below fails. In the editor a log
// line takes the place of the launch.
rt::Task<> StartReview() {
  UE::DoEnd();
  if (rt::Application::Get().isEditor) co_return ZQV::Log::Info("UE.GoToReviewScene");
  auto app = SubAppSys::SubAppSystem::CreateSubApp(UE::SUBAPP_ID, SubAppSys::SubAppLaunchMode::Single);
  const auto& setting = app->GetAppSetting();
  // Calling back() on an empty list is undefined, so a missing setting or an empty one ends in an
  // exception here.
  if (!setting || setting->entries.empty())
    throw rt::InvalidOperationException(fmt::format("The sub-app {} has no entry.", UE::SUBAPP_ID));
  // The entry key must be in the launch arguments before StartupAsync runs.
  app->GetLaunchArgs()->EntryResKey = setting->entries.back().resKey;
  co_await app->StartupAsync(rt::New<ZQV::Impl::Scene::Nimbo::SimpleSceneSwitchAnimation>());
}

}  // namespace

std::optional<Config> Config::LoadFromJson(std::string_view json) {
  auto parsed = Brio::KSJson::DeserializeSafeMode(json);
  return parsed ? std::optional(parsed->To<Config>()) : std::nullopt;
}

bool UE::GetEnabled() {
  const auto& app = Zaziv::Core3D::AppCfg3D::Default;
  return app && app->IsUE();
}

std::optional<Config> UE::GetConfig() {
  if (!GetEnabled()) return std::nullopt;
  return stored.value_or(Config{"资源加载失败", {"资源加载失败"}});
}

void UE::Startup(std::optional<Config> config) {
  // The exchange comes first in the condition, so a call made while the mode is off also uses up
  // the one start.
  if (std::exchange(isInitialized, true) || !GetEnabled()) return;
  stored = std::move(config);
  StatisticsDisplay::GetIns()->UpdateData();
}

void UE::DoEnd() { Statistics::Count("完成次数", Statistics::DisplayType::EntranceScene, false); }

void UE::GoToReviewScene() { StartReview().Forget(); }

std::optional<std::string> UEUtil::GetNormalSceneResKey(std::span<const SubAppSys::SubAppEntryData> entries) {
  // Entries are tried in their given order, and the ending of the key alone tells the two kinds
  // apart: "a_ue.engine" is passed over, "b.engine" is returned.
  for (const SubAppSys::SubAppEntryData& entry : entries)
    if (!entry.resKey.ends_with("_ue.engine")) return entry.resKey;
  return std::nullopt;
}

}  // namespace Kestrum::Nimbo::UEToolkit
