#include "play/story-plus/MaskInteractiveParameter.h"

#include "engine/core/Describe.h"
#include "engine/scene/content/Authored.h"
#include "play/story/StoryModel.h"

namespace Kestrum::Nimbo::StoryPlus {

using Self = MaskInteractiveParameter;

void Self::ReadDataInitInteractivePersistence(const std::string& projectName, const std::string& InteractiveName) {
  InteractivePersistence = Story::StoryModel::GetData()->GetValue<bool>(projectName + InteractiveName);
}

void Self::UpdateInteractivePersistence(const std::string& projectName, const std::string& InteractiveName) {
  Story::StoryModel::GetData()->SetValue(projectName + InteractiveName, true);
  InteractivePersistence = true;
}

void Self::StartPauseIsJump() {
  StartPauseIsJumpBool = true;
  PauseStach = std::exchange(IsUseLessonsJump, false);
}

void Self::ResetIsJump() {
  StartPauseIsJumpBool = false;
  IsUseLessonsJump = PauseStach;
}

RT_CLASS(MaskInteractiveParameter, RT_MARK(rt::Serializable), RT_FIELD(IsFoldout), RT_FIELD(InteractiveType),
         RT_FIELD(VideoName), RT_FIELD(VideoLenth), RT_FIELD(IsUseUrl), RT_FIELD(IsUseLessonsJump),
         RT_FIELD(LessonsJumpsceneObject), RT_FIELD(EnterLessonsJumpKey), RT_FIELD(EnterLessonsJumpValue),
         RT_FIELD(EnterLessonsJumpMaidian), RT_FIELD(ClickLessonsJumpKey), RT_FIELD(ClickLessonsJumpValue),
         RT_FIELD(ClickLessonsJumpMaidian), RT_FIELD(IsUseTransiction), RT_FIELD(TransictionObject),
         RT_FIELD(MaskSceneName), RT_FIELD(LoadLeveSceneUrl), RT_FIELD(LittleInteractive), RT_FIELD(BigInteractiveName),
         RT_FIELD(InteractSlideShowImage), RT_FIELD(IsUseSendOnclikEvent), RT_FIELD(InteractSliadShowImageEvent),
         RT_FIELD(InteractSlideShowImageEventID), RT_FIELD(IsIncludeAddressable), RT_FIELD(IsNeedDownLoadVideo),
         RT_FIELD(ProjectName), RT_FIELD(NeedDownLoadVideoList), RT_FIELD(NeedSendEnterEvent),
         RT_FIELD(NeedSendEnterEventInside), RT_FIELD(EnterEventData), RT_FIELD(EnterEventDetail),
         RT_FIELD(NeedSendQuitEvent), RT_FIELD(NeedSendQuitEventInside), RT_FIELD(QuitEventData),
         RT_FIELD(QuitEventDetail));
RT_CLASS(MaskStoryInteractiveBase, RT_BASES(rt::Behaviour));

}  // namespace Kestrum::Nimbo::StoryPlus
