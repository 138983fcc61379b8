#pragma once
#include "games-2d/animation/AnimationSyncData.h"
#include "games-2d/animation/ClipSwitcher.h"

namespace Kestrum::Modules::AnimationPlayable {

// Texts by name, which a controller and its playable share.
using Names = rt::OrderedMap<std::string, std::string>;
using SharedNames = std::shared_ptr<Names>;

// Plays clips by name, and loads each when it is first asked for. Loading waits.
class PlayAnimationPlayable : public AnimationPreview::ClipSwitcher {
  RT_OBJECT(PlayAnimationPlayable)
  // Takes the addresses of the clips by their names, and loads the first one.
  void Initialize(SharedNames animKeyDic, const rt::Ref<rt::Playable>& owner, const Graph& graph);
  // Loads the clip if need be. Returns none, with a warning where it has an address, when there is none.
  Clip GetClip(const std::string& name);
  // Begins the clip at the next evaluation, whatever the transition's time. Without a clip all plays on.
  void PlayAnimation(const std::string& clipName, float transitionTime = 0);
  // Returns the clip that was asked for last.
  const Clip& getCurrentRunClip() const { return currentClip; }

 protected:
  void Disconnect(int input) override { GetMixer()->DisconnectInput(input); }

 private:
  SharedNames _animKeyDic;
  Clip currentClip;
};

struct AnimationPlayableUtil : AnimationPreview::ClipSwitcherUtil<PlayAnimationPlayable> {
  static Player CreatePlayAnimationPlayable(const Graph& graph, SharedNames animKeyDic);
};

// Plays clips on the animator of its object, by a graph of its own.
class AnimationPlayableController : public rt::Behaviour {
  RT_OBJECT(AnimationPlayableController)
  rt::Ref<rt::Animator> anim;
  rt::Ref<rt::PlayableGraph> graph;
  rt::Ref<PlayAnimationPlayable> playAnimationPlayable;
  const SharedNames animKeyDic = std::make_shared<Names>();  // the clips' addresses by their names
  Names animNameDic;                                         // the clips' names by their layers

  // Builds the graph anew and starts it. The addresses have to be known by then.
  virtual void CreatePlayableGraph();
  void RemoveGraph();
  void PlayClipAnimation(const std::string& clipName);
  // These two return nothing before there is a graph.
  rt::Ref<rt::AnimationClip> getCurrentRunClip() const;
  std::vector<rt::Ref<rt::AnimationClip>> GetanimationClipsArray() const;

 protected:
  void OnCreated() override;
  void OnDestroyed() override { RemoveGraph(); }
};

// The controller of a whole character: the animators below it whose names contain "Variant" play along.
//
//   auto hero = figure->AddComponent<MainAnimationPlayableController>();     beside an AnimationSyncData
//   hero->Init();
//   hero->CreatePlayableGraph();
//   hero->Play("walk");                                                      a layer of the data
class MainAnimationPlayableController : public AnimationPlayableController {
  RT_OBJECT(MainAnimationPlayableController)
  rt::Ref<AnimationPreview::AnimationSyncDataAsset> animData;
  std::vector<rt::Ref<AnimationPlayableController>> subPlayableControllers;

  // Does the three steps below.
  void Init();
  void InitAnimData();
  void InitSubPlayableControllers();
  void InitAnimKeyDic();
  void ClearAnimKeyDic();
  // Destroys the variants' controllers.
  void ClearSubPlayableControllers();
  void CreatePlayableGraph() override;

  // Plays the layer's clips. Variants without the layer go on. Returns false when the character has no such layer.
  bool Play(const std::string& layerName);
  std::optional<std::string> GetClipNameByLayerName(const std::string& layerName) const;
  // Returns the first layer with that clip.
  std::optional<std::string> GetLayerNameByClipName(const std::string& clipName) const;
  std::optional<std::string> GetDefaultAnimationLayerName() const;

 protected:
  void OnDestroyed() override;
};

}  // namespace Kestrum::Modules::AnimationPlayable
