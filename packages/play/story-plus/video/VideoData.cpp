/*
 * Sets up one segment of the running story from its film's settings and its interaction, and lists
 * the films which that interaction will show, still without players.
 */
#include "play/story-plus/video/VideoData.h"

#include "engine/core/Describe.h"
#include "play/story/StoryModel.h"

namespace Kestrum::Nimbo::StoryPlus {

void VideoData::Init(StoryPlus::MaskVideoParameter maskVideoParameter,
                     rt::Ref<StoryPlus::MaskInteractiveParameter> maskInteractiveParameter, int32_t index) {
  MaskVideoParameter = std::move(maskVideoParameter);
  MaskInteractiveParameter = std::move(maskInteractiveParameter);
  Index = index;
  if (!MaskInteractiveParameter->IsNeedDownLoadVideo) return;
  // Entries are appended, so a second Init would list each film twice.
  for (const std::string& name : MaskInteractiveParameter->NeedDownLoadVideoList)
    interactiveVideoDataList.emplace_back(name, Story::StoryModel::GetVideoPath(name));
}

RT_CLASS(VideoData, RT_BASES(rt::Component));

}  // namespace Kestrum::Nimbo::StoryPlus
