#pragma once
#include <tuple>

#include "scene-tools/information-save/AbstractInformation.h"
#include "scene-tools/timeline-ext/TweenTrack.h"

// What the tracks share that tween between two presets of one Kind of InformationSave.
namespace Kestrum::Nimbo::Timeline {

template <class Kind>
class SnapshotBehaviour : public TweenBehaviour {
 public:
  using Snapshots = Kind;
  using Information = Kind::Information;

  const rt::Ref<Information>& GetStartValue() const { return _startValue; }
  void SetStartValue(rt::Ref<Information> info) { _startValue = std::move(info); }
  const rt::Ref<Information>& GetEndValue() const { return _endValue; }
  void SetEndValue(rt::Ref<Information> info) { _endValue = std::move(info); }
  // Returns whether the clip has its own start state. If not, it starts from the state that the object has in the
  // graph's first frame.
  bool GetUseStartLocation() const { return _useStartLocation; }
  bool GetIsInitStartLocation() const { return _isInitStartLocation; }
  void SetIsInitStartLocation(bool value) { _isInitStartLocation = value; }

  // Takes the start from the bound object, where that is asked for and has not been done.
  void InitStartLocation(const rt::Component& binding) {
    if (_useStartLocation || std::exchange(_isInitStartLocation, true)) return;
    _startValue = rt::New<Information>();
    _startValue->Capture(binding.GetSceneObject());
  }

 private:
  bool _useStartLocation = true;
  bool _isInitStartLocation = false;
  rt::Ref<Information> _startValue = rt::New<Information>();
  rt::Ref<Information> _endValue = rt::New<Information>();

  RT_TEMPLATE_OBJECT(SnapshotBehaviour, RT_BASES(TweenBehaviour), RT_FIELD(_useStartLocation), RT_FIELD(_startValue),
                     RT_FIELD(_endValue))
};

template <class TBehaviour>
class SnapshotClip : public TweenClip<TBehaviour> {
 public:
  // The names of presets on the bound object. An empty or unknown one keeps the record that the clip has.
  std::string StartKey, EndKey;

  // Finds the named records for the behaviours that are made from now on. The template keeps its own, for the next
  // object that plays this clip. An unknown start leaves the end as it is too.
  void SetInfo(const rt::Ref<rt::Component>& trackBind) {
    _start = _end = nullptr;
    auto presets = trackBind ? trackBind->GetComponent<typename TBehaviour::Snapshots>() : nullptr;
    if (!presets) return;
    if (!StartKey.empty() && !(_start = presets->Find(StartKey))) return;
    if (!EndKey.empty()) _end = presets->Find(EndKey);
  }

  rt::Ref<rt::Playable> CreatePlayable(const rt::Ref<rt::PlayableGraph>& graph,
                                       const rt::Ref<rt::SceneObject>&) override {
    auto behaviour = rt::Cast<TBehaviour>(this->template_->Clone());
    if (_start) behaviour->SetStartValue(_start);
    if (_end) behaviour->SetEndValue(_end);
    return graph->CreateScript(behaviour);
  }

 private:
  rt::Ref<typename TBehaviour::Information> _start, _end;

  RT_TEMPLATE_OBJECT(SnapshotClip, RT_BASES(TweenClip<TBehaviour>), RT_FIELD(StartKey), RT_FIELD(EndKey))
};

// One animated property: the behaviour's flag for it, the records' field, its mixer, and how it is read and written.
template <auto IsOn, auto Field, class Mixer, auto Get, auto Set>
class Channel {
 public:
  void SetupFrame() { _mixer.SetupFrame(); }
  void Blend(const auto& behaviour, float progress, float weight) {
    if (behaviour.*IsOn)
      _mixer.Blend((*behaviour.GetStartValue()).*Field, (*behaviour.GetEndValue()).*Field, progress, weight);
  }
  // Without weight nothing is written: angles and world positions would creep by being read and set in every frame.
  void ApplyFrame(auto& binding) {
    if (_mixer.HasWeight()) (binding.*Set)(_mixer.ApplyFrame((binding.*Get)()));
  }

 private:
  Mixer _mixer;
};

// Writes the channels in their order.
template <class TBinding, class TBehaviour, class... Channels>
class SnapshotMixer : public TweenMixerBehaviour<TBinding, TBehaviour> {
  RT_LOCAL_OBJECT(SnapshotMixer, TweenMixerBehaviour<TBinding, TBehaviour>)
 protected:
  void SetupFrame() override { (std::get<Channels>(_channels).SetupFrame(), ...); }
  void Blend(TBehaviour& behaviour, float progress, float inputWeight) override {
    behaviour.InitStartLocation(*this->Binding);
    (std::get<Channels>(_channels).Blend(behaviour, progress, inputWeight), ...);
  }
  void ApplyFrame() override { (std::get<Channels>(_channels).ApplyFrame(*this->Binding), ...); }

 private:
  std::tuple<Channels...> _channels;
};

}  // namespace Kestrum::Nimbo::Timeline
