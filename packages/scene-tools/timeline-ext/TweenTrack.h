#pragma once
#include "engine/animation/Director.h"
#include "engine/core/Describe.h"
#include "scene-tools/timeline-ext/ValueMixers.h"

// What all tween tracks are made of. A clip leads from a start value to an end value along a curve; the track's mixer
// blends the clips by their weights and writes to the bound object, which keeps a clip's last state once it is left.
// A kind of track derives one class from each of TweenBehaviour, TweenClip, TweenMixerBehaviour and TweenTrack.
namespace Kestrum::Nimbo::Timeline {

enum class TweenLoopType { Repeat, Reverse, PingPong };
RT_ENUM(TweenLoopType, Repeat, Reverse, PingPong)

class TweenCurve : public rt::Object {
  RT_OBJECT(TweenCurve)
  float Evaluate(float progress) const { return TweenMathProxy::GetCurve(_animationCurve, _curveType, progress, 0, 1); }

 private:
  int _curveType = 0;  // 0 is the animation curve; 1 to 31 are the eases
  rt::AnimationCurve _animationCurve = rt::AnimationCurve::EaseInOut(0, 0, 1, 1);
};

// The data of one clip. Each graph has a copy of the clip's template; records and the curve are shared with it.
class TweenBehaviour : public rt::PlayableBehaviour {
  RT_OBJECT(TweenBehaviour)
  // Returns the seconds of one cycle; with 0 or less the whole clip is one.
  float GetLoopDuration() const { return _loopDuration; }
  TweenLoopType GetLoopType() const { return _loopType; }
  const rt::Ref<TweenCurve>& GetCurve() const { return _curve; }
  // Returns the cycles a second, known once the graph has started; 0 for a clip without length.
  double GetTimeRate() const { return _timeRate; }
  // The clip's weight and time in the last frame.
  float GetLastWeight() const { return _lastWeight; }
  double GetLastTime() const { return _lastTime; }
  void SetLast(float weight, double time) {
    _lastWeight = weight;
    _lastTime = time;
  }

  // Returns the progress after so many cycles, shaped by the curve. The end of a cycle still belongs to it.
  float Evaluate(double normalizedTime) const;
  void OnGraphStart(const rt::Ref<rt::Playable>& playable) override;

 protected:
  virtual void OnCurrentGraphStart(const rt::Ref<rt::Playable>&) {}

 private:
  float _loopDuration = 0;
  TweenLoopType _loopType = TweenLoopType::Repeat;
  rt::Ref<TweenCurve> _curve = rt::New<TweenCurve>();
  double _timeRate = 0;
  float _lastWeight = 0;
  double _lastTime = 0;
};

template <class TTweenBehaviour>
class TweenClip : public rt::PlayableAsset {
 public:
  rt::Ref<TTweenBehaviour> template_ = rt::New<TTweenBehaviour>();

  rt::Ref<rt::Playable> CreatePlayable(const rt::Ref<rt::PlayableGraph>& graph,
                                       const rt::Ref<rt::SceneObject>&) override {
    return graph->CreateScript(template_->Clone());
  }
  RT_TEMPLATE_OBJECT(TweenClip, RT_BASES(rt::PlayableAsset), RT_FIELD(template_).As("template"))
};

// The part of a mixer that knows no types: it decides with which progress and weight each clip counts.
class TweenMixerBase : public rt::PlayableBehaviour {
  RT_OBJECT(TweenMixerBase)
 protected:
  // Writes what the clips give together. In the frame in which the play head leaves a clip, that clip's last state is
  // written first, and holds where no other clip takes over. So does that of a clip that a slow frame has run through
  // as a whole.
  void WriteFrame(const rt::Playable& mixer, float deltaTime);
  virtual void SetupFrame() = 0;
  virtual void BlendInput(TweenBehaviour& behaviour, float progress, float inputWeight) = 0;
  virtual void ApplyFrame() = 0;

 private:
  // Passes every input on, also those without weight. With `alone`, that input has full weight and the others none.
  void Write(const rt::Playable& mixer, std::optional<int> alone = {});

  double _time = 0;  // the timeline's in the last frame
};

// Does nothing while the track is not bound to a TBinding.
template <class TBinding, class TTweenBehaviour>
class TweenMixerBehaviour : public TweenMixerBase {
  RT_LOCAL_OBJECT(TweenMixerBehaviour, TweenMixerBase)
  void ProcessFrame(const rt::Ref<rt::Playable>& playable, const rt::FrameData& frame,
                    const rt::Ref<rt::EngineObject>& playerData) override {
    Binding = rt::Cast<TBinding>(playerData);
    if (Binding) WriteFrame(*playable, frame.deltaTime);
  }

 protected:
  virtual void Blend(TTweenBehaviour& behaviour, float progress, float inputWeight) = 0;

  rt::Ref<TBinding> Binding;

 private:
  void BlendInput(TweenBehaviour& behaviour, float progress, float inputWeight) final {
    Blend(*rt::Cast<TTweenBehaviour>(&behaviour), progress, inputWeight);
  }
};

template <class TBinding, class TMixer, class TTweenBehaviour>
class TweenTrack : public rt::TimelineTrack {
  RT_LOCAL_OBJECT(TweenTrack, rt::TimelineTrack)
  using Graph = const rt::Ref<rt::PlayableGraph>&;
  using Owner = const rt::Ref<rt::SceneObject>&;

  rt::Ref<rt::Playable> CreateTrackMixer(Graph graph, Owner go, int inputCount) override {
    OnCreateTrackMixer(graph, go, inputCount);
    return graph->CreateScript(rt::New<TMixer>(), inputCount);
  }
  // Sets up the clips of the child tracks. It returns none: each child has a mixer of its own.
  virtual rt::Ref<rt::Playable> CreateLayerMixer(Graph graph, Owner go, int inputCount) {
    OnCreateLayerMixer(graph, go, inputCount);
    return nullptr;
  }

 protected:
  virtual void OnCreateTrackMixer(Graph, Owner, int inputCount) {}
  virtual void OnCreateLayerMixer(Graph, Owner, int inputCount) {}
};

// A tween track that hands its bound object, or none, to `SetUp` of each TClip before the clips' behaviours are made.
template <class TBinding, class TMixer, class TTweenBehaviour, class TClip, auto SetUp>
class BindingTweenTrack : public TweenTrack<TBinding, TMixer, TTweenBehaviour> {
  using Base = TweenTrack<TBinding, TMixer, TTweenBehaviour>;
  RT_LOCAL_OBJECT(BindingTweenTrack, Base)
 protected:
  void OnCreateTrackMixer(Base::Graph, Base::Owner go, int) override { SetUpClips(*this, go); }
  void OnCreateLayerMixer(Base::Graph, Base::Owner go, int) override {
    for (const rt::Ref<rt::TimelineTrack>& child : this->children) SetUpClips(*child, go);
  }

 private:
  void SetUpClips(const rt::TimelineTrack& track, const rt::Ref<rt::SceneObject>& go) {
    const rt::Ref<TBinding> binding = rt::Cast<TBinding>(go->GetComponent<rt::Director>()->GetBinding(this));
    for (const rt::Ref<rt::TimelineClip>& clip : track.clips)
      if (rt::Ref<TClip> asset = clip ? rt::Cast<TClip>(clip->asset) : nullptr) ((*asset).*SetUp)(binding);
  }
};

}  // namespace Kestrum::Nimbo::Timeline
