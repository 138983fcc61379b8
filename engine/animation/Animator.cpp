#include "engine/animation/Animator.h"

#include <cmath>

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/scene/content/Copy.h"
#include "engine/tasks/Time.h"

RT_CLASS(rt::Animator, RT_BASES(rt::Behaviour), RT_MARK(rt::ExecutionOrder, "-30000"), RT_FIELD(controller),
         RT_FIELD(speed));

namespace rt {
namespace {

// More in one frame are left out: nobody sees them, and each has its events.
constexpr int kMostLoops = 100;

bool IsWithin(std::string_view statePath, std::string_view group) {
  return group.empty() ||
         (statePath.starts_with(group) && (statePath.size() == group.size() || statePath[group.size()] == '.'));
}

Ref<StateMachineBehaviour> CopyOf(const StateMachineBehaviour& original) {
  Ref<StateMachineBehaviour> copy = Cast<StateMachineBehaviour>(original.GetType().Make());
  CopyAuthoredFields(original, *copy);
  return copy;
}

// What an event hands to a method that takes one value.
std::optional<Box> ArgumentFor(const Type& wanted, const AnimationEvent& event) {
  if (&wanted == &TypeOf<std::string>()) return event.stringParameter;
  if (&wanted == &TypeOf<int>()) return event.intParameter;
  if (&wanted == &TypeOf<float>()) return event.floatParameter;
  if (&wanted == &TypeOf<AnimationEvent>()) return event;
  return std::nullopt;
}

}  // namespace

void Animator::Play(std::string_view name, float normalizedTime) {
  const AnimatorState* state = controller ? controller->FindState(name) : nullptr;
  if (!state) return LogWarning("The animator has no state " + std::string(name), this);
  _next = *state;
  _nextTime = std::isfinite(normalizedTime) ? normalizedTime : 0;
}

AnimatorStateInfo Animator::GetCurrentState() const {
  AnimatorStateInfo info;
  if (!_state) return info;
  info.pathHash = AnimatorController::HashPath(AnimatorController::GetFullPath(_state->path));
  if (!_state->clip) return info;
  info.length = _state->clip->length;
  info.isLooping = _state->clip->isLooping;
  if (info.length > 0) info.normalizedTime = float(_time / info.length);
  return info;
}

void Animator::OnDisabled() {
  _state.reset();
  _targets.clear();
}

void Animator::OnLateFrame() {
  if (_drivenFrame == Time::GetFrameCount()) return;
  if (!(_stateOf == controller)) OnDisabled();
  if (!_state && !_next && controller && !controller->states.empty()) _next = controller->states.front();
  if (_next) {
    EnterState(*std::exchange(_next, std::nullopt), std::exchange(_nextTime, 0.f));
  } else if (_state) {
    Advance(Time::GetDeltaTime() * speed * _state->speed);
  }
}

const std::vector<AnimatorListener>& Animator::MakeListeners() {
  if (!(_listenersOf == controller)) {
    _listenersOf = controller;
    _listeners.clear();
    if (controller) _listeners = controller->listeners;
    for (AnimatorListener& listener : _listeners)
      if (listener.behaviour) listener.behaviour = CopyOf(*listener.behaviour);
  }
  return _listeners;
}

template <class Call>
void Animator::Tell(std::string statePath, Call call) {
  for (const AnimatorListener& listener : std::vector(MakeListeners())) {
    if (!listener.behaviour || !IsWithin(statePath, listener.path)) continue;
    Guarded([&] { call(*listener.behaviour, listener.path); }, this);
  }
}

void Animator::EnterState(AnimatorState state, float normalizedTime) {
  std::string before = _state ? _state->path : "";
  auto hash = [](const std::string& path) {
    return AnimatorController::HashPath(AnimatorController::GetFullPath(path));
  };
  if (_state) {
    AnimatorStateInfo left = GetCurrentState();
    Tell(before, [&](StateMachineBehaviour& behaviour, const std::string& path) {
      behaviour.OnStateExit(*this, left);
      if (path != before && !IsWithin(state.path, path)) behaviour.OnStateMachineExit(*this, hash(path));
    });
    if (!_state) return;  // a listener has switched the animator off
  }
  bool isFirst = !_state;
  _state = state;
  _stateOf = controller;
  _targets.clear();
  _time = 0;
  if (state.clip) {
    _time = double(normalizedTime) * state.clip->length;
    for (const AnimationTrack& track : state.clip->tracks) _targets.emplace_back(*GetSceneObject(), *state.clip, track);
  }
  Tell(state.path, [&](StateMachineBehaviour& behaviour, const std::string& path) {
    if (path != state.path && (isFirst || !IsWithin(before, path))) behaviour.OnStateMachineEnter(*this, hash(path));
    behaviour.OnStateEnter(*this, GetCurrentState());
  });
  Apply();
  SendEvents(std::nextafter(_time, -INFINITY), _time);
}

void Animator::Advance(float seconds) {
  double from = _time;
  if (std::isfinite(seconds)) _time = std::max(0.0, _time + seconds);
  if (_state->clip) {
    double length = _state->clip->length;
    _time = std::min(_time, _state->clip->CanLoop() ? from + length * kMostLoops : length);
    Apply();
    SendEvents(from, _time);
    if (!_state) return;
  }
  Tell(_state->path, [&](StateMachineBehaviour& behaviour, const std::string&) {
    behaviour.OnStateUpdate(*this, GetCurrentState());
  });
}

void Animator::Apply() {
  // What is set may switch the animator off.
  Ref<AnimationClip> clip = _state ? _state->clip : nullptr;
  if (!clip) return;
  float time = float(clip->CanLoop() ? std::fmod(_time, clip->length) : _time);
  for (size_t i = 0; i < std::min(_targets.size(), clip->tracks.size()); ++i)
    _targets[i].Set(clip->tracks[i].curve.Evaluate(time));
}

template <class GoesOn>
void Animator::SendEvents(Ref<AnimationClip> clip, double from, double to, GoesOn goesOn) {
  if (!clip || clip->events.empty()) return;
  // A listener may change the list, or what is playing.
  const std::vector<AnimationEvent> events = clip->events;
  const double length = clip->length;
  const bool canLoop = clip->CanLoop();
  double start = canLoop ? std::floor(std::max(from, 0.0) / length) * length : 0;
  for (int loop = 0; start <= to && loop <= kMostLoops; start += length, ++loop) {
    for (const AnimationEvent& event : events) {
      double time = start + event.time;
      if (time <= from || time > to) continue;
      SendEvent(*clip, event);
      if (!goesOn()) return;
    }
    if (!canLoop) return;
  }
}

void Animator::SendEvents(double from, double to) {
  if (_state) SendEvents(_state->clip, from, to, [this] { return !_next && _state; });
}

void Animator::SendGraphEvents(const Ref<AnimationClip>& clip, double from, double to) {
  if (IsActiveAndEnabled()) SendEvents(clip, from, to, [this] { return IsActiveAndEnabled(); });
}

void Animator::SendEvent(const AnimationClip& clip, const AnimationEvent& event) {
  bool isHeard = false;
  for (const Ref<Component>& component : std::vector(GetSceneObject()->GetAllComponents())) {
    if (!component) continue;
    Type::Found method = component->GetType().FindMethod(event.functionName);
    if (!method || method->parameterCount > 1) continue;
    std::vector<Box> arguments;
    if (method->parameterCount == 1) {
      std::optional<Box> argument = ArgumentFor(method->parameters[0](), event);
      if (!argument) continue;
      arguments.push_back(std::move(*argument));
    }
    isHeard = true;
    Guarded([&] { Type::Invoke(*component, event.functionName, arguments); }, component.Get());
  }
  if (isHeard) return;
  LogError(fmt::format("No component of \"{}\" takes the event {} of the clip '{}'", GetName(), event.functionName,
                       clip.GetName()),
           this);
}

}  // namespace rt
