/*
 * Runs an animator's frame: picks states, moves them on, writes the mixed pose, then sends events.
 * CrossFade and ChooseNext just leave a request in a layer; StepLayer takes it up in OnLateFrame,
 * by EnterState, or else moves the layer on by Advance. Mix gathers the values of a layer's
 * playing states in numbers shared by all states that move the same target, and Apply writes them
 * or gives back the value from before. Listeners and event methods may switch the animator off or
 * ask for another state at nearly any point, so the code looks again after calling them.
 */
#include "engine/animation/Animator.h"

#include <cmath>

#include "engine/animation/internal/AnimatedPose.h"
#include "engine/core/DescribeCalls.h"
#include "engine/core/Log.h"
#include "engine/host/HostApp.h"
#include "engine/render/Renderer.h"
#include "engine/scene/content/AuthoredProperty.h"
#include "engine/scene/content/Copy.h"
#include "engine/tasks/Time.h"

namespace rt {

RT_CLASS(Animator, RT_BASES(Behaviour, ISaveCallbacks), RT_MARK(ExecutionOrder, "-30000"), RT_FIELD(controller),
         RT_FIELD(speed), RT_FIELD(cullingMode), RT_FIELD(lookAt), RT_STORED(rests),
         RT_EXTENSION(Play,
                      [](Self& self, std::string state, std::optional<int> layer, std::optional<float> normalizedTime) {
                        self.Play(state, layer.value_or(-1), normalizedTime.value_or(0));
                      }),
         RT_EXTENSION(CrossFade,
                      [](Self& self, std::string state, float share, std::optional<int> layer,
                         std::optional<float> normalizedTime) {
                        self.CrossFade(state, share, layer.value_or(-1), normalizedTime.value_or(0));
                      }),
         RT_METHOD(GetFloat), RT_METHOD(SetFloat), RT_METHOD(GetInteger), RT_METHOD(SetInteger), RT_METHOD(GetBool),
         RT_METHOD(SetBool), RT_METHOD(SetTrigger), RT_METHOD(ResetTrigger), RT_METHOD(SetLookAtPosition),
         RT_CALL(SetLookAtWeight, float), RT_METHOD(SetLookAtWeight));

namespace {

// More in one frame are left out: nobody sees them, and each has its events.
constexpr int kMostLoops = 100;
// So many states of a layer play at once when cross-fades interrupt each other.
constexpr size_t kMostFades = 8;

// The dot keeps whole names apart: "Move.Run" is within "Move", but "Movement" is not. An empty
// group holds every state.
bool IsWithin(std::string_view statePath, std::string_view group) {
  return group.empty() ||
         (statePath.starts_with(group) && (statePath.size() == group.size() || statePath[group.size()] == '.'));
}

// Makes an object of the original's actual type, so a derived behaviour stays what it is.
Ref<StateMachineBehaviour> CopyOf(const StateMachineBehaviour& original) {
  Ref<StateMachineBehaviour> copy = Cast<StateMachineBehaviour>(original.GetType().Make());
  CopyAuthoredFields(original, *copy);
  return copy;
}

// What an event hands to a method that takes one value.
std::optional<Box> ArgumentFor(const Type& wanted, const AnimationEvent& event) {
  // The type must match exactly; a method that takes a double, say, gets nothing.
  if (&wanted == &TypeOf<std::string>()) return event.stringParameter;
  if (&wanted == &TypeOf<int>()) return event.intParameter;
  if (&wanted == &TypeOf<float>()) return event.floatParameter;
  if (&wanted == &TypeOf<AnimationEvent>()) return event;
  return std::nullopt;
}

float FiniteOrZero(float value) { return std::isfinite(value) ? value : 0; }

}  // namespace

// Leaves a request that the layer takes up in its next step; a later call before then replaces it.
void Animator::CrossFade(std::string_view name, float normalizedDuration, int layer, float normalizedTime) {
  const AnimatorState* state = controller ? controller->FindState(name, layer) : nullptr;
  if (!state) return LogWarning("The animator has no state " + std::string(name), this);
  // Must come before the layer is indexed below, because it makes the layers that the controller
  // asks for.
  FollowController();
  const float length = GetCurrentState(state->layer).length;
  // A share of 0.25 fades for 0.5 seconds out of a state of 2 seconds, and for 0.25 seconds where
  // there is no length.
  const float seconds = FiniteOrZero(normalizedDuration) * (length > 0 ? length : 1);
  // A place in the clip, whichever way that is played; 0 is where it begins.
  const float place = FiniteOrZero(normalizedTime);
  // Playing::time counts what has passed, and Mix turns it round for negative speed. Place 0.25 in
  // a reversed state therefore means that 0.75 has passed already.
  _layers[state->layer].next = Request{*state, state->speed < 0 && place != 0 ? 1 - place : place, seconds};
}

const Animator::Layer* Animator::FindLayer(int layer) const {
  return layer >= 0 && layer < int(_layers.size()) ? &_layers[layer] : nullptr;
}

AnimatorStateInfo Animator::GetCurrentState(int index) const {
  AnimatorStateInfo info;
  const Layer* layer = FindLayer(index);
  const Playing* current = layer ? layer->GetCurrent() : nullptr;
  if (!current) return info;
  info.pathHash = Hash(current->state.path, index);
  info.layer = index;
  if (!current->state.clip) return info;
  info.length = current->state.clip->length;
  info.isLooping = current->state.clip->isLooping;
  // Counts whole loops too: 5 seconds into a clip of 2 seconds gives 2.5.
  if (info.length > 0) info.normalizedTime = float(current->time / info.length);
  return info;
}

std::vector<AnimatorClipInfo> Animator::GetCurrentClips(int index) const {
  std::vector<AnimatorClipInfo> clips;
  const Layer* layer = FindLayer(index);
  // What the states on top leave over for those below. Weights 1, 0.5 and 0.2 from oldest to
  // newest give shares of 0.4, 0.4 and 0.2.
  float left = 1;
  for (size_t i = layer ? layer->playing.size() : 0; i-- > 0;) {
    const Playing& playing = layer->playing[i];
    if (playing.state.clip) clips.push_back({playing.state.clip, left * playing.weight});
    left *= 1 - playing.weight;
  }
  return clips;
}

bool Animator::IsInTransition(int index) const {
  for (int i = 0; i < int(_layers.size()); ++i)
    if ((index == i || index == -1) && _layers[i].playing.size() > 1) return true;
  return false;
}

// The pointer leads into _parameters, so it holds only until another controller is followed.
AnimatorParameter* Animator::FindParameter(std::string_view name) {
  FollowController();
  auto found = std::find_if(_parameters.begin(), _parameters.end(), [&](auto& each) { return each.name == name; });
  return found == _parameters.end() ? nullptr : &*found;
}

// A parameter of the right name but another sort counts as missing.
AnimatorParameter* Animator::RequireParameter(std::string_view name, Sort sort) {
  AnimatorParameter* parameter = FindParameter(name);
  if (parameter && parameter->sort == sort) return parameter;
  LogWarning(fmt::format("The animator has no {} parameter {}", EnumName(sort), name), this);
  return nullptr;
}

double Animator::GetParameter(std::string_view name, Sort sort) {
  const AnimatorParameter* parameter = RequireParameter(name, sort);
  return parameter ? parameter->value : 0;
}

void Animator::SetParameter(std::string_view name, Sort sort, double value) {
  if (AnimatorParameter* parameter = RequireParameter(name, sort)) parameter->value = value;
}

int32_t Animator::Hash(std::string_view path, int layer) const {
  // Gives 0 while no controller is followed.
  return _followed ? AnimatorController::HashPath(_followed->GetFullPath(path, layer)) : 0;
}

void Animator::FollowController() {
  // Stands before the comparison because the same controller may have got more layers since.
  if (controller && int(_layers.size()) < controller->GetLayerCount()) _layers.resize(controller->GetLayerCount());
  if (_followed == controller) return;
  _followed = controller;
  // Only the layers are emptied. The numbers stay with their rests, so that Apply can still give
  // them back.
  for (Layer& layer : _layers) layer = {};
  _parameters = controller ? controller->parameters : std::vector<AnimatorParameter>();
}

void Animator::LetGoOfForeign() {
  // OnDisabled noted the values as it left them. A target that differs now was set by somebody
  // else, and dropping its number keeps the old rest from overwriting it.
  if (_wasOff) std::erase_if(_numbers, [](const auto& number) { return number->target.Get() != number->written; });
}

void Animator::BeforeSave() {
  LetGoOfForeign();
  _rests.clear();
  // Each rest is stored as a track with a constant curve, which carries path, component and
  // property along with the value.
  for (const auto& each : _numbers)
    if (each->rest && each->target.Exists())
      _rests.push_back({each->path, each->component, each->property, AnimationCurve::Constant(0, 1, *each->rest)});
}

void Animator::AfterLoad() {
  if (_rests.empty()) return;
  const auto clip = New<AnimationClip>();
  // GetNumber finds the targets again on this object. With their rests set, Apply either goes on
  // moving them or gives them back, as for the original.
  for (const AnimationTrack& track : std::exchange(_rests, {})) GetNumber(*clip, track)->rest = track.curve.Evaluate(0);
  OnDisabled();  // A copy wakes like one that was hidden.
}

// Drops the playing states but keeps the numbers and parameters. Once on again, a layer without a
// request begins with its first state.
void Animator::OnDisabled() {
  for (Layer& layer : _layers) layer.playing.clear();
  for (const auto& number : _numbers) number->written = number->target.Get();
  _wasOff = true;
}

bool Animator::IsSeen() const {
  auto renderers = GetComponentsInChildren<Renderer>();
  // An object without renderers counts as seen, so culling does not stop it.
  return renderers.empty() ||
         std::any_of(renderers.begin(), renderers.end(), [](auto& r) { return r->GetIsVisible(); });
}

void Animator::OnLateFrame() {
  // In a frame in which a graph gave it a clip, the states stand still.
  if (_drivenFrame == Time::GetFrameCount()) return;
  // Has to run before _wasOff is cleared, as it does nothing without that flag.
  LetGoOfForeign();
  _wasOff = false;
  FollowController();
  const bool isCulled = cullingMode != AnimatorCullingMode::AlwaysAnimate && !IsSeen();
  if (isCulled && cullingMode == AnimatorCullingMode::CullCompletely) return;

  std::vector<AnimatorParameter*> triggers;
  for (int i = 0; i < int(_layers.size()) && _followed; ++i) ChooseNext(_layers[i], i, triggers);
  // Reset after the loop over the layers, so one trigger can lead to a transition in several of
  // them.
  for (AnimatorParameter* trigger : triggers) trigger->value = 0;
  for (int i = 0; i < int(_layers.size()) && IsActiveAndEnabled(); ++i) StepLayer(_layers[i]);
  if (!IsActiveAndEnabled()) return;  // a listener has switched it off
  if (!isCulled) {
    // Mix may note present values as rests. The look-at is undone first so that its turn is not
    // among them, and laid on again over the new pose.
    lookAt.Undo();
    Apply();
    lookAt.Apply(*GetTransform());
  }
  // Events follow the pose, so their listeners find the object as it stands in this frame. This
  // runs for a culled animator as well.
  for (int i = 0; i < int(_layers.size()); ++i) {
    SendEvents(_layers[i], _layers[i].timeBefore);
    // Fetched after the events, which may have emptied the layer. A state entered in this frame
    // gets its first update in the next.
    const Playing* current = _layers[i].GetCurrent();
    if (!current || _layers[i].isFresh) continue;
    Tell(current->state, [&](StateMachineBehaviour& behaviour, const std::string&) {
      behaviour.OnStateUpdate(*this, GetCurrentState(i));
    });
  }
}

void Animator::StepLayer(Layer& layer) {
  layer.isFresh = layer.next.has_value();
  if (layer.next)
    EnterState(layer, *std::exchange(layer.next, std::nullopt));
  else
    Advance(layer, FiniteOrZero(Time::GetDeltaTime() * speed));
}

void Animator::ChooseNext(Layer& layer, int index, std::vector<AnimatorParameter*>& triggers) {
  // A request made by Play or CrossFade goes before the controller's transitions.
  if (layer.next) return;
  const Ref<AnimatorController>& rules = _followed;
  if (layer.playing.empty()) {
    auto first = std::find_if(rules->states.begin(), rules->states.end(), [&](auto& s) { return s.layer == index; });
    if (first != rules->states.end()) layer.next = Request{*first};
  }
  // While a fade runs, or nothing plays yet, transitions wait.
  if (layer.playing.size() != 1) return;
  for (const AnimatorTransition& transition : rules->transitions) {
    const AnimatorState* to =
        transition.layer == index && IsDue(transition) ? rules->FindState(transition.to, index) : nullptr;
    // A transition from any state would otherwise enter its own target anew as long as its
    // conditions hold.
    if (!to || (transition.from.empty() && to->path == layer.GetCurrent()->state.path)) continue;
    // FindParameter cannot give null here, since IsDue is false when a condition's parameter is
    // missing.
    for (const AnimatorCondition& condition : transition.conditions)
      if (AnimatorParameter* used = FindParameter(condition.parameter); used->sort == Sort::Trigger)
        triggers.push_back(used);
    // The first due transition in the controller's order wins. Its duration is in seconds, unlike
    // the share given to CrossFade.
    layer.next = Request{*to, 0, transition.duration};
    return;
  }
}

bool Animator::IsDue(const AnimatorTransition& transition) {
  const Playing* current = _layers[transition.layer].GetCurrent();
  if (!current) return false;
  const AnimatorState& state = current->state;
  if (!transition.from.empty() && transition.from != state.path) return false;
  // With neither conditions nor an exit time the state plays to its end; otherwise it would be
  // left at once. An exit time of 0.5 in a clip of 2 seconds is due from second 1 on.
  const double exitTime = transition.conditions.empty() && transition.exitTime == 0 ? 1 : transition.exitTime;
  if (state.clip && current->time < exitTime * state.clip->length) return false;
  return std::all_of(transition.conditions.begin(), transition.conditions.end(), [&](const AnimatorCondition& each) {
    const AnimatorParameter* parameter = FindParameter(each.parameter);
    return parameter && each.IsMetBy(parameter->value);
  });
}

const std::vector<AnimatorListener>& Animator::MakeListeners() {
  if (!(_listenersOf == controller)) {
    _listenersOf = controller;
    // The old list lives until the end of the statement, when _listeners already holds the new
    // one. The behaviours are then replaced by copies, so animators with the same controller do
    // not share them.
    std::exchange(_listeners, controller ? controller->listeners : std::vector<AnimatorListener>());
    for (AnimatorListener& listener : _listeners)
      if (listener.behaviour) listener.behaviour = CopyOf(*listener.behaviour);
  }
  return _listeners;
}

// Calls the behaviours set on the state itself or on a group around it. It goes over a copy of the
// list, because a listener may change the controller and so have the list rebuilt.
template <class Call>
void Animator::Tell(AnimatorState state, Call call) {
  for (const AnimatorListener& listener : std::vector(MakeListeners())) {
    if (!listener.behaviour || listener.layer != state.layer || !IsWithin(state.path, listener.path)) continue;
    Guarded([&] { call(*listener.behaviour, listener.path); }, this);
  }
}

// The old state's listeners hear of its end first, then the new state is put in place, then its
// own listeners are told.
void Animator::EnterState(Layer& layer, Request request) {
  const AnimatorState& state = request.state;
  const bool isFirst = layer.playing.empty();
  const std::string before = isFirst ? "" : layer.GetCurrent()->state.path;
  if (!isFirst) {
    // Taken once, so that all listeners get the same account of the state that ends.
    AnimatorStateInfo left = GetCurrentState(state.layer);
    Tell(layer.GetCurrent()->state, [&](StateMachineBehaviour& behaviour, const std::string& path) {
      behaviour.OnStateExit(*this, left);
      // A group is left only if the new state lies outside it. From "Move.Walk" to "Move.Run" a
      // listener on "Move" hears the state's exit but not the group's.
      if (path != before && !IsWithin(state.path, path)) behaviour.OnStateMachineExit(*this, Hash(path, state.layer));
    });
    if (layer.playing.empty()) return;  // a listener has switched the animator off
  }
  Playing playing{state};
  if (state.clip) {
    playing.time = double(request.normalizedTime) * state.clip->length;
    for (const AnimationTrack& track : state.clip->tracks) playing.numbers.push_back(GetNumber(*state.clip, track));
  }
  if (request.fadeSeconds > 0 && !isFirst) {
    playing.weight = 0;
    playing.fadeSeconds = request.fadeSeconds;
    // The oldest state makes room, at the bottom of the stack.
    if (layer.playing.size() >= kMostFades) layer.playing.erase(layer.playing.begin());
  } else {
    layer.playing.clear();
  }
  // SendEvents leaves out events at the time it starts from. Starting a hair earlier lets an event
  // right at the entry time be sent.
  layer.timeBefore = std::nextafter(playing.time, -INFINITY);
  // Has to come before the listeners are told, since GetCurrentState reads the last entry.
  layer.playing.push_back(std::move(playing));
  Tell(state, [&](StateMachineBehaviour& behaviour, const std::string& path) {
    if (path != state.path && (isFirst || !IsWithin(before, path)))
      behaviour.OnStateMachineEnter(*this, Hash(path, state.layer));
    behaviour.OnStateEnter(*this, GetCurrentState(state.layer));
  });
}

// A number is made first to learn its target. If that is known already, the older one is used, so
// states that move the same property share one value and one rest.
std::shared_ptr<AnimatedNumber> Animator::GetNumber(const AnimationClip& clip, const AnimationTrack& track) {
  auto number = std::make_shared<AnimatedNumber>(*GetSceneObject(), clip, track);
  const auto known = std::ranges::find_if(_numbers, [&](const auto& each) { return each->target == number->target; });
  return known != _numbers.end() ? *known : _numbers.emplace_back(number);
}

void Animator::Advance(Layer& layer, float seconds) {
  for (Playing& playing : layer.playing) {
    // The current state is last in the list, so timeBefore ends up as that one's old time.
    const double from = layer.timeBefore = playing.time;
    // The state's own sign is left to Mix. A negative speed of the animator does run the time
    // back, as far as 0.
    playing.time = std::max(0.0, from + FiniteOrZero(seconds * std::abs(playing.state.speed)));
    if (const Ref<AnimationClip>& clip = playing.state.clip)
      playing.time = std::min<double>(playing.time, clip->CanLoop() ? from + clip->length * kMostLoops : clip->length);
    // A fade of 0.5 seconds gains 0.2 in a frame of 0.1. EnterState gives a weight below 1 only
    // together with a fade time above 0, so the division holds.
    if (playing.weight < 1) playing.weight = std::min(playing.weight + std::abs(seconds) / playing.fadeSeconds, 1.f);
  }
  auto whole = std::find_if(layer.playing.rbegin(), layer.playing.rend(), [](auto& each) { return each.weight >= 1; });
  // The newest state at full weight hides those before it. base() - 1 points at that state itself,
  // which stays; with one state left the layer is no longer in transition.
  if (whole != layer.playing.rend()) layer.playing.erase(layer.playing.begin(), whole.base() - 1);
}

void Animator::Mix(const Layer& layer, float weight) {
  // Goes from the newest state down, each taking its part of what is left: 0.25 for a new state
  // leaves 0.75 for a full one below.
  for (size_t i = layer.playing.size(); i-- > 0 && weight > 0;) {
    const Playing& playing = layer.playing[i];
    const Ref<AnimationClip>& clip = playing.state.clip;
    const float share = weight * playing.weight;
    weight -= share;
    if (!clip || !(share > 0)) continue;
    // 5 seconds into a looping clip of 2 seconds is second 1 of it; one that does not loop stays
    // at its end.
    const float passed = float(clip->CanLoop() ? std::fmod(playing.time, clip->length) : playing.time);
    const float time = playing.state.speed < 0 ? clip->length - passed : passed;
    // The numbers were gathered on entering the state, and the clip's tracks may be more or fewer
    // by now.
    for (size_t j = 0; j < std::min(playing.numbers.size(), clip->tracks.size()); ++j)
      playing.numbers[j]->Add(clip->tracks[j].curve, time, share);
  }
  for (const auto& number : _numbers) {
    // The value from before is noted when a state first moves the target, ahead of the first
    // write. If AnimatedPose has a number for the target, that one's rest is taken instead of the
    // value now there.
    if (number->HasAdded() && !number->rest) {
      const AnimatedNumber* over = AnimatedPose::Find(number->target);
      number->rest = over ? *over->rest : number->target.Get();
    }
    number->Cover();
  }
}

void Animator::Apply() {
  // Layers outlast a controller with fewer of them, so the count is held to what the controller
  // has now.
  for (int i = 0; _followed && i < std::min<int>(_layers.size(), _followed->GetLayerCount()); ++i)
    Mix(_layers[i], i == 0 ? 1 : _followed->upperLayers[i - 1].weight);
  // What is set may switch the animator off.
  for (const auto& number : Numbers(_numbers)) {
    std::optional<float> value = std::exchange(number->value, std::nullopt);
    // Goes on rather than stopping, so that the remaining values are emptied too and none is left
    // for a later frame.
    if (!IsActiveAndEnabled()) continue;
    if (!value && number->rest) {  // It is given back once, and then belongs to others.
      value = std::exchange(number->rest, std::nullopt);
      if (AnimatedNumber* over = AnimatedPose::Find(number->target)) over->rest = value;
    }
    if (value) Guarded([&] { number->target.Set(*value); }, this);
  }
  // A count of 1 means that no playing state holds the number. The copy that the loop went over is
  // gone by now and does not count.
  std::erase_if(_numbers, [](const auto& number) { return !number->rest && number.use_count() == 1; });
}

template <class GoesOn>
void Animator::SendEvents(Ref<AnimationClip> clip, double from, double to, GoesOn goesOn) {
  if (!clip || clip->events.empty()) return;
  // A listener may change the list, or what is playing.
  const std::vector<AnimationEvent> events = clip->events;
  const double length = clip->length;
  const bool canLoop = clip->CanLoop();
  // The beginning of the loop in which `from` lies. For a clip of 2 seconds from 3.5 to 4.5 it is
  // 2: an event at 1.9 is sent for 3.9, and one at 0.3 in the next round for 4.3.
  double start = canLoop ? std::floor(std::max(from, 0.0) / length) * length : 0;
  // One round more than kMostLoops, because a stretch of that many loops that begins inside one
  // touches one more.
  for (int loop = 0; start <= to && loop <= kMostLoops; start += length, ++loop) {
    for (const AnimationEvent& event : events) {
      double time = start + event.time;
      // Leaves out the start and takes in the end, so that steps which follow each other send an
      // event on their border once.
      if (time <= from || time > to) continue;
      SendEvent(*clip, event);
      if (!goesOn()) return;
    }
    if (!canLoop) return;
  }
}

void Animator::SendEvents(Layer& layer, double from) {
  // A state played in reverse sends no events. The rest are dropped as soon as one of them has
  // asked for another state or emptied the layer.
  if (const Playing* current = layer.GetCurrent(); current && current->state.speed >= 0)
    SendEvents(current->state.clip, from, current->time, [&] { return !layer.next && layer.GetCurrent(); });
}

void Animator::SendGraphEvents(const Ref<AnimationClip>& clip, double from, double to) {
  if (IsActiveAndEnabled()) SendEvents(clip, from, to, [this] { return IsActiveAndEnabled(); });
}

// Calls the method on every component that has it in a fitting form, not just the first.
void Animator::SendEvent(const AnimationClip& clip, const AnimationEvent& event) {
  bool isHeard = false;
  for (const Ref<Component>& component : GetSceneObject()->GetComponents(Component::StaticType())) {
    if (!component || component->GetType().Find(HearsHost)) continue;
    Type::Found method = component->GetType().FindMethod(event.functionName);
    // A method with more than one parameter, or below with one of another type, is passed over as
    // if it were not there.
    if (!method || method->parameterCount > 1) continue;
    std::vector<Box> arguments;
    if (method->parameterCount == 1) {
      std::optional<Box> argument = ArgumentFor(method->parameters[0](), event);
      if (!argument) continue;
      arguments.push_back(std::move(*argument));
    }
    // Set before the call: finding a method is what counts, whatever becomes of the call.
    isHeard = true;
    Guarded([&] { Type::Invoke(*component, event.functionName, arguments); }, component.Get());
  }
  if (isHeard || event.isForSome) return;
  LogError(fmt::format("No component of \"{}\" takes the event {} of the clip '{}'", GetName(), event.functionName,
                       clip.GetName()),
           this);
}

}  // namespace rt
