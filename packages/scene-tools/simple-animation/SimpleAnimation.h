#pragma once
#include "engine/core/Event.h"
#include "engine/scene/Behaviour.h"
#include "engine/tasks/Task.h"
#include "engine/ui/events/Handlers.h"
#include "scene-tools/simple-animation/SimpleAnimationData.h"

namespace Kestrum::Nimbo::SimpleAnim {

// What starts a player by itself.
enum class TriggerType { Manual, PointerDown, PointerClick, ButtonClick, Created, Enabled };
RT_ENUM(TriggerType, Manual, PointerDown, PointerClick, ButtonClick, Created, Enabled)

// A pose within the parent, which may move and turn, or the way from one pose to another.
class KeptTransformValue {
 public:
  RT_RECORD(KeptTransformValue)
  // Flags, which may be combined.
  enum KeepType : int { None = 0, Position = 1, Rotation = 2, Scale = 4 };
  RT_NESTED_ENUM(KeepType, None, Position, Rotation, Scale)

  void UpdateValue(const rt::Ref<rt::Transform>& transform, int parts = Position | Rotation | Scale);
  // Returns how far the transform is from this pose.
  KeptTransformValue GetWayTo(const rt::Ref<rt::Transform>& transform) const;
  // Moves the pose back by such a way.
  void GoBack(const KeptTransformValue& way);
  // Returns what a relative value of this property counts from, or none where the flags leave values absolute.
  rt::Box GetProp(SimpleAnimationProps prop, KeepType keepType) const;

 private:
  rt::Vector3 position, scale;
  rt::Quaternion rotation = rt::Quaternion::Identity();
};

class PlayOptions;

// Plays one animation on its object, in whole frames of the animation's own rate. For the main thread.
//
// What `keepTransformValue` names counts from the object's pose, which is moved along with it; scales are added too,
// not multiplied. An object that has come to rest beside its pose is copied with that distance, and its next play
// begins from the pose.
//
//   SimpleAnimationDatabase::Load(json, "pond");
//   frog->AddComponent<SimpleAnimation>()->keepTransformValue = KeptTransformValue::Position;
//   co_await SimpleAnimation::PlayAsync(frog, "Hop");
//
// Without `keepTransformValue` the frog jumps to its parent's origin, where the animation is.
class SimpleAnimation : public rt::Behaviour, public rt::IPointerDownHandler, public rt::IPointerClickHandler {
  RT_OBJECT(SimpleAnimation)
  enum class UpdateType { NormalUpdate, FixedStepUpdate, LateStepUpdate };
  RT_NESTED_ENUM(UpdateType, NormalUpdate, FixedStepUpdate, LateStepUpdate)
  using Player = rt::Ref<SimpleAnimation>;
  using Data = rt::Ref<SimpleAnimationData>;
  using Options = rt::Ref<PlayOptions>;
  using Events = std::vector<std::pair<std::string, int>>;  // names and frames

  bool loop = false;
  TriggerType triggerType = TriggerType::Manual;
  UpdateType updateType = UpdateType::NormalUpdate;
  bool ignoreTimeScale = false;
  bool reversePlayWhenTriggered = false;
  // The static Play never gives this player another animation.
  bool lockData = false;
  KeptTransformValue::KeepType keepTransformValue = KeptTransformValue::None;
  float speedOverride = 1;
  // These override and extend the animation's variables, from the next SetData on.
  Variables customVars;

  // The player is at rest by then, so a listener may start it anew.
  rt::Event<const Player&> Complete;
  // Listeners get the event's name and frame. What one throws ends the step, and reaches whoever caused it.
  using FrameListener = rt::Action<const Player&, const std::string&, int>;
  void AddFrameEvent(FrameListener listener);
  void RemoveFrameEvent(const FrameListener& listener) { std::erase(FrameEvent, listener); }

  std::optional<std::string> GetAnimName() const { return _data ? _data->name : std::nullopt; }
  const Data& GetData() const { return _data; }
  bool GetIsPlaying() const { return _isPlaying; }
  // Counts from 0 in both directions.
  int GetCurrentFrameIndex() const { return _currentIndex; }
  float GetNormalizedTime() const;

  // Another animation begins at its beginning. The same one goes on from the present position, also when it is turned
  // round. The callback of an earlier play is replaced. An animation that is not found, or none, completes at once. One
  // whose frame rate is not positive throws InvalidOperationException.
  void Play(const std::string& animationName, const std::string& groupName = {}, rt::Action<> onComplete = nullptr,
            bool reversePlay = false);
  void Play(const std::string& animationName, Options options, const std::string& animGroupName = {});
  void Play(Data data, rt::Action<> onComplete = nullptr, bool reversePlay = false);
  void Play(Data data, Options options);
  // Plays the present animation; without one it throws InvalidOperationException.
  void Play(rt::Action<> onComplete = nullptr, bool reversePlay = false);
  // These end after the callback; they are cancelled when another play replaces it or the player is destroyed.
  rt::Task<> PlayAsync(std::string animationName, std::string groupName = {}, rt::Action<> onComplete = nullptr,
                       bool reversePlay = false);
  rt::Task<> PlayAsync(std::string animationName, Options options, std::string animGroupName = {});
  rt::Task<> PlayAsync(Data data, rt::Action<> onComplete = nullptr, bool reversePlay = false);
  rt::Task<> PlayAsync(Data data, Options options);
  rt::Task<> PlayAsync(rt::Action<> onComplete = nullptr, bool reversePlay = false);

  // These start the object's player that has this animation already, with its settings as they are; else they give it
  // to the first that is not locked, or to a new one. The object's other players complete. An animation that is not
  // found gives none, and no callback.
  static Player Play(rt::Ref<rt::SceneObject> sceneObject, const std::string& animationName,
                     const std::string& groupName = {}, bool reversePlay = false, rt::Action<> onComplete = nullptr);
  static Player Play(rt::Ref<rt::SceneObject> sceneObject, const std::string& animationName, Options options,
                     const std::string& animGroupName = {});
  static rt::Task<Player> PlayAsync(rt::Ref<rt::SceneObject> sceneObject, std::string animationName,
                                    std::string groupName = {}, bool reversePlay = false,
                                    rt::Action<> onComplete = nullptr);
  static rt::Task<Player> PlayAsync(rt::Ref<rt::SceneObject> sceneObject, std::string animationName, Options options,
                                    std::string animGroupName = {});

  void Pause() { _isPlaying = false; }
  // Without the completion, the callback of the play stays pending.
  void Stop(bool callCompleteEvent = false);
  void ReStart(bool callCompleteEvent = false);
  // Returns false for none. Without `curveCacheQuickGen` the easing is worked out through the queue.
  bool SetData(Data data, bool curveCacheQuickGen = false);
  // Shows one frame of any animation and raises its events. Without `varList` the animation's own variables count;
  // without `curveCache` keys blend evenly.
  void ApplyAnimation(int frameIndex, Data data, const Variables* varList, const CurveMap* curveCache, Events events);
  // Returns -1 for an unknown event.
  int GetEventFrameIndex(std::string_view eventName) const;
  // Returns the variable as it is played with, or the animation's own, or null. It is good until the next SetData.
  SimpleAnimationDataPair* GetVariable(std::string_view key, bool originOnly = false);
  // Takes the present pose as the base of relative values. It is needed only after a toy that rests beside its pose was
  // placed anew: whoever moves an object moves its pose along.
  void KeepTransformValue() { _way = {}; }

  void OnPointerDown(const rt::Ref<rt::PointerEventData>&) override { Trigger(TriggerType::PointerDown); }
  void OnPointerClick(const rt::Ref<rt::PointerEventData>&) override { Trigger(TriggerType::PointerClick); }

 protected:
  virtual void OnComplete();
  static void TryInvoke(const rt::Action<>& callback);

  void OnCreated() override;
  void OnEnabled() override { Trigger(TriggerType::Enabled); }
  void Rest(bool forGood) override;
  void OnFrame() override { Advance(UpdateType::NormalUpdate); }
  void OnPhysicsStep() override { Advance(UpdateType::FixedStepUpdate); }
  void OnLateFrame() override { Advance(UpdateType::LateStepUpdate); }

 private:
  void OnButtonClick() { Trigger(TriggerType::ButtonClick); }
  void Trigger(TriggerType cause);
  void Advance(UpdateType phase);
  void ApplyCurrentFrame();
  void ApplyTrack(const SimpleAnimationFrameList& track, int frame, const Variables& vars, const CurveMap* curves);
  void RequireCurves();
  void TakeSettings(const PlayOptions& options);
  void CombineVariables();

  Data _data;
  // How far the relative values have led the object from its pose. That is all that is known of the pose.
  KeptTransformValue _way;
  int _currentIndex = 0;
  float _nextFrameTimeLeft = 0;
  bool _isPlaying = false, _isReversePlay = false;
  Variables _combinedVars;
  Events _events;
  std::shared_ptr<const CurveMap> _curveCache = std::make_shared<CurveMap>();  // null while it is queued
  rt::Action<> _simpleComplete;
  std::vector<FrameListener> FrameEvent;
};

// What is set here replaces the player's own setting, also for later plays.
class PlayOptions : public rt::Object {
  RT_OBJECT(PlayOptions)
  std::optional<Variables> variables;
  std::optional<bool> loop, ignoreTimeScale;
  bool reversePlay = false;
  std::optional<float> speedOverride;
  std::optional<SimpleAnimation::UpdateType> updateType;
  rt::Action<> onComplete;
  KeptTransformValue::KeepType keepTransformValue = KeptTransformValue::None;
};

}  // namespace Kestrum::Nimbo::SimpleAnim
