#include "engine/scene/internal/FrameCalls.h"

#include <cstring>

#include "engine/core/LogSubject.h"
#include "engine/core/TakeOut.h"
#include "engine/device/Application.h"
#include "engine/scene/SceneManager.h"
#include "engine/tasks/MainLoop.h"
#include "engine/tasks/Time.h"

namespace rt {
namespace {

const MainLoop::OwnStep loopSteps[] = {
    {MainLoop::kPhysicsUpdate, MainLoop::kPhysicsWaits, {"Components", &FrameCalls::PhysicsStep}},
    {MainLoop::kUpdate, MainLoop::kRoutines, {"Components", &FrameCalls::Frame}},
    {MainLoop::kLateUpdate, "", {"Components", &FrameCalls::LateFrame}},
    {MainLoop::kPostLateUpdate, MainLoop::kEndOfFrame, {"ImmediateGui", &FrameCalls::ImmediateGui}},
};

CallList starts(0), physicsSteps(1), frames(2), lateFrames(3), guiPasses(4);

// The function that a virtual call would reach, read from the object's table of virtual functions as the C++ ABI of all
// our platforms lays it out. It tells whether a class overrides a callback, whatever its visibility there, without the
// class having to say so.
const void* VirtualTarget(const Behaviour& object, void (Behaviour::*method)()) {
  struct {
    uintptr_t place;
    ptrdiff_t adjustment;
  } parts;
  static_assert(sizeof parts == sizeof method);
  std::memcpy(&parts, &method, sizeof parts);
#if defined(__aarch64__) || defined(__arm__)
  uintptr_t offset = parts.place;
#else
  uintptr_t offset = parts.place - 1;
#endif
  const char* table;
  std::memcpy(&table, static_cast<const void*>(&object), sizeof table);
  const void* function;
  std::memcpy(&function, table + offset, sizeof function);
  return function;
}

// Behaviours that left while calls were running: one of them may be the one that is being called.
int running = 0;
std::vector<Ref<Behaviour>> kept;

// Those with calls to make later.
std::vector<Ref<Behaviour>> callers;

struct Running {
  Running() { ++running; }
  ~Running() {
    if (--running == 0) std::exchange(kept, {});
  }
};

}  // namespace

void CallList::Add(Behaviour& behaviour) {
  uint32_t& place = behaviour._places[_number];
  if (place != Behaviour::kNowhere) return;
  place = uint32_t(_items.size());
  _items.push_back(&behaviour);
  _isSorted = false;
}

void CallList::Remove(Behaviour& behaviour) {
  uint32_t place = std::exchange(behaviour._places[_number], Behaviour::kNowhere);
  if (place == Behaviour::kNowhere) return;
  _items[place] = nullptr;
  ++_gaps;
  // Objects that come and go between two frames would make the list ever longer.
  if (!running && _gaps > _items.size() / 2) Tidy();
}

void CallList::Tidy() {
  if (_gaps) std::erase(_items, nullptr);
  if (!_isSorted) {
    auto key = [](const Behaviour* b) {
      return std::tuple(b->_order, b->GetSceneObject()->_activeSince, b->GetInstanceID());
    };
    auto isEarlier = [&](const Behaviour* a, const Behaviour* b) { return key(a) < key(b); };
    if (!std::is_sorted(_items.begin(), _items.end(), isEarlier)) std::sort(_items.begin(), _items.end(), isEarlier);
  }
  if (_gaps || !_isSorted) {
    for (size_t i = 0; i < _items.size(); ++i) _items[i]->_places[_number] = uint32_t(i);
  }
  _gaps = 0;
  _isSorted = true;
}

template <class Call>
void CallList::Run(Call call) {
  Tidy();
  Running mark;
  // One guard around the loop, entered again after an error, costs nothing per call.
  Behaviour* called = nullptr;  // its place in the list may be a gap by the time it fails
  for (size_t i = 0, end = _items.size(); i < end;) {
    try {
      while (i < end) {
        called = _items[i++];
        LogSubject subject(called);
        if (called) call(*called);
      }
    } catch (...) {
      LogException(std::current_exception(), called);
    }
  }
}

void FrameCalls::ListenToApplication() {
  Application::onPause.Add(&SendPaused);
  Application::onFocus.Add(&SendFocused);
  Application::onQuit.Add(&SendQuitting);
}

static bool Overrides(const Behaviour& behaviour, void (Behaviour::*call)()) {
  static const Ref<Behaviour> plain = New<Behaviour>();
  return VirtualTarget(behaviour, call) != VirtualTarget(*plain, call);
}

void FrameCalls::Enter(Behaviour& b) {
  static const bool listens = (ListenToApplication(), true);
  (void)listens;
  if (!b._started && Overrides(b, &Behaviour::OnStarted)) starts.Add(b);
  else EnterFrames(b);
}

void FrameCalls::EnterFrames(Behaviour& b) {
  b._started = true;
  if (Overrides(b, &Behaviour::OnPhysicsStep)) physicsSteps.Add(b);
  if (Overrides(b, &Behaviour::OnFrame)) frames.Add(b);
  if (Overrides(b, &Behaviour::OnLateFrame)) lateFrames.Add(b);
  if (Overrides(b, &Behaviour::OnImmediateGui)) guiPasses.Add(b);
}

void FrameCalls::Leave(Behaviour& b) {
  for (CallList* list : {&starts, &physicsSteps, &frames, &lateFrames, &guiPasses}) list->Remove(b);
  if (running) kept.push_back(&b);
}

void FrameCalls::AddCaller(Behaviour& behaviour) { callers.push_back(&behaviour); }

void FrameCalls::Start() {
  starts.Run([](Behaviour& b) {
    starts.Remove(b);
    EnterFrames(b);
    b.OnStarted();
  });
}

// Whoever comes into being during the starts waits for its own.
void FrameCalls::PhysicsStep() {
  Start();
  physicsSteps.Run([](Behaviour& b) { b.OnPhysicsStep(); });
}
void FrameCalls::Frame() {
  Start();
  frames.Run([](Behaviour& b) { b.OnFrame(); });
  MakeLaterCalls();
}
void FrameCalls::LateFrame() {
  Start();
  lateFrames.Run([](Behaviour& b) { b.OnLateFrame(); });
}
void FrameCalls::ImmediateGui() {
  guiPasses.Run([](Behaviour& b) { b.OnImmediateGui(); });
}

void FrameCalls::MakeLaterCalls() {
  double time = Time::GetTime() + Time::kTolerance;
  // Calls may add and destroy behaviours.
  for (size_t i = 0, count = callers.size(); i < count && i < callers.size(); ++i)
    Ref(callers[i])->MakeLaterCalls(time);
  for (const Ref<Behaviour>& behaviour : callers) behaviour->_isCaller = !behaviour->_laterCalls.empty();
  TakeOut(callers, [](const Ref<Behaviour>& behaviour) { return !behaviour->_isCaller; });
}

template <class Call>
void FrameCalls::Send(Call call) {
  for (const Ref<Behaviour>& behaviour : SceneManager::FindComponents<Behaviour>()) {
    if (!behaviour) continue;
    Guarded([&] { call(*behaviour); }, behaviour.Get());
  }
}

void FrameCalls::SendPaused(bool paused) {
  Send([&](Behaviour& b) { b.OnPaused(paused); });
}
void FrameCalls::SendFocused(bool focused) {
  Send([&](Behaviour& b) { b.OnFocused(focused); });
}
void FrameCalls::SendQuitting() {
  Send([](Behaviour& b) { b.OnQuitting(); });
}

}  // namespace rt
