#pragma once
#include "engine/core/Box.h"
#include "engine/core/EngineObject.h"

// The nodes of a playable graph (PlayableGraph.h), and the behaviours by which code takes part in one.
namespace rt {

class Playable;
class PlayableGraph;

struct FrameData {
  float deltaTime = 0;        // seconds, by the graph's clock
  float weight = 1;           // of the input that the playable is connected to
  float effectiveWeight = 1;  // that times the weights of all inputs above it
};

// The calls of a script playable, all on the main thread. What one throws is logged and stops nothing else.
class PlayableBehaviour : public Object {
  RT_OBJECT(PlayableBehaviour)
  virtual void OnGraphStart(const Ref<Playable>&) {}
  virtual void OnGraphStop(const Ref<Playable>&) {}
  // Comes before the first PrepareFrame, and again after each pause.
  virtual void OnBehaviourPlay(const Ref<Playable>&, const FrameData&) {}
  // Comes once for each OnBehaviourPlay: the playable or one above it was paused, or the graph has stopped.
  virtual void OnBehaviourPause(const Ref<Playable>&, const FrameData&) {}
  // Comes in each evaluation, before the same call of its inputs, whose times and weights it may set.
  virtual void PrepareFrame(const Ref<Playable>&, const FrameData&) {}
  // Comes when all are prepared, after the same call of its inputs, with the target of the output that it leads to.
  virtual void ProcessFrame(const Ref<Playable>&, const FrameData&, const Ref<EngineObject>& playerData) {}
  virtual void OnPlayableDestroy(const Ref<Playable>&) {}

  // Returns a new one of the same class with the same described fields; the objects that they hold are shared.
  Ref<PlayableBehaviour> Clone() const;
};

struct NotificationOptions {
  bool isRetroactive = false;     // also sent when the play begins behind its time
  bool isSentOnce = false;        // not again when the same play loops or jumps back
  bool isSentInEditMode = false;  // for authoring tools; the running engine does not look at it
};

// What a timeline says to the components of an object: a marker that was passed, for one.
class PlayableNotification : public Interface {
 public:
  RT_INTERFACE(PlayableNotification)
  virtual std::string GetNotificationID() const = 0;
  virtual NotificationOptions GetOptions() const { return {}; }
};

class NotificationReceiver : public Interface {
 public:
  RT_INTERFACE(NotificationReceiver)
  virtual void OnNotify(const Ref<Playable>& origin, const Ref<PlayableNotification>& notification,
                        const Box& context) = 0;
};

// Something that runs through a time of its own and mixes its inputs by their weights. What is sent while it plays
// names it as the origin; listeners may move it or change its speed.
class Playable : public Object {
  RT_OBJECT(Playable)
  double time = 0;  // seconds
  double duration = 0;
  double speed = 1;  // its inputs run faster or slower with it

  // Returns none, and IsValid false, once the graph is destroyed.
  Ref<PlayableGraph> GetGraph() const;
  bool IsValid() const;
  // Returns none for a playable that is no script playable.
  const Ref<PlayableBehaviour>& GetBehaviour() const { return _behaviour; }

  // While it is paused, it and its inputs keep their time and get no calls.
  bool IsPaused() const { return _isPaused; }
  void Play() { _isPaused = false; }
  void Pause();

  // New inputs are empty and have weight 0. An index outside the inputs throws ArgumentOutOfRangeException.
  int GetInputCount() const { return int(_inputs.size()); }
  void SetInputCount(int count);
  Ref<Playable> GetInput(int index) const { return _inputs[Checked(index)].source; }
  float GetInputWeight(int index) const { return _inputs[Checked(index)].weight; }
  void SetInputWeight(int index, float weight);
  // Replaces what was connected there and keeps the weight. ArgumentException for a source that is of another graph,
  // is an input already, or lies above this playable.
  void ConnectInput(int index, Ref<Playable> source);
  void DisconnectInput(int index);
  // Connects the source to a new last input, and returns its index.
  int AddInput(Ref<Playable> source, float weight);

 private:
  friend class PlayableGraph;
  friend class AnimatedPose;
  struct Input {
    Ref<Playable> source;
    float weight = 0;
  };
  size_t Checked(int index) const;
  void CheckSource(const Ref<Playable>& source) const;
  template <class... Parameters, class... Arguments>
  void Tell(void (PlayableBehaviour::*call)(const Ref<Playable>&, Parameters...), const Arguments&... arguments);
  // Calls `visit` with each connected input and what the frame is for it. The inputs may change meanwhile.
  template <class Visit>
  void ForInputs(const FrameData& frame, Visit visit);

  // Its own speed and those of all above it together.
  double GetEffectiveSpeed() const;
  void Start();
  void Advance(double seconds);
  void Prepare(const FrameData& frame);
  void Process(const FrameData& frame, const Ref<EngineObject>& playerData);
  // Tells its behaviour and those of its inputs that they play no more.
  void Rest();
  void Stop();
  void Release();

  WeakRef<PlayableGraph> _graph;
  WeakRef<Playable> _consumer;  // the playable whose input it is
  Ref<PlayableBehaviour> _behaviour;
  std::vector<Input> _inputs;
  bool _isPaused = false;
  bool _isStarted = false;  // between OnGraphStart and OnGraphStop
  bool _isRunning = false;  // between OnBehaviourPlay and OnBehaviourPause
};

}  // namespace rt
