#include "games-2d/animation/AnimatorExtension.h"

#include "engine/core/Log.h"
#include "engine/core/StateReset.h"
#include "engine/core/TakeOut.h"
#include "engine/core/text/Format.h"
#include "engine/lua/LuaExport.h"
#include "engine/scene/SceneManager.h"
#include "foundation/ksjson/KSJson.h"
#include "games-2d/animation/AnimationPlayable.h"
#include "services-2d/log/LogManager.h"

namespace Kestrum::Modules::Animators {

RT_CLASS(AnimationEventListener, RT_BASES(rt::Behaviour), RT_FIELD(Times), RT_FIELD(ClipNames), RT_STATIC_FIELD(clips),
         RT_METHOD(Once), RT_METHOD(DoAction), RT_METHOD(DoStringAction));
RT_CLASS(AnimEventListener, RT_BASES(rt::Behaviour), RT_METHOD(OnAnimEvent));

}  // namespace Kestrum::Modules::Animators

using Functions = Kestrum::Modules::Animators::AnimatorExtension;
using Text = const std::string&;
using Times = std::optional<int>;
using Flag = std::optional<bool>;
// What scripts call AddAnimationEvent, also as a method of the animator. They may leave out the last arguments.
static Functions::Listener AddCall(Functions::Animator animator, Text clip, float time, rt::Action<> call, Times times,
                                   Flag overwrites) {
  return Functions::AddAnimationEvent(animator, clip, time, call, times.value_or(-1), overwrites.value_or(true));
}
static Functions::Listener AddTextCall(Functions::Animator animator, Text clip, float time,
                                       Functions::StringAction call, Text text, Times times, Flag overwrites) {
  return Functions::AddAnimationEvent(animator, clip, time, call, text, times.value_or(-1), overwrites.value_or(true));
}
static void AddMethodCall(Functions::Animator animator, Text clip, Text method, std::optional<float> time,
                          std::optional<std::string> text) {
  Functions::AddAnimationEvent(animator, clip, method, time.value_or(0), text.value_or(""));
}
RT_LUA(rt::Animator, RT_EXTENSION(AddAnimationEvent, &AddCall), RT_EXTENSION(AddAnimationEvent, &AddTextCall),
       RT_EXTENSION(AddAnimationEvent, &AddMethodCall));
RT_LUA_FUNCTIONS(Kestrum::Modules::Animators::AnimatorExtension, RT_FUNCTION(AddAnimationEvent, &AddCall),
                 RT_FUNCTION(AddAnimationEvent, &AddTextCall), RT_FUNCTION(AddAnimationEvent, &AddMethodCall),
                 RT_FUNCTION(hasEventInClipNameAndTime, &Functions::hasEventInClipNameAndTime));
RT_LUA(rt::AnimationClip, RT_EXTENSION(UnSubscription, &Functions::UnSubscription));
RT_LUA_ONLY(Kestrum::Modules::Animators::AnimationEventListener, "Times ClipNames clips Once", RT_FIELD(Action),
            RT_FIELD(StringAction));

namespace Kestrum::Modules::Animators {

std::vector<rt::Ref<rt::AnimationClip>> AnimationEventListener::clips;

namespace {

using AnimationPlayable::MainAnimationPlayableController;

constexpr float kLastProgress = 0.999f;

// Runs when a scene goes. Clips that no figure plays any more may be used again without the scripts that listened.
void ForgetClips(const rt::Ref<rt::Scene>&) {
  std::vector<rt::Ref<rt::AnimationClip>> used;
  for (const auto& animator : rt::SceneManager::FindComponents<rt::Animator>(true))
    std::ranges::copy(AnimatorExtension::GetClips(animator), std::back_inserter(used));
  const auto unused =
      rt::TakeOut(AnimationEventListener::clips, [&](const auto& clip) { return std::ranges::count(used, clip) == 0; });
  for (const auto& clip : unused) AnimatorExtension::UnSubscription(clip);
  if (AnimationEventListener::clips.empty()) rt::SceneManager::SceneUnloaded.Remove(&ForgetClips);
}

// Runs when a listener hears its last. Other figures may listen to the same moment.
void ForgetMoment(const AnimationEventListener& leaving) {
  for (const auto& other : rt::SceneManager::FindComponents<AnimationEventListener>(true))
    if (other->moment == leaving.moment && !other->IsOver() && other.Get() != &leaving) return;
  for (const auto& clip : AnimationEventListener::clips) {
    if (!clip) continue;
    std::erase_if(clip->events, [&](const rt::AnimationEvent& event) {
      return event.intParameter == leaving.moment &&
             (event.functionName == "DoAction" || event.functionName == "DoStringAction");
    });
  }
}

const rt::StateReset reset([] {
  rt::SceneManager::SceneUnloaded.Remove(&ForgetClips);
  std::exchange(AnimationEventListener::clips, {});
});

template <class Clips>
rt::Ref<rt::AnimationClip> FindByName(const Clips& clips, const std::string& name) {
  for (const auto& clip : clips) {
    if (clip && clip->GetName() == name) return clip;
  }
  return nullptr;
}

// A playable controller loads the clip if need be. Its clips also have names of their own.
rt::Ref<rt::AnimationClip> FindClip(const rt::Ref<rt::Animator>& animator, const std::string& name) {
  const auto controller = AnimatorExtension::GetAnimationPlayableController(animator);
  const auto player = controller ? controller->playAnimationPlayable : nullptr;
  const auto clip = player ? player->GetClip(name) : nullptr;
  return clip ? clip : FindByName(AnimatorExtension::GetClips(animator), name);
}

std::vector<rt::Ref<rt::AnimationClip>> GetPlaying(const rt::Ref<rt::Animator>& animator, int layer) {
  std::vector<rt::Ref<rt::AnimationClip>> clips;
  for (const rt::AnimatorClipInfo& info : animator->GetCurrentClips(layer)) clips.push_back(info.clip);
  return clips;
}

void LogMissing(const std::string& name) {
  Log::LogManager::GetLogger("AnimatorExtension")->Error("找不到该动画：" + name);
}

// Returns one that calls both.
template <class... A>
rt::Action<A...> Combine(const rt::Action<A...>& first, const rt::Action<A...>& second) {
  if (!first || !second) return first ? first : second;
  return [first, second](A... arguments) {
    first(arguments...);
    second(arguments...);
  };
}

rt::AnimationEvent* FindEvent(const rt::Ref<rt::AnimationClip>& clip, float time, const std::string& name) {
  if (!clip) return nullptr;
  const auto found = std::ranges::find_if(
      clip->events, [&](const rt::AnimationEvent& event) { return event.time == time && event.functionName == name; });
  return found == clip->events.end() ? nullptr : &*found;
}

// Adds the moment to the clip, unless it is there, and the action to its listener.
template <class Action>
AnimatorExtension::Listener Listen(AnimatorExtension::Animator animator, const std::string& clipName,
                                   const rt::AnimationEvent& asked, Action AnimationEventListener::*place,
                                   const Action& action, int times, bool overwrites) {
  AnimatorExtension::AddAnimationEvent(animator, clipName, asked.functionName, asked.time, asked.stringParameter);
  const auto clip = FindClip(animator, clipName);
  rt::AnimationEvent* event = FindEvent(clip, asked.time, asked.functionName);
  static int lastMoment = 0;
  const int moment = event && event->intParameter ? event->intParameter : ++lastMoment;
  if (event) event->intParameter = moment;
  const auto& object = animator->GetSceneObject();
  const auto all = object->GetComponents<AnimationEventListener>();
  const auto found =
      std::ranges::find_if(all, [&](const auto& each) { return each->moment == moment && !each->IsOver(); });
  const auto listener = found == all.end() ? object->AddComponent<AnimationEventListener>() : *found;
  listener->moment = moment;
  listener->Renew(times);
  Action& present = listener.Get()->*place;
  present = overwrites ? action : Combine(present, action);
  return listener;
}

}  // namespace

// ---- AnimationEventListener

void AnimationEventListener::OnCreated() {
  _animator = GetComponent<rt::Animator>();
  rt::SceneManager::SceneUnloaded.Remove(&ForgetClips);
  rt::SceneManager::SceneUnloaded.Add(&ForgetClips);
}

void AnimationEventListener::OnDestroyed() {
  Action = nullptr;
  StringAction = nullptr;
}

void AnimationEventListener::DoAction(const rt::AnimationEvent& event) {
  const rt::Ref self(this);
  if (event.intParameter != moment) return;
  if (const auto action = Action) Count([&] { action(); });
}

void AnimationEventListener::DoStringAction(const rt::AnimationEvent& event) {
  const rt::Ref self(this);
  const auto action = StringAction;
  if (event.intParameter != moment || !action || !_animator) return;
  const std::string parameter = event.stringParameter;
  const auto info = Brio::KSJson::DeserializeSafeMode(parameter);
  const auto members = info ? info->AsDictionary() : nullptr;
  if (!members || !members->contains("animationName") || !members->at("animationName")) return;
  const std::string name = members->at("animationName")->AsString().value_or("");
  if (!FindClip(_animator, name)) return;
  Count([&] { action(parameter); });
}

void AnimationEventListener::Renew(int times) {
  Times = times;
  _isRenewed = true;
}

// Makes the call, unless the last one was made.
template <class Call>
void AnimationEventListener::Count(Call call) {
  if (_isOver) return;
  _isRenewed = false;
  if (Times == 1) ForgetMoment(*this);
  call();
  if (_isRenewed || Times < 1 || --Times > 0) return;
  _isOver = true;
  rt::Destroy(rt::Ref(this));
}

// ---- AnimatorExtension: clips

std::vector<AnimatorExtension::Clip> AnimatorExtension::GetClips(Animator animator) {
  if (const Controller controller = GetAnimationPlayableController(animator))
    return controller->GetanimationClipsArray();
  return animator->controller ? animator->controller->GetClips() : std::vector<Clip>();
}

AnimatorExtension::Clip AnimatorExtension::GetClip(Animator animator, const std::string& clipName) {
  const Clip clip = FindClip(animator, clipName);
  if (!clip) LogMissing(clipName);
  return clip;
}

AnimatorExtension::Clip AnimatorExtension::GetClip(Animator animator, const std::string& clipName, int layerIndex) {
  const Clip clip = FindByName(GetPlaying(animator, layerIndex), clipName);
  if (!clip) LogMissing(clipName);
  return clip;
}

std::vector<rt::AnimatorClipInfo> AnimatorExtension::GetAnimatorClipInfos(Animator animator, int layerIndex) {
  return animator->GetCurrentClips(layerIndex);
}

float AnimatorExtension::GetAnimationLenghtByName(Animator animator, const std::string& name) {
  const Clip clip = FindClip(animator, name);
  return clip ? clip->length : 0;
}

bool AnimatorExtension::IsPlayAnimation(Animator animator, const std::string& name, int layerIndex) {
  return bool(FindByName(GetPlaying(animator, layerIndex), name));
}

void AnimatorExtension::GotoAndStop(Animator animator, const std::string& stateName, float progress, int layer) {
  GotoAndPlay(animator, stateName, progress, layer, 0);
}

void AnimatorExtension::GotoAndPlay(Animator animator, const std::string& stateName, float progress, int layer,
                                    float speed) {
  animator->speed = speed;
  animator->Play(stateName, layer, progress >= 1 ? kLastProgress : progress);
}

// ---- AnimatorExtension: events

AnimatorExtension::Listener AnimatorExtension::AddAnimationEvent(Animator animator, const std::string& clipName,
                                                                 float time, rt::Action<> action, int times,
                                                                 bool overwriteAction) {
  return Listen(animator, clipName, {time, "DoAction"}, &AnimationEventListener::Action, action, times,
                overwriteAction);
}

AnimatorExtension::Listener AnimatorExtension::AddAnimationEvent(Animator animator, const std::string& clipName,
                                                                 float time, StringAction action,
                                                                 const std::string& parameter, int times,
                                                                 bool overwriteAction) {
  return Listen(animator, clipName, {time, "DoStringAction", parameter}, &AnimationEventListener::StringAction, action,
                times, overwriteAction);
}

void AnimatorExtension::AddAnimationEvent(Animator animator, const std::string& clipName,
                                          const std::string& functionName, float time,
                                          const std::string& stringParameter) {
  const Clip clip = GetClip(animator, clipName);
  if (!clip) return;
  AnimationEventListener::clips.push_back(clip);
  if (!FindEvent(clip, time, functionName)) clip->AddEvent({time, functionName, stringParameter, 0, 0, true});
}

void AnimatorExtension::UnSubscription(const Clip& clip) {
  if (clip) clip->events.clear();
}

bool AnimatorExtension::hasEventInClipNameAndTime(const Clip& clip, float time, const std::string& eventName) {
  return FindEvent(clip, time, eventName);
}

// ---- AnimatorExtension: the playable controller

AnimatorExtension::Controller AnimatorExtension::AddAnimationPlayableController(Animator animator) {
  return animator->GetSceneObject()->GetOrAddComponent<MainAnimationPlayableController>();
}

AnimatorExtension::Controller AnimatorExtension::GetAnimationPlayableController(Animator animator) {
  return animator->GetComponent<MainAnimationPlayableController>();
}

void AnimatorExtension::InitGraph(Animator animator) {
  AddAnimationPlayableController(animator)->CreatePlayableGraph();
}

static void ForGraphs(AnimatorExtension::Animator animator, void (rt::PlayableGraph::*call)()) {
  const auto controller = AnimatorExtension::GetAnimationPlayableController(animator);
  if (!controller) return;
  if (controller->graph) (controller->graph.Get()->*call)();
  for (const auto& sub : std::vector(controller->subPlayableControllers)) {
    if (sub && sub->graph) (sub->graph.Get()->*call)();
  }
}

void AnimatorExtension::GraphPlay(Animator animator) { ForGraphs(animator, &rt::PlayableGraph::Play); }
void AnimatorExtension::GraphStop(Animator animator) { ForGraphs(animator, &rt::PlayableGraph::Stop); }

// ---- AnimEventListener

// Without an argument there is only "_" at the end.
static std::string KeyOf(const std::string& clipName, float time, const rt::Ref<rt::Object>& argument = nullptr) {
  const std::string key = rt::Format("{0}_{1}_", clipName, time);
  return argument.IsNull() ? key : key + std::to_string(reinterpret_cast<uintptr_t>(argument.GetObject()));
}

void AnimEventListener::AnimEvent::RemoveAllListeners() {
  m_voidEvent.Clear();
  m_objectEvent.Clear();
}

void AnimEventListener::AnimEvent::Invoke() {
  const rt::Ref self(this);
  if (!m_objectEvent.IsEmpty())
    m_objectEvent.Raise(arg0);
  else
    m_voidEvent.Raise();
}

rt::Ref<AnimEventListener> AnimEventListener::Get(const rt::Ref<rt::SceneObject>& object) {
  return object ? object->GetOrAddComponent<AnimEventListener>() : nullptr;
}

template <class Callback>
bool AnimEventListener::Add(const std::string& clipName, float time, Callback callback, rt::Ref<rt::Object> argument) {
  const std::string key = KeyOf(clipName, time, argument);
  if (eventsMap.contains(key)) {
    eventsMap.at(key)->AddListener(std::move(callback));
    return true;
  }
  const auto clip = animator ? FindClip(animator, clipName) : nullptr;
  if (!clip) {
    Log::LogManager::GetLogger<AnimEventListener>()->WarnFormat("not found animation clip #{0}# on SceneObject #{1}#",
                                                                clipName, GetName());
    return false;
  }
  const auto event = rt::New<AnimEvent>();
  event->AddListener(std::move(callback));
  event->arg0 = std::move(argument);
  event->animName = clipName;
  event->animEventname = key;
  // Other figures have the same clip, and it keeps the moments of removed callbacks.
  const rt::AnimationEvent moment{time, "OnAnimEvent", key, 0, 0, true};
  if (std::ranges::count(clip->events, moment) == 0) clip->AddEvent(moment);
  eventsMap[key] = event;
  return true;
}

bool AnimEventListener::AddEvent1(const std::string& clipName, float time, VoidDelegate callback) {
  return Add(clipName, time, std::move(callback), nullptr);
}

bool AnimEventListener::AddEvent2(const std::string& clipName, float time, ObjectDelegate callback,
                                  rt::Ref<rt::Object> argument) {
  return Add(clipName, time, std::move(callback), std::move(argument));
}

template <class Condition>
void AnimEventListener::RemoveWhere(Condition condition) {
  for (const auto& [key, event] : rt::OrderedMap(eventsMap)) {
    if (!condition(key, *event)) continue;
    event->RemoveAllListeners();
    eventsMap.erase(key);
  }
}

void AnimEventListener::RemoveEvent(const std::string& clipName) {
  RemoveWhere([&](const std::string&, const AnimEvent& event) { return event.animName == clipName; });
}

void AnimEventListener::RemoveEvent(const std::string& clipName, float time) {
  const std::string prefix = rt::Format("{0}_{1}", clipName, time);
  RemoveWhere([&](const std::string& key, const AnimEvent& event) {
    return key.starts_with(prefix) && event.animName != prefix;
  });
}

void AnimEventListener::OnAnimEvent(const rt::AnimationEvent& event) {
  const auto found = eventsMap.find(event.stringParameter);
  if (found != eventsMap.end()) rt::Ref(found->second)->Invoke();
}

void AnimEventListener::Print() const {
  for (const auto& [key, event] : eventsMap) rt::Log(rt::Format("eventName:{0}", key));
}

void AnimEventListener::OnDestroyed() {
  for (const auto& [key, event] : eventsMap) event->RemoveAllListeners();
}

}  // namespace Kestrum::Modules::Animators
