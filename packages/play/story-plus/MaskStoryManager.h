#pragma once
#include "play/story-plus/MaskInteractiveParameter.h"
#include "play/story/MonoSingleton.h"
#include "sub-apps/frwk/launching/SSceneHelper.h"

namespace Kestrum::Nimbo::StoryPlus {

class MaskStoryEventBaseDeal;
class VideoData;

enum class InteractiveLoadState : int32_t { Notloaded = 0, PreloadComplete = 1 };

struct PreloadSceneData {
  PreloadSceneData(std::string sceneName, StoryPlus::InteractiveType interactiveType,
                   StoryPlus::InteractiveLoadState interactiveLoadState)
      : InteractiveType(interactiveType), InteractiveLoadState(interactiveLoadState), SceneName(std::move(sceneName)) {}
  StoryPlus::InteractiveType InteractiveType;
  StoryPlus::InteractiveLoadState InteractiveLoadState;
  std::string SceneName;
};

// A scene switch that shows nothing, and calls back at its end, also when it has failed.
class StoryTransAnimation : public rt::Object, public ::ZQV::Scene::ISwitchSceneAnimation {
  RT_OBJECT(StoryTransAnimation)
  explicit StoryTransAnimation(rt::Action<> completeCallBack) : _completeCallBack(std::move(completeCallBack)) {}
  rt::Task<> CurrentToLoadingPhase() override { return rt::Task<>::Completed(); }
  rt::Task<> LoadingPhaseComplete() override { return rt::Task<>::Completed(); }
  rt::Task<> LoadingToTargetPhase() override { return rt::Task<>::Completed(); }
  rt::Task<> TargetPhaseComplete() override;

 private:
  const rt::Action<> _completeCallBack;
};

// Plays a story: its films one after another, and the interactions between them. It stands in the story's scene with a
// MaskVideoManager, a MaskUIStoryManager and perhaps a MaskStoryBgmManager; the story's code names the classes of the
// interactions' scenes with StoryModel::AddTypeMapping. tests/story-plus/games/fable is a whole example.
//
// A scene that cannot be loaded is left out, and the story goes on. At a film that cannot be played it stands still
// and shows the back button. While it is hidden its films rest, and all else goes on.
class MaskStoryManager : public Story::MonoSingleton<MaskStoryManager> {
  RT_OBJECT(MaskStoryManager)
  using Segment = rt::Ref<MaskInteractiveParameter>;

  std::vector<Segment> InteractiveParameters;
  bool Show = true;
  std::vector<PreloadSceneData> PreloadSceneDatasList;
  // What the analytics hear of the three buttons, and of every entry and completion.
  bool returnButtonSend = false, PlayButtonSend = false, PauseButtonSend = false;
  std::string returnButtonKey, returnButtonValue, returnButtonValueInter;
  std::string PlayButtonKey, PlayButtonValue, PauseButtonKey, PauseButtonValue;
  bool EnterStorySend = false;
  std::string EnterStorySendKey;
  bool CompleteSend = false;
  std::string CompleteSendKey;
  std::string StorySendTitle;
  bool Ininteraction = false;  // an interaction holds the story, from the end of its film until its return
  rt::Ref<StoryPlus::MaskStoryEventBaseDeal> MaskStoryEventBaseDeal;  // a MaskStoryEventDealOne when none is authored
  static inline std::string SubAppID;
  bool StartLoad = false;  // the loading counter runs

  void RegisterEvent();
  void ParameterInit();
  // Goes on to the next segment, or completes the story. `complete` is called shortly after the next film has begun.
  void PlayNext(rt::Action<> complete = nullptr);

  // What the video manager tells. `complete` preloads the next film.
  void Started(const rt::Ref<VideoData>& videoData);
  void NextVideoPlay(const rt::Ref<VideoData>& videoData);
  void LoopPointReached(const rt::Ref<VideoData>& videoData, const rt::Action<>& complete);
  void NextVideoPlayPrepare(const rt::Ref<VideoData>& videoData);
  void PlayVideoPrepareLittleInteractiveAction(const rt::Ref<VideoData>& videoData);
  void BgmPlay(const rt::Ref<VideoData>& videoData);
  void BgmStop(const rt::Ref<VideoData>& videoData);

  // The returns of interactions. One that is not of the interaction that holds the story is ignored.
  void ReceiveLittleInteractiveComplete();
  // Ends the little interaction that holds the story, and stays at its segment. Returns false when none does.
  bool EndLittleInteraction();
  void ReceiveMaskInteractiveBack(const rt::Box& time);
  void ReceiveBigInteractiveBack();

  // Loads an interaction's scene beside the story's, once an earlier one that is about to go has gone. `complete` is
  // called when the load has ended, well or not, and never when the scene is there already.
  void EnterLoadScene(std::string sceneName, rt::Action<> complete);
  rt::Task<> EasyLaunchSubScene(std::string typeName, std::string sceneResKey, ::ZQV::Scene::Animation animation);
  // Does nothing, and does not call `complete`, when the scene is not loaded.
  void UnloadScene(const std::string& sceneName, const rt::Action<>& complete);
  // Tells whether an interaction's scene is loaded and has not returned yet.
  bool IsSceneShown() const { return _scene == SceneState::Shown; }
  void StartLoadNumber();
  void StopLoadNumber() { StartLoad = false; }

  // Covers the screen with the segment's transition. What is left of it goes with the story's scene.
  void ShowTransition(const Segment& segment, rt::Action<rt::Ref<rt::SceneObject>> created);
  void EndTransition(const rt::Ref<rt::SceneObject>& transition);

 protected:
  void OnStarted() override;
  void OnDestroying() override;

 private:
  // The scene of the interaction that was entered last. One that has returned is still loaded for a while.
  enum class SceneState { None, Launching, Shown, Returned };

  void CountAndSend(const std::string& suffix, const std::string& eventId);
  void LeaveLittleInteraction();
  PreloadSceneData* FindScene(const std::string& sceneName);
  void FinishLoad();
  void GoOnWithoutScene();
  Segment TakeReturn(InteractiveType type, rt::Action<> again);
  void UnloadReturned(const rt::Action<>& complete);
  rt::Task<> asyncLoadScene();

  rt::Ref<::Ferrowick::EasySubSceneInfo> _funObject;
  std::string _interactiveSceneName;
  SceneState _scene = SceneState::None;
  rt::Action<> _afterLoad;
  rt::Action<> _deferred;  // a return from the scene that is being launched, or the entry that follows a returned one
  std::vector<rt::Ref<rt::SceneObject>> _transitions;
};

}  // namespace Kestrum::Nimbo::StoryPlus
