#include "engine/animation/PlayableGraph.h"

#include "engine/animation/internal/AnimatedPose.h"
#include "engine/core/Describe.h"
#include "engine/core/StateReset.h"
#include "engine/tasks/MainLoop.h"
#include "engine/tasks/Time.h"

namespace rt {

RT_CLASS(ReferenceResolver);
RT_CLASS(ExposedReference, RT_FIELD(name));
RT_CLASS(PlayableOutput, RT_FIELD(name), RT_FIELD(weight));
RT_CLASS(PlayableGraph, RT_FIELD(name), RT_FIELD(timeMode), RT_METHOD(Play), RT_METHOD(Stop), RT_METHOD(Destroy));

namespace {

std::vector<WeakRef<PlayableGraph>> graphs;

void EvaluateGraphs() {
  std::erase_if(graphs, [](const WeakRef<PlayableGraph>& graph) { return !graph.Lock(); });
  for (size_t i = 0; i < graphs.size(); ++i) {
    Ref<PlayableGraph> graph = graphs[i].Lock();
    if (!graph || !graph->IsPlaying() || graph->timeMode == GraphTimeMode::Manual) continue;
    graph->Evaluate(graph->timeMode == GraphTimeMode::GameTime ? Time::GetDeltaTime() : Time::GetUnscaledDeltaTime());
  }
}

const MainLoop::OwnStep step(MainLoop::kLateUpdate, "Components", {"Playables", &EvaluateGraphs});
const StateReset reset(Until::ProcessEnds, [] { graphs.clear(); });

}  // namespace

PlayableGraph::PlayableGraph() : _pose(New<AnimatedPose>()) { graphs.emplace_back(this); }
PlayableGraph::~PlayableGraph() = default;

Ref<PlayableGraph> PlayableGraph::Create(std::string name, GraphTimeMode timeMode) {
  auto graph = New<PlayableGraph>();
  graph->name = std::move(name);
  graph->timeMode = timeMode;
  return graph;
}

void PlayableGraph::CheckValid() const {
  if (_isEnding) throw InvalidOperationException("The playable graph '" + name + "' is destroyed.");
}

Ref<Playable> PlayableGraph::Add(Ref<Playable> playable, Ref<PlayableBehaviour> behaviour) {
  CheckValid();
  if (playable->IsValid()) throw ArgumentException("The playable is of a graph already.", "playable");
  playable->_graph = this;
  playable->_behaviour = std::move(behaviour);
  _playables.push_back(playable);
  return playable;
}

Ref<Playable> PlayableGraph::CreateScript(Ref<PlayableBehaviour> behaviour, int inputCount) {
  auto playable = New<Playable>();
  playable->SetInputCount(inputCount);
  return Add(playable, std::move(behaviour));
}

Ref<PlayableOutput> PlayableGraph::CreateOutput(std::string name, Ref<EngineObject> target) {
  CheckValid();
  auto output = New<PlayableOutput>();
  output->name = std::move(name);
  output->target = std::move(target);
  return _outputs.emplace_back(output);
}

Ref<Playable> PlayableGraph::GetRootPlayable(int index) const {
  for (const Ref<Playable>& playable : _playables)
    if (!playable->_consumer.IsAlive() && index-- == 0) return playable;
  return nullptr;
}

// Behaviours may add playables, and stop or destroy the graph: all walks count, and hold what they are at.
void PlayableGraph::StartPlayables() {
  _isStarted = true;
  for (size_t i = 0; _isStarted && i < _playables.size(); ++i) Ref(_playables[i])->Start();
}

void PlayableGraph::Play() {
  if (_isEnding) return;
  Ref<PlayableGraph> self = this;
  _isPlaying = true;
  StartPlayables();
}

void PlayableGraph::Stop() {
  Ref<PlayableGraph> self = this;
  _isPlaying = _isStarted = false;
  for (size_t i = 0; !_isStarted && i < _playables.size(); ++i) Ref(_playables[i])->Stop();
}

void PlayableGraph::Destroy() {
  if (std::exchange(_isEnding, true)) return;
  Ref<PlayableGraph> self = this;
  Stop();
  for (const Ref<Playable>& playable : std::exchange(_playables, {})) playable->Release();
  std::exchange(_outputs, {});
  _pose = nullptr;
  MarkDestroyed();
}

void PlayableGraph::Evaluate(float deltaTime) {
  if (_isEvaluating) return;
  for (const Ref<Playable>& playable : _playables)
    if (!playable->_consumer.IsAlive()) playable->Advance(deltaTime);
  EvaluateInPlace(deltaTime);
}

void PlayableGraph::EvaluateInPlace(float deltaTime) {
  if (_isEnding || std::exchange(_isEvaluating, true)) return;
  Ref<PlayableGraph> self = this;
  StartPlayables();
  for (size_t i = 0; i < _playables.size(); ++i)
    if (Ref<Playable> playable = _playables[i]; !playable->_consumer.IsAlive()) playable->Prepare({deltaTime});
  Guarded([&] { ProcessOutputs(deltaTime); }, this);
  _isEvaluating = false;
}

void PlayableGraph::ProcessOutputs(float deltaTime) {
  for (size_t i = 0; i < _outputs.size(); ++i) {
    const Ref<PlayableOutput> output = _outputs[i];
    const Ref<EngineObject> target = output->target ? output->target : nullptr;
    if (Ref<Playable> source = output->source) source->Process({deltaTime, output->weight, output->weight}, target);
  }
  if (Ref<AnimatedPose> pose = _pose; _isStarted) pose->Apply(_outputs, deltaTime);
}

}  // namespace rt
