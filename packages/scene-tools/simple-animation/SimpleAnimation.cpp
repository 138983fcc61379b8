/*
 * Plays keyframed animations on a scene object by stepping a frame index at the animation's own
 * rate and writing the tracks' values for that frame. The Play and PlayAsync forms lead to the
 * overload that takes just a callback and a direction; it relies on SetData having put the
 * animation, its variables, events and curves in place. From then on Advance turns elapsed time
 * into frames, and ApplyCurrentFrame hands them to the tracks first and the frame listeners
 * second. Listeners and callbacks may restart, stop or destroy the player in the middle of this,
 * so several methods hold a reference to it and check its state again.
 */
#include "scene-tools/simple-animation/SimpleAnimation.h"

#include <cmath>

#include "engine/core/Describe.h"
#include "engine/scene/content/Authored.h"
#include "engine/tasks/TaskSource.h"
#include "engine/tasks/Time.h"
#include "engine/ui/Button.h"
#include "scene-tools/simple-animation/SimpleAnimationCurveGen.h"
#include "scene-tools/simple-animation/SimpleAnimationDatabase.h"
#include "scene-tools/simple-animation/SimpleAnimationProperty.h"

namespace Kestrum::Nimbo::SimpleAnim {

// `_way` is serialized beside `_data` so that a copy of an object resting beside its pose can
// still find that pose. Playback state such as `_currentIndex` and `_isPlaying` is not registered
// here.
RT_CLASS(SimpleAnimation, RT_BASES(rt::Behaviour, rt::IPointerDownHandler, rt::IPointerClickHandler),
         RT_FIELD(_data).Hidden().With(rt::Serialized), RT_FIELD(_way).Hidden().With(rt::Serialized), RT_FIELD(loop),
         RT_FIELD(triggerType), RT_FIELD(updateType), RT_FIELD(ignoreTimeScale), RT_FIELD(reversePlayWhenTriggered),
         RT_FIELD(lockData), RT_FIELD(keepTransformValue), RT_FIELD(speedOverride), RT_FIELD(customVars),
         RT_GETTER(AnimName), RT_GETTER(IsPlaying), RT_GETTER(CurrentFrameIndex), RT_GETTER(NormalizedTime),
         RT_METHOD(Pause), RT_METHOD(Stop), RT_METHOD(ReStart), RT_METHOD(KeepTransformValue));
RT_CLASS(KeptTransformValue, RT_FIELD(position), RT_FIELD(scale), RT_FIELD(rotation));
RT_CLASS(PlayOptions, RT_FIELD(variables), RT_FIELD(loop), RT_FIELD(ignoreTimeScale), RT_FIELD(reversePlay),
         RT_FIELD(speedOverride), RT_FIELD(updateType), RT_FIELD(keepTransformValue));

namespace {

using Options = SimpleAnimation::Options;
using Player = SimpleAnimation::Player;

// What is due beyond this in one step is dropped: a loop at an absurd speed would never let the frame end.
constexpr int kMostFramesPerStep = 1000;

Options MakeOptions(rt::Action<> onComplete, bool reversePlay) {
  const auto options = rt::New<PlayOptions>();
  options->onComplete = std::move(onComplete);
  options->reversePlay = reversePlay;
  return options;
}

void Require(const Options& options) {
  if (!options) throw rt::ArgumentNullException("options");
}

// Shared by the wrapped callback and, for a moment, by Watch. When the last holder lets go before
// the callback has run, the destructor cancels the task; after TrySetResult the cancelling has no
// effect.
struct Waiting {
  rt::TaskSource<> source;
  ~Waiting() { source.TrySetCancelled(); }
};

// Calls `play` while the options' callback also ends the returned task. Afterwards only the player holds that
// callback, so the options can be used again, and the task is cancelled when the player drops it.
rt::Task<> Watch(const Options& options, const auto& play) {
  Require(options);
  // Puts the caller's callback back on every way out, also when `play` throws. Otherwise a second
  // use of the same options would wrap the wrapper.
  struct Restore {
    Options options;
    rt::Action<> callback;
    ~Restore() { options->onComplete = callback; }
  } const restore{options, options->onComplete};
  const auto done = std::make_shared<Waiting>();
  options->onComplete = [done, callback = restore.callback] {
    if (callback) rt::Guarded(callback);
    done->source.TrySetResult();
  };
  // Must read the callback from the options while it runs, since the wrapper is gone from them
  // once Watch returns. If the play completes at once, the returned task has already ended.
  play();
  return done->source.GetTask();
}

// Returns the progress of the sample that lies nearest to the share `u` of the time.
float Ease(const EasingSamples& samples, float u) {
  if (samples.size() == 1) return samples[0].y;
  float t = u, nearest = 1;
  for (const rt::Vector2& sample : samples) {
    if (const float distance = std::abs(sample.x - u); distance < nearest) {
      nearest = distance;
      t = sample.y;
    }
  }
  return t;
}

float GetElapsed(SimpleAnimation::UpdateType phase, bool ignoreTimeScale) {
  if (!ignoreTimeScale) return rt::Time::GetDeltaTime();
  if (phase != SimpleAnimation::UpdateType::FixedStepUpdate) return rt::Time::GetUnscaledDeltaTime();
  // The unscaled delta is that of the whole frame, which may have any number of physics steps.
  const float scale = rt::Time::GetTimeScale();
  // A physics step of 0.02 at a time scale of 0.5 stands for 0.04 unscaled seconds. A scale of 0
  // would divide by zero, so no time passes then.
  return scale > 0 ? rt::Time::GetDeltaTime() / scale : 0;
}

// Easings are filed by property and by the frame of the key that begins the stretch. Null means
// that the stretch blends evenly.
const EasingSamples* FindSamples(const CurveMap* curves, SimpleAnimationProps prop, int frame) {
  if (!curves || !curves->contains(prop)) return nullptr;
  const auto& easings = curves->at(prop);
  return easings.contains(frame) ? &easings.at(frame) : nullptr;
}

// The pointer leads into the list itself, so it is lost when the list grows or is replaced.
SimpleAnimationDataPair* FindPair(Variables& pairs, std::string_view key) {
  const auto found = std::ranges::find(pairs, key, &SimpleAnimationDataPair::key);
  return found == pairs.end() ? nullptr : &*found;
}

}  // namespace

void KeptTransformValue::UpdateValue(const rt::Ref<rt::Transform>& transform, int parts) {
  if (parts & Position) position = transform->GetLocalPosition();
  if (parts & Rotation) rotation = transform->GetLocalRotation();
  if (parts & Scale) scale = transform->GetLocalScale();
}

KeptTransformValue KeptTransformValue::GetWayTo(const rt::Ref<rt::Transform>& transform) const {
  KeptTransformValue way;
  way.position = transform->GetLocalPosition() - position;
  way.scale = transform->GetLocalScale() - scale;
  // Rotations do not commute: this way is defined so that pose * way gives the transform's
  // rotation. GoBack must therefore multiply by the inverse on the right.
  way.rotation = rotation.Inverse() * transform->GetLocalRotation();
  return way;
}

void KeptTransformValue::GoBack(const KeptTransformValue& way) {
  position -= way.position;
  scale -= way.scale;
  rotation = rotation * way.rotation.Inverse();
}

// An empty box tells ApplyTrack to write absolute values. Size ignores the flags and gets the
// pose's scale as its base in any case.
rt::Box KeptTransformValue::GetProp(SimpleAnimationProps prop, KeepType keepType) const {
  if (prop == SimpleAnimationProps::Position && (keepType & Position)) return position;
  if (prop == SimpleAnimationProps::Rotation && (keepType & Rotation)) return rotation.GetEulerAngles();
  if (prop == SimpleAnimationProps::Scale && (keepType & Scale)) return scale;
  if (prop == SimpleAnimationProps::Size) return scale;
  return {};
}

float SimpleAnimation::GetNormalizedTime() const {
  if (!_data || _data->length == 0 || _data->frameRate == 0) return 0;
  // Index 15 of an animation with length 1 and frame rate 30 gives 0.5. The index also counts up
  // in reverse, so this is the share of the play that is done, not the place in the animation.
  return float(_currentIndex) / _data->length / float(_data->frameRate);
}

void SimpleAnimation::Play(const std::string& animationName, const std::string& groupName, rt::Action<> onComplete,
                           bool reversePlay) {
  Play(animationName, MakeOptions(std::move(onComplete), reversePlay), groupName);
}

void SimpleAnimation::Play(const std::string& animationName, Options options, const std::string& animGroupName) {
  Play(SimpleAnimationDatabase::Find(animationName, animGroupName), std::move(options));
}

void SimpleAnimation::Play(Data data, rt::Action<> onComplete, bool reversePlay) {
  Play(std::move(data), MakeOptions(std::move(onComplete), reversePlay));
}

void SimpleAnimation::Play(Data data, Options options) {
  Require(options);
  // Nothing else is touched here: an animation that is already playing goes on, with its own
  // callback still pending.
  if (!data) return TryInvoke(options->onComplete);
  // Stop resets the index, so it is left out for the same animation, which is to go on from where
  // it stands.
  if (!(data == _data)) Stop();
  SetData(std::move(data), true);
  // Has to follow SetData, because new variables are combined with those of `_data`, which may not
  // be null.
  TakeSettings(*options);
  Play(options->onComplete, options->reversePlay);
}

void SimpleAnimation::TakeSettings(const PlayOptions& options) {
  if (options.variables) {
    customVars = *options.variables;
    CombineVariables();
  }
  loop = options.loop.value_or(loop);
  ignoreTimeScale = options.ignoreTimeScale.value_or(ignoreTimeScale);
  speedOverride = options.speedOverride.value_or(speedOverride);
  updateType = options.updateType.value_or(updateType);
  // None counts as not set, so options can choose other flags but cannot switch the player back to
  // absolute values.
  if (options.keepTransformValue) keepTransformValue = options.keepTransformValue;
}

void SimpleAnimation::Play(rt::Action<> onComplete, bool reversePlay) {
  const Player self(this);
  if (!self) return;  // A callback that it kept would be waited for without end.
  if (!_data) throw rt::InvalidOperationException("There is no animation to play.");
  if (_data->frameRate <= 0) throw rt::InvalidOperationException("An animation needs a positive frame rate.");
  RequireCurves();
  // The earlier callback dies last: whoever waited for it may come back to this player.
  const rt::Action<> replaced = std::exchange(_simpleComplete, std::move(onComplete));
  // At rest it stands at the beginning of either direction.
  const bool isUnderWay = _isPlaying || _currentIndex > 0;
  if (std::exchange(_isReversePlay, reversePlay) != reversePlay && isUnderWay) {
    const int last = _data->GetFramesTotal() - 1;
    // Mirrors the index so that the same frame stays in view: with 11 frames, index 3 forward
    // becomes 7 in reverse, and 10 - 7 is frame 3 again. The cap at last - 1 leaves one step to
    // go, since Advance increments before it tests for the end; the outer max covers animations
    // too short for that.
    _currentIndex = std::max(0, std::min(last - _currentIndex, last - 1));
  }
  // Set before the frame is shown, so that a frame listener that pauses or stops the player has
  // the last word.
  _isPlaying = true;
  _nextFrameTimeLeft = 1 / float(_data->frameRate);
  ApplyCurrentFrame();
}

Player SimpleAnimation::Play(rt::Ref<rt::SceneObject> sceneObject, const std::string& animationName,
                             const std::string& groupName, bool reversePlay, rt::Action<> onComplete) {
  return Play(std::move(sceneObject), animationName, MakeOptions(std::move(onComplete), reversePlay), groupName);
}

Player SimpleAnimation::Play(rt::Ref<rt::SceneObject> sceneObject, const std::string& animationName, Options options,
                             const std::string& animGroupName) {
  Require(options);
  const std::vector<Player> players = sceneObject->GetComponents<SimpleAnimation>();
  const auto first = [&](auto fits) {
    const auto found = std::ranges::find_if(players, fits);
    return found == players.end() ? Player() : *found;
  };
  // A locked player qualifies here too, since it keeps the animation it has. A match also means
  // that its `_data` is not null, which TakeSettings needs.
  Player chosen = first([&](const Player& player) { return player->GetAnimName() == animationName; });
  if (chosen) {
    chosen->TakeSettings(*options);
    chosen->Play(options->onComplete, options->reversePlay);
  } else {
    chosen = first([](const Player& player) { return !player->lockData; });
    if (!chosen) chosen = sceneObject->AddComponent<SimpleAnimation>();
    const Data data = SimpleAnimationDatabase::Find(animationName, animGroupName);
    if (!data) return nullptr;
    chosen->Play(data, options);
  }
  // Runs after the chosen player has started. Players that are paused are left alone, and their
  // callbacks stay pending.
  for (const Player& other : players) {
    if (other != chosen && other->_isPlaying) other->Stop(true);
  }
  return chosen;
}

rt::Task<> SimpleAnimation::PlayAsync(std::string animationName, std::string groupName, rt::Action<> onComplete,
                                      bool reversePlay) {
  return PlayAsync(std::move(animationName), MakeOptions(std::move(onComplete), reversePlay), std::move(groupName));
}

rt::Task<> SimpleAnimation::PlayAsync(std::string animationName, Options options, std::string animGroupName) {
  co_await Watch(options, [&] { Play(animationName, options, animGroupName); });
}

rt::Task<> SimpleAnimation::PlayAsync(Data data, rt::Action<> onComplete, bool reversePlay) {
  return PlayAsync(std::move(data), MakeOptions(std::move(onComplete), reversePlay));
}

rt::Task<> SimpleAnimation::PlayAsync(Data data, Options options) {
  co_await Watch(options, [&] { Play(data, options); });
}

rt::Task<> SimpleAnimation::PlayAsync(rt::Action<> onComplete, bool reversePlay) {
  const Options options = MakeOptions(std::move(onComplete), reversePlay);
  // The callback is read from the options inside the lambda, where Watch has wrapped it. Passing
  // the original would start the play without anything to end the task.
  co_await Watch(options, [&] { Play(options->onComplete, reversePlay); });
}

rt::Task<Player> SimpleAnimation::PlayAsync(rt::Ref<rt::SceneObject> sceneObject, std::string animationName,
                                            std::string groupName, bool reversePlay, rt::Action<> onComplete) {
  return PlayAsync(std::move(sceneObject), std::move(animationName), MakeOptions(std::move(onComplete), reversePlay),
                   std::move(groupName));
}

rt::Task<Player> SimpleAnimation::PlayAsync(rt::Ref<rt::SceneObject> sceneObject, std::string animationName,
                                            Options options, std::string animGroupName) {
  Player player;
  const rt::Task<> done = Watch(options, [&] { player = Play(sceneObject, animationName, options, animGroupName); });
  // If the animation was not found, no player took the callback and the task is already cancelled,
  // so the caller gets null instead. A player that has already finished needs no waiting either.
  if (player && player->_isPlaying) co_await done;
  co_return player;
}

void SimpleAnimation::AddFrameEvent(FrameListener listener) {
  if (listener) FrameEvent.push_back(std::move(listener));
}

// The object keeps the look of the last frame shown; just the index returns to 0.
void SimpleAnimation::Stop(bool callCompleteEvent) {
  const Player self(this);
  _isPlaying = false;
  _currentIndex = 0;
  if (callCompleteEvent) OnComplete();
}

void SimpleAnimation::ReStart(bool callCompleteEvent) {
  const Player self(this);
  Stop(callCompleteEvent);
  // Plays forward whatever the earlier direction was. A callback that Stop left pending is
  // replaced by an empty one here, which cancels a task that waits for it.
  if (self) Play();
}

void SimpleAnimation::OnComplete() {
  // Taken first, for a listener may start the next play with a callback of its own.
  const rt::Action<> callback = std::exchange(_simpleComplete, nullptr);
  Complete.Raise(Player(this));
  TryInvoke(callback);
}

void SimpleAnimation::TryInvoke(const rt::Action<>& callback) {
  if (callback) rt::Guarded(callback);
}

// A null argument leaves the present animation in place. `_data` is set before Generate is called,
// because the queued result is accepted only if it still matches.
bool SimpleAnimation::SetData(Data data, bool curveCacheQuickGen) {
  if (!data) return false;
  _curveCache = curveCacheQuickGen ? std::make_shared<CurveMap>(SimpleAnimationCurveGen::QuickGen(data)) : nullptr;
  _data = data;
  CombineVariables();
  if (curveCacheQuickGen) return true;
  // The weak reference keeps the queue from holding the player alive until its turn comes.
  SimpleAnimationCurveGen::Generate(data, [weak = rt::WeakRef<SimpleAnimation>(this), data](const CurveMap& curves) {
    // By now the player may have another animation.
    if (const Player self = weak.Lock(); self && self->_data == data)
      self->_curveCache = std::make_shared<CurveMap>(curves);
  });
  return true;
}

// Fills the gap while the queued curves are pending; a result that arrives later simply replaces
// these.
void SimpleAnimation::RequireCurves() {
  if (!_curveCache) _curveCache = std::make_shared<CurveMap>(SimpleAnimationCurveGen::QuickGen(_data));
}

void SimpleAnimation::CombineVariables() {
  // Works on a copy, so overrides and additions do not reach the animation's own list.
  _combinedVars = _data->varList;
  for (const SimpleAnimationDataPair& custom : customVars) {
    if (SimpleAnimationDataPair* own = FindPair(_combinedVars, custom.key))
      own->value = custom.value;
    else
      _combinedVars.push_back(custom);
  }
  _events.clear();
  for (const auto& [key, value] : _combinedVars) {
    if (key.size() < 2 || key[0] != '@') continue;
    std::string name = key.substr(1);
    // A variable "@land" with value 12.7 becomes the event "land" at frame 12. The first of
    // several equal names wins. Values of 2e9 or more in size, and NaN, become -1, as converting
    // them to int could go out of range.
    if (std::ranges::count(_events, name, &Events::value_type::first) == 0)
      _events.emplace_back(std::move(name), std::abs(value) < 2e9f ? int(value) : -1);
  }
}

int SimpleAnimation::GetEventFrameIndex(std::string_view eventName) const {
  const auto found = std::ranges::find(_events, eventName, &Events::value_type::first);
  return found == _events.end() ? -1 : found->second;
}

// A change to a combined variable shows from the next frame applied, but `_events` is rebuilt only
// by CombineVariables, so moving an "@" variable this way does not move its event. With
// `originOnly` the pointer leads into the animation's data, and a change waits for the next
// combining.
SimpleAnimationDataPair* SimpleAnimation::GetVariable(std::string_view key, bool originOnly) {
  if (!originOnly) return FindPair(_combinedVars, key);
  return _data ? FindPair(_data->varList, key) : nullptr;
}

void SimpleAnimation::OnCreated() {
  // Without an animation there is neither a button listener nor a Created trigger, as Play would
  // throw.
  if (!SetData(_data, false)) return;
  if (const auto button = GetComponent<rt::Button>(); button && triggerType == TriggerType::ButtonClick)
    button->onClick->AddListener({rt::WeakRef<SimpleAnimation>(this), &SimpleAnimation::OnButtonClick});
  Trigger(TriggerType::Created);
}

void SimpleAnimation::Rest(bool forGood) {
  Behaviour::Rest(forGood);
  if (!forGood) return;
  _isPlaying = false;
  Complete.Clear();
  FrameEvent.clear();
  // Dropping the callback cancels a task that still waits for it. When the rest is not for good,
  // the play and its listeners are kept.
  _simpleComplete = nullptr;
}

void SimpleAnimation::Trigger(TriggerType cause) {
  if (cause == triggerType && Player(this)) Play(rt::Action<>(), reversePlayWhenTriggered);
}

void SimpleAnimation::Advance(UpdateType phase) {
  if (phase != updateType || !_isPlaying || !_data) return;
  const Player self(this);
  // Not left to the queue: another player of this animation may have taken this one's item from it.
  RequireCurves();
  // A speed of 0 holds the current frame, and a negative one pushes the next frame further away;
  // neither plays backwards.
  _nextFrameTimeLeft -= speedOverride * GetElapsed(phase, ignoreTimeScale);
  for (int made = 0; _isPlaying && _nextFrameTimeLeft <= rt::Time::kTolerance; ++made) {
    if (made == kMostFramesPerStep) {
      _nextFrameTimeLeft = 0;
      return;
    }
    // Adding to the remainder keeps the average rate exact. At 10 frames per second with 0.1 left,
    // a step of 0.25 gives -0.15, then -0.05, then 0.05: two frames, and half a frame's time is
    // carried over.
    _nextFrameTimeLeft += 1 / float(_data->frameRate);
    ++_currentIndex;
    ApplyCurrentFrame();
    // A listener may have destroyed the player or set it back to the start. Then the loop
    // condition decides whether there is more to do.
    if (!self || _currentIndex < _data->GetFramesTotal() - 1) continue;
    if (!loop) return Stop(true);
    // Frame 0 is not shown again: the last frame takes its place and the next one shown is 1. A
    // loop of 11 frames thus repeats after 10, which suits animations whose ends match.
    _currentIndex = 0;
  }
}

void SimpleAnimation::ApplyCurrentFrame() {
  // Holds the curves while they are read, since applying a frame can lead to SetData, which
  // replaces `_curveCache`.
  const std::shared_ptr<const CurveMap> curves = _curveCache;
  const int frame = _isReversePlay ? _data->GetFramesTotal() - 1 - _currentIndex : _currentIndex;
  ApplyAnimation(frame, _data, &_combinedVars, curves.get(), _events);
}

// Animation and events come by value because a listener may give the player another animation
// while they are still in use.
void SimpleAnimation::ApplyAnimation(int frameIndex, Data data, const Variables* varList, const CurveMap* curveCache,
                                     Events events) {
  const Player self(this);
  for (size_t i = 0; self && i < data->frames.size(); ++i)
    ApplyTrack(data->frames[i], frameIndex, varList ? *varList : data->varList, curveCache);
  for (const auto& [name, frame] : events) {
    if (frame != frameIndex) continue;
    // Goes through a copy, as a listener may add or remove listeners.
    for (const FrameListener& listener : std::vector(FrameEvent)) listener(self, name, frame);
  }
}

void SimpleAnimation::ApplyTrack(const SimpleAnimationFrameList& track, int frame, const Variables& vars,
                                 const CurveMap* curves) {
  const auto& keys = track.Items;
  if (keys.empty()) return;
  const ISimpleAnimationProperty& property = *SimpleAnimationPropertyMapping::GetMappings().at(track.propName);
  const rt::Ref<rt::SceneObject>& object = GetSceneObject();
  const rt::Ref<rt::Transform> transform = GetTransform();
  KeptTransformValue pose;
  pose.UpdateValue(transform);
  // The pose is worked out anew from where the object is now, so outside moves carry over. An
  // object at x 5 with a way of 2 has its pose at 3; a relative value of 4 puts it at 7 and the
  // way becomes 4. If something then moves it to 8, the pose follows to 4.
  pose.GoBack(_way);
  const rt::Box base = pose.GetProp(track.propName, keepTransformValue);
  const auto apply = [&](const auto&... value) {
    base.IsEmpty() ? property.ApplyTo(object, value...) : property.ApplyTo(object, base, value...);
    // An absolute value begins a new pose. The flags are numbered like the properties.
    if (base.IsEmpty()) pose.UpdateValue(transform, 1 << int(track.propName));
    _way = pose.GetWayTo(transform);
  };

  // Relies on keys in ascending order of frame. Before the first key and after the last, the
  // nearest key's value holds.
  const auto next = std::ranges::find_if(keys, [&](const auto& key) { return key.frameIndex >= frame; });
  if (next == keys.end() || next == keys.begin() || next->frameIndex == frame)
    return apply(property.GetValue((next == keys.end() ? keys.back() : *next).rawValue, vars));
  const auto prev = next - 1;
  // Between keys at 10 and 20, frame 14 gives 0.4. The 64-bit differences cannot overflow, and the
  // divisor is above zero because `prev` lies before `frame` and `next` after it.
  const float u = float(int64_t(frame) - prev->frameIndex) / float(int64_t(next->frameIndex) - prev->frameIndex);
  const EasingSamples* samples = FindSamples(curves, track.propName, prev->frameIndex);
  apply(property.GetValue(prev->rawValue, vars), property.GetValue(next->rawValue, vars),
        samples ? Ease(*samples, u) : u);
}

}  // namespace Kestrum::Nimbo::SimpleAnim
