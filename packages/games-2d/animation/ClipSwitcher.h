#pragma once
#include "engine/animation/AnimationPlayables.h"
#include "engine/animation/Animator.h"
#include "engine/core/OrderedMap.h"

namespace Kestrum::AnimationPreview {

// The part of a playable graph that plays one of its clips at a time, without a blend: all are inputs of one mixer, and
// that one alone has weight. A clip that is asked for begins at the graph's next evaluation.
class ClipSwitcher : public rt::PlayableBehaviour {
  RT_OBJECT(ClipSwitcher)
  using Clip = rt::Ref<rt::AnimationClip>;
  using Graph = rt::Ref<rt::PlayableGraph>;
  template <class T>
  using ByName = rt::OrderedMap<std::string, T>;

  // The playable that this is the behaviour of.
  rt::WeakRef<rt::Playable> scriptPlayable;

  // Registers the clip under its own name, or another one, at rest; playing it also connects it. Returns its input in
  // the mixer, or -1 for none.
  int AddClipPlayable(const Clip& clip) { return clip ? AddClipPlayable(clip, clip->GetName()) : -1; }
  int AddClipPlayable(const Clip& clip, const std::string& name);
  const rt::Ref<rt::Playable>& GetMixer() const { return _mixer; }
  const ByName<Clip>& GetClipDic() const { return _clipDic; }
  const ByName<int>& GetClipIndexDic() const { return _clipIndexDic; }
  // By input. A name that came twice stands for the later one in the maps.
  const std::vector<rt::Ref<rt::Playable>>& GetClipPlayables() const { return _playables; }

  void PrepareFrame(const rt::Ref<rt::Playable>&, const rt::FrameData&) override;
  void OnPlayableDestroy(const rt::Ref<rt::Playable>&) override;

  // Makes such a behaviour in a graph.
  template <class T>
  static rt::Ref<T> Create(const Graph& graph) {
    const auto behaviour = rt::New<T>();
    behaviour->scriptPlayable = graph->CreateScript(behaviour);
    return behaviour;
  }

 protected:
  // Puts the mixer below the owner, which gets one input.
  void SetUp(const rt::Ref<rt::Playable>& owner, const Graph& graph, int inputCount);
  // The input is played from its beginning; -1 takes back what was asked for.
  void Request(int input) { _curClipIndex = input; }
  // Runs when the play has left that input for another one.
  virtual void Disconnect(int) {}

 private:
  rt::WeakRef<rt::PlayableGraph> _graph;
  rt::Ref<rt::Playable> _mixer;
  ByName<int> _clipIndexDic;
  ByName<Clip> _clipDic;
  std::vector<rt::Ref<rt::Playable>> _playables;
  int _lastClipIndex = -1;  // what plays
  int _curClipIndex = -1;   // what is asked for
};

// What is common to a graph that plays one such behaviour.
template <class T>
struct ClipSwitcherUtil {
  using Graph = ClipSwitcher::Graph;
  using Player = rt::Ref<T>;

  static Graph CreateGraph(const std::string& name = "AnimationPlayableGraph",
                           rt::GraphTimeMode updateMode = rt::GraphTimeMode::GameTime) {
    return rt::PlayableGraph::Create(name, updateMode);
  }
  static rt::Ref<rt::PlayableOutput> CreatePlayableOutput(const Graph& graph, const Player& player,
                                                          const rt::Ref<rt::Animator>& animator,
                                                          const std::string& name = "Animation") {
    const auto output = graph->CreateOutput(name, animator);
    output->source = player->scriptPlayable.Lock();
    return output;
  }
  static void PlayGraph(const Graph& graph) { graph->Play(); }
  static void PlayAnimation(const Player& player, const std::string& clipName) { player->PlayAnimation(clipName); }
};

}  // namespace Kestrum::AnimationPreview
