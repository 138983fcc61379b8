// How MaskStoryManager loads the scenes of mask and big interactions, and comes back from them.
#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/tasks/Delay.h"
#include "engine/tween/Tweens.h"
#include "play/story-plus/MaskStoryManager.h"
#include "play/story-plus/Transitions.h"
#include "play/story-plus/controls/MaskUIStoryManager.h"
#include "play/story-plus/internal/Helpers.h"
#include "play/story-plus/routines/Delays.h"
#include "play/story-plus/video/MaskVideoManager.h"
#include "play/story/StoryModel.h"
#include "services/zqv/res/Res.h"

namespace Kestrum::Nimbo::StoryPlus {

using Self = MaskStoryManager;
using Story::StoryModel;

namespace {

// The slot is emptied before the call, so the call can fill it again and nothing runs twice. An
// empty slot does nothing.
void CallAndForget(rt::Action<>& slot) {
  if (const rt::Action<> call = std::exchange(slot, nullptr)) call();
}

}  // namespace

rt::Task<> StoryTransAnimation::TargetPhaseComplete() {
  if (_completeCallBack) _completeCallBack();
  co_return;
}

// Points into the list itself, so that callers can change the scene's load state in place; null
// when the name is not listed.
PreloadSceneData* Self::FindScene(const std::string& sceneName) {
  const auto found = std::ranges::find(PreloadSceneDatasList, sceneName, &PreloadSceneData::SceneName);
  return found == PreloadSceneDatasList.end() ? nullptr : &*found;
}

void Self::EnterLoadScene(std::string sceneName, rt::Action<> complete) {
  // The returned scene is still to be unloaded by the name in `_interactiveSceneName`, so a new
  // load must wait before it overwrites that name. UnloadReturned makes the call again.
  if (_scene == SceneState::Returned) {
    _deferred = [=, this] { EnterLoadScene(sceneName, complete); };
    return;
  }
  if (_scene == SceneState::Launching) return;
  _interactiveSceneName = sceneName;
  const PreloadSceneData* scene = FindScene(sceneName);
  // A scene that is already loaded only becomes the current one; `complete` is neither stored nor
  // called.
  if (scene && scene->InteractiveLoadState == InteractiveLoadState::PreloadComplete) return;
  // Stored before the checks below, because GoOnWithoutScene runs it too.
  _afterLoad = std::move(complete);
  const auto type = StoryModel::TypeMapping.find(sceneName);
  if (!scene || type == StoryModel::TypeMapping.end()) {
    rt::LogError("The story has no segment or no class for the interaction \"" + sceneName + "\".");
    return GoOnWithoutScene();
  }
  const auto animation = rt::New<StoryTransAnimation>(WhileAlive(this, [this] {
    if (::Ferrowick::SSubScene::GetHasCurrent()) FinishLoad();
  }));
  EasyLaunchSubScene(type->second, sceneName, animation).Forget();
}

void Self::FinishLoad() {
  StartLoad = false;
  CallAndForget(_afterLoad);
}

rt::Task<> Self::EasyLaunchSubScene(std::string typeName, std::string sceneResKey, ::ZQV::Scene::Animation animation) {
  // While this state lasts, EnterLoadScene ignores further calls and TakeReturn puts an early
  // return aside in `_deferred`.
  _scene = SceneState::Launching;
  const auto launch = ::Ferrowick::SSceneHelper::EasyLaunchSubScene(typeName, sceneResKey, animation);
  co_await launch.End();
  _scene = SceneState::None;
  const rt::Action<> earlyReturn = std::exchange(_deferred, nullptr);
  if (!rt::Ref(this) || launch.GetStatus() == rt::TaskStatus::Cancelled) co_return;
  if (launch.GetError()) {
    rt::LogException(launch.GetError());
    co_return GoOnWithoutScene();
  }
  _funObject = launch.GetResult();
  _scene = SceneState::Shown;
  if (PreloadSceneData* scene = FindScene(sceneResKey))
    scene->InteractiveLoadState = InteractiveLoadState::PreloadComplete;
  // The early return is made only now, since TakeReturn needs a shown scene and UnloadScene skips
  // one that is not marked as loaded. A launch that fails or is cancelled drops it.
  if (earlyReturn) earlyReturn();
}

// The load's callback still runs, to take down what was put up for it. The interaction does not count as completed.
void Self::GoOnWithoutScene() {
  FinishLoad();
  // Outside an interaction the story is not waiting for this scene and must not move on.
  if (!std::exchange(Ininteraction, false)) return;
  MaskVideoManager::GetIns()->PauseControlState = true;
  MaskUIStoryManager::GetIns()->MaskInteractiveBack();
  PlayNext();
}

void Self::UnloadScene(const std::string& sceneName, const rt::Action<>& complete) {
  PreloadSceneData* scene = FindScene(sceneName);
  if (!scene || scene->InteractiveLoadState != InteractiveLoadState::PreloadComplete) return;
  // The load state and `_funObject` are cleared before Unload runs, so a call that comes back here
  // meanwhile finds nothing to unload.
  scene->InteractiveLoadState = InteractiveLoadState::Notloaded;
  if (IsSceneShown()) _scene = SceneState::None;
  if (const auto launched = std::exchange(_funObject, nullptr)) rt::Guarded([&] { launched->Unload(); });
  if (complete) complete();
}

void Self::StartLoadNumber() {
  // Set first, since asyncLoadScene counts only while it is true; FinishLoad clears it.
  StartLoad = true;
  asyncLoadScene().Forget();
}

rt::Task<> Self::asyncLoadScene() {
  const auto controls = MaskUIStoryManager::GetIns();
  controls->StartLoadNumber();
  // The number counts frames, not real progress. After a load of 10 frames it jumps from 10 to 99,
  // which stays for one frame before the display is stopped.
  for (int32_t number = 0; StartLoad;) {
    if (number < 99) controls->UpdateLoadNumber(++number);
    co_await rt::NextFrame();
    if (!rt::Ref(this)) co_return;
  }
  controls->UpdateLoadNumber(99);
  co_await rt::NextFrame();
  controls->StopLoadNumber();
}

void Self::ShowTransition(const Segment& segment, rt::Action<rt::Ref<rt::SceneObject>> created) {
  // The callback holds only a weak reference: when the story is gone, a late transition is
  // destroyed. `created` runs only while the story is there, so it may hold a plain `this`.
  segment->TransictionObject->GetComponent<TransictionBase>()->CreatTransiction(
      [weak = rt::WeakRef(this), created](rt::Ref<rt::SceneObject> transition) {
        const auto story = weak.Lock();
        if (!story) return rt::Destroy(transition);
        story->_transitions.push_back(transition);
        created(transition);
      },
      nullptr);
}

void Self::EndTransition(const rt::Ref<rt::SceneObject>& transition) {
  // Transitions that are gone by now leave the list here; the one ended below is not taken out by
  // this call.
  std::erase_if(_transitions, [](const auto& earlier) { return !earlier; });
  if (const auto effect = transition ? transition->GetComponent<TransictionBase>() : nullptr)
    effect->DestoryTransiction(nullptr);
}

// Records the interaction as completed, and returns its segment. Returns none when no scene of that type is shown; a
// return that comes while its scene is still being launched is made `again` after that.
Self::Segment Self::TakeReturn(InteractiveType type, rt::Action<> again) {
  if (_scene == SceneState::Launching) _deferred = std::move(again);
  if (!IsSceneShown()) return nullptr;
  const Segment segment = MaskVideoManager::GetIns()->GetCurrentSegment();
  if (segment->InteractiveType != type) {
    rt::LogWarning("The interaction \"" + _interactiveSceneName + "\" has returned as one of another type.");
    return nullptr;
  }
  // From here EnterLoadScene puts new loads aside until UnloadReturned has dealt with this scene.
  _scene = SceneState::Returned;
  segment->UpdateInteractivePersistence(SubAppID, _interactiveSceneName);
  MaskUIStoryManager::GetIns()->UpdateSlideShowImage(segment);
  return segment;
}

void Self::UnloadReturned(const rt::Action<>& complete) {
  // The order matters. With the state still Returned, a deferred EnterLoadScene would only be
  // deferred again; with the scene still marked as loaded, it would launch nothing if it asked for
  // the same one. So the deferred call comes last.
  _scene = SceneState::None;
  UnloadScene(_interactiveSceneName, nullptr);
  complete();
  CallAndForget(_deferred);
}

void Self::ReceiveMaskInteractiveBack(const rt::Box& time) {
  const float delay = time.Get<float>();
  if (!TakeReturn(kMaskInteraction, [this, delay] { ReceiveMaskInteractiveBack(delay); })) return;
  MaskUIStoryManager::GetIns()->MaskInteractiveBack();
  if (delay != 0) MaskUIStoryManager::GetIns()->DisableAllButtonClick = true;
  // The state is still Returned, so a load that PlayNext might ask for through EnterLoadScene
  // waits until the old scene is unloaded, which with a delay comes later.
  PlayNext();
  if (delay == 0) {
    return UnloadReturned([this] {
      Ininteraction = false;
      MaskVideoManager::GetIns()->PauseControlState = true;
    });
  }
  Ininteraction = false;
  DeLayWantToExtenSion::DelayToDo(delay, WhileAlive(this, [this] {
                                    UnloadReturned([] {
                                      MaskUIStoryManager::GetIns()->DisableAllButtonClick = false;
                                      MaskVideoManager::GetIns()->PauseControlState = true;
                                    });
                                  }));
}

void Self::ReceiveBigInteractiveBack() {
  const Segment segment = TakeReturn(kBigInteraction, [this] { ReceiveBigInteractiveBack(); });
  if (!segment) return;
  MaskVideoManager::GetIns()->PauseControlState = true;
  MaskUIStoryManager::GetIns()->HideAllButton();
  const rt::Action<> goOn = [this] {
    Ininteraction = false;
    // The tweens are killed before PlayNext, or those it might start would end too.
    rt::Tweens::KillAll();
    PlayNext();
  };
  if (!segment->IsUseTransiction) return UnloadReturned(goOn);
  ShowTransition(segment, [this, goOn](rt::Ref<rt::SceneObject> transition) {
    // The scene is unloaded only after the wait, and the transition ends after `goOn` has run, so
    // it outlasts the change.
    const auto leave = [=, this] {
      UnloadReturned(goOn);
      EndTransition(transition);
    };
    CallLater(leave, 0.5);
  });
}

RT_CLASS(StoryTransAnimation, RT_BASES(ZQV::Scene::ISwitchSceneAnimation));

}  // namespace Kestrum::Nimbo::StoryPlus
