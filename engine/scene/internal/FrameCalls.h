#pragma once
#include <vector>

#include "engine/scene/Behaviour.h"

namespace rt {

// The behaviours that wait for one kind of call, in the order in which they get it.
class CallList {
 public:
  explicit CallList(int number) : _number(number) {}
  void Add(Behaviour& behaviour);
  void Remove(Behaviour& behaviour);
  // Calls those that were there at the beginning. An error is logged and ends nothing but the call that it left.
  template <class Call>
  void Run(Call call);

 private:
  void Tidy();
  int _number;  // which of a behaviour's places is the one in this list
  std::vector<Behaviour*> _items;
  bool _isSorted = true;
  size_t _gaps = 0;
};

// The engine's calls to behaviours. The main loop makes them; each begins with the starts that are due.
class FrameCalls {
 public:
  static void PhysicsStep();
  static void Frame();
  static void LateFrame();
  static void ImmediateGui();
  static void SendPaused(bool paused);
  static void SendFocused(bool focused);
  static void SendQuitting();

 private:
  friend class Behaviour;
  static void ListenToApplication();
  static void MakeLaterCalls();
  static void Enter(Behaviour& behaviour);
  // From its start on.
  static void EnterFrames(Behaviour& behaviour);
  static void Leave(Behaviour& behaviour);
  static void AddCaller(Behaviour& behaviour);
  static void Start();
  template <class Call>
  static void Send(Call call);
};

}  // namespace rt
