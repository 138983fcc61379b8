#include "play/story/StoryModel.h"

#include "engine/core/StateReset.h"
#include "engine/scene/SceneManager.h"
#include "services/analytics/Analytics.h"
#include "services/zqv/sys/Sys.h"
#include "services/zqv/temp-data/TempData.h"
#include "sub-apps/sub-app-system/launching/MessageNames.h"
#include "sub-apps/sub-app-system/launching/SubAppSystem.h"
#include "sub-apps/sub-app-system/registry/SubAppManUtil.h"

namespace Kestrum::Nimbo::Story {

using SubAppSys::MessageNames;
using SubAppSys::SubAppSystem;
using ::ZQV::TempData;

namespace {

std::string GetAppId() { return SubAppSystem::GetCurrentSubApp()->GetAppId(); }

const rt::StateReset reset([] {
  StoryEvent::CustomExitEvent = {};
  StoryModel::ButtonState = StoryModel::IsCompleteAllInteractive = StoryModel::HasUnlock = false;
  StoryModel::ClearTypeMapping();
});

}  // namespace

void StoryEvent::LittleInteractiveComplete() { GetStoryCaster()->Send(LITTLE_INTERACTIVE_COMPLETE); }

void StoryEvent::BigInteractiveBack() {
  if (rt::SceneManager::GetScenes().size() > 1)
    GetStoryCaster()->Send(BIG_INTERACTIVE_BACK);
  else
    SubAppSystem::GetCurrentSubApp()->GetCaster()->Send(MessageNames::Back);
}

bool StoryModel::IsDebug() { return ::ZQV::Sys::GetInfo()->IsDebugBuild(); }

rt::Ref<::ZQV::Save::IRegion> StoryModel::GetData() { return ::ZQV::Save::GetRegions()->Get(".nimbo", GetAppId()); }

std::string StoryModel::GetVideoPath(const std::string& filename, const std::string& language) {
  return SubAppSys::SubAppManUtil::GetVideoPath(GetAppId(), filename,
                                                language.empty() ? std::nullopt : std::optional(language))
      .value_or("");
}

void StoryModel::ReportCompletion() {
  Product::Analytics::GetZephra()->Event("6759372D-68CD-9768-9C78-B9E1DAF8AADB",
                                         TempData::GetString("CurrentSubpackageType", std::nullopt),
                                         TempData::GetString("CurrentSubpackageID", std::nullopt));
}

void StoryModel::Exit(bool complete) {
  if (complete) ::ZQV::Cast::GetDefault()->Query("zrk/subpackageComplete", GetAppId());
  TempData::SetBool(COMPLETE_STATE, complete, true);
  // One that a story has left behind went with that story's code, and must not keep the child in the next.
  const rt::Action<> custom = std::exchange(StoryEvent::CustomExitEvent, {});
  if (custom && !custom.IsSilent()) return custom();
  SubAppSystem::GetCurrentSubApp()->GetCaster()->Send(MessageNames::Quit);
}

}  // namespace Kestrum::Nimbo::Story
