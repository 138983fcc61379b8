#pragma once
#include "engine/video/VideoPlayer.h"
#include "play/story-plus/MaskInteractiveParameter.h"

namespace Kestrum::Nimbo::StoryPlus {

// How a segment's film is played.
struct MaskVideoParameter {
  rt::Ref<StoryPlus::MaskInteractiveParameter> MaskInteractiveParameter;
  std::string Url;  // empty when the story has no such film
  float VideoLenth = 0;
  std::string LocalUrl;
  bool IsLoop = false;
  bool IsTrigger = false;  // a mask interaction follows it
  std::string LoadLeveSceneName, LoadLeveSceneUrl;
  bool TriggerUrl = false;
};

struct CameraData {
  CameraData() = default;
  // Deactivates the camera's object.
  explicit CameraData(rt::Ref<rt::Camera> camera) : SelfCamera(std::move(camera)) { SetActive(false); }
  void SetActive(bool active) const { SelfCamera->GetSceneObject()->SetActive(active); }
  rt::Ref<rt::Camera> SelfCamera;
  bool IsUse = false;
};

// A film that an interaction's scene shows. It has a player while its segment is the present one.
struct InteractiveVideoData {
  InteractiveVideoData(std::string ViName, std::string ur) : url(std::move(ur)), VideoName(std::move(ViName)) {}
  rt::Ref<rt::VideoPlayer> videoPlayer;
  std::string url;
  std::string VideoName;
};

// One segment of the running story. It stands on the camera that shows its film.
class VideoData : public rt::Component {
  RT_OBJECT(VideoData)
  void Init(StoryPlus::MaskVideoParameter maskVideoParameter,
            rt::Ref<StoryPlus::MaskInteractiveParameter> maskInteractiveParameter, int32_t index);

  CameraData MaskPlayerVideoCamera;
  StoryPlus::MaskVideoParameter MaskVideoParameter;
  rt::Ref<StoryPlus::MaskInteractiveParameter> MaskInteractiveParameter;
  rt::Ref<rt::VideoPlayer> VideoPlayer;  // none before its preload and after its turn
  bool PreloadIsComplete = false, PreloadNow = false;
  bool HasFailed = false;  // its film is missing or damaged
  int32_t Index = 0;
  std::vector<InteractiveVideoData> interactiveVideoDataList;
};

}  // namespace Kestrum::Nimbo::StoryPlus
