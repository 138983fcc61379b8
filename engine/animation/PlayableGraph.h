#pragma once
#include "engine/animation/Playable.h"
#include "engine/scene/SceneObject.h"

namespace rt {

class AnimatedPose;

// Gives an asset the objects of a scene, which it cannot refer to itself.
class ReferenceResolver : public Interface {
 public:
  RT_INTERFACE(ReferenceResolver)
  // Returns none for an unknown name.
  virtual Ref<EngineObject> GetReference(std::string_view name) const = 0;
};

// Returns what was found as that class, or none where it is another one. A scene object stands for its components.
template <class T>
Ref<T> FindAs(const Ref<EngineObject>& found) {
  if (auto object = Cast<SceneObject>(found); object && !Is<T>(found)) return object->GetComponent<T>();
  return Cast<T>(found);
}

// A field of an asset that names an object of the scene.
struct ExposedReference {
  RT_RECORD(ExposedReference)
  std::string name;

  // Returns none where nothing of that class has the name.
  template <class T>
  Ref<T> Resolve(const Ref<ReferenceResolver>& resolver) const {
    return resolver ? FindAs<T>(resolver->GetReference(name)) : nullptr;
  }
};

// Leads a playable, with all its inputs, to an object: their behaviours are processed with that target. When it is an
// animator, or an object that has one, the clips among them move that object. An output covers earlier ones of its
// animator as far as it has weight.
class PlayableOutput : public Object {
  RT_OBJECT(PlayableOutput)
  std::string name;
  Ref<Playable> source;
  Ref<EngineObject> target;
  float weight = 1;
};

enum class GraphTimeMode { GameTime, UnscaledTime, Manual };
RT_ENUM(GraphTimeMode, GameTime, UnscaledTime, Manual)

// Trees of playables and their outputs. While it plays it is evaluated between all OnFrame and all OnLateFrame, unless
// its time mode is Manual. Its owner destroys it; it then tests false. All of it belongs to the main thread.
//
//   auto graph = PlayableGraph::Create("Hero");
//   auto mixer = graph->CreateMixer();
//   mixer->AddInput(graph->Add(New<AnimationClipPlayable>(walk)), 1);
//   graph->CreateOutput("Animation", animator)->source = mixer;
//   graph->Play();
class PlayableGraph : public Object {
  RT_OBJECT(PlayableGraph)
  static Ref<PlayableGraph> Create(std::string name, GraphTimeMode timeMode = GraphTimeMode::GameTime);
  PlayableGraph();
  ~PlayableGraph() override;

  std::string name;
  GraphTimeMode timeMode = GraphTimeMode::GameTime;
  Ref<ReferenceResolver> GetResolver() const { return _resolver.Lock(); }
  // The graph does not keep the resolver alive.
  void SetResolver(const Ref<ReferenceResolver>& resolver) { _resolver = resolver; }

  // Takes in a playable that is of no graph, and returns it. This and the calls that create something throw
  // InvalidOperationException once the graph is destroyed.
  Ref<Playable> Add(Ref<Playable> playable, Ref<PlayableBehaviour> behaviour = nullptr);
  Ref<Playable> CreateMixer(int inputCount = 0) { return CreateScript(nullptr, inputCount); }
  // The playable gets this very behaviour; for a copy of a template, pass its Clone().
  Ref<Playable> CreateScript(Ref<PlayableBehaviour> behaviour, int inputCount = 0);
  Ref<PlayableOutput> CreateOutput(std::string name, Ref<EngineObject> target);
  const std::vector<Ref<PlayableOutput>>& GetOutputs() const { return _outputs; }
  // Counts the playables that are nobody's input, in the order of their making; returns none past the last.
  Ref<Playable> GetRootPlayable(int index = 0) const;

  bool IsValid() const { return !IsDestroyed(); }
  bool IsPlaying() const { return _isPlaying; }
  void Play();
  // The playables keep their times.
  void Stop();
  void Destroy();
  // Moves the playables on by so many seconds, prepares them, and processes the outputs. Ignored from inside itself.
  void Evaluate(float deltaTime = 0);
  // The same, for an owner who has set the times itself.
  void EvaluateInPlace(float deltaTime);

 private:
  void CheckValid() const;
  void StartPlayables();
  void ProcessOutputs(float deltaTime);

  std::vector<Ref<Playable>> _playables;
  std::vector<Ref<PlayableOutput>> _outputs;
  Ref<AnimatedPose> _pose;
  WeakRef<ReferenceResolver> _resolver;
  bool _isPlaying = false;
  bool _isStarted = false;  // by Play or by an evaluation
  bool _isEvaluating = false;
  bool _isEnding = false;
};

}  // namespace rt
